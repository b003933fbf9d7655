// The mission cycle. Each mission is one letter: the table has A to H.
#include "game/game.h"
#include "game/gametypes.h"
#include "missions/missiontable.h"
#include "net/session/manager.h"
#include "server/cycle.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "support/host.h"
#include <gtest/gtest.h>

struct Cycle : testing::Test {
    Cycle() {
        mission_Table.assign(8, {});
        for (size_t i = 0; i < mission_Table.size(); ++i) mission_Table[i].fileName = {static_cast<char>('A' + i)};
        server_MissionCycleReset();
        game_Match.replay = 1;
    }
    ~Cycle() override {
        mission_Table.clear();
        server_MissionCycleReset();
        game_Match = {};
        game_Start = {};
    }
    static void Fill(const char* missions) {   // small letters: one-shots
        for (; *missions; ++missions) server_MissionCycleAdd((*missions & 0x1F) - 1, /*oneShot=*/*missions >= 'a');
    }
    static std::string Play(int games) {
        std::string played;
        while (games--) {
            const MissionEntry* mission = server_MissionCycleNext();
            played += mission ? mission->fileName : "-";
        }
        return played;
    }
};

TEST_F(Cycle, PlaysInTurn) {
    Fill("ABC");
    EXPECT_EQ(Play(7), "ABCABCA");
    game_Match.replay = 0;
    EXPECT_EQ(Play(3), "BC-");
    EXPECT_EQ(Play(1), "A");   // the next session

    server_MissionCycleReset();
    EXPECT_EQ(Play(1), "-");
    EXPECT_FALSE(server_MissionCycleAdd(8) || server_MissionCycleAdd(-1) || server_MissionCycleInsert(0, 1));
}

TEST_F(Cycle, OneShotsLeaveTheList) {
    Fill("aBC");
    EXPECT_EQ(Play(5), "ABCBC");
    server_MissionCycleReset();
    Fill("d");
    EXPECT_EQ(Play(2), "D-");
}

TEST_F(Cycle, AChosenMissionComesNext) {
    Fill("ABcD");
    EXPECT_EQ(Play(3), "ABC");
    EXPECT_TRUE(server_MissionCyclePlayNext(0));
    EXPECT_EQ(Play(4), "ABDA");
    EXPECT_FALSE(server_MissionCyclePlayNext(3));
    server_SetNextMission("d");
    EXPECT_EQ(server_GetCurrentMissionEntry()->fileName, "D");
    EXPECT_EQ(Play(1), "A");
    server_MissionCycleReset();
    EXPECT_FALSE(server_PlayFirstMission());
    Fill("BbC");
    EXPECT_TRUE(server_PlayFirstMission());
    EXPECT_EQ(game_Start.mission_file, "B");
    EXPECT_EQ(Play(3), "BCB");
}

TEST_F(Cycle, ASecondPlayingSwitchesTheSides) {
    TestHost program(4);
    net_SetGameType(NET_LAN);
    for (int i : {0, 1}) mission_Table[static_cast<size_t>(i)].switchSides = true;
    mission_Table[0].gameType = GAMETYPE_TDM;
    mission_Table[1].gameType = GAMETYPE_DM;   // without sides it is played once
    Fill("ABC");
    EXPECT_TRUE(server_PlayNextMission());
    ServerPlayerSlot *host = server_GetHostSlot(), *ann = server_PlayerAdd({.name = "Ann"});
    ServerPlayerSlot* bob = server_PlayerAdd({.name = "Bob"});
    server_SetSlotTeam(host, 1);
    server_SetSlotTeam(ann, 2);
    server_SetSlotTeam(bob, 0);   // who died, watches, and comes back with the next game
    bob->rememberedTeam = 1;
    bob->isSpectator = true;
    struct {
        const char* mission;
        int hosts_team;
    } games[] = {{"A", 2}, {"B", 2}, {"C", 2}, {"A", 2}, {"A", 1}, {"B", 1}};
    for (const auto& game : games) {
        EXPECT_TRUE(server_PlayNextMission());
        EXPECT_EQ(game_Start.mission_file, game.mission);
        EXPECT_EQ(host->team, game.hosts_team);
        EXPECT_EQ(ann->team, 3 - game.hosts_team);
        EXPECT_EQ(bob->rememberedTeam, game.hosts_team);
    }
    server_MissionCyclePlayNext(0);
    EXPECT_TRUE(server_PlayNextMission());
    server_MissionCyclePlayNext(2);   // what the host has chosen comes before the second playing
    EXPECT_TRUE(server_PlayNextMission());
    EXPECT_EQ(game_Start.mission_file, "C");
    EXPECT_EQ(host->team, 1);
    server_State.last_game = true;
    EXPECT_FALSE(server_PlayNextMission());
}

// Whatever is put in or taken out while B plays, every other mission comes once, in its turn.
TEST_F(Cycle, ChangesKeepEverybodysTurn) {
    struct {
        void (*change)();
        const char* then;
    } cases[] = {
        {[] { server_MissionCycleInsert(7, 0); }, "CDHABC"},
        {[] { server_MissionCycleInsert(7, 1); }, "CDAHBC"},
        {[] { server_MissionCycleInsert(7, 2); }, "HCDABH"},
        {[] { server_MissionCycleInsert(7, 4); }, "CDHABC"},
        {[] { server_MissionCycleRemove(0); }, "CDBCDB"},
        {[] { server_MissionCycleRemove(1); }, "CDACDA"},
        {[] { server_MissionCycleRemove(2); }, "DABDAB"},
        {[] { server_MissionCycleRemove(3); }, "CABCAB"},
        {[] { server_MissionCyclePlayNext(3), server_MissionCycleRemove(1); }, "DACDAC"},
        {[] { server_MissionCyclePlayNext(3), server_MissionCycleInsert(7, 3); }, "DABCHD"},
        {[] { server_MissionCyclePlayNext(3), server_MissionCycleRemove(3); }, "CABCAB"},
        {[] { server_MissionCycleRemove(1), server_MissionCycleInsert(7, 1); }, "HCDAHC"},
    };
    for (const auto& c : cases) {
        server_MissionCycleReset();
        Fill("ABCD");
        EXPECT_EQ(Play(2), "AB");
        c.change();
        EXPECT_EQ(Play(6), c.then) << &c - cases;
    }
}
