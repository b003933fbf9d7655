// The scrolling message logs of the game: chat, system and a third. The HUD shows their newest lines, the history
// panel sixteen, the administration console all.
#pragma once
#include "game/ticks.h"
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

inline constexpr int LOG_LINES = 40;
inline constexpr size_t LOG_LINE_LENGTH = 119;
inline constexpr int LOG_TICKS = 15 * TICKS_PER_SECOND;   // how long a notice usually shows

struct MessageLine {
    std::string text;
    uint32_t colour = 0;   // 0xAARRGGBB
    int life = 0;          // ticks that it is still shown
};
struct MessageLog {
    std::array<MessageLine, LOG_LINES> lines;   // [0] is the newest
};
extern MessageLog hud_ChatLog, hud_SystemLog, hud_ThirdLog;

// A long text is wrapped, its later lines indented. Colour -1 is the player's text colour. A line stays at least 186
// ticks longer than the one before it, so that a burst of them can be read.
void hud_AddChatMessage(std::string_view text, int colour, int ticks);
void hud_AddSystemMessage(std::string_view text, int colour, int ticks);
void hud_AddThirdLogMessage(std::string_view text, int colour, int ticks);
void hud_TickMessages();   // once a tick: the lives count down
void hud_ClearMessages();
