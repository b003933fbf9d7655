/*
 * Gathers the server's current state as named texts in lobby_HostVars and, where a post address
 * and port are set and there is no UDP lobby, sends the same set as one datagram line.
 * server_PublishInfo leads: it returns at once outside online network games, then SetAll writes
 * the values, server_BuildAnnouncement reads them back, and the QZUClientManager update comes
 * last. The order matters, because the line holds whatever SetAll stored before it.
 */
#include "server/admin/advertise.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "net/session/session.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "server/server.h"
#include "server/slots/admission.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

static const char* Sky(const char* key) { return text_GetGameString("Skyharbor", key); }
static const char* YesOrNo(bool yes) { return Sky(yes ? "STRZELL11" : "STRZELL12"); }
static std::string OrBlank(const std::string& text) { return text.empty() ? " " : text; }

static std::string Region() {
    static constexpr const char* REGIONS[] = {"STRZELL07", "STRZELL08", "STRZELL09"};
    // A negative kind turns into a huge size_t, so the single test against the table's size
    // catches values off either end and gives "?".
    auto region = static_cast<size_t>(mission_Header.terrain_kind);
    return region < std::size(REGIONS) ? Sky(REGIONS[region]) : "?";
}

static std::string TimeOfDay() {
    static constexpr std::pair<const char*, const char*> NAMES[] = {
        {"UNKNOWN", "Unknown"}, {"DAWN", "Dawn"}, {"DAY", "Day"}, {"DUSK", "Dusk"}, {"NIGHT", "Night"}};
    auto time = static_cast<size_t>(game_Session.time_of_day);
    // A value outside the table falls back to row 0 and reads as unknown.
    auto [key, otherwise] = NAMES[time < std::size(NAMES) ? time : 0];
    return text_GetGameStringOr("TimeOfDay", key, otherwise);
}

static std::string Age() {
    uint32_t seconds = (time_TickMs() - server_State.start_tick) / 1000;
    // 93784 seconds come out as "1 02:03:04": 93784 / 86400 is 1, 26 % 24 is 2, 1563 % 60 is 3 and
    // 93784 % 60 is 4.
    return text_Format("%u %2.2u:%2.2u:%2.2u", seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60);
}

static std::string Country() {
    const std::string& country = cfg_Settings.country;
    // "XX" is what a locked server gives in place of its country, so a configured "XX" must not
    // pass for it: that goes out as a blank, like an empty one.
    return server_State.locked ? "XX" : country == "XX" ? " " : OrBlank(country);
}

// A host who does not play counts for nobody.
static void SetAll() {
    auto set = [](const char* name, const std::string& value) { lobby_HostVars.Set(0, name, value); };
    auto setNumber = [](const char* name, int value) { lobby_HostVars.SetInt(0, name, value); };
    const NetSessionDesc& session = net_Manager.session;
    bool plays = game_Role.client;
    // May be empty, in which case the name in the mission header is published instead.
    const char* title = text_GetMissionString("info", "title");

    set("LobbyName", lobby_Gate.lobby_name);
    set("HostKey", lobby_Link.host_key);
    set("ServerName", session.name);
    set("GameType", game_GetGameTypeName(game_Start.game_type, /*form=*/1));
    set("MissionName", *title ? title : mission_Header.name);
    set("Region", Region());
    setNumber("Players", static_cast<int>(std::ranges::count_if(server_Slots(), server_IsPlayerSlot)));
    // With 16 slots, a host who plays publishes 16 and one who does not publishes 15.
    setNumber("MaxPlayers", static_cast<int>(server_Slots().size()) - !plays);
    for (int i = 0; i < NetQualitySide::MEASURES; ++i)
        setNumber(text_Format("MI%d", i + 1).c_str(), net_Quality.server.averages[static_cast<size_t>(i)]);
    set("Dedicated", YesOrNo(!plays));
    set("Locked", YesOrNo(server_State.locked));
    set("Skins", YesOrNo(false));   // players have those of "Avatars.def"
    set("TimeLeft", game_Session.time_left < 0 ? std::string(Sky("STRZELL10"))
                                               : text_Format("%i", game_Session.time_left / TICKS_PER_MINUTE));
    set("Password", YesOrNo(!session.password.empty()));
    set("Tracers", YesOrNo(!(game_Match.mpattrib & RULE_NO_TRACERS)));
    set("Mod", OrBlank(game_Start.expansion));
    set("Country", Country());
    set("Msg", cfg_Settings.servermsg);
    set("Port", "-1");
    set("AllowPing", "y");
    set("Age", Age());
    set("TimeOfDay", TimeOfDay());
    setNumber("AppID", net_GetAppId());
    setNumber("PCIDKey", server_HostKeys.Current());
    setNumber("GameServerBaffleKey", server_State.number);
    set("Stat", "N");
    set("LevelRange", " ");
    setNumber("BBMode", 0);
    set("GCC", stats_Server.country_code);
    set("GV", text_Format("V%s", NET_VERSION_TEXT));
    set("Version", text_Format("V%s", NET_VERSION_TEXT));
    if (lobby_Gate.extended_metrics) {
        set("CountryName", machine_CountryName());
        set("Lang", machine_LanguageName());
        setNumber("TZB", machine_TimeZoneBias());
    }
    set("Ver1", "3");
    set("Ver2", "2345");
}

// --- The announcement

// "" is "---"; what would end a value is "+".
static std::string Escaped(std::string text) {
    // "Red Fox?" becomes "Red+Fox+". A lone blank becomes "+", so only a text that is empty after
    // this step gives "---".
    text = text_Printable(text);
    for (char& c : text)
        if (std::string_view(" ?@=").find(c) != std::string_view::npos) c = '+';
    return text.empty() ? "---" : text;
}

std::string server_BuildAnnouncement() {
    std::string line = text_Printable(lobby_Gate.lobby_name) + "  HostKey = " + Escaped(lobby_Link.host_key);
    // Once escaped, neither name nor value holds a blank or "=", so those that stand in this part
    // of the line are separators.
    for (const VexaVarEntry& entry : lobby_HostVars.Entries())
        line += " " + Escaped(entry.name) + " = " + Escaped(entry.value);
    std::string player;
    // The name follows only when the lookup returns 0; otherwise "p=" stands with nothing behind
    // it. With lists_players off there is no "p" at all.
    if (server_State.lists_players)
        line += lobby_PlayerVars.Get(0, "PlayerName", &player) == 0 ? " p=" + Escaped(player) : " p=";
    return line;
}

// Age, time left and player count are worked out anew at each call and stay as they are until the
// next one.
void server_PublishInfo(bool only_local) {
    if (!game_Role.network_game || net_Manager.game_type != NET_ONLINE || only_local) return;
    SetAll();
    if (!lobby_Gate.has_udp_lobby && lobby_Gate.post_address && lobby_Gate.post_port) {
        std::string line = server_BuildAnnouncement();
        net_SendRawDatagram(lobby_Gate.post_address, lobby_Gate.post_port,
                            {reinterpret_cast<const uint8_t*>(line.data()), line.size()});
    }
    QZUClientManager::UpdateHost(/*all=*/false);
}

// The flag flips before publishing, so the line sent by this very call already follows the new
// state. It also flips when server_PublishInfo returns early.
bool server_RepublishInfo() {
    server_State.lists_players = !server_State.lists_players;
    server_PublishInfo();
    return server_State.lists_players;
}
