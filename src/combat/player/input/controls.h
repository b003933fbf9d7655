// Controls: from keys to the control word. The commands of one tick collect here as bits and axes;
// player_ApplyInputBits, after them, writes what they come to into the player's object, where the simulation reads it.
#pragma once
#include <cstdint>

enum InputBit : uint32_t {
    INPUT_FORWARD = 0x2,
    INPUT_BACK = 0x4,
    INPUT_LEFT = 0x8,
    INPUT_RIGHT = 0x10,
    INPUT_LOOK_UP = 0x20,
    INPUT_LOOK_DOWN = 0x40,
    INPUT_TURN_LEFT = 0x100,
    INPUT_TURN_RIGHT = 0x200,
    INPUT_JUMP = 0x1000,
    INPUT_LEAN_LEFT = 0x2000,
    INPUT_LEAN_RIGHT = 0x4000,
    INPUT_FREE_LOOK = 0x8000,
    INPUT_MOVES = INPUT_FORWARD | INPUT_BACK | INPUT_LEFT | INPUT_RIGHT,
    INPUT_LEANS = INPUT_LEAN_LEFT | INPUT_LEAN_RIGHT,
};

inline constexpr int AXIS_FULL = 1023;

struct InputAxes {
    int forward = 0;   // negative: ahead
    int strafe = 0, turn = 0, lean = 0;
};

struct PlayerControls {
    uint32_t bits = 0;
    InputAxes axes;   // of this tick
    InputAxes sent;   // as the object has them, -127 to 127
    bool axesChanged = false, leanChanged = false;
    bool moving = false;   // by a key
};
extern PlayerControls player_Controls;

void player_ApplyInputBits();
void player_ClearControls();   // stands still at once, when keys no longer count

// 0 ahead, then anticlockwise in eighths of a turn; -1: the keys cancel each other out.
int player_GetMoveDirection(uint32_t bits);
