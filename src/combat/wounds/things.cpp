#include "combat/wounds/things.h"
#include "audio/game/sound.h"
#include "combat/rounds/explosions.h"
#include "combat/weapons/ammo/impact.h"
#include "game/ticks.h"
#include "server/senders.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/rules.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/particles.h"

static void ShowBreaking(DCB* thing, FixedVec middle) {
    const ItemEffect& effect = thing->item->particledeath;
    if (effect.mask)
        ptl_SpawnAtUserpoints(thing, thing->model, effect.mask, effect.number);
    else
        ptl_SpawnStockEffect(thing, nullptr, middle, effect.number);
    snd_Play3DDelayed(thing->item->sounddeath, middle, nullptr);
}

static void Break(DCB* thing) {
    FixedVec middle;
    dcb_GetAimPoint(&middle, thing);
    ShowBreaking(thing, middle);
    dcb_ForgetRenderEffects(thing);
    ptl_DetachObjectEffect(thing);
    thing->flags |= DCB_DEAD | DCB_WRECK;
    if (!thing->husk_model) thing->flags |= DCB_HIDDEN;
    thing->hidden_parts = 0;   // they were those of the whole model
    thing->death_tick = thing->husk_fade_start = game_TickCount;
    thing->husk_fade_delay = thing->item->destroy_timing[0];
    if (thing->item->kz > 0)
        rounds_QueueExplosionHost(ammo_GetDef(ammo_FindByName("kz_MItemBlast")), middle, thing, thing->weapon_stat,
                                  thing->item->kz);
    if (game_Rules.host) server_SendObjectDamage(thing);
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
    if (place.z - polytrn_GetGroundHeight(place.x, place.y) < FIXED_ONE)
        polytrn_AddScorch(place.x, place.y, def->scorch_id);
    DCB* owner = source && source->carrier ? source->carrier : source;   // who placed the charge answers for it
    rounds_QueueExplosion(def, {place, source ? source->pose.yaw : 0}, owner, nullptr,
                          source ? source->weapon_stat : uint16_t{0});
}
