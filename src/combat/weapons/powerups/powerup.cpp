#include "combat/weapons/powerups/powerup.h"
#include "audio/game/named.h"
#include "audio/game/sound.h"
#include "audio/voices/voices.h"
#include "combat/player/hands/drop.h"
#include "combat/player/player.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/actions.h"
#include "core/log/log.h"
#include "game/ticks.h"
#include "net/client/client.h"
#include "net/codecs/compact.h"
#include "net/codecs/replication.h"
#include "net/messages/message.h"
#include "server/senders.h"
#include "world/env/environment.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <bit>
#include <cstdlib>

static constexpr int PRESENT = -1, WITHOUT_LIMIT = -1;   // a countdown; respawns that are left
static constexpr int MOST = 0x7FFF;                      // of health, mana or rounds
static constexpr int FIRST_FILE_CLASS = 11;              // of ammunition; those before it are built in
static constexpr int REFUSAL_TICKS = 3 * TICKS_PER_SECOND;
static constexpr uint32_t REFUSAL_KEY = obj_Tag("pwrp");
static constexpr Fixed ARM = FIXED_ONE / 2, BODY_HEIGHT = 2 * FIXED_ONE;

// Binding

static void StartIdleEffect(DCB* object) {
    PowerupState& state = object->powerup;
    if (!state.idle_particle) return;
    FixedPose at = object->pose;
    FixedVec direction;
    bool atPoint = wpn_GetUserpointPose(&at, &direction, object, object->model, state.idle_point);
    state.idle_effect = ptl_SpawnStockEffect(object, atPoint ? &direction : nullptr, at.position, state.idle_particle);
}

static void Bind(DCB* object, PowerupDef* def) {
    const ItemDef* item = object->item;
    ptl_StopEffect(object->powerup.idle_effect);
    object->move = powerup_RespawnTick;
    object->powerup = {.def = def,
                       .pickup_action = def->pickup_action,
                       .respawn_action = def->respawn_action,
                       .countdown = PRESENT,
                       .respawns_left = def->max_respawns > 0 ? def->max_respawns - 1 : WITHOUT_LIMIT,
                       .effect_point = static_cast<uint8_t>(wpn_FindUserpointIndex(object->model, "EFFECT")),
                       .idle_particle = item->idle.number,
                       .idle_point = item->idle.mask ? std::countr_zero(item->idle.mask) + 1 : -1};
    StartIdleEffect(object);
}

static bool IsWeaponPickup(const DCB* object) { return object->item->weapon_id != WEAPON_NONE; }

void powerup_BindObject(DCB* object) {
    if (IsWeaponPickup(object)) {
        object->weapon_id = static_cast<uint8_t>(object->item->weapon_id);
        return Bind(object, powerup_GetWeaponPickup(object->weapon_id));
    }
    if (PowerupDef* def = powerup_FindByName(object->item->powerup)) return Bind(object, def);
    log_Problem("%s is the powerup \"%s\", which powerup.def does not have", object->item->name, object->item->powerup);
    dcb_KillObject(object);
}

// Of those that are there when a mission starts, only the weapons are known by now.
void powerup_InitObject(DCB* object) {
    if (!object->item) return;
    if (IsWeaponPickup(object) || powerup_FindByName(object->item->powerup)) powerup_BindObject(object);
}

void powerup_BindAll() {
    auto bind = [](DCB& object) {
        if (object.item && (object.item->attrib & ITEM_POWERUP)) powerup_BindObject(&object);
    };
    std::ranges::for_each(dcb_Moving(), bind);
    std::ranges::for_each(dcb_Static(), bind);
    for (int id = 1; id < WEAPONS_MOST; ++id)   // any weapon may be dropped
        if (const WeaponDef* weapon = wpn_GetDef(id); weapon && weapon->pickup_type)
            dcb_EnableItemType(itm_FindById(weapon->pickup_type));
}

static void Hide(DCB* object) {
    object->model = nullptr;
    ptl_KillEffect(object->powerup.idle_effect);
    object->powerup.idle_effect = {};
    attach_FreeLights(object);
}

void powerup_RestoreObject(DCB* object) {
    PowerupState saved = object->powerup;
    powerup_BindObject(object);
    if (!object->item) return;
    object->powerup.countdown = saved.countdown;
    object->powerup.respawns_left = saved.respawns_left;
    if (saved.countdown > 0) Hide(object);
}

// Coming back

static void Run(ActionDef* action, DCB* object, DCB* picker) {
    if (action && action->powerup_function) action->powerup_function(action, object, picker);
}

static void PlaySoundAndEffect(const ActionDef* action, DCB* owner, FixedVec at) {
    act_PlaySound(action, owner, at);
    if (action->particle) ptl_SpawnStockEffect(owner, /*direction=*/nullptr, at, action->particle);
    server_SendPlacedEffect(at, action->particle, action->soundset);
}

void powerup_respawn(ActionDef* action, DCB* object, DCB*) {
    if (!object || !object->item) return;
    object->model = object->item->models[0];
    FixedPose at = object->pose;
    wpn_GetUserpointPose(&at, /*direction=*/nullptr, object, object->model, object->powerup.effect_point);
    PlaySoundAndEffect(action, object, at.position);
    attach_CreateObjectLights(object);
}

// A dropped weapon comes with a speed. It turns flat while it falls, and lies on what is below it; its time begins.
static void Fall(DCB* weapon) {
    static constexpr Fixed HALF_THICKNESS = FIXED_ONE / 24;
    static constexpr Angle TURN = ANGLE_QUARTER / 20;   // a tick
    static constexpr Fixed SINKS = FIXED_ONE / 32;      // likewise, 2 m/s
    FixedVec above = weapon->pose.position + FixedVec{0, 0, FIXED_ONE / 2}, &at = weapon->pose.position;
    weapon->velocity.z -= GRAVITY;
    if (envState.waterLevel && at.z < envState.waterLevel) weapon->velocity.z = std::max(weapon->velocity.z, -SINKS);
    at = at + weapon->velocity;
    weapon->pose.roll = std::min(weapon->pose.roll + TURN, ANGLE_QUARTER);
    Fixed ground = sim_TraceSegment({at.x, at.y, above.z}, weapon, /*hit=*/nullptr, /*noTerrain=*/false);
    if (at.z > ground + HALF_THICKNESS) return;
    at.z = ground + HALF_THICKNESS;
    weapon->pose.roll = ANGLE_QUARTER;
    weapon->velocity = {};
    weapon->placed = 1;
}

void powerup_Event(DCB* object, int code, int) {
    if (code == EVENT_THINK && object->placed && game_Role.host) server_SendObjectDelete(object);
}

static bool Touches(const PersonDcb* person, const DCB* object, Fixed arm = ARM) {
    FixedVec way = object->pose.position - person->pose.position;
    Fixed reach = object->size + arm;
    return way.z > -reach && way.z < BODY_HEIGHT && math_Length2D(way.x, way.y) < reach;
}

static bool CanTake(const PersonDcb* person) {
    return (person->flags & DCB_PLAYER) && !(person->flags & (DCB_DEAD | DCB_HIDDEN));
}

static bool Heals(const PowerupDef& def) { return def.hp > 0 || def.hp == POWERUP_ALL; }
static bool IsTooHealthyFor(const PowerupDef& def, const DCB* picker) {
    return Heals(def) && picker->health >= dcb_GetMaxHealth(picker);
}

static bool HasUse(const DCB* picker, const PowerupDef& def) {
    return !(def.weapon > 0 && wpn_IsAmmoFull(picker, def.weapon)) &&
           !(def.allammo && wpn_IsAmmoFull(picker, ALL_WEAPONS)) && !IsTooHealthyFor(def, picker);
}

// Whether players are at its place who would all leave it lying: it would come back in the face of whoever lies there.
static bool IsInTheWay(const DCB* object) {
    constexpr Fixed VIEW = 3 * FIXED_ONE / 2;
    bool anybody = false;
    for (const PersonDcb& person : dcb_People()) {
        if (!CanTake(&person) || !Touches(&person, object, VIEW)) continue;
        if (HasUse(&person, *object->powerup.def)) return false;
        anybody = true;
    }
    return anybody;
}

// It is back in the tick in which its countdown ends: at 0, somebody who stands on it would take it unseen.
void powerup_RespawnTick(DCB* object) {
    PowerupState& state = object->powerup;
    if (object->velocity != FixedVec{}) Fall(object);
    if (!game_Role.host || state.respawns_left == 0 || state.countdown == PRESENT) return;
    if (--state.countdown > 0) return;
    if (IsInTheWay(object)) {
        state.countdown = 1;
        return;
    }
    state.countdown = PRESENT;
    Run(state.respawn_action, object, object);
    StartIdleEffect(object);
    obj_SendState(object, SYNC_WORLD_UPDATE, DELIVER_SECOND);
    if (state.respawns_left > 0) --state.respawns_left;
}

// Taking. Each step returns false when they have no use for it, and the powerup stays.

static bool GiveWeapon(const PowerupDef& def, DCB* object, DCB* picker) {
    if (def.weapon <= 0) return true;
    if (wpn_IsAmmoFull(picker, def.weapon)) return false;
    object->weapon_id = static_cast<uint8_t>(def.weapon);
    player_WalkOver(picker, object);
    server_GivePickedWeapon(object, picker);
    return true;
}

static void TopUp(DCB* picker) {
    if (WeaponSlot* slots = wpn_SlotsOf(picker)) wpn_TopUpRounds(slots, picker);
}

static bool GiveAllAmmo(const PowerupDef& def, DCB* picker) {
    if (!def.allammo) return true;
    if (wpn_IsAmmoFull(picker, ALL_WEAPONS)) return false;
    TopUp(picker);
    return true;
}

static void SoundRefusal(const DCB* picker) {
    if (picker == player_Local && snd_StartCooldown(REFUSAL_KEY, REFUSAL_TICKS)) snd_Play2D(snd_Named.pup_empty);
}

static bool GiveHealth(const PowerupDef& def, DCB* picker) {
    if (IsTooHealthyFor(def, picker)) {
        SoundRefusal(picker);
        return false;
    }
    if (!Heals(def)) return true;
    if (def.hp == POWERUP_ALL)
        dcb_TopUpHealth(picker);
    else
        picker->health = static_cast<int16_t>(std::min<int64_t>(int64_t{picker->health} + def.hp, MOST));
    return true;
}

static void GiveRounds(const PowerupDef& def, DCB* picker) {
    auto amount = [](int value) { return value == POWERUP_ALL ? MOST : value; };
    if (def.mana && picker->mana >= 0) wpn_AddAmmo(amount(def.mana), CLASS_MANA, picker);
    for (int id = FIRST_FILE_CLASS; id <= ammoclass_GetCount(); ++id)
        if (int rounds = def.ammo[static_cast<size_t>(id)]) wpn_AddAmmo(amount(rounds), id, picker);
}

void powerup_pickup(ActionDef* action, DCB* object, DCB* picker) {
    if (!picker || !object || !object->powerup.def || object->powerup.countdown > 0) return;
    PowerupState& state = object->powerup;
    const PowerupDef& def = *state.def;
    if (!GiveWeapon(def, object, picker) || !GiveAllAmmo(def, picker) || !GiveHealth(def, picker)) return;
    GiveRounds(def, picker);
    if (def.weapon <= 0) server_GivePickedWeapon(object, picker);   // their own program takes the rest, too
    act_ShowText(action, picker);
    PlaySoundAndEffect(action, picker, picker->pose.position);
    Hide(object);
    if (def.respawn_time > 0 && state.respawns_left)
        state.countdown = std::min(def.respawn_time, INT32_MAX / TICKS_PER_SECOND) * TICKS_PER_SECOND;
    else
        return server_SendObjectDelete(object);
    obj_SendState(object, SYNC_WORLD_UPDATE, DELIVER_SECOND);
}

void powerup_RunPickup(DCB* picker, DCB* object) { Run(object->powerup.pickup_action, object, picker); }

void powerup_TouchNearby(PersonDcb* person) {
    if (!CanTake(person)) return;
    for (int i = person->nearby_count - 1; i >= 0; --i) {   // backwards: what is taken may leave the list
        DCB* object = i < person->nearby_count ? person->nearby[i] : nullptr;
        if (!object || !object->powerup.def || !Touches(person, object)) continue;
        if (game_Role.host)
            powerup_RunPickup(person, object);
        else if (object->powerup.countdown == PRESENT && IsTooHealthyFor(*object->powerup.def, person))
            SoundRefusal(person);   // of what they get the host tells them
    }
}

// --- On a client

void powerup_TakeFromHost(DCB* object, PersonDcb* picker) {
    const PowerupDef& def = *object->powerup.def;
    if (def.weapon > 0) {
        object->weapon_id = static_cast<uint8_t>(def.weapon);
        player_WalkOver(picker, object);
    }
    if (def.allammo) TopUp(picker);
    GiveRounds(def, picker);
    if (object->powerup.pickup_action) act_ShowText(object->powerup.pickup_action, picker);
}

// | 1: it is away, 2: it was dropped; 1 | dropped: place, 3 x 2, from the update's origin |
struct PowerupNetState {
    enum Bit : uint8_t { AWAY = 0x1, DROPPED = 0x2 };
    uint8_t bits = 0;
    uint16_t place[3] = {};
    size_t Size() const { return bits & DROPPED ? 7 : 1; }
    void Describe(auto& fields) {
        fields.U8(bits);
        if (bits & DROPPED)
            for (uint16_t& axis : place) fields.U16(axis);
    }
};

static PowerupNetState Describe(const DCB& object) {
    PowerupNetState state;
    if (object.powerup.countdown > 0) state.bits |= PowerupNetState::AWAY;
    if (!object.placed) return state;
    state.bits |= PowerupNetState::DROPPED;
    FixedVec way = object.pose.position - net_WorldOrigin;
    state.place[0] = net_PackValue16(way.x);
    state.place[1] = net_PackValue16(way.y);
    state.place[2] = net_PackValue16(way.z);
    return state;
}

static void Follow(DCB* object, const PowerupNetState& state) {
    bool away = state.bits & PowerupNetState::AWAY, wasAway = object->powerup.countdown > 0;
    if (state.bits & PowerupNetState::DROPPED) {
        FixedVec way{net_UnpackValue16(state.place[0]), net_UnpackValue16(state.place[1]),
                     net_UnpackValue16(state.place[2])};
        object->pose.position = client_State.world_origin + way;
        object->pose.roll = ANGLE_QUARTER;
        object->velocity = {};
        object->placed = 1;
    }
    if (away == wasAway) return;
    object->powerup.countdown = away ? 1 : PRESENT;
    if (away) return Hide(object);
    object->model = object->item->models[0];
    attach_CreateObjectLights(object);
    StartIdleEffect(object);
}

int powerup_NetSync(NetSyncRecord* record) {
    if (record->kind != SYNC_WORLD_UPDATE) return -1;
    if (record->mode == SYNC_SERVER_WRITES) {
        PowerupNetState state = Describe(*record->object);
        net_WriteMessage(record->out, state);
        return 0;
    }
    if (record->mode != SYNC_CLIENT_READS) return -1;
    size_t left = record->in->Left();
    auto state = net_ReadMessage<PowerupNetState>(record->in);
    if (left < state.Size()) {
        record->in->Fail();
        return -1;
    }
    if (record->object && record->object->item) Follow(record->object, state);
    return 0;
}
