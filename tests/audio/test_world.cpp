// What is heard in the running game.
#include "audio/banks/bank.h"
#include "audio/banks/sets.h"
#include "audio/mixer/reverb.h"
#include "audio/music/script/script.h"
#include "audio/sources/bodies.h"
#include "audio/sources/rain.h"
#include "audio/stage.h"
#include "audio/voices/radio.h"
#include "audio/voices/voices.h"
#include "cine/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/launch.h"
#include "combat/wounds/death.h"
#include "game/game.h"
#include "game/role.h"
#include "game/state.h"
#include "input/recording.h"
#include "missions/events/dialogue.h"
#include "missions/save/save.h"
#include "net/client/client.h"
#include "server/rules/gameover.h"
#include "shell/loop/gameloop.h"
#include "support/party/party.h"
#include "support/soundmeter.h"
#include "support/support.h"
#include "world/env/environment.h"
#include "world/models/pose/person.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/mission/tables.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/services.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <map>

static Recording HearTone(Stage& stage, FixedVec at) {
    snd_StopAll();
    snd_Play3DAt(snd_FindSound("TONE"), at);
    return stage.recorder.Take(0.15).Part(0.05, 0.15);
}

static void RemoveGuards(const PlayedGame& game) {
    for (PersonDcb& person : dcb_People())
        if (person.item_index && &person != game.player) dcb_KillObject(&person);
}

TEST(Heard, AWalkInItsOrderAndTheSameWithoutSound) {
    FixedPose end;
    {
        ProblemLog problems;
        Stage stage;
        RemoveGuards(stage.game);
        std::filesystem::remove("fqrc000.rcf");
        rec_StartRecording();
        std::vector<std::string> order;
        int peak = 0;
        std::string steps;
        WalkToTheHouse(stage.game, [&](std::initializer_list<int> commands) {
            peak = std::max(peak, stage.recorder.Play(stage.game, 1, commands).Peak());
            for (const char* set : {"LPSURF", "STEP_GROUND_L", "RIFLE_FIRE", "RIFLE_RELOAD", "FALL_ALIVE", "DOOR_OPEN"})
                if (test_IsSounding(set) && !std::ranges::count(order, set)) order.push_back(set);
            for (std::string foot : {"L", "R"})
                if (std::exchange(snd_FindSound("STEP_GROUND_" + foot)->last_played_ms, 0)) steps += foot;
        });
        EXPECT_EQ(order, (std::vector<std::string>{"LPSURF", "STEP_GROUND_L", "RIFLE_FIRE", "RIFLE_RELOAD",
                                                   "FALL_ALIVE", "DOOR_OPEN"}));
        EXPECT_NE(steps.find("LRLRLRLRLRLRLRLRLRLR"), std::string::npos) << steps;
        EXPECT_LT(peak, 32767);
        EXPECT_TRUE(problems.Lines().empty()) << problems.Lines()[0];
        end = stage.game.player->pose;
        rec_Close();
    }
    PlayedGame silent("island.bms", 0, 0);
    ASSERT_FALSE(snd_IsRunning());
    RemoveGuards(silent);
    rec_StartPlayback("fqrc000.rcf");
    while (!rec_HasEnded() && game_TickCount < 10000) silent.Play(1);
    EXPECT_TRUE(silent.player->pose == end);
    game_Start = {};
    state_Run(nullptr);   // the menu that the mission's end has queued is nothing to the next test
}

TEST(Heard, AShotBeginsInTheFirstRenderAfterItsTickAlsoAfterARestart) {
    GameSettings settings;
    settings.music_volume = 0;
    Stage stage(settings);
    for (int life = 0; life < 2; ++life) {
        stage.game.Play(100);   // no frames, so no loops
        snd_StopAll();
        stage.recorder.Take(0.1);
        int loaded = stage.game.player->weapon->loaded;
        inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
        for (int i = 0; i < 10 && stage.game.player->weapon->loaded == loaded; ++i) {
            ASSERT_EQ(stage.recorder.Take(0.016).Peak(), 0);
            stage.game.Play(1);
        }
        inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
        EXPECT_GT(stage.recorder.Take(0.008).Peak(), 1000);
        stage.game.Play(2);
        Sniper_Restart();
        cam_SetTarget(stage.game.player = player_Local, CAMERA_EYES);
    }
}

TEST(Heard, AGuardsShotComesFromHisSide) {
    GameSettings settings;
    settings.music_volume = 0;
    Stage stage(settings);
    stage.ShowToGuard();
    const DCB* guard = dcb_FindBySsn(GUARD_SSN);
    for (PersonDcb& person : dcb_People())
        if (person.item_index && &person != stage.game.player && &person != guard) dcb_KillObject(&person);
    const SndTrigLayer& crack = snd_FindSound("RIFLE_FIRE")->layers[0];
    for (int tick = 0; tick < 10 * TICKS_PER_SECOND && !test_IsSounding("RIFLE_FIRE"); ++tick)
        stage.recorder.Play(stage.game, 1);

    ASSERT_GT(std::abs(static_cast<int8_t>(snd_DirectionTo(guard->pose.position))), 20) << "he must not stand ahead";
    int heard = 0;
    for (int channel = CHANNEL_FIRST_POOL; channel < AUDIO_CHANNELS; ++channel) {
        AudioChannelRequest live = aud_GetLiveRequest(channel);
        auto plays = [&](const SndTrigMember& member) { return live.sample && member.entry->sample == live.sample; };
        if (std::ranges::none_of(crack.members, plays)) continue;
        ++heard;
        EXPECT_NEAR(static_cast<int8_t>(live.direction - snd_DirectionTo(guard->pose.position)), 0, 6);
    }
    EXPECT_EQ(heard, 1);
}

TEST(Heard, ARocketThatFliesAtThePlayerSoundsTheWarning) {
    Stage stage;
    stage.game.EndTruce();
    stage.game.player->flags |= DCB_INDESTRUCTIBLE;
    stage.game.Play(5);
    FixedPose launch{stage.game.player->pose.position + FixedVec{-11 * FIXED_ONE, 0, FIXED_ONE}};
    wpn_LaunchEffectHost(launch, dcb_FindBySsn(GUARD_SSN), ammo_FindByName("STINGER"));
    int most = 0;
    for (int tick = 0; tick < 20; ++tick) {
        stage.game.Play(1);
        most = std::max(most, snd_LockWarningTicks);
    }
    EXPECT_EQ(most, LOCK_WARNING_TICKS);
}

TEST(Heard, AFirefightUsesTheRangeAndDoesNotClip) {
    Stage stage;
    int peak = stage.Firefight().Peak();
    EXPECT_GT(peak, 16384);
    EXPECT_LT(peak, 32767);
}

TEST(Heard, TheOwnGunRingsOnAndABurstLeavesChannelsToOthers) {
    Stage stage;
    stage.Empty();
    SndTrigSet* shot = snd_FindSound("RIFLE_FIRE");
    snd_Play3D(shot, SKY, player_Local);
    EXPECT_GT(sound_Tail(stage.recorder.Take(3)), 0.5);
    for (int i = 0; i < 10; ++i) {
        snd_Play3D(shot, SKY, player_Local);
        stage.recorder.Take(0.1);
        int taken = 0;
        for (int channel = CHANNEL_FIRST_POOL; channel < AUDIO_CHANNELS; ++channel)
            taken += aud_GetLiveRequest(channel).sample != nullptr;
        EXPECT_LE(taken, 7);
    }
}

// A loop's last frame is followed by its first: a step between them would tick at every turn.
TEST(Heard, EnginesDoNotPumpNorTick) {
    Stage stage;
    for (const char* name : {"truck", "lorry", "tank", "bike", "boat", "barge", "train", "helicopter", "plane"})
        for (int slot = PROFILE_LOOP_1; slot <= PROFILE_LOOP_4; ++slot) {
            SndTrigSet* set = snd_FindProfile(name)->sets[slot];
            if (!set) continue;
            sndtrig_LoadSetSamples(set);
            const AudioSample& sample = *set->layers[0].members[0].entry->sample;
            auto at = [&](size_t i) { return reinterpret_cast<const int16_t*>(sample.Data())[i % sample.frames]; };
            auto bend = [&](size_t i) { return std::abs(at(i) - 2 * at(i + 1) + at(i + 2)); };
            int most = 0;
            for (size_t i = 0; i + 2 < sample.frames; ++i) most = std::max(most, bend(i));
            ASSERT_EQ(sample.bytes_per_sample, 2);
            EXPECT_GE(sample.frames, 4u * 22050) << set->name;
            EXPECT_LE(std::max(bend(sample.frames - 2), bend(sample.frames - 1)), most) << set->name;
        }
}

TEST(Heard, TheBanksHaveWhatTheProgramAndTheProfilesAskFor) {
    Stage stage;
    const NamedSounds& n = snd_Named;
    int row = 0;
    for (SndTrigSet* set : {n.scope_magnify, n.scope_zero, n.night_vision_on, n.night_vision_off, n.no_weapon,
                            n.pup_empty, n.medic_kit_use, n.to_crouch, n.to_prone, n.to_stand, n.hittone, n.killtone,
                            n.headshottone, n.thunder, n.pu_statmessage, n.mp_command1, n.mortar_req}) {
        snd_StopAll();
        stage.recorder.Take(0.02);
        snd_Play2D(set);
        EXPECT_GT(stage.recorder.Take(0.3).Peak(), 500) << row;
        ++row;
    }
    for (const char* name : {"default", "soldier", "truck", "helicopter"}) {
        const SoundProfile& profile = *snd_FindProfile(name);
        for (int slot = 0; slot < PROFILE_SLOTS; ++slot)
            EXPECT_EQ(profile.sets[slot] != nullptr, profile.set_names[slot][0] != 0) << profile.set_names[slot];
    }
}

TEST(Heard, AnExpansionsBankComesFirstAndAWarmUpPlaysEverySixthTick) {
    Stage stage;
    stage.Empty();
    snd_UnloadBanks();
    PlannedBank own{.entries = {{"T3", "T3.wav"}}, .sets = {{"THUNDER", {{{0}}}}, {"SECOND", {{{0}}}}}};
    file_Replace("moreL.sbk", make_BankFile(own));
    game_Start.expansion = "more";
    snd_LoadBanks();
    game_Start.expansion.clear();
    EXPECT_STREQ(snd_FindSound("THUNDER")->layers[0].members[0].entry->name, "T3");

    snd_WarmUp(WARM_UP_START);
    for (int tick = 1; tick <= 7; ++tick) {
        snd_TickCooldowns();
        EXPECT_EQ(aud_CountSampleUses(snd_FindSound("SECOND")->layers[0].members[0].entry->sample), tick < 7 ? 1 : 2);
    }
}

TEST(Heard, AParticlesSoundMayOutliveItsBank) {
    Stage stage;
    stage.Empty();
    Vec3 place = math_FixedToFloatVec(InSky(2));
    int id = ptl_PlaySoundAt("T3", 0, place);
    EXPECT_TRUE(test_IsSounding("T3"));
    EXPECT_EQ(ptl_PlaySoundAt("nothing", 0, place), 0);
    snd_UnloadBanks();
    EXPECT_EQ(ptl_PlaySoundAt("T3", id, place), id);
}

TEST(Heard, DialogueFollowsItsVolumeSetting) {
    Stage stage;
    for (auto [setting, own, heard] : {std::tuple{200, 128, 100}, {200, 0, 199}, {0, 128, -1}}) {
        cfg_Settings.DialogueLevel = setting;
        DialoguePlay play{.volume = own};
        EXPECT_EQ(snd_DialogueHook(&play) ? play.volume : -1, heard);
    }
}

TEST(Heard, WithEffectsAndDialogueAtZeroOnlyMusicIsLeft) {
    for (int music : {0, 192}) {
        GameSettings settings;
        settings.SFXLevel = settings.DialogueLevel = 0;
        settings.music_volume = music;
        Stage stage(settings);
        radio_PlaySet(snd_FindVoiceLine(nullptr, VOICE_RECRUIT), stage.game.player);
        EXPECT_EQ(stage.recorder.Play(stage.game, 130, {ACTION_FORWARD}).Peak() > 0, music > 0);
    }
}

TEST(Heard, Direction) {
    Stage stage;
    stage.Empty();
    auto lead = [](const Recording& r) { return r.Level(0) - r.Level(1); };
    double ahead = lead(HearTone(stage, InSky(10))), left = lead(HearTone(stage, InSky(0, 10)));
    double behind = HearTone(stage, InSky(-10)).Correlation(0, 1);
    snd_SetListener({SKY, INT32_MIN});
    double turned = lead(HearTone(stage, InSky(0, 10)));
    EXPECT_NEAR(ahead, 0, 1);
    EXPECT_GT(left, 8);
    EXPECT_LT(turned, -8);
    EXPECT_LT(behind, -0.95);
    std::printf("left over right: ahead %.1f dB, left %.1f, turned round %.1f; correlation behind %.3f\n", ahead, left,
                turned, behind);

    // A sound follows its owner while it plays.
    DCB* truck = stage.Vehicle("truck");
    truck->pose.position = InSky(0, 10);
    snd_StopAll();
    snd_Play3D(snd_FindSound("TONE"), truck->pose.position, truck);
    truck->pose.position = InSky(0, -10);
    EXPECT_GT(lead(stage.Loops(9, [](int) {}).Part(0.05, 1)), 8);
}

TEST(Heard, AMachineInACornerOfItsHouse) {
    Stage stage;
    stage.Empty();
    DCB* house = stage.game.FindStatic(HOUSE_SSN);
    house->pose = {InSky(1)};
    house->flags &= ~DCB_MATRIX_SET;
    house->item->loops[PROFILE_LOOP_1] = snd_FindSound("TONE");
    std::vector<GpmUserpoint>& points = house->model->userpoints;
    points.push_back({.position = {0, 10 * FIXED_ONE, 0}, .name = "SOUND"});
    house->item->sound_point = static_cast<int>(points.size());
    Recording heard = stage.Loops(9, [&](int) { snd_LoopAmbience(house, /*turnTicks=*/2); }).Part(0.05, 1);
    points.pop_back();
    EXPECT_GT(heard.Level(0) - heard.Level(1), 8);
}

TEST(Heard, RainIsAsLoudAsItFallsSofterUnderARoofAndSilentAsSnow) {
    Stage stage;
    stage.Empty();
    auto fall = [&stage](WeatherKind kind, int percent) {
        weather_SetKind(kind);
        envState.Rain.current = percent * FIXED_ONE / 100;
        return stage.Loops(180, [](int) {
            ++game_WorldTicks;
            snd_LoopRain();
        });
    };
    auto settled = [](const Recording& heard) { return heard.Part(0.6, 2.8); };
    Recording begins = fall(WEATHER_RAIN, 100), storm = settled(begins);
    EXPECT_LT(begins.Part(0, 0.05).Level(), storm.Level() - 12);
    EXPECT_NEAR(storm.Level(0), storm.Level(1), 1);
    EXPECT_LT(std::abs(storm.Correlation(0, 1)), 0.3);
    EXPECT_NEAR(storm.Level() - settled(fall(WEATHER_RAIN, 25)).Level(), 12, 1);

    DCB* house = stage.game.FindStatic(HOUSE_SSN);
    snd_SetListener({house->pose.position + FixedVec{0, 0, 2 * FIXED_ONE}});
    EXPECT_NEAR(storm.Level() - settled(fall(WEATHER_RAIN, 100)).Level(), 8, 1);
    EXPECT_EQ(settled(fall(WEATHER_SNOW, 100)).Peak(), 0);
}

TEST(Heard, RainStopsInAPauseAndGoesOnAfterALoad) {
    Stage stage;
    auto rains = [&stage] {
        stage.recorder.Play(stage.game, 5);
        return test_IsSounding("LPNV_RAIN_L") && test_IsSounding("LPNV_RAIN_R");
    };
    EXPECT_FALSE(rains());
    envState.Rain.current = envState.Rain.target = FIXED_ONE;
    EXPECT_TRUE(rains());
    inp_ExecuteCommand(ACTION_PAUSE);
    EXPECT_FALSE(rains());
    inp_ExecuteCommand(ACTION_PAUSE);
    EXPECT_TRUE(rains());
    Bytes save = save_BuildGame("", 2);
    stage.game.Restart();
    EXPECT_FALSE(rains());
    ASSERT_EQ(save_RestoreGame(save), nullptr);
    EXPECT_TRUE(rains());
}

TEST(Heard, AGuestHearsTheHostsRain) {
    Party party;
    PartyMember& host = party.Host();
    auto entered = [](PartyMember& who) { return who.Ask([] { return client_State.entered; }); };
    ASSERT_TRUE(party.Until([&] { return entered(host); }));
    PartyMember& guest = party.Join("Vic", {.width = 320, .height = 240});
    ASSERT_TRUE(party.Until([&] { return entered(guest); })) << guest.Log();
    party.Tick(20);
    auto rains = [] { return test_IsSounding("LPNV_RAIN_L"); };
    EXPECT_FALSE(guest.Ask(rains));
    host.Ask([] { envState.Rain.current = envState.Rain.target = FIXED_ONE; });
    EXPECT_TRUE(party.Until([&] { return guest.Ask(rains); }, 10));
}

// By hand: a tone at half scale from ahead has -16.7 dB at volume 255, and falls by 40 log (volume / 255). The volume
// is 190 (1 - d / 400)², where d is the distance and an eighth of it, at most 10 m; behind a wall 15 m and half of it.
TEST(Heard, LevelsAreThoseWorkedOutByHand) {
    Stage stage;
    stage.Empty();
    auto expect = [&](FixedVec at, double decibels) {
        double level = HearTone(stage, at).LevelAt(1000);
        EXPECT_NEAR(level, decibels, 1);
        std::printf("%.0f m: %.1f dB, by hand %.1f\n", math_ToFloat(snd_DistanceTo(at)), level, decibels);
    };
    for (auto [metres, decibels] : {std::pair{10, -22.8}, {50, -27.1}, {100, -33.2}, {200, -48.0}, {300, -74.8}})
        expect(InSky(metres), decibels);

    FixedVec house = stage.game.FindStatic(HOUSE_SSN)->pose.position + FixedVec{0, 0, 2 * FIXED_ONE},
             eight{8 * FIXED_ONE, 0, 0};
    stage.game.PlaceAt(HOUSE_SSN, 5, 0, 0);
    stage.game.Play(20);
    snd_SetListener({house - eight});
    expect(house + eight, -25.5);

    FixedVec sea{-900 * FIXED_ONE, -900 * FIXED_ONE, envState.waterLevel - FIXED_ONE};
    snd_SetListener({sea});
    expect(sea + FixedVec{10 * FIXED_ONE, 0, 0}, -35.0);
}

TEST(Heard, SoundTravelsAndThePlayersOwnTakeTurns) {
    Stage stage;
    stage.Empty();
    for (auto [metres, late] : {std::pair{29.9, 0}, {30.0, 1}, {330.0, 15}}) {
        snd_StopAll();
        snd_Play3DDelayed(snd_FindSound("TONE"), InSky(metres), nullptr);
        int ticks = 0;
        for (; ticks < 99 && !test_IsSounding("TONE"); ++ticks) snd_TickDelayed();
        EXPECT_EQ(ticks, late) << metres;
    }
    stage.game.Play(187);
    for (const char* set : {"T0", "T1"}) snd_PlayerMoveSound(stage.game.player, snd_FindSound(set));
    EXPECT_TRUE(test_IsSounding("T0"));
    stage.game.Play(125);
    EXPECT_FALSE(test_IsSounding("T1"));
    stage.game.Play(1);
    EXPECT_TRUE(test_IsSounding("T1"));
}

TEST(Heard, OfTwelveLoopsTheEightLoudest) {
    Stage stage;
    stage.Empty();
    auto sounding = [&](int asked) {
        Recording heard =
            stage
                .Loops(12,
                       [&](int) {
                           for (int i = asked - 1; i >= 0; --i) {   // the farthest takes the first slot
                               DCB* owner = &dcb_Static()[static_cast<size_t>(20 + i)];
                               if (owner->item_index)
                                   snd_LoopObjectSound(owner, snd_FindSound("T" + std::to_string(i)),
                                                       InSky(100 + 8 * i), /*key=*/32 + i, 20, LOOP_PITCH_UNCHANGED,
                                                       LOOP_VOLUME_FULL, nullptr, 0);
                           }
                       })
                .Part(0.06, 1);
        std::string tones;
        for (int i = 0; i < 12; ++i) tones += heard.LevelAt(ToneHertz(i)) > -55 ? '#' : '.';
        return tones;
    };
    EXPECT_EQ(sounding(12), "########....");
    dcb_KillObject(&dcb_Static()[22]);
    EXPECT_EQ(sounding(12), "##.######...");
    EXPECT_EQ(sounding(2), "##.######...") << "within their hold";
    sounding(2);
    EXPECT_EQ(sounding(2), "##..........");
}

TEST(Heard, AnOwnersNextLoopUnderTheSameKeyHasItsOwnSound) {
    Stage stage;
    stage.Empty();
    auto hear = [&](const char* set, int number) {
        Recording heard = stage.Loops(30, [&](int) {
            snd_LoopObjectSound(&dcb_Static()[20], snd_FindSound(set), InSky(12), /*key=*/32, 20, LOOP_PITCH_UNCHANGED,
                                LOOP_VOLUME_FULL, nullptr, 0);
        });
        return heard.Part(0.3, 0.45).LevelAt(ToneHertz(number));
    };
    EXPECT_GT(hear("T0", 0), -40);
    EXPECT_GT(hear("T1", 1), -40);
    EXPECT_LT(hear("T1", 0), -55) << "the first has faded";
}

TEST(Heard, APassingSourceFallsInPitchAndSoDoesOneThatIsLeftBehind) {
    Stage stage;
    stage.Empty();
    Recording heard = stage.Passing();
    EXPECT_NEAR(heard.Part(0.1, 0.3).Hertz(0), 1089, 4);
    EXPECT_NEAR(heard.Part(2.7, 2.9).Hertz(1), 911, 4);

    stage.game.Play(60, {ACTION_FORWARD});
    EXPECT_EQ(snd_Listener.velocity.x, stage.game.player->pose.position.x - stage.game.player->previous.position.x);
    EXPECT_NE(snd_Listener.velocity.x, 0);
    snd_TickListener({snd_Listener.position + FixedVec{0, 0, 2 * FIXED_ONE}});
    EXPECT_EQ(snd_Listener.velocity, FixedVec{}) << "a jump";
}

static AudioChannelRequest LoopOf(const char* set) {
    for (int channel = CHANNEL_FIRST_LOOP; channel < CHANNEL_FIRST_POOL; ++channel) {
        AudioChannelRequest live = aud_GetLiveRequest(channel);
        if (live.sample && live.sample == snd_FindSound(set)->layers[0].members[0].entry->sample) return live;
    }
    return {};
}
static uint32_t LoopPitch(const char* set) { return LoopOf(set).sample ? LoopOf(set).pitch : 0; }
static int LoopVolume(const char* set) { return LoopOf(set).sample ? LoopOf(set).volume : 0; }

TEST(Heard, EnginesHaveGearsAndRotorsCrossFade) {
    Stage stage;
    stage.Empty();
    DCB* truck = stage.Vehicle("truck");
    auto pitchAt = [&](Fixed speed, Fixed top = 18000) {
        snd_StopAllLoops();
        stage.Loops(1, [&](int) { snd_UpdateVehicleSounds(truck, speed, top, 0, top, false, 0); });
        return LoopPitch("LPTRUCK_DRIVE") / 65536.0;
    };
    for (auto [speed, pitch] : {std::pair{0, 0.0},
                                {3000, 1.3},
                                {5999, 1.7},
                                {6000, 0.825},
                                {9000, 1.228},
                                {12000, 0.75},
                                {18000, 1.7},
                                {-9000, 1.1}})
        EXPECT_NEAR(pitchAt(speed), pitch, 0.002) << speed;
    EXPECT_GT(pitchAt(300, 2), 0) << "gears without a span";

    DCB* rotor = stage.Vehicle("helicopter");
    auto loopsAt = [&](int percent, int full = 100) {
        snd_StopAllLoops();
        stage.Loops(1, [&](int) { snd_UpdateEngine(rotor, percent, full, 0); });
        return std::pair(LoopPitch("LPHELO_TURBINE") != 0, LoopPitch("LPHELO_ROTOR") != 0);
    };
    EXPECT_EQ(loopsAt(30), std::pair(true, false));
    EXPECT_EQ(loopsAt(70), std::pair(true, true));
    EXPECT_EQ(loopsAt(100), std::pair(false, true));
    EXPECT_EQ(loopsAt(50, 0), std::pair(false, false));

    auto strainAt = [&](double climb) {   // as a share of the fastest
        snd_StopAllLoops();
        stage.Loops(1, [&](int) { snd_UpdateEngine(rotor, 100, 100, math_ToFixed(climb)); });
        return LoopVolume("LPHELO_STRAIN");
    };
    EXPECT_EQ(strainAt(0), 0);
    EXPECT_GT(strainAt(0.1), 0);
    EXPECT_GT(strainAt(0.2), strainAt(0.1) * 3 / 2);
    EXPECT_GT(strainAt(0.4), strainAt(0.2) * 3 / 2);
    int32_t volume = 0;
    snd_Ramp(&volume, 26214, 0, 32750, 0, 65535);
    EXPECT_EQ(volume, 52456);
}

TEST(Heard, WhoGetsOutHearsNoPitchJumpAndTheEngineFades) {
    Stage stage;
    stage.Empty();
    DCB* truck = stage.Vehicle("truck");
    auto idle = [&](int) { snd_UpdateVehicleSounds(truck, 0, 18000, 0, 18000, true, 0); };
    stage.Loops(30, idle);
    int before = LoopVolume("LPTRUCK_IDLE");
    constexpr FixedVec DRIVES{0, FIXED_ONE / 2, 0};
    FixedVec eyes = SKY;
    for (FixedVec speed : {FixedVec{}, DRIVES}) {
        for (int i = 0; i < 3; ++i) snd_TickListener({eyes = eyes + speed});
        EXPECT_EQ(snd_Listener.velocity, speed);
        eyes.x += 3 * FIXED_ONE / 2;   // to the ground beside it
        for (int i = 0; i < 3; ++i) {
            snd_TickListener({eyes = eyes + speed});
            EXPECT_EQ(snd_Listener.velocity, speed) << i;
        }
    }
    snd_UpdateVehicleSounds(truck, 0, 0, 0, 0, false, 0);
    stage.Loops(2, [](int) {});
    EXPECT_LT(LoopVolume("LPTRUCK_IDLE"), before * 3 / 4);
    EXPECT_GT(LoopVolume("LPTRUCK_IDLE"), before / 4);
    stage.Loops(20, [](int) {});
    EXPECT_FALSE(test_IsSounding("LPTRUCK_IDLE"));
}

TEST(Heard, WhoDiesStopsReloadingAndOfALostMissionOnlyTheirCryAndTheMusicAreLeft) {
    Stage stage;
    DCB* player = stage.game.player;
    stage.recorder.Play(stage.game, 60);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    stage.recorder.Play(stage.game, 10);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
    stage.recorder.Play(stage.game, 60);
    stage.game.Press(ACTION_RELOAD);
    EXPECT_TRUE(test_IsSounding("RIFLE_RELOAD"));
    player->health = -1;
    player->on_event(player, EVENT_THINK, 0);
    stage.game.Play(1);
    EXPECT_FALSE(test_IsSounding("RIFLE_RELOAD"));

    snd_Play3D(snd_FindSound("RIFLE_FIRE"), player->pose.position, player);
    server_GameOver(/*winner=*/2);
    EXPECT_FALSE(test_IsSounding("RIFLE_FIRE"));
    const AudioSample* begins = nullptr;
    for (int i = 0; i < 8; ++i) {   // less than a block of music
        cine_Player.frame_drawn = true;
        stage.recorder.Play(stage.game, 1);
        const AudioSample* music = aud_GetLiveRequest(CHANNEL_MUSIC_LEFT).sample;
        if (!begins) begins = music;
        EXPECT_EQ(music, begins) << i;
    }
    EXPECT_NE(begins, nullptr);
    EXPECT_TRUE(test_IsSounding(snd_FindVoiceLine(player, VOICE_DEATH)->name));
    EXPECT_EQ(LoopVolume("LPSURF"), 0);
}

TEST(Heard, ASecondRadioVoicePlaysBesideTheFirst) {
    Stage stage;
    stage.Empty();
    DCB* speaker = stage.Vehicle("truck");
    EXPECT_EQ(radio_PlaySet(snd_FindSound("T0"), speaker), 1);
    EXPECT_EQ(radio_PlaySet(snd_FindSound("T4"), speaker), 0);
    EXPECT_EQ(radio_PlayFile(snd_FindSound("T5"), speaker), 0);
    Recording both = stage.recorder.Take(0.1);
    EXPECT_GT(std::min(both.LevelAt(ToneHertz(0)), both.LevelAt(ToneHertz(4))), -26);
    dcb_KillObject(speaker);
    radio_Update();
    EXPECT_FALSE(test_IsSounding("T0"));

    auto nod = [] {
        Mat4 posed[MODEL_SUB_OBJECTS];
        person_PoseSubObjects(*player_Local, player_Local->model->levels[0], posed);
        return posed[PART_HEAD].m[2][1];
    };
    float still = nod();
    EXPECT_TRUE(radio_PlayOwnFile("T7.wav", player_Local));
    EXPECT_GT(stage.recorder.Take(0.5).LevelAt(ToneHertz(7)), -26);
    EXPECT_GT(std::abs(nod() - still), 0.02f);
    stage.recorder.Take(0.6);
    radio_Update();
    EXPECT_EQ(radio_State.own_sample, nullptr);
    EXPECT_EQ(nod(), still);

    file_SetPreferDisk(false);   // as in the program
    EXPECT_FALSE(radio_PlayOwnFile("T7.wav", player_Local));
    game_Start.loose_file = true;
    EXPECT_TRUE(radio_PlayOwnFile("T7.wav", player_Local)) << "beside an own mission";
    game_Start.loose_file = false;
}

TEST(Heard, StancesDeathThunderAndEveryVoiceLine) {
    Stage stage;
    stage.game.Play(5);
    stage.game.Press(ACTION_CROUCH);
    stage.game.Play(2);
    EXPECT_TRUE(test_IsSounding("TO_CROUCH"));
    envState.farStrikeTicks = 1;
    mission_Header.reverb = 7;
    stage.game.Play(1);
    EXPECT_TRUE(test_IsSounding("THUNDER"));
    EXPECT_EQ(aud_GetReverbPreset(), 7);

    for (uint8_t voice = 0; voice <= 12; ++voice)
        for (int line = 0; line < VOICE_LINES; ++line) {
            stage.game.player->voice = voice;
            EXPECT_NE(snd_FindVoiceLine(stage.game.player, line), nullptr) << +voice << " " << line;
        }
    stage.game.player->voice = 9;
    mission_Header.health_change = static_cast<uint16_t>(-1000);
    stage.game.Play(70);
    EXPECT_TRUE(test_IsSounding("BM6_DEATH"));
    EXPECT_EQ(Music_GetVar(7), 0);

    snd_StopAll();
    PersonDcb* guard = dcb_AsPerson(dcb_FindBySsn(GUARD_SSN));
    guard->pose.position = stage.game.player->pose.position;
    guard->flags2 |= DCB2_KNIFED;
    person_Hurt(guard, guard->health, /*deathState=*/0);
    stage.game.Play(1);
    EXPECT_TRUE(test_IsSounding(std::string(snd_VoiceSetName(guard)) + "_DEATH_K")) << "and he does not cry out";
}

TEST(Heard, ABlastSmashesWindows) {
    Stage stage;
    DCB* house = dcb_FindBySsn(HOUSE_SSN);
    FixedVec inside = house->pose.position + FixedVec{0, 0, FIXED_ONE};
    stage.game.Play(1);
    glass_OnBlast(house, inside, FIXED_ONE, "GLASS2");
    stage.game.Play(20);
    EXPECT_FALSE(test_IsSounding("GLASS_SMASH")) << "no pane is so near";
    glass_OnBlast(house, inside, 8 * FIXED_ONE, "GLASS2");
    stage.game.Play(20);   // the sound travels
    EXPECT_TRUE(test_IsSounding("GLASS_SMASH"));
}

TEST(Heard, CalmMusicBreathesAndIsLongInComingAgain) {
    constexpr int STEPS = 2400, STEPS_A_SECOND = 10;
    Stage stage;
    Recording heard;
    std::map<uint32_t, int> begun;   // the step in which each segment was last chosen
    uint32_t playing = 0;
    int soonest = STEPS;
    for (int i = 0; i < STEPS; ++i) {
        Music_Pump();
        heard.Append(stage.recorder.Take(1.0 / STEPS_A_SECOND));
        if (Music_GetSegment() == playing) continue;
        playing = Music_GetSegment();
        if (begun.contains(playing)) soonest = std::min(soonest, i - begun[playing]);
        begun[playing] = i;
    }
    EXPECT_LT(sound_Swing(heard), 6);
    EXPECT_GT(begun.size(), 60u);   // of three seconds each
    EXPECT_GT(soonest, 120 * STEPS_A_SECOND);
}

TEST(Heard, MusicFollowsTheDanger) {
    enum { TENSE = 0, FIGHT = 8, WON = 24, CALM = 26, ALL = 99 };   // where each kind's segments begin
    Stage stage;
    auto playUntil = [&](uint32_t from, uint32_t to, int seconds) {
        for (int i = 0; i < seconds * 62; ++i) {
            stage.recorder.Play(stage.game, 1);
            if (Music_GetSegment() >= from && Music_GetSegment() < to) return true;
        }
        return false;
    };
    EXPECT_FALSE(playUntil(TENSE, CALM, 4));
    stage.ShowToGuard();
    EXPECT_TRUE(playUntil(FIGHT, WON, 12));
    stage.game.Place(-150, -104, 0);
    RemoveGuards(stage.game);
    EXPECT_TRUE(playUntil(CALM, ALL, 15));
    stage.game.player->health /= 2;
    EXPECT_TRUE(playUntil(FIGHT, WON, 4)) << "hit by nobody near";
    Music_PostEvent(MUSIC_EVENT_WON);
    EXPECT_EQ(Music_GetSegment(), WON);
    stage.recorder.Play(stage.game, 8 * 62);
    EXPECT_EQ(aud_GetLiveRequest(CHANNEL_MUSIC_LEFT).sample, nullptr);
}
