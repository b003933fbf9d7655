// ./check sounds [NAME...]: plays scenes tick by tick, without a device, writes each as a WAV file and prints its
// figures; below them those of the sounds that it plays one after another.
#include "audio/mixer/channels.h"
#include "audio/music/script/script.h"
#include "audio/sources/rain.h"
#include "audio/speech.h"
#include "audio/stage.h"
#include "core/text/format.h"
#include "game/role.h"
#include "input/recording.h"
#include "support/soundmeter.h"
#include "world/env/environment.h"
#include <filesystem>

static std::vector<std::string> lines;   // of the scene's own sounds
// Kept until the scene is over, because main prints the scene's own line first and these below it.
static void Measure(const std::string& name, const Recording& heard) {
    lines.push_back(sound_MeterLine("  " + name, heard));
}

// It also leaves the walk as "fqrc000.rcf", which the real program can play back.
static Recording Walk(Stage& stage) {
    Recording all;
    std::filesystem::remove("fqrc000.rcf");
    rec_StartRecording();
    // The walk decides the commands; each call plays one tick with them and adds its sound.
    WalkToTheHouse(stage.game, [&](std::initializer_list<int> commands) {
        all.Append(stage.recorder.Play(stage.game, 1, commands));
    });
    return all;
}

// Plays each set to its end before the next, so that the figures are of that set alone. The sets
// must be ones that end: the wait would go on for ever with a sound that loops.
static Recording OneAfterAnother(Stage& stage, std::initializer_list<const char*> sets, double metres) {
    stage.Empty();
    snd_LoadBank("menu.lwf", 1);   // an expansion's place
    Recording all;
    for (const char* set : sets) {
        // A set that is not found is passed over without a line.
        if (!snd_FindSound(set)) continue;
        Recording heard;
        snd_Play3DAt(snd_FindSound(set), InSky(metres));
        while (test_IsSounding(set)) heard.Append(stage.recorder.Take(0.1));
        // A tenth of a second more after the last check keeps the sound's end and parts it from
        // the next one in the file.
        heard.Append(stage.recorder.Take(0.1));
        Measure(set, heard);
        all.Append(heard);
    }
    return all;
}

// Twenty seconds of each, as of something that stands nearby and does not change.
static Recording Engines(Stage& stage) {
    stage.Empty();
    Recording all;
    for (const char* set : {"LPTRUCK_IDLE", "LPTRUCK_DRIVE", "LPHELO_TURBINE", "LPHELO_ROTOR", "LPTANK_DRIVE",
                            "LPTANK_LINKS", "LPBIKE_DRIVE", "LPBOAT_DRIVE", "LPBOAT_WATER", "LPTRAIN_IDLE"}) {
        // 1250 ticks of 16 ms are the 20 seconds. The loop is asked for again in each tick, at the
        // same place.
        Recording heard = stage.Loops(1250, [set](int) {
            snd_LoopObjectSound(&dcb_Static()[0], snd_FindSound(set), InSky(8), 0, 2, LOOP_PITCH_UNCHANGED,
                                LOOP_VOLUME_FULL, nullptr, 0);
        });
        // Otherwise this engine could still sound in the next one's figures.
        snd_StopAllLoops();
        Measure(set, heard);
        all.Append(heard);
    }
    return all;
}

// Leads the tone once round a circle of 10 m, with 256 ticks for the full turn: tick 64 is a
// quarter of it, at (0, 10).
static Recording Circle(Stage& stage) {
    stage.Empty();
    return stage.Loops(256, [](int tick) {
        double angle = tick * std::numbers::pi / 128;
        snd_LoopObjectSound(&dcb_Static()[0], snd_FindSound("TONE"), InSky(10 * std::cos(angle), 10 * std::sin(angle)),
                            0, 2, LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL, nullptr, 0);
    });
}

// Beside what else sounds all the time, each alone for 20 seconds.
static Recording Weather(Stage& stage) {
    stage.Empty();
    Recording all;
    // The first 60 ticks are played but not kept, so that the way a sound sets in counts neither
    // in the figures nor in the file.
    auto measure = [&](const char* name, const std::function<void(int)>& ask) {
        stage.Loops(60, ask);
        Recording heard = stage.Loops(1250, ask);
        snd_StopAllLoops();
        Measure(name, heard);
        all.Append(heard);
    };
    for (int percent : {25, 45, 100}) {
        // FIXED_ONE stands for 100 %, so 45 % becomes 29491.
        envState.Rain.current = percent * FIXED_ONE / 100;
        measure(text_Format("rain %d %%", percent).c_str(), [](int) {
            ++game_WorldTicks;
            snd_LoopRain();
        });
    }
    for (const char* set : {"LPWIND", "LPSURF"})
        measure(set, [set](int) {
            snd_LoopObjectSound(&dcb_Static()[0], snd_FindSound(set), InSky(30), 0, 2, LOOP_PITCH_UNCHANGED,
                                LOOP_VOLUME_FULL, nullptr, 0);
        });
    return all;
}

// The same walk in the dry, in rain and in a storm: what does one still hear?
static Recording WetWalk(Stage& stage) {
    Recording all;
    for (int percent : {0, 45, 100}) {
        envState.Rain.current = envState.Rain.target = percent * FIXED_ONE / 100;
        // About a second in the new rain, without commands, is played and not kept.
        stage.recorder.Play(stage.game, 60);
        // Forward, back and forward again, so that the three recordings cover about the same
        // ground.
        Recording heard = stage.recorder.Play(stage.game, 300, {percent == 45 ? ACTION_BACK : ACTION_FORWARD});
        Measure(text_Format("rain %d %%", percent), heard);
        all.Append(heard);
    }
    return all;
}

static Recording Truck(Stage& stage) {
    constexpr Fixed TOP = 18000;
    stage.Empty();
    DCB* truck = stage.Vehicle("truck");
    return stage.Loops(620, [&](int tick) {
        // The truck stands for 62 ticks, about a second, and then gains 36 a tick: at tick 562 it
        // has 500 * 36 = 18000, the top, and holds it to the end.
        snd_UpdateVehicleSounds(truck, std::clamp((tick - 62) * 36, 0, TOP), TOP, 0, TOP, false, 0);
    });
}

static Recording Rotor(Stage& stage) {
    stage.Empty();
    DCB* rotor = stage.Vehicle("helicopter");
    // The count passes 480 and runs on to 550 before the last argument turns to 100, so the final
    // 69 ticks record what that changes.
    return stage.Loops(620, [rotor](int tick) { snd_UpdateEngine(rotor, tick, 480, tick > 550 ? 100 : 0); });
}

// The music is pumped before each tenth of a second is taken, so that it keeps up with what is
// heard: 6 seconds are 60 rounds.
static Recording Stream(Stage& stage, double seconds) {
    Recording all;
    for (int i = 0; i < seconds * 10; ++i) {
        Music_Pump();
        all.Append(stage.recorder.Take(0.1));
    }
    return all;
}

// Calm, a guard near, hunted, calm again, won.
static Recording MissionMusic(Stage& stage) {
    Recording all;
    // The variables are set before the seconds they hold for. With the 8 seconds after the win the
    // scene lasts 10 + 6 + 3 + 12 + 8 = 39.
    for (auto [near, hunted, seconds] : {std::tuple{0, 0, 10}, {30, 0, 6}, {10, 1, 3}, {0, 0, 12}}) {
        Music_SetVar(5, near);
        Music_SetVar(6, hunted);
        all.Append(Stream(stage, seconds));
    }
    Music_PostEvent(MUSIC_EVENT_WON);
    all.Append(Stream(stage, 8));
    return all;
}

// Ten minutes with nobody near, and as long in the menus.
static Recording CalmMusic(Stage& stage) { return Stream(stage, 600); }
static Recording MenuMusic(Stage& stage) {
    MusicFiles files = snd_GetMusicFiles(MUSIC_FOR_MENUS);
    Music_Play(files.bank, files.script, "music");
    return Stream(stage, 600);
}

// The player's own gun, ten shots a second and then none.
static Recording Burst(Stage& stage) {
    stage.Empty();
    Recording all;
    size_t most = 0;
    for (int tick = 0; tick < 150; ++tick) {
        // Ticks 0, 6 and so on to 54 fire, 96 ms apart, which makes ten shots. The 90 ticks after
        // tick 59 let them die away.
        if (tick % 6 == 0 && tick < 60) snd_Play3D(snd_FindSound("RIFLE_FIRE"), SKY, player_Local);
        all.Append(stage.recorder.Take(0.016));
        // Counts the channels from CHANNEL_FIRST_POOL on that hold a sample after this tick. The
        // highest count shows how near the gun comes to using up the pool.
        size_t busy = 0;
        for (int channel = CHANNEL_FIRST_POOL; channel < AUDIO_CHANNELS; ++channel)
            busy += aud_GetLiveRequest(channel).sample != nullptr;
        most = std::max(most, busy);
    }
    lines.push_back(text_Format("  took %zu of %i channels", most, int{AUDIO_CHANNELS} - CHANNEL_FIRST_POOL));
    return all;
}

// The name is what the command line is matched with and also names the WAV file, so no two may be
// the same. Scenes are played in this order, whatever the order of the arguments.
static const struct {
    const char* name;
    Recording (*play)(Stage&);
} SCENES[] = {
    {"walk", Walk},
    {"firefight", [](Stage& s) { return s.Firefight(); }},
    {"guns",
     [](Stage& s) {
         return OneAfterAnother(s,
                                {"RIFLE_FIRE", "CARBINE_FIRE", "SCOUT_FIRE", "PISTOL_FIRE", "RIFLE_RELOAD",
                                 "PISTOL_RELOAD", "GUN_EMPTY", "GUN_CHANGE", "KNIFE_SWING"},
                                2);
     }},
    {"guns_far",
     [](Stage& s) {
         return OneAfterAnother(s, {"RIFLE_FIRE", "SCOUT_FIRE", "PISTOL_FIRE"}, 300);
     }},
    {"things",
     [](Stage& s) {
         return OneAfterAnother(s,
                                {"STEP_GROUND_L", "STEP_SNOW_L", "STEP_WOOD_L", "STEP_WATER", "FALL_ALIVE", "TO_PRONE",
                                 "DOOR_OPEN", "DOOR_CLOSE", "NV_ON", "THUNDER"},
                                2);
     }},
    {"voices",
     [](Stage& s) {
         return OneAfterAnother(s,
                                {"BM1_DEATH", "BM1_MEDIC_REQUEST", "BM1_SURFACE_GASP", "BM5_RECRUIT", "BF1_DEATH",
                                 "BF1_RECRUIT_ACCEPT", "RM2_TANK_COMAND"},
                                2);
     }},
    {"cries",
     [](Stage& s) {
         // A repeated name is played and measured anew each time.
         return OneAfterAnother(s,
                                {"BM1_DEATH", "BM1_DEATH", "BM1_DEATH", "BM1_DEATH", "BM2_DEATH", "BM3_DEATH",
                                 "BM4_DEATH", "BM5_DEATH", "BM6_DEATH", "BF1_DEATH", "BM1_DEATH_K", "BM2_DEATH_K"},
                                2);
     }},
    {"match",
     [](Stage& s) {
         return OneAfterAnother(s,
                                {"PSP_WIN", "PSP_LOST", "FLAG_DO_P", "FLAG_DO_OT", "FLAG_WIN_P", "FLAG_WIN_OT",
                                 "TARGET_WIN", "TARGET_LOST", "MATCH_WON", "MATCH_LOST", "MATCH_DRAWN"},
                                2);
     }},
    {"menu",
     [](Stage& s) {
         return OneAfterAnother(s, {"MENU_OVER", "MENU_CLICK"}, 0);
     }},
    {"burst", Burst},
    {"circle", Circle},
    {"passing",
     [](Stage& s) {
         s.Empty();
         return s.Passing();
     }},
    {"weather", Weather},
    {"wet_walk", WetWalk},
    {"truck", Truck},
    {"rotor", Rotor},
    {"engines", Engines},
    {"music_mission", MissionMusic},
    {"music_calm", CalmMusic},
    {"music_menu", MenuMusic},
};

// make_SampleFile is given no number of channels and writes a header for one, so the fields that
// depend on it are patched: two channels, 4 bytes a frame and, at 44100 Hz, 176400 bytes a second.
// Single bytes are enough for the small values, as the header is little-endian.
static Bytes StereoWave(const Recording& recording) {
    constexpr size_t CHANNELS = 22, BYTES_A_SECOND = 28, BLOCK_ALIGN = 32;
    Bytes file = make_SampleFile(recording.samples, recording.rate, SampleFormat::Pcm16);
    ByteWriter w;
    w.Put(file);
    w.From(CHANNELS)[0] = 2;
    w.Patch32(BYTES_A_SECOND, static_cast<uint32_t>(recording.rate) * 4);
    w.From(BLOCK_ALIGN)[0] = 4;
    return w.Release();
}

// sounds FOLDER [NAME...]
int main(int argc, char** argv) {
    if (argc < 2) return 2;
    std::puts(sound_MeterHead().c_str());
    for (const auto& scene : SCENES) {
        auto named = [&scene](const char* part) {
            return std::string_view(scene.name).find(part) != std::string_view::npos;
        };
        // A part of the name is enough: "guns" plays guns and guns_far. Without names all scenes
        // are played.
        if (argc > 2 && std::none_of(argv + 2, argv + argc, named)) continue;
        // Made anew for each scene and gone before the next one's, so that two stages never exist
        // at once.
        Stage stage;
        Recording heard = scene.play(stage);
        std::string path = std::string(argv[1]) + "/" + scene.name + ".wav";
        if (!file_Replace(path, StereoWave(heard))) return 1;
        std::puts(sound_MeterLine(scene.name, heard).c_str());
        for (const std::string& line : lines) std::puts(line.c_str());
        lines.clear();
        // Shows a scene's figures as soon as it is done, even when the output goes into a pipe.
        std::fflush(stdout);
    }
    // Speech is not in SCENES, and here the whole word is needed, not a part of it.
    if (argc == 2 || std::count(argv + 2, argv + argc, std::string_view("speech")))
        PrintSpeech(std::string(argv[1]) + "/speech", StereoWave);
    return 0;
}
