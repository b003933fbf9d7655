#include "hud/markers.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <cstdlib>

static constexpr int DIR_MARKERS = 128, TRACKED_MOST = 64;
static constexpr int MARKER_TICKS = TICKS_PER_SECOND, TARGET_TICKS = 8 * TICKS_PER_SECOND;
static constexpr Angle SECTOR_START = 0x0AAAA800;   // 15 degrees

struct HudDirMarker {
    FixedVec position;
    int life = 0;   // ticks; 0: free
    int kind = MARKER_HURT;
};

static struct {
    HudDirMarker markers[DIR_MARKERS];
    HudMarkerSectors sectors;
    int last_tick = 0;
    int last_added = -MARKER_TICKS;   // tick
    HudTrackedObject tracked[TRACKED_MOST] = {};
    int tracked_count = 0;
} state;
static HudTargetInfo target;

// --- Direction markers

Angle hud_MapBearing(FixedVec from, FixedVec to) { return math_FixedAtan2(to.x - from.x, from.y - to.y); }

int hud_SectorOf(FixedVec position, const FixedPose& viewer, int sectors) {
    auto relative = static_cast<uint32_t>(hud_MapBearing(viewer.position, position) - viewer.yaw - SECTOR_START);
    return static_cast<int>(relative >> 16) * sectors >> 16;
}

bool hud_AddDirMarker(const DCB*, FixedVec position, int kind) {
    if (game_Match.mpattrib & RULE_NO_TRACERS) return false;
    state.last_added = game_TickCount;
    auto free = std::ranges::find(state.markers, 0, &HudDirMarker::life);
    if (free == std::end(state.markers)) return false;
    *free = {position, MARKER_TICKS, kind};
    return true;
}

static void MarkSector(const HudDirMarker& marker, const FixedPose& viewer) {
    HudMarkerSectors& s = state.sectors;
    switch (marker.kind) {
    case MARKER_HURT:
        s.hurt[hud_SectorOf(marker.position, viewer, WIDE_SECTORS)] = true;
        break;
    case MARKER_NEAR_MISS:
        s.near_miss[hud_SectorOf(marker.position, viewer, WIDE_SECTORS)] = true;
        break;
    case MARKER_SNIPER_HURT:
        s.sniper_hurt[hud_SectorOf(marker.position, viewer, FINE_SECTORS)] = true;
        break;
    case MARKER_SNIPER_NEAR_MISS:
        s.sniper_near_miss[hud_SectorOf(marker.position, viewer, FINE_SECTORS)] = true;
        break;
    case MARKER_OWN_HURT:
        std::ranges::fill(s.hurt, true);
        break;
    }
}

void hud_AgeDirMarkers(int tick, const FixedPose& viewer) {
    int elapsed = tick - state.last_tick;
    if (elapsed == 0) return;
    state.last_tick = tick;
    state.sectors = {};
    for (HudDirMarker& marker : state.markers) {
        if (marker.life == 0) continue;
        marker.life = std::max(marker.life - elapsed, 0);
        if (marker.life > 0) MarkSector(marker, viewer);
    }
}

// By the clock, which a load may set back: without a display, and for who watches, no marker ages.
bool hud_IsUnderFire() { return std::abs(game_TickCount - state.last_added) < MARKER_TICKS; }

const HudMarkerSectors& hud_GetMarkerSectors() { return state.sectors; }

// --- Missiles

void hud_TrackObject(const DCB* missile) {
    std::span listed(state.tracked, static_cast<size_t>(state.tracked_count));
    auto found = std::ranges::find(listed, missile, &HudTrackedObject::object);
    if (found != listed.end())
        found->position = missile->pose.position;
    else if (state.tracked_count < TRACKED_MOST)
        state.tracked[state.tracked_count++] = {missile, missile->pose.position};
}

std::span<const HudTrackedObject> hud_GetTrackedObjects() {
    return {state.tracked, static_cast<size_t>(state.tracked_count)};
}

// --- The target

DCB* hud_SetTargetInfo(DCB* object) {
    if (!object || !player_Local || object == player_Local || (object->flags & DCB_HIDDEN)) return object;
    bool ownTime = object->info_mode == INFO_WANTS_RIDE;
    target = {.object = object,
              .ticks = ownTime ? object->info_time * TICKS_PER_SECOND : TARGET_TICKS,
              .position = object->pose.position,
              .friendly = !AreEnemies(object, player_Local),
              .colour = ownTime ? COLOUR_TEAM_1 : COLOUR_WHITE};
    return object;
}

const HudTargetInfo& hud_GetTargetInfo() { return target; }

// --- Life cycle

// The ageing goes on from now: counted from tick 0, the next marker would be gone at once.
void hud_ClearMarkers() {
    state = {};
    state.last_tick = game_TickCount;
}

void hud_ClearTargetInfo() { target = {}; }

void hud_TickMarkers() {
    state.tracked_count = 0;
    if (target.ticks > 0) --target.ticks;
}
