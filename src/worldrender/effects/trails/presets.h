// How each type of trail looks: its length, and its colours and widths from the head to the tail.
#pragma once
#include <cstdint>
#include <vector>

enum TrailMaterial { TRAIL_ADDED, TRAIL_SMOKY, TRAIL_SMOKY_ADDED };

struct TrailPreset {
    bool fogs_to_black = true;   // else to the scene's colour
    // Four vertices across instead of two: textured, with soft edges, and each point of a width of its own.
    bool smoke = false;
    bool distorts = false;   // is drawn again in the heat effect's pass
    TrailMaterial material = TRAIL_ADDED;
    uint32_t end_color = 0;         // of the oldest point, and of smoke's edges
    std::vector<uint32_t> colors;   // by age in ticks; a trail holds as many points
    std::vector<float> widths;      // by age, the last one for all older; metres to each side
    float scale_u = 0, scale_v = 0, scroll = 0;

    int Points() const { return static_cast<int>(colors.size()); }
};

const TrailPreset& trail_GetPreset(int type);   // TrailType, or any other number
