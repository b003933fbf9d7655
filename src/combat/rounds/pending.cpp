// PENDING: the weapons' side of ordnance. These give way to the real ones.
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/mounts/launch.h"

[[gnu::weak]] void wpn_PlaceThrownObject(DCB*, Round*) {}
[[gnu::weak]] void wpn_DetonateOwnerSatchels(const DCB*) {}
[[gnu::weak]] DCB* wpn_FindHeatSeekTarget(DCB*) { return nullptr; }
