/*
 * Keeps the latest chat lines in a queue that drops its oldest once LOG_LINES are held, so that a
 * listing runs from oldest to newest.
 */
#include "server/admin/console/chatlog.h"
#include "core/text/format.h"
#include "game/text/messages.h"
#include <deque>

static std::deque<std::string> lines;

void server_KeepChatLine(std::string_view line) {
    if (line.empty()) return;
    if (lines.size() == LOG_LINES) lines.pop_front();
    lines.push_back(text_Printable(line.substr(0, LOG_LINE_LENGTH)));
}

std::string server_ListChat() {
    std::string text;
    for (const std::string& line : lines) text += line + "\r\n";
    return text;
}
