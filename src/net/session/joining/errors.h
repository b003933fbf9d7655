// Why a join failed or a connection ended, in the player's language.
#pragma once
#include <string>

std::string net_GetStartErrorText();   // after a session or a search that did not start
std::string net_GetLastErrorText();    // of the client's connection; "" when all is well

// What a client reads whom the host refuses, with the protocol's numbers, or disconnects, with the game's code.
std::string net_DescribeRefusal(int failure, int number, const std::string& reason = {});
std::string net_DescribeDisconnect(int code, const std::string& reason = {});
