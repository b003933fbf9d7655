// Saving and loading as the player asks for them: keys, slots, files, and what is refused.
#include "audio/mixer/channels.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/rounds.h"
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "game/ticks.h"
#include "hud/overlays/overlays.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "missions/events/dialogue.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/vocabulary.h"
#include "missions/load/bms.h"
#include "missions/save/format.h"
#include "missions/save/save.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "net/client/client.h"
#include "render/lights/lights.h"
#include "server/rules/missionscore.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "support/missions/ownmission.h"
#include "support/sound.h"
#include "vehicles/move/wrecks.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {

class SaveSlots : public testing::Test {
protected:
    SaveSlots() {
        save_DeleteAll();
        game.Play(100);
    }
    void Type(std::string_view text) {
        for (char c : text) {
            key_OnCharacter(static_cast<uint8_t>(c));
            game.Play(1);
        }
    }
    void Enter() {
        key_OnKey({.code = KEY_ENTER, .down = true});
        key_OnKey({.code = KEY_ENTER, .down = false});
        game.Play(1);
    }
    static bool IsSaid(std::string_view text) {
        return std::ranges::any_of(hud_ChatLog.lines, [&](const MessageLine& line) { return line.text == text; });
    }
    static std::string SlotFile() { return save_MakeSlotFileName(0, "tarn1.bms", 1); }

    PlayedGame game{"tarn1.bms", 0, 0};
};

TEST_F(SaveSlots, F5ADigitAndANameThenF9) {
    game.Press(ACTION_LOAD);
    Type("1");
    EXPECT_TRUE(IsSaid("There is no saved game in this place."));
    game.Press(ACTION_SAVE);
    EXPECT_EQ(prompt_Get().title, "Save in which place? 1 to 3");
    Type("7");
    EXPECT_TRUE(prompt_IsOpen());
    Type("1by the gate");
    Enter();
    EXPECT_FALSE(prompt_IsOpen());
    EXPECT_TRUE(IsSaid("Game saved. Saves left: 2."));
    EXPECT_EQ(overlay_CountSaves(), 1);
    EXPECT_EQ(overlay_FormatCurrentSlotInfo(1), "1.  by the gate  (0:00:01)");
    FixedVec place = player_Local->pose.position;
    game.Play(100, {ACTION_FORWARD});
    EXPECT_NE(player_Local->pose.position, place);
    game.Press(ACTION_LOAD);
    Type("1");
    game.Play(1);
    EXPECT_TRUE(IsSaid("Game loaded."));
    EXPECT_LT(math_Length(player_Local->pose.position - place), FIXED_ONE / 10);
    EXPECT_EQ(mission_Score.saves_left, 2);
    EXPECT_EQ(mission_Score.load_count, 1);
}

// But a line of chat has its time.
TEST_F(SaveSlots, TheGameStandsStillWhileItAsksForAPlaceOrAName) {
    auto passes = [&] {
        int32_t before = game_WorldTicks;
        game.Play(20, {ACTION_FORWARD});
        return game_WorldTicks > before;
    };
    struct {
        int command;
        const char* typed;
        bool goesOn;
    } const ROWS[] = {{ACTION_SAVE, "", false},     {ACTION_SAVE, "1by the ga", false},
                      {ACTION_LOAD, "", false},     {ACTION_ASK_TO_LEAVE, "", false},
                      {ACTION_CHAT, "hello", true}, {ACTION_CONSOLE, "sa", true}};
    for (bool paused : {false, true})
        for (const auto& row : ROWS) {
            if (paused) game.Press(ACTION_PAUSE);
            game.Press(row.command);
            Type(row.typed);
            EXPECT_EQ(passes(), row.goesOn && !paused) << row.command << row.typed;
            uint8_t away = row.command == ACTION_ASK_TO_LEAVE ? uint8_t{'N'} : uint8_t{KEY_ESCAPE};
            key_OnKey({.code = away, .down = true}), key_OnKey({.code = away}), game.Play(1);
            EXPECT_EQ(passes(), !paused) << row.command << row.typed;
            if (paused) game.Press(ACTION_PAUSE);
        }
}

TEST_F(SaveSlots, AStartCanLoadASlotAndTakesTheMissionFromIt) {
    ASSERT_TRUE(save_SaveToSlot(NEXT_SLOT, ""));
    ASSERT_TRUE(save_SaveToSlot(NEXT_SLOT, ""));
    SaveHeader header;
    ASSERT_TRUE(save_ReadHeader("0tarn12.bmx", &header));
    EXPECT_EQ(header.label, "Saved game");
    EXPECT_EQ(header.mission, "tarn1.bms");
    int ticks = game_TickCount;
    game_Start.save_slot = 2;
    game.Restart();
    EXPECT_EQ(game_TickCount, ticks);
    EXPECT_EQ(mission_Score.saves_left, 1);
    game_Start.save_slot = 5;
    game.Restart();
    EXPECT_TRUE(IsSaid("There is no saved game in this place."));
    EXPECT_EQ(save_CountSlots(0, "tarn1.bms"), 2);
    EXPECT_EQ(save_DeleteSlots(0, "tarn1.bms"), 2);
    EXPECT_EQ(save_CountSlots(0, "tarn1.bms"), 0);
}

// A map with spawn points asks at its start where to come in.
TEST(SavedGame, IsNotLeftForASpawnPoint) {
    PlayedGame game("island.bms", 0, 0);
    save_DeleteAll();
    game.Play(100, {ACTION_FORWARD});
    FixedVec place = player_Local->pose.position;
    ASSERT_TRUE(save_SaveToSlot(1, ""));
    save_RequestLoadSlot(1);
    Sniper_Tick();   // PlayedGame would skip the question
    EXPECT_EQ(mission_Score.load_count, 1);
    EXPECT_FALSE(server_FindSlotByDcb(player_Local)->entryFlags & ENTRY_CHOOSING);
    EXPECT_FALSE(client_State.choosing_insertion);
    EXPECT_EQ(player_Local->pose.position, place);
}

TEST_F(SaveSlots, TheDeadAndFinishedAndNetworkGamesAreNotSaved) {
    player_Local->flags |= DCB_DEAD;
    EXPECT_FALSE(save_SaveToSlot(1, ""));
    inp_ExecuteCommand(ACTION_SAVE);
    EXPECT_FALSE(prompt_IsOpen()) << "for a name that is lost";
    player_Local->flags &= ~DCB_DEAD;
    game_Session.game_over = true;
    EXPECT_FALSE(save_SaveToSlot(1, ""));
    game_Session.game_over = false;
    game_Role.network_game = true;
    EXPECT_FALSE(save_SaveToSlot(1, ""));
    game_Role.network_game = false;
    EXPECT_FALSE(IsSaid("The game was not saved."));
    mission_Score.saves_left = 0;
    EXPECT_FALSE(save_SaveToSlot(1, ""));
    EXPECT_TRUE(IsSaid("You have no saves left in this mission."));
    EXPECT_TRUE(IsSaid("The game was not saved."));
    EXPECT_FALSE(file_Exists(SlotFile()));
    save_RequestLoadSlot(1);
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
}

TEST_F(SaveSlots, AFullDiskLeavesTheOldSaveAndTheCount) {
    ASSERT_TRUE(save_SaveToSlot(1, "old"));
    Bytes old, now;
    ASSERT_TRUE(file_ReadDiskAll(SlotFile(), &old));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    rlimit small = before;
    small.rlim_cur = 100000;
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(save_SaveToSlot(1, "new"));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_TRUE(IsSaid("The file could not be written."));
    EXPECT_EQ(mission_Score.saves_left, 2);
    ASSERT_TRUE(file_ReadDiskAll(SlotFile(), &now));
    EXPECT_EQ(now, old);
}

// What stands where in the file, by the tables of the format.
TEST_F(SaveSlots, TheHeaderIsThatOfTheFormat) {
    Bytes file = save_BuildGame("A label that is longer than its field", 2);
    ByteReader header(file);
    EXPECT_EQ(header.U32(), 1064u);
    EXPECT_EQ(header.Text(4), "701B");
    EXPECT_EQ(header.Text(24), "tarn1.bms");
    EXPECT_EQ(header.Text(24), "A label that is longer ");
    EXPECT_EQ(header.U32(), mission_GetStamp());
    auto reserved = [&](size_t from, size_t to) {
        return std::all_of(file.begin() + ptrdiff_t(from), file.begin() + ptrdiff_t(to),
                           [](int b) { return b == 255; });
    };
    EXPECT_TRUE(reserved(88, 216) && reserved(808, 1064));
    header.Seek(216 + 16 * 3);
    header.Skip(4);
    EXPECT_EQ(header.U32(), 1u);
    EXPECT_EQ(header.U32(), 12632u);
}

TEST_F(SaveSlots, WhatCannotBeLoadedChangesNothing) {
    const Bytes good = save_BuildGame("", 2);
    auto spoilt = [&](size_t at) {
        Bytes file = good;
        file[at] ^= 1;
        return file;
    };
    std::vector<std::pair<Bytes, const char*>> files = {{Bytes{}, "it is no saved game"},
                                                        {spoilt(4), "it is no saved game"},
                                                        {spoilt(56), "it belongs to another mission"},
                                                        {spoilt(good.size() - 9), "its checksum is wrong"},
                                                        {Bytes(good.begin(), good.end() - 500), "it is cut off"}};
    for (size_t size = 7; size < good.size(); size += good.size() / 9)
        files.emplace_back(Bytes(good.begin(), good.begin() + static_cast<ptrdiff_t>(size)), "it is");
    for (const auto& [file, why] : files) {
        int ticks = game_TickCount;
        const char* fault = save_RestoreGame(file);
        ASSERT_TRUE(fault);
        EXPECT_TRUE(std::string_view(fault).starts_with(why)) << fault;
        EXPECT_EQ(game_TickCount, ticks);
    }
    Bytes fewer = good;   // whole, and sealed, but with other objects
    fewer[SAVE_ENTRIES_AT + SAVE_ENTRY_SIZE * SAVED_TAILS + 4] ^= 1;
    save_Seal(fewer);
    file_Replace(SlotFile(), fewer);
    const char* const REFUSED = "This saved game is damaged, or of another version of the mission.";
    game.Play(100);
    int ticks = game_TickCount;
    for (bool plays : {true, false}) {   // the dead have no game to lose: it starts afresh
        ProblemLog problems;
        hud_ClearMessages();
        if (!plays) player_Local->flags |= DCB_DEAD;
        save_RequestLoadSlot(1);
        for (int tick = 0; tick < 2; ++tick) {
            game.Play(1);
            EXPECT_TRUE(IsSaid(REFUSED));
        }
        EXPECT_EQ(problems.Lines().size(), 1u);
        EXPECT_EQ(game_TickCount > ticks, plays);
        EXPECT_EQ(mission_Score.load_count, 0);
    }
    game.Play(10);
    EXPECT_GT(game_TickCount, 5);
}

// What was said before the save has been said, what was not comes after the load, and what the fresh start says is not
// heard again.
TEST_F(SaveSlots, DialoguesAreRemembered) {
    game.Play(20 * TICKS_PER_SECOND);   // the radio waits for the end of the opening
    ASSERT_TRUE(dlgmgr_IsQueued(1));    // Lark speaks; Farrow answers
    ASSERT_EQ(dlgmgr_QueueByName("dlg003"), 1);
    auto history = dlgmgr_GetHistory();
    auto load = [&](const Bytes& save) {
        game.Restart();
        hud_ClearMessages();
        ASSERT_EQ(save_RestoreGame(save), nullptr);
        EXPECT_EQ(dlgmgr_GetHistory(), history);
        game.Play(TICKS_PER_MINUTE);
        EXPECT_EQ(dlgmgr_GetHistory(), history);
        EXPECT_TRUE(dlgmgr_HasFinished(1) && dlgmgr_HasFinished(3));
    };
    const char* const LINES[] = {"Right behind you.", "That was the gate."};
    auto hears = [&](std::string_view line) {
        auto has = [&](const MessageLine& shown) { return shown.text.find(line) != std::string::npos; };
        return std::ranges::any_of(hud_ChatLog.lines, has) || std::ranges::any_of(hud_SystemLog.lines, has);
    };
    load(save_BuildGame("", 2));
    for (const char* line : LINES) EXPECT_TRUE(hears(line)) << line;
    EXPECT_FALSE(hears("Heron, this is Lark. Good morning.")) << "she had begun with it";
    load(save_BuildGame("", 2));
    for (const char* line : LINES) EXPECT_FALSE(hears(line)) << line;
}

// The mission of the load starts with its goal's sound and a voice, as the first one did, and is silenced but for
// music.
TEST(SavedGame, DoesNotHearTheStartAgain) {
    OwnMission mission([](MissionFile& m) {
        EventBlock& e = m.events;
        e.events = {{.flags = EVENT_AT_START, .action_count = 1}};
        e.actions = {{.type = ACT_SHOW_WIN, .a = 1, .b = 1}};
        m.header.event_count = 1;
    });
    file_Replace("aown.wac", "IF never THEN wave \"T1_LARK1.wav\" END");
    SoundRecorder sound;
    PlayedOwnMission game;
    auto sounds = [](int first, int last) {
        int count = 0;
        for (int channel = first; channel <= last; ++channel) count += aud_GetLiveRequest(channel).sample != nullptr;
        return count;
    };
    Bytes save = save_BuildGame("", 2);
    game.Restart();
    EXPECT_EQ(sounds(CHANNEL_RADIO, CHANNEL_RADIO), 1);
    EXPECT_GT(sounds(CHANNEL_FIRST_POOL, AUDIO_CHANNELS - 1), 0);
    ASSERT_EQ(save_RestoreGame(save), nullptr);
    EXPECT_EQ(sounds(CHANNEL_RADIO, CHANNEL_RADIO), 0);
    EXPECT_EQ(sounds(CHANNEL_FIRST_POOL, AUDIO_CHANNELS - 1), 0);
    wac_ConsoleCommand("waveready");
    EXPECT_EQ(wac_Values.accumulator, 1);
    sound.Play(game, 30);
    EXPECT_EQ(sounds(CHANNEL_MUSIC_LEFT, CHANNEL_MUSIC_RIGHT), 2);
    std::filesystem::remove("aown.wac");
}

// Each has a stamp of its own; a save of one is no save of the other.
TEST(MarkupSaves, BelongToTheirFile) {
    Bytes save;
    {
        PlayedGame game("island.bms", 0, 0);
        save = save_BuildGame("", 1);
    }
    PlayedGame game("island.npj", 0, 0);
    EXPECT_NE(mission_GetStamp(), NO_STAMP);
    EXPECT_NE(save_RestoreGame(save), nullptr);
    save = save_BuildGame("", 1);
    game.Restart();
    EXPECT_EQ(save_RestoreGame(save), nullptr);
}

// The program ends in between.
TEST(SavedGame, OutlivesTheProgram) {
    auto see = [] {
        char line[300];
        const DCB& me = *player_Local;
        std::snprintf(
            line, sizeof line, "%i %i %i, %i %i, %s %i of %i, health %i, won %x, shown %x, to %i, clock %i, rain %i %i",
            me.pose.position.x, me.pose.position.y, me.pose.position.z, me.pose.yaw, me.pose.pitch,
            player_Weapon()->name.c_str(), player_Slot()->loaded, wpn_GetAmmo(player_Weapon()->ammoclass, &me),
            me.health, evt_Outcome.win_met, evt_Outcome.win_active, dcb_HandleOf(player_Goals.selected), envState.clock,
            envState.Rain.current, weather_GetSetting().kind);
        return std::string(line);
    };
    std::string before;
    {
        PlayedGame game("tarn2.bms", 0, 0);
        save_DeleteAll();
        game.Play(100, {ACTION_FORWARD});
        game.Press(ACTION_WEAPONS + 2);
        game.Play(100);
        game.Play(20, {ACTION_FIRE});
        game.Play(100);
        player_Local->health -= 30;
        evt_MeetWinCondition(1);
        dcb_AsMarker(player_Goals.list.back())->completed = true;
        envState.Rain = {0x8000, 0x8000, 0x8000, 0, 0x10000};
        weather_SetKind(WEATHER_SNOW);
        game.SetHour(23);
        before = see();
        ASSERT_TRUE(save_SaveToSlot(1, ""));
    }
    PlayedGame game("tarn2.bms", 0, 0);
    EXPECT_NE(see(), before);
    save_RequestLoadSlot(1);
    game.Play(1);
    EXPECT_EQ(mission_Score.load_count, 1);
    EXPECT_EQ(see(), before);
    EXPECT_TRUE(dcb_AsMarker(player_Goals.list.back())->completed);
}

TEST(SavedGame, ABrokenPaneIsStillSeenToBeBroken) {
    constexpr int HOUSE = 203, PANE = 4;   // part 4 is that beside the door
    PlayedGame game("island.bms", 0, 0);
    save_DeleteAll();
    auto house = [] { return obj_FindBySsn(POOL_STATIC, HOUSE); };
    dcb_BreakPart(house(), PANE, {FIXED_ONE, 0, 0}, house()->pose.position);
    ASSERT_TRUE(house()->scars);
    ASSERT_TRUE(save_SaveToSlot(1, ""));
    game_Start.save_slot = 1;
    game.Restart();
    EXPECT_TRUE(house()->scars) << "its frame looked whole";
}

TEST(SavedGame, ALampThatWasBlownUpStaysDark) {
    constexpr int MAST = 1100;
    PlayedGame game("tarn2.bms", 320, 240);
    auto shines = [] { return light_Get(obj_FindBySsn(POOL_STATIC, MAST)->light) != nullptr; };
    EXPECT_TRUE(shines());
    veh_OnDestroyed(obj_FindBySsn(POOL_STATIC, MAST), DESTROY_LOUD);
    EXPECT_FALSE(shines());
    ASSERT_TRUE(save_SaveToSlot(1, ""));
    game_Start.save_slot = 1;
    game.Restart();
    EXPECT_FALSE(shines());
    game.Restart();
    EXPECT_TRUE(shines());
}

}   // namespace
