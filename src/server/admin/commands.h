// The server's own console commands: BAN, UNBAN, BAN_PLAYER, BANDWIDTH, NETWORK_DELAY and PUNT. Asked after the
// server's text commands.
#pragma once
#include <string>
#include <string_view>

struct ServerPlayerSlot;

// The issuer gets the answers; null: the host's own console line, which has none. False: no command of these, or not
// for this issuer. `problem` gets why a command that was taken did nothing.
bool server_AdminCommand(ServerPlayerSlot* issuer, std::string_view line, std::string* problem = nullptr);
