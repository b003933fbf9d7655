#include "worldrender/effects/trails/trails.h"
#include "core/math/random.h"
#include "game/game.h"
#include "worldrender/effects/trails/presets.h"
#include "worldrender/effects/trails/ribbons.h"

static Trail trails[256];

std::span<const Trail> trail_All() { return trails; }

void trail_Init() {
    for (Trail& trail : trails) trail = {};
}

Trail* trail_Alloc(int type) {
    for (Trail& trail : trails) {
        if (trail.in_use) continue;
        trail = {.in_use = true, .preset = &trail_GetPreset(type), .points = std::move(trail.points)};
        trail.points.clear();
        trail.points.reserve(trail.preset->colors.size());
        return &trail;
    }
    return nullptr;
}

void trail_AddPoint(Trail* trail, FixedVec position) {
    constexpr float MOST_ADDED_WIDTH = 0.00001f;   // for each step of a random number
    if (!trail || !trail->in_use) return;
    if (!trail->started) {
        trail->started = true;
        return;
    }
    if (trail->points.size() >= trail->preset->colors.size()) trail->points.erase(trail->points.begin());
    float added = trail->preset->smoke ? static_cast<float>(math_RandomC()) * MOST_ADDED_WIDTH : 0;
    trail->points.push_back({position, 1 + added});
    trail->age = 0;
}

void trail_End(Trail* trail) {
    if (trail) trail->ended = true;
}

void trail_Tick() {
    if (game_IsPaused() || (game_Flags & GAME_PAUSE_STEP)) return;
    for (Trail& trail : trails) {
        if (!trail.in_use) continue;
        if (trail.age < trail.preset->Points())
            ++trail.age;
        else if (!trail.points.empty())
            trail.points.erase(trail.points.begin());
        if (trail.ended && trail.points.empty()) trail.in_use = false;
    }
}

void trail_FreeBuffers() {
    for (Trail& trail : trails) trail.points = std::vector<TrailPoint>();
}
