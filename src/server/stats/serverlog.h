// Server log: notable events in "_svrlog.txt", written 20 lines at a time. Dedicated servers have it on.
#pragma once
#include <string_view>

void server_EnableLog(bool on);           // begins a new file
void server_Log(std::string_view text);   // at most 511 characters; nothing while it is off
void server_FlushLog();
void server_DeleteLog();
