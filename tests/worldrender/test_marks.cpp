// Marks of bullets and blasts, and panes that break.
#include "core/files/pff.h"
#include "core/math/random.h"
#include "core/memory.h"
#include "game/role.h"
#include "game/ticks.h"
#include "gfx/ghw/ghw_fixture.h"
#include "render/visible/portals.h"
#include "support/support.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/debris.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/surfaces.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/effects/marks/parts.h"
#include "worldrender/particles/manager.h"
#include <cmath>
#include <gtest/gtest.h>
#include <ranges>
#include <utility>
#include <vector>

// Marks a house, a truck and other models, breaks their panes, and judges the result by the
// triangles sent to a recording device. Face finds a place to hit on a model, the tests pass it to
// the calls for marks, scars or glass, and Drawn builds and draws the lists and counts what came
// out, two triangles for each plain mark. The fixture gives every test new pools, scars and
// particles and the same random seed. Places of hits are in metres of fixed point, written with M.
static constexpr Fixed M = FIXED_ONE;

// A house of the village at the origin, its door to the east, seen from there; a device that remembers what is drawn.
class Marks : public GhwTest {
protected:
    void SetUp() override {
        static bool ready = (mem_Init(), math_Init(), true);
        (void)ready;
        test_UseContent();
        ASSERT_EQ(Start(), 0);
        dcb_CreatePools();
        scar_StartMission();
        scar_CreateTextures();
        // Water far below and fog far away, so that neither keeps a mark from being made or drawn.
        envState.waterLevel = -100 * M;
        envState.FogDist.current = 500 * M;
        houseItem.kind = KIND_BUILDING;
        house = Add("house", &houseItem, POOL_STATIC);
        ASSERT_TRUE(house->model);
        ptl_LoadAll(/*key=*/0);
        ptl_CheckEffectNames();
        // The same seed for each test, so that what comes by chance comes out alike whatever ran
        // before.
        math_SeedRandom(1);
    }
    void TearDown() override {
        ptl_Shutdown();
        scar_EndMission();
        scar_FreeTextures();
        dcb_ResetDebris();   // its pieces show the models
        modelgpm_FreeAll();
        dcb_FreePools();
        envState = {};
        pff_Close(0);   // other tests have files of their own
    }

    // The object keeps a pointer to the item, so the caller's item must live as long as the object
    // is used.
    DCB* Add(const char* model, ItemDef* item, int pool) {
        DCB* object = dcb_AllocObject(pool, 0);
        object->item_index = 1;
        object->item = item;
        object->model = modelgpm_GetModel(model);
        // Puts it in all rooms at once, so that the choice of visible rooms does not drop it.
        if (pool == POOL_STATIC) render_SetRoomMask(object, ROOMS_ALL);
        return object;
    }
    // A face that looks along x.
    static MarkHit Face(const DCB* object, int surface) {
        // Returns the first face of the surface whose normal points along positive x. Its number
        // counts from the part's firstFace, not from the model's.
        const CModel& m = object->model->collision;
        for (size_t part = 0; part < m.objects.size(); ++part)
            for (int i = 0; i < m.objects[part].faceCount; ++i) {
                const CFace& face = m.faces[static_cast<size_t>(m.objects[part].firstFace + i)];
                if (face.surface == surface &&
                    m.normals[static_cast<size_t>(m.objects[part].firstNormal + face.normal)].x > 16000)
                    return {static_cast<int>(part), i, surface};
            }
        // The default hit, which can take neither mark nor scar.
        return {};
    }
    // What a view from 20 m in front of the house shows, or from behind it: the triangles of marks.
    enum Side { IN_FRONT, BEHIND };
    int Drawn(Side side = IN_FRONT) {
        ViewRecord view;
        // INT32_MIN is half a turn, so the eye at x = 20 m looks back at the house; from x = -20 m
        // a heading of 0 does.
        view.pose = {{side == IN_FRONT ? 20 * M : -20 * M, 0, 2 * M}, side == IN_FRONT ? INT32_MIN : 0, 0, 0};
        view.width = 640, view.height = 480, view.right = 639, view.bottom = 479, view.fov = 80 * M;
        CameraFrustum camera;
        geo_BuildFrustum(&camera, view);
        // Forgets earlier calls, so only this view is counted. The lists must be built for the
        // camera before they are drawn.
        gpu.Forget();
        scar_BuildDecalLists(&camera);
        scar_DrawDecals();
        int triangles = 0;
        // Other things may be drawn too; the vertex format tells the marks from them.
        for (const GpuDraw& draw : gpu.draws) triangles += draw.fvf == MARK_FORMAT ? draw.count : 0;
        return triangles;
    }

    ItemDef houseItem;
    DCB* house = nullptr;
};

TEST_F(Marks, EachRingKeepsTheLatest) {
    MarkHit wall = Face(house, TSD_STONE);
    // Each mark is a little further along the wall, so no two share a place. The ring holds 256,
    // so the first 44 of the 300 are lost.
    for (int i = 0; i < 300; ++i) scar_AddDecal(house, wall, {3 * M, i * 100, M}, MARK_SCORCH, true);
    EXPECT_EQ(Drawn(), 256 * 2);

    ItemDef item;
    item.kind = KIND_VEHICLE;
    DCB* truck = Add("truck", &item, POOL_MOVING);
    scar_AddDecal(truck, Face(truck, TSD_METAL), {2 * M, 0, M * 3 / 4}, MARK_SCORCH, true);
    EXPECT_EQ(Drawn(), 257 * 2) << "it has a ring of its own";
    scar_ForgetObject(house);
    // The first corner's x, but only if exactly one mark is drawn; -999 makes the comparison fail
    // otherwise.
    auto place = [&] { return Drawn() == 2 ? ByteReader(gpu.draws.back().vertices).F32() : -999; };
    float before = place();
    // The previous pose moves as well, or the truck would be drawn somewhere between the two. The
    // device's x is the world's y negated, so 5 m to the south adds 5.
    truck->pose.position.y = truck->previous.position.y = -5 * M;
    EXPECT_NEAR(place(), before + 5, 0.001) << "its marks go with it";
    scar_ForgetObject(truck);
    EXPECT_EQ(Drawn(), 0);
}

TEST_F(Marks, NoneHangsInTheAir) {
    house->model->name = "house";   // of whose panes nothing is known
    MarkHit pane = Face(house, TSD_GLASS);
    // With no known panes the glass does not burst, and the hit leaves a mark like one on a wall:
    // two marks, four triangles.
    glass_OnRoundHit(house, pane, {3 * M, -3 * M, 2 * M}, MARK_BULLET_HOLE);
    scar_AddDecal(house, Face(house, TSD_STONE), {3 * M, 0, M}, MARK_SCORCH, true);
    EXPECT_EQ(Drawn(), 2 * 2);
    // The pane takes its mark with it, and only the wall's two triangles are left.
    dcb_BreakPart(house, pane.part, {M, 0, 0}, {3 * M, 2 * M, 2 * M});
    EXPECT_EQ(Drawn(), 2);
    house->flags |= DCB_HIDDEN;   // by a script
    EXPECT_EQ(Drawn(), 0);
}

// A driver looks over a bonnet with holes in it, and through the backs of a cockpit's panels, which are not drawn.
TEST_F(Marks, ShowFromTheirOwnSideAlsoToWhoSitsThere) {
    ItemDef item;
    item.kind = KIND_VEHICLE;
    DCB* truck = Add("truck", &item, POOL_MOVING);
    scar_AddDecal(truck, Face(truck, TSD_METAL), {2 * M, 0, M * 3 / 4}, MARK_SCORCH, true);
    scar_AddDecal(house, Face(house, TSD_STONE), {3 * M, 0, M}, MARK_SCORCH, true);
    PersonDcb driver;
    driver.mounted_on = truck;
    // The local player is a global, and this driver dies with the test, so the old pointer must be
    // put back.
    auto* before = std::exchange(player_Local, &driver);
    EXPECT_EQ(Drawn(), 2 * 2);
    // Both marked faces look along positive x, so from behind they show their backs.
    EXPECT_EQ(Drawn(BEHIND), 0);
    player_Local = before;
}

TEST_F(Marks, SquaresLieInTheSurfaceThatWasHit) {
    // A kind without a picture adds nothing, so the next count is of the scorch alone.
    scar_AddDecal(house, Face(house, TSD_STONE), {3 * M, M, M}, 2, true);   // 4 m wide
    ASSERT_EQ(Drawn(), 0) << "the content has no such picture";
    scar_AddDecal(house, Face(house, TSD_STONE), {3 * M, M, M}, MARK_SCORCH, true);
    ASSERT_EQ(Drawn(), 2);
    const GpuDraw& draw = gpu.draws.back();
    ByteReader in(draw.vertices);
    for (int i = 0; i < 6; ++i) {
        // From the model to the device, (x, y, z) becomes (-y, z, x): the hit at (3, 1, 1) is
        // expected round (-1, 1, 3).
        Vec3 p{in.F32(), in.F32(), in.F32()};
        in.Skip(12);
        EXPECT_NEAR(p.z, 3, 0.01) << "the wall looks along x";
        // The square is 25 cm wide, so each corner is 0.125 * 1.414 = 0.177 m from its middle.
        EXPECT_NEAR(math_Length(p - Vec3{-1, 1, 3}), 0.125 * std::sqrt(2.0), 0.01);
    }
}

// One solid wall, whose inner side is drawn with the room.
TEST_F(Marks, LieOnTheWallsOfRooms) {
    constexpr float BACK_WALL = -2.75f;
    scar_AddDecal(house, Face(house, TSD_STONE), {math_ToFixed(BACK_WALL), -M, M}, MARK_SCORCH, true);
    ASSERT_EQ(Drawn(), 2);
    ByteReader in(gpu.draws.back().vertices);
    // Skips the device's x and y; the z that follows is the model's x, where the back wall is.
    in.Skip(8);
    EXPECT_NEAR(in.F32(), BACK_WALL, 0.01);
}

// Rounds hit a plain block; one sees rows of bags, each 54 cm deep and 27 high, and rounded.
TEST_F(Marks, OnRoundThingsLieOnWhatOneSees) {
    ItemDef item;
    item.kind = KIND_DECORATION;
    DCB* bags = Add("sandbags", &item, POOL_STATIC);
    MarkHit front = Face(bags, TSD_SAND);
    int marks = 0, places = 0;
    // Tries 48 heights, from 12.5 cm up in steps of 1/64 m.
    for (Fixed height = M / 8; height < M * 7 / 8; height += M / 64, ++places) {
        scar_AddDecal(bags, front, {M / 4, 0, height}, MARK_SCORCH, true);
        if (Drawn() == 0) continue;
        ++marks;
        ByteReader in(gpu.draws.back().vertices);
        Vec3 first{in.F32(), in.F32(), in.F32()};
        // The first and the sixth vertex are opposite corners, so half their sum is the middle of
        // the mark.
        in.Seek(5 * sizeof(MarkVertex));
        Vec3 middle = (first + Vec3{in.F32(), in.F32(), in.F32()}) * 0.5f;
        // Rows repeat every 20.5 cm from 8 cm up, and the nearest one is taken. Seen from the end
        // a bag is an ellipse with half axes of 0.27 and 0.135 m, on which the length is 1. A mark
        // at height 0.285 is on row 1 with up = 0, so it should be near z = 0.06 + 0.27 = 0.33.
        float row = std::round((middle.y - 0.08f) / 0.205f);
        float ahead = (middle.z - 0.06f) / 0.27f, up = (middle.y - 0.08f - row * 0.205f) / 0.135f;
        EXPECT_NEAR(std::hypot(ahead, up), 1, 0.2) << middle.z << ' ' << middle.y;
        // Clears the mark, so that the next height is counted alone.
        scar_ForgetObject(bags);
    }
    EXPECT_GT(marks, places / 4);
    EXPECT_LT(marks, places) << "there is no place for one between two bags";
}

TEST_F(Marks, WhatCannotBeMarked) {
    MarkHit wall = Face(house, TSD_STONE);
    FixedVec place{3 * M, 0, M};
    // Negative numbers, a part and a face past the end, and the default hit.
    const MarkHit wrong[] = {{-1, 0, 0}, {0, -1, 0}, {99, 0, 0}, {0, 100000, 0}, {}};
    for (const MarkHit& hit : wrong) {
        scar_AddDecal(house, hit, place, MARK_SCORCH, true);
        EXPECT_FALSE(scar_AddModelScar(house, hit, place, 4, true));
    }
    // The water stands exactly at the hit's height, which already counts as wet.
    Fixed water = std::exchange(envState.waterLevel, place.z);   // where the wall could be marked, were it dry
    scar_AddDecal(house, wall, place, MARK_SCORCH, true);
    EXPECT_FALSE(scar_AddModelScar(house, wall, place, 4, true));
    envState.waterLevel = water;
    scar_AddDecal(house, wall, place, 5, true);
    scar_AddDecal(house, wall, place, 0, true);
    EXPECT_FALSE(scar_AddModelScar(house, wall, place, 5, true)) << "no such kind";
    EXPECT_FALSE(scar_AddModelScar(house, wall, {300 * M, 0, M}, 4, true)) << "no triangle near by";
    house->flags |= DCB_WRECK;
    scar_AddDecal(house, wall, place, MARK_SCORCH, true);
    house->flags = 0;
    auto* model = std::exchange(house->model, nullptr);
    scar_AddDecal(house, wall, place, MARK_SCORCH, true);
    EXPECT_FALSE(scar_AddModelScar(house, wall, place, 4, true));
    house->model = model;
    glass_OnRoundHit(nullptr, wall, place, MARK_SCORCH);
    // One count for every refused mark above. The scar that then succeeds at the same place shows
    // that the refusals came from the changed conditions, not from the place.
    EXPECT_EQ(Drawn(), 0);
    EXPECT_TRUE(scar_AddModelScar(house, wall, place, 4, true));
}

TEST_F(Marks, BuildingsHitLongAgoLoseTheirScarsFirst) {
    std::vector<DCB*> houses{house};
    MarkHit wall = Face(house, TSD_STONE);
    for (int i = 0; i < 40; ++i) houses.push_back(Add("house", &houseItem, POOL_STATIC));
    for (size_t i = 0; i < houses.size(); ++i) {
        // The tick dates the hits, so the houses age in the order of the list. Eight scars on each
        // of 41 houses make 328, more than are kept.
        game_TickCount = static_cast<int>(i);
        for (int k = 0; k < 8; ++k)
            EXPECT_TRUE(scar_AddModelScar(houses[i], wall, {3 * M, k * M / 8, M}, 7, true)) << i << ' ' << k;
    }
    EXPECT_FALSE(houses[0]->scars);
    EXPECT_TRUE(houses.back()->scars);
    // From the first house that still has scars, all later ones must have them too, so no gap is
    // allowed among the newer.
    auto first = std::find_if(houses.begin(), houses.end(), [](DCB* h) { return h->scars; });
    EXPECT_TRUE(std::all_of(first, houses.end(), [](DCB* h) { return h->scars; })) << "only the oldest went";
    EXPECT_FALSE(scar_AddModelScar(houses.back(), wall, {3 * M, 0, M}, 7, true)) << "the same place again";
}

TEST_F(Marks, RoundsBreakThePanesNearThem) {
    MarkHit pane = Face(house, TSD_GLASS), wall = Face(house, TSD_STONE);
    // The model's points: the middle of the panes is 2.89 m east, and 2.8 m south or 2.1 m north.
    struct {
        const char* what;
        FixedVec place;
        MarkHit hit;
        int type, panes, decals;
    } cases[] = {
        {"no mark, no glass", {3 * M, 2 * M, 2 * M}, wall, 0, 0, 0},
        {"on the pane", {3 * M, 2 * M, 2 * M}, pane, 1, 1, 0},
        {"far from any: a mark", {3 * M, -M / 4, M}, wall, 1, 0, 1},
        {"ammunition that marks no walls", {3 * M, -M / 4, M}, wall, 2, 0, 0},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.type ? glass_HitSection("glass2", house, c.hit, c.place, c.type) : 0, c.panes) << c.what;
        scar_FreeObjectScars(house);
        // Scars are cleared before both counts, so the difference shows only plain marks, not the
        // triangles of broken glass.
        int before = Drawn();
        glass_OnRoundHit(house, c.hit, c.place, c.type);
        scar_FreeObjectScars(house);
        EXPECT_EQ(Drawn() - before, 2 * c.decals) << c.what;
    }
    auto isGlass = [](const ParticleEffect* effect) { return effect->def->GetId() == "Effect_BldGlassExp"; };
    // The case on the pane breaks it twice, once through each function, with its scars cleared in
    // between.
    EXPECT_GE(std::ranges::count_if(ptl_Manager->LiveEffects(), isGlass), 2) << "always comes with a pane";

    EXPECT_EQ(glass_HitSection("glass2", house, pane, {3 * M, 2 * M, 2 * M}, 1), 1);
    int broken = Drawn();
    EXPECT_GT(broken, 2);
    // The return value counts panes in reach, not new breaks, so it stays 1 while nothing more is
    // drawn.
    EXPECT_EQ(glass_HitSection("glass2", house, pane, {3 * M, 2 * M, 2 * M}, 1), 1) << "broken already, but hit";
    EXPECT_EQ(Drawn(), broken);

    const GpmUserpoint* point = modelgpm_FindUserpointByName(house->model, "GLASS02");
    // Exactly 2 m from the pane's point. One fixed unit more, 1/65536 m, is out of reach.
    FixedVec edge = point->position + FixedVec{0, 2 * M, 0};
    scar_FreeObjectScars(house);
    EXPECT_EQ(glass_HitSection("GLASS2", house, pane, edge, 1), 1) << "the boundary counts";
    EXPECT_EQ(glass_HitSection("GLASS2", house, pane, edge + FixedVec{0, 1, 0}, 1), 0);
    houseItem.attrib |= ITEM_NO_SCAR;
    EXPECT_EQ(glass_HitSection("GLASS2", house, pane, edge, 1), 0);
}

TEST_F(Marks, BlastsBreakThePanesInReach) {
    // The pane is at x = 2.89, so the blast at x = 8 is about 5.1 m away: beyond a reach of 2 m,
    // but within 6.
    glass_OnBlast(house, {8 * M, 2 * M, M}, 2 * M, "GLASS2");
    EXPECT_FALSE(house->scars) << "too far";
    glass_OnBlast(house, {8 * M, 2 * M, M}, 6 * M, "GLASS1");
    EXPECT_FALSE(house->scars) << "another section";
    glass_OnBlast(house, {8 * M, 2 * M, M}, 6 * M, "GLASS2");
    ASSERT_TRUE(house->scars);
    // The section may have points on other sides, so the one at the front and to the north, facing
    // the blast, is picked out.
    const GpmUserpoint* near = nullptr;
    for (const GpmUserpoint& p : house->model->userpoints)
        if (p.name == "GLASS02" && p.position.x > 2 * M && p.position.y > 0) near = &p;
    ASSERT_TRUE(near);
    EXPECT_TRUE(scar_HasScarAt(house, near->position));
    EXPECT_NE(house->hidden_parts, 0u) << "the pane itself is gone";
    EXPECT_GT(Drawn(), 0);
}

// Its scars give way to those of other houses.
TEST_F(Marks, APaneBreaksOnlyOnce) {
    std::vector<int> panes;
    for (const GpmUserpoint& p : house->model->userpoints)
        if (p.name == "GLASS02") panes.push_back(p.subObject);
    ASSERT_GE(panes.size(), 2u);
    // Breaks one pane and counts only the glass effects added after those that were already live.
    auto breaks = [this](int pane) {
        size_t before = ptl_Manager->LiveEffects().size();
        dcb_BreakPart(house, pane, {M, 0, 0}, {});
        auto isGlass = [](const ParticleEffect* effect) { return effect->def->GetId() == "Effect_BldGlassExp"; };
        return std::ranges::count_if(ptl_Manager->LiveEffects() | std::views::drop(before), isGlass);
    };
    EXPECT_EQ(breaks(panes[0]), 1);
    // Without its scars the first pane must still be known as broken, or the second break would
    // start two effects instead of one.
    scar_FreeObjectScars(house);
    EXPECT_EQ(breaks(panes[1]), 1) << "the first one burst again";
}

TEST_F(Marks, EffectsComeByChance) {
    // The bounds are for 1000 rolls: about a third for glass in a blast and a tenth for paper.
    // Names match whatever their case, an unknown name always passes, and an empty one never does.
    struct {
        const char* name;
        bool blast;
        int low, high;
    } cases[] = {
        {"Effect_BldGlassExp", false, 1000, 1000},
        {"effect_bldglassexp", true, 280, 400},
        {"Effect_BldPaperExp", false, 70, 150},
        {"something else", true, 1000, 1000},
        {"", false, 0, 0},
    };
    for (const auto& c : cases) {
        int count = 0;
        for (int i = 0; i < 1000; ++i) count += glass_RollEffect(c.name, c.blast);
        EXPECT_TRUE(count >= c.low && count <= c.high) << c.name << ' ' << count;
    }
}
