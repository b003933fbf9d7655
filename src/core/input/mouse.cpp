#include "core/input/mouse.h"
#include "core/input/keyboard.h"
#include <cstddef>
#include <vector>

static constexpr int NOTCH = 120;

static struct {
    int x = 0, y = 0, dx = 0, dy = 0;
    uint32_t held = 0;      // MouseButton
    uint32_t pressed = 0;   // since the last read
    MouseCallback callback = nullptr;
    std::vector<MouseCallback> further;
} mouse;

void Mouse_SetCallback(MouseCallback callback) { mouse.callback = callback; }

void SetCallbackEx(MouseCallback callback, int slot) {
    if (slot < 0) return;
    if (static_cast<std::size_t>(slot) >= mouse.further.size())
        mouse.further.resize(static_cast<std::size_t>(slot) + 1);
    mouse.further[static_cast<std::size_t>(slot)] = callback;
}

MouseMotion mouse_Read() {
    MouseMotion motion{mouse.dx, mouse.dy, mouse.held | mouse.pressed};
    mouse.dx = mouse.dy = 0;
    mouse.pressed = 0;
    return motion;
}

void mouse_GetPosition(int* x, int* y) {
    *x = mouse.x;
    *y = mouse.y;
}

uint32_t mouse_Buttons() {
    uint32_t buttons = mouse.held;
    if (key_IsDown(KEY_SHIFT)) buttons |= BUTTON_SHIFT;
    if (key_IsDown(KEY_CTRL)) buttons |= BUTTON_CTRL;
    return buttons;
}

void mouse_MoveTo(int x, int y) {
    mouse.x = x;
    mouse.y = y;
    input_MoveMouse(x, y);
}

void mouse_Capture(bool on) { input_CaptureMouse(on); }

static void NotifyCallbacks(uint32_t what, int wheel = 0) {
    MouseEvent event{what, mouse.x, mouse.y, mouse_Buttons(), wheel};
    if (mouse.callback) mouse.callback(event);
    for (std::size_t i = 0; i < mouse.further.size(); ++i)   // a callback may put others into their slots
        if (mouse.further[i]) mouse.further[i](event);
}

// By the button's number: left, middle, right, sides.
static constexpr struct {
    uint32_t button, press, release, twice;
} BUTTONS[] = {{BUTTON_LEFT, MOUSE_LEFT_PRESS, MOUSE_LEFT_RELEASE, MOUSE_LEFT_DOUBLE},
               {BUTTON_MIDDLE, MOUSE_MIDDLE_PRESS, MOUSE_MIDDLE_RELEASE, MOUSE_MIDDLE_DOUBLE},
               {BUTTON_RIGHT, MOUSE_RIGHT_PRESS, MOUSE_RIGHT_RELEASE, MOUSE_RIGHT_DOUBLE},
               {BUTTON_SIDE_1, 0, 0, 0},
               {BUTTON_SIDE_2, 0, 0, 0}};

void mouse_OnInput(const MouseInput& input) {
    mouse.x = input.x;
    mouse.y = input.y;
    if (input.action == MouseAction::Move) {
        mouse.dx += input.dx;
        mouse.dy += input.dy;
        return NotifyCallbacks(MOUSE_MOVE);
    }
    if (input.action == MouseAction::Wheel) {
        if (input.wheel == 0) return;
        mouse.pressed |= input.wheel > 0 ? BUTTON_WHEEL_UP : BUTTON_WHEEL_DOWN;
        return NotifyCallbacks(input.wheel > 0 ? MOUSE_WHEEL_UP : MOUSE_WHEEL_DOWN, input.wheel * NOTCH);
    }
    if (input.button < 1 || input.button > 5) return;
    const auto& button = BUTTONS[input.button - 1];
    if (input.action == MouseAction::Release) {
        mouse.held &= ~button.button;
        if (button.release) NotifyCallbacks(button.release);
        return;
    }
    mouse.held |= button.button;
    mouse.pressed |= button.button;
    if (button.press) NotifyCallbacks(input.clicks > 0 && input.clicks % 2 == 0 ? button.twice : button.press);
}
