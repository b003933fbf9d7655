#include "server/senders.h"
#include "audio/banks/bank.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/slots/slots.h"
#include "combat/wounds/things.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "missions/history.h"
#include "net/messages/combat.h"
#include "net/messages/joining.h"
#include "net/messages/mission.h"
#include "net/messages/players.h"
#include "net/messages/talk.h"
#include "net/session/joining/errors.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "server/life/death.h"
#include "server/life/notices.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/stats/serverlog.h"
#include "server/updates/describe.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include <utility>

// A program without the server role has no peers, so a plain send needs no test of its own.

// --- Objects

static void SendWithGuns(const Recipients& to, const DCB* object) {
    net_Send(to, server_DescribeObject(*object));
    for (const VehicleDcb& part : dcb_Moving())
        if (part.item && object->group && part.group == object->group && &part != object)
            net_Send(to, server_DescribeObject(part));
}

// People come by the world update: whoever hears of one that they have not got asks for them.
void server_SendNewObject(const DCB* object) {
    if (!game_Role.host || !game_Role.network_game || dcb_PoolOf(object) != POOL_MOVING) return;
    SendWithGuns(TO_REMOTE_PLAYERS, object);
    server_NoteNewObject(object);
}

static bool StillLoads(const ServerPlayerSlot& slot) {
    return slot.state == SLOT_WORLD || slot.state == SLOT_WORLD_SENT;
}

void server_NoteNewObject(const DCB* object) {
    for (ServerPlayerSlot& slot : server_Slots())
        if (StillLoads(slot)) slot.missedObjects.push_back(dcb_HandleOf(object));
}

// Scripts may repeat it every second, so only the last time counts.
void server_NoteAction(ScriptMessage action) {
    constexpr size_t ACTIONS_KEPT = 1000;   // they may stay connected and never finish
    ByteWriter writer;
    net_WriteMessage(&writer, action);
    Bytes body = writer.Release();
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!StillLoads(slot)) continue;
        std::erase(slot.missedActions, body);
        if (slot.missedActions.size() == ACTIONS_KEPT) slot.missedActions.erase(slot.missedActions.begin());
        slot.missedActions.push_back(body);
    }
}

// A wreck they have already, or hear of when it comes back.
void server_SendMissedObjects(ServerPlayerSlot* slot) {
    for (DcbHandle handle : std::exchange(slot->missedObjects, {}))
        if (const DCB* object = dcb_FromHandle(handle); object && object->item && !(object->flags & DCB_DEAD))
            SendWithGuns(ToSlot(slot), object);
    for (const Bytes& action : std::exchange(slot->missedActions, {}))
        net_SendToSelected(ToSlot(slot), ScriptMessage::ID, ScriptMessage::DELIVERY, action);
}

void server_SendObjectDelete(DCB* object) {
    if (!object) return;
    if (game_Role.host) wpn_DeleteOwnerExplosives(object);
    ObjectDeletedMessage message{{dcb_HandleOf(object)}};
    net_Send(TO_REMOTE_PLAYERS, message);
    for (const ServerPlayerSlot& slot : server_Slots())   // who still gets the world may have it already
        if (StillLoads(slot)) net_Send(ToSlot(&slot), message);
    sph_RemovePlayer(dcb_AsPerson(object));
    dcb_KillObject(object);
}

void server_SendObjectEvent(DCB* object, int value) {
    if (!game_Role.host || !game_Role.network_game || !object) return;
    object->event_time = static_cast<int32_t>(time_TickMs());   // for late joiners
    net_Send(TO_REMOTE_PLAYERS, ObjectEventMessage{{dcb_HandleOf(object), value}});
}

void server_SendObjectStateIndex(DCB* object, int part) {
    const Fader* fader = object && object->first_fader >= 0 ? fader_Get(object->first_fader + part - 1) : nullptr;
    if (!fader) return;
    object->event_time = static_cast<int32_t>(time_TickMs());   // for late joiners
    net_Send(TO_REMOTE_PLAYERS, DoorMessage{{dcb_HandleOf(object), fader->state, part}});
}

void server_SendBrokenParts(const DCB* object, const ServerPlayerSlot* slot) {
    if (!game_Role.host || !game_Role.network_game) return;
    Recipients to = slot ? ToSlot(slot) : TO_REMOTE_PLAYERS;
    uint32_t parts = object->hidden_parts, low = parts & 0xFFFF, high = parts >> 16;
    DcbHandle handle = dcb_HandleOf(object);
    if (low) net_Send(to, DoorMessage{{handle, static_cast<int>(low), DoorMessage::PARTS_0_TO_15}});
    if (high) net_Send(to, DoorMessage{{handle, static_cast<int>(high), DoorMessage::PARTS_16_TO_31}});
}

void server_SendGunRounds(const WeaponSlot* gun) {
    const ServerPlayerSlot* slot =
        game_Role.host && game_Role.network_game ? server_FindSlotByDcb(gun->owner) : nullptr;
    if (!slot || slot->isHostSlot) return;
    std::string line = text_Format("GUNROUNDS %d %d %d", dcb_HandleOf(gun->mount), gun->loaded, gun->carried);
    net_Send(ToSlot(slot), ClientCommandMessage{{std::move(line)}}, DELIVER_ALWAYS);
}

void server_SendExplosion(DCB* source, const FixedPose* place, int type) {
    if (!game_Role.host) return;
    FixedPose at = place ? *place : FixedPose{};
    net_Send(TO_REMOTE_PLAYERS, ExplosionMessage{0, type, dcb_HandleOf(source), at.position, at.yaw});
    dcb_SpawnExplosion(source, place || !source ? at.position : source->pose.position, type);
}

void server_SendPlacedEffect(FixedVec position, int stockEffect, const SndTrigSet* sound) {
    if (!game_Role.host || !game_Role.network_game || (!stockEffect && !sound)) return;
    net_Send(TO_REMOTE_PLAYERS, PlacedEffectMessage{position, stockEffect, sound ? sound->name : ""});
}

void server_SendSoundEvent(const SndTrigSet* sound, FixedVec position) {
    if (sound) net_Send(TO_PLAYERS, SoundMessage{SoundMessage::PLACED, sound->name, position});
}

void server_SendSpecialItemState(const DCB* item) {
    net_Send(TO_PLAYERS, FlagStateMessage{dcb_HandleOf(item), item->flags, item->pose.position,
                                          dcb_HandleOf(item->carrier), dcb_HandleOf(item->parent)});
}

void server_SendObjectDamage(DCB* object) {
    if (!game_Role.host || !object) return;
    object->event_time = static_cast<int32_t>(time_TickMs());   // for late joiners
    if (object->flags & DCB_PLAYER) return server_OnPlayerDeath(object);
    const PersonDcb* person = dcb_AsPerson(object);
    net_Send(TO_REMOTE_PLAYERS, ObjectDiedMessage{{dcb_HandleOf(object), person ? person->body_state : 0}});
    if (person) server_ScoreKill(object);   // the rules would take a thing's end for its destroyer's death
    if (object->item && (object->item->attrib & ITEM_SD)) server_BroadcastObjectHit(object->killer, object);
}

void server_GivePickedWeapon(DCB* giver, DCB* taker) {
    if (!game_Role.host || !giver || !taker) return;
    if (WeaponSlot* slots = server_GetSlotWeapons(taker)) wpn_GiveWeapon(slots, taker, giver);
    net_Send(TO_REMOTE_PLAYERS, HandoverMessage{dcb_HandleOf(taker), dcb_HandleOf(giver)});
}

void server_ClearBox(FixedVec low, FixedVec high) {
    if (!game_Role.host) return;
    auto clear = [&](DCB& object) {
        FixedVec at = object.pose.position;
        bool inside =
            at.x >= low.x && at.x <= high.x && at.y >= low.y && at.y <= high.y && at.z >= low.z && at.z <= high.z;
        if (inside && object.item && !object.invulnerable && object.item->kind != KIND_BUILDING) object.health = 0;
    };
    for (PersonDcb& person : dcb_People())
        if (!dcb_IsInVehicle(person)) clear(person);   // else they die with it
    for (DCB& object : dcb_Moving()) clear(object);
    for (DCB& object : dcb_Static()) clear(object);
}

// --- Takeovers

void server_SendTakeoverProgress(const DCB* point, int holder, int taker, int progress, int target, int rate) {
    net_Send(TO_PLAYERS, TakeoverProgressMessage{dcb_HandleOf(point), holder, taker, progress, target, rate});
}

void server_SendTakeoverRate(const DCB* point, int rate) {
    net_Send(TO_PLAYERS, TakeoverRateMessage{dcb_HandleOf(point), rate});
}

// --- The mission

std::string server_GetMissionTitle() {
    if (gametype_IsCoop(game_Start.game_type)) return net_Manager.session.name;
    const char* title = text_GetMissionString("info", "title");
    return *title ? title : mission_Header.name;
}

// The host's own player has it all at first hand.
void server_SendMissionInfo(const NetworkConnection& peer) {
    net_Send(ToPeer(&peer), ServerInfoMessage{.connection_name = peer.info.player_name,
                                              .player_name = peer.slot ? peer.slot->name : peer.info.player_name,
                                              .server_name = net_Manager.session.name,
                                              .title = server_GetMissionTitle(),
                                              .mission_file = game_Start.mission_file,
                                              .game_type = static_cast<uint32_t>(game_Start.game_type),
                                              .expansion = game_Start.expansion});
}

void server_SendMissionInfo() {
    for (const NetworkConnection& peer : net_Peers())
        if (peer.slot && !peer.IsLocal()) server_SendMissionInfo(peer);
}

void server_SendMissionDialog(std::string_view key, int value) {
    net_Send(TO_REMOTE_PLAYERS, DialogMessage{std::string(key), static_cast<uint16_t>(value)});
}

void server_SendDirective(int place, bool win, int shown, bool sound) {
    net_Send(TO_REMOTE_PLAYERS, DirectiveMessage{DirectiveMessage::LISTED, place, win, shown, sound});
}

void server_SendDirective(std::string_view key, int value) {
    net_Send(TO_REMOTE_PLAYERS,
             DirectiveMessage{.kind = DirectiveMessage::TEXT, .value = value, .key = std::string(key)});
}

// --- Texts

void server_SendText(ServerPlayerSlot* slot, int channel, std::string_view text) {
    if (!text.empty()) net_Send(ToSlot(slot), TextMessage{.channel = channel, .text = std::string(text)});
}

void server_BroadcastText(std::string_view text) {
    if (!text.empty()) net_Send(TO_PLAYERS, TextMessage{.channel = CHANNEL_BROADCAST, .text = std::string(text)});
}

// --- To one player

void server_SendSessionNumber(ServerPlayerSlot* slot) {
    while (!slot->sessionNumber) slot->sessionNumber = machine_Random32();
    net_Send(ToSlot(slot), SessionNumberMessage{slot->sessionNumber});
    server_SendAttributeSwitches(slot);
}

void server_SendAttributeSwitches(ServerPlayerSlot* slot) {
    net_Send(ToSlot(slot), AttributeSwitchesMessage{static_cast<uint16_t>(charattr_PackRuleFlags())});
}

void server_SendAttributeOptions(ServerPlayerSlot* slot) {
    for (size_t i = 0; i < std::size(CHARACTER_OPTIONS); ++i)
        if (game_Start.character_switches[i])
            net_Send(ToSlot(slot), AttributeOffMessage{static_cast<uint8_t>(CHARACTER_OPTIONS[i])});
}

// Whoever checks the answer ends the period, by clearing its time.
void server_SendSlotCounter(ServerPlayerSlot* slot) {
    uint32_t now = std::max(time_TickMs(), 1u);
    if (!slot->counterFirstTime) slot->counterFirstTime = now;
    if (!slot->counterPeriodTime) {
        slot->counterPeriodTime = now;
        ++slot->counter;
    }
    net_Send(ToSlot(slot), SlotCounterMessage{slot->counter});
}

void server_SendScoreCounter(ServerPlayerSlot* slot) {
    int points = stats_GetCounter(&slot->stats, STAT_POINTS);
    if (std::exchange(slot->lastStat28, points) != points) net_Send(ToSlot(slot), ScoreCounterMessage{points});
}

void server_SendDefinitionChecks() {
    bool ofAmmo = std::exchange(server_State.checks_ammo_next, !server_State.checks_ammo_next);
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || slot.isHostSlot || !slot.player || (slot.player->flags & DCB_DEAD)) continue;
        (ofAmmo ? slot.ammoCheckKey : slot.weaponCheckKey) = 0;
        const WeaponDef* weapon = wpn_InHand(slot.player);
        if (!ofAmmo)
            net_Send(ToSlot(&slot), WeaponCheckMessage{{WEAPON_NONE}});
        else if (weapon)
            net_Send(ToSlot(&slot), AmmoCheckMessage{{static_cast<uint8_t>(weapon->round_type)}});
    }
}

void server_PuntSlot(ServerPlayerSlot* slot, int code, std::string_view text, std::string_view reason) {
    if (!slot || !slot->inUse || net_IsPeerClosing(slot->connection)) return;
    slot->Disconnect(text, code, reason);
    if (net_IsPeerClosing(slot->connection))
        server_LogPlayer(*slot, "is sent away: \"" + net_DescribeDisconnect(code, std::string(text)) + "\"");
}
