#include "missions/save/categories.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/powerups/powerup.h"
#include "missions/events/orders.h"
#include "missions/save/format.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "worldrender/particles/particles.h"

static constexpr size_t EFFECT_RUNS_AT = 1172;

int save_Powerup(DCB* object, SaveObjectRecord*, int mode) {
    if (mode == MODE_RESTORE) powerup_RestoreObject(object);
    return 1;
}

int save_Helicopter(DCB* object, SaveObjectRecord*, int mode) {
    if (mode == MODE_RESTORE && object->item->attrib & ITEM_AIDATA && !object->ai) mission_AllocAiRecord(object);
    return 1;
}

// Its rounds and its heat come after this, and whoever operates it once all have their places.
int save_Gun(DCB* object, SaveObjectRecord*, int mode) {
    VehicleDcb* gun = dcb_AsVehicle(object);
    if (mode == MODE_RESTORE && gun) wpn_SetupGun(gun);
    return 1;
}

int save_Explosive(DCB* object, SaveObjectRecord*, int mode) {
    if (mode == MODE_RESTORE) object->placed = 1;
    return 1;
}

int save_Marker(DCB* object, SaveObjectRecord* record, int mode) {
    MarkerDcb* marker = dcb_AsMarker(object);
    if (!marker) return 0;
    uint8_t& runs = record->bytes[EFFECT_RUNS_AT];
    if (mode == MODE_SAVE) runs = ptl_IsEffectLive(marker->effect);
    if (mode == MODE_RESTORE && runs) order_StartEffect(marker);
    return 1;
}
