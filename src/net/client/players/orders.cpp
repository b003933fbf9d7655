// What a server makes a client do or show, beside the game itself.
#include "audio/game/sound.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/overlays/overlays.h"
#include "menu/ingame.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "net/session/send.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/life.h"
#include "world/sim/soldier/person.h"
#include <cctype>
#include <set>

// The exit reason itself: while a menu is up no action runs.
void client_OnLeaveMission(const LeaveMissionMessage&) {
    if (!game_Role.host && game_ExitReason == EXIT_NONE) game_ExitReason = EXIT_LEFT;
}

// A client gets the time from the world update.
void client_OnTimeLeft(const TimeLeftMessage& message) {
    if (game_Role.host) game_Session.time_left = message.seconds < 0 ? -1 : message.seconds * TICKS_PER_SECOND;
}

void client_OnDirective(const DirectiveMessage& message) {
    if (game_Role.host) return;   // it has shown it already
    if (message.kind == DirectiveMessage::LISTED) {
        overlay_AnnounceDirective(message.place, message.win != 0, message.value != 0, message.sound);
        if (message.sound == 1 && player_Local)
            snd_Play3D(snd_Named.new_goal, player_Local->pose.position, player_Local);
    } else if (message.kind == DirectiveMessage::TEXT) {
        overlay_PostSystemMessage(text_FindMissionOrGameString(message.key), message.value, message.key);
    }
}

// --- The menus' variables

// They hold logins and addresses: a server sets only names of its own.
void client_OnMenuVariable(const MenuVariableMessage& message) {
    static constexpr size_t NAMES = 64;
    static std::set<std::string, std::less<>> own;
    auto isControl = [](char c) { return std::iscntrl(static_cast<unsigned char>(c)) != 0; };
    bool plain = std::ranges::none_of(message.name, isControl) && std::ranges::none_of(message.value, isControl);
    bool kept = name_Begins(message.name, "PERSISTENT") || name_Same(message.name, "JUNCTIONCODE");
    if (!plain || kept || message.name.empty()) return;
    if (!own.contains(message.name) && (own.size() >= NAMES || mainmenu_HasVariable(message.name))) return;
    if (mainmenu_SetVariable(message.name, message.value)) own.insert(message.name);
}

// --- The line

void client_OnNetworkDelay(const NetworkDelayMessage& message) {
    static constexpr int DELAY_MOST = 100;
    if (game_Role.host || !net_Manager.client || message.value < 0 || message.value > DELAY_MOST) return;
    int usual = net_GetProtocolModeFlags();
    net_Manager.client->own[NP_SEND_HOLDOFF] = std::max(message.value, 1) * usual;
}

void client_OnQualityReport(const QualityReportMessage&) {
    const auto& averages = net_Quality.client.averages;
    net_SendToServer(QualityReportRequest{{client_State.server_quality, averages[0], averages[1], averages[2]}});
}

// --- For tests of a server

void client_OnSpawnMarkers(const SpawnMarkersMessage& message) {
    client_State.spawn_markers.clear();
    for (const auto& place : message.places) client_State.spawn_markers.push_back(place.position);
}

static void Say(const char* text) { hud_AddSystemMessage(text, /*colour=*/-1, LOG_TICKS); }

void client_OnVanish(const VanishMessage& message) {
    client_State.vanished = message.on;
    if (player_Local) dcb_SetHidden(player_Local, message.on);
    Say(message.on ? "!Poof!" : "!Unpoof!");
}

void client_OnTeleport(const TeleportMessage& message) {
    if (message.ok && player_Local) {
        player_Local->pose = message.pose;
        sim_ResetMotionState(player_Local);
    }
    Say(message.ok ? "!Presto!" : "!Fizzle!");
}
