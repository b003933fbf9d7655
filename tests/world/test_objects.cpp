// Objects: their pools, seats, doors, groups, routes and areas.
#include "combat/weapons/powerups/powerup.h"
#include "core/files/pff.h"
#include "game/game.h"
#include "game/role.h"
#include "server/senders.h"
#include "vehicles/move/seats.h"
#include "world.h"
#include "world/models/models.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/debris.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/places.h"
#include "world/objects/seats/seats.h"
#include "world/sim/near/proximity.h"
#include <set>

using Objects = WorldTest;

TEST_F(Objects, HandlesNameRecordsOfThePoolsOnly) {
    DCB* crate = Make(5401);
    DCB* person = Make(5007);
    EXPECT_EQ(dcb_HandleOf(crate), 0x1000);
    EXPECT_EQ(dcb_FromHandle(0x1000), crate);
    EXPECT_EQ(dcb_FromHandle(dcb_HandleOf(person)), person);
    DCB outside;
    EXPECT_EQ(dcb_HandleOf(&outside), DCB_NONE);
    EXPECT_EQ(dcb_HandleOf(nullptr), DCB_NONE);
    EXPECT_FALSE(dcb_IsObject(&person->size));
    for (int handle : {0xFFFF, 0x5000, 0x0100, 0x14B0, 0x4080})
        EXPECT_EQ(dcb_FromHandle(static_cast<DcbHandle>(handle)), nullptr) << handle;
    dcb_ClaimHandle(0x1009);
    EXPECT_EQ(dcb_GetCount(POOL_MOVING), 10);
    dcb_ClaimHandle(0x14B0);
    EXPECT_EQ(dcb_GetCount(POOL_MOVING), 10);
    EXPECT_EQ(dcb_AsVehicle(person), nullptr);
    EXPECT_EQ(dcb_AsPerson(person), person);
}

TEST_F(Objects, KilledRecordsComeBackOnlyWhenAsked) {
    DCB* first = Make(5401, 1);
    DCB* second = Make(5401, 2);
    dcb_KillObject(first);
    EXPECT_EQ(dcb_FindBySsn(1), nullptr);
    EXPECT_EQ(dcb_FindBySsn(2), second);
    DCB* fresh = dcb_AllocObject(POOL_MOVING, 0);
    EXPECT_EQ(dcb_GetIndex(POOL_MOVING, fresh), 2);
    fresh->item_index = 1;
    EXPECT_EQ(dcb_AllocObject(POOL_MOVING, 1), first);
    for (int i = dcb_GetCount(POOL_MOVING); i < MOVING_MOST; ++i) dcb_AllocObject(POOL_MOVING, 0)->item_index = 1;
    EXPECT_EQ(dcb_AllocObject(POOL_MOVING, 0), first) << "all others are in use";
    first->item_index = 1;
    EXPECT_EQ(dcb_AllocObject(POOL_MOVING, 0), nullptr);
}

// After an hour of a match all have been in use. One that was removed a moment ago waits for its turn: others may still
// speak of what it was.
TEST_F(Objects, RemovedRecordsComeBackInTurnWhenNoneIsFresh) {
    std::set<int> taken;
    for (int i = 0; i < 2 * MOVING_MOST; ++i) {
        DCB* crate = dcb_AllocObject(POOL_MOVING, 0);
        ASSERT_NE(crate, nullptr) << i;
        itm_BindObject(crate, itm_FindById(5401));
        taken.insert(dcb_GetIndex(POOL_MOVING, crate));
        dcb_KillObject(crate);
        if (i % MOVING_MOST != MOVING_MOST - 1) continue;
        EXPECT_EQ(taken.size(), size_t{MOVING_MOST}) << "each once, round " << i / MOVING_MOST;
        taken.clear();
    }
}

// Also who stands on its gun.
TEST_F(Objects, NobodyComesAlongWithAVehicleThatIsPutElsewhere) {
    DCB *truck = Make(1201), *gun = Make(5521), *other = Make(1201);
    gun->parent = truck;
    gun->attachment = 1;
    DCB *onTruck = Make(5007), *onGun = Make(5007), *gunner = Make(5007), *beside = Make(5007);
    onTruck->parent = truck;
    onGun->parent = gunner->parent = gunner->mounted_on = gun;
    beside->parent = other;
    dcb_DetachRiders(truck);
    EXPECT_EQ(onTruck->parent, nullptr);
    EXPECT_EQ(onGun->parent, nullptr);
    EXPECT_EQ(gunner->parent, gun) << "the seat holds them";
    EXPECT_EQ(beside->parent, other);
}

TEST_F(Objects, AHeapOfWeaponsHidesNeitherCarsNorPeople) {
    PowerupDef pickup;
    DCB* person = Make(5007);
    for (int i = 0; i < 2 * NEARBY_MOST; ++i) Make(5401)->powerup.def = &pickup;
    DCB *truck = Make(1201), *other = Make(5007);
    sim_ResetProximity();
    auto near = std::span(person->nearby, static_cast<size_t>(person->nearby_count));
    EXPECT_EQ(near.size(), size_t{NEARBY_MOST});
    for (const DCB* object : {truck, other}) EXPECT_EQ(std::ranges::count(near, object), 1);
}

TEST_F(Objects, TemplatesGoToThePoolOfTheirItem) {
    DCB form;
    form.item_index = itm_FindById(5401);
    form.ssn = 9;
    DCB* crate = dcb_SpawnFromTemplate(form);
    EXPECT_EQ(dcb_PoolOf(crate), POOL_MOVING);
    EXPECT_EQ(crate->item->id, 5401);
    EXPECT_EQ(dcb_FindBySsn(9), crate);
    EXPECT_EQ(dcb_SpawnFromTemplate({}), nullptr);
}

TEST_F(Objects, NobodyPointsAtARemovedObject) {
    auto* truck = static_cast<VehicleDcb*>(Make(1201));
    auto* driver = static_cast<PersonDcb*>(Make(4501));
    DCB* crate = Make(5401);
    mission_AllocAiRecord(driver)->target = truck;
    driver->mounted_on = driver->parent = truck;
    driver->mount_kind = MOUNT_DRIVER;
    truck->driver = driver;
    crate->parent = crate->last_attacker = truck;
    dcb_AttachCarried(truck, crate);
    mission_ObjectSets.Add(3, truck);
    truck->group = 3;
    dcb_KillObject(truck);
    EXPECT_EQ(driver->mounted_on, nullptr);
    EXPECT_EQ(driver->mount_kind, MOUNT_NONE);
    EXPECT_EQ(driver->parent, nullptr);
    EXPECT_EQ(driver->ai->target, nullptr);
    EXPECT_EQ(crate->parent, nullptr);
    EXPECT_EQ(crate->last_attacker, nullptr);
    EXPECT_EQ(crate->carrier, nullptr);
    EXPECT_EQ(crate->flags & DCB_CARRIED, 0u);
    EXPECT_TRUE(mission_ObjectSets.lists[3].empty());
    EXPECT_EQ(truck->reuse_key, 1);
    dcb_KillObject(driver);
    EXPECT_EQ(mission_AiRecords[0].owner, nullptr);
}

TEST_F(Objects, PosesGoToTheWorldAndBack) {
    FixedPose carrier = {{100 << 16, -50 << 16, 7 << 16}, 0x2AAAAAAA, 0x05555555, -0x03333333};
    FixedPose own = {{3 << 16, 2 << 16, 1 << 16}, 0x10000000, 0x01000000, 0x02000000};
    FixedPose world, back;
    dcb_LocalToWorld(&world, own, carrier);
    dcb_WorldToLocal(&back, world, carrier);
    EXPECT_NEAR(back.position.x, own.position.x, 400);
    EXPECT_NEAR(back.position.y, own.position.y, 400);
    EXPECT_NEAR(back.position.z, own.position.z, 400);
    constexpr double CLOSE = 0x100000000 / 1024.0;   // the sine table's step
    EXPECT_NEAR(back.yaw, own.yaw, CLOSE);
    EXPECT_NEAR(back.pitch, own.pitch, CLOSE);
    EXPECT_NEAR(back.roll, own.roll, CLOSE);

    FixedPose turned = {{}, ANGLE_QUARTER, 0, 0};
    dcb_LocalToWorld(&world, {{FIXED_ONE, 0, 0}, 0, 0, 0}, turned);
    EXPECT_NEAR(world.position.y, FIXED_ONE, 4);
    EXPECT_NEAR(world.position.x, 0, 4);
}

TEST_F(Objects, HealthFollowsTheDifficulty) {
    DCB* person = Make(5007);
    EXPECT_EQ(person->health, 100);
    player_Local = static_cast<PersonDcb*>(person);
    struct Case {
        int difficulty, most;
    };
    for (Case c : {Case{0, 200}, Case{1, 100}, Case{2, 50}}) {
        game_Start.difficulty = c.difficulty;
        EXPECT_EQ(dcb_GetMaxHealth(person), c.most);
    }
    game_Start.difficulty = 1;
}

// --- Set-up

// The starter content's truck, with a box and points of the test's own.
class Trucks : public WorldTest {
protected:
    void SetUp() override {
        test_UseContent();
        GpmModel* model = modelgpm_GetModel("truck");
        ASSERT_TRUE(model);
        model->collision.bounds.min = {-3 * FIXED_ONE, -FIXED_ONE, 0};
        model->collision.bounds.max = {3 * FIXED_ONE, FIXED_ONE, 2 * FIXED_ONE};
        model->userpoints = {{.position = {FIXED_ONE, 0, FIXED_ONE}, .name = "CTRL1"},
                             {.position = {0, 0, FIXED_ONE}, .name = "target"},
                             {.position = {-FIXED_ONE, 0, FIXED_ONE}, .name = "site2"},
                             {.position = {-2 * FIXED_ONE, 0, FIXED_ONE}, .name = "SITE3"}};
        dcb_EnableItemType(itm_FindById(1201));
    }
    void TearDown() override {
        modelgpm_FreeAll();
        pff_Close(0);   // other tests have files of their own
    }
};

TEST_F(Trucks, SetUpFindsBoundsAndPoints) {
    DCB* truck = Make(1201);
    truck->scale = 2 * FIXED_ONE;
    truck->pose = {{10 << 16, 0, 0}, ANGLE_QUARTER, 0, 0};
    mission_SetupObject(truck);
    EXPECT_EQ(truck->center_offset, (FixedVec{0, 0, 2 * FIXED_ONE}));
    EXPECT_NEAR(truck->bounds_radius, 2 * 3.3166 * FIXED_ONE, 20);
    EXPECT_EQ(truck->size, truck->bounds_radius + 0x1000);
    EXPECT_EQ(truck->item->target_point, 2);
    EXPECT_EQ(truck->item->camera_point, 0);
    EXPECT_TRUE(truck->flags & DCB_REFLECTED);
    EXPECT_EQ(truck->previous, truck->pose);

    DCB* house = Make(2101);   // without health: nothing hurts it
    mission_SetupObject(house);
    EXPECT_TRUE(house->flags & DCB_INDESTRUCTIBLE);
    EXPECT_EQ(house->health, 1);
    EXPECT_EQ(house->group_member, 255);
}

TEST_F(Trucks, SeatsAreFoundTakenAndLeft) {
    auto* truck = static_cast<VehicleDcb*>(Make(1201));
    auto* person = static_cast<PersonDcb*>(Make(5007));
    mission_SetupObject(truck);
    EXPECT_EQ(truck->item->seat_points[SEAT_DRIVER], 1);
    EXPECT_EQ(truck->item->seat_points[1], 4);
    EXPECT_EQ(truck->item->seat_kinds[0], 2);

    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    ASSERT_EQ(dcb_FindSeatVehicle(objects, seats, truck), 3);
    EXPECT_EQ(seats[0], SEAT_DRIVER);
    EXPECT_EQ(seats[2], 1);

    EXPECT_TRUE(dcb_TryBoardVehicle(person, truck));
    EXPECT_TRUE(dcb_BoardSeat(dcb_HandleOf(person), dcb_HandleOf(truck), SEAT_DRIVER));
    EXPECT_EQ(truck->driver, person);
    EXPECT_EQ(person->mount_kind, MOUNT_DRIVER_ONLY);
    EXPECT_TRUE(dcb_BoardSeat(dcb_HandleOf(person), dcb_HandleOf(truck), 0));
    EXPECT_EQ(truck->driver, nullptr);
    dcb_ServerDismount(person);
    EXPECT_EQ(truck->occupants[0], DCB_NONE);

    game_Role.host = false;   // a client only asks
    dcb_SendSeatChange(person, SEAT_DRIVER, truck);
    EXPECT_EQ(truck->driver, nullptr);
    game_Role.host = true;
    dcb_SendSeatChange(person, SEAT_DRIVER, truck);
    EXPECT_EQ(truck->driver, person);

    EXPECT_FALSE(dcb_BoardSeat(dcb_HandleOf(person), dcb_HandleOf(truck), SEAT_GUNNER));   // it has none
    EXPECT_FALSE(dcb_BoardSeat(dcb_HandleOf(person), dcb_HandleOf(truck), 99));
    EXPECT_FALSE(dcb_BoardSeat(dcb_HandleOf(truck), dcb_HandleOf(person), 0));
    truck->flags |= DCB_DEAD;
    EXPECT_FALSE(dcb_BoardSeat(dcb_HandleOf(person), dcb_HandleOf(truck), 0));
}

TEST_F(Objects, BoardingPointCountsHeightHalf) {
    auto* truck = static_cast<VehicleDcb*>(Make(1201));
    truck->home_pose = truck->pose;
    truck->pose.position = {5 * FIXED_ONE, 0, 12 * FIXED_ONE};
    EXPECT_TRUE(dcb_IsAtBoardingPoint(truck));
    truck->pose.position = {8 * FIXED_ONE, 0, 4 * FIXED_ONE};
    EXPECT_FALSE(dcb_IsAtBoardingPoint(truck));
}

TEST_F(Objects, DebrisMakesSpaceForNewPieces) {
    Debris* first = dcb_AllocDebris();
    first->part = 5;
    for (int i = 1; i < DEBRIS_MOST; ++i) EXPECT_NE(dcb_AllocDebris(), first);
    EXPECT_EQ(dcb_AllocDebris(), first);
    EXPECT_EQ(first->part, 0);
    EXPECT_EQ(dcb_FindDebrisType("rock_m"), 6);
    EXPECT_EQ(dcb_GetDebrisType(13), nullptr);
}

// --- Doors

TEST_F(Objects, DoorsRampOpenAndClosed) {
    DCB* house = Make(2101);
    int index = fader_Alloc();
    *fader_Get(index) = {FADER_CLOSED, 0, 0x2000, 0x2000, house, 1};
    house->first_fader = index;

    obj_OperateDoor(house, EVENT_DOOR_CLOSE);   // closed already
    fader_Tick();
    EXPECT_EQ(obj_GetDoorValue(house, 1), 0);
    obj_OperateDoor(house, EVENT_DOOR_OPEN);
    for (int i = 0; i < 7; ++i) fader_Tick();
    EXPECT_FALSE(obj_IsDoorOpen(house));
    fader_Tick();
    EXPECT_TRUE(obj_IsDoorOpen(house));
    fader_Tick();
    EXPECT_EQ(obj_GetDoorValue(house, 1), FIXED_ONE);

    obj_OperateDoor(house, EVENT_DOOR_CLOSE);
    for (int i = 0; i < 3; ++i) fader_Tick();
    obj_OperateDoor(house, EVENT_DOOR_OPEN);   // turns round on its way
    for (int i = 0; i < 3; ++i) fader_Tick();
    EXPECT_TRUE(obj_IsDoorOpen(house));
    EXPECT_FALSE(obj_IsDoorOpen(Make(5401)));

    obj_OperateDoor(house, EVENT_DOOR_CLOSE);
    dcb_KillObject(house);   // and whatever takes its place has no door
    for (int i = 0; i < 10; ++i) fader_Tick();
}

TEST_F(Objects, FadersRunOut) {
    for (int i = 0; i < FADERS_MOST; ++i) ASSERT_EQ(fader_Alloc(), i);
    EXPECT_EQ(fader_Alloc(), -1);
    fader_Reset();
    EXPECT_EQ(fader_Alloc(), 0);
}

// --- The mission's tables

TEST_F(Objects, GroupsCountTheLiving) {
    DCB* guards[3];
    for (DCB*& guard : guards) (guard = Make(4501))->mission_group = 5;
    Make(5401)->mission_group = 0;
    Make(5401)->mission_group = 5000;   // no such group: it counts nowhere
    mission_CountGroupMembers();
    EXPECT_EQ(mission_Groups[5].members, 3);
    EXPECT_EQ(mission_Groups[0].members, 0);
    guards[0]->flags |= DCB_DEAD;
    guards[1]->health = 0;
    mission_CountGroupsAlive();
    EXPECT_EQ(mission_Groups[5].alive, 1);
    EXPECT_EQ(mission_Groups[5].censuses, 1);
    for (int group : {-1, 64, 5}) mission_SetGroupEngaged(group);
    EXPECT_EQ(mission_Groups[5].state, 2);
    obj_SetGroupValueD(5, 60);
    EXPECT_EQ(mission_Groups[5].speed, 1092266);
}

TEST_F(Objects, RoutesNameTheNearestPoint) {
    for (int i = 0; i < 3; ++i) Make(6005)->pose.position.x = i * 10 * FIXED_ONE;
    mission_Routes[4] = {0, 4, {2, 1, 0, 0xFFF}};
    DCB* guard = Make(4501);
    EXPECT_EQ(obj_NearestGroupMarker(guard, 4), 0);   // without an AI record
    mission_AllocAiRecord(guard)->route_point = 17;
    guard->pose.position.x = 11 * FIXED_ONE;
    EXPECT_EQ(obj_NearestGroupMarker(guard, 4), 1);
    EXPECT_EQ(obj_NearestGroupMarker(guard, 126), 0);
    EXPECT_EQ(obj_NearestGroupMarker(guard, 125), 17);
    EXPECT_EQ(mission_GetRoutePoint(4, 3), nullptr);
    EXPECT_EQ(mission_GetRoutePoint(4, 4), nullptr);
    EXPECT_EQ(mission_GetRoutePoint(-1, 0), nullptr);
}

TEST_F(Objects, AreasAndZonesHoldPoints) {
    mission_Header.area_count = 2;
    mission_Areas[0] = {7, 0, 100, 0, 100, 0, 10, AREA_HEIGHT};
    mission_Areas[1] = {8, 0, 100, 0, 100, 0, 10, AREA_BOUNDARY};
    EXPECT_TRUE(mission_IsInArea(*mission_FindArea(7), {100, 0, 10}));
    EXPECT_FALSE(mission_IsInArea(*mission_FindArea(7), {50, 50, 11}));
    EXPECT_TRUE(mission_IsInArea(*mission_FindArea(8), {50, 50, 11}));
    EXPECT_EQ(mission_FindArea(9), nullptr);

    player_Local = static_cast<PersonDcb*>(Make(5007));
    player_Local->pose.position = {200, 0, 0};
    obj_BoundaryCounterTick();
    obj_BoundaryCounterTick();
    EXPECT_EQ(obj_BoundaryCounter(), 2);
    player_Local->pose.position = {50, 0, 0};
    obj_BoundaryCounterTick();
    EXPECT_EQ(obj_BoundaryCounter(), 0);

    mission_ZoneCount = 2;
    mission_Zones[0] = {{0, 0, 0}, {10, 10, 10}, ZONE_REVERB, 1, 0};
    mission_Zones[1] = {{5, 5, 5}, {10, 10, 10}, ZONE_REVERB, 2, 0};
    EXPECT_EQ(mission_FindZone(ZONE_REVERB, {6, 6, 6})->value1, 2);
    EXPECT_EQ(mission_FindZone(ZONE_REVERB, {5, 6, 6})->value1, 1);
    EXPECT_EQ(mission_FindZone(ZONE_REVERB, {10, 6, 6}), nullptr);
    EXPECT_EQ(mission_FindZone(ZONE_MUSIC, {6, 6, 6}), nullptr);
}

TEST_F(Objects, NextMissionIsABareName) {
    struct Case {
        const char stem[9];
        const char* name;   // null: refused
    };
    for (const Case& c : {Case{"island2", "island2.bms"}, Case{"m1234567", "m1234567.bms"}, Case{"../../x", nullptr},
                          Case{"a/b", nullptr}, Case{"a\\b", nullptr}, Case{"c:x", nullptr}, Case{"", nullptr}}) {
        ByteReader stem(c.stem, 8);
        MissionZone zone;
        zone.value1 = stem.I32();
        zone.value2 = stem.I32();
        char name[13];
        EXPECT_EQ(mission_GetNextMission(zone, name), c.name != nullptr) << c.stem;
        if (c.name) {
            EXPECT_STREQ(name, c.name);
        }
    }
}

TEST_F(Objects, EventsSetWhatAnAiDoes) {
    DCB* truck = Make(1201);
    dcb_ApplyAiSetting(5, 0, 0, truck);   // no AI record: nothing
    MissionAiRecord* ai = mission_AllocAiRecord(truck);
    dcb_ApplyAiSetting(5, 0, 0, truck);
    EXPECT_EQ(ai->alert, 2);
    dcb_ApplyAiSetting(8, 70, 0, truck);
    EXPECT_EQ(ai->hit_chance, 30);
    dcb_ApplyAiSetting(11, 3, 0, truck);
    EXPECT_EQ(ai->fire_timer, 186);
    dcb_ApplyAiSetting(3, 1, 0, truck);
    EXPECT_EQ(ai->flags, 0x2000u);
    dcb_ApplyAiSetting(3, 0, 0, truck);
    EXPECT_EQ(ai->flags, 0u);
    dcb_ApplyAiSetting(13, 0, 0, truck);   // north, as on a compass
    EXPECT_EQ(truck->turn_target, ANGLE_QUARTER);
}

TEST_F(Objects, ObjectSetsKeepEachObjectOnce) {
    DCB* crate = Make(5401);
    EXPECT_EQ(mission_ObjectSets.Add(3, crate), 0);
    EXPECT_EQ(mission_ObjectSets.Add(3, Make(5401)), 1);
    EXPECT_EQ(mission_ObjectSets.Add(3, crate), 0);
    EXPECT_EQ(mission_ObjectSets.lists[3].size(), 2u);
    EXPECT_EQ(mission_ObjectSets.Add(0, crate), -1);
    EXPECT_EQ(mission_ObjectSets.FirstFree(), 1);
    for (int key = 1; key < 256; ++key) mission_ObjectSets.Add(key, crate);
    EXPECT_EQ(mission_ObjectSets.FirstFree(), 0);
}

TEST_F(Objects, InsertionPointsStandInTheOrderOfTheirZones) {
    test_LoadItems("begin Flag\nid 50\ntype 5\nattrib: SpawnPoint\nend\n");
    DCB* second = Make(50);
    DCB* first = Make(50);
    second->zone = 2;
    first->zone = 1;
    dcb_BuildInsertionPoints();
    EXPECT_EQ(dcb_GetInsertionPoint(1), first);
    EXPECT_EQ(dcb_GetInsertionPoint(3), nullptr);
    EXPECT_EQ(dcb_GetInsertionPoint(0), nullptr);
    EXPECT_EQ(dcb_FindInsertionPoint(second), 1);
    EXPECT_EQ(dcb_FindInsertionPoint(Make(5401)), -1);
}
