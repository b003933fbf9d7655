// What the files of this folder share: the pieces that fly off, and what all wrecks ask about themselves.
#pragma once
#include "world/objects/classes/classes.h"

struct SndTrigSet;

// One part of the model flies off as its item's debris type has it. False: by chance it stays on.
bool veh_ThrowPiece(DCB* object, const GpmModel& model, int part, bool quiet);
Fixed veh_DrawKick();   // how a burst lifts a vehicle

GpmModel* veh_GetWreckModel(const DCB* object);   // the husk, if it has one
bool veh_IsSunk(const DCB* object);               // all of it is under water
MotionFunction veh_GetRestMotion(const DCB* object);
void veh_Blast(DCB* object, int ammo);   // as large as its item says; on the host
void veh_BlastAtPoints(DCB* object);     // at the points "KZ" of its model
void veh_KillCrew(DCB* vehicle);         // passengers too, and whoever mans its guns; on the host
void veh_StartHusk(DCB* object);         // it shows its husk from now on
void veh_PlayWreckSound(DCB* wreck, int slot, SndTrigSet* stock,
                        FixedVec place);     // its profile's ProfileSlot, or that
float veh_GetBlastSize(const DCB* object);   // metres
