// What a vehicle touches. A core describes the vehicle as a set of spheres; the probe tests each against the ground and
// the objects near the vehicle, and says how it gets out of what it touches and how steep the worst contact is.
#pragma once
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/body/spin.h"

inline constexpr int PROBES_MOST = 19;   // a tank's

enum ContactGrade {
    CONTACT_GROUND = 0,   // or nothing at all
    CONTACT_SLIPS = 1,    // steeper than the item's slip_slope
    CONTACT_SLOWS = 2,    // steeper than halfway from slip_slope to max_slope
    CONTACT_STOPS = 3,    // steeper than max_slope, or an object
};

struct ContactProbe {
    FixedVec centre;
    Fixed radius = 0;
    bool heeds_ground = true;
    // The answers.
    FixedVec push;       // moves it out
    bool hard = false;   // it met a slope or an object that is steeper than max_slope
    Fixed gap = 0;       // to the ground below it; 0 when it touches
};

struct ContactProbeSet {
    ContactProbe probes[PROBES_MOST];
    int count = 0;
    int32_t cos_slip = 0, cos_max = 0;   // of the item's slopes, 2.22
    // The answers.
    bool any_hard = false;
    DCB* hit = nullptr;   // the object that it ran into
};

void veh_SetSlopes(ContactProbeSet* set, const ItemDef& item);
// The ends of the hull, which reach farther than the wheels: the corners, and the middle, where a trunk or a post would
// slip in between the wheels. They come last, and only push it out of objects: on the ground the wheels are enough. The
// smaller `corner`, a radius, the sooner a post stops it instead of turning it aside.
void veh_AddBumpers(ContactProbeSet* set, const VehicleBox& box, const FixedMatrix& body, Fixed corner);

// The two differ in the spheres that they test against the ground: the first leaves out all that are clear of it (as
// helicopters, boats and the legacy model want it), the second only those of the body.
ContactGrade veh_ProbeContacts(VehicleDcb* vehicle, ContactProbeSet* set);
ContactGrade veh_ProbeContactSet(VehicleDcb* vehicle, ContactProbeSet* set);

// The vehicle comes down on its body: the corners that touch are pushed down, the others up.
void veh_StartTumble(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body);   // tracked vehicles
void veh_StartTumbleWheeled(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body);

// On the host only.
void veh_EjectOccupants(VehicleDcb* vehicle);
void veh_KillOccupants(VehicleDcb* vehicle);
