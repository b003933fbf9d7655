#include "net/client/talk/debuglist.h"
#include "platform/system/timer.h"

static constexpr size_t MESSAGES = 16, TEXT_LENGTH = 127;
static constexpr uint32_t SHOWN_MS = 8000;

static struct {
    std::deque<DebugMessage> messages;
    uint32_t last = 0;
    bool shown = false;
} list;

void client_AddDebugMessage(std::string_view text) {
    while (list.messages.size() >= MESSAGES) list.messages.pop_front();
    list.messages.push_back({time_TickMs(), ++list.last, std::string(text.substr(0, TEXT_LENGTH))});
}

bool client_ToggleDebugList() { return list.shown = !list.shown; }

void client_AgeDebugList() {
    bool old = !list.messages.empty() && time_TickMs() - list.messages.front().time > SHOWN_MS;
    if (list.shown && old) list.messages.pop_front();
}

const std::deque<DebugMessage>& client_DebugMessages() {
    static const std::deque<DebugMessage> NONE;
    return list.shown ? list.messages : NONE;
}
