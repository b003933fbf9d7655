/*
 * Fills one period of 256 bytes for each tabulated wave during static initialisation, then answers
 * samples from these tables. The smooth noise draws on std::rand while the tables are built, the
 * plain noise at the time of the call. Channels without a wave keep a table of zeros.
 */
#include "core/math/waves.h"
#include <array>
#include <cmath>
#include <cstdlib>

namespace {

using Table = std::array<uint8_t, 256>;
struct Waves {
    std::array<Table, 16> table{};
    Waves();
};

uint8_t Cut(double v) { return static_cast<uint8_t>(static_cast<int>(v)); }

Table SmoothNoise() {
    std::array<int, 256> r, u;
    for (int& e : r) e = std::rand() & 0xFFF;
    auto at = [](auto& list, int i) -> int& { return list[static_cast<size_t>(i & 255)]; };
    // Replaces the even entries by the mean of their odd neighbours. Indices wrap, so the noise
    // repeats without a seam.
    for (int k = 1; k < 256; k += 2) at(r, k - 1) = (at(r, k - 2) + at(r, k)) >> 1;
    for (int i = 0; i < 256; ++i) at(u, i) = at(r, i - 1) + 2 * at(r, i) + at(r, i + 1);
    Table out;
    // The two 1-2-1 passes multiply by 16 together: at most 4095 x 16 = 65520, which the shift
    // brings to 255.
    for (int i = 0; i < 256; ++i)
        out[static_cast<size_t>(i)] = static_cast<uint8_t>((at(u, i - 1) + 2 * at(u, i) + at(u, i + 1)) >> 8);
    return out;
}

Waves::Waves() {
    for (size_t i = 0; i < 256; ++i) {
        // 256 of these steps make a full turn.
        double t = static_cast<double>(i) * 0.024543692606171875;
        bool first = i < 128;
        table[WAVE_SQUARE][i] = first ? 255 : 0;
        table[WAVE_SINE][i] = Cut((std::sin(t) + 1) * 127.5);
        table[WAVE_TRIANGLE][i] = static_cast<uint8_t>(first ? 2 * i : 2 * (255 - i));
        table[WAVE_SAW_UP][i] = static_cast<uint8_t>(i);
        table[WAVE_SAW_DOWN][i] = static_cast<uint8_t>(255 - i);
        table[WAVE_HALF_SINE][i] = first ? Cut(std::sin(t) * 255) : 0;
        table[WAVE_SHORT_PULSE][i] = i < 64 ? Cut(std::sin(t * 2) * 255) : 0;
        table[WAVE_ENVELOPED_SINE][i] = Cut((std::sin(t / 2) * std::sin(t * 7) + 1) * 127.5);
    }
    table[WAVE_SMOOTH_NOISE] = SmoothNoise();
}

const Waves waves;

}   // namespace

int wave_Sample(int channel, uint32_t phase) {
    channel &= 15;
    if (channel == WAVE_NOISE) return (std::rand() & 0xFFF) << 4;
    const Table& table = waves.table[static_cast<size_t>(channel)];
    int here = table[phase >> 8 & 255];
    if (channel != WAVE_SMOOTH_NOISE && channel != WAVE_ENVELOPED_SINE) return here * 256;
    // Blends towards the next entry, with entry 0 after 255. Between 100 and 110, a low phase byte
    // of 128 gives 25600 + 10 x 128 = 26880.
    int next = table[((phase >> 8) + 1) & 255];
    return here * 256 + (next - here) * static_cast<int>(phase & 255);
}
