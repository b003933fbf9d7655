// Why a join failed or a connection ended, in the player's language.
#pragma once
#include <string>

std::string net_GetStartErrorText();   // after a session or a search that did not start
std::string net_GetLastErrorText();    // of the client's connection; "" when all is well
