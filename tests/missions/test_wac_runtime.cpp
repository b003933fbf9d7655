// Scripts in a running mission: when they load and run, what outlives a mission, and what travels.
#include "game/game.h"
#include "game/role.h"
#include "game/state.h"
#include "game/text/messages.h"
#include "hud/debug/dbginfo.h"
#include "input/console/console.h"
#include "missions/events/vocabulary.h"
#include "missions/wac/keywords/call.h"
#include "missions/wac/program.h"
#include "missions/wac/reference.h"
#include "missions/wac/replicate.h"
#include "missions/wac/wac.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "support/missions/ownmission.h"
#include "world/objects/dcb/pools.h"
#include <cstring>
#include <gtest/gtest.h>

namespace {

constexpr auto AS_IT_IS = [](MissionFile&) {};

struct ScriptFile {
    explicit ScriptFile(std::string_view text) { file_Replace("aown.wac", text); }
    ~ScriptFile() { std::filesystem::remove("aown.wac"); }
};

int32_t V(int number) { return *wac_GetVariable(number); }

}   // namespace

TEST(MissionScripts, AFaultIsOneLineAndTheMissionGoesOn) {
    OwnMission mission(AS_IT_IS);
    ScriptFile script("V1 = 7\r\ninc V2 foo\r\nbar IF ticks > 0 THEN inc V3 END");
    ProblemLog problems;
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{"aown.wac (2) Unknown 'FOO'"});
    int32_t before = wac_State.ticks;
    game.Play(3 * TICKS_PER_SECOND);
    EXPECT_EQ(wac_State.ticks, before + 3);
    EXPECT_EQ(V(1), 7);
    EXPECT_EQ(V(2), wac_State.ticks);
    EXPECT_EQ(V(3), wac_State.ticks - 1);
}

TEST(MissionScripts, StartWithWhatStartEventsHaveSet) {
    OwnMission mission([](MissionFile& m) {
        EventBlock& e = m.events;
        e.actions.push_back({.type = ACT_VARIABLE, .subtype = VARIABLE_SET, .a = 5, .b = 3});
        e.events.push_back(
            {.flags = EVENT_AT_START, .first_action = static_cast<uint32_t>(e.actions.size()) - 1, .action_count = 1});
        m.header.event_count = static_cast<int32_t>(e.events.size());
    });
    ScriptFile script("IF never THEN V6 = V5 END inc V7");
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    game.Restart();
    EXPECT_EQ(V(5), 3);
    EXPECT_EQ(V(6), 3);
    EXPECT_EQ(V(7), 1);   // and nothing of the last game
}

// Those of an operator, for every mission, and of an author at the console.
TEST(MissionScripts, MayLieBesideTheProgram) {
    file_Replace("server.wac", "V1 = 7");
    file_Replace("extra.wac", "V2 = 8");
    PlayedGame game("island.bms", 0, 0);
    EXPECT_EQ(V(1), 7);
    wac_ConsoleCommand("RUN extra");
    EXPECT_EQ(V(2), 8) << wac_GetError();
    for (const char* file : {"server.wac", "extra.wac"}) std::filesystem::remove(file);
}

TEST(MissionScripts, AZoneLeadsToTheNextMissionWithTheGlobals) {
    OwnMission mission([](MissionFile& m) {
        for (const MissionObjectRecord& record : m.organics) {
            if (record.type != TYPE_PLAYER_START) continue;
            FixedVec reach{9 * FIXED_ONE, 9 * FIXED_ONE, 9 * FIXED_ONE};
            int32_t name[2] = {};
            std::memcpy(name, "island", 6);
            m.zones.push_back({record.position - reach, record.position + reach, ZONE_NEXT_MISSION, name[0], name[1]});
        }
    });
    ScriptFile script("VAR kept  IF never THEN G1 = 5 V1 = 6 kept = 8 END");
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    game.Play(3);
    EXPECT_EQ(state_TakeNext(), &loop_State);
    EXPECT_EQ(game_Start.mission_file, "island.bms");
    game.Restart();
    ASSERT_TRUE(game.ok);
    EXPECT_EQ(wac_State.g[1], 5);
    EXPECT_EQ(V(1), 0);
    EXPECT_EQ(wac_State.declared[0], 8);
    game.Restart();
    EXPECT_EQ(wac_State.g[1], 0);
}

TEST(MissionScripts, CheatWordsAreTypedInTheChat) {
    OwnMission mission(AS_IT_IS);
    ScriptFile script("CHEAT feather VAR plain IF feather ENTER V1 = 1 END IF feather LEAVE V1 = 2 END");
    wac_State.declared = {};   // no mission clears them
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    EXPECT_FALSE(chat_HandleCommand("plain words"));
    EXPECT_TRUE(chat_HandleCommand("Feather"));
    game.Play(TICKS_PER_SECOND);
    EXPECT_EQ(V(1), 1);
    EXPECT_TRUE(chat_HandleCommand("feather"));
    game.Play(TICKS_PER_SECOND);
    EXPECT_EQ(V(1), 2);
}

TEST(MissionScripts, TheirAuthorCanStopThem) {
    OwnMission mission(AS_IT_IS);
    ScriptFile script("inc V1");
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    game.Play(TICKS_PER_SECOND);
    EXPECT_EQ(V(1), 2);
    auto status = [] { return dbginfo_BuildPage()[1].text; };
    console_ExecuteLine("debug_page 10");
    console_ExecuteLine("wacoff");
    game.Play(3 * TICKS_PER_SECOND);
    EXPECT_EQ(V(1), 2);
    EXPECT_EQ(status(), "Script Paused (WACON/WACOFF)");
    console_ExecuteLine("wacon");
    game.Play(TICKS_PER_SECOND);
    EXPECT_EQ(V(1), 3);
    EXPECT_EQ(status(), "Script Loaded OK (3)");
    dbginfo_ShowPage(0);
}

TEST(MissionScripts, EachPlayerHasATurnInALoop) {
    PlayedGame game("island.bms", /*width=*/0);
    ASSERT_TRUE(game.ok);
    game.Play(1);
    console_ExecuteLine("wac PLOOP V1 = Player + 1 ptext \"you\" END GLOOP ai inc V2 END V3 = humans");
    EXPECT_EQ(V(1), dcb_HandleOf(game.player) + 1);
    EXPECT_EQ(hud_SystemLog.lines[0].text, "you");
    EXPECT_GT(V(2), 5);
    EXPECT_EQ(V(3), 1);
    game_Role.network_game = true;
    EXPECT_FALSE(console_ExecuteLine("wac V1 = 0"));
    game_Role.network_game = false;
}

TEST(MissionScripts, TheStateFitsItsPlaceInASavedGame) {
    wac_State = {};
    wac_State.v[255] = 11;
    wac_State.fired[3] = 1;
    wac_State.squad_events[1] = {4, 5, 6, 7};
    wac_State.ticks = 99;
    ByteWriter save;
    wac_SaveState(&save);
    ASSERT_EQ(save.Data().size(), WAC_STATE_SIZE);
    auto word = [&save](size_t offset) {
        ByteReader at(save.Data());
        at.Seek(offset);
        return at.I32();
    };
    EXPECT_EQ(word(255 * 4), 11);
    EXPECT_EQ(word(7168 + 3 * 4), 1);
    EXPECT_EQ(word(14468 + 4), 7);
    EXPECT_EQ(word(14488), 99);
    WacState before = wac_State;
    wac_State = {};
    ByteReader cut(save.Data().data(), WAC_STATE_SIZE - 1), whole(save.Data());
    EXPECT_FALSE(wac_LoadState(&cut));
    EXPECT_EQ(wac_State.ticks, 0);
    EXPECT_TRUE(wac_LoadState(&whole));
    EXPECT_EQ(wac_State.v, before.v);
    EXPECT_EQ(wac_State.squad_events[1].who, 6);
    wac_State = {};
}

// --- What clients are told

TEST(MissionScripts, ClientsCarryOutWhatTheHostSends) {
    PlayedGame game("island.bms", /*width=*/0);
    ASSERT_TRUE(game.ok);
    auto receive = [](const ScriptMessage& message) {
        game_Role.host = false;
        wac_ExecRemote(message);
        game_Role.host = true;
    };
    DCB* guard = wac_ObjectOf(wac_FindObjectBySsn(12));
    ASSERT_TRUE(guard);
    WacCall call{{dcb_HandleOf(guard)}, "from the host", nullptr};
    receive(wac_MakeMessage(wac_FindKeyword("hideSSN"), call));
    EXPECT_TRUE(guard->flags & DCB_HIDDEN);
    receive(wac_MakeMessage(wac_FindKeyword("ptext"), call));
    EXPECT_EQ(hud_SystemLog.lines[0].text, "from the host");
    receive(wac_MakeMessage(wac_FindKeyword("killSSN"), call));   // no host sends this one
    EXPECT_GT(guard->health, 0);
    receive({9999, Bytes(20, 1)});
    receive({static_cast<uint16_t>(wac_FindKeyword("text#")), {'c', 'u', 't'}});
    EXPECT_EQ(hud_SystemLog.lines[0].text, "cut 0");
    wac_ExecRemote(wac_MakeMessage(wac_FindKeyword("unhideSSN"), call));   // a host is told nothing
    EXPECT_TRUE(guard->flags & DCB_HIDDEN);
}

// --- The reference

TEST(MissionScripts, HelpListsTheKeywords) {
    EXPECT_EQ(wac_WriteHelpFiles(), 1);
    auto read = [](const char* name) {
        Bytes data;
        file_ReadDiskAll(name, &data);
        std::filesystem::remove(name);
        return std::string(data.begin(), data.end());
    };
    std::string help = read("help.wac"), events = read("events.xml");
    EXPECT_TRUE(help.starts_with("// WAC Quick Reference Help File\n\n// WAC Flow Control (basic statements)\n"));
    for (const char* line : {"\n//   elapse (seconds)\n", "\n//   never ()\n", "\n//   hideSSN (ssn)\n"})
        EXPECT_NE(help.find(line), help.npos) << line;
    EXPECT_NE(events.find("<NAME>elapse</NAME><FORMAT>elapse %1</FORMAT><WAC>elapse(seconds)</WAC></CONDITION>\n"),
              events.npos);
    EXPECT_NE(events.find("<FORMAT>SSNnearSSN %1, %2, %3</FORMAT><WAC>SSNnearSSN(ssn,ssn,distance)</WAC>"),
              events.npos);
    EXPECT_EQ(events.find("hideSSN"), events.npos);   // replicated: in none of the lists
    EXPECT_EQ(wac_KeywordId("abc"), 51287);
}
