/*
 * Decides who may sit where in vehicles and on guns, moves people in and out, and finds the seat
 * or armory that somebody can use. A seat change goes through dcb_SendSeatChange: the host runs
 * dcb_BoardSeat, which checks the request and calls dcb_TakeSeat, while a client only sends it. A
 * seating is recorded on both sides, as the person's mounted_on and as the vehicle's driver or
 * occupant handle, and the two must agree. The driver's and the gunner's slot share the driver
 * field; the slots below them are passengers.
 */
#include "world/objects/seats/seats.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/slots/guns.h"
#include "core/log/assert.h"
#include "core/text/names.h"
#include "game/role.h"
#include "hud/overlays/tips.h"
#include "hud/subject.h"
#include "input/input.h"
#include "net/client/requests.h"
#include "vehicles/move/seats.h"
#include "vehicles/physics/body/box.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>

static const DCB* Occupant(const VehicleDcb* vehicle, int slot) {
    // The handle alone is not enough: unless the person's own mounted_on points back here, the
    // seat counts as free.
    const DCB* occupant = dcb_FromHandle(vehicle->occupants[slot]);
    return occupant && occupant->item_index && occupant->mounted_on == vehicle ? occupant : nullptr;
}

// Goes by parents, not by seats, so that whoever mans a gun riding on the vehicle is counted with
// it.
int dcb_CountOccupants(const DCB* vehicle) {
    auto people = dcb_People();
    return static_cast<int>(std::count_if(people.begin(), people.end(), [&](const PersonDcb& person) {
        return person.item_index && person.parent && (person.parent == vehicle || person.parent->parent == vehicle);
    }));
}

bool dcb_IsInVehicle(const PersonDcb& person) {
    const DCB* mount = person.mounted_on;
    if (!mount) return false;
    // A gunner is in a vehicle only if the gun rides on one; a gun standing on the ground does not
    // count.
    if (person.mount_kind == MOUNT_GUNNER) return mount->parent && obj_IsVehicle(mount->parent);
    return !mount->item || obj_IsVehicle(mount);
}

bool dcb_IsAtBoardingPoint(const VehicleDcb* vehicle) {
    static constexpr Fixed REACH = 8 * FIXED_ONE;
    FixedPose home = vehicle->home_pose;
    // With a home parent the home pose is relative to it, so the boarding point travels along. A
    // dead parent has none.
    if (const DCB* parent = vehicle->home_parent) {
        if (parent->flags & DCB_DEAD) return false;
        dcb_LocalToWorld(&home, vehicle->home_pose, parent->pose);
    }
    int64_t dx = int64_t{vehicle->pose.position.x} - home.position.x;
    int64_t dy = int64_t{vehicle->pose.position.y} - home.position.y;
    // Height counts half, so the reach is 8 units sideways but 16 up or down. At 6 across and 10
    // up, 36 + 25 = 61 is within 64.
    int64_t dz = (int64_t{vehicle->pose.position.z} - home.position.z) / 2;
    // Testing each axis first keeps the squares below from overflowing for a vehicle far from
    // home.
    if (std::max({std::abs(dx), std::abs(dy), std::abs(dz)}) > REACH) return false;
    return dx * dx + dy * dy + dz * dz <= int64_t{REACH} * REACH;
}

// Offers the driver's seat first, then the gunner's, then the lowest free passenger slot; -1 if
// none is left. A driver's seat is skipped when the item lacks player control.
int dcb_FindFreeSeat(VehicleDcb* vehicle, const DCB*) {
    const ItemDef* item = vehicle->item;
    if (!item) return -1;
    if (item->seat_points[SEAT_DRIVER] && !vehicle->driver && item->attrib & ITEM_PLAYER_CONTROL) return SEAT_DRIVER;
    if (item->seat_points[SEAT_GUNNER] && !vehicle->driver) return SEAT_GUNNER;
    for (int slot = 0; slot < SEAT_DRIVER; ++slot)
        if (item->seat_points[slot] && !Occupant(vehicle, slot)) return slot;
    return -1;
}

// Gives a point beside the hull, on the side where the person stands and level along its length
// with the seat they would get. Without a free seat it lies abreast of the vehicle's origin.
FixedVec dcb_FindDoor(const PersonDcb* person, VehicleDcb* vehicle) {
    static constexpr Fixed BESIDE = 3 * FIXED_ONE / 4;
    int slot = dcb_FindFreeSeat(vehicle, person);
    const GpmUserpoint* seat =
        slot < 0 ? nullptr : modelgpm_GetUserpoint(vehicle->model, vehicle->item->seat_points[slot]);
    VehicleBox hull = veh_GetBox(vehicle);
    FixedMatrix level, inverse;
    // Yaw alone, so that a vehicle on a slope does not tilt the point up or down.
    math_AnglesToMatrix(&level, {vehicle->pose.position, vehicle->pose.yaw, 0, 0});
    math_InvertFixed(level, &inverse);
    FixedVec at, door;
    geo_TransformPoint(inverse, person->pose.position, &at);
    // Right is negative y. With hull.right at -1.5, a person at y = -4 gets a door at -2.25, three
    // quarters of a unit outside.
    at = {seat ? std::clamp(seat->position.x, hull.rear, hull.front) : 0,
          at.y < 0 ? hull.right - BESIDE : hull.left + BESIDE, 0};
    math_TransformFixed(level, at, &door);
    return door;
}

bool dcb_TryBoardVehicle(const DCB* person, VehicleDcb* vehicle) {
    static constexpr Fixed STILL = 16;   // moved less than this in a tick
    if (vehicle->flags & DCB_DEAD || !vehicle->model) return false;
    // The difference is taken in 64 bits, so distant positions cannot wrap round and pass as
    // still.
    auto still = [](Fixed now, Fixed before) { return std::abs(int64_t{now} - before) <= STILL; };
    bool stands = !(vehicle->flags & DCB_AIRBORNE) && still(vehicle->pose.position.x, vehicle->previous.position.x) &&
                  still(vehicle->pose.position.y, vehicle->previous.position.y);
    bool aboard = person && person->parent == vehicle;
    // Somebody already aboard may change seats on the move, and near its boarding point a vehicle
    // need not stand still. A free seat is needed in each case.
    return (aboard || stands || dcb_IsAtBoardingPoint(vehicle)) && dcb_FindFreeSeat(vehicle, person) >= 0;
}

int dcb_FindSeatVehicle(DCB* objects[SEATS_LISTED], int seats[SEATS_LISTED], DCB* personOrVehicle) {
    DCB* at = personOrVehicle;
    // A person on foot has no mount, which leaves nothing to list.
    if (at && dcb_AsPerson(at)) at = at->mounted_on;
    if (at && obj_IsAttrib20NonVehicle(at) && obj_IsVehicle(at->parent)) at = at->parent;
    if (!obj_IsVehicle(at)) return 0;
    int count = 0;
    auto add = [&](DCB* object, int seat) {
        // Seats beyond the arrays' size are dropped silently.
        if (count == SEATS_LISTED) return;
        objects[count] = object;
        seats[count++] = seat;
    };
    // Driver, guns, then passengers: dcb_SwitchSeat picks by row number, so a change of this order
    // changes which seat a row means. Taken seats are listed too.
    if (at->item->seat_points[SEAT_DRIVER]) add(at, SEAT_DRIVER);
    for (VehicleDcb& gun : dcb_Moving())
        if (gun.parent == at && obj_IsAttrib20NonVehicle(&gun) && gun.item->seat_points[SEAT_GUNNER])
            add(&gun, SEAT_GUNNER);
    for (int slot = 0; slot < SEAT_DRIVER; ++slot)
        if (at->item->seat_points[slot]) add(at, slot);
    return count;
}

bool dcb_RefusesUser(const DCB* vehicle, const DCB* person) {
    if (vehicle->flags & (DCB_DEAD | DCB_DISABLED)) return true;
    if (obj_IsVehicle(vehicle->parent) && vehicle->parent->flags & DCB_DISABLED) return true;   // a gun on it
    // Team 0 is neutral on either side: 1 and 2 refuse each other, 1 and 0 do not.
    return vehicle->team != 0 && person->team != 0 && vehicle->team != person->team;
}

// --- Getting in and out

static int MountKindOf(const ItemDef* item, int slot) {
    if (slot < SEAT_DRIVER) return MOUNT_PASSENGER;
    if (slot == SEAT_GUNNER) return MOUNT_GUNNER;
    // The kind matters again on leaving: dcb_Dismount gives up a gun for MOUNT_DRIVER but not for
    // MOUNT_DRIVER_ONLY.
    return item->attrib & ITEM_EWEAP ? MOUNT_DRIVER : MOUNT_DRIVER_ONLY;
}

// A vehicle, or a gun that rides on one.
static bool IsAboard(const DCB* mount) { return obj_IsVehicle(mount) || obj_IsVehicle(mount->parent); }

// Seats a person without asking about team, health or death; dcb_BoardSeat does that beforehand.
// Whoever holds the seat is put out.
bool dcb_TakeSeat(PersonDcb* person, VehicleDcb* vehicle, int slot) {
    if (slot < 0 || slot >= SEATS || !vehicle->item || !vehicle->item->seat_points[slot]) return false;
    // The old seat goes first, so if the seating below fails the person is left on foot. It also
    // means that someone retaking their own seat is no longer found as its holder.
    if (person->mounted_on) dcb_Dismount(person, person->mounted_on);
    DCB* holder = slot >= SEAT_DRIVER ? vehicle->driver : dcb_FromHandle(vehicle->occupants[slot]);
    if (PersonDcb* sitting = dcb_AsPerson(holder); sitting && sitting->mounted_on == vehicle)
        dcb_Dismount(sitting, vehicle);
    int seat = vehicle->item->seat_points[slot], kind = MountKindOf(vehicle->item, slot);
    bool seated = kind == MOUNT_GUNNER ? wpn_MountGun(person, vehicle, seat, /*force=*/true)
                                       : veh_AssignSeat(person, vehicle, seat, kind);
    if (!seated) return false;
    // dcb_CountOccupants relies on this link, and dcb_Dismount undoes it.
    person->parent = vehicle;
    person->control &= ~CONTROL_STANCE;   // it would be the gear, and a gunner stands
    // A gun on the ground keeps the controls of a person on foot.
    if (person == player_Local) inp_SetMode(IsAboard(vehicle) ? MODE_TANK : MODE_TROOP);
    if (slot == SEAT_DRIVER) person->pose.yaw = vehicle->pose.yaw;   // who drives steers by looking
    if (person == player_Local && slot == SEAT_DRIVER) {
        VehicleFamily family = hud_FamilyOf(vehicle->item);
        if (family == FAMILY_BOAT) mrclippy_OnEvent(TIP_BOAT);
        if (family == FAMILY_AIRCRAFT) mrclippy_OnEvent(TIP_HELICOPTER);
    }
    return true;
}

// Takes handles, and returns false if either no longer leads to a person or a vehicle.
bool dcb_BoardSeat(DcbHandle person, DcbHandle vehicle, int slot) {
    PersonDcb* who = dcb_AsPerson(dcb_FromHandle(person));
    VehicleDcb* what = dcb_AsVehicle(dcb_FromHandle(vehicle));
    if (!who || !what || !who->item || !what->item || slot < 0 || slot >= SEATS) return false;
    if ((who->flags | what->flags) & DCB_DEAD || who->health <= 0 || what->health <= 0) return false;
    bool taken =
        slot >= SEAT_DRIVER ? what->driver && what->driver != who : Occupant(what, slot) && Occupant(what, slot) != who;
    // In a network game a taken seat is refused. Otherwise dcb_TakeSeat puts the holder out.
    if (game_Role.network_game && taken) return false;
    return !dcb_RefusesUser(what, who) && dcb_TakeSeat(who, what, slot);
}

void dcb_Dismount(PersonDcb* person, DCB* mount) {
    // The vehicle's side is cleared before the person's mount is compared, so a leftover entry
    // goes even when the person sits elsewhere by now.
    if (VehicleDcb* vehicle = dcb_AsVehicle(mount)) {
        if (vehicle->driver == person) vehicle->driver = nullptr;
        std::replace(std::begin(vehicle->occupants), std::end(vehicle->occupants), dcb_HandleOf(person), DCB_NONE);
    }
    if (person->mounted_on != mount) return;
    VehicleDcb* gun = dcb_AsVehicle(mount);
    // Passengers have no gun to give back, and a driver has one only if the vehicle carries it.
    bool firesIt = person->mount_kind == MOUNT_GUNNER || (person->mount_kind == MOUNT_DRIVER && wpn_CarriesGun(gun));
    if (gun && firesIt) wpn_LeaveGun(person, gun);
    // From a gun that rides on a vehicle, the person is set down outside that vehicle. Leaving a
    // gun on the ground moves nobody here.
    if (IsAboard(mount)) veh_PlaceOutside(person, obj_IsVehicle(mount) ? mount : mount->parent);
    person->mounted_on = nullptr;
    person->mount_kind = MOUNT_NONE;
    person->seat = 0;
    person->flags &= ~DCB_MOUNTED;
    // A parent other than this mount is left alone.
    if (person->parent == mount) person->parent = nullptr;
    if (person == player_Local) inp_SetMode(MODE_TROOP);
    if (person == player_Local) mrclippy_OnEvent(TIP_SEAT_LEFT);
}

void dcb_ServerDismount(DCB* object) {
    ASSERT(game_Role.host);
    PersonDcb* person = dcb_AsPerson(object);
    if (game_Role.host && person && person->mounted_on) dcb_Dismount(person, person->mounted_on);
}

// --- Requests

bool dcb_SwitchSeat(PersonDcb* player, int row) {
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    // The list is built afresh, so a row counts for the seats as they are now. With a driver's
    // seat, one gun and two passenger seats, rows 0 to 3 are valid and row 1 names the gun, not
    // the hull.
    if (row < 0 || row >= dcb_FindSeatVehicle(objects, seats, player)) return false;
    dcb_SendSeatChange(player, seats[row], objects[row]);
    return true;
}

// While this is not 0 the local player's requests to leave are turned down. Seat changes and
// dcb_Dismount do not look at it.
int32_t dcb_SeatBelt = 0;

// True means that the request went out, not that the player has left.
bool dcb_RequestLeaveVehicle(DCB* player, DCB* vehicle) {
    if (player != player_Local || dcb_SeatBelt) return false;
    client_SendLeaveVehicle(player, vehicle);
    return true;
}

void dcb_SendSeatChange(DCB* person, int slot, DCB* vehicle) {
    // The host acts at once and drops the result, so a refused change goes unreported to the
    // caller.
    if (game_Role.host)
        dcb_BoardSeat(dcb_HandleOf(person), dcb_HandleOf(vehicle), slot);
    else
        client_SendBoardSeat(person, vehicle, slot);
}

// --- Using

// The slot that a use point stands for; -1 for none. An armory's point has no slot but can be used.
static int SlotOfPoint(const ItemDef* item, int point) {
    for (int slot = 0; slot < SEATS; ++slot)
        if (item->seat_points[slot] == point) return slot;
    return -1;
}

static bool IsTaken(const VehicleDcb* vehicle, int slot) {
    return slot >= SEAT_DRIVER ? vehicle->driver != nullptr : Occupant(vehicle, slot) != nullptr;
}

// The vehicle that an object is, or rides on as its gun does; null: none.
static const VehicleDcb* HullOf(const DCB* object) {
    return dcb_AsVehicle(obj_IsVehicle(object) ? object : obj_IsVehicle(object->parent) ? object->parent : nullptr);
}

// A step away from the hull, as near as one walks up to a door. The seats of a tank or a lorry lie deeper in it than
// one can reach, and so does the gunner's place in a helicopter.
static bool IsBeside(const PersonDcb* person, const VehicleDcb* vehicle) {
    // The hull's box in its own axes, widened by 2 units on the sides and below and 1 above. With
    // hull.front at 3, anyone less than 5 ahead is beside it.
    static constexpr Fixed STEP = 2 * FIXED_ONE, ARM = FIXED_ONE;
    VehicleBox hull = veh_GetBox(vehicle);
    FixedMatrix matrix;
    // The whole pose, unlike dcb_FindDoor, so that the box leans with the vehicle.
    math_AnglesToMatrix(&matrix, vehicle->pose);
    math_InvertFixed(matrix, &matrix);
    FixedVec at;
    geo_TransformPoint(matrix, person->pose.position, &at);
    bool along = at.x > hull.rear - STEP && at.x < hull.front + STEP;
    bool across = at.y > hull.right - STEP && at.y < hull.left + STEP;
    return along && across && at.z > hull.bottom - 2 * ARM && at.z < hull.top + ARM;
}

// Whoever walks up to a vehicle that nobody drives wants to drive it, wherever they stand.
static void PreferDriversSeat(const PersonDcb* person, UseTarget* target) {
    // Going through the hull lets a gun or a passenger seat as the nearest point still lead to the
    // wheel.
    const VehicleDcb* vehicle = HullOf(target->object);
    if (!vehicle || IsTaken(vehicle, SEAT_DRIVER) || dcb_RefusesUser(vehicle, person)) return;
    if (!(vehicle->item->attrib & ITEM_PLAYER_CONTROL)) return;
    if (int point = vehicle->item->seat_points[SEAT_DRIVER]) *target = {const_cast<VehicleDcb*>(vehicle), point};
}

// Searches the points of the objects near the subject and keeps the nearest that can be used: an
// armory's when atArmory is set, otherwise a free seat's. Returns false with an empty target if
// there is none.
bool dcb_FindUseTarget(const PersonDcb* subject, UseTarget* out, bool atArmory) {
    static constexpr int64_t REACH = 5 * FIXED_ONE / 2;
    int64_t best = INT64_MAX;
    *out = {};
    for (int i = 0; i < subject->nearby_count; ++i) {
        DCB* object = subject->nearby[i];
        if (!object->item || object->flags & DCB_DEAD || dcb_RefusesUser(object, subject)) continue;
        const VehicleDcb *vehicle = dcb_AsVehicle(object), *hull = HullOf(object);
        // Measured against the hull even when the object is a gun on it.
        bool beside = !atArmory && hull && IsBeside(subject, hull);
        FixedMatrix matrix;
        dcb_BuildMatrix(&matrix, object);
        for (int n = 1; const GpmUserpoint* point = modelgpm_GetUserpoint(object->model, n); ++n) {
            int slot = SlotOfPoint(object->item, n);
            if (atArmory ? !name_Same(point->name, "armory") : slot < 0 || !vehicle || IsTaken(vehicle, slot)) continue;
            FixedVec place;
            math_TransformFixed(matrix, point->position, &place);
            FixedVec d = place - subject->pose.position;
            int64_t square = int64_t{d.x} * d.x + int64_t{d.y} * d.y + int64_t{d.z} * d.z;
            // Squares are compared to spare the root. A point 2 units off passes, as 4 is below
            // 6.25; one 3.5 off passes only for a person beside the hull. On a tie the first one
            // found stays.
            if (square >= best || (!beside && square >= REACH * REACH)) continue;
            best = square;
            *out = {object, n};
        }
    }
    // This overrides the nearest seat, so it has to come after the search.
    if (out->object && !atArmory) PreferDriversSeat(subject, out);
    return out->object != nullptr;
}

bool obj_IsRadarVisible(const DCB* vehicle) {
    // True only for an object attached to a parent with ITEM2_FARP that is neutral or of the same
    // team; without a parent it is false.
    const DCB* parent = vehicle->parent;
    return vehicle->flags & DCB_MOVED && parent && parent->item && parent->item->attrib2 & ITEM2_FARP &&
           (parent->team == 0 || parent->team == vehicle->team);
}
