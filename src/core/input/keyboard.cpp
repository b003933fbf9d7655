#include "core/input/keyboard.h"
#include "platform/files/textcode.h"
#include <array>

static constexpr size_t RING = 256;   // more keys than anybody types between two ticks; later ones are dropped

static struct {
    std::array<uint32_t, RING> events;
    size_t first = 0, count = 0;
    bool down[256] = {};
    bool ctrlAlone = false;
    uint32_t lastData = 1;
    KeyCallback callback = nullptr;
} keys;

uint32_t key_GetEvent() {
    if (keys.count == 0) return 0;
    uint32_t event = keys.events[keys.first];
    keys.first = (keys.first + 1) % RING;
    --keys.count;
    return event;
}

void key_FlushEvents() { keys.count = 0; }
bool key_IsEnter(uint32_t event) { return key_Code(event) == KEY_ENTER && (event & KEYEVENT_EXTENDED); }
bool key_IsDown(int code) { return code > 0 && code < 256 && keys.down[code]; }
void key_ClearScrollLock() {}

int key_Digit(uint32_t event) {
    int typed = key_Character(event) - '0', key = key_Code(event) - KEY_0, pad = key_Code(event) - KEY_PAD_0;
    if (typed >= 0 && typed <= 9) return typed;
    if (pad >= 0 && pad <= 9) return pad;
    bool isShortcut = event & (KEYEVENT_CTRL | KEYEVENT_ALT);   // Ctrl-2 takes the second seat
    return key >= 0 && key <= 9 && !isShortcut ? key : -1;
}

uint8_t key_PrintedOn(int code) {
    uint8_t character = text_UnicodeToAnsi(input_PrintedOn(static_cast<uint8_t>(code)));
    bool isSmall = character >= 0xE0 && character != 0xF7 && character != 0xFF;
    return isSmall ? character - 0x20 : character;
}

void key_SetCallback(KeyCallback callback) {
    keys.callback = callback;
    if (callback) key_TakeText(true);
}

static void QueueEvent(uint32_t event) {
    if (keys.count == RING) return;
    keys.events[(keys.first + keys.count) % RING] = event;
    ++keys.count;
}

static void NotifyCallback(KeyMessage message, uint32_t code) {
    if (keys.callback) keys.callback(message, code, keys.lastData);
}

void key_OnKey(const KeyInput& key) {
    uint32_t modifiers = (keys.down[KEY_CTRL] ? KEYEVENT_CTRL : 0) | (keys.down[KEY_SHIFT] ? KEYEVENT_SHIFT : 0) |
                         (keys.down[KEY_ALT] ? KEYEVENT_ALT : 0);
    keys.down[key.code] = key.down;
    keys.lastData = 1 | key.scan << 16 | (key.extended ? 0x01000000 : 0) | (key.repeat ? 0x40000000 : 0);
    if (!key.down) {
        if (key.code == KEY_CTRL && keys.ctrlAlone) QueueEvent(KEY_CTRL | KEYEVENT_CTRL | KEYEVENT_ALONE);
        return NotifyCallback(KeyMessage::Up, key.code);
    }
    keys.ctrlAlone = key.code == KEY_CTRL;
    if (key.code == KEY_CTRL) modifiers &= ~KEYEVENT_CTRL;   // a held Ctrl repeats
    uint32_t character =
        key.code == KEY_BACKSPACE || key.code == KEY_TAB || key.code == KEY_ENTER || key.code == KEY_ESCAPE ? key.code
                                                                                                            : 0;
    QueueEvent(key.code | character << 8 | modifiers | (key.extended && key.code == KEY_ENTER ? KEYEVENT_EXTENDED : 0) |
               (key.repeat ? KEYEVENT_REPEAT : 0));
    NotifyCallback(KeyMessage::Down, key.code);
    if (character) NotifyCallback(KeyMessage::Character, character);
}

void key_OnCharacter(uint32_t unicode) {
    uint8_t character = text_UnicodeToAnsi(unicode);
    if (character < 32) return;
    // It belongs to the key right before it, unless that has one already.
    uint32_t* last = keys.count ? &keys.events[(keys.first + keys.count - 1) % RING] : nullptr;
    if (last && !key_Character(*last))
        *last |= static_cast<uint32_t>(character) << 8;
    else
        QueueEvent(KEY_TEXT | static_cast<uint32_t>(character) << 8);
    NotifyCallback(KeyMessage::Character, character);
}
