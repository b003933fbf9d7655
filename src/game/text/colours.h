// Colours that texts and markers share: 0xAARRGGBB.
#pragma once
#include <cstdint>

inline constexpr uint32_t COLOUR_WHITE = 0xFFFFFFFF, COLOUR_BLACK = 0xFF010101, COLOUR_GREEN = 0xFF00FF00,
                          COLOUR_TEAM_1 = 0xFF80A0FF, COLOUR_YELLOW = 0xFFF0F000, COLOUR_TEAM_2 = 0xFFFF5050,
                          COLOUR_MAGENTA = 0xFFFF40FF, COLOUR_OFF_SCREEN = 0xFFFF8020, COLOUR_GREY = 0xFFA0A0A0,
                          COLOUR_CYAN = 0xFF00EAE7;
inline constexpr uint32_t COLOUR_HUD_TEXTS[] = {COLOUR_GREEN, COLOUR_WHITE, COLOUR_YELLOW,
                                                COLOUR_CYAN,  COLOUR_GREY,  COLOUR_OFF_SCREEN};
uint32_t game_TextColour();   // the one that the player chose
