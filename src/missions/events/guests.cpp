/*
 * Sends guests the results of events that the host has run, and applies them on the guest.
 * evt_TellAction sends what an action did just now, evt_TellNewcomer sums up the present state for
 * one who enters later, and evt_TellZones sends zone values when they differ from those last told.
 * Some results travel as script keywords, the others as text lines of a word and numbers, which
 * evt_TakeLine reads on the other side. Both ends share the same words, so a change to a line's
 * arguments has to be made on both.
 */
#include "missions/events/guests.h"
#include "combat/player/aim/goals.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/hud.h"
#include "missions/events.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/vocabulary.h"
#include "missions/wac/replicate.h"
#include "missions/wac/wac.h"
#include "net/messages/talk.h"
#include "net/session/send.h"
#include "render/lights/lights.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/surroundings.h"
#include "worldrender/particles/particles.h"
#include <array>
#include <set>
#include <utility>

static constexpr char ACTION[] = "EVENTACTION", WAYPOINT[] = "WAYPOINTDONE", ZONES[] = "ZONES";
static constexpr int LAMP_SWITCHES = 4;

// What each guest is known to have, so that unchanged values are not sent again.
static std::array<ZoneValues, NO_SLOT> toldZones;   // by slot

// Builds the line by adding each number after a space: switching lamp 2 on gives "EVENTACTION 38 2
// 1".
static void SendLine(const Recipients& to, const char* word, std::initializer_list<int> arguments) {
    std::string line = word;
    for (int argument : arguments) line += text_Format(" %d", argument);
    net_Send(to, ClientCommandMessage{{std::move(line)}}, DELIVER_ALWAYS);
}

// --- On the host

static void SendKeyword(const char* name, const WacCall& call) { wac_Replicate(wac_FindKeyword(name), call); }

static void SendText(int number) {
    // The number is padded to three digits, so text 7 is looked up as ID007. An empty text is not
    // sent.
    const char* text = text_GetMissionString("Triggered Text", text_Format("ID%03i", number));
    if (*text) SendKeyword("consol", {.text = text});
}

// The keyword gets the object's handle, not its SSN. A null object, as from SSN 0, sends nothing.
static void SendMove(const DCB* object, int marker) {
    if (object) SendKeyword("teleSSN", {.value = {dcb_HandleOf(object), marker}});
}

void evt_TellAction(const MissionAction& action) {
    if (!game_Role.network_game || !game_Role.host) return;
    switch (action.type) {
    case ACT_TEXT:
        return SendText(action.a);
    case ACT_EFFECT:
        return SendKeyword("targetfx", {.value = {action.a}});
    case ACT_SSN_MOVE:
        return SendMove(action.a ? dcb_FindBySsn(action.a) : nullptr, action.b);
    case ACT_GROUP_MOVE:
        // Each member gets a message of its own, because the keyword moves a single object.
        for (const DCB* object : dcb_GetGroupMembers(action.a, {POOL_PEOPLE, POOL_MOVING, POOL_STATIC}))
            SendMove(object, action.b);
        return;
    case ACT_HUD:
        // Of the HUD actions only flashing an element is passed on. The line carries no subtype,
        // so another one could not be told apart by the guest.
        if (action.subtype != HUD_FLASH_ELEMENT) return;
        [[fallthrough]];
    case ACT_LAMPS:
    case ACT_SHOW_WAYPOINTS:
        return SendLine(TO_REMOTE_PLAYERS, ACTION, {action.type, action.a, action.b});
    default:
        return;   // the world's own messages tell what it does
    }
}

void evt_TellWaypoint(const MarkerDcb& waypoint) {
    if (game_Role.network_game) SendLine(TO_REMOTE_PLAYERS, WAYPOINT, {dcb_HandleOf(&waypoint)});
}

static void SendLamps(const Recipients& to) {
    int32_t switches[LAMP_SWITCHES];
    light_GetSwitches(switches);
    // Only switches that the mission's events operate are sent; the value is reduced to 0 or 1.
    for (int i = 0; i < LAMP_SWITCHES; ++i)
        if (evt_SwitchesLamps(i)) SendLine(to, ACTION, {ACT_LAMPS, i, switches[i] != 0});
}

static void SendMarkers(const Recipients& to) {
    // Two live markers with key 7 lead to one message for key 7, not two, since the keyword stands
    // for the whole key.
    std::set<int> keys;   // an effect may have several markers
    for (const MarkerDcb& marker : dcb_Markers()) {
        if (marker.item && marker.completed) SendLine(to, WAYPOINT, {dcb_HandleOf(&marker)});
        if (marker.item && ptl_IsEffectLive(marker.effect)) keys.insert(marker.effect_key);
    }
    for (int key : keys) net_Send(to, wac_MakeMessage(wac_FindKeyword("targetfx"), {.value = {key}}));
}

// The objectives that are still open, as they were announced to the others.
static void SendObjectives(const Recipients& to) {
    const EventOutcome& o = evt_Outcome;
    for (int condition = 1; condition <= 8; ++condition) {
        // The conditions are numbered from 1 and use the bit of the same number; bit 0 stays out.
        // With active bits 1 and 2 and bit 1 met, only condition 2 is announced.
        bool win = (o.win_active & ~o.win_met) >> condition & 1, lose = (o.lose_active & ~o.lose_met) >> condition & 1;
        if (win) net_Send(to, DirectiveMessage{.place = condition, .win = true, .value = 1});
        if (lose) net_Send(to, DirectiveMessage{.place = condition, .win = false, .value = 1});
    }
}

void evt_TellNewcomer(ServerPlayerSlot* slot) {
    if (!game_Role.network_game || slot->isHostSlot) return;
    Recipients to = ToSlot(slot);
    // Replaces what was told to an earlier player in this slot. If the newcomer stands where the
    // values equal these, evt_TellZones sends nothing.
    toldZones[slot->number] = {.reverb = mission_Header.reverb};   // a guest knows the header
    if (!hud_GetWaypointsShown()) SendLine(to, ACTION, {ACT_SHOW_WAYPOINTS, 0, 0});
    SendLamps(to);
    SendMarkers(to);
    SendObjectives(to);
}

void evt_TellZones() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!game_Role.network_game || slot.isHostSlot || !slot.IsInGame() || !slot.player) continue;
        ZoneValues zones = player_FindZoneValues(*slot.player);
        // The new values are stored in the same step that compares the old ones, so a change is
        // sent once and not at every call.
        if (std::exchange(toldZones[slot.number], zones) != zones)
            SendLine(ToSlot(&slot), ZONES, {zones.location, zones.music, zones.reverb});
    }
}

// --- On a guest

static void TakeAction(int type, int a, int b) {
    if (type != ACT_LAMPS && type != ACT_SHOW_WAYPOINTS && type != ACT_HUD) return;
    // The subtype is filled in here because the line does not carry it. Lamps and waypoints go
    // through the same record.
    MissionAction action{.type = type, .subtype = HUD_FLASH_ELEMENT, .a = a, .b = b};
    bool lanterns = type == ACT_LAMPS && a == 0;
    // Added at the end, the action leaves the index ranges of the existing events as they are. It
    // is added only once, as long as evt_SwitchesLamps then finds it.
    if (lanterns && !evt_SwitchesLamps(0)) evt_Block.actions.push_back(action);   // no longer do they follow the night
    evt_RunAction(action);
}

static void TakeWaypoint(int handle) {
    // The range is tested before the cast, as a number from the line might not fit a handle. What
    // is found must also be a marker in use.
    MarkerDcb* marker =
        handle >= 0 && handle < DCB_NONE ? dcb_AsMarker(dcb_FromHandle(static_cast<DcbHandle>(handle))) : nullptr;
    if (!marker || !marker->item) return;
    marker->completed = true;
    wpt_AdvanceCompleted();
}

void evt_TakeLine(std::string_view word, const int (&arguments)[3]) {
    const auto& [a, b, c] = arguments;
    // The host has already run the actions itself and must not apply them twice.
    if (game_Role.host) return;
    if (name_Same(word, ACTION)) TakeAction(a, b, c);
    if (name_Same(word, WAYPOINT)) TakeWaypoint(a);
    if (name_Same(word, ZONES)) player_Surroundings.zones = {a, b, c};
}
