#include "audio/mixer/speakers.h"
#include <cmath>
#include <cstdlib>
#include <span>

PanTable aud_PanTable;

namespace {

struct Speaker {
    int angle;   // a direction
    int lane;
};

// Stereo has a speaker behind that does not exist; SplitRear shares its lane out.
constexpr Speaker STEREO[] = {{48, LANE_FRONT_LEFT}, {128, LANE_4}, {208, LANE_FRONT_RIGHT}};
constexpr Speaker QUAD[] = {{32, LANE_FRONT_LEFT}, {96, LANE_6}, {160, LANE_7}, {224, LANE_FRONT_RIGHT}};
constexpr Speaker FIVE[] = {
    {0, LANE_CENTRE}, {32, LANE_FRONT_LEFT}, {96, LANE_4}, {160, LANE_5}, {224, LANE_FRONT_RIGHT}};
constexpr Speaker SIX[] = {{0, LANE_CENTRE}, {32, LANE_FRONT_LEFT}, {90, LANE_4},
                           {128, LANE_6},    {166, LANE_5},         {224, LANE_FRONT_RIGHT}};
constexpr Speaker SEVEN[] = {{0, LANE_CENTRE}, {32, LANE_FRONT_LEFT}, {64, LANE_6},           {100, LANE_4},
                             {156, LANE_5},    {192, LANE_7},         {224, LANE_FRONT_RIGHT}};

struct Layout {
    int first_mode, last_mode;
    std::span<const Speaker> speakers;   // by rising angle
    int16_t low;                         // of every direction
    Lanes omni, music_left, music_right;
};

// clang-format off
constexpr Layout LAYOUTS[] = {
    {2, 3, STEREO, 10240, {{11008, 11008,     0, 30720, -11008,  11008,      0,      0}},
                          {{32767,     0,     0, 10240,      0,      0,      0,      0}},
                          {{    0, 32767,     0, 10240,      0,      0,      0,      0}}},
    {4, 4, QUAD,    5461, {{11008, 11008,     0, 16384,      0,      0,  11008,  11008}},
                          {{32767,     0,     0,  5461,      0,      0,  16383, -12287}},
                          {{    0, 32767,     0,  5461,      0,      0, -12287,  16383}}},
    {5, 6, FIVE,    5461, {{ 8704,  8704,  8704, 16384,   8704,   8704,      0,      0}},
                          {{32767,     0, 12287,  5461,  16383, -12287,      0,      0}},
                          {{    0, 32767, 12287,  5461, -12287,  16383,      0,      0}}},
    {7, 7, SIX,     5461, {{ 7168,  7168,  7168, 16384,   7168,   7168,   7168,      0}},
                          {{28672,     0, 12288,  5461,  12288,  -8192,   8192,      0}},
                          {{    0, 28672, 12288,  5461,  -8192,  12288,   8192,      0}}},
    {8, 8, SEVEN,   5461, {{ 6144,  6144,  6144, 16384,   6144,   6144,   6144,   6144}},
                          {{28672,     0, 12288,  5461,  12288,  -8192,   8192,  -4096}},
                          {{    0, 28672, 12288,  5461,  -8192,  12288,  -4096,   8192}}},
};
// clang-format on

int Apart(int a, int b) {
    int steps = std::abs(a - b);
    return steps < DIRECTIONS / 2 ? steps : DIRECTIONS - steps;
}

// Between equal loudness in a room (power 0.5) and at one spot (power 1).
int16_t Gain(int fromOther, int between) {
    constexpr float A_THIRD = 10922.3f;
    return static_cast<int16_t>(std::pow(static_cast<double>(fromOther) / between, 0.75) * A_THIRD);
}

// Between the two speakers that enclose the direction.
Lanes Pan(std::span<const Speaker> speakers, int direction) {
    size_t before = speakers.size() - 1;
    for (size_t i = 0; i < speakers.size(); ++i)
        if (speakers[i].angle <= direction) before = i;
    const Speaker &previous = speakers[before], &next = speakers[(before + 1) % speakers.size()];
    int fromPrevious = Apart(direction, previous.angle), fromNext = Apart(direction, next.angle);
    Lanes row;
    row[previous.lane] = Gain(fromNext, fromPrevious + fromNext);
    row[next.lane] = Gain(fromPrevious, fromPrevious + fromNext);
    return row;
}

// In phase on the nearer side, against it on the other.
void SplitRear(Lanes* row) {
    int rear = (*row)[LANE_4] * 80 >> 7;
    if ((*row)[LANE_FRONT_LEFT] < (*row)[LANE_FRONT_RIGHT]) rear = -rear;
    (*row)[LANE_4] = static_cast<int16_t>(rear);
    (*row)[LANE_5] = static_cast<int16_t>(-rear);
}

}   // namespace

void aud_BuildPanTable(int speakerMode) {
    PanTable& table = aud_PanTable;
    table.outputs = 0;
    for (const Layout& layout : LAYOUTS) {
        if (speakerMode < layout.first_mode || speakerMode > layout.last_mode) continue;
        table.outputs = speakerMode <= 3 ? 2 : speakerMode;
        for (int direction = 0; direction < DIRECTIONS; ++direction) {
            Lanes& row = table.rows[direction];
            row = Pan(layout.speakers, direction);
            row[LANE_LOW] = layout.low;
            if (table.outputs == 2) SplitRear(&row);
        }
        table.omni = layout.omni;
        table.music_left = layout.music_left;
        table.music_right = layout.music_right;
    }
}
