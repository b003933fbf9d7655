// Punts: players whom the server itself throws out, each with its reason. Keeps the last 256, counts them by kind, and
// writes the logs "punt.log", "_PUNT.TXT" and "_CHEAT.TXT".
#pragma once
#include <cstdint>
#include <string_view>

struct ServerPlayerSlot;

enum PuntReason : int32_t {
    PUNT_NO_REASON = 0,
    PUNT_TEAM_KILLS = 6,
    PUNT_DEAD_TOO_LONG = 7,
    PUNT_HEIGHTS = 9,
    PUNT_COLOURS = 10,
    PUNT_NO_ATTRIBUTES = 16,
    PUNT_NO_TIMESTAMP = 24,
    PUNT_NO_MODELS = 34,
    PUNT_NEVER_SPAWNED = 35,
};

// Never the host's own slot, nor one with noPunt. The values are checksums, the player's and the server's own.
void LogPuntEvent(ServerPlayerSlot* slot, PuntReason reason, uint32_t clientValue = 0, uint32_t serverValue = 0);
void server_LogPunt(const ServerPlayerSlot* slot, PuntReason reason, uint32_t clientValue, uint32_t serverValue);

// Lines of the two text logs, while /PUNTLOG and /CHEATLOG have them on. The slot may be null.
void server_LogPuntText(const ServerPlayerSlot* slot, std::string_view label, std::string_view text);
void server_LogCheatText(const ServerPlayerSlot* slot, std::string_view text);

bool server_WritePuntLog();       // "punt.log"; false: it cannot be written
void server_ShowPuntCounters();   // a line in the host's chat
void server_ClearPunts();         // when the server starts
