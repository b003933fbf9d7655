// The lobby: what the gateway told this program of the online service, and what the hosted game says of itself there.
// PENDING: the gateway's query and the lobby client, which fill and send these
#pragma once
#include "vexa/data/vars.h"
#include <cstdint>
#include <string>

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
};
extern QZUGateInfo lobby_Gate;

extern VexaVarManager lobby_HostVars;     // group 0: the hosted game
extern VexaVarManager lobby_PlayerVars;   // a group for each player slot

extern std::string lobby_HostKey;   // of the join link that this program was started with
