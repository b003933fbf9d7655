// The HUD's message line: one text for the local player, such as that of a weapon's action.
// Safe without a device.
#pragma once
#include <string_view>

void hud_SetMessageLine(std::string_view text);   // at most 255 characters are kept
