// Single objects: their end, doors, seats, explosions, flags, and what is picked up. On the host the server's own
// objects are the truth, and its messages do not come here.
#include "net/client/world/objects.h"
#include "audio/banks/bank.h"
#include "audio/game/sound.h"
#include "combat/player/aim/goals.h"
#include "combat/player/hands/drop.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/player.h"
#include "combat/rounds/flight/damage.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/slots/slots.h"
#include "combat/wounds/things.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/codecs/replication.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/traces.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/particles/particles.h"

static DCB* FindObject(uint16_t handle) {
    DCB* object = game_Role.host ? nullptr : dcb_FromHandle(handle);
    return object && object->item ? object : nullptr;
}

// --- Ends

// Without its player the mission cannot go on.
void client_OnObjectDeleted(const ObjectDeletedMessage& message) {
    DCB* object = FindObject(message.object);
    if (!object) return;
    if (object == player_Local) {
        game_ExitReason = EXIT_DISCONNECTED;
        return;
    }
    bool isGoal = gametype_IsFlagItem(object->item->id) && object == player_Goals.selected &&
                  gametype_HasFlags(game_Start.game_type);
    dcb_KillObject(object);
    if (isGoal) player_UpdateNearestGoal();
}

static void End(DCB* object, int value, int argument) {
    object->health = 0;
    if (object->flags & DCB_DEAD) return;
    PersonDcb* person = dcb_AsPerson(object);
    if (person) person->hit_animation = value;
    rounds_GetDamageInfo()->part = value;
    if (object->on_event) object->on_event(object, EVENT_KILLED, person ? argument & ~1 : argument);
}

void client_OnObjectDied(const ObjectDiedMessage& message) {
    DCB* object = FindObject(message.object);
    if (!object) return;
    End(object, message.value, 0);
    if (object == player_Local) player_LeaveZoom();
}

void obj_ApplyNetEvent(uint16_t handle, int value, int argument) {
    if (DCB* object = FindObject(handle)) End(object, value, argument);
}

void client_OnObjectEvent(const ObjectEventMessage& message) { obj_ApplyNetEvent(message.object, message.value, 0); }

void client_OnObjectState(const ObjectStateMessage& message) {
    if (!game_Role.host) net_DecodeServerState(message.record);
}

void client_OnObjectRecord(const ObjectRecordMessage& message) {
    if (!game_Role.host) net_DecodeServerState(message.record);
}

// --- Explosions and effects

void client_OnExplosion(const ExplosionMessage& message) {
    DCB* source = FindObject(message.source);
    if (game_Role.host || !ammo_GetDef(message.type)) return;
    if (message.kind == 0) dcb_SpawnExplosion(source, message.position, message.type);
    if (message.kind == 2) dcb_SpawnExplosionSmall(source, message.position, message.type);
}

void client_OnPlacedEffect(const PlacedEffectMessage& message) {
    if (game_Role.host) return;
    if (message.effect)
        ptl_SpawnStockEffect(/*owner=*/nullptr, /*direction=*/nullptr, message.position, message.effect);
    snd_Play3DAt(snd_FindSound(message.sound), message.position);
}

// --- Doors

// Those that they have not seen break themselves. Before they have come in nobody looks on.
static void BreakParts(DCB* object, uint32_t parts) {
    if (client_State.entered)
        for (int part = 0; part < 32; ++part)
            if (parts >> part & 1) dcb_BreakPart(object, part, /*direction=*/{}, object->pose.position);
    object->hidden_parts |= parts;
    glass_MarkBroken(object, /*breaks=*/0);
}

void client_OnDoor(const DoorMessage& message) {
    DCB* door = FindObject(message.door);
    auto parts = static_cast<uint32_t>(message.state & 0xFFFF);
    if (door && message.part == DoorMessage::PARTS_0_TO_15) return BreakParts(door, parts);
    if (door && message.part == DoorMessage::PARTS_16_TO_31) return BreakParts(door, parts << 16);
    if (!door || door->first_fader < 0 || message.part < 1 || message.part > door->item->door_count) return;
    if (message.state < FADER_CLOSED || message.state > FADER_CLOSING) return;
    fader_Follow(door, message.part, static_cast<FaderState>(message.state));
}

// --- Flags

void client_OnFlagState(const FlagStateMessage& message) {
    DCB* flag = FindObject(message.object);
    if (!flag || !gametype_IsFlagItem(flag->item->id)) return;
    bool moved = flag->pose.position != message.position;
    flag->pose.position = flag->previous.position = message.position;
    flag->flags = (flag->flags & ~0xFFu) | (message.flags & 0xFF);
    flag->parent = FindObject(message.parent);
    DCB* carrier = FindObject(message.carrier);
    if (carrier != flag->carrier) {
        if (flag->carrier) dcb_DropCarried(flag->carrier);
        if (carrier) dcb_AttachCarried(carrier, flag);
        flag->pose.position = flag->previous.position = message.position;
        bool changes = flag == player_Goals.selected || carrier == player_Local;
        int type = game_Start.game_type;
        if (changes && gametype_HasFlags(type) && gametype_HasSides(type)) player_UpdateNearestGoal();
    }
    dcb_UpdateAttachedMatrix(flag);
    if (moved) sim_UpdateSupport(flag);
}

// --- Weapons that change hands

void client_OnHandover(const HandoverMessage& message) {
    DCB *taker = FindObject(message.taker), *giver = FindObject(message.giver);
    if (!taker || !giver || taker != player_Local) return;
    if (giver->powerup.def)
        powerup_TakeFromHost(giver, player_Local);
    else
        player_SelectPickedUp(taker, giver);
}

// Sent to a player who has just died: their weapon stays where they fell.
void client_OnPlayerNotice(const PlayerNoticeMessage& message) {
    PersonDcb* player = dcb_AsPerson(FindObject(message.object));
    if (!player || !(player->flags & DCB_PLAYER) || !(player->flags & DCB_DEAD)) return;
    if (player->mounted_on) dcb_Dismount(player, player->mounted_on);   // as the host did: a gun is not theirs to drop
    player_DropWeapon(player);
}
