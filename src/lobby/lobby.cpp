#include "lobby/lobby.h"

QZUGateInfo lobby_Gate;
VexaVarManager lobby_HostVars, lobby_PlayerVars;
std::string lobby_HostKey;
