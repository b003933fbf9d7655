// Things that break: what has "hp" and no class of its own becomes its husk when its health is used up.
#pragma once
#include "core/math/fixed.h"

struct DCB;

void obj_ThingEvent(DCB* thing, int code, int argument);   // their event function

// An explosion at a place, on this machine: particles, sound and, on the host, the blast. `ammo` is the index of the
// ammunition that defines it. The host announces one with server_SendExplosion, which ends here.
void dcb_SpawnExplosion(DCB* source, FixedVec place, int ammo);
void dcb_SpawnExplosionSmall(DCB* source, FixedVec place, int ammo);   // only seen and heard
