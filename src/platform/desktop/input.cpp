#include "platform/desktop/input.h"
#include "platform/desktop/window.h"
#include "platform/files/textcode.h"
#include <SDL.h>
#include <algorithm>

struct Pad {
    SDL_GameController* controller = nullptr;   // with a known layout, or else
    SDL_Joystick* joystick = nullptr;           // as it comes
};

static struct {
    InputHandlers handlers;
    Pad pad;
    int padIndex = -1;   // that `pad` was opened for
} input;

void input_SetHandlers(const InputHandlers& handlers) { input.handlers = handlers; }

// ---- Keys ----

struct KeyPlace {
    SDL_Scancode scan;
    uint8_t code;
    bool extended = false;
};

// All that does not lie in a row of its own, by its place on the keyboard.
static constexpr KeyPlace PLACES[] = {
    {SDL_SCANCODE_0, KEY_0},
    {SDL_SCANCODE_BACKSPACE, KEY_BACKSPACE},
    {SDL_SCANCODE_TAB, KEY_TAB},
    {SDL_SCANCODE_RETURN, KEY_ENTER},
    {SDL_SCANCODE_KP_ENTER, KEY_ENTER, true},
    {SDL_SCANCODE_LSHIFT, KEY_SHIFT},
    {SDL_SCANCODE_RSHIFT, KEY_SHIFT},
    {SDL_SCANCODE_LCTRL, KEY_CTRL},
    {SDL_SCANCODE_RCTRL, KEY_CTRL, true},
    {SDL_SCANCODE_LALT, KEY_ALT},
    {SDL_SCANCODE_RALT, KEY_ALT, true},
    {SDL_SCANCODE_PAUSE, KEY_PAUSE},
    {SDL_SCANCODE_CAPSLOCK, KEY_CAPS_LOCK},
    {SDL_SCANCODE_ESCAPE, KEY_ESCAPE},
    {SDL_SCANCODE_SPACE, KEY_SPACE},
    {SDL_SCANCODE_PAGEUP, KEY_PAGE_UP, true},
    {SDL_SCANCODE_PAGEDOWN, KEY_PAGE_DOWN, true},
    {SDL_SCANCODE_END, KEY_END, true},
    {SDL_SCANCODE_HOME, KEY_HOME, true},
    {SDL_SCANCODE_LEFT, KEY_LEFT, true},
    {SDL_SCANCODE_UP, KEY_UP, true},
    {SDL_SCANCODE_RIGHT, KEY_RIGHT, true},
    {SDL_SCANCODE_DOWN, KEY_DOWN, true},
    {SDL_SCANCODE_PRINTSCREEN, KEY_PRINT, true},
    {SDL_SCANCODE_INSERT, KEY_INSERT, true},
    {SDL_SCANCODE_DELETE, KEY_DELETE, true},
    {SDL_SCANCODE_LGUI, KEY_LEFT_SYSTEM, true},
    {SDL_SCANCODE_RGUI, KEY_RIGHT_SYSTEM, true},
    {SDL_SCANCODE_APPLICATION, KEY_MENU, true},
    {SDL_SCANCODE_KP_0, KEY_PAD_0},
    {SDL_SCANCODE_KP_MULTIPLY, KEY_PAD_MULTIPLY},
    {SDL_SCANCODE_KP_PLUS, KEY_PAD_ADD},
    {SDL_SCANCODE_KP_MINUS, KEY_PAD_SUBTRACT},
    {SDL_SCANCODE_KP_PERIOD, KEY_PAD_DECIMAL},
    {SDL_SCANCODE_KP_DIVIDE, KEY_PAD_DIVIDE, true},
    {SDL_SCANCODE_NUMLOCKCLEAR, KEY_NUM_LOCK, true},
    {SDL_SCANCODE_SCROLLLOCK, KEY_SCROLL_LOCK},
    {SDL_SCANCODE_SEMICOLON, KEY_SEMICOLON},
    {SDL_SCANCODE_EQUALS, KEY_EQUALS},
    {SDL_SCANCODE_COMMA, KEY_COMMA},
    {SDL_SCANCODE_MINUS, KEY_MINUS},
    {SDL_SCANCODE_PERIOD, KEY_PERIOD},
    {SDL_SCANCODE_SLASH, KEY_SLASH},
    {SDL_SCANCODE_GRAVE, KEY_GRAVE},
    {SDL_SCANCODE_LEFTBRACKET, KEY_LEFT_BRACKET},
    {SDL_SCANCODE_BACKSLASH, KEY_BACKSLASH},
    {SDL_SCANCODE_NONUSHASH, KEY_BACKSLASH},
    {SDL_SCANCODE_RIGHTBRACKET, KEY_RIGHT_BRACKET},
    {SDL_SCANCODE_APOSTROPHE, KEY_QUOTE},
    {SDL_SCANCODE_NONUSBACKSLASH, KEY_EXTRA},
};

struct KeyRow {
    SDL_Scancode first, last;
    int code;   // of the first
};
static constexpr KeyRow ROWS[] = {{SDL_SCANCODE_1, SDL_SCANCODE_9, KEY_0 + 1},
                                  {SDL_SCANCODE_KP_1, SDL_SCANCODE_KP_9, KEY_PAD_0 + 1},
                                  {SDL_SCANCODE_F1, SDL_SCANCODE_F12, KEY_F1},
                                  {SDL_SCANCODE_F13, SDL_SCANCODE_F24, KEY_F1 + 12}};

static uint8_t LetterAt(int place) {
    return place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z ? static_cast<uint8_t>('A' + (place - SDL_SCANCODE_A))
                                                              : 0;
}

// Letters follow the layout, so that a key is named by what is printed on it; all others follow their place.
static KeyInput Translate(const SDL_Keysym& key) {
    KeyInput out;
    SDL_Scancode place = key.scancode;
    out.scan = static_cast<uint8_t>(place);
    if (key.sym >= 'a' && key.sym <= 'z') {
        out.code = static_cast<uint8_t>(key.sym - 32);
        return out;
    }
    // A letter's place that prints something else stands in for the place that took its letter.
    for (int i = 0; i < 26 && LetterAt(place); ++i) {
        SDL_Scancode taken = SDL_GetScancodeFromKey(LetterAt(place) + 32);
        if (taken == SDL_SCANCODE_UNKNOWN) break;
        place = taken;
    }
    out.code = LetterAt(place);
    for (const KeyRow& row : ROWS)
        if (place >= row.first && place <= row.last) out.code = static_cast<uint8_t>(row.code + (place - row.first));
    for (const KeyPlace& other : PLACES)
        if (other.scan == place) {
            out.code = other.code;
            out.extended = other.extended;
        }
    return out;
}

uint8_t input_CodeAtPlaceOf(uint8_t letter) {
    auto place = static_cast<SDL_Scancode>(SDL_SCANCODE_A + (letter - 'A'));
    uint8_t code = 0;
    if (SDL_WasInit(SDL_INIT_VIDEO)) code = Translate({place, SDL_GetKeyFromScancode(place), 0, 0}).code;
    return code ? code : letter;
}

uint32_t input_PrintedOn(uint8_t code) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return 0;
    for (int i = SDL_SCANCODE_A; i <= SDL_SCANCODE_NONUSBACKSLASH; ++i) {
        auto place = static_cast<SDL_Scancode>(i);
        SDL_Keycode printed = SDL_GetKeyFromScancode(place);
        bool isCharacter = printed > SDLK_SPACE && !(printed & SDLK_SCANCODE_MASK);
        if (isCharacter && Translate({place, printed, 0, 0}).code == code) return static_cast<uint32_t>(printed);
    }
    return 0;
}

void input_TakeText(bool on) {
    if (!SDL_WasInit(SDL_INIT_VIDEO) || (SDL_IsTextInputActive() == SDL_TRUE) == on) return;
    on ? SDL_StartTextInput() : SDL_StopTextInput();
}

// ---- Events ----

static void OnMouse(MouseInput mouse) {
    int width, height;
    win_GetSize(&width, &height);
    WindowArea area = win_PictureArea();
    if (area.width < 1 || area.height < 1) return;
    double scale = win_PixelsPerPoint();
    auto pixel = [scale](int point) { return static_cast<int>(point * scale); };
    mouse.x = std::clamp((pixel(mouse.x) - area.x) * width / area.width, 0, width - 1);
    mouse.y = std::clamp((pixel(mouse.y) - area.y) * height / area.height, 0, height - 1);
    input.handlers.mouse(mouse);
}

void input_OnEvent(const SDL_Event& event) {
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        if (KeyInput key = Translate(event.key.keysym); key.code && input.handlers.key) {
            key.down = event.type == SDL_KEYDOWN;
            key.repeat = event.key.repeat != 0;
            input.handlers.key(key);
        }
        return;
    case SDL_TEXTINPUT:
        for (char16_t unit : text_Utf8ToUtf16(event.text.text))
            if (input.handlers.character) input.handlers.character(unit);
        return;
    default:
        break;
    }
    if (!input.handlers.mouse) return;
    MouseInput mouse;
    switch (event.type) {
    case SDL_MOUSEMOTION:
        // A captured mouse is heard wherever it moves, in other windows, too.
        if (SDL_GetRelativeMouseMode() && !win_HasFocus()) return;
        mouse.x = event.motion.x;
        mouse.y = event.motion.y;
        mouse.dx = event.motion.xrel;
        mouse.dy = event.motion.yrel;
        return OnMouse(mouse);
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        mouse.action = event.type == SDL_MOUSEBUTTONDOWN ? MouseAction::Press : MouseAction::Release;
        mouse.x = event.button.x;
        mouse.y = event.button.y;
        mouse.button = event.button.button;
        mouse.clicks = event.button.clicks;
        return OnMouse(mouse);
    case SDL_MOUSEWHEEL:
        mouse.action = MouseAction::Wheel;
        mouse.x = event.wheel.mouseX;
        mouse.y = event.wheel.mouseY;
        mouse.wheel = event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.y : event.wheel.y;
        return OnMouse(mouse);
    default:
        return;
    }
}

void input_CaptureMouse(bool on) {
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetRelativeMouseMode(on ? SDL_TRUE : SDL_FALSE);
}

void input_MoveMouse(int x, int y) {
    if (!win_Sdl()) return;
    int width, height;
    win_GetSize(&width, &height);
    WindowArea area = win_PictureArea();
    double scale = win_PixelsPerPoint();
    auto point = [scale](int pixel) { return static_cast<int>(pixel / scale); };
    SDL_WarpMouseInWindow(win_Sdl(), point(area.x + x * area.width / width), point(area.y + y * area.height / height));
}

// ---- Controllers ----

static bool HasPads() {
    return SDL_WasInit(SDL_INIT_GAMECONTROLLER) || SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0;
}

static void ClosePad() {
    if (input.pad.controller)
        SDL_GameControllerClose(input.pad.controller);
    else if (input.pad.joystick)
        SDL_JoystickClose(input.pad.joystick);
    input.pad = {};
    input.padIndex = -1;
}

static SDL_Joystick* OpenPad(int index) {
    if (!HasPads() || index < 0) return nullptr;
    Pad& pad = input.pad;
    if (pad.joystick && (input.padIndex != index || !SDL_JoystickGetAttached(pad.joystick))) ClosePad();
    if (!pad.joystick && index < SDL_NumJoysticks()) {
        if (SDL_IsGameController(index)) pad.controller = SDL_GameControllerOpen(index);
        pad.joystick = pad.controller ? SDL_GameControllerGetJoystick(pad.controller) : SDL_JoystickOpen(index);
        input.padIndex = index;
    }
    return pad.joystick;
}

void pad_Poll(int index, PadState* state) {
    *state = {};
    if (HasPads()) SDL_JoystickUpdate();
    SDL_Joystick* joystick = OpenPad(index);
    if (!joystick) return;
    state->present = true;
    if (SDL_GameController* controller = input.pad.controller) {
        for (int i = 0; i < SDL_CONTROLLER_AXIS_MAX; ++i)
            state->axis[i] = SDL_GameControllerGetAxis(controller, static_cast<SDL_GameControllerAxis>(i));
        for (int i = 0; i < SDL_CONTROLLER_BUTTON_MAX; ++i)
            state->button[i] = SDL_GameControllerGetButton(controller, static_cast<SDL_GameControllerButton>(i));
        return;
    }
    for (int i = 0; i < std::min(PAD_AXES, SDL_JoystickNumAxes(joystick)); ++i)
        state->axis[i] = SDL_JoystickGetAxis(joystick, i);
    for (int i = 0; i < std::min(PAD_HAT_BUTTONS, SDL_JoystickNumButtons(joystick)); ++i)
        state->button[i] = SDL_JoystickGetButton(joystick, i);
    static constexpr uint8_t SIDES[4] = {SDL_HAT_UP, SDL_HAT_RIGHT, SDL_HAT_DOWN, SDL_HAT_LEFT};
    for (int i = 0; i < std::min(8, SDL_JoystickNumHats(joystick)); ++i)
        for (int side = 0; side < 4; ++side)
            state->button[PAD_HAT_BUTTONS + i * 4 + side] = SDL_JoystickGetHat(joystick, i) & SIDES[side];
}

bool pad_Rumble(int index, int strong, int weak, int milliseconds) {
    SDL_Joystick* joystick = OpenPad(index);
    auto force = [](int value) { return static_cast<uint16_t>(std::clamp(value, 0, 65535)); };
    return joystick && SDL_JoystickRumble(joystick, force(strong), force(weak),
                                          static_cast<uint32_t>(std::max(0, milliseconds))) == 0;
}
