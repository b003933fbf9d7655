#include "render/objects/light.h"
#include "render/lights/lights.h"
#include "render/queue/queue.h"
#include "render/visible/sets.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/collide/traces.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cmath>

static constexpr int SUN_DISTANCE = 200;   // metres

void render_ChooseLights(const DCB* object) {
    FixedVec reach{object->bounds_radius, object->bounds_radius, object->bounds_radius};
    light_ChooseHardwareLights(object->pose.position - reach, object->pose.position + reach);
}

float render_SetObjectLighting(DCB* object) {
    float factor = 1;
    if (RoomRef room = object->rooms[0]) {
        const DCB* building = dcb_RoomBuilding(room);
        if (building->model) light_SetOwnerFilter(building, dcb_RoomNumber(room));
    } else {
        factor = render_GetSunVisibility(object);
        light_SetOwnerFilter(/*object=*/nullptr, 0);
    }
    render_ChooseLights(object);
    return factor;
}

uint32_t render_PushObjectState(DCB* object) {
    DrawState& state = render_PushState();
    state.lightFactor = render_SetObjectLighting(object);
    if (!object->rooms[0]) return 0;
    const DCB* building = dcb_RoomBuilding(object->rooms[0]);
    if (building->item) state.lightTransfer = building->item->light_transfer;
    return SUBMIT_INDOORS;
}

// A tank turns under its own turret, and would fall into its shade and out of it.
static bool BelongTogether(const DCB* a, const DCB* b) { return a->parent == b || b->parent == a; }

// Does anything that stands near the object lie between the two points?
static bool IsBlocked(const DCB* object, FixedVec from, FixedVec to) {
    for (int i = 0; i < object->nearby_count; ++i) {
        DCB* other = object->nearby[i];
        if (!other->item || other->item->kind == KIND_PERSON || other->flags & DCB_HIDDEN) continue;
        if (BelongTogether(object, other)) continue;
        Fixed r = std::max(other->bounds_radius, other->size);
        FixedVec p = other->pose.position;
        if (p.x + r < std::min(from.x, to.x) || p.x - r > std::max(from.x, to.x) || p.y + r < std::min(from.y, to.y) ||
            p.y - r > std::max(from.y, to.y) || p.z + r < std::min(from.z, to.z))
            continue;
        HullHit hit;
        if (hull_TraceSegment(other, from, to, &hit)) return true;
    }
    return false;
}

static int CountBlockedRays(const DCB* object, FixedVec from) {
    static constexpr Fixed LOWER[] = {8192, 20480, 32768};
    FixedVec sun = env_GetLightPosition();
    int blocked = 0;
    for (Fixed down : LOWER) {
        FixedVec start = from - FixedVec{0, 0, down};
        if (IsBlocked(object, start,
                      start + FixedVec{sun.x * SUN_DISTANCE, sun.y * SUN_DISTANCE, sun.z * SUN_DISTANCE}))
            ++blocked;
    }
    return blocked;
}

float render_GetSunVisibility(const DCB* object) {
    if (object->nearby_count == 0) return 1;
    return static_cast<float>(4 - CountBlockedRays(object, render_GetBoundsCentre(object))) * 0.25f;
}

// ---- Exposure ----

static Vec3 ColourOf(uint32_t color) {
    auto channel = [color](int shift) { return static_cast<float>(color >> shift & 255) / 255; };
    return {channel(16), channel(8), channel(0)};
}
static float Luminance(uint32_t color) { return math_Dot(ColourOf(color), {0.25f, 0.5f, 0.25f}); }

float render_GetExposureAt(const DCB* object, FixedVec point) {
    constexpr Fixed REACH = FIXED_ONE / 2;
    RoomList rooms;
    for (int i = 0; i < object->nearby_count; ++i)
        if (object->nearby[i]->item && object->nearby[i]->item->kind == KIND_BUILDING)
            sim_AddRoomsAt(point, REACH, object->nearby[i], &rooms);
    float sun = 0, sky = Luminance(envState.Ceiling.current), ground = Luminance(envState.Floor.current);
    if (!rooms.count) {
        int open = object->nearby_count ? 8 - CountBlockedRays(object, point) : 8;
        sun = Luminance(envState.Sun.current) * static_cast<float>(open) / 8;
        sky = Luminance(envState.Sky.current);
        ground = Luminance(envState.Ground.current);
    }
    Vec3 way = env_GetLightDirection();
    float brightest = std::max(
        {sun, sky, ground, sky + sun * way.y, sun * std::hypot(way.x, way.z) + (sky + ground) * 0.707f, 0.001f});
    float centre = envState.irisCenter * 64, share = envState.irisPercent;
    return std::clamp((centre / (2 * brightest) * share + centre * (100 - share)) * 0.01f, 0.0f, 255.0f);
}

int render_GetViewExposure(const DCB* object) {
    FixedVec eye = cam_View.pose.position, far = math_PointAhead(cam_View.pose, 8 * FIXED_ONE);
    geo_ClipSegmentToWorld(object, eye, &far);
    FixedVec way = eye - far;
    float sum = 0;
    for (int third = 0; third < 3; ++third)
        sum += render_GetExposureAt(object, far + FixedVec{way.x / 3 * third, way.y / 3 * third, way.z / 3 * third});
    return static_cast<int>(sum / 3);
}
