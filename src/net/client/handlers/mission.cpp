// The client's way through a mission: entering it, its end, and the return to joining.
#include "audio/game/sound.h"
#include "combat/player/aim/goals.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/slots/rounds.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/hud.h"
#include "hud/overlays/blips.h"
#include "hud/overlays/overlays.h"
#include "missions/save/save.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/joining/joining.h"
#include "net/client/players.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/person.h"
#include <cstdio>
#include <utility>

// --- Entering

void client_OnBriefing(const BriefingMessage& message) {
    client_State.briefing[0] = message.first;
    client_State.briefing[1] = message.second;
}

void client_OnAttributeOff(const AttributeOffMessage& message) {
    charattr_EnableValue(message.entry, /*enabled=*/false);
}
void client_OnAttributeSwitches(const AttributeSwitchesMessage& message) { charattr_UnpackRuleFlags(message.switches); }

// The host's own player stands where the server has them, and has the slot's rounds.
static void TakePlace(const EntryMessage& entry) {
    if (!player_Local) return;
    if (client_State.spectator)
        hud_ApplyDeclutterLevel(DECLUTTER_ALL);
    else if (!game_Role.host)
        player_Local->flags &= ~DCB_HIDDEN;
    if (game_Role.host) return;
    player_Local->pose = entry.pose;
    sim_ResetMotionState(player_Local);
    for (size_t id = 0; id < entry.carried.size(); ++id)
        wpn_LocalPools.carried[id] = std::max(entry.carried[id], UNLIMITED);
    if (player_State.slots) wpn_FillClips(player_State.slots, player_Local);
}

static void TakeWaypoints(const EntryMessage& entry) {
    if (!gametype_IsCoop(game_Start.game_type)) return player_ListGoalsByType();
    player_Goals = {};
    for (const EntryMessage::Waypoint& waypoint : entry.waypoints) {
        MarkerDcb* marker = dcb_AsMarker(dcb_GetObjectChecked(POOL_MARKERS, waypoint.marker));
        if (!marker || !marker->item) continue;
        std::string key = text_Format("STRWPNAME%03i", waypoint.name_number);
        const char* name = text_GetMissionString("WPNames", key);
        std::snprintf(marker->name, sizeof marker->name, "%.15s", *name ? name : text_GetGameString("WPNames", key));
        marker->chained = waypoint.chained;
        player_Goals.list.push_back(marker);
    }
}

static void TakeLocations(const EntryMessage& entry) {
    mission_LocationCount = static_cast<int>(std::min<size_t>(entry.locations.size(), LOCATION_NAMES));
    for (int i = 0; i < mission_LocationCount; ++i)
        std::snprintf(mission_LocationNames[i], sizeof mission_LocationNames[i], "%s",
                      entry.locations[static_cast<size_t>(i)].name.c_str());
}

void client_OnEntry(const EntryMessage& entry) {
    ClientState& c = client_State;
    c.spawn_stamp = entry.stamp;
    c.choosing_insertion = (entry.flags & EntryMessage::INSERTION_POINTS) && !c.spectator;
    c.no_default_spawns = entry.flags & EntryMessage::NO_DEFAULT_SPAWNS;
    c.cease_fire = entry.flags & EntryMessage::CEASE_FIRE;
    c.waiting_for_spawn = c.chat_blocked = false;
    TakePlace(entry);
    TakeWaypoints(entry);
    if (!game_Role.host) TakeLocations(entry);   // the host's list may be longer than a message
    client_AskForChanges();
    client_AskForPlayers();
}

// What this game wants of them: nobody looks for the information pages before they play.
static void TellRules() {
    if (!game_Role.network_game) return;
    std::string rules = overlay_GetRulesText(game_Start.game_type, player_Local ? player_Local->team : 0);
    if (rules.empty()) rules = overlay_GetBriefingText(/*extended=*/false);
    if (rules.empty()) return;
    hud_AddChatMessage(game_GetGameTypeName(game_Start.game_type, /*form=*/0) + ": " + rules,
                       static_cast<int>(COLOUR_YELLOW), LOG_TICKS);
}

void client_OnEntryComplete(const EntryCompleteMessage&) {
    client_State.entered = true;
    blip_ClearAll();
    TellRules();
    if (!client_State.server_message.empty() && !std::exchange(client_State.greeted, true))
        hud_AddChatMessage(client_State.server_message, /*colour=*/-1, LOG_TICKS);
}

void client_OnQuality(const QualityMessage& message) { client_State.server_quality = message.level; }

// --- The end

int client_FindWinner(const GameOverResult& result) {
    int type = game_Start.game_type;
    bool fourSides = gametype_MayHaveFourSides(type) && game_Match.mp_numteams == 4;   // two results are known
    bool mostWins = gametype_HasSides(type) && !gametype_HasTargets(type) && !fourSides;
    if (result.winner || result.tie || !mostWins) return result.winner;
    auto [blue, red] = result.side_results;
    return blue == red ? 0 : blue > red ? 1 : 2;
}

enum Outcome { OUTCOME_DRAWN, OUTCOME_WON, OUTCOME_LOST };

static Outcome OutcomeFor(const GameOverResult& result, int team) {
    if (result.tie) return OUTCOME_DRAWN;
    if (game_IsTeamGame()) {
        int winner = client_FindWinner(result);
        return !winner ? OUTCOME_DRAWN : winner == team ? OUTCOME_WON : OUTCOME_LOST;
    }
    bool shared = !result.names[1].empty() && result.results[0] == result.results[1];
    if (result.own_row > shared) return OUTCOME_LOST;
    return shared ? OUTCOME_DRAWN : OUTCOME_WON;
}

static void SoundEnd(const GameOverResult& result) {
    static constexpr const char* SOUNDS[] = {"MATCH_DRAWN", "MATCH_WON", "MATCH_LOST"};
    if (!game_Role.network_game || !player_Local || client_State.spectator) return;
    snd_Play2D(snd_FindSound(SOUNDS[OutcomeFor(result, player_Local->team)]));
}

static void EndGame(GameOverResult result) {
    SoundEnd(result);
    result.time = std::max(time_TickMs(), 1u);
    client_State.game_over = std::move(result);
    client_BeginReport();
    if (game_Role.host) return;
    game_Session.game_over = true;
    client_State.shows_results = true;
}

void client_OnSidesGameOver(const SidesGameOverMessage& message) {
    game_Session.winner = game_Session.result = message.winner;
    EndGame({.winner = message.winner,
             .side_results = {message.results[0], message.results[1]},
             .tie = message.tie,
             .own_row = message.own_row});
}

void client_OnPlayersGameOver(const PlayersGameOverMessage& message) {
    GameOverResult result{.tie = message.tie, .own_row = message.own_row};
    for (size_t i = 0; i < std::size(message.names); ++i) {
        result.names[i] = text_Printable(message.names[i]);
        result.results[i] = message.results[i];
    }
    EndGame(std::move(result));
}

void client_OnLoadPoint(const LoadPointMessage&) {
    bool loaded = save_PerformPendingLoad();
    game_Session.save_load_pending = false;
    if (!loaded && game_ExitReason == EXIT_NONE) game_ExitReason = EXIT_RESTART;
}

void client_OnBackToJoining(const BackToJoiningMessage&) {
    ++client_State.restarts;
    if (game_Role.host) return;
    client_State.shows_results = false;
    client_State.chat_blocked = game_Session.game_over = true;
    player_ClearControls();
}
