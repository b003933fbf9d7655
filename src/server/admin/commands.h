// The server's own console commands: BAN, UNBAN, BANDWIDTH and PUNT. Asked after the server's text commands.
#pragma once
#include <string_view>

struct ServerPlayerSlot;

// The issuer gets the answers; null: the host's own console line, which has none. False: no command of these, or not
// for this issuer.
bool server_AdminCommand(ServerPlayerSlot* issuer, std::string_view line);
