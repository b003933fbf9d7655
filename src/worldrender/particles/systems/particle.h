// One particle, and how it looks at its age. Metres, seconds and degrees in renderer axes.
#pragma once
#include "worldrender/particles/defs/params.h"
#include <algorithm>
#include <climits>

inline constexpr float PTL_RADIANS_PER_DEGREE = 0.017453292f;
inline constexpr uint32_t PTL_NEUTRAL_LIGHT = 0xFF808080;

struct Particle {
    Vec3 position;
    float life_left = 0;
    Vec3 velocity;
    float life_position = 0;     // 0 at birth, 256 at the end of the life that it was born with
    float life_rate = 0;         // of the position, a second
    float angle = 0, spin = 0;   // of the quad in its plane
    float size = 0;
    uint32_t color = 0;
    uint16_t wash = 0;     // the RotorWashHandle of the volume that it is in
    uint8_t serial = 0;    // a low particle density draws only every second or fourth
    uint8_t graphic = 0;   // of its definition
    bool drawn = false;    // since it last moved; for tools
};

// What a particle needs to emit children.
struct ChildEmission {
    float countdown = 0, interval = 0;   // seconds
    int count = 0;                       // still to come
};

// Towards zero. Files can hold any number, so this saturates, and what is no number gives 0.
inline int ptl_ToInt(float value) {
    constexpr float LIMIT = 2147483520.0f;   // the largest float in an int
    if (value > -LIMIT && value < LIMIT) return static_cast<int>(value);
    return value > 0 ? INT_MAX : value < 0 ? INT_MIN : 0;
}

// Curves start over after their end; before their beginning they give the first entry.
inline int ptl_CurveIndex(float lifePosition) { return lifePosition > 0 ? ptl_ToInt(lifePosition) % CURVE_ENTRIES : 0; }

struct ParticleAppearance {
    uint32_t color;
    float size;
};

// Through its graphic's curves, and in a light whose bytes count 0x80 as 1.
inline ParticleAppearance ptl_GetAppearance(const Particle& p, const ParticleGraphic& graphic, uint32_t light) {
    int index = ptl_CurveIndex(p.life_position);
    auto faded = [&](const ParticleFunc& curve, int shift) {
        uint32_t value = p.color >> shift & 255;
        return curve.entries ? value * curve.entries[index] >> 8 : value;
    };
    auto lit = [&](const ParticleFunc& curve, int shift) {
        return std::min(faded(curve, shift) * (light >> shift & 255) >> 7, 255u) << shift;
    };
    ParticleAppearance now{faded(graphic.alpha_func, 24) << 24, p.size};
    now.color |= lit(graphic.red_func, 16) | lit(graphic.green_func, 8) | lit(graphic.blue_func, 0);
    if (const uint8_t* curve = graphic.scale_func.entries) {
        float between = p.life_position > 0 ? p.life_position - static_cast<float>(ptl_ToInt(p.life_position)) : 0;
        float next = curve[std::min(index + 1, CURVE_ENTRIES - 1)];
        now.size *= ((1 - between) * curve[index] + between * next) / CURVE_UNIT;
    }
    return now;
}
