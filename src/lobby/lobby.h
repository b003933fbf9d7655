// The lobby: what the gateway told this program of the online service, which game was chosen there, and what the hosted
// game says of itself. The parts of the lobby client, in the order in which they are used:
//
//     gate.h         asks the gateway where the lobby is
//     client.h       connects to it and keeps the connection: QZUClientManager::Pump runs in every tick
//     hosting.h      hosts a listed game, or joins one
//     statements.h   what this program and the lobby say to each other
//     errors.h       why something failed, as the keys of the player's texts
#pragma once
#include "vexa/data/vars.h"
#include <cstdint>
#include <string>
#include <vector>

// Each is empty or 0 until a query has succeeded.
struct QZUGateInfo {
    std::string lobby_name;            // LOBBYNAME
    uint32_t post_address = 0;         // POSTIPADDRESS
    int post_port = 0;                 // POSTIPPORT
    std::string statistics_label;      // METLABEL
    uint32_t statistics_address = 0;   // of METIPADDRESS
    int statistics_port = 0;           // METIPPORT
    int statistics_ping = 0;           // METPING: above 0, clients report the pings that they measured
    int extended_metrics = 0;          // METEXT
    bool has_udp_lobby = false;        // UDPSKYHARBOR: the lobby has a channel of its own

    std::vector<std::string> udp_lobbies;        // UDPSKYHARBOR: "host:port"
    std::string udp_codes[2];                    // UDPCODE1, UDPCODE2: the lobby gets them back
    std::string start_url_template, start_url;   // STARTUPURL; with its placeholders filled
    uint32_t reflected_address = 0;              // this program as the service sees it
    int reflected_port = 0;
    int use_junction = 0, clear_junction = 0;
    std::string character_request;   // GLSVSSREQUEST: asks for the record of the player's character ...
    int character_interval = 0;      // GLSVSSRIMS, milliseconds: ... so often in the menus
    int character_delay = 0;         // GLSVSSAGRMS, milliseconds: ... and so long after a game
    bool done = false;               // the query has succeeded; it holds until the program ends
};
extern QZUGateInfo lobby_Gate;

// The game that the player chose on the service's pages: theirs to host or to join. mainmenu_ParseJoinLink fills it.
struct LobbyLink {
    std::string host_key;      // they host
    std::string server_name;   // they join
    uint32_t address = 0;
    int port = 0;
    int app_id = 0;
    int lan = 0;   // not 0: they are in the same network as the server, and use this address, if there is one:
    uint32_t lan_address = 0;
    int lan_port = 0;
    uint32_t junction_address = 0;   // 0: the server can be reached without one
    int junction_port = 0, junction_code = 0;
};
extern LobbyLink lobby_Link;

extern VexaVarManager lobby_HostVars;     // group 0: the hosted game
extern VexaVarManager lobby_PlayerVars;   // a group for each player slot
