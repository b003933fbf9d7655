#include "hud/messageline.h"
#include "core/log/assert.h"
#include "game/ticks.h"

static constexpr size_t NOTICE_LENGTH = 255, ORDERS_LENGTH = 127;
static constexpr int NOTICE_TICKS = 3 * TICKS_PER_SECOND;

static struct {
    std::string notice;
    int notice_tick = 0;
    std::string orders[ORDERS_LINES];
} lines;

void hud_SetMessageLine(std::string_view text) {
    lines.notice = text.substr(0, NOTICE_LENGTH);
    lines.notice_tick = game_TickCount;
}

const std::string& hud_GetMessageLine() {
    if (game_TickCount - lines.notice_tick > NOTICE_TICKS) lines.notice.clear();
    return lines.notice;
}

void hud_SetOrdersLine(int line, std::string_view text) {
    if (line >= 0 && line < ORDERS_LINES) lines.orders[line] = text.substr(0, ORDERS_LENGTH);
}

const std::string& hud_GetOrdersLine(int line) {
    ASSERT(line >= 0 && line < ORDERS_LINES);
    return lines.orders[line];
}

void hud_ClearLines() { lines = {}; }
