// Keywords that run on clients: the host sends them with the values of their arguments (ScriptMessage).
#pragma once
#include "missions/wac/language/vocabulary.h"
#include "net/messages/mission.h"

// Tells the clients, if the keyword is for them. True: it runs only there.
bool wac_Replicate(int keyword, const WacCall& call);
ScriptMessage wac_MakeMessage(int keyword, WacCall call);
