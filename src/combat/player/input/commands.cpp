#include "combat/player/input/commands.h"
#include "combat/player/hands/view.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/ticks.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "net/messages/talk.h"
#include "net/session/send.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/soldier.h"
#include <algorithm>

static constexpr Angle LOOK_STEP = 100 * DEGREE_PER_SECOND;   // of the keys that look around
static constexpr int SCOPE_SCALE_ONE = 256;   // with it the mouse turns a raised weapon as fast as a lowered one

static bool IsFrozen() { return game_Flags & GAME_FROZEN; }

// Pitch and heading

// Somebody who lies on the ground cannot look up as far.
static void TurnPitch(int64_t by) {
    PersonDcb* player = player_Local;
    int64_t most = (player->control & CONTROL_PRONE ? 40 : 80) * int64_t{ANGLE_DEGREE};
    player->pose.pitch = static_cast<Angle>(std::clamp(player->pose.pitch + by, -80 * int64_t{ANGLE_DEGREE}, most));
}

// Heading turns left with positive values.
static void LookAround(Angle heading, Angle pitch) {
    player_Controls.bits |= INPUT_FREE_LOOK;
    player_Local->pose.yaw += heading;
    TurnPitch(pitch);
}

// Movement

// A movement ends the walk that goes on by itself, unless it is a part of it.
static bool Move(uint32_t bit, int* axis, int value, int full, bool walksOn = false) {
    if (IsFrozen()) return true;
    if (!walksOn) key_ClearScrollLock();
    if (value && axis) {
        *axis = value;
        return true;
    }
    player_Controls.bits |= bit;
    if (full) *axis = full;
    return true;
}

static bool Axis(uint32_t bit, int* axis, int value) {
    if (value)
        *axis = value;
    else
        player_Controls.bits |= bit;
    return true;
}

static bool Set(uint32_t bit) {
    player_Controls.bits |= bit;
    return true;
}

static bool WeaponHas(uint32_t flags1) { return player_Weapon() && player_Weapon()->flags1 & flags1; }

static bool TakeStance(int command) {
    bool held = WeaponHas(WF_FORCE_CROUCH) || player_Local->mount_kind == MOUNT_GUNNER;
    if (!IsFrozen() && !held) client_SendPlayerCommand(command);
    return true;
}

// A mounted gun that takes the pitch upon itself is not moved by keys.
static bool LookByKey(uint32_t bit) { return IsFrozen() || WeaponHas(WF_ABSORB_PITCH) || Set(bit); }

// The mouse raises and lowers such a weapon in place of the view.
static void PitchByMouse(int64_t by) {
    if (!WeaponHas(WF_ABSORB_PITCH)) return TurnPitch(by);
    Angle range = player_GetElevationRange(player_Slot());
    player_State.elevation = static_cast<Angle>(std::clamp<int64_t>(player_State.elevation - by, 0, range));
}

static bool MoveOrLook(int command, int value, int c) {
    InputAxes& axes = player_Controls.axes;
    int scale = player_State.zoomed ? game_Options.scope_scale : SCOPE_SCALE_ONE;
    Angle turn = static_cast<Angle>(int64_t{value} * 65536 * scale / SCOPE_SCALE_ONE);
    switch (command) {
    case ACTION_FORWARD:
        return Move(INPUT_FORWARD, &axes.forward, value, -AXIS_FULL, c);
    case ACTION_BACK:
        return Move(INPUT_BACK, &axes.forward, 0, AXIS_FULL);
    case ACTION_STRAFE_LEFT:
        return Move(INPUT_LEFT, &axes.strafe, value, 0);
    case ACTION_STRAFE_RIGHT:
        return Move(INPUT_RIGHT, /*axis=*/nullptr, 0, 0);
    case ACTION_TURN_LEFT:
        return Axis(INPUT_TURN_LEFT, &axes.turn, value);
    case ACTION_TURN_RIGHT:
        return Set(INPUT_TURN_RIGHT);
    case ACTION_LEAN_LEFT:
        return Axis(INPUT_LEAN_LEFT, &axes.lean, value);
    case ACTION_LEAN_RIGHT:
        return Set(INPUT_LEAN_RIGHT);
    case ACTION_JUMP:
        return Set(INPUT_JUMP);
    case ACTION_FREE_LOOK:
        return Set(INPUT_FREE_LOOK);
    case ACTION_LOOK_UP:
        return LookByKey(INPUT_LOOK_UP);
    case ACTION_LOOK_DOWN:
        return LookByKey(INPUT_LOOK_DOWN);
    case ACTION_LOOK_AHEAD:
        player_Local->pose.pitch = 0;
        return true;
    case ACTION_LOOK_PITCH:
        PitchByMouse(turn);
        return true;
    case ACTION_LOOK_PITCH_BACK:
        PitchByMouse(-int64_t{turn});
        return true;
    case ACTION_LOOK_HEADING:
        player_Local->pose.yaw -= turn;
        return true;
    case ACTION_LOOK_HEADING_BACK:
        player_Local->pose.yaw += turn;
        return true;
    case ACTION_LOOK_AROUND_UP:
        LookAround(0, LOOK_STEP);
        return true;
    case ACTION_LOOK_AROUND_DOWN:
        LookAround(0, -LOOK_STEP);
        return true;
    case ACTION_LOOK_AROUND_LEFT:
        LookAround(LOOK_STEP, 0);
        return true;
    case ACTION_LOOK_AROUND_RIGHT:
        LookAround(-LOOK_STEP, 0);
        return true;
    case ACTION_CROUCH:
    case ACTION_PRONE:
    case ACTION_STAND:
        return TakeStance(command);
    case ACTION_LAST_MOVE:
        inp_QueueAction(ACTION_FORWARD, /*value=*/0, /*b=*/0, /*c=*/1);
        return true;
    default:
        return false;
    }
}

// False: there is no seat or gun within reach.
static bool TakeSeat() {
    UseTarget target;
    if (!dcb_FindUseTarget(player_Local, &target, /*atArmory=*/false)) return false;
    const auto& points = target.object->item->seat_points;
    dcb_SendSeatChange(player_Local, static_cast<int>(std::ranges::find(points, target.point) - points), target.object);
    return true;
}

bool player_MayChooseWeapons() {
    return player_Local && (player_Local->flags & DCB_AT_ARMORY || client_State.waits.start_countdown);
}

static bool MayChooseVehicle() {
    const DCB* bay = player_Local->support;
    return player_Local->flags & DCB_IN_VEHICLE_BAY && bay && (bay->team == 0 || bay->team == player_Local->team);
}

static bool Use() {
    key_ClearScrollLock();
    if (player_Local->flags & (DCB_DEAD | DCB_HIDDEN)) return true;
    if (player_Local->mounted_on)
        dcb_RequestLeaveVehicle(player_Local, player_Local->mounted_on);
    else if (player_MayChooseWeapons())
        mainmenu_ToggleByUseKey("weapon.mnu", "WEAPON");
    else if (MayChooseVehicle())
        mainmenu_ToggleByUseKey("vehicle.mnu", "VEHICLE");
    else if (!TakeSeat())
        sim_UseDoor(player_Local);
    return true;
}

static bool Handle(int command, int value, int b, int c, int negate) {
    static constexpr int RETIRED[] = {160, 162, 171, 175};   // old recordings may hold them
    if (command == ACTION_USE) return Use();
    if (command >= ACTION_SEAT_1 && command < ACTION_SEAT_1 + SEATS_LISTED) {
        dcb_SwitchSeat(player_Local, command - ACTION_SEAT_1);
        return true;
    }
    return std::ranges::count(RETIRED, command) || MoveOrLook(command, value, c) ||
           player_HandleWeaponCommand(command, value, b, negate);
}

int player_HandleCommand(int command, int value, int b, int c, int negate) {
    if (!player_Local || !Handle(command, value, b, c, negate)) return 0;
    const InputAction& action = inp_GetAction(command);
    if ((action.flags & AF_REPORT) || action.group == AG_QUEUE)
        net_SendToServer(TextRequest{CHANNEL_COMMAND, action.display});
    return 1;
}
