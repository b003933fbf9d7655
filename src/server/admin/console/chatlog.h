// What players have said on this server, for the administration console: on a server without a player no message log
// shows it. Whoever relays a chat line to all keeps it here.
#pragma once
#include <string>
#include <string_view>

void server_KeepChatLine(std::string_view line);   // "name: text"
std::string server_ListChat();                     // the last 40 lines, the oldest first, each with CR LF
