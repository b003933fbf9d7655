/*
 * Builds and sends one player's world update. server_SendWorldUpdate first gives up if the line is
 * held off, then settles whether the player is hidden and puts net_WorldOrigin at their eyes, from
 * which shots are measured. The message's head follows, and after it the records: objects by rank
 * and unseen shots in turn, until the budget is reached. The host's own update gets no rules,
 * environment or records. Several steps use up what they read, such as the hit mark, the halved
 * budget and a watched handle, so they run only for an update that really leaves.
 */
#include "server/updates/update.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "missions/events/facts/outcome.h"
#include "net/codecs/compact.h"
#include "net/codecs/replication.h"
#include "net/messages/objects.h"
#include "net/messages/worldupdate.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/fire/shots.h"
#include "server/life/respawn.h"
#include "server/rules/places/service.h"
#include "server/rules/places/zones.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/updates/ranking.h"
#include "vexa/np/connection.h"
#include "world/env/environment.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/soldier/person.h"
#include "worldrender/effects/weather/weather.h"
#include <utility>

static constexpr size_t OBJECTS_MOST = 40;     // more do not fit
static constexpr uint32_t SILENCE_MS = 2000;   // of a client whose line seems to be full

// Saturates instead of wrapping: 300 is sent as 255, and -5 as 0.
static uint8_t ToByte(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }
// Keeps the upper 16 bits of an angle, rounded to the nearest: 0x00018000 gives 2, 0x00017FFF
// gives 1.
static uint16_t Rounded(Angle angle) { return static_cast<uint16_t>(static_cast<uint32_t>(angle + 0x8000) >> 16); }

// The flag is cleared first and set again only for those who watch or still choose, so a player
// who has just finished choosing shows up with the next update.
static void SettleVisibility(ServerPlayerSlot* slot) {
    PersonDcb* player = slot->player;
    player->flags &= ~DCB_HIDDEN;
    if (!slot->noPunt && slot->isSpectator) {
        slot->spectatorView = true;
        server_HideSpectator(player);
    }
    if (slot->isSpectator || (slot->entryFlags & ENTRY_CHOOSING)) player->flags |= DCB_HIDDEN;
}

// --- The head

static uint8_t TakeFlags(ServerPlayerSlot* slot) {
    uint8_t flags = 0;
    if (slot->isSpectator) flags |= WorldUpdateMessage::SPECTATOR;
    if (slot->entryFlags & ENTRY_CHOOSING) flags |= WorldUpdateMessage::CHOOSING;
    if (slot->player->flags2 & DCB2_SCORED_HIT) flags |= WorldUpdateMessage::SCORED_HIT;
    // Cleared once read, so a hit is told in one update only. While the line is held off nothing
    // gets here, and the mark waits for the next update that leaves.
    slot->player->flags2 &= ~DCB2_SCORED_HIT;
    return flags;
}

// Only a driver's seat has a timer. A wait still running goes first, with 254 as its highest
// value, so 300 seconds read as 254; the rearmed mark comes only once no wait is left.
static uint8_t SeatTimer(const DCB* player) {
    if (player->mount_kind != MOUNT_DRIVER && player->mount_kind != MOUNT_DRIVER_ONLY) return 0;
    if (int seconds = server_GetServiceWait(player->mounted_on)) return ToByte(std::min(seconds, 254));
    return server_IsRearmed(player->mounted_on) ? WorldUpdateMessage::SEAT_REARMED : 0;
}

static void AddWaits(const ServerPlayerSlot& slot, WorldUpdateMessage* update) {
    // The waits for respawn and medic mean something only to the dead; to the living they go out
    // as 0.
    bool dead = slot.player->flags & DCB_DEAD;
    update->start_countdown = ToByte(server_State.start_countdown);
    update->respawn = dead ? ToByte(slot.waits.respawn) : 0;
    update->medic = dead ? ToByte(slot.waits.medic) : 0;
    update->spawn_point = ToByte(slot.waits.spawn_point);
    update->armory = ToByte(slot.waits.armory);
    update->breath = ToByte(slot.breathCounter);
    update->seat = SeatTimer(slot.player);
    update->zone_mask = server_Zones.TeamZoneMask(slot.team);
}

static void AddRules(WorldUpdateMessage* update) {
    update->breath_limit = ToByte(server_State.breath_limit);
    update->fall_speed = ToByte(sim_FallSpeedLimit);
    update->frame_rate = server_State.frame_rate;
    update->load = server_State.load;
    // -1 says that no clock runs: the start is still being counted down, or no time is left. The
    // division drops fractions, so the last part of a second reads 0, which is not the same as -1.
    bool runs = !server_State.start_countdown && game_Session.time_left > 0;
    update->seconds_left = runs ? std::min(game_Session.time_left / TICKS_PER_SECOND, INT16_MAX) : -1;
}

// Packs the environment into small fields. The fog's step is rounded up, so that even a step of 1
// arrives as 1 and not as 0, which would be no step at all. The clock is rounded to the nearest
// 8192 and held at 0xFFFF, as its highest values would otherwise wrap to 0. The fog's type stays
// within 127, which keeps the top bit out of it when SNOW is added.
static SentEnvironment DescribeEnvironment() {
    const EnvState& s = envState;
    bool snows = weather_GetSetting().kind == WEATHER_SNOW;
    return {.fog = s.FogDist.target >> 16,
            .fog_step = static_cast<uint16_t>((std::clamp(s.FogDist.maxStep, 0, 0xFF0000) + 255) >> 8),
            .clock = static_cast<uint16_t>(std::min((s.clock + 4096) >> 13, 0xFFFF)),
            .clock_rate = ToByte(s.clockRate),
            .sky_speed = ToByte(s.SkySpeed.target >> 10),
            .rain = ToByte(s.Rain.current >> 8),   // no step goes with them: a storm comes for guests as it does here
            .overcast = ToByte(s.Overcast.current >> 8),
            .fog_type = static_cast<uint8_t>(std::clamp(s.fogType, 0, 127) | (snows ? SentEnvironment::SNOW : 0))};
}

static void AddConditions(WorldUpdateMessage* update) {
    const EventOutcome& outcome = evt_Outcome;
    // The masks have no names in the message, only places, so their order must stay as it is.
    uint32_t masks[] = {outcome.win_met, outcome.lose_met, outcome.win_active, outcome.lose_active};
    std::ranges::copy(masks, update->conditions);
}

static void AddPlayer(const PersonDcb& player, WorldUpdateMessage* update) {
    update->stance = static_cast<uint8_t>(player.control >> 8);
    update->carried = dcb_HandleOf(player.carried);
    update->health = player.health;
    update->mana = player.mana;
    // On foot the vehicle and gun fields keep their defaults. The gun's angles are also left out
    // when what the player is mounted on is not a vehicle.
    if (!update->HasVehicle()) return;
    update->vehicle = dcb_HandleOf(player.mounted_on);
    if (const VehicleDcb* gun = dcb_AsVehicle(player.mounted_on)) {
        update->gun_yaw = static_cast<int16_t>(Rounded(gun->turret_yaw));
        update->gun_pitch = static_cast<int16_t>(Rounded(gun->turret_pitch));
    }
}

// --- The records

// False: its class has nothing to say of it now.
static bool AddObject(ServerPlayerSlot* slot, DCB* object, ByteWriter* records) {
    // The state is written here first, and joins the records only when net_sync succeeds; a class
    // that declines thus leaves no half-written record behind. The buffer is shared by all calls,
    // hence the Clear.
    static ByteWriter state;
    state.Clear();
    NetSyncRecord sync{.object = object, .mode = SYNC_SERVER_WRITES, .kind = SYNC_WORLD_UPDATE, .out = &state};
    if (!object->item) return false;
    server_NoteSent(slot, object);   // also when it has nothing to say: it must not keep others out
    if (object->item->object_class->net_sync(&sync) < 0) return false;
    records->U8(UPDATE_OBJECT);
    SentObject head{dcb_HandleOf(object), object->item->id};
    net_WriteMessage(records, head);
    records->Put(state.Data());
    return true;
}

static void AddShot(const FiredRound& round, ByteWriter* records) {
    const DCB* shooter = dcb_FromHandle(round.shooter);
    // A round does not carry its target; it is taken from what the shooter's AI aims at now.
    // Without a shooter, an item or an AI there is none.
    const DCB* target = shooter && shooter->item && shooter->ai ? shooter->ai->target : nullptr;
    // Relative to the eyes of the player who is told, so net_WorldOrigin must already be theirs.
    // The small distances are what is packed into 16 bits.
    FixedVec muzzle = round.muzzle - net_WorldOrigin;
    SentShot shot{.flags = round.flags,
                  .index = round.index,
                  .aim = round.aim,
                  .extra = round.extra,
                  .shooter = round.shooter,
                  .target = dcb_HandleOf(target),
                  .round_id = round.round_id,
                  .muzzle = {net_PackValue16(muzzle.x), net_PackValue16(muzzle.y), net_PackValue16(muzzle.z)},
                  .heading = Rounded(round.yaw),
                  .pitch = Rounded(round.pitch)};
    if (target) shot.flags |= SentShot::HAS_TARGET;
    if (shot.extra) shot.flags |= SentShot::HAS_EXTRA;
    records->U8(UPDATE_SHOT);
    net_WriteMessage(records, shot);
}

static Bytes WriteRecords(ServerPlayerSlot* slot, size_t budget) {
    ByteWriter records;
    auto objects = server_RankForUpdate(slot, OBJECTS_MOST);
    auto rounds = server_PickUnseenRounds(slot);
    size_t object = 0, round = 0;
    // The budget is checked before each turn, not within it, so the last object and shot may reach
    // past it. Taking turns keeps a crowd of objects from holding back all shots, and the other
    // way round.
    while (records.Position() < budget && (object < objects.size() || round < rounds.size())) {
        // Skips objects with nothing to say until one is written. The index moves on in the
        // condition itself, so none is tried twice.
        while (object < objects.size() && !AddObject(slot, objects[object++], &records)) {
        }
        if (round < rounds.size()) AddShot(*rounds[round++], &records);
    }
    records.U8(UPDATE_END);
    return records.Release();
}

// --- Sending

static void ForgetDeletedWatched(ServerPlayerSlot* slot) {
    // A watched object counts as deleted when its handle finds nothing, or finds a DCB without an
    // item. The exchange empties the entry as the message is made, so the client is told once.
    for (WatchedObject& watched : slot->watched) {
        if (watched.handle == DCB_NONE) continue;
        const DCB* object = dcb_FromHandle(watched.handle);
        if (object && object->item) continue;
        net_Send(ToSlot(slot), ObjectDeletedMessage{{std::exchange(watched.handle, DCB_NONE)}}, DELIVER_ONCE);
    }
}

static size_t TakeBudget(ServerPlayerSlot* slot) {
    // The exchange stands first so that the request is used up even when the line is silent too.
    // Both reasons together still halve the budget only once. A request lasts for one update, the
    // silence for as long as it goes on.
    bool halved = std::exchange(slot->halveBudget, false) || slot->connection->np->Silence() > SILENCE_MS;
    return static_cast<size_t>(halved ? server_State.update_budget / 2 : server_State.update_budget);
}

void server_SendWorldUpdate(ServerPlayerSlot* slot, bool isFirst) {
    if (!slot->connection || !slot->player) return;
    PersonDcb* player = slot->player;
    bool forHost = slot->isHostSlot;
    // The host's update never waits, nor does one without an np connection. Others skip this frame
    // while the holdoff runs, except for the first, which has to go.
    bool leavesNow = forHost || !slot->connection->np || slot->connection->np->SendHoldoff() <= 0;
    if (!leavesNow && !isFirst) return;
    SettleVisibility(slot);
    // Must come before the records are written, since AddShot subtracts it.
    net_WorldOrigin = player->pose.position + player->eye_offset;
    WorldUpdateMessage update{.origin = net_WorldOrigin,
                              .flags = TakeFlags(slot),
                              .counter = ++slot->updateCounter,
                              .for_host = forHost,
                              .cooperative = (game_Start.game_type & GAMETYPE_BIT_COOP) != 0};
    if (update.BlockHere() == WorldUpdateMessage::WAITS) AddWaits(*slot, &update);
    if (!forHost) {
        AddRules(&update);
        update.environment = DescribeEnvironment();
        AddConditions(&update);
        AddPlayer(*player, &update);
        ForgetDeletedWatched(slot);
        static constexpr size_t HEAD = 45;
        // HEAD is taken off beforehand, as the budget is for the whole message and WriteRecords
        // counts only its own bytes.
        update.records = WriteRecords(slot, TakeBudget(slot) - HEAD);
    }
    net_Send(ToPlayer(slot), std::move(update), isFirst ? DELIVER_ALWAYS : WorldUpdateMessage::DELIVERY);
}
