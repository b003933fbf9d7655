// The streamer, the script machine and its debugger.
#include "audio/files.h"
#include "audio/music/blocks.h"
#include "audio/music/music.h"
#include "audio/music/script/debugger.h"
#include "audio/music/script/script.h"
#include "audio/voices/radio.h"
#include "support/sound.h"
#include "support/support.h"
#include <gtest/gtest.h>

class Music : public testing::Test {
protected:
    Music() {
        file_SetPreferDisk(true);
        WriteToneMusic(MUSIC_ADPCM);
    }
    ~Music() override {
        Music_Stop();
        file_SetPreferDisk(false);
    }
    static void Start(const Bytes& script) {
        file_Replace("tone.bin", script);
        Music_Play("tone.sbf", "tone.bin", "music");
    }
    static void Start(const std::string& source) { Start(Assembled("word x 20 word y 21\n" + source)); }
    Recording Stream(int frames) {
        Recording all;
        for (int i = 0; i < frames; ++i) {
            Music_Pump();
            all.Append(recorder.Take(0.02));
        }
        return all;
    }
    static constexpr int X = 20, Y = 21;
    SoundRecorder recorder;
};

// What is left when the tone is predicted from its last two frames: a gap or a click stands out.
static double WorstJump(const Recording& r, int output, double hertz) {
    double worst = 0, factor = 2 * std::cos(2 * std::numbers::pi * hertz / r.rate);
    for (size_t i = 2; i < r.Frames(); ++i)
        worst = std::max(worst, std::abs(r.At(i, output) - factor * r.At(i - 1, output) + r.At(i - 2, output)));
    return worst;
}

TEST_F(Music, AToneHasNoSeamAtBlocksSegmentsOrAStall) {
    for (MusicFormat format : {MUSIC_ADPCM, MUSIC_PCM8}) {
        WriteToneMusic(format);
        Start(BOTH_SEGMENTS);
        Stream(10);
        Recording heard = Stream(60);
        heard.Append(recorder.Take(0.5));
        heard.Append(Stream(60));
        // Of a tone of 12000. What remains is the format's own noise; a last frame that repeats would give 1500.
        EXPECT_LT(WorstJump(heard, 0, 450), 400) << format;
        EXPECT_NEAR(heard.Hertz(0), 450, 0.1);
        EXPECT_GT(heard.LevelAt(450, 0), heard.LevelAt(450, 1) + 20) << "left stays left";
        EXPECT_GT(heard.LevelAt(1350, 1), heard.LevelAt(1350, 0) + 20);
    }
}

TEST_F(Music, VolumeAndFades) {
    Start(BOTH_SEGMENTS);
    double full = Stream(25).Part(0.2, 0.5).Level();
    EXPECT_EQ(mix_QueueDepth(), 7);
    Music_Restart("music");
    Music_SetVolume(128);
    EXPECT_NEAR(full - Stream(25).Part(0.2, 0.5).Level(), 12, 0.2);
    Music_SetFadeRate(300);
    Stream(15);
    EXPECT_TRUE(Music_IsSilent());

    Start("cue a 0 import GSV 255 import GSDV drop again: play a jump again");   // over its three blocks
    Recording rising = Stream(40);
    EXPECT_LT(rising.Part(0.02, 0.17).Level(), -100);
    EXPECT_NEAR(full - rising.Part(0.22, 0.35).Level(), 19, 0.5);
    EXPECT_NEAR(full - rising.Part(0.55, 0.8).Level(), 0, 0.2);
}

TEST_F(Music, GoesOnWhenTheMixerStartsAnew) {
    Start(BOTH_SEGMENTS);
    double before = Stream(25).Part(0.2, 0.5).Level();
    aud_RestartWithoutDevice({});
    EXPECT_NEAR(Stream(50).Part(0.5, 0.9).Level(), before, 6);
}

TEST_F(Music, InstructionsReckon) {
    const std::pair<const char*, int> CASES[] = {
        {"7 -2 /", -3},
        {"-7 2 %", -1},
        {"-2147483648 -1 /", INT32_MIN},
        {"2 3 <", -1},
        {"2 3 >=", 0},
        {"5 0 or", -1},
        {"6 3 byte 25", 5},
        {"-8 33 byte 29", -4},
        {"5 byte 27", -6},
        {"3 3 import GGRnd", 3},
        {"9 import Unknown", 0},
        {"byte 51 byte 40", 0},
        {"511 put x byte 40 byte 80 x", 256},
        {"6 address x import FSet 2 address x import FClear", 4},
        {"6 put x 1 address x import FIsClear", -1},
        {"1 2 byte 56 byte 2 byte 4 byte 4", 2},
        {"9 put x address x byte 11 byte 8 byte 4 byte 4 byte 8", 9},
        {"call four jump done four: 4 return done:", 4},
        {"8 5 choose 2 a b", 8},
        // A choice of two calls, with entries of five bytes.
        {"0 byte 53 byte 2 byte 0 byte 5 byte 15 call one call two jump done one: 4 return two: 8 return done:", 4},
    };
    for (const auto& [source, result] : CASES) {
        Start(std::string("cue a ") + source + " put y yield");
        Music_SetVar(Y, 77);
        Music_RunScript();
        EXPECT_EQ(Music_GetVar(Y), result) << source;
    }
}

TEST_F(Music, EventsInterruptAndAStateComesBack) {
    Start("cue first 1 put x yield 2 put x 1 choose 2 a b 3 put x goto second\n"
          "cue second again: x 1 + put x jump again\n"
          "handler put y put y return");
    Music_RunScript();
    uint8_t saved[MUSIC_STATE_BYTES];
    Music_SaveState(saved);
    Music_PostEvent(9);
    EXPECT_EQ(std::tuple(Music_GetVar(X), Music_GetVar(Y), Music_GetSegment()), std::tuple(2, 9, 1u));
    Music_RunScript();
    Music_RunScript();
    EXPECT_EQ(Music_GetVar(X), 10) << "the loop is left at the first empty stack after 32 instructions";

    ASSERT_TRUE(Music_RestoreState(saved));
    EXPECT_EQ(Music_GetVar(X), 1);
    Music_RunScript();
    EXPECT_EQ(Music_GetVar(X), 2);
    saved[139] = 1;   // the position
    EXPECT_FALSE(Music_RestoreState(saved));
    EXPECT_EQ(Music_VarAddress(32), nullptr);
}

TEST_F(Music, AWrongScriptHaltsWithOneLine) {
    for (const char* source : {"1 0 /", "+", "a: 1 jump a", "1 a: call a", "1 a: jump a", "1 4096 import FSet",
                               "import GSV", "1 byte 9 byte 255", "byte 48 byte 0 byte 0 byte 0 byte 9",
                               "byte 59 byte 9", "byte 7 byte 0", "byte 64 byte 3", "byte 200"}) {
        ProblemLog problems;
        Start(std::string("cue a ") + source);
        Stream(3);
        EXPECT_EQ(problems.Lines().size(), 1u) << source;
        EXPECT_TRUE(problems.Mentions("tone.bin"));
        EXPECT_TRUE(Music_IsSilent());
    }
}

TEST_F(Music, DamagedFilesGiveAtMostOneLine) {
    auto play = [this](const char* damaged) {
        ProblemLog problems;
        Music_Play("tone.sbf", "tone.bin", "music");
        Stream(2);
        Music_PostEvent(1);
        EXPECT_TRUE(problems.Lines().empty() || (problems.Lines().size() == 1 && problems.Mentions(damaged)));
    };
    Pcm tone = Tone(450, 40, 22050);
    file_Replace("tone.bin", Assembled(BOTH_SEGMENTS));
    for (MusicFormat format : {MUSIC_ADPCM, MUSIC_PCM8}) {
        Bytes good = make_MusicBank({{"a", tone, tone}, {"b", tone, tone}}, format);
        for (size_t i = 0; i < 100; ++i)   // the header, the segments and the head of a block
            for (int value : {0, 255, -1}) {
                Bytes copy = good;
                if (value < 0) copy.resize(i * 50);
                if (value >= 0) copy[i] = static_cast<uint8_t>(value);
                file_Replace("tone.sbf", copy);
                play("tone.sbf");
            }
        file_Replace("tone.sbf", good);
    }
    Bytes script =
        Assembled("word x 1 cue a 1 address x import FSet call f x choose 2 a b goto a f: return handler drop return");
    test_DamagedCopies(script, 40, 500, [&](const Bytes& copy) {
        file_Replace("tone.bin", copy);
        play("tone.bin");
    });
}

TEST_F(Music, AMissionChoosesTheNextSegment) {
    Start("cue a again: play a jump again");
    Stream(1);
    EXPECT_EQ(music_JumpToEntry(2), 0) << "there is none";
    EXPECT_EQ(Music_GetSegment(), 0u);
    EXPECT_EQ(music_JumpToEntry(1), 1);
    EXPECT_EQ(Music_GetTitle(), "b");
    Stream(60);
    EXPECT_EQ(Music_GetTitle(), "a") << "and the script goes on";
    Music_Stop();
    EXPECT_EQ(music_JumpToEntry(99), 1) << "nothing plays";
    EXPECT_TRUE(Music_IsSilent());
}

TEST_F(Music, TheSecondStreamerPlaysSingleSegmentsInItsPlace) {
    Start(BOTH_SEGMENTS);
    ASSERT_TRUE(music_OpenSecond("tone.sbf", 255));
    EXPECT_EQ(music_JumpToEntry(2), 0);
    ASSERT_EQ(music_JumpToEntry(1), 1);
    radio_Update();
    Recording heard = recorder.Take(1);
    EXPECT_NEAR(heard.Part(0.3, 0.6).Hertz(), 450, 1);
    EXPECT_LT(heard.Part(0.9, 1).Peak(), 10) << "nobody has chosen another";

    music_FadeSecond(0);   // over the three blocks
    music_JumpToEntry(1);
    radio_Update();
    heard = recorder.Take(0.5);
    EXPECT_GT(heard.Part(0.05, 0.15).Level(), heard.Part(0.4, 0.45).Level() + 6);

    Music_Restart("music");
    EXPECT_FALSE(music_IsSecondOpen());
    EXPECT_FALSE(Music_IsSilent());
}

TEST_F(Music, TheDebuggerFollowsTheListing) {
    EXPECT_TRUE(Music_GetDebugView().source.empty());
    const char* source = "word x 1\ncue a\n  5 put x\n  7 import GEcho drop\n  play a\n  yield\n";
    file_Replace("tone.cues", source);
    Start(Assembled(source));
    EXPECT_EQ(Music_GetDebugView().line, 0);
    Music_RunScript();
    const MusicDebugView& view = Music_GetDebugView();
    EXPECT_EQ(view.source, "tone.cues");
    EXPECT_EQ(view.variables, std::vector<std::string>{"x = 5"});
    ASSERT_EQ(view.line, 5);
    EXPECT_EQ(view.listing[4], "  play a");
    EXPECT_EQ(Music_GetEcho(), 7);
}

TEST_F(Music, TheGamesOwnScriptsHaveTheirListings) {
    test_UseContent();
    for (const char* script : {"GAMEMUS.BIN", "MENUMUS.BIN"}) {
        ASSERT_TRUE(Music_LoadScript(script));
        ASSERT_TRUE(Music_StartScript("music"));
        EXPECT_FALSE(Music_GetDebugView().listing.empty()) << script;
    }
}

TEST_F(Music, AnOpenDebuggerShowsEveryInstruction) {
    const char* source = "word x 1\ncue a\n  5 put x\n  yield\n";
    static std::vector<int> lines;
    MusicDebugWindow window;
    auto row = [&window](int number, int from, int to) {
        std::string text;
        for (int i = from; i < to; ++i) text += static_cast<char>(window.cells[number][i].character);
        return text;
    };
    EXPECT_FALSE(Music_OpenDebugger(nullptr, MUSIC_DEBUG_SCREEN, &window));
    EXPECT_EQ(row(0, 0, 15), "SBF not loaded ");
    file_Replace("tone.cues", source);
    Start(Assembled(source));
    window.marked_lines = {4};
    ASSERT_TRUE(Music_OpenDebugger([](int line) { lines.push_back(line); }, MUSIC_DEBUG_SCREEN, &window));
    Music_RunScript();
    EXPECT_EQ(lines, (std::vector{3, 3, 4}));
    EXPECT_EQ(row(0, 0, 6), "x = 5 ");
    EXPECT_EQ(row(4, 0, 11), "\x10"
                             "B>\xB0  yield");
    EXPECT_EQ(window.cells[4][79].colours, DEBUG_INVERSE);

    Music_Restart("music");
    ASSERT_TRUE(Music_OpenDebugger(nullptr, MUSIC_DEBUG_LIST, &window));
    Music_RunScript();
    EXPECT_EQ(window.list[static_cast<size_t>(window.selected)], "  yield");
    Music_CloseDebugger();
}
