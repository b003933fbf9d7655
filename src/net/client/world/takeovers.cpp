#include "net/client/world/takeovers.h"
#include "core/math/distance.h"
#include "hud/overlays/blips.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>
#include <vector>

static constexpr size_t ROWS_MOST = 128;
static constexpr Fixed FARTHEST = 0x40000000;

static std::vector<TakeoverStatus> rows;

void takeover_ResetStatus() { rows.clear(); }

TakeoverStatus* takeover_FindStatus(const DCB* object) {
    auto row = std::ranges::find(rows, object, &TakeoverStatus::object);
    return row == rows.end() ? nullptr : &*row;
}

// Null: the table is full.
static TakeoverStatus* AddRow(DCB* object) {
    return rows.size() < ROWS_MOST ? &rows.emplace_back(TakeoverStatus{object}) : nullptr;
}

void takeover_SetProgress(DCB* object, int ownerTeam, int captureTeam, int progress, int target, int rate) {
    TakeoverStatus* row = takeover_FindStatus(object);
    bool startsOver = !row || row->capture_team != captureTeam;   // else the meter runs on evenly
    if (!row) row = AddRow(object);
    if (!row) return;
    if (startsOver) row->progress = progress;
    row->owner_team = ownerTeam;
    row->capture_team = captureTeam;
    row->start_progress = progress;
    row->target = target;
    row->rate = rate;
    row->running = true;
    row->hold_running = false;
    row->hold_target = row->hold_start = 0;
}

void takeover_SetHold(DCB* object, int team, int value, int maximum, int rate) {
    TakeoverStatus* row = takeover_FindStatus(object);
    if (!row && (row = AddRow(object))) row->hold_progress = value;
    if (!row) return;
    row->owner_team = row->capture_team = team;
    row->hold_start = value;
    row->running = false;
    row->hold_running = true;
    row->hold_rate = rate;
    row->hold_target = maximum;
}

// The limit comes from the network, and may be negative.
static int Step(int value, int rate, int limit) { return std::max(std::min(value + rate, limit), 0); }

void takeover_TickStatus() {
    for (TakeoverStatus& row : rows) {
        if (row.running) {
            row.progress = Step(row.progress, row.rate, row.target);
            bool done = row.progress == row.target && row.start_progress == row.target;
            if (done && row.rate > 0) row.running = false;
        }
        if (row.hold_running) row.hold_progress = Step(row.hold_progress, row.hold_rate, row.hold_target);
    }
}

// Searching

static int64_t AreaRadius(const DCB* object) { return int64_t{object->zone_radius} * FIXED_ONE; }

static bool IsChanging(const TakeoverStatus& row) {
    return row.hold_running ? row.hold_start != row.hold_target : row.running;
}

static bool IsInside(const DCB* object, FixedVec position) {
    int64_t height = std::abs(int64_t{position.z} - object->pose.position.z);
    return math_Distance2D(position, object->pose.position) <= AreaRadius(object) && height <= AreaRadius(object) / 2;
}

static bool IsOpenOnMap(const DCB* object) {
    const MapBlip* blip = blip_FindByObject(object);
    bool ordered = object->item && (object->item->attrib & ITEM_SPAWN_POINT) && object->zone;
    return blip && (!ordered || blip->level >= BLIP_LEVEL_SHOWN);
}

TakeoverStatus* takeover_FindNearest(FixedVec position, int filters) {
    TakeoverStatus* nearest = nullptr;
    Fixed least = FARTHEST;
    for (TakeoverStatus& row : rows) {
        if ((filters & TAKEOVER_CHANGING) && !IsChanging(row)) continue;
        if ((filters & TAKEOVER_INSIDE) && !IsInside(row.object, position)) continue;
        if ((filters & TAKEOVER_ON_MAP) && !IsOpenOnMap(row.object)) continue;
        Fixed distance = math_Distance2D(position, row.object->pose.position);
        if (distance >= least) continue;
        least = distance;
        nearest = &row;
    }
    return nearest;
}

Fixed takeover_NearestDepth(FixedVec position, int filters) {
    const TakeoverStatus* row = takeover_FindNearest(position, filters);
    if (!row) return 0;
    int64_t radius = AreaRadius(row->object), distance = math_Distance2D(position, row->object->pose.position);
    return distance < radius ? static_cast<Fixed>((radius - distance) * FIXED_ONE / radius) : 0;
}
