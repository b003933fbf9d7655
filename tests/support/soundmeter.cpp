/*
 * Measures a recording the way a listener would judge it: loudness, how much it swings, how long
 * it rings on, and when it starts to repeat. Most measures begin with Powers, which filters each
 * output and sums the power in slices of 50 ms; Smooth then averages neighbouring slices. The
 * search for a return compares passages by the movement of their bands. sound_MeterLine gathers
 * the results into a row under the titles of sound_MeterHead.
 */
#include "support/soundmeter.h"
#include "core/text/format.h"
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

constexpr double SILENCE = -120, SLICE = 0.05;   // seconds

double Decibels(double power) { return 10 * std::log10(std::max(power, 1e-12)); }

// A second-order filter whose coefficients are already divided by a0. `first` and `second` carry
// its state from sample to sample, so each output needs its own copy, started at zero.
struct Filter {
    double b0, b1, b2, a1, a2, first = 0, second = 0;

    double Next(double x) {
        double y = b0 * x + first;
        // Uses `second` from the sample before, so it must come ahead of the line that replaces
        // it.
        first = b1 * x - a1 * y + second;
        second = b2 * x - a2 * y;
        return y;
    }
};

// The two filters of ITU-R BS.1770: what the head adds, and how little one hears of the lowest tones.
Filter HeadShelf(double rate) {
    constexpr double GAIN = 1.584864701, BAND = 1.258720930, Q = 0.7071752370;
    // The tangent fits the filter to the sampling rate, so that its corner stays at the same
    // frequency for any rate.
    double k = std::tan(std::numbers::pi * 1681.974451 / rate), a0 = 1 + k / Q + k * k;
    return {(GAIN + BAND * k / Q + k * k) / a0, 2 * (k * k - GAIN) / a0, (GAIN - BAND * k / Q + k * k) / a0,
            2 * (k * k - 1) / a0, (1 - k / Q + k * k) / a0};
}
Filter LowCut(double rate) {
    constexpr double Q = 0.5003270373;
    double k = std::tan(std::numbers::pi * 38.13547088 / rate), a0 = 1 + k / Q + k * k;
    return {1, -2, 1, 2 * (k * k - 1) / a0, (1 - k / Q + k * k) / a0};
}
// Passes `hertz` at full strength and weakens what lies to either side; the band is about hertz /
// q wide, some 233 Hz at 1000 Hz with q 4.3.
Filter Band(double hertz, double q, double rate) {
    double turn = 2 * std::numbers::pi * hertz / rate, alpha = std::sin(turn) / (2 * q), a0 = 1 + alpha;
    return {alpha / a0, 0, -alpha / a0, -2 * std::cos(turn) / a0, (1 - alpha) / a0};
}

size_t SliceFrames(const Recording& heard) { return static_cast<size_t>(heard.rate * SLICE); }

// The power of each slice of 50 ms, summed over the outputs.
std::vector<double> Powers(const Recording& heard, const std::vector<Filter>& filters) {
    // Only whole slices count: 0.12 s gives two, and the rest is left out.
    std::vector<double> powers(heard.Frames() / SliceFrames(heard));
    for (int output = 0; output < heard.outputs; ++output) {
        std::vector<Filter> chain = filters;
        for (size_t i = 0; i < powers.size() * SliceFrames(heard); ++i) {
            double value = heard.At(i, output) / 32768;
            for (Filter& filter : chain) value = filter.Next(value);
            powers[i / SliceFrames(heard)] += value * value / static_cast<double>(SliceFrames(heard));
        }
    }
    return powers;
}

double Mean(std::span<const double> values) {
    return values.empty() ? 0 : std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// The mean of so many slices, from each slice on.
std::vector<double> Smooth(const std::vector<double>& powers, size_t slices) {
    // The averages overlap, each starting one slice after the last. Fewer slices than asked for
    // give an empty result.
    std::vector<double> smooth;
    for (size_t i = 0; i + slices <= powers.size(); ++i) smooth.push_back(Mean({&powers[i], slices}));
    return smooth;
}

std::vector<double> Momentary(const Recording& heard) {
    constexpr size_t SLICES = 8;   // 0.4 s
    return Smooth(Powers(heard, {HeadShelf(heard.rate), LowCut(heard.rate)}), SLICES);
}

// Passages are compared by how the levels of their bands move, not by the levels themselves, and four times a second:
// that an engine knocks evenly, or a chord lasts, is no return.
class Passages {
public:
    Passages(const Recording& heard, size_t slices) : slices_(slices) {
        // Twenty bands, each about a third of an octave above the last. Each is averaged over five
        // slices, a quarter of a second.
        for (double hertz = 100; hertz < 9000; hertz *= 1.26) {
            bands_.push_back(Smooth(Powers(heard, {Band(hertz, 4.3, heard.rate)}), STEP));
            double loudest = Decibels(std::ranges::max(bands_.back()));
            // Lifts whatever is more than 40 dB below the band's loudest moment to that floor, so
            // that changes in near silence do not count as movement.
            for (double& power : bands_.back()) power = std::max(Decibels(power), loudest - 40);
        }
    }
    // The number of slices at which a full passage can start; the test keeps the unsigned
    // subtraction from wrapping.
    size_t Count() const { return bands_[0].size() < slices_ ? 0 : bands_[0].size() - slices_ + 1; }

    std::vector<float> At(size_t slice) const {
        std::vector<float> passage;
        for (const std::vector<double>& band : bands_) {
            // Taking off each band's mean leaves only its rise and fall, so a passage that returns
            // louder or duller still matches.
            double mean = Mean({&band[slice], slices_});
            // Every fifth value is enough, as each already averages five slices.
            for (size_t i = 0; i < slices_; i += STEP) passage.push_back(static_cast<float>(band[slice + i] - mean));
        }
        // Scaled to length 1, so that the product of two passages is their likeness, from -1 to 1.
        // A passage without movement stays all zeros and is like nothing.
        float length = std::sqrt(std::inner_product(passage.begin(), passage.end(), passage.begin(), 0.0f));
        for (float& value : passage) value /= std::max(length, 1e-6f);
        return passage;
    }

private:
    static constexpr size_t STEP = 5;
    size_t slices_;
    std::vector<std::vector<double>> bands_;
};

}   // namespace

double sound_Loudness(const Recording& heard) {
    std::vector<double> powers = Momentary(heard);
    // Under 0.4 s there is no full momentary value, so the mean of the whole slices stands in.
    if (powers.empty()) powers = {Mean(Powers(heard, {HeadShelf(heard.rate), LowCut(heard.rate)}))};
    auto above = [&powers](double decibels) {
        std::vector<double> loud;
        std::ranges::copy_if(powers, std::back_inserter(loud), [&](double p) { return Decibels(p) > decibels; });
        return Decibels(Mean(loud));
    };
    // Gates twice: first the mean of what is above -70, then the mean of what is above that less
    // 10, so pauses do not pull the result down. Silence passes no first gate, whose empty mean
    // reads -120, and ends at SILENCE.
    return std::max(above(above(-70) - 10) - 0.691, SILENCE);
}

double sound_Swing(const Recording& heard) {
    // Windows of 60 values, 3 s, moved on by 1 s. With the 0.4 s behind each value, a recording
    // needs at least 3.35 s; a shorter one gives 0.
    constexpr size_t SLICES = 60;
    std::vector<double> powers = Momentary(heard), swings;
    for (size_t i = 0; i + SLICES <= powers.size(); i += SLICES / 3) {
        auto [low, high] = std::ranges::minmax(std::span(&powers[i], SLICES));
        swings.push_back(Decibels(high) - Decibels(low));
    }
    if (swings.empty()) return 0;
    // The median, so that one sudden gap or bang does not decide the result; of an even number it
    // takes the upper middle one.
    std::ranges::nth_element(swings, swings.begin() + static_cast<ptrdiff_t>(swings.size() / 2));
    return swings[swings.size() / 2];
}

double sound_Tail(const Recording& heard) {
    constexpr int A_SECOND = 100;
    std::vector<double> powers(heard.Frames() * A_SECOND / static_cast<size_t>(heard.rate) + 1);
    for (size_t i = 0; i < heard.Frames(); ++i)
        for (int output = 0; output < heard.outputs; ++output)
            powers[i * A_SECOND / static_cast<size_t>(heard.rate)] += heard.At(i, output) * heard.At(i, output);
    auto loudest = std::ranges::max_element(powers);
    // A ten-thousandth of the power is -40 dB. Searching from the back finds the last such slot,
    // and base() is the one after it: loudest in slot 10 and last in slot 59 give 0.5 s.
    auto last = std::find_if(powers.rbegin(), powers.rend(), [&](double p) { return p > *loudest / 10000; });
    return *loudest > 0 ? static_cast<double>(last.base() - loudest) / A_SECOND : 0;
}

SoundReturn sound_FindReturn(const Recording& heard) {
    constexpr double SHORTEST = 8, PASSAGE_MOST = 8, CHANGED = 0.4, AS_GOOD = 0.93;
    double seconds = static_cast<double>(heard.Frames()) / heard.rate;
    if (seconds < SHORTEST || heard.Peak() == 0) return {};
    // A quarter of the recording, at most 8 s: 20 s compare passages of 5 s, or 100 slices.
    auto length = static_cast<size_t>(std::min(seconds / 4, PASSAGE_MOST) / SLICE);
    Passages passages(heard, length);
    std::vector<std::vector<float>> all;
    for (size_t i = 0; i < passages.Count(); ++i) all.push_back(passages.At(i));

    SoundReturn best;
    // Starting points are a whole passage apart, but each is compared with every later slice, so
    // the time found is exact to 50 ms.
    for (size_t from = 0; from < all.size(); from += length) {
        bool changed = false;   // until then it is still the same moment
        for (size_t to = from + 1; to < all.size(); ++to) {
            double likeness = std::inner_product(all[from].begin(), all[from].end(), all[to].begin(), 0.0f);
            changed = changed || likeness < CHANGED;
            double after = static_cast<double>(to - from) * SLICE;
            // A later match must be clearly better, while a sooner one may be slightly worse,
            // which favours one round over several. Against 0.90 at 20 s, a match at 10 s needs
            // more than 0.837 and one at 30 s more than about 0.968.
            bool sooner = after < best.seconds && likeness > best.likeness * AS_GOOD;
            if (changed && (sooner || likeness * AS_GOOD > best.likeness)) best = {after, likeness};
        }
    }
    return best;
}

std::string sound_MeterHead() {
    // The widths must agree with sound_MeterLine, where number and unit together fill the column:
    // "%5.1f LU" takes the 8 of "loudness".
    return text_Format("%-24s %7s %8s %7s %7s %8s %14s %10s", "", "seconds", "loudness", "peak", "swings", "-40 dB",
                       "returns after", "understood");
}

std::string sound_MeterLine(const std::string& name, const Recording& heard, double understood) {
    SoundReturn again = sound_FindReturn(heard);
    double swings = sound_Swing(heard);
    std::string returns = again.seconds > 0 ? text_Format("%.1f s %3.0f %%", again.seconds, again.likeness * 100) : "-",
                swing = swings > 0 ? text_Format("%.1f dB", swings) : "-",
                words = understood < 0 ? "-" : text_Format("%.0f %%", understood * 100);
    return text_Format("%-24s %7.1f %5.1f LU %4.1f dB %7s %6.2f s %14s %10s", name.c_str(),
                       static_cast<double>(heard.Frames()) / heard.rate, sound_Loudness(heard),
                       20 * std::log10(std::max(heard.Peak(), 1) / 32768.0), swing.c_str(), sound_Tail(heard),
                       returns.c_str(), words.c_str());
}
