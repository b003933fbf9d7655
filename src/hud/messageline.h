// Single lines of text that the HUD keeps: the notice in the lower middle, such as that of a weapon's action, and
// the two lines of a fire team's orders. The scrolling logs are in game/text/messages.h.
// Safe without a device.
#pragma once
#include <string>
#include <string_view>

void hud_SetMessageLine(std::string_view text);   // at most 255 characters are kept
const std::string& hud_GetMessageLine();          // empty once it has stood for three seconds

inline constexpr int ORDERS_LINES = 2;
void hud_SetOrdersLine(int line, std::string_view text);   // 127 characters; another line than 0 or 1 is ignored
const std::string& hud_GetOrdersLine(int line);

void hud_ClearLines();   // by hud_Init
