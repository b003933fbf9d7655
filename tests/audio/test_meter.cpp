// The meter of ./check sounds, on sounds whose figures are known.
#include "audio/files.h"
#include "support/soundmeter.h"
#include <gtest/gtest.h>

// One output of a mono recording, from a seeded noise that comes again after so many seconds.
static Recording Noise(double seconds, double turn) {
    constexpr int RATE = 22050;
    Recording noise{RATE, 1, {}};
    uint32_t seed = 1;
    for (int i = 0; i < seconds * RATE; ++i) {
        if (i % static_cast<int>(turn * RATE) == 0) seed = 1;
        seed = seed * 1664525 + 1013904223;
        noise.samples.push_back(static_cast<int16_t>(static_cast<int32_t>(seed) >> 18));
    }
    return noise;
}

TEST(Meter, ATonesLoudnessAndItsTail) {
    Recording tone{48000, 1, Tone(997, 96000, 48000, 32767)};
    EXPECT_NEAR(sound_Loudness(tone), -3.01, 0.05) << "as the standard has it";
    for (size_t i = 0; i < tone.samples.size(); ++i)   // 60 dB a second
        tone.samples[i] = static_cast<int16_t>(tone.samples[i] * std::pow(10, -3.0 * static_cast<double>(i) / 48000));
    EXPECT_NEAR(sound_Tail(tone), 0.67, 0.02);
}

TEST(Meter, FindsWhatComesAgainAndNothingElse) {
    SoundReturn loop = sound_FindReturn(Noise(20, 3));
    EXPECT_NEAR(loop.seconds, 3, 0.06);
    EXPECT_GT(loop.likeness, 0.95);
    EXPECT_LT(sound_FindReturn(Noise(20, 20)).likeness, 0.5);
}
