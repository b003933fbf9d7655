// The mission cycle. Each mission is one letter: the table has A to H.
#include "game/game.h"
#include "missions/missiontable.h"
#include "server/cycle.h"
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
