#include "vehicles/physics/contacts.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/hulls.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

static constexpr int BODY_PROBES = 4;   // from here on a probe belongs to the body, before it to a wheel

static int32_t CosineOf(Angle slope) {
    constexpr double RADIANS = 1.4629627251502471e-9;
    return veh_ToInt(std::cos(slope * RADIANS) * MATRIX_ONE);
}

void veh_SetSlopes(ContactProbeSet* set, const ItemDef& item) {
    set->cos_slip = CosineOf(item.slip_slope);
    set->cos_max = CosineOf(item.max_slope);
}

void veh_AddBumpers(ContactProbeSet* set, const VehicleBox& box, const FixedMatrix& body, Fixed corner) {
    Fixed wheel = box.Width() >> 2;
    auto addEnds = [&](Fixed y, Fixed r) {
        for (Fixed x : {box.front - r, box.rear + r}) {
            ASSERT(set->count < PROBES_MOST);
            ContactProbe& probe = set->probes[set->count++];
            math_TransformFixed(body, {x, y, box.bottom + wheel + wheel / 2}, &probe.centre);
            probe.radius = r;
            probe.heeds_ground = false;
        }
    };
    addEnds(box.left - corner, corner);
    addEnds(box.right + corner, corner);
    addEnds(box.right + box.Width() / 2, wheel);
}

namespace {

void Raise(ContactGrade* grade, ContactGrade to) { *grade = std::max(*grade, to); }

int64_t Quotient(int64_t a, int64_t b) { return b ? a / b : 0; }

Fixed Saturate(int64_t v) { return static_cast<Fixed>(std::clamp<int64_t>(v, INT32_MIN, INT32_MAX)); }

// --- The ground, taken as the plane through four samples round the sphere

struct GroundPlane {
    Fixed highest;            // of the samples
    int64_t above;            // the sphere's centre over their mean
    int64_t rise_x, rise_y;   // over two radii
};

GroundPlane SampleGround(FixedVec p, Fixed radius) {
    Fixed west = polytrn_GetGroundHeight(p.x - radius, p.y), east = polytrn_GetGroundHeight(p.x + radius, p.y);
    Fixed south = polytrn_GetGroundHeight(p.x, p.y - radius), north = polytrn_GetGroundHeight(p.x, p.y + radius);
    return {.highest = std::max({west, east, south, north}),
            .above = int64_t{p.z} - (north >> 2) - (west >> 2) - (south >> 2) - (east >> 2),
            .rise_x = int64_t{east} - west,
            .rise_y = int64_t{north} - south};
}

void ProbeGround(ContactProbe* probe, ContactProbeSet* set, bool mayBeClear, bool givesGap, ContactGrade* grade) {
    Fixed radius = probe->radius;
    GroundPlane ground = SampleGround(probe->centre, radius);
    bool clear = int64_t{ground.highest} + radius < probe->centre.z;
    if (clear && !givesGap) return;
    int64_t twice = 2 * int64_t{radius};
    auto length = static_cast<int64_t>(math_Sqrt64(
        static_cast<uint64_t>(twice * twice + ground.rise_x * ground.rise_x + ground.rise_y * ground.rise_y)));
    if (!length) return;
    int64_t aside_x = radius * ground.rise_x / length, aside_y = radius * ground.rise_y / length;
    int64_t gap = ground.above - radius * twice / length;
    if (givesGap) probe->gap = Saturate(gap);
    if (clear && mayBeClear) return;

    if (gap < 0) {
        probe->gap = 0;
    } else {
        // Its lowest point is clear of the plane; uphill it may still touch.
        auto touches = [&](int64_t rise, int64_t* aside) {
            int64_t reach = Quotient(gap * -twice, rise);
            if (std::abs(reach) >= std::abs(*aside)) return false;
            *aside += reach;
            return true;
        };
        bool x = touches(ground.rise_x, &aside_x), y = touches(ground.rise_y, &aside_y);
        if (!x && !y) return;
        gap = 0;
    }
    int64_t height = ground.above - gap;
    auto slant = static_cast<int64_t>(
        math_Sqrt64(static_cast<uint64_t>(aside_x * aside_x + aside_y * aside_y + height * height)));
    int64_t cosine = slant ? height * MATRIX_ONE / slant : MATRIX_ONE;
    int shift = 0;
    if (cosine < set->cos_max) {
        set->any_hard = probe->hard = true;
        Raise(grade, CONTACT_STOPS);
    } else if (cosine < (int64_t{set->cos_max} + set->cos_slip) >> 1) {
        shift = 2;
        Raise(grade, CONTACT_SLOWS);
    } else if (cosine < set->cos_slip) {
        shift = 3;
        Raise(grade, CONTACT_SLIPS);
    } else {
        aside_x = aside_y = 0;
    }
    probe->push = probe->push - FixedVec{static_cast<Fixed>(aside_x >> shift), static_cast<Fixed>(aside_y >> shift),
                                         static_cast<Fixed>(gap)};
}

// --- Objects

bool RidesOn(const DCB* object, const DCB* vehicle) {
    for (int i = 0; i < 3 && object; ++i) {
        object = object->parent;
        if (object == vehicle) return true;
    }
    return false;
}

// A gun that is mounted on a vehicle stands for the vehicle.
const DCB* StandsFor(const DCB* object) {
    const DCB* parent = object->parent;
    bool mountedGun = (object->item->attrib & (ITEM_PLAYER_CONTROL | ITEM_EWEAP)) == ITEM_EWEAP;
    return mountedGun && parent && parent->item && parent->item->attrib & ITEM_PLAYER_CONTROL ? parent : object;
}

enum class Meeting { Plain, Hard, PushedAside };

// What is much lighter or smaller does not stop a vehicle, it is moved.
Meeting Meet(const VehicleDcb* vehicle, DCB* object) {
    const DCB* other = StandsFor(object);
    if (!(other->item->attrib & ITEM_PLAYER_CONTROL)) return Meeting::Plain;
    int64_t mass = vehicle->item->mass, size = vehicle->size;
    if (mass > 2 * int64_t{object->item->mass} || size > 2 * int64_t{object->size}) {
        if (object->item->kind == KIND_VEHICLE)
            veh_MarkMoved(object);
        else
            object->flags |= DCB_MOVED;
        return Meeting::PushedAside;
    }
    bool alike = other->item->mass < 2 * mass && other->size < 2 * size;
    return alike && vehicle->vehicle_ai && vehicle->vehicle_ai->current_speed == 0 ? Meeting::Hard : Meeting::Plain;
}

// `out` moves the sphere out of the object. Surfaces that one can drive on lift it, steeper ones push it aside too.
void Respond(ContactProbe* probe, FixedVec out, const VehicleDcb* vehicle, DCB* object, bool hard, ContactProbeSet* set,
             ContactGrade* grade) {
    // On the ground it cannot go down. From under another vehicle it comes out sideways.
    if (out.z < 0 && !(vehicle->flags & DCB_AIRBORNE)) {
        bool under = object->item->kind == KIND_VEHICLE && -int64_t{out.z} > math_Length2D(out.x, out.y);
        FixedVec away = vehicle->pose.position - object->pose.position;
        away = math_Normalized({away.x, away.y, 0});
        out = under ? math_Scale(away, probe->radius) : FixedVec{out.x, out.y, 0};
    }
    FixedVec in = -out;
    int64_t length = math_Length(in);
    int64_t cosine = length > 128 ? std::abs(int64_t{in.z}) * MATRIX_ONE / length : MATRIX_ONE;
    bool mostlyUp = (std::abs(int64_t{in.x}) + std::abs(int64_t{in.y})) >> 3 < std::abs(int64_t{in.z});
    // What is not undone sideways takes more height.
    auto lift = [&](int64_t x, int64_t y) {
        if (mostlyUp) probe->push.z -= Saturate(Quotient(x * x + y * y, in.z));
    };
    auto aside = [&](int shift) {
        probe->push.x -= in.x >> shift;
        probe->push.y -= in.y >> shift;
    };
    probe->push.z -= in.z;
    FixedVec from = probe->centre - vehicle->pose.position;
    bool steep = cosine < set->cos_max;
    if (math_Mul(in.x, from.x) + math_Mul(in.y, from.y) < 0) {   // it is between the two
        if (!steep) lift(in.x, in.y);                            // up a wall it would be thrown
        return;
    }
    if (steep || in.z > 0 || hard) {
        aside(0);
        Raise(grade, CONTACT_STOPS);
        set->hit = object;
        if (steep) set->any_hard = probe->hard = true;
    } else if (cosine < (int64_t{set->cos_max} + set->cos_slip) >> 1) {
        aside(1);
        lift(in.x >> 1, in.y >> 1);
        Raise(grade, CONTACT_SLOWS);
    } else if (cosine < set->cos_slip) {
        aside(2);
        lift(in.x - (in.x >> 2), in.y - (in.y >> 2));
        Raise(grade, CONTACT_SLIPS);
    } else {
        lift(in.x, in.y);
    }
}

struct Sphere {
    FixedVec centre;
    Fixed radius = 0;
};

// Round all probes: most objects near a vehicle touch none of them.
Sphere Surround(const ContactProbeSet& set) {
    FixedVec low = set.probes[0].centre, high = low;
    Fixed largest = 0;
    for (int i = 0; i < set.count; ++i) {
        const ContactProbe& probe = set.probes[i];
        low = {std::min(low.x, probe.centre.x), std::min(low.y, probe.centre.y), std::min(low.z, probe.centre.z)};
        high = {std::max(high.x, probe.centre.x), std::max(high.y, probe.centre.y), std::max(high.z, probe.centre.z)};
        largest = std::max(largest, probe.radius);
    }
    FixedVec half = {(high.x - low.x) / 2, (high.y - low.y) / 2, (high.z - low.z) / 2};
    return {low + half, math_Length(half) + largest + 16};
}

// dcb_GetReach without its root: far more objects are near a vehicle than touch it.
int64_t LongestReach(const DCB* object) {
    FixedVec offset = object->center_offset;
    return int64_t{std::abs(offset.x)} + std::abs(offset.y) + std::abs(offset.z) +
           std::max(object->size, object->bounds_radius);
}

bool Reaches(FixedVec at, int64_t reach, FixedVec centre, Fixed radius) {
    int64_t both = reach + radius;
    return std::abs(int64_t{at.x} - centre.x) <= both && std::abs(int64_t{at.y} - centre.y) <= both &&
           std::abs(int64_t{at.z} - centre.z) <= both;
}

void ProbeObject(VehicleDcb* vehicle, DCB* object, const Sphere& all, ContactProbeSet* set, ContactGrade* grade) {
    if (!object->item || object->flags & DCB_HIDDEN) return;
    if (!Reaches(object->pose.position, LongestReach(object), all.centre, all.radius) || RidesOn(object, vehicle))
        return;
    Meeting meeting = Meet(vehicle, object);
    if (meeting == Meeting::PushedAside) return;
    std::array<PushedSphere, PROBES_MOST> spheres;
    auto count = static_cast<size_t>(set->count);
    for (size_t i = 0; i < count; ++i) spheres[i] = {set->probes[i].centre, set->probes[i].radius};
    bool usesVk = vehicle->item->attrib2 & ITEM2_USE_VK;
    hull_PushSpheres(object, std::span(spheres).first(count), usesVk ? TRACE_VEHICLE_VK : TRACE_VEHICLE);
    for (size_t i = 0; i < count; ++i) {
        const PushedSphere& sphere = spheres[i];
        if (sphere.kinds & TOUCHED_CONTACT) vehicle->flags2 |= DCB2_PART_CONTACT;
        if (sphere.touches && !(object->item->attrib & ITEM_MOVECB))
            Respond(&set->probes[i], sphere.push, vehicle, object, meeting == Meeting::Hard, set, grade);
    }
}

ContactGrade Probe(VehicleDcb* vehicle, ContactProbeSet* set, bool wheelsAlways) {
    for (int i = 0; i < set->count; ++i) {
        ContactProbe& probe = set->probes[i];
        probe.push = {};
        probe.hard = false;
        probe.gap = 0;
    }
    set->any_hard = false;
    set->hit = nullptr;
    ContactGrade grade = CONTACT_GROUND;
    if (!(vehicle->flags & DCB_CARRIED))
        for (int i = 0; i < set->count; ++i)
            if (set->probes[i].heeds_ground)
                ProbeGround(&set->probes[i], set, !wheelsAlways || i >= BODY_PROBES, wheelsAlways, &grade);
    vehicle->flags2 &= ~DCB2_PART_CONTACT;
    Sphere all = Surround(*set);
    for (int i = 0; i < vehicle->nearby_count; ++i) ProbeObject(vehicle, vehicle->nearby[i], all, set, &grade);
    return grade;
}

}   // namespace

ContactGrade veh_ProbeContacts(VehicleDcb* vehicle, ContactProbeSet* set) {
    return Probe(vehicle, set, /*wheelsAlways=*/false);
}
ContactGrade veh_ProbeContactSet(VehicleDcb* vehicle, ContactProbeSet* set) {
    return Probe(vehicle, set, /*wheelsAlways=*/true);
}

// --- Coming down on the body

static void PlayTumble(VehicleDcb* vehicle) {
    constexpr Fixed HEAVY = 0x4000, MEDIUM = 0x3000;
    uint8_t none = 0;
    uint8_t& latch = vehicle->vehicle_ai ? vehicle->vehicle_ai->sound_latch : none;
    Fixed speed = std::abs(vehicle->drive_speed);
    int slot = speed > HEAVY ? PROFILE_TUMBLE_HARD : speed > MEDIUM ? PROFILE_TUMBLE_MEDIUM : PROFILE_TUMBLE_SOFT;
    uint8_t bit = speed > HEAVY ? LATCH_TUMBLE_HARD : LATCH_TUMBLE;
    if (latch & bit) return;
    snd_Play3D(snd_GetObjectSound(vehicle, slot), vehicle->pose.position, vehicle);
    if (speed > MEDIUM) latch |= bit;
}

static void StartTumble(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body, int down, int up) {
    veh_ResetPhysicsState(vehicle);
    PlayTumble(vehicle);
    vehicle->overturned = true;
    FixedVec above = math_GetFixedAxisZ(body);
    double steepness = std::abs(math_GetFixedAxisX(body).z) / 65536.0;
    for (int i = 0; i < 4; ++i)
        if (touches[i])
            veh_AddImpulse(vehicle, i, 8000 + veh_ToInt(steepness * down), -above);
        else
            veh_AddImpulse(vehicle, i, 800 + veh_ToInt(steepness * up), above);
}

void veh_StartTumble(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body) {
    StartTumble(vehicle, touches, body, 3000, 1000);
}

void veh_StartTumbleWheeled(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body) {
    StartTumble(vehicle, touches, body, 1500, 700);
}

// --- Who sits in it

template <typename Act> static void ForOccupants(VehicleDcb* vehicle, Act act) {
    if (!game_Role.host) return;
    for (int slot = 0; slot <= SEAT_DRIVER; ++slot)
        if (PersonDcb* person = dcb_AsPerson(dcb_FromHandle(vehicle->occupants[slot])); person && person->item)
            act(person);
}

void veh_EjectOccupants(VehicleDcb* vehicle) {
    ASSERT(game_Role.host);
    ForOccupants(vehicle, [](PersonDcb* person) { dcb_ServerDismount(person); });
}

void veh_KillOccupants(VehicleDcb* vehicle) {
    ASSERT(game_Role.host);
    ForOccupants(vehicle, [](PersonDcb* person) {
        person->hit_animation = dcb_PickAnimation(person, HIT_ROUND, 2, 2);
        person->health = 0;
        dcb_ServerDismount(person);
    });
}
