#include "input/console/prompt.h"
#include "core/input/keyboard.h"
#include <utility>

static Prompt prompt;

const Prompt& prompt_Get() { return prompt; }

void prompt_Open(const Prompt& opened) {
    key_TakeText(true);   // what comes before the next tick is typed, too
    prompt = opened;
}

void prompt_Close() { prompt = {}; }

bool prompt_OnKey(uint32_t event) {
    if (!prompt.mode) return false;
    if (prompt.onKey && prompt.onKey(event)) return true;
    int character = key_Character(event);
    switch (key_Code(event)) {
    case KEY_ESCAPE:
        prompt_Close();
        break;
    case KEY_BACKSPACE:
        if (!prompt.text.empty()) prompt.text.pop_back();
        break;
    case KEY_ENTER: {
        Prompt closed = std::exchange(prompt, {});   // what is done may open the next one
        if (closed.done) closed.done(closed.text);
        break;
    }
    default:
        if (character >= 32 && character != 127 && prompt.text.size() < prompt.most)
            prompt.text.push_back(static_cast<char>(character));
    }
    return true;
}
