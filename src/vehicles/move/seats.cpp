#include "vehicles/move/seats.h"
#include "combat/player/hands/zoom.h"
#include "combat/weapons/mounts/mounts.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "vehicles/physics/body/box.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/remote.h"
#include <algorithm>

// --- Getting in

// A seat point that no slot has holds them too, but the vehicle does not know of them.
static bool TakePassengerSeat(const PersonDcb* person, VehicleDcb* vehicle, int seat) {
    const auto& points = vehicle->item->seat_points;
    const auto* slot = std::find(points, points + SEAT_DRIVER, seat);
    if (slot == points + SEAT_DRIVER) return true;
    DcbHandle& occupant = vehicle->occupants[slot - points];
    if (occupant != DCB_NONE && occupant != dcb_HandleOf(person)) return false;
    occupant = dcb_HandleOf(person);
    return true;
}

static bool TakeControls(PersonDcb* person, VehicleDcb* vehicle, int slot) {
    if (person == player_Local) player_ResetZoom();
    if (vehicle->driver && vehicle->driver != person) return false;
    if (slot == SEAT_DRIVER && !(vehicle->item->attrib & ITEM_PLAYER_CONTROL)) return false;
    vehicle->driver = person;
    vehicle->occupants[slot] = dcb_HandleOf(person);
    return true;
}

static bool Take(PersonDcb* person, VehicleDcb* vehicle, int seat, int kind) {
    switch (kind) {
    case MOUNT_PASSENGER:
        return TakePassengerSeat(person, vehicle, seat);
    case MOUNT_DRIVER:
        if (!TakeControls(person, vehicle, SEAT_DRIVER)) return false;
        if (vehicle->item->attrib & ITEM_EWEAP) wpn_TakeVehicleGun(person, vehicle);
        return true;
    case MOUNT_DRIVER_ONLY:
        return TakeControls(person, vehicle, SEAT_DRIVER);
    case MOUNT_GUNNER:
        return TakeControls(person, vehicle, SEAT_GUNNER);
    default:
        return true;
    }
}

// Whoever looks along the hull tilts as it rolls, whoever looks aside as it pitches.
static Angle TiltOfView(const PersonDcb& p) {
    const FixedPose& hull = p.mounted_on->pose;
    Angle apart = hull.yaw - p.pose.yaw;
    return math_Mul22(hull.roll, math_Cos(apart)) + math_Mul22(hull.pitch, math_Sin(apart));
}

bool veh_AssignSeat(PersonDcb* person, VehicleDcb* vehicle, int seat, int kind) {
    ASSERT(seat > 0);
    if (!vehicle->item || !Take(person, vehicle, seat, kind)) return false;
    person->mounted_on = vehicle;
    person->seat = static_cast<uint8_t>(seat);
    person->mount_kind = kind;
    person->flags = (person->flags & ~(DCB_AIRBORNE | DCB_IN_WATER)) | DCB_MOUNTED;
    person->velocity = {};
    person->lean = 0;
    if (veh_IsSeated(*person)) person->pose.roll = person->previous.roll = TiltOfView(*person);   // not a frame later
    return true;
}

// --- Sitting

bool veh_IsSeated(const PersonDcb& person) {
    return person.mounted_on && person.mount_kind != MOUNT_GUNNER && person.mount_kind != MOUNT_NONE;
}

void veh_GetSeatPose(const PersonDcb& person, const FixedPose& vehicle, FixedPose* out) {
    *out = vehicle;
    const GpmUserpoint* point = modelgpm_GetUserpoint(person.mounted_on->model, person.seat);
    if (!point) return;
    FixedMatrix hull;
    math_AnglesToMatrix(&hull, vehicle);
    math_TransformFixed(hull, point->position, &out->position);
    Angle facing = math_FixedAtan2(point->orientation.y, point->orientation.x);
    if (!facing) return;
    math_RotateFixedMatrix(&hull, facing, 0, 0);
    math_MatrixToAngles(out, hull);
}

FixedVec veh_GetSeatedEyes(const FixedPose& seat) {
    static constexpr FixedVec EYES{-0x2800, 0, 0x11400};   // 0.16 m behind the feet, 1.08 above
    FixedMatrix body;
    math_EulerToFixedMatrix(&body, seat.yaw, seat.pitch, seat.roll);
    FixedVec eyes;
    geo_RotatePoint(body, EYES, &eyes);
    return eyes;
}

// The driver steers by looking: their view turns with the hull only while they look about.
static void TurnView(PersonDcb* p) {
    const DCB* vehicle = p->mounted_on;
    bool steersByLooking = p->mount_kind != MOUNT_PASSENGER && !(p->control & CONTROL_FREE_LOOK);
    if (!steersByLooking) p->pose.yaw += vehicle->pose.yaw - vehicle->previous.yaw;
    p->pose.roll = TiltOfView(*p);
}

void veh_TickSeated(PersonDcb* p) {
    FixedPose seat;
    veh_GetSeatPose(*p, p->mounted_on->pose, &seat);
    p->pose.position = seat.position;
    p->body_yaw = seat.yaw;
    p->eye_offset = veh_GetSeatedEyes(seat);
    TurnView(p);
}

// --- Getting out

static bool IsFree(PersonDcb* p, FixedVec eyes, FixedVec feet) {
    static constexpr Fixed CHEST = 5 * FIXED_ONE / 4;
    FixedVec chest = feet + FixedVec{0, 0, CHEST}, reached = chest;
    if (geo_ClipSegmentToWorld(p, eyes, &reached) || reached != chest) return false;
    for (int i = 0; i < p->nearby_count; ++i) {
        DCB* other = p->nearby[i];
        FixedVec push;
        if (!other->item || other->item->kind == KIND_PERSON) continue;
        if (sim_TraceModelParts(p, chest, PERSON_RADIUS, other, &push, /*flags=*/nullptr)) return false;
    }
    return true;
}

// A boat has a deck to stand up on, and water beside it.
static bool FindDeck(const PersonDcb* p, const DCB* vehicle, FixedVec* out) {
    if (!itm_IsBoat(*vehicle->item)) return false;
    DCB* below = nullptr;
    *out = p->pose.position;
    out->z = sim_GroundBelow(p, *out + FixedVec{0, 0, FIXED_ONE / 2}, &below);
    return below == vehicle;
}

static FixedVec FindPlaceOutside(PersonDcb* p, const DCB* vehicle) {
    static constexpr Fixed APART = 0xA000, REACH_UP = 2 * FIXED_ONE;   // 0.63 m from the hull
    FixedVec deck;
    if (FindDeck(p, vehicle, &deck)) return deck;
    const VehicleBox hull = veh_GetBox(dcb_AsVehicle(vehicle));   // the whole model would count a rotor
    FixedMatrix level, inverse;
    math_AnglesToMatrix(&level, {vehicle->pose.position, vehicle->pose.yaw, 0, 0});
    math_InvertFixed(level, &inverse);
    FixedVec at;
    geo_TransformPoint(inverse, p->pose.position, &at);
    FixedVec left{at.x, hull.left + APART, 0}, right{at.x, hull.right - APART, 0};
    FixedVec behind{hull.rear - APART, at.y, 0}, ahead{hull.front + APART, at.y, 0};
    if (at.y < 0) std::swap(left, right);
    FixedVec eyes = p->pose.position + p->eye_offset;
    for (FixedVec beside : {left, right, behind, ahead}) {
        FixedVec place;
        math_TransformFixed(level, beside, &place);
        Fixed feet = p->pose.position.z;
        DCB* below = nullptr;
        Fixed ground = sim_GroundBelow(p, {place.x, place.y, feet + REACH_UP}, &below);
        Fixed step = p->flags & DCB_DEAD ? 0 : FIXED_ONE;   // who lives steps down
        place.z = std::max(ground, feet - step);            // higher up they fall
        if (IsFree(p, eyes, place)) return place;
    }
    return {p->pose.position.x, p->pose.position.y, vehicle->pose.position.z + hull.top};   // onto its roof
}

void veh_PlaceOutside(PersonDcb* p, const DCB* vehicle) {
    if (!vehicle->item || !vehicle->model) return;
    p->pose.position = FindPlaceOutside(p, vehicle);
    p->pose.roll = 0;
    p->previous = p->pose;
    p->body_yaw = p->pose.yaw;
    p->eye_offset = p->previous_eyes = {0, 0, person_GetEyeHeight(STANCE_STAND)};
    p->control &= ~CONTROL_STANCE;
    DCB* below = nullptr;
    bool inTheAir = p->pose.position.z > sim_GroundBelow(p, p->pose.position, &below) + PERSON_STEP;
    p->velocity = inTheAir ? vehicle->velocity : FixedVec{};
    if (inTheAir) p->flags |= DCB_AIRBORNE;
    person_MarkPlaced(p);
}
