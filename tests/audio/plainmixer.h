// The mixer's arithmetic written plainly, a frame and a lane at a time, for channels that repeat their sample.
// The real one must give the same bits.
#pragma once
#include "audio/banks/sample.h"
#include "audio/mixer/channels.h"
#include "audio/mixer/speakers.h"
#include <vector>

// The upper half of the product, rounded down: High(-1, 1) is -1, not 0.
inline int High(int a, int b) { return a * b >> 16; }

// Weights run to 32767, so products come out halved and are doubled again. The sums saturate step
// by step; adding everything first and saturating once could give other bits.
inline int PlainGain(int channel, const AudioChannelRequest& r, int lane) {
    const PanTable& pan = aud_PanTable;
    int row = mix_Saturate(pan.rows[r.direction][lane] + pan.rows[(r.direction + r.spread) % 256][lane]);
    // Adding 256 keeps the row number from going negative: direction 10 with spread 20 reads row
    // 246.
    row = mix_Saturate(row + pan.rows[(r.direction + 256 - r.spread) % 256][lane]);
    int gain =
        mix_Saturate(2 * mix_Saturate(High(row, (255 - r.omni) * 257 / 2) + High(pan.omni[lane], r.omni * 257 / 2)));
    if (channel == CHANNEL_MUSIC_LEFT) gain = pan.music_left[lane];
    if (channel == CHANNEL_MUSIC_RIGHT) gain = pan.music_right[lane];
    // 255 becomes 32767. The square is what counts, so volume 128 leaves about a quarter. Lane 3,
    // the bass, has a volume of its own.
    int w = (lane == 3 ? r.low_volume : r.volume) * 257 / 2;
    return mix_Saturate(2 * High(gain, 2 * High(w, w))) >> r.sample->shift;
}

// `position` counts 512ths of a frame up to the sample's end, so it is negative. Four taps spread
// over a step are averaged: from the start of a frame, a step of 512 reads that frame four times,
// and one of 1024 reads two frames twice each.
inline int PlainValue(const AudioSample& sample, int position, int step) {
    int h = std::max(step / 2, 256), q = h / 2, sum = 0;
    for (int tap : {0, h, q, h + q}) {
        int beyond = (position + tap) >> 9, index = static_cast<int>(sample.frames) + beyond;
        // Taps past the end read the guard bytes behind the sample; beyond those they count as
        // silence.
        if (beyond * sample.bytes_per_sample >= SAMPLE_GUARD_BYTES) continue;
        sum += sample.bytes_per_sample == 2 ? reinterpret_cast<const int16_t*>(sample.Data())[index]
                                            : static_cast<int8_t>(sample.Data()[index]);
    }
    return sample.bytes_per_sample == 2 ? sum >> 2 : sum * 64;
}

inline std::vector<Lanes> PlainSums(const std::vector<AudioChannelRequest>& requests, int rate, int frames) {
    std::vector<Lanes> sums(static_cast<size_t>(frames));
    int channel = 0;
    for (const AudioChannelRequest& r : requests) {
        int64_t speed = int64_t{r.pitch} * (44100ll * 65536 / rate) / 65536;
        // Rounded to the nearest, but at least 1 so that a slow channel still moves. From -1 the
        // first step reaches the end at once, which puts the position on the first frame.
        int step = std::max(static_cast<int>((speed * r.sample->rate_step + (1 << 22)) >> 23), 1), position = -1,
            gains[LANES];
        for (int lane = 0; lane < LANES; ++lane) gains[lane] = PlainGain(channel, r, lane);
        for (Lanes& sum : sums) {
            position = position + step < 0 ? position + step : -512 * static_cast<int>(r.sample->frames);
            int value = PlainValue(*r.sample, position, step);
            for (int lane = 0; lane < LANES; ++lane) sum[lane] = mix_Saturate(sum[lane] + High(gains[lane], value));
        }
        ++channel;
    }
    return sums;
}

inline std::vector<int16_t> PlainMix(const std::vector<AudioChannelRequest>& requests, int rate, int frames) {
    std::vector<Lanes> sums = PlainSums(requests, rate, frames), highs(sums.size());
    auto at = [](const std::vector<Lanes>& all, int frame, int lane) {
        return frame < 0 ? 0 : all[static_cast<size_t>(frame)][lane];
    };
    auto add = [](int a, int b) { return mix_Saturate(a + b); };
    std::vector<int16_t> out;
    // The sum of each lane's last 256 frames. Their rounded mean is taken away from the frame near
    // the middle of that window, which leaves the high part; lane 3's mean is the bass.
    int running[LANES] = {};
    for (int frame = 0; frame < frames; ++frame) {
        Lanes& y = highs[static_cast<size_t>(frame)];
        for (int lane = 0; lane < LANES; ++lane) {
            running[lane] += at(sums, frame, lane) - at(sums, frame - 256, lane);
            y[lane] = add(at(sums, frame - 128, lane), -((running[lane] + 128) >> 8));
        }
        int outputs = aud_PanTable.outputs, bass = (running[3] + 128) >> 8;
        // Two outputs mix in lanes 4 and 5, half from each of two neighbouring frames about 256
        // back. Five outputs skip lane 3; with six, output 3 carries the bass alone.
        for (int i = 0; i < outputs; ++i) {
            if (outputs == 2)
                out.push_back(
                    add(add(add(y[i], at(highs, frame - 256, 4 + i) >> 1), at(highs, frame - 255, 4 + i) >> 1), bass));
            else if (outputs == 4)
                out.push_back(add(add(i < 3 ? y[i] : 0, bass), y[4 + i]));
            else if (i < 3)
                out.push_back(add(y[i], bass));
            else
                out.push_back(outputs == 5 ? y[i + 1] : i == 3 ? add(bass, 0) : y[i]);
        }
    }
    return out;
}
