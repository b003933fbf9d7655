// What players call out: radio messages, emotes, and for a medic.
#include "audio/banks/bank.h"
#include "audio/voices/voices.h"
#include "combat/rounds/traces/traces.h"
#include "core/math/distance.h"
#include "game/text/gametext.h"
#include "hud/markers.h"
#include "hud/overlays/radio.h"
#include "missions/wac/wac.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "server/map/markers.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/slots/slots.h"
#include "server/talk/talk.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include "world/objects/sides.h"
#include "world/terrain/ground.h"
#include <cstdlib>

// Seconds
static constexpr int RADIO_WAIT = 4, VOICE_WAIT = 2, RIDE_SIGNAL = 30;
static constexpr int RADIO_RIDE = 6;   // the call for one
// Metres
static constexpr int EMOTE_REACH = 100, MARK_REACH = 1000;

// --- Places

int server_FindLocation(const DCB* object) {
    int nearest = -1;
    Fixed best = INT32_MAX;
    for (const MarkerDcb& marker : dcb_Markers()) {
        if (!object || !marker.item || marker.location < 0) continue;
        Fixed distance = math_Distance2D(marker.pose.position, object->pose.position);
        if (distance > marker.size || distance >= best) continue;
        best = distance;
        nearest = marker.location;
    }
    return nearest;
}

bool server_AreNear(const DCB* a, const DCB* b, int metres) {
    if (!a || !b) return false;
    FixedVec p = a->pose.position, q = b->pose.position;
    auto isWithin = [reach = int64_t{metres} * FIXED_ONE](Fixed from, Fixed to) {
        return std::abs(int64_t{from} - to) <= reach;
    };
    return isWithin(p.x, q.x) && isWithin(p.y, q.y) && isWithin(p.z, q.z);
}

// A gun's operator sits on the gun, which is a part of the vehicle.
static const DCB* VehicleOf(const DCB* person) {
    const DCB* seat = person ? person->mounted_on : nullptr;
    return seat && person->mount_kind == MOUNT_GUNNER && seat->parent ? seat->parent : seat;
}

bool server_ShareVehicle(const DCB* a, const DCB* b) {
    const DCB* vehicle = VehicleOf(a);
    return a && (a == b || (vehicle && vehicle == VehicleOf(b)));
}

// --- The radio

static bool IsWithin(const DCB* hearer, const DCB* caller, int metres, bool level) {
    int64_t over = math_Distance2D(hearer->pose.position, caller->pose.position);
    int64_t up = level ? 0 : int64_t{hearer->pose.position.z} - caller->pose.position.z;
    int64_t reach = int64_t{metres} * FIXED_ONE;
    return !metres || over * over + up * up <= reach * reach;
}

static bool IsMeant(const RadioMessage& message, const PersonDcb* hearer, const PersonDcb* caller) {
    bool near = IsWithin(hearer, caller, message.value, /*level=*/message.action == RADIO_NEEDS_RIDE);
    bool drives = hearer->mount_kind == MOUNT_DRIVER || hearer->mount_kind == MOUNT_DRIVER_ONLY;
    bool onFoot = hearer->mount_kind == MOUNT_NONE;
    switch (message.action) {
    case RADIO_NEEDS_RIDE:
        return near && drives;
    case RADIO_MEDIC:
        return near && (hearer->flags & DCB_DEAD);
    case RADIO_ENGINEER:
        return near && !drives;
    case RADIO_BOARD_CRAFT:
        return near && (onFoot || (hearer->flags & DCB_IN_WATER));
    case RADIO_BOARD_VEHICLE:
        return near && onFoot;
    case RADIO_TO_CREW:
        return server_ShareVehicle(hearer, caller);
    case RADIO_TO_NEARBY:
        return near;
    }
    return true;   // words for the whole side
}

static FixedVec AimedPoint(PersonDcb* caller) {
    FixedPose eyes = caller->pose;
    eyes.position = eyes.position + caller->eye_offset;
    FixedVec point = math_PointAhead(eyes, MARK_REACH * FIXED_ONE);
    polytrn_SegmentHit(eyes.position, point, &point);
    trace_FindHitObjectPlain(caller, eyes.position, &point);
    return point;
}

static bool IsCode(int code) { return code >= 1 && code <= MESSAGE_NUMBERS; }

void server_OnRadio(ServerPlayerSlot* slot, const RadioRequest& call) {
    PersonDcb* caller = slot->player;
    if (!IsCode(call.code) || (caller->flags & DCB_DEAD) || slot->waits.radio) return;
    slot->waits.radio = RADIO_WAIT;
    if (call.code == RADIO_RIDE) {
        caller->info_mode = INFO_WANTS_RIDE;
        caller->info_time = RIDE_SIGNAL;
    }
    wac_RecordSquadEvent(call.code, dcb_HandleOf(caller), slot->number, /*life=*/RADIO_WAIT);
    RadioCallMessage notice{call.code, dcb_GetIndex(POOL_PEOPLE, caller), server_FindLocation(caller)};
    const RadioMessage* message = overlay_FindRadioMessage(call.code, caller);
    for (const ServerPlayerSlot& other : server_Slots()) {
        bool hears = other.player && (other.isSpectator || AreComrades(other.player, caller));
        if (!other.IsInGame() || !hears) continue;
        if (&other == slot || !message || IsMeant(*message, other.player, caller))
            net_Send(Relayed(ToSlot(&other)), notice);
    }
    if (message && message->extra2 == MARK_RADIO)
        server_MarkObject(caller, AimedPoint(caller), message->extra1 * TICKS_PER_SECOND, /*radius=*/0, MARK_RADIO);
}

// --- Emotes

void server_OnEmote(ServerPlayerSlot* slot, const EmoteRequest& call) {
    if (!IsCode(call.code) || (slot->player->flags & DCB_DEAD) || slot->waits.voice) return;
    slot->waits.voice = VOICE_WAIT;
    EmoteMessage message{call.code, dcb_GetIndex(POOL_PEOPLE, slot->player)};
    for (const ServerPlayerSlot& other : server_Slots())
        if (server_IsListening(other) && server_AreNear(other.player, slot->player, EMOTE_REACH))
            net_Send(Relayed(ToSlot(&other)), message);
}

// --- For a medic

void server_OnMedicCall(ServerPlayerSlot* slot, const MedicRequest&) {
    PersonDcb* wounded = slot->player;
    if (!(wounded->flags & DCB_DEAD) || !slot->waits.medic || slot->waits.voice) return;
    slot->waits.voice = VOICE_WAIT;
    spawn_RemoveFromQueues(slot);
    Recipients medics = ToMedics(slot->team);
    medics.word |= TARGET_NOT_SLOT;
    medics.slot = slot;
    if (slot->request3Value && !slot->medicRequested)
        net_Send(Relayed(medics), WoundedMessage{dcb_HandleOf(wounded), slot->waits.medic});
    slot->medicRequested = true;

    TextMessage cry{CHANNEL_TEAM, slot->number, txt_Fill(text_GetGameString("Server", "STRSRV_MEDREQ"), {slot->name})};
    net_Send(Relayed(medics), cry);
    net_Send(Relayed(ToSlot(slot)), std::move(cry));
    if (const SndTrigSet* voice = snd_FindVoiceLine(wounded, VOICE_MEDIC_REQUEST))
        net_Send(Relayed(TO_PLAYERS), SoundMessage{SoundMessage::PLACED, voice->name, wounded->pose.position});
}
