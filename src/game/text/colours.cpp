/*
 * Turns the player's stored choice into a colour; numbers outside the table take its nearest end.
 */
#include "game/text/colours.h"
#include "game/game.h"
#include "hud/hud.h"
#include <algorithm>
#include <iterator>

uint32_t game_TextColour() {
    if (game_Session.text_colour == 0) return hud_GetTextColour();   // the layout's own
    int last = static_cast<int>(std::size(COLOUR_HUD_TEXTS)) - 1;
    return COLOUR_HUD_TEXTS[std::clamp(game_Session.text_colour, 0, last)];
}
