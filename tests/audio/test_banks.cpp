// Banks, the choice of members, and the sound profiles.
#include "audio/banks/sets.h"
#include "audio/files.h"
#include "audio/game/profiles.h"
#include "audio/voices/voices.h"
#include "support/sound.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

class Banks : public testing::Test {
protected:
    Banks() {
        file_SetPreferDisk(true);
        sndtrig_SetUnderWater(false);
        sndtrig_SetConditions(LAYER_FIRST_PERSON);
        for (int i = 0; i < 4; ++i) {
            plan.entries.push_back({"e" + std::to_string(i), "e" + std::to_string(i) + ".wav", 77});
            file_Replace(plan.entries.back().file,
                         make_SampleFile(Tone(500, 100 + static_cast<size_t>(i)), 44100, SampleFormat::Pcm16));
        }
    }
    ~Banks() override {
        sndtrig_CloseBank(&bank);
        file_SetPreferDisk(false);
    }
    int Open(const Bytes& file) {
        sndtrig_CloseBank(&bank);
        file_Replace("test.sbk", file);
        return sndtrig_OpenBank("test.sbk", &bank);
    }
    // The entry that was heard, known by its length; -1: none.
    int Play(const char* name) {
        aud_StopAll();
        sndtrig_PlayByName(name, {}, &bank);
        const AudioSample* sample = aud_GetLiveRequest(CHANNEL_FIRST_POOL).sample;
        return sample ? static_cast<int>(sample->frames) - 100 : -1;
    }

    SoundRecorder recorder;
    PlannedBank plan;
    SndTrigBank bank;
};

TEST_F(Banks, LayersChooseTheirMembers) {
    plan.sets = {{"InOrder", {{{1, 2, 4}, 0, 0, LAYER_FIRST_PERSON | LAYER_SEQUENTIAL}}},
                 {"Shuffled", {{{0, 1, 2, 3}, 0, 0, LAYER_FIRST_PERSON | LAYER_SHUFFLED}}},
                 {"Outside", {{{3}, 0, 0, LAYER_OUTSIDE_VIEW}}}};
    ASSERT_TRUE(Open(make_BankFile(plan)));
    for (int entry : {1, 2, 0, 1}) EXPECT_EQ(Play("inorder"), entry);   // there is no entry 4
    int drawn = Play("shuffled");
    for (int i = 0; i < 4; ++i) EXPECT_EQ(Play("shuffled"), (drawn + i) % 4);
    EXPECT_EQ(Play("outside"), -1);
    sndtrig_SetConditions(LAYER_OUTSIDE_VIEW);
    EXPECT_EQ(Play("outside"), 3);
    EXPECT_EQ(sndtrig_GetEntryVolume("E2", &bank), 77);
    EXPECT_EQ(sndtrig_GetEntryVolume("e9", &bank), -1);
}

TEST_F(Banks, DistanceGainHasItsKnownValues) {
    EXPECT_EQ(sndtrig_DistanceGain(0, 100 << 16, 255, 200), 200 << 8 | 200);
    EXPECT_EQ(sndtrig_DistanceGain(50 << 16, 100 << 16, 255, 200), 63 << 8 | 199);
    EXPECT_EQ(sndtrig_DistanceGain(100 << 16, 100 << 16, 255, 200), 0);
}

TEST_F(Banks, OnlyOldAndIdleSamplesExpire) {
    plan.sets = {
        {"a", {{{0}}}}, {"b", {{{1}}}}, {"kept", {{{2}, 0, 0, LAYER_FIRST_PERSON | LAYER_KEEP}}}, {"playing", {{{3}}}}};
    ASSERT_TRUE(Open(make_BankFile(plan)));
    for (SndTrigSet& set : bank.sets) {
        Play(set.name);
        set.last_played_ms -= &set == &bank.sets[0] ? 20'000 : 31'000;
    }
    sndtrig_ExpireBank(&bank, 30);
    for (size_t i = 0; i < 4; ++i) EXPECT_EQ(bank.entries[i].sample == nullptr, i == 1) << i;
    EXPECT_EQ(Play("b"), 1);
}

TEST_F(Banks, ADamagedSampleIsReportedOnceAndAllElseSounds) {
    file_Replace("broken.wav", "RIFF....WAVEfmt ");
    plan.entries[0].file = "broken.wav";
    plan.sets = {{"two", {{{0}}, {{1}}}}};
    ASSERT_TRUE(Open(make_BankFile(plan)));
    ProblemLog problems;
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(Play("two"), 1);
        sndtrig_FlushBank(&bank);
    }
    EXPECT_EQ(problems.Lines().size(), 1u);
    EXPECT_TRUE(problems.Mentions("broken.wav"));
}

TEST_F(Banks, ASampleOutsideTheGamesFolderIsNotRead) {
    std::string here = std::filesystem::current_path().filename();
    plan.entries[0].file = "../" + here + "/e0.wav";
    plan.entries[1].file = std::filesystem::current_path() / "e1.wav";
    std::filesystem::create_directory("more");
    std::filesystem::copy_file("e2.wav", "more/e2.wav", std::filesystem::copy_options::overwrite_existing);
    plan.entries[2].file = "more\\e2.wav";
    ASSERT_TRUE(Open(make_BankFile(plan)));
    ProblemLog problems;
    EXPECT_FALSE(sndtrig_GetEntrySample("e0", &bank));
    EXPECT_FALSE(sndtrig_GetEntrySample("e1", &bank));
    EXPECT_TRUE(sndtrig_GetEntrySample("e2", &bank));
}

TEST(Samples, WaveFilesAsProgramsWriteThem) {
    constexpr size_t TAG = 20, DATA = 36;   // of a file with the shortest format chunk
    auto read = [](Bytes file) { return OwnedSample(aud_ReadSample(file), aud_FreeSample); };
    const Bytes plain = make_SampleFile(Tone(500, 100), 22050, SampleFormat::Pcm8);
    ASSERT_TRUE(read(plain));
    for (int tag : {2, 3, 6, 7}) {   // 6 and 7 are A-law and mu-law: as PCM they would be loud noise
        Bytes file = plain;
        file[TAG] = static_cast<uint8_t>(tag);
        EXPECT_FALSE(read(file)) << tag;
    }
    for (size_t size : {11, 12}) {   // a chunk of an odd size before the data, without its padding and with it
        static constexpr char NOTE[] = "note\3\0\0\0abc";
        Bytes file = plain;
        file.insert(file.begin() + DATA, NOTE, NOTE + size);
        OwnedSample sample = read(file);
        ASSERT_TRUE(sample) << size;
        EXPECT_EQ(sample->frames, 100u);
    }
    Bytes extensible = plain;   // which names PCM farther on
    extensible[16] = 40;
    extensible[TAG] = 0xFE, extensible[TAG + 1] = 0xFF;
    const uint8_t more[24] = {22, 0, 8, 0, 0, 0, 0, 0, 1};
    extensible.insert(extensible.begin() + DATA, std::begin(more), std::end(more));
    EXPECT_TRUE(read(extensible));
}

TEST_F(Banks, ADamagedBankLoadsOrGivesOneLine) {
    plan.entries.resize(1);
    plan.sets = {{"a", {{{0, 0}, 50, 5, LAYER_FIRST_PERSON | LAYER_SHUFFLED}, {{0}}}}, {"b", {{{0}}}}};
    test_DamagedCopies(make_BankFile(plan), 60, 500, [this](const Bytes& copy) {
        ProblemLog problems;
        if (!Open(copy)) {
            EXPECT_EQ(problems.Lines().size(), 1u);
            EXPECT_TRUE(problems.Mentions("test.sbk"));
        }
        for (SndTrigSet& set : bank.sets) sndtrig_PlaySet(&set, {.distance = 3 << 16});
        recorder.Take(0.001);
    });
}

TEST_F(Banks, ProfilesKeepSlotsAndCurves) {
    file_Replace("test.def", "medloopfadeinend 5\r\nbegin first\r\nend\r\nbegin Tank\r\nSSLFootGND STEP 1.5 0.25 "
                             "3\r\nMEDLOOPFADEINEND 37.9\r\nend\r\nwarning LOST\r\n");
    EXPECT_EQ(snd_LoadProfiles("test.def"), 0);
    const SoundProfile& tank = *snd_FindProfile("TANK");
    EXPECT_STREQ(tank.set_names[17], "STEP");
    EXPECT_EQ(std::tuple(tank.first[17], tank.second[17], tank.number[17]), std::tuple(98304, 16384, 3));
    EXPECT_EQ(tank.curve.medium_fade_in_end, 24235);
    EXPECT_STREQ(tank.set_names[PROFILE_WARNING], "");
    EXPECT_STREQ(snd_FindProfile("unknown")->name, "first");
    snd_FreeProfiles();
}

TEST(Cooldowns, AKeyCoolsForItsTicksAndThirtyTwoAtOnce) {
    for (uint32_t key = 0; key <= 33; ++key) EXPECT_EQ(snd_StartCooldown(key, key == 1 ? 1 : 2), key >= 1 && key <= 32);
    snd_TickCooldowns();
    EXPECT_EQ(snd_StartCooldown(2, 1), 0);
    EXPECT_EQ(snd_StartCooldown(1, 1), 1);
    snd_TickCooldowns();
}
