// The world while it changes under the player: things are removed, scaled, hidden, and carry each other.
#include "combat/player/player.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "missions/load/create.h"
#include "support/game.h"
#include "world/models/models.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include <algorithm>
#include <gtest/gtest.h>

namespace {

constexpr int TRUCK = 100, CRATE = 110, HOUSE = 200, GUARD = 10, CRATE_TYPE = 5401;

struct Changes : testing::Test {
    void SetUp() override { ASSERT_TRUE(game.ok); }
    void TearDown() override { game_Start.difficulty = 1; }
    static DCB* Thing(int ssn) { return obj_FindBySsn(POOL_MOVING, ssn); }
    static FixedVec Ahead(const DCB* thing, float metres, float up) {
        return math_PointAhead(thing->pose, math_ToFixed(metres)) + FixedVec{0, 0, math_ToFixed(up)};
    }
    static float Apart(FixedVec a, FixedVec b) { return math_ToFloat(math_Length(a - b)); }
    static void DriveInABend(DCB* thing) {
        thing->pose.position.x += FIXED_ONE / 16;
        thing->pose.yaw += ANGLE_QUARTER / 64;
    }
    PlayedGame game{"island.bms", 0};
};

TEST_F(Changes, ARemovedHouseIsGoneFromTheLists) {
    DCB* house = game.FindStatic(HOUSE);
    game.PlaceAt(HOUSE, 0, 6, 0);
    game.Play(10);
    int buildings = sim_Near.fixed.buildings;
    dcb_KillObject(house);
    game.Play(20);
    EXPECT_EQ(std::ranges::count(sim_Near.fixed.objects, house), 0);
    EXPECT_EQ(sim_Near.fixed.buildings, buildings - 1);
}

TEST_F(Changes, AScaledCrateIsSolidAsFarAsItIsSeen) {
    DCB* crate = Thing(CRATE);
    float side = math_ToFloat(crate->model->collision.volumes[0].bounds.max.x);
    for (float scale : {2.0f, 0.5f}) {
        crate->scale = math_ToFixed(scale);
        mission_SetupObject(crate);
        HullHit hit;
        ASSERT_TRUE(hull_TraceSegment(crate, Ahead(crate, 4, 0.2f), Ahead(crate, 0, 0.2f), &hit));
        EXPECT_NEAR(4 - 4 * math_ToFloat(hit.distance), side * scale, 0.02f);
        FixedVec push;
        FixedVec beside = Ahead(crate, side * scale + 0.2f, 0.2f);
        ASSERT_TRUE(sim_TraceModelParts(nullptr, beside, FIXED_ONE / 2, crate, &push, nullptr, TRACE_PERSON));
        EXPECT_NEAR(Apart(push, {}), 0.3f, 0.05f);
    }
}

TEST_F(Changes, AHousesCeilingEndsAtItsWalls) {
    DCB* house = game.FindStatic(HOUSE);
    auto at = [house](float ahead, float left, float up) {
        FixedVec place;
        math_TransformFixed(sim_GetObjectMatrix(house), {math_ToFixed(ahead), math_ToFixed(left), math_ToFixed(up)},
                            &place);
        return place;
    };
    struct Row {
        const char* way;
        FixedVec from, to;
        bool meets;
    };
    for (const Row& row : {Row{"rises past it", at(14, -2, 0.5f), at(-2, 14, 9), false},
                           Row{"rises over its roof", at(14, 1, 0.5f), at(-14, 1, 30), false},
                           Row{"rises from within", at(0, -2, 1.5f), at(0, -2, 9), true}}) {
        HullHit hit;
        EXPECT_EQ(hull_TraceSegment(house, row.from, row.to, &hit), row.meets) << row.way;
        EXPECT_EQ(hull_TouchesSegment(house, row.from, row.to, 0), row.meets) << row.way;
    }
}

TEST_F(Changes, ATraceMeetsTheVolumesOfItsKind) {
    DCB* crate = Thing(CRATE);
    auto setKind = [crate](uint32_t kind) {
        for (CVolume& volume : crate->model->collision.volumes) volume.kind = kind;
    };
    const struct {
        VolumeKind volume;
        TraceKind trace;
        uint32_t flags;   // 0: no hit
    } cases[] = {{VOLUME_STOPS_VEHICLES, TRACE_PERSON, 0},
                 {VOLUME_STOPS_VEHICLES, TRACE_VEHICLE, 0x8},
                 {VOLUME_STOPS_VK, TRACE_VEHICLE, 0},
                 {VOLUME_STOPS_VK, TRACE_VEHICLE_VK, 0x10},
                 {VOLUME_CONTACT, TRACE_VEHICLE, TOUCHED_CONTACT},
                 {VOLUME_FOOTPRINT, TRACE_PERSON, 0x2}};
    for (auto& c : cases) {
        setKind(c.volume);
        FixedVec push;
        uint32_t flags = 1;
        EXPECT_EQ(sim_TraceModelParts(nullptr, Ahead(crate, 0.6f, 0.3f), FIXED_ONE / 2, crate, &push, &flags, c.trace),
                  c.flags != 0);
        EXPECT_EQ(flags, c.flags);
    }
}

TEST_F(Changes, FireReleasedDuringAPauseIsReleased) {
    auto button = [](MouseAction action) { mouse_OnInput({.action = action, .button = 1, .clicks = 1}); };
    ASSERT_TRUE(game.TakeRifle("WPN_M4AUTO"));
    game.Play(80);   // until it is raised
    int full = player_Slot()->loaded;
    button(MouseAction::Press);
    game.Play(12);
    game.Press(ACTION_PAUSE);
    button(MouseAction::Release);
    game.Play(3);
    int left = player_Slot()->loaded;
    ASSERT_LT(left, full);
    game.Press(ACTION_PAUSE);
    game.Play(80);
    EXPECT_GE(player_Slot()->loaded, left - 1) << "only a shot that was on its way";
}

TEST_F(Changes, ThePlayerStartsWithTheHealthOfTheDifficulty) {
    for (auto [difficulty, health] : {std::pair{0, 200}, {2, 50}}) {
        game_Start.difficulty = difficulty;
        player_initPlayer(false);
        EXPECT_EQ(game.player->health, health);
        EXPECT_EQ(dcb_GetMaxHealth(game.player), health);
    }
}

TEST_F(Changes, AGuardLetsGoOfAHiddenTarget) {
    DCB* guard = obj_FindBySsn(POOL_PEOPLE, GUARD);
    DCB* comrade = obj_FindBySsn(POOL_PEOPLE, 30);   // whether a player is hidden is the server's to say
    comrade->pose.position = Ahead(guard, 6, 0);
    game.Play(20);
    ASSERT_EQ(guard->ai->target, comrade);
    comrade->flags |= DCB_HIDDEN;
    game.Play(20);
    EXPECT_EQ(guard->ai->target, nullptr);
}

TEST_F(Changes, AnAttachmentStaysAtItsPoint) {
    DCB* truck = Thing(TRUCK);
    truck->item->attachments[0] = {CRATE_TYPE, "SOUND", modelgpm_FindUserpointNumber(truck->model, "SOUND")};
    itm_Get(itm_FindById(CRATE_TYPE))->hp = 0;   // what cannot be hurt keeps its place too
    mission_SpawnAttachments(truck, /*running=*/true);
    auto load = std::ranges::find_if(   // not its gun
        dcb_Moving(), [&](const DCB& o) { return o.parent == truck && o.item->id == CRATE_TYPE; });
    ASSERT_NE(load, dcb_Moving().end());
    EXPECT_LT(Apart(load->pose.position, Ahead(truck, 1.3f, 0.8f)), 0.02f);
    truck->move = DriveInABend;
    game.Play(64);
    EXPECT_LT(Apart(load->pose.position, Ahead(truck, 1.3f, 0.8f)), 0.02f);
    EXPECT_EQ(load->matrix.t, load->pose.position);
    EXPECT_NEAR(load->pose.yaw - truck->pose.yaw, 0, ANGLE_QUARTER / 90);
}

TEST_F(Changes, ACrateCarriesWhoStandsOnIt) {
    DCB* crate = Thing(CRATE);
    FixedVec start = crate->pose.position;
    game.Place(math_ToFloat(start.x), math_ToFloat(start.y) + 0.2f, 0);
    game.Play(30);
    ASSERT_EQ(game.player->parent, crate);
    crate->move = DriveInABend;
    game.Play(64);   // four metres east, and a quarter turn
    EXPECT_EQ(game.player->parent, crate);
    FixedVec off = game.player->pose.position - crate->pose.position;
    EXPECT_NEAR(math_ToFloat(off.x), -0.2f, 0.05f);
    EXPECT_NEAR(math_ToFloat(off.y), 0, 0.05f);
    EXPECT_EQ(game.player->pose.yaw, ANGLE_QUARTER);
}

}   // namespace
