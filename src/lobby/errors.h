// Why the online service refused something: the names of its message codes, and the keys "QZEC01" to "QZEC60" of the
// player's texts in "menutxt.bin".
#pragma once
#include <string>

namespace QZUClientManager {
const char* MsgCodeName(int code);   // the first one's when nobody knows it
}

std::string lobby_GateErrorKey(int result, bool started);   // of StartGateQuery, or of the state after that
std::string lobby_ConnectErrorKey(int result);              // of the five steps of client.h
std::string lobby_HostErrorKey(int messageCode);
std::string lobby_PlayErrorKey(int messageCode, const std::string& otherwise);   // code 0: there was no refusal
