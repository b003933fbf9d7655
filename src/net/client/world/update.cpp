// What the world update says: first of the local player and the weather, then of objects and shots around them.
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "hud/overlays/tips.h"
#include "missions/events/facts/outcome.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/world/shots.h"
#include "net/codecs/replication.h"
#include "net/session/quality.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "server/server.h"
#include "world/env/environment.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <utility>

static constexpr int HIT_NOTICE_UPDATES = 10;

// --- The head

static void SetSpectating(bool on) {
    if (std::exchange(client_State.spectator, on) == on) return;
    game_Session.kill_list = on;   // who begins to watch reads who plays
    spectator_SetAllowed(on);
    if (on) client_WelcomeSpectator();
}

static void TakeHead(const WorldUpdateMessage& update) {
    ClientState& c = client_State;
    c.world_origin = update.origin;
    c.hit_notice = update.flags & WorldUpdateMessage::SCORED_HIT ? HIT_NOTICE_UPDATES : std::max(c.hit_notice - 1, 0);
    c.choosing_insertion = update.flags & WorldUpdateMessage::CHOOSING;
    SetSpectating(update.flags & WorldUpdateMessage::SPECTATOR);
}

// Until a game begins they may choose their weapons anywhere, and read so.
static void WelcomeLatecomer() {
    auto isArmory = [](const DCB* goal) { return goal && goal->item && goal->item->attrib & ITEM_ARMORY; };
    bool late = !client_State.waits.start_countdown && !client_State.spectator;
    if (late && std::ranges::any_of(player_Goals.list, isArmory)) mrclippy_OnEvent(TIP_LATE);
}

static void TakeWaits(const WorldUpdateMessage& update) {
    bool rearmed = update.seat == WorldUpdateMessage::SEAT_REARMED;
    client_State.waits = {update.start_countdown,    update.respawn, update.medic,
                          update.spawn_point,        update.armory,  update.breath,
                          rearmed ? 0 : update.seat, rearmed};
    client_State.zone_mask = update.zone_mask;
    bool isThere = client_State.entered && !client_State.choosing_insertion;
    if (isThere && !std::exchange(client_State.welcomed, true)) WelcomeLatecomer();
}

static void TakeRules(const WorldUpdateMessage& update) {
    client_State.breath_limit = update.breath_limit;
    sim_FallSpeedLimit = update.fall_speed;
    client_State.server_frame_rate = update.frame_rate;
    client_State.server_load = update.load;
    int &left = game_Session.time_left, seconds = update.seconds_left;
    if (seconds < 0)   // in the count-down, without a limit, and when the time is up
        left = left >= 0 && left <= TICKS_PER_SECOND ? 0 : -1;
    else if (left < 0 || left / TICKS_PER_SECOND != seconds)   // so all clocks change together
        left = seconds * TICKS_PER_SECOND + TICKS_PER_SECOND - 1;
}

static void TakeEnvironment(const SentEnvironment& sent) {
    EnvState& s = envState;
    auto whole = [](int byte) { return byte == UINT8_MAX ? FIXED_ONE : byte << 8; };
    s.FogDist.target = std::clamp(sent.fog << 16, 2 * FIXED_ONE, s.fogLimit);
    s.FogDist.maxStep = sent.fog_step << 8;
    s.clock = (sent.clock << 13) % CLOCK_DAY;
    s.clockRate = sent.clock_rate;
    s.SkySpeed.target = sent.sky_speed << 10;
    s.Rain.target = whole(sent.rain);
    s.Overcast.target = whole(sent.overcast);
    s.fogType = sent.fog_type & ~SentEnvironment::SNOW;
    weather_SetKind(sent.fog_type & SentEnvironment::SNOW ? WEATHER_SNOW : WEATHER_RAIN);
    if (std::exchange(client_State.knows_weather, true)) return;
    // Who joins in a storm finds it blowing, and sees no farther than the others.
    for (EnvParam* p : {&s.FogDist, &s.SkySpeed, &s.Rain, &s.Overcast}) p->current = p->target;
}

static void TakeBlock(const WorldUpdateMessage& update) {
    switch (update.BlockHere()) {
    case WorldUpdateMessage::WAITS:
        break;   // the host's own player had them, too
    case WorldUpdateMessage::RULES:
        return TakeRules(update);
    case WorldUpdateMessage::ENVIRONMENT:
        return TakeEnvironment(update.environment);
    case WorldUpdateMessage::CONDITIONS:
        if (update.cooperative)
            evt_Outcome = {update.conditions[0], update.conditions[1], update.conditions[2], update.conditions[3]};
    }
}

// --- The local player

static void TakeCarried(PersonDcb* player, DcbHandle handle) {
    DCB* carried = dcb_FromHandle(handle);
    if (carried && !carried->item) carried = nullptr;
    if (carried == player->carried) return;
    bool hadNone = !player->carried;
    dcb_DropCarried(player);
    if (carried) dcb_AttachCarried(player, carried);
    int type = game_Start.game_type;
    if (hadNone && carried && gametype_HasFlags(type) && gametype_HasSides(type)) player_UpdateNearestGoal();
}

static void TakePlayer(const WorldUpdateMessage& update) {
    PersonDcb* player = player_Local;
    if (!player) return;
    player->control = (player->control & ~uint32_t{CONTROL_STANCE}) | ((update.stance & 3u) << 8);
    if (update.health < player->health && !client_State.spectator) player_FeelWound();
    if (!(player->flags & DCB_DEAD)) player->health = static_cast<int16_t>(update.health);
    player->mana = static_cast<int16_t>(update.mana);
    TakeCarried(player, update.carried);
    VehicleDcb* gun = dcb_AsVehicle(dcb_FromHandle(update.vehicle));
    bool aims = gun && gun->driver == player;   // their own aim is newer
    if (!gun || !gun->item || !(gun->item->attrib & ITEM_EWEAP) || aims) return;
    gun->turret_yaw = static_cast<Angle>(update.gun_yaw << 16);
    gun->turret_pitch = static_cast<Angle>(update.gun_pitch << 16);
}

// --- The records

// An object that this program has not, or has otherwise, is read over; its class says how long its state is.
static bool TakeObject(ByteReader* in) {
    auto head = net_ReadMessage<SentObject>(in);
    ItemDef* item = itm_Get(itm_FindById(head.item_id));
    if (in->Failed() || !item || !item->object_class || !item->object_class->net_sync) return false;
    DCB* object = dcb_FromHandle(head.object);
    if (object && object->item != item) {
        net_SendToServer(UnknownObjectRequest{{head.object}});
        object = nullptr;
    }
    NetSyncRecord sync{.object = object, .mode = SYNC_CLIENT_READS, .kind = SYNC_WORLD_UPDATE, .in = in};
    return item->object_class->net_sync(&sync) >= 0 && !in->Failed();
}

static bool TakeShot(ByteReader* in) {
    size_t left = in->Left();
    auto shot = net_ReadMessage<SentShot>(in);
    if (left < shot.Size()) return false;
    client_ShowShot(shot);
    return true;
}

static void TakeRecords(const Bytes& records) {
    ByteReader in(records);
    for (bool goesOn = true; goesOn && in.Left();) {
        uint8_t tag = in.U8();
        goesOn = tag == UPDATE_OBJECT ? TakeObject(&in) : tag == UPDATE_SHOT && TakeShot(&in);
    }
}

void client_OnWorldUpdate(const WorldUpdateMessage& update) {
    TakeHead(update);
    if (update.BlockHere() == WorldUpdateMessage::WAITS) TakeWaits(update);
    if (game_Role.host) {
        client_State.breath_limit = server_State.breath_limit;
        return;
    }
    TakeBlock(update);
    TakePlayer(update);
    if (player_Local) TakeRecords(update.records);
}

void client_OnPing(const PingMessage& message) {
    if (game_Session.game_over) return;   // the wait for the next mission says nothing of the line
    if (message.wants_echo)
        net_SendToServer(PingRequest{{message.time, /*wants_echo=*/false}});
    else
        net_AddClientLatency(static_cast<int>(std::min(time_TickMs() - message.time, 60000u)));
}
