/*
 * Keeps three message logs as fixed arrays. A text is wrapped and pushed piece by piece, so the
 * last piece of a long message ends up in front. Ticking only ages the lines: at life 0 they stay
 * until newer ones push them out or the logs are cleared.
 */
#include "game/text/messages.h"
#include "core/text/format.h"
#include "game/text/colours.h"
#include "game/ticks.h"
#include <algorithm>

MessageLog hud_ChatLog, hud_SystemLog, hud_ThirdLog;

static constexpr int LEAST_STEP = 3 * TICKS_PER_SECOND;

static void AddLine(MessageLog& log, std::string text, uint32_t colour, int ticks) {
    // Three notices of 930 ticks added at once to an empty log live 930, 1116 and 1302 ticks, so
    // the oldest runs out first.
    int life = std::max(ticks, log.lines[0].life + LEAST_STEP);
    std::move_backward(log.lines.begin(), log.lines.end() - 1, log.lines.end());
    log.lines[0] = {std::move(text), colour, life};
}

// A backslash stays with its letter, which would be a tag without it.
static size_t WholeLetters(std::string_view text, size_t length) {
    // After an odd run of backslashes the last one belongs to the next letter, so it moves to the
    // next line too.
    size_t backslashes = length - (text.substr(0, length).find_last_not_of('\\') + 1);
    return backslashes % 2 && length > 1 ? length - 1 : length;
}

static void Add(MessageLog& log, std::string_view whole, int colour, int ticks) {
    static constexpr std::string_view INDENT = "  ";
    std::string text = text_Printable(whole);
    std::string_view rest = text;
    for (bool first = true; !rest.empty(); first = false) {
        size_t width = LOG_LINE_LENGTH - (first ? 0 : INDENT.size()), length = rest.size();
        if (length > width) {
            // Searching up to width itself lets a word end exactly at the limit. A blank at 0
            // would give an empty piece.
            size_t blank = rest.rfind(' ', width);
            length = blank == rest.npos || blank == 0 ? WholeLetters(rest, width) : blank;
        }
        AddLine(log, std::string(first ? "" : INDENT).append(rest.substr(0, length)),
                colour == -1 ? game_TextColour() : static_cast<uint32_t>(colour), ticks);
        rest.remove_prefix(length);
        if (!rest.empty() && rest.front() == ' ') rest.remove_prefix(1);
    }
}

void hud_AddChatMessage(std::string_view text, int colour, int ticks) { Add(hud_ChatLog, text, colour, ticks); }
void hud_AddSystemMessage(std::string_view text, int colour, int ticks) { Add(hud_SystemLog, text, colour, ticks); }
void hud_AddThirdLogMessage(std::string_view text, int colour, int ticks) { Add(hud_ThirdLog, text, colour, ticks); }

void hud_TickMessages() {
    for (MessageLog* log : {&hud_ChatLog, &hud_SystemLog, &hud_ThirdLog})
        for (MessageLine& line : log->lines) line.life = std::max(line.life - 1, 0);
}

void hud_ClearMessages() { hud_ChatLog = hud_SystemLog = hud_ThirdLog = {}; }
