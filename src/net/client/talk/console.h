// The client's console: which lines run here, which the server gets, and what the server may have this client do.
// input/console/console.h takes what is typed.
#pragma once
#include "net/messages/talk.h"

inline constexpr int UPSTREAM_MOST = 5;
enum UpstreamMode { UPSTREAM_PRE, UPSTREAM_POST };   // what is lost: datagrams that leave, or those that come

struct ClientConsole {
    int upstream_level = 0;   // 0 to 5, see client_WorsenLine
    UpstreamMode upstream_mode = UPSTREAM_PRE;
    bool shows_extra_scores = false;   // the scoreboard's last column
};
extern ClientConsole client_Console;

bool client_ExecConsoleText(std::string_view line);   // true: a command took it
bool client_RunOwnCommand(std::string_view line);     // only those that no server needs to know
void client_SendConsoleLine(std::string_view line);   // to the server, once a second
void client_StoreCommandWord(const CommandWordMessage& word);
void client_ResetConsole();          // a game is left: other servers have other words
void client_WorsenLine(int level);   // on purpose, to try how a game bears it: each level loses 5 datagrams of 100

void client_OnConsoleLine(const ConsoleMessage& message);
void client_OnCommand(const ClientCommandMessage& message);
