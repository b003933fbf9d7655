// A dedicated server and its players, each a program of its own.
#include "combat/rounds/range.h"
#include "combat/rounds/traces/traces.h"
#include "core/files/files.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "input/console/console.h"
#include "missions/events.h"
#include "missions/events/vocabulary.h"
#include "missions/missiontable.h"
#include "missions/wac/program.h"
#include "net/client/client.h"
#include "server/admin/bans.h"
#include "server/cycle.h"
#include "server/rules/gameover.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include <cstring>
#include <gtest/gtest.h>

static bool Plays(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && !(player_Local->flags & DCB_HIDDEN); });
}

TEST(DedicatedServer, ServesOthersAndIsNobodyItself) {
    Party party;
    PartyMember& server =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    party.Tick(70);   // with nobody on it
    EXPECT_GT(server.Ask([] { return game_WorldTicks; }), 30);
    EXPECT_FALSE(server.Ask([] { return game_Role.client; }));

    PartyMember& vic = party.Join("Vic");
    PartyMember& mara = party.Join("Mara");
    ASSERT_TRUE(party.Until([&] { return Plays(vic) && Plays(mara); }));
    party.Tick(130);
    EXPECT_EQ(server.Ask([] { return server_State.player_count; }), 2);
    EXPECT_EQ(server.Ask([] { return wac_Values.humans; }), 2);
    EXPECT_EQ(server.Ask([] { return server_FindSlotByDcb(player_Local)->isHostSlot; }), true);

    vic.Ask([] { inp_SendChatLine("What a phumbblew0rt"); });   // as "filter.txt" has it
    party.Tick(100);
    vic.Ask([] { inp_SendChatLine("What a day"); });
    ASSERT_TRUE(party.Until([&] { return mara.HasRead("What a day"); }, 5));
    EXPECT_TRUE(vic.HasRead("What a phumbblew0rt"));
    EXPECT_FALSE(mara.HasRead("phumbblew0rt"));

    int number = server.Ask([] { return server_FindSlotByNameOrNumber("Vic")->number; });
    server.Type("ban_player " + std::to_string(number));
    vic.ExpectEnd();
    ASSERT_TRUE(party.Until([&] { return server.Ask([] { return server_CountConnectedSlots(); }) < 2; }, 20));
    EXPECT_TRUE(server.Ask([] { return server_IsAddressBanned(0x0100007F); }));
    EXPECT_NE(vic.Log().find("Banned by the host: Vic"), std::string::npos) << vic.Log();
    EXPECT_TRUE(Plays(mara));
    server.Type("unban 127.0.0.1");
    PartyMember& eve = party.Join("Eve");
    EXPECT_TRUE(party.Until([&] { return Plays(eve); }));
    std::string terminal = server.Log();
    for (const char* event : {"Vic(127.0.0.1) joined", "Vic(127.0.0.1) is banned", "Vic(127.0.0.1) left"})
        EXPECT_NE(terminal.find(event), terminal.npos) << terminal;

    server.ExpectEnd();
    server.Leave();   // as SIGTERM does
    EXPECT_TRUE(party.Until([&] { return mara.State() == "MainMenu"; }, 5));
}

TEST(DedicatedServer, GoesOnWithoutAMissionThatCannotBeLoaded) {
    Party party;
    PartyMember& server = party.Host({.mission = "arena_dm.bms", .arguments = {"/SERVEONLY"}});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return Plays(vic); }));
    server.Ask([] {
        for (const char* gone : {"gone.bms", "lost.bms"}) {   // since the list was made
            mission_Table.push_back({.fileName = gone, .gameType = GAMETYPE_TDM, .switchSides = true});
            server_MissionCycleAdd(static_cast<int>(mission_Table.size()) - 1);
        }
        server_MissionCycleAdd(mlist_Find("arena_tdm.bms"));
        server_GameOver(/*winner=*/0);
        server_State.end_countdown = TICKS_PER_SECOND;
    });
    EXPECT_TRUE(party.Until([&] { return vic.Ask([] { return game_Start.mission_file; }) == "arena_tdm.bms"; }));
    EXPECT_TRUE(party.Until([&] { return Plays(vic); }));
    EXPECT_EQ(server.Ask([] { return server_MissionCycle().entries.size(); }), 2u);
}

// An author's, which lies beside both programs. The missions of network games have no speech, so that one of the
// campaign lends its own.
TEST(DedicatedServer, SaysWhatAnEventHasSaid) {
    test_UseContent();
    std::vector<std::pair<std::string, std::string>> files;
    for (const char* file : {"arena_dm.bms", "tarn1.bin", "tarn1.dbf", "tarn1.lwf"}) {
        Bytes data;
        ASSERT_TRUE(file_ReadAll(file, &data));
        files.emplace_back(file_SetExtension("own", std::strchr(file, '.') + 1), std::string(data.begin(), data.end()));
    }
    Party party;
    PartyMember& server =
        party.Host({.mission = "own.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}, .files = files});
    PartyMember& vic = party.Join("Vic", {.files = files});
    ASSERT_TRUE(party.Until([&] { return Plays(vic); }));
    auto isDone = [&] { return server.Ask([] { return evt_TestCondition({0, CONDITION_GAME, DIALOGUE_DONE, 1}); }); };
    server.Ask([] { evt_RunAction({.type = ACT_DIALOGUE, .a = 1}); });
    EXPECT_FALSE(isDone());
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("Right behind you."); }));
    EXPECT_TRUE(party.Until(isDone));
}

// Rounds that pass them send the guards behind something, and each looks through all that stands about for it.
TEST(DedicatedServer, GuardsAmongManyThingsHearTheShotsOfAPlayer) {
    static constexpr int GUARDS = 6, DRUMS = 54, DRUMS_ITEM = 2118;
    Party party;
    PartyMember& server =
        party.Host({.mission = "arena_coop.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return Plays(vic); }));
    party.Tick(62);
    Angle ahead = server.Ask([] {
        PersonDcb* shooter = server_FindSlotByNameOrNumber("Vic")->player;
        FixedPose way{shooter->pose.position + shooter->eye_offset};
        while (!trace_IsPathClear(shooter, nullptr, way.position, math_PointAhead(way, 40 * FIXED_ONE), 0))
            way.yaw += Degrees(10);
        FixedMatrix frame;
        math_AnglesToMatrix(&frame, way);
        auto beside = [&](double metres, double left) {
            FixedVec at;
            math_TransformFixed(frame, Metres(metres, left, 0), &at);
            return OnGround(at);
        };
        for (int i = 0; i < DRUMS; ++i) Range::Put(DRUMS_ITEM, beside(20 + i / 2 * 0.5, i % 2 ? 6 : -6));
        for (int i = 0; i < GUARDS; ++i) {
            PersonDcb* guard = Range::PutSoldier(beside(24 + i, 2), 0, /*team=*/2);
            guard->ai->vision = guard->ai->hearing = 0;   // but for what passes close by
        }
        return way.yaw;
    });
    vic.Ask([](Angle yaw) { player_Local->pose.yaw = yaw, player_Local->pose.pitch = 0; }, ahead);
    for (int i = 0; i < 3; ++i) {
        vic.Hold(ACTION_FIRE, i % 2 == 0);
        party.Tick(20);
    }
    EXPECT_EQ(server.Ask([] {
        return static_cast<int>(std::ranges::count_if(dcb_People(), [](const PersonDcb& person) {
            return person.item && person.ai && !person.ai->vision && person.ai->alert == ALERT_RED;
        }));
    }),
              GUARDS);
}
