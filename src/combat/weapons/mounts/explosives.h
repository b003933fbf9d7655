// Placed explosives: satchels, claymores and mines. Each is thrown as a round and becomes a moving object where it
// lands; its `carrier` is the one who threw it. How they fly and go off is in combat/rounds/ordnance/.
#pragma once
#include "world/objects/dcb/dcb.h"

struct MissionArea;
struct OrdnancePlacedMessage;
struct Round;
struct VehicleDcb;

// Indexes of the ammunition that the program itself asks for; 0 where "ammo.def" lacks one.
struct NamedAmmo {
    int satchel = 0, satchelboom = 0;
    int claymore = 0, claymoreshrapnel = 0, claymorekillzone = 0;
    int AV_Mine = 0, AV_Minekillzone = 0;
    int kz_OrganicBlast = 0, kz_MItemBlast = 0;
    int fragment = 0;
};
extern NamedAmmo wpn_NamedAmmo;
void wpn_FindNamedAmmo();   // by wpn_ResolveMissionRefs

// `destination` is a free record of the moving pool. The round is over with its next update.
void wpn_PlaceThrownObject(DCB* destination, Round* round);
void server_SendOrdnancePlaced(const DCB* charge);                    // on the host, after that
void client_OnOrdnancePlaced(const OrdnancePlacedMessage& message);   // checks all that it names

bool wpn_IsPlacedCharge(const VehicleDcb& object);
void wpn_DeleteOwnerExplosives(const DCB* owner);   // on all machines: they are removed, or come back
void wpn_DetonateOwnerSatchels(const DCB* owner);
bool wpn_SatchelInArea(const MissionArea& area);
