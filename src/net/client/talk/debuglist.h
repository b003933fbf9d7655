// The list of debug messages that a server may send: the newest sixteen, over the picture while the list is on.
#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>

struct DebugMessage {
    uint32_t time = 0;   // milliseconds
    uint32_t number = 0;
    std::string text;
};

void client_AddDebugMessage(std::string_view text);       // 127 characters are kept
bool client_ToggleDebugList();                            // true: it shows from now on
void client_AgeDebugList();                               // once a frame: drops the oldest after eight seconds
const std::deque<DebugMessage>& client_DebugMessages();   // the oldest first; none while the list is off
