// Shadows: where they fall, who has one, and what stands in for them.
#include "game/role.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/shadows/casters.h"
#include <gtest/gtest.h>

// Checks how shadows are placed and shared out, on flat ground 10 m high. Each test puts objects
// into the pools, registers them as casters and reads the result from the shared shadowTable or
// from the list that ranking returns. Ranking works on what the last update of each caster left,
// so the fixture's helper updates the whole table before it ranks. Other tests call the placement
// functions directly with worked coordinates.
static constexpr Fixed M = FIXED_ONE;

// Flat ground at 10 m, seen from the origin towards the east.
class Shadows : public testing::Test {
protected:
    void SetUp() override {
        math_Init();
        ground_Clear();
        // Heights are stored in 1/256 m, so 10 * 256 is the 10 m that the expected positions below
        // rely on.
        polytrn.heights.assign(GROUND_SIDE * GROUND_SIDE, 10 * 256);
        for (auto& row : polytrn.sectors) std::fill(std::begin(row), std::end(row), 1);
        dcb_CreatePools();
        item.kind = KIND_PERSON;
        shadow_StartMission(1);
    }
    void TearDown() override {
        shadow_StartMission(0);
        dcb_FreePools();
        ground_Clear();
    }
    // The feet stand on the ground at 10 m and the centre 1 m above them. The previous pose equals
    // the present one, so the object counts as standing still. The handle from shadow_AddCaster is
    // kept in the object, and 0 means that it has no caster.
    DCB* Add(int x, int y, int pool = POOL_PEOPLE) {
        DCB* object = dcb_AllocObject(pool, 0);
        object->item_index = 1;
        object->item = &item;
        object->pose.position = {x * M, y * M, 10 * M};
        object->previous = object->pose;
        object->size = object->bounds_radius = M;
        object->center_offset = {0, 0, M};
        object->shadow = shadow_AddCaster(object);
        return object;
    }
    std::span<ShadowCaster* const> Rank() {
        for (ShadowCaster& c : shadowTable.casters) shadow_UpdateCaster(&c);
        return shadow_RankCasters({{0, 0, 12 * M}, 0, 0, 0});
    }
    ItemDef item;
};

// Each case starts 2 m above the ground. A light's z points east and its x points south, against
// world y. A slope of a quarter therefore carries the 2 m drop 8 m south, from 50 to 42. The level
// light sinks half a metre for each metre, so it lands after four steps at 104.
TEST_F(Shadows, FallAlongTheLight) {
    FixedVec from{100 * M, 50 * M, 12 * M};
    struct {
        const char* what;
        Vec3 light;
        FixedVec ground;
        int size;
    } cases[] = {
        {"straight overhead", {0, -1, 0}, {100 * M, 50 * M, 10 * M}, 6},
        {"from the west, 45 degrees", {0, -1, 1}, {102 * M, 50 * M, 10 * M}, 6},
        {"from the north, a quarter up", {1, -0.25f, 0}, {100 * M, 42 * M, 10 * M}, 15},
        {"nearly level: no farther than the largest grid", {0, -0.00001f, 1}, {120 * M, 50 * M, 10 * M}, 20},
        {"level, or a lamp below: half a metre down at each step", {0, 0, 1}, {104 * M, 50 * M, 10 * M}, 20},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(shadow_FindGround(from, c.light), c.ground) << c.what;
        EXPECT_EQ(shadow_GridSize(6, c.light), c.size) << c.what;
    }
    EXPECT_EQ(shadow_FindGround({0, 0, 9 * M}, {0, -1, 1}), (FixedVec{0, 0, 10 * M})) << "from below the ground";
}

// The corner has the least x and the greatest y, half a grid from the spot, and is then rounded.
// For 20 m that gives 90.25 and 60.25, which become 92 and 60, both multiples of 4.
TEST_F(Shadows, GridsSnapCoarserAsTheyGrow) {
    FixedVec ground{100 * M + M / 4, 50 * M + M / 4, 0};
    EXPECT_EQ(shadow_GridCorner(ground, 6), (FixedVec{97 * M, 53 * M, 0}));
    EXPECT_EQ(shadow_GridCorner(ground, 12), (FixedVec{94 * M, 56 * M, 0}));
    EXPECT_EQ(shadow_GridCorner(ground, 20), (FixedVec{92 * M, 60 * M, 0}));
}

TEST_F(Shadows, TheNearestHavePicturesAndGrids) {
    std::vector<DCB*> people;
    for (int i = 0; i < 30; ++i) people.push_back(Add(10 + i, 0));
    // The low 15 bits of the handle are the index into the table.
    auto caster = [&](int i) -> ShadowCaster& { return shadowTable.casters[people[i]->shadow & 0x7fff]; };
    ASSERT_EQ(Rank().size(), 24u);
    for (int i = 0; i < 30; ++i) {
        EXPECT_EQ(caster(i).target, i < 12 ? i : -1) << i;
        EXPECT_EQ(caster(i).grid >= 0, i < 24) << i;
    }

    // Someone 10 m behind ranks as if 50 m ahead, after the farthest of the others at 39 m. With
    // the first four out of the running, the 24 grids go to numbers 4 to 27, so 27 is the last to
    // get one.
    people[0]->pose.position.x = people[0]->previous.position.x = -10 * M;
    people[1]->flags |= DCB_HIDDEN;
    people[2]->pose.position.x = people[2]->previous.position.x = 321 * M;
    shadow_ForgetCaster(people[3]);
    Rank();
    EXPECT_EQ(caster(0).grid, -1) << "10 m behind counts as 50 m ahead";
    for (int i : {1, 2, 3}) EXPECT_EQ(caster(i).grid, -1) << i;
    EXPECT_GE(caster(27).grid, 0) << "their grids go to others";
    std::vector<bool> taken(SHADOW_GRIDS);
    for (const ShadowCaster& c : shadowTable.casters)
        if (c.grid >= 0) {
            EXPECT_FALSE(taken[c.grid]) << "two casters on one grid";
            taken[c.grid] = true;
        }
}

TEST_F(Shadows, PassengersAreDrawnWithWhatTheySitIn) {
    DCB *driver = Add(10, 0), *truck = Add(11, 0, POOL_MOVING);
    driver->mounted_on = truck;
    // One ranked caster means that the driver is left to the truck's shadow. A gunner depends on
    // the truck's group as well: with 0 he throws his own, with 3 he does not.
    for (auto [kind, group, seated] : {std::tuple{MOUNT_NONE, 0, false},
                                       {MOUNT_PASSENGER, 0, true},
                                       {MOUNT_DRIVER, 0, true},
                                       {MOUNT_GUNNER, 0, false},
                                       {MOUNT_GUNNER, 3, true},
                                       {MOUNT_DRIVER_ONLY, 0, true}}) {
        driver->mount_kind = kind;
        truck->group = static_cast<uint8_t>(group);
        EXPECT_EQ(Rank().size(), seated ? 1u : 2u) << kind;
    }
}

TEST_F(Shadows, WithoutACardLieBelowWhoeverThrowsThem) {
    shadow_StartMission(1, SHADOW_BLOBS);
    // At this slope 1 m of height would carry a shadow 4 m along, so a blob that followed the
    // light would miss the feet.
    shadowTable.light = {0, -0.25f, 1};   // a low sun
    Add(10, 3);
    auto ranked = Rank();
    ASSERT_EQ(ranked.size(), 1u);
    EXPECT_EQ(ranked[0]->target, -1) << "nobody is drawn a second time";
    EXPECT_EQ(ranked[0]->ground, (FixedVec{10 * M, 3 * M, 10 * M}));
    EXPECT_EQ(ranked[0]->size, GRID_LEAST);
}

TEST_F(Shadows, ABlobHasSpaceHoweverItIsTurned) {
    shadow_StartMission(1, SHADOW_BLOBS);
    const float extents[][2] = {{2.1f, 2.1f}, {4.2f, 6.6f}, {6.4f, 10.4f}};
    DCB* object = Add(10, 3);
    for (const auto& [across, along] : extents) {
        item.shadow_extent[0] = across, item.shadow_extent[1] = along;
        // Half of each side, turned by 45 degrees, adds up along x: for 6.4 by 10.4 m that is 8.4
        // * 0.7071, about 5.9 m.
        auto reach = math_ToFixed((across + along) * 0.5f * 0.7071f);   // turned by 45 degrees
        // Quarter metres over 4 m try the places a spot can have between two snapped corners.
        for (int quarter = 0; quarter < 16; ++quarter) {
            object->pose.position.x = object->previous.position.x = 10 * M + quarter * M / 4;
            const ShadowCaster& c = *Rank()[0];
            FixedVec corner = shadow_GridCorner(c.ground, c.size);
            EXPECT_LE(corner.x, c.ground.x - reach) << along << " m long, " << quarter;
            EXPECT_GE(corner.x + c.size * M, c.ground.x + reach) << along << " m long, " << quarter;
        }
    }
}

TEST_F(Shadows, ThereIsSpaceForSoManyAtOnce) {
    DCB* first = Add(0, 0);
    EXPECT_EQ(shadow_AddCaster(first), first->shadow) << "registered twice";
    // Counting starts at 1 because the first object already holds a place, so this fills the table
    // exactly.
    for (int i = 1; i < SHADOW_CASTERS; ++i) EXPECT_NE(Add(0, 0, POOL_STATIC)->shadow, 0);
    EXPECT_EQ(Add(0, 0, POOL_STATIC)->shadow, 0);
    shadow_ForgetCaster(first);
    EXPECT_NE(Add(0, 0, POOL_STATIC)->shadow, 0) << "in a long match many come and go";
    shadow_StartMission(0);
    EXPECT_EQ(shadow_AddCaster(first), 0);
}
