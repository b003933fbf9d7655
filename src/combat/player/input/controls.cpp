#include "combat/player/input/controls.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/player.h"
#include <algorithm>
#include <cstdlib>

PlayerControls player_Controls;

static constexpr int AXIS_NOTICED = 32;   // a smaller change of an axis is the joystick's noise
static constexpr int LEAN_NOTICED = 20;

int player_GetMoveDirection(uint32_t bits) {
    int ahead = !!(bits & INPUT_FORWARD) - !!(bits & INPUT_BACK);
    int left = !!(bits & INPUT_LEFT) - !!(bits & INPUT_RIGHT);
    static constexpr int CODES[3][3] = {{5, 4, 3}, {6, -1, 2}, {7, 0, 1}};   // [ahead + 1][left + 1]
    return CODES[ahead + 1][left + 1];
}

static uint32_t MovementBits(uint32_t bits) {
    int code = player_GetMoveDirection(bits);
    return code < 0 ? 0 : static_cast<uint32_t>(code) | CONTROL_MOVE;
}

static uint32_t ControlBits(uint32_t bits) {
    static constexpr uint32_t PAIRS[][2] = {
        {INPUT_FREE_LOOK, CONTROL_FREE_LOOK}, {INPUT_JUMP, CONTROL_JUMP},
        {INPUT_LEAN_LEFT, CONTROL_LEAN_LEFT}, {INPUT_LEAN_RIGHT, CONTROL_LEAN_RIGHT},
        {INPUT_TURN_LEFT, CONTROL_TURN_LEFT}, {INPUT_TURN_RIGHT, CONTROL_TURN_RIGHT},
        {INPUT_LOOK_UP, CONTROL_LOOK_UP},     {INPUT_LOOK_DOWN, CONTROL_LOOK_DOWN},
    };
    uint32_t control = MovementBits(bits);
    for (auto& [input, bit] : PAIRS)
        if (bits & input) control |= bit;
    return control;
}

static int ToByte(int axis) { return std::clamp(axis / 8, -127, 127); }

static bool Differs(int now, int sent) { return std::abs(now - sent) > AXIS_NOTICED; }

// An axis that has moved counts until a key takes over.
static void ApplyAxes(PersonDcb* player, uint32_t bits) {
    PlayerControls& c = player_Controls;
    InputAxes now = {ToByte(c.axes.forward), ToByte(c.axes.strafe), ToByte(c.axes.turn), ToByte(c.axes.lean)};
    if (std::abs(now.lean) < LEAN_NOTICED) now.lean = 0;
    if (Differs(now.forward, c.sent.forward) || Differs(now.strafe, c.sent.strafe) || Differs(now.turn, c.sent.turn))
        c.axesChanged = true;
    if (Differs(now.lean, c.sent.lean)) c.leanChanged = true;
    if (bits & INPUT_MOVES) c.axesChanged = c.leanChanged = false;

    int lean = 0;
    if (!(bits & INPUT_LEANS) && c.leanChanged) lean = c.sent.lean = now.lean;
    InputAxes moves;
    if (c.axesChanged) {
        now.lean = c.sent.lean;
        moves = c.sent = now;
    }
    player->axis_forward = static_cast<int8_t>(moves.forward);
    player->axis_strafe = static_cast<int8_t>(moves.strafe);
    player->axis_turn = static_cast<int8_t>(moves.turn);
    player->axis_lean = static_cast<int8_t>(lean);
}

void player_ApplyInputBits() {
    PlayerControls& c = player_Controls;
    PersonDcb* player = player_Local;
    uint32_t bits = c.bits;
    if (player_Weapon() && player_Weapon()->flags1 & WF_NO_MOVE) bits &= ~(INPUT_MOVES | INPUT_LEANS);
    c.moving = bits & INPUT_MOVES;
    if (player) {
        if (c.moving) player_State.binoculars_asked = player_State.binoculars = false;
        player->control = (player->control & CONTROL_STANCE) | ControlBits(bits);
        player_HoldWhileMoving(c.moving);
        ApplyAxes(player, bits);
    }
    c.bits = 0;
    c.axes = {};
}

void player_ClearControls() {
    player_Controls = {};
    player_State.throw_start = 0;   // the grenade stays in the hand
    player_State.throw_asked = false;
    if (player_Local) player_ApplyInputBits();
}
