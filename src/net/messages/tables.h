// The two handler tables of the game's protocol. Each ends with a row without a name.
#pragma once
#include "vexa/np/protocol.h"

extern const VexaNPMessageRow net_ServerTable[];   // the requests that a server takes
extern const VexaNPMessageRow net_ClientTable[];   // the messages that a client takes
