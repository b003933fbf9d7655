#include "core/input/joystick.h"
#include <algorithm>
#include <cstdlib>

static constexpr int FULL = 1023;
static constexpr int STILL = 64;   // of FULL: worn sticks do not rest in the middle

static struct {
    int index = 0;
    PadState state;
    bool force = true;
} joy;

void joy_Select(int index) {
    if (index != joy.index) joy.state = {};
    joy.index = index;
}

void joy_Poll() {
    if (joy.index >= 0) pad_Poll(joy.index, &joy.state);
}
bool joy_IsPresent() { return joy.state.present; }
bool joy_IsButtonDown(int button) { return button >= 0 && button < PAD_BUTTONS && joy.state.button[button]; }

int joy_Axis(int axis) {
    int value = axis >= 0 && axis < PAD_AXES ? joy.state.axis[axis] * FULL / 32767 : 0;
    int beyond = std::clamp(std::abs(value), STILL, FULL) - STILL;
    return (value < 0 ? -beyond : beyond) * FULL / (FULL - STILL);
}

void ffb_Enable(bool on) {
    if (!on) ffb_Reset();
    joy.force = on;
}

void ffb_Rumble(float strong, float weak, int milliseconds) {
    if (joy.force)
        pad_Rumble(joy.index, static_cast<int>(strong * 65535), static_cast<int>(weak * 65535), milliseconds);
}

void ffb_Reset() {
    if (joy.state.present) pad_Rumble(joy.index, 0, 0, 0);
}
