#include "game/settings/switches.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include <charconv>
#include <cstdlib>
#include <variant>

Switches main_Switches;

static constexpr size_t LOBBY_ADDRESSES = 6;
static constexpr int GATEWAY_PORT = 7597;

namespace {
struct SetTo {
    bool Switches::*member;
    bool on = true;
};
struct Text {
    std::string Switches::*member;
    size_t most;
};
struct Number {
    int Switches::*member;
};
struct LobbyAddress {};
struct JoinAddress {};
}   // namespace

// What a switch does. All but SetTo take the next argument, JoinAddress only one that is no switch.
struct SwitchRow {
    const char* name;
    std::variant<SetTo, Text, Number, LobbyAddress, JoinAddress> what;
};
static const SwitchRow SWITCHES[] = {
    {"/w", SetTo{&Switches::windowed}},
    {"/SERVEONLY", SetTo{&Switches::serveOnly}},
    {"/MANY", SetTo{&Switches::many}},
    {"/HOST", Text{&Switches::hostFile, 260}},
    {"/JOIN", JoinAddress{}},
    {"/PASSWORD", Text{&Switches::joinPassword, 63}},
    {"/FORCE30", SetTo{&Switches::force30}},

    {"/LOADBAR", SetTo{&Switches::loadBarDigits}},
    {"/NOHUD", SetTo{&Switches::noHud}},
    {"/NOPARTICLES", SetTo{&Switches::noParticles}},
    {"/RECORD", SetTo{&Switches::record}},
    {"/PLAYBACK", Text{&Switches::playback, 260}},
    {"/PROFILE", Text{&Switches::matchHistory, 260}},

    {"/ERRLOG", SetTo{&Switches::errorLog}},
    {"/MENULOG", SetTo{&Switches::menuLog}},
    {"/CONNECTLOG", SetTo{&Switches::connectLog}},
    {"/NOCONNECTLOG", SetTo{&Switches::connectLog, false}},
    {"/INOUT", SetTo{&Switches::trafficLog}},
    {"/NETFLOW2", SetTo{&Switches::flowLog}},
    {"/PUNTLOG", SetTo{&Switches::puntLog}},
    {"/PUNT.TXT", SetTo{&Switches::puntLog}},
    {"/CHEATLOG", SetTo{&Switches::cheatLog}},

    {"/POSTIPADDRESS", Text{&Switches::postAddress, 63}},
    {"/POSTPORTNUMBER", Number{&Switches::postPort}},
    {"/GLSVSSRIMS", Number{&Switches::glsvssrims}},
    {"/GLSVSSAGRMS", Number{&Switches::glsvssagrms}},
    {"/USEJUNCTION", Number{&Switches::useJunction}},
    {"/CLEARJUNCTION", Number{&Switches::clearJunction}},
    {"/UDPSKYHARBOR", LobbyAddress{}},
    {"/STARTPAGE", Text{&Switches::startPage, 511}},
};

static const SwitchRow* Find(const std::string& name) {
    for (const SwitchRow& row : SWITCHES)
        if (name_Same(row.name, name)) return &row;
    return nullptr;
}

// False: the argument is none that the switch can take.
static bool Take(const SwitchRow& row, const std::string& argument, Switches* out) {
    if (auto* text = std::get_if<Text>(&row.what)) {
        if (argument.empty() || argument.size() > text->most) return false;
        out->*text->member = argument;
    } else if (auto* number = std::get_if<Number>(&row.what)) {
        int value = 0;
        auto [end, error] = std::from_chars(argument.data(), argument.data() + argument.size(), value);
        if (error != std::errc() || end != argument.data() + argument.size()) return false;
        out->*number->member = value;
    } else {
        if (argument.empty() || argument.size() > 31 || out->lobbyAddresses.size() == LOBBY_ADDRESSES) return false;
        out->lobbyAddresses.push_back(argument);
    }
    return true;
}

void switches_Read(const std::vector<std::string>& arguments, Switches* out) {
    for (size_t i = 0; i < arguments.size(); ++i) {
        const SwitchRow* row = Find(arguments[i]);
        if (!row) {
            std::string known;
            for (const SwitchRow& other : SWITCHES) known.append(" ").append(other.name);
            log_Problem("%s is no switch of this program. It knows%s", text_Printable(arguments[i]).c_str(),
                        known.c_str());
        } else if (auto* flag = std::get_if<SetTo>(&row->what)) {
            out->*flag->member = flag->on;
        } else if (std::holds_alternative<JoinAddress>(row->what)) {
            out->join = true;
            if (i + 1 < arguments.size() && !arguments[i + 1].starts_with('/')) out->joinAddress = arguments[++i];
        } else if (i + 1 == arguments.size() || !Take(*row, arguments[i + 1], out)) {
            log_Problem("%s needs a value after it that it can use", row->name);
            if (i + 1 < arguments.size() && !Find(arguments[i + 1])) ++i;
        } else {
            ++i;
        }
    }
    if (out->serveOnly) out->windowed = true;
}

// A file's being there is enough; "_devzell.txt" also names the gateway, as "host" or "host:port".
void switches_ReadMarkers(Switches* out) {
    game_Facts.scrambled_particles = file_Exists("fgn2.bin");
    if (file_Exists("_errlog.txt")) out->errorLog = true;
    Bytes address;
    if (!file_ReadDiskAll("_devzell.txt", &address)) return;
    std::string text(address.begin(), address.end());
    text.resize(std::min(text.find_first_of(" \t\r\n"), text.size()));
    size_t colon = text.find(':');
    int port = colon == text.npos ? 0 : std::atoi(text.c_str() + colon + 1);
    out->gatewayHost = text.substr(0, std::min<size_t>(colon, 63));
    out->gatewayPort = port > 0 && port <= 65535 ? port : GATEWAY_PORT;
}
