// Server log: notable events in "_svrlog.txt", each with its time, written 20 lines at a time or when it is flushed.
// Dedicated servers have it on.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct ServerPlayerSlot;

void server_EnableLog(bool on);                // begins a new file
void server_Log(std::string_view text);        // at most 511 characters; nothing while it is off
void server_LogEvent(std::string_view text);   // to the terminal, too: what who runs the server wants to see at once
void server_LogPlayer(const ServerPlayerSlot& slot, std::string_view what);   // likewise, with who and where from
// Likewise, with what they read. Anybody can have themselves refused without end, so only some get a line, which counts
// the others. The name may be missing.
void server_LogRefusal(uint32_t address, std::string_view name, const std::string& why);
void server_FlushLog();
void server_DeleteLog();
