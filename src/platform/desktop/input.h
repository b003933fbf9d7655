// Keyboard, mouse and game controllers as the system reports them. core/input/ turns this into what the game
// reads; nothing else needs this header, except tests that play the part of the player.
#pragma once
#include <cstdint>

// Key codes: the numbers that key bindings, menu pages and profiles store. Letters and digits are their capital
// ASCII character; left and right Shift, Ctrl and Alt share a code.
enum KeyCode : uint8_t {
    KEY_NONE = 0,
    KEY_BACKSPACE = 8,
    KEY_TAB = 9,
    KEY_ENTER = 13,
    KEY_SHIFT = 16,
    KEY_CTRL = 17,
    KEY_ALT = 18,
    KEY_PAUSE = 19,
    KEY_CAPS_LOCK = 20,
    KEY_ESCAPE = 27,
    KEY_SPACE = 32,
    KEY_PAGE_UP = 33,
    KEY_PAGE_DOWN = 34,
    KEY_END = 35,
    KEY_HOME = 36,
    KEY_LEFT = 37,
    KEY_UP = 38,
    KEY_RIGHT = 39,
    KEY_DOWN = 40,
    KEY_PRINT = 44,
    KEY_INSERT = 45,
    KEY_DELETE = 46,
    KEY_0 = 48,
    KEY_A = 65,
    KEY_LEFT_SYSTEM = 91,
    KEY_RIGHT_SYSTEM = 92,
    KEY_MENU = 93,
    KEY_PAD_0 = 96,
    KEY_PAD_MULTIPLY = 106,
    KEY_PAD_ADD = 107,
    KEY_PAD_SUBTRACT = 109,
    KEY_PAD_DECIMAL = 110,
    KEY_PAD_DIVIDE = 111,
    KEY_F1 = 112,
    KEY_NUM_LOCK = 144,
    KEY_SCROLL_LOCK = 145,
    KEY_SEMICOLON = 186,
    KEY_EQUALS = 187,
    KEY_COMMA = 188,
    KEY_MINUS = 189,
    KEY_PERIOD = 190,
    KEY_SLASH = 191,
    KEY_GRAVE = 192,
    KEY_LEFT_BRACKET = 219,
    KEY_BACKSLASH = 220,
    KEY_RIGHT_BRACKET = 221,
    KEY_QUOTE = 222,
    KEY_EXTRA = 226,
    KEY_TEXT = 231,   // a character that no single key made (composed, or from an input method)
};

struct KeyInput {
    uint8_t code = KEY_NONE;
    bool down = false;
    bool repeat = false;     // the key is held and repeats
    bool extended = false;   // the second key of its code: the keypad's Enter, the right Ctrl and Alt, the arrows ...
    uint8_t scan = 0;        // the key's place on the keyboard
};

enum class MouseAction { Move, Press, Release, Wheel };

struct MouseInput {
    MouseAction action = MouseAction::Move;
    int x = 0, y = 0;     // in the picture
    int dx = 0, dy = 0;   // Move: how far, also beyond the window's edge while the mouse is captured
    int button = 0;       // 1 left, 2 middle, 3 right, 4 and 5 the side buttons
    int clicks = 0;       // Press: 2 is a double click
    int wheel = 0;        // Wheel: notches, away from the player is positive
};

// Filled by core/input; called from win_Pump.
struct InputHandlers {
    void (*key)(const KeyInput&) = nullptr;
    void (*character)(uint32_t unicode) = nullptr;   // typed text, after the key that made it
    void (*mouse)(const MouseInput&) = nullptr;
};
void input_SetHandlers(const InputHandlers& handlers);

uint8_t input_CodeAtPlaceOf(uint8_t letter);   // of the key that lies where a US keyboard has this one, A to Z
uint32_t input_PrintedOn(uint8_t code);        // the character on the key that gives this code; 0: none, or an accent

// Whether keys type characters. While they do, some systems keep an accent's key to themselves, and an input method
// whole words: so keys that steer the game type nothing. Either change forgets an accent that waits for its letter.
void input_TakeText(bool on);

void input_CaptureMouse(bool on);     // hidden and held, for looking around
void input_MoveMouse(int x, int y);   // in the picture

inline constexpr int PAD_AXES = 8;
inline constexpr int PAD_BUTTONS = 160;
inline constexpr int PAD_HAT_BUTTONS = 128;   // from here on up, right, down and left of each of 8 hats

// A gamepad with a known layout always has it in this order: left stick, right stick, triggers (0 at rest); lower,
// right, left and upper button, back, guide, start, sticks, shoulders, cross. Others come as they are.
struct PadState {
    bool present = false;
    int16_t axis[PAD_AXES] = {};   // -32768 .. 32767
    bool button[PAD_BUTTONS] = {};
};
void pad_Poll(int index, PadState* state);                            // opens the controller when it has to
bool pad_Rumble(int index, int strong, int weak, int milliseconds);   // 0 .. 65535 each; false: it cannot

union SDL_Event;
void input_OnEvent(const SDL_Event& event);   // win_Pump hands over what is not its own
