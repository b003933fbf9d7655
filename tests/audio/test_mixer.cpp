// Samples, channels and the mixer, measured at the device's end.
#include "audio/files.h"
#include "audio/mixer/mixer.h"
#include "audio/mixer/reverb.h"
#include "audio/plainmixer.h"
#include "core/files/bfc.h"
#include "core/system.h"
#include "support/sound.h"
#include "support/support.h"
#include <gtest/gtest.h>
#include <random>

static Recording Hear(int direction, int volume = 255, uint32_t pitch = PITCH_UNCHANGED, AudioSettings settings = {}) {
    SoundRecorder recorder(settings);
    OwnedSample tone = SampleOf(Tone(1000, 4410));
    aud_PlayOnChannelNow(CHANNEL_FIRST_LOOP, tone.get(), direction, volume, 0, pitch, nullptr);
    return recorder.Take(0.15).Part(0.05, 0.15);
}

TEST(Mixer, GivesTheBitsOfThePlainArithmetic) {
    std::mt19937 chance(7);
    auto byte = [&chance] { return static_cast<uint8_t>(chance()); };
    for (int mode = 2; mode <= 8; ++mode) {
        int rate = mode % 2 ? 22050 : 44100;
        aud_RestartWithoutDevice({mode, rate});
        std::vector<OwnedSample> samples;
        std::vector<AudioChannelRequest> requests;
        for (int channel = 0; channel < AUDIO_CHANNELS; ++channel) {
            Pcm noise(channel == 5 ? 1 : 1 + chance() % 700);
            for (int16_t& value : noise) value = static_cast<int16_t>(chance());
            samples.push_back(
                SampleOf(noise, channel % 3 ? 22050 : 44100, channel % 4 ? SampleFormat::Pcm16 : SampleFormat::Pcm8));
            samples.back()->shift = channel % 5 == 0;
            auto pitch = static_cast<uint32_t>(channel % 7 == 3 ? chance() % 0x200000 : chance() % 0x28000);
            requests.push_back({samples.back().get(), pitch, nullptr, byte(), byte(), byte(), byte(), byte()});
            aud_StartChannelNow(channel, requests.back());
        }
        std::vector<int16_t> expected = PlainMix(requests, rate, 2000), mixed(expected.size());
        size_t first = mix_Render(mixed.data(), 1001);   // whole frames only
        EXPECT_EQ(first + mix_Render(&mixed[first / 2], mixed.size() * 2 - first), mixed.size() * 2);
        EXPECT_TRUE(mixed == expected) << "mode " << mode;
    }
    aud_Shutdown();
}

TEST(Mixer, PanTablesHaveTheirKnownRows) {
    const struct {
        int mode, direction;
        Lanes row;
    } CASES[] = {{8, 0, {{0, 0, 10922, 5461}}},
                 {8, 16, {{6494, 0, 6494, 5461}}},
                 {4, 0, {{6494, 6494, 0, 5461}}},
                 {2, 128, {{0, 0, 0, 10240, 6826, -6826}}}};
    for (const auto& c : CASES) {
        aud_BuildPanTable(c.mode);
        EXPECT_TRUE(std::ranges::equal(aud_PanTable.rows[c.direction].lane, c.row.lane))
            << c.mode << " " << c.direction;
    }
    aud_Restart({9, 44100});
    EXPECT_FALSE(aud_IsRunning());
}

TEST(Mixer, ACirclingSourceIsLoudestInEachSpeakersOutput) {
    constexpr int LOW = -1;   // by the device's outputs
    const std::vector<int> ANGLES[] = {{32, 224, 96, 160},
                                       {32, 224, 0, LOW, 96, 160},
                                       {32, 224, 0, LOW, 96, 160},
                                       {32, 224, 0, LOW, 128, 90, 166},
                                       {32, 224, 0, LOW, 100, 156, 64, 192}};
    for (int mode = 4; mode <= 8; ++mode)
        for (int output = 0; int angle : ANGLES[mode - 4]) {
            Recording heard = Hear(std::max(angle, 0), 255, PITCH_UNCHANGED, {mode, 22050});
            ASSERT_EQ(heard.outputs, static_cast<int>(ANGLES[mode - 4].size()));
            if (angle == LOW) {
                EXPECT_EQ(heard.Level(output) == -120, mode == 5);
            }
            for (int other = 0; other < heard.outputs && angle != LOW; ++other)
                EXPECT_TRUE(other == output || heard.Level(output) > heard.Level(other) + 20)
                    << mode << " at " << angle;
            ++output;
        }
}

TEST(Mixer, VolumeIsSquaredAndPitchHoldsAtBothRates) {
    EXPECT_NEAR(Hear(0, 255).Level() - Hear(0, 128).Level(), 12, 0.1);
    for (int rate : {22050, 44100}) {
        EXPECT_NEAR(Hear(0, 255, PITCH_UNCHANGED, {2, rate}).Hertz(), 1000, 1);
        EXPECT_NEAR(Hear(0, 255, 0x20000, {2, rate}).Hertz(), 2000, 2);
    }
}

TEST(Mixer, AllElseMakesWayForSpeechAndComesBackWithItsEnd) {
    constexpr double SHOT = 1000, OWN = 3000;
    SoundRecorder recorder;
    OwnedSample shot = SampleOf(Tone(SHOT, 441, 44100, 8000)), own = SampleOf(Tone(OWN, 441, 44100, 8000)),
                speech = SampleOf(Tone(300, 441, 44100, 2000));
    aud_PlayOnChannelNow(CHANNEL_FIRST_LOOP, shot.get(), 0, 255, 0, PITCH_UNCHANGED, &shot);
    aud_PlayOnChannelNow(CHANNEL_FIRST_POOL, own.get(), 0, 255, 0, PITCH_UNCHANGED, &own);
    recorder.Take(0.1);
    Recording before = recorder.Take(0.1), heard;
    auto lost = [&](double hertz) { return before.LevelAt(hertz) - heard.LevelAt(hertz); };

    const struct {
        const char* what;
        AudioKey listener;
        int channel, volume;
        double shot, own;
    } CASES[] = {{"a dialogue", &own, CHANNEL_DIALOGUE, 255, 6, 3.1},
                 {"the radio", &own, CHANNEL_RADIO, 255, 6, 3.1},
                 {"somebody far off", &own, CHANNEL_RADIO, 25, 0.4, 0.3},
                 {"nobody listens", nullptr, CHANNEL_DIALOGUE, 255, 0, 0}};
    for (const auto& c : CASES) {
        mix_SetListener(c.listener);
        AudioHandle voice =
            aud_PlayOnChannelNow(c.channel, speech.get(), 0, c.volume, 0, PITCH_UNCHANGED, /*key=*/nullptr);
        recorder.Take(0.1);
        heard = recorder.Take(0.1);
        EXPECT_NEAR(lost(SHOT), c.shot, 0.1) << c.what;
        EXPECT_NEAR(lost(OWN), c.own, 0.1) << c.what;
        aud_StopHandle(voice);   // as a load does, or the mission's end
        recorder.Take(0.4);
        heard = recorder.Take(0.1);
        EXPECT_NEAR(lost(SHOT), 0, 0.01) << "after " << c.what;
    }
}

TEST(Mixer, MetersTheRadioAndTheBass) {
    SoundRecorder recorder;
    OwnedSample loud = SampleOf(Pcm(1000, 20000));
    AudioHandle voice = aud_PlayOnChannelNow(CHANNEL_RADIO, loud.get(), 0, 255, 0, PITCH_UNCHANGED, nullptr);
    recorder.Take(0.8);
    EXPECT_GT(mix_GetSmoothVoiceLevel(), 1000);
    EXPECT_NEAR(mix_GetLanePeak(8), 10000, 5);
    EXPECT_EQ(mix_GetLanePeak(2), 0);
    aud_StopHandle(voice);
    recorder.Take(0.3);
    EXPECT_EQ(mix_GetVoiceLevel(), 0);
}

TEST(Output, WithoutTheFocusItIsSilentAndTheChannelsWait) {
    SoundRecorder recorder;
    OwnedSample tone = SampleOf(Tone(1000, 4410));
    AudioHandle handle = aud_PlaySound(tone.get(), 0, 255, 0, PITCH_UNCHANGED, nullptr);
    sys_SetRunInBackground(false);
    Recording fades = recorder.Take(0.02);
    EXPECT_GT(fades.Peak(), 1000);
    EXPECT_LT(fades.Part(0.0195, 0.02).Peak(), fades.Peak() / 20);
    EXPECT_EQ(recorder.Take(0.1).Peak(), 0);
    EXPECT_TRUE(aud_IsHandleValid(handle));
    sys_SetRunInBackground(true);
    Recording back = recorder.Take(0.1);
    EXPECT_GT(back.Peak(), 1000);
    EXPECT_LT(back.Part(0, 0.001).Peak(), back.Peak() / 20);
    EXPECT_FALSE(aud_IsHandleValid(handle));
}

TEST(Channels, ThePoolGivesUpItsSoftestSound) {
    SoundRecorder recorder;
    OwnedSample tone = SampleOf(Tone(1000, 44100));
    auto play = [&](int volume, AudioKey key = nullptr) {
        return aud_PlaySound(tone.get(), 0, volume, 0, PITCH_UNCHANGED, key);
    };
    EXPECT_EQ(play(0), 0u);
    AudioHandle first = play(200, &recorder);
    for (int i = 1; i < 14; ++i) EXPECT_EQ(play(i == 5 ? 199 : 200) & 63, 12u + static_cast<uint32_t>(i));
    EXPECT_EQ(play(99), 0u);
    EXPECT_EQ(play(100) & 63, 17u);
    AudioHandle again = play(1, &recorder);   // the same sample with the same key
    EXPECT_EQ(again & 63, first & 63);
    EXPECT_EQ(aud_StopHandle(first), 0u);
    EXPECT_EQ(aud_SetHandleParams(first, 0, 9, 0, 1), 0u);
    EXPECT_EQ(aud_CountSampleUses(tone.get()), 14);
    tone.reset();
    EXPECT_FALSE(aud_IsHandleValid(again));
    EXPECT_EQ(recorder.Take(0.02).Peak(), 0);
}

TEST(Channels, WhatIsCutOffFadesWithoutAClick) {
    SoundRecorder recorder;
    OwnedSample tone = SampleOf(Tone(100, 44100));
    AudioHandle handle = aud_PlaySound(tone.get(), 0, 255, 0, PITCH_UNCHANGED, nullptr);
    Recording heard = recorder.Take(0.1025);   // to a crest
    int steepest = 0, atEnd = 0;
    auto steps = [](const Recording& part, int* most) {
        for (size_t i = 1; i < part.Frames(); ++i)
            *most = std::max(*most, static_cast<int>(std::abs(part.At(i, 0) - part.At(i - 1, 0))));
    };
    steps(heard.Part(0.03, 0.1), &steepest);
    aud_StopHandle(handle);
    Recording rest = recorder.Take(0.05);
    steps(rest, &atEnd);
    EXPECT_LT(atEnd, 2 * steepest);
    EXPECT_EQ(rest.Part(0.03, 0.05).Peak(), 0);
}

static std::vector<int> ValuesOf(const AudioSample& sample, uint32_t count) {
    std::vector<int> values;
    for (uint32_t i = 0; i < count; ++i)
        values.push_back(sample.bytes_per_sample == 2 ? reinterpret_cast<const int16_t*>(sample.Data())[i]
                                                      : static_cast<int8_t>(sample.Data()[i]) * 256);
    return values;
}

TEST(Samples, EveryFormatLoadsAndNoDamagedCopyHarms) {
    Pcm tone = Tone(200, 700, 8000, 12000);
    for (SampleFormat format : {SampleFormat::Pcm16, SampleFormat::Pcm8, SampleFormat::Adpcm, SampleFormat::Aud1}) {
        Bytes file = make_SampleFile(tone, 8000, format);
        file_Replace("packed.wav", bfc_Pack(file));
        file_SetPreferDisk(true);
        OwnedSample sample(aud_LoadSample("packed.wav"), aud_FreeSample);
        file_SetPreferDisk(false);
        ASSERT_TRUE(sample);
        EXPECT_EQ(sample->rate_step, 11889u);
        ASSERT_EQ(sample->frames, 700u);
        std::vector<int> values = ValuesOf(*sample, 700);
        for (size_t i = 20; i < 700; ++i) ASSERT_NEAR(values[i], tone[i], 500) << i;

        SoundRecorder recorder;
        test_DamagedCopies(file, 80, 600, [&](const Bytes& copy) {
            const char* fault = nullptr;
            OwnedSample damaged(aud_ReadSample(copy, &fault), aud_FreeSample);
            EXPECT_NE(damaged == nullptr, fault == nullptr);
            aud_PlayOnChannelNow(4, damaged.get(), 0, 255, 0, 0x400000, nullptr);
            recorder.Take(0.002);
        });
    }
}

TEST(Samples, GuardsLimitsAndTheAdpcmStep) {
    EXPECT_EQ(ValuesOf(*SampleOf({1, 2, 3, 4, -2048}), 9), (std::vector{1, 2, 3, 4, -2048, 1, 2, 3, 4}));
    EXPECT_EQ(ValuesOf(*SampleOf({1, 2, 3, 4, 2047}), 9), (std::vector{1, 2, 3, 4, 2047, 0, 0, 0, 0}));
    EXPECT_FALSE(SampleOf({}, 22050, SampleFormat::Aud1));
    Bytes stereo = make_SampleFile({1, 2}, 22050, SampleFormat::Pcm16);
    stereo[22] = 2;
    EXPECT_FALSE(aud_ReadSample(stereo));
    for (uint32_t size : {2048u, 2049u}) {
        Bytes file = make_SampleFile({1, 2}, 22050, SampleFormat::Pcm16);
        ByteWriter chunk;
        chunk.Put("LIST....INFOjunk", 16);
        chunk.U32(size);
        chunk.Zeros(size);
        file.insert(file.begin() + 36, chunk.Data().begin(), chunk.Data().end());
        EXPECT_EQ(OwnedSample(aud_ReadSample(file), aud_FreeSample) != nullptr, size == 2048);
    }
    AdpcmState state;
    EXPECT_EQ(mix_DecodeAdpcm(8, &state), -1);
}

TEST(Reverb, PresetsAreReadAndABadNumberGivesALine) {
    mix_LoadReverb("title\r\n; a comment\r\n0FFH, 384\r\n100\r\n-5 128\r\n\r\n1\r\n0,0\r\n<\r\n");
    aud_SetReverbPreset(0);
    ReverbPreset first = mix_GetActiveReverb();
    EXPECT_EQ(first.gains_a[0], 65535);
    EXPECT_EQ(first.gains_a[1], 32896);
    EXPECT_EQ(first.extensions[1], 257);
    EXPECT_EQ(first.delay_a, -2200);
    EXPECT_EQ(first.gains_b[0], 251 * 257);
    for (int index : {1, 20, -1}) {
        aud_SetReverbPreset(index);
        EXPECT_EQ(mix_GetActiveReverb().delay_a, -3960);
    }
    mix_LoadReverb("title\n; a comment\n1 2\n300\n3 4\n5\n6 7\n<\n");
    aud_SetReverbPreset(0);
    EXPECT_EQ(mix_GetActiveReverb().delay_a, -6600);

    for (const char* text : {"title\r\n12 x\r\n", "title\n12 x\n", "title\r12 x\r"}) {
        ProblemLog problems;
        mix_LoadReverb(text);
        EXPECT_TRUE(problems.Mentions("REVERB: \"x\" Bad Number - Line #0002"));
    }
}
