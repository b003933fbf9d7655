#include "combat/wounds/things.h"
#include "audio/game/sound.h"
#include "combat/rounds/explosions.h"
#include "combat/weapons/ammo/impact.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/role.h"
#include "game/ticks.h"
#include "server/senders.h"
#include "vehicles/move/wrecks.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "worldrender/particles/particles.h"

// Nobody gets out of a house that comes down.
static void BuryWhoIsInside(const DCB* house) {
    if (!house->model) return;
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, house);
    const auto& [low, high] = house->model->collision.bounds;
    FixedBox box{house->pose.position, house->pose.position};
    for (int corner = 0; corner < 8; ++corner) {
        FixedVec at;
        math_TransformFixed(
            matrix, {corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z}, &at);
        box = {sim_BoxOf(box.min, at).min, sim_BoxOf(box.max, at).max};
    }
    server_ClearBox(box.min, box.max);
}

static void Break(DCB* thing) {
    FixedVec middle;
    dcb_GetCenterPoint(&middle, thing);
    ptl_DetachObjectEffect(thing);
    if (thing->item->kind == KIND_BUILDING) BuryWhoIsInside(thing);
    thing->hidden_parts = 0;   // they were those of the whole model
    veh_OnDestroyed(thing, DESTROY_LOUD);
    if (!thing->husk_model) thing->flags |= DCB_HIDDEN;
    if (thing->item->kz > 0)
        rounds_QueueExplosionHost(ammo_GetDef(wpn_NamedAmmo.kz_MItemBlast), middle, thing, thing->weapon_stat,
                                  thing->item->kz);
    if (game_Role.host) server_SendObjectDamage(thing);
}

void obj_ThingEvent(DCB* thing, int code, int) {
    if (code == EVENT_THINK) thing->think = TICKS_PER_SECOND;
    if (thing->health > 0 || thing->flags & DCB_DEAD) return;
    if (code == EVENT_ROUND || !thing->killer) thing->killer = thing->last_attacker;
    Break(thing);
}

void dcb_SpawnExplosionSmall(DCB*, FixedVec place, int ammo) {
    ammo_ImpactEffect(ammo_GetDef(ammo), TAG_OBJECT, {place});
}

void dcb_SpawnExplosion(DCB* source, FixedVec place, int ammo) {
    dcb_SpawnExplosionSmall(source, place, ammo);
    const AmmoDef* def = ammo_GetDef(ammo);
    ammo_Scorch(*def, place);
    DCB* owner = source && source->carrier ? source->carrier : source;   // who placed the charge answers for it
    rounds_QueueExplosion(def, {place, source ? source->pose.yaw : 0}, owner, /*target=*/nullptr,
                          source ? source->weapon_stat : uint16_t{0});
}
