// Seats: who sits where, who may, and how one gets in and out. The host decides; see also vehicles/, which fills a
// seat once it is granted.
#pragma once
#include "world/objects/dcb/dcb.h"

struct PersonDcb;
struct VehicleDcb;

int dcb_CountOccupants(const DCB* vehicle);      // people on it or on one of its children
bool dcb_IsInVehicle(const PersonDcb& person);   // or at a gun that rides on one: what happens to it happens to them
bool dcb_IsAtBoardingPoint(const VehicleDcb* vehicle);

// May it be boarded now? Needs a free seat; `person` may be null.
bool dcb_TryBoardVehicle(const DCB* person, VehicleDcb* vehicle);

// The seats of the vehicle that a person sits in, or of a vehicle, in the order in which keys select them: driver,
// gunners of its mounts, passengers. Returns how many; the lists hold up to SEATS_LISTED.
inline constexpr int SEATS_LISTED = 10;
int dcb_FindSeatVehicle(DCB* objects[SEATS_LISTED], int seats[SEATS_LISTED], DCB* personOrVehicle);

int dcb_FindFreeSeat(VehicleDcb* vehicle, const DCB* person);   // an occupant slot, -1 when there is none
// Where a person gets in: on their side of the hull, beside the seat that is free.
FixedVec dcb_FindDoor(const PersonDcb* person, VehicleDcb* vehicle);
bool dcb_RefusesUser(const DCB* vehicle, const DCB* person);

bool dcb_TakeSeat(PersonDcb* person, VehicleDcb* vehicle, int slot);   // leaves the old seat, empties the new one
bool dcb_BoardSeat(DcbHandle person, DcbHandle vehicle, int slot);     // from a message: both must live
void dcb_Dismount(PersonDcb* person, DCB* mount);
void dcb_ServerDismount(DCB* person);   // on the host; whatever it sits in

extern int32_t dcb_SeatBelt;   // not 0: a script keeps the local player in their seat

// What the local player asks of the server.
bool dcb_SwitchSeat(PersonDcb* player, int row);                // to a row of dcb_FindSeatVehicle's list
bool dcb_RequestLeaveVehicle(DCB* player, DCB* vehicle);        // false: not the local player
void dcb_SendSeatChange(DCB* person, int slot, DCB* vehicle);   // also for people whom AI or scripts move

// Using things: what the use key would take now. `atArmory` is the subject's flag DCB_AT_ARMORY.
struct UseTarget {
    DCB* object = nullptr;
    int point = 0;   // 1-based userpoint
};
bool dcb_FindUseTarget(const PersonDcb* subject, UseTarget* out, bool atArmory);

// True while somebody in this vehicle may not fire: a moving supply vehicle rearms.
bool obj_IsRadarVisible(const DCB* vehicle);
