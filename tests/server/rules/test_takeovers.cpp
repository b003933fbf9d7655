// Captures, spawn queues and vehicle markers, with several players.
#include "net/client/world/takeovers.h"
#include "server/life/respawn.h"
#include "server/life/spawnpoints.h"
#include "server/rules/match.h"
#include "server/rules/places/capture.h"
#include "server/rules/spawn/spawnmarkers.h"
#include <set>

class Takeovers : public MatchTest {
protected:
    Takeovers() { game_Match.teamchange_time = 10; }
    // One second in which these stand at the point, and all others far from it.
    static void Second(DCB* point, std::initializer_list<ServerPlayerSlot*> present) {
        for (PersonDcb& player : dcb_People()) player.pose.position = point->pose.position + FixedVec{11 << 16};
        for (ServerPlayerSlot* slot : present) slot->player->pose.position.x -= 2 << 16;
        server_CaptureTick();
        takeover_ClaimByPresence();
        takeover_Tick();
    }
};

TEST_F(Takeovers, ThreeAttackersNeedFourSeconds) {
    DCB* point = MakePoint(2);
    ServerPlayerSlot *a = Join(1), *b = Join(1), *c = Join(1);
    Second(point, {a, b, c});
    EXPECT_EQ(point->team, 0) << "it is nobody's while it is being taken";
    for (int i = 0; i < 3; ++i) Second(point, {a, b, c});
    EXPECT_EQ(takeover_FindCapture(point)->progress, 9);
    EXPECT_EQ(point->team, 0);
    Second(point, {a, b, c});
    EXPECT_EQ(point->team, 1);
    EXPECT_FALSE(takeover_FindCapture(point));
    EXPECT_EQ(Count(a, STAT_TAKEOVERS), 1);
    EXPECT_EQ(Count(b, STAT_TAKEOVERS), 0);
}

TEST_F(Takeovers, DefendersAndRivalsHoldItUp) {
    DCB* point = MakePoint(2);
    ServerPlayerSlot *blue = Join(1), *red = Join(2), *third = Join(3);
    Second(point, {red});
    Second(point, {blue, red});
    Second(point, {blue, third});
    EXPECT_EQ(point->team, 2);
    EXPECT_FALSE(takeover_FindCapture(point));
    game_Match.teamchange_time = 0;
    point->spawn_active = FIXED_ONE;
    Second(point, {blue});
    EXPECT_EQ(point->team, 1);
    EXPECT_EQ(point->spawn_active, 0);
}

TEST_F(Takeovers, AContestedCaptureIsNotCreditedToTheTeamThatLostIt) {
    DCB* point = MakePoint(0);
    ServerPlayerSlot *blue = Join(1), *red = Join(2);
    for (int i = 0; i < 5; ++i) Second(point, {blue});
    Second(point, {blue, red});
    EXPECT_EQ(takeover_FindCapture(point)->progress, 0);
    for (int i = 0; i < 10; ++i) Second(point, {red});
    EXPECT_EQ(point->team, 2);
    EXPECT_EQ(Count(red, STAT_TAKEOVERS), 1);
    EXPECT_EQ(Count(blue, STAT_TAKEOVERS), 0);
}

TEST_F(Takeovers, OrderedPointsFallInTheirOrderOnceWornDown) {
    game_Start.game_type = GAMETYPE_AAS;
    MakePoint(1, 100, /*zone=*/1);
    DCB *front = MakePoint(2, 200, /*zone=*/2), *rear = MakePoint(2, 300, /*zone=*/3);
    server_Zones.Rebuild();
    ServerPlayerSlot *blue = Join(1), *red = Join(2);
    for (int i = 0; i < 300; ++i) Second(rear, {blue});
    EXPECT_EQ(rear->team, 2);
    for (int i = 0; i < 300; ++i) Second(front, {blue, red});
    EXPECT_EQ(front->team, 2);
    int seconds = 0;
    for (; seconds < 300 && front->team == 2; ++seconds) Second(front, {blue});
    EXPECT_GT(seconds, 5);
    EXPECT_EQ(front->team, 1);
    EXPECT_EQ(Count(blue, STAT_FORWARD_TAKEOVERS), 1);
    for (int i = 0; i < 300 && rear->team == 2; ++i) Second(rear, {blue});
    EXPECT_EQ(rear->team, 1) << "it is the front now";
}

TEST_F(Takeovers, TheClientsMetersRunOnBetweenReports) {
    takeover_ResetStatus();
    DCB *near = MakePoint(2), *far = MakePoint(2, 100);
    takeover_SetProgress(near, 2, 1, 310, 620, 3);
    takeover_SetHold(far, 2, 620, 620, 0);
    for (int i = 0; i < 10; ++i) takeover_TickStatus();
    takeover_SetProgress(near, 2, 1, 372, 620, 3);
    EXPECT_EQ(takeover_FindStatus(near)->progress, 340);
    takeover_SetProgress(near, 0, 2, 0, 620, 1);
    EXPECT_EQ(takeover_FindStatus(near)->progress, 0);
    EXPECT_EQ(takeover_FindNearest({90 << 16}, 0)->object, far);
    EXPECT_EQ(takeover_FindNearest({90 << 16}, TAKEOVER_CHANGING)->object, near);
    EXPECT_FALSE(takeover_FindNearest({0, 0, 6 << 16}, TAKEOVER_INSIDE));
    EXPECT_EQ(takeover_NearestDepth({5 << 16}, 0), FIXED_ONE / 2);
    near->zone_radius = 0;
    EXPECT_EQ(takeover_NearestDepth({}, 0), 0);
    takeover_ResetStatus();
}

class SpawnQueues : public MatchTest {
protected:
    SpawnQueues() {
        game_Match.spawnregulator_psp = 5;
        spawnq_Build();
    }
    static ServerPlayerSlot* Dead(int team) {
        ServerPlayerSlot* slot = Join(team);
        slot->player->flags |= DCB_DEAD;
        return slot;
    }
    static int WaitOf(const ServerPlayerSlot* slot) {
        SpawnQueueInfo info;
        return spawnq_Describe(0, slot, &info) ? info.wait : -1;
    }
    DCB *point = MakePoint(1, 50), *other = MakePoint(1, 200);
};

TEST_F(SpawnQueues, PlayersComeBackOneAfterTheOther) {
    ServerPlayerSlot *first = Dead(1), *second = Dead(1);
    EXPECT_FALSE(spawnq_Join(point, Dead(2)));
    EXPECT_TRUE(spawnq_Join(point, first));
    EXPECT_TRUE(spawnq_Join(point, second));
    EXPECT_FALSE(spawnq_Join(point, second));
    EXPECT_EQ(WaitOf(second), 5);
    EXPECT_EQ(WaitOf(nullptr), 10);
    for (int seconds = 0; seconds < 5; ++seconds) spawnq_TickAll();
    EXPECT_FALSE(first->player->flags & DCB_DEAD);
    EXPECT_EQ(first->player->pose.position.x, 50 << 16);
    EXPECT_TRUE(second->player->flags & DCB_DEAD);
    spawnq_TickAll();
    EXPECT_FALSE(second->player->flags & DCB_DEAD);
}

TEST_F(SpawnQueues, WhoIsSentAway) {
    ServerPlayerSlot* slot = Dead(1);
    spawnq_Join(point, slot);
    spawnq_Join(other, slot);
    EXPECT_EQ(WaitOf(nullptr), 0) << "nobody waits at two points";
    for (int i = 0; i < 9; ++i) EXPECT_EQ(spawnq_Join(point, Dead(1)), i < 8);
    point->zone = 1;
    point->spawn_active = 0;
    spawnq_TickAll();
    spawnq_TickAll();
    EXPECT_EQ(WaitOf(nullptr), 0);
    spawnq_Join(other, slot);
    other->team = 2;
    spawnq_SetTeam(other);
    EXPECT_FALSE(spawn_RemoveFromQueues(slot));
    EXPECT_EQ(spawnq_CountForTeam(2), 1);
    spawnq_Join(point, slot);
    server_SetPlayerTeam(slot->player, 2);
    EXPECT_FALSE(spawn_RemoveFromQueues(slot)) << "who changes sides waits for that";
}

// The sides come in by turns, and nobody has moved on yet.
TEST_F(SpawnQueues, NobodyBeginsWhereAComradeStands) {
    std::set<std::pair<int, int>> places;
    for (int team : {1, 2}) {
        auto [first, later] = TEAM_SPAWN_MARKERS[team];
        for (int id : {first, later}) test_LoadItems("begin \"Start\"\n id " + std::to_string(id) + "\n type 4\nend\n");
        for (int place = 0; place < 6; ++place)
            Make(place < 4 ? first : later)->pose.position = {place * 8 << 16, team * 100 << 16};
    }
    for (int i = 0; i < 12; ++i) {
        ServerPlayerSlot* slot = Join(1 + i % 2);
        server_PlaceSlotPlayer(slot, SPAWN_ANY);
        places.emplace(slot->player->pose.position.x, slot->player->pose.position.y);
    }
    EXPECT_EQ(places.size(), 12);
}

TEST_F(Takeovers, VehiclesComeBackAtTheFreeMarkerNearestTheFront) {
    test_LoadItems("begin \"Pad\"\n id 7002\n type 4\n attrib: VehicleSpawn\nend\n");
    itm_Spawnables[0].item_id = 1201;
    itm_Get(itm_FindById(7002))->vehicles = 1;
    for (uint8_t zone = 1; zone <= 5; ++zone) {
        MakePoint(zone <= 2 ? 2 : 1, zone * 100, zone);
        DCB* marker = Make(7002);
        marker->zone = zone;
        marker->pose.position = {zone * 100 << 16, 20 << 16, 0};
    }
    auto wreck = [](int team) {
        VehicleDcb* truck = dcb_AsVehicle(Make(1201));
        truck->flags |= DCB_DEAD;
        truck->size = 3 << 16;
        truck->budget_team = static_cast<int8_t>(team);
        EXPECT_TRUE(spawnmarker_AddVehicle(truck, team));
        return truck;
    };
    spawnmarker_Clear();
    VehicleDcb *blue = wreck(1), *next = wreck(1), *red = wreck(2);
    DCB* parked = Make(1201);
    parked->size = 3 << 16;
    parked->pose.position = {401 << 16, 20 << 16, 0};
    spawnmarker_Build();
    spawnmarker_Tick();
    EXPECT_EQ(blue->spawn_pose.position.x >> 16, 300);
    EXPECT_EQ(next->spawn_pose.position.x >> 16, 500);
    EXPECT_EQ(red->spawn_pose.position.x >> 16, 200);
    blue->abandon_ticks = 10;
    spawnmarker_Tick();
    EXPECT_EQ(blue->abandon_ticks, 10) << "what has a marker counts on until it is back";
    spawnmarker_Clear();
}
