/*
 * Holds the lobby's shared state, empty until other code fills it.
 */
#include "lobby/lobby.h"

QZUGateInfo lobby_Gate;
LobbyLink lobby_Link;
VexaVarManager lobby_HostVars, lobby_PlayerVars;
