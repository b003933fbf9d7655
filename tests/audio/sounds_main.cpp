// ./check sounds [NAME...]: plays scenes tick by tick, without a device, and writes each as a WAV file.
#include "audio/music/script/script.h"
#include "audio/speech.h"
#include "audio/stage.h"
#include "core/log/log.h"
#include "input/recording.h"
#include <filesystem>

// It also leaves the walk as "fqrc000.rcf", which the real program can play back.
static Recording Walk(Stage& stage) {
    Recording all;
    std::filesystem::remove("fqrc000.rcf");
    rec_StartRecording();
    WalkToTheHouse(stage.game, [&](std::initializer_list<int> commands) {
        all.Append(stage.recorder.Play(stage.game, 1, commands));
    });
    return all;
}

static Recording OneAfterAnother(Stage& stage, std::initializer_list<const char*> sets, double metres) {
    stage.Empty();
    Recording all;
    for (const char* set : sets) {
        snd_Play3DAt(snd_FindSound(set), InSky(metres));
        while (test_IsSounding(set)) all.Append(stage.recorder.Take(0.1));
        all.Append(stage.recorder.Take(0.1));
    }
    return all;
}

static Recording Circle(Stage& stage) {
    stage.Empty();
    return stage.Loops(256, [](int tick) {
        double angle = tick * std::numbers::pi / 128;
        snd_LoopObjectSound(&dcb_Static()[0], snd_FindSound("TONE"), InSky(10 * std::cos(angle), 10 * std::sin(angle)),
                            0, 2, LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL, nullptr, 0);
    });
}

static Recording Truck(Stage& stage) {
    constexpr Fixed TOP = 18000;
    stage.Empty();
    DCB* truck = stage.Vehicle("truck");
    return stage.Loops(620, [&](int tick) {
        snd_UpdateVehicleSounds(truck, std::clamp((tick - 62) * 36, 0, TOP), TOP, 0, TOP, false, 0);
    });
}

static Recording Rotor(Stage& stage) {
    stage.Empty();
    DCB* rotor = stage.Vehicle("helicopter");
    return stage.Loops(620, [rotor](int tick) { snd_UpdateEngine(rotor, tick, 480, tick > 550 ? 100 : 0); });
}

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
    for (auto [near, hunted, seconds] : {std::tuple{0, 0, 10}, {30, 0, 6}, {10, 1, 3}, {0, 0, 12}}) {
        Music_SetVar(5, near);
        Music_SetVar(6, hunted);
        all.Append(Stream(stage, seconds));
    }
    Music_PostEvent(MUSIC_EVENT_WON);
    all.Append(Stream(stage, 8));
    return all;
}

static Recording MenuMusic(Stage& stage) {
    MusicFiles files = snd_GetMusicFiles(MUSIC_FOR_MENUS);
    Music_Play(files.bank, files.script, "music");
    return Stream(stage, 16);
}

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
                                {"STEP_GROUND_L", "STEP_WOOD_L", "STEP_WATER", "FALL_ALIVE", "TO_PRONE", "DOOR_OPEN",
                                 "DOOR_CLOSE", "NV_ON", "THUNDER"},
                                2);
     }},
    {"voices",
     [](Stage& s) {
         return OneAfterAnother(s,
                                {"BM1_DEATH", "BM1_MEDIC_REQUEST", "BM1_SURFACE_GASP", "BM5_RECRUIT", "BF1_DEATH",
                                 "BF1_RECRUIT_ACCEPT", "RM2_TANK_COMAND"},
                                2);
     }},
    {"match",
     [](Stage& s) {
         return OneAfterAnother(s, {"TARGET_WIN", "TARGET_LOST", "MATCH_WON", "MATCH_LOST", "MATCH_DRAWN"}, 2);
     }},
    {"circle", Circle},
    {"passing",
     [](Stage& s) {
         s.Empty();
         return s.Passing();
     }},
    {"truck", Truck},
    {"rotor", Rotor},
    {"music_mission", MissionMusic},
    {"music_menu", MenuMusic},
};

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
    for (const auto& scene : SCENES) {
        auto named = [&scene](const char* part) {
            return std::string_view(scene.name).find(part) != std::string_view::npos;
        };
        if (argc > 2 && std::none_of(argv + 2, argv + argc, named)) continue;
        Stage stage;
        Recording heard = scene.play(stage);
        std::string path = std::string(argv[1]) + "/" + scene.name + ".wav";
        if (!file_Replace(path, StereoWave(heard))) return 1;
        log_Info("%s: %.1f s, left %.1f dB, right %.1f dB, peak %d", path.c_str(),
                 static_cast<double>(heard.Frames()) / heard.rate, heard.Level(0), heard.Level(1), heard.Peak());
    }
    if (argc == 2 || std::count(argv + 2, argv + argc, std::string_view("speech")))
        PrintSpeech(std::string(argv[1]) + "/speech", StereoWave);
    return 0;
}
