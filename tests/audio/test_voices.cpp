// Who speaks: men sound like men and women like women.
#include "audio/files.h"
#include "support/support.h"
#include <gtest/gtest.h>

// The middle one of all pitches in the sample, each the beat at which a twentieth of a second is most like itself.
static double PitchOf(const AudioSample& sample) {
    const auto* values = reinterpret_cast<const int16_t*>(sample.Data());
    const int rate = 22050, length = rate / 20;
    std::vector<double> pitches;
    for (int start = 0; start + 2 * length < static_cast<int>(sample.frames); start += length) {
        auto likeness = [&](int lag) {
            double product = 0, own = 1, other = 1;
            for (int i = start; i < start + length; ++i) {
                product += values[i] * values[i + lag];
                own += values[i] * values[i];
                other += values[i + lag] * values[i + lag];
            }
            return product / std::sqrt(own * other);
        };
        int best = rate / 300;
        for (int lag = best; lag < rate / 60; ++lag)
            if (likeness(lag) > likeness(best) + 0.02) best = lag;
        if (likeness(best) > 0.7) pitches.push_back(static_cast<double>(rate) / best);
    }
    std::ranges::sort(pitches);
    return pitches.empty() ? 0 : pitches[pitches.size() / 2];
}

TEST(Voices, MenAreDeeperThanWomen) {
    test_UseContent();
    constexpr double BETWEEN = 158;   // Hz
    const struct {
        std::vector<std::string> samples;
        bool isWoman;
    } CASES[] = {{{"T1_LARK1", "T6_LARK5", "BF1_rad7", "BF2_rad7", "RF1_rad7"}, true},
                 {{"T1_FARROW2", "T1_BRANDT1", "T2_COX2", "T3_HOLT1", "T3_IVES1"}, false},
                 {{"BM1_rad7", "BM2_rad7", "BM3_rad7", "BM4_rad7", "BM5_rad7", "BM6_rad7", "RM2_rad7"}, false}};
    for (const auto& c : CASES)
        for (const std::string& name : c.samples) {
            OwnedSample sample{aud_LoadSample(name + ".wav"), aud_FreeSample};
            ASSERT_TRUE(sample) << name;
            double pitch = PitchOf(*sample);
            EXPECT_EQ(pitch > BETWEEN, c.isWoman) << name << ": " << pitch << " Hz";
            EXPECT_GT(pitch, 70) << name;
        }
}
