#include "server/rules/spawn/spawnmarkers.h"
#include "core/log/assert.h"
#include "core/math/distance.h"
#include "game/role.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <array>
#include <vector>

static constexpr int TEAMS = 5;   // with team 0

struct SpawnMarker {
    MarkerDcb* marker;
    const DCB* point;   // the takeover point that it belongs to; null: none
};

static struct SpawnMarkerBudget {
    std::array<std::vector<VehicleDcb*>, TEAMS> vehicles;
    std::vector<SpawnMarker> markers;
} budget;

void spawnmarker_Clear() { budget = {}; }

bool spawnmarker_AddVehicle(DCB* object, int team) {
    ASSERT(game_Role.host);
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (vehicle && team < 0) team = vehicle->team;
    if (!vehicle || team < 1 || team >= TEAMS) return false;
    budget.vehicles[static_cast<size_t>(team)].push_back(vehicle);
    return true;
}

static Fixed Apart(const DCB* a, const DCB* b) { return math_Distance2D(a->pose.position, b->pose.position); }

// Building the list

static std::vector<const DCB*> OrderedPoints() {
    constexpr uint32_t TAKEOVER_POINT = ITEM_CHANGE_TEAM | ITEM_SPAWN_POINT;
    std::vector<const DCB*> points;
    auto add = [&points](const DCB& object) {
        if (!object.item || !object.zone || object.item->attrib2 & ITEM2_VEHICLE_SPAWN) return;
        if ((object.item->attrib & TAKEOVER_POINT) == TAKEOVER_POINT) points.push_back(&object);
    };
    for (const DCB& object : dcb_Moving()) add(object);
    for (const DCB& object : dcb_Static()) add(object);
    return points;
}

static const DCB* NearestOfItsZone(const std::vector<const DCB*>& points, const DCB* marker) {
    const DCB* nearest = nullptr;
    for (const DCB* point : points) {
        if (point->zone != marker->zone) continue;
        if (!nearest || Apart(point, marker) < Apart(nearest, marker)) nearest = point;
    }
    return nearest;
}

void spawnmarker_Build() {
    budget.markers.clear();
    std::vector<const DCB*> points = OrderedPoints();
    if (points.empty()) return;
    const DCB* lowest = *std::ranges::min_element(points, {}, &DCB::zone);
    const DCB* highest = *std::ranges::max_element(points, {}, &DCB::zone);
    if (!lowest->team || !highest->team) return;
    for (MarkerDcb& marker : dcb_Markers()) {
        if (!marker.item || !(marker.item->attrib2 & ITEM2_VEHICLE_SPAWN)) continue;
        // The derived order grows from team 1's end of the map to team 2's.
        if (lowest->team == 1) marker.derived_order = marker.zone;
        if (lowest->team == 2) marker.derived_order = static_cast<uint8_t>(highest->zone - marker.zone);
        budget.markers.push_back({&marker, NearestOfItsZone(points, &marker)});
    }
}

void spawnmarker_StartMission() {
    spawnmarker_Clear();
    for (VehicleDcb& vehicle : dcb_Moving())
        if (obj_IsVehicle(&vehicle)) spawnmarker_AddVehicle(&vehicle, vehicle.budget_team);
    spawnmarker_Build();
}

// Handing markers out

static bool IsDestroyed(const DCB& vehicle) { return vehicle.flags & (DCB_DEAD | DCB_WRECK); }

static void MarkOccupied() {
    for (SpawnMarker entry : budget.markers) {
        entry.marker->flags &= ~uint32_t{DCB_HIDDEN};
        for (const VehicleDcb& vehicle : dcb_Moving()) {
            if (!obj_IsVehicle(&vehicle) || IsDestroyed(vehicle)) continue;
            if (Apart(&vehicle, entry.marker) <= vehicle.size) entry.marker->flags |= DCB_HIDDEN;
        }
    }
}

static bool Accepts(const MarkerDcb* marker, const DCB* vehicle) {
    for (int row = 0; row < SPAWNABLES_MOST; ++row)
        if (itm_Spawnables[row].item_id == vehicle->item->id) return marker->item->vehicles >> row & 1;
    return false;
}

// `forward`: the way in which the team's front lies along the derived order.
static MarkerDcb* FindMarker(const VehicleDcb* vehicle, int forward) {
    MarkerDcb* best = nullptr;
    for (auto [marker, point] : budget.markers) {
        bool held = point && point->spawn_active >= FIXED_ONE && point->team == vehicle->budget_team;
        if (!held || !marker->item || marker->flags & DCB_HIDDEN || !Accepts(marker, vehicle)) continue;
        if (!best || marker->derived_order * forward > best->derived_order * forward) best = marker;
    }
    return best;
}

static bool HasRoom(const MarkerDcb* marker, const VehicleDcb* vehicle) {
    return std::ranges::none_of(dcb_Moving(), [&](const VehicleDcb& other) {
        return &other != vehicle && obj_IsVehicle(&other) && Apart(&other, marker) < other.size + vehicle->size;
    });
}

static void GiveMarker(VehicleDcb* vehicle, int forward) {
    bool waited = vehicle->flags2 & DCB2_AWAITS_MARKER;
    vehicle->flags2 |= DCB2_AWAITS_MARKER;
    MarkerDcb* marker = vehicle->item->respawns ? FindMarker(vehicle, forward) : nullptr;
    if (!marker || !HasRoom(marker, vehicle)) return;
    vehicle->spawn_pose = marker->pose;
    vehicle->spawn_parent = nullptr;
    if (waited) vehicle->abandon_ticks = 0;   // set back each time, its count would never end
    vehicle->flags2 &= ~uint32_t{DCB2_AWAITS_MARKER};
    marker->flags |= DCB_HIDDEN;
}

void spawnmarker_Tick() {
    if (budget.markers.empty()) return;   // all come back where they stood at first
    for (size_t team = 1; team < TEAMS; ++team) {
        if (budget.vehicles[team].empty()) continue;
        MarkOccupied();
        int forward = team == 1 ? 1 : team == 2 ? -1 : 0;
        for (VehicleDcb* vehicle : budget.vehicles[team])
            if (vehicle->item && IsDestroyed(*vehicle)) GiveMarker(vehicle, forward);
    }
}
