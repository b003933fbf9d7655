// The mouse: movement since the last read, position, buttons, and callbacks for menus.
// Filled by sys_PumpMessages, read once in every tick.
#pragma once
#include "platform/desktop/input.h"
#include <cstdint>

// What happened, in MouseEvent::what.
enum MouseWhat : uint32_t {
    MOUSE_MOVE = 1,
    MOUSE_LEFT_PRESS = 2,
    MOUSE_LEFT_RELEASE = 4,
    MOUSE_RIGHT_PRESS = 8,
    MOUSE_RIGHT_RELEASE = 16,
    MOUSE_MIDDLE_PRESS = 32,
    MOUSE_MIDDLE_RELEASE = 64,
    MOUSE_WHEEL_UP = 256,
    MOUSE_WHEEL_DOWN = 512,
    MOUSE_LEFT_DOUBLE = 1024,
    MOUSE_RIGHT_DOUBLE = 2048,
    MOUSE_MIDDLE_DOUBLE = 4096,
};

// Buttons as bindings store them. The wheel counts as a button that was pressed since the last read.
enum MouseButton : uint32_t {
    BUTTON_LEFT = 1,
    BUTTON_RIGHT = 2,
    BUTTON_SHIFT = 4,
    BUTTON_CTRL = 8,
    BUTTON_MIDDLE = 16,
    BUTTON_SIDE_1 = 32,
    BUTTON_SIDE_2 = 64,
    BUTTON_WHEEL_UP = 1024,
    BUTTON_WHEEL_DOWN = 2048,
};

struct MouseEvent {
    uint32_t what;      // one MouseWhat; a double click comes in place of the second press
    int x, y;           // in the picture
    uint32_t buttons;   // held now, Shift and Ctrl among them
    int wheel;          // 120 a notch, up is positive
};
using MouseCallback = void (*)(const MouseEvent& event);

void Mouse_SetCallback(MouseCallback callback);         // the game's own; null: none
void SetCallbackEx(MouseCallback callback, int slot);   // further ones; null empties the slot

struct MouseMotion {
    int dx, dy;         // pixels; down is positive
    uint32_t buttons;   // held now or pressed since the last read
};
MouseMotion mouse_Read();   // and starts counting anew
void mouse_GetPosition(int* x, int* y);
uint32_t mouse_Buttons();   // held now
void mouse_MoveTo(int x, int y);
void mouse_Capture(bool on);   // hidden and held in the window, for looking around

void mouse_OnInput(const MouseInput& input);   // what the platform reports; tests call it
