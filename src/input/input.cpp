#include "input/input.h"
#include "cine/cine.h"
#include "cine/sequences.h"
#include "combat/player/hands/view.h"
#include "combat/player/input/commands.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/mounts/mounts.h"
#include "core/input/joystick.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/game.h"
#include "game/settings/profile.h"
#include "input/commands.h"
#include "input/console/prompt.h"
#include "input/recording.h"
#include "menu/ingame.h"
#include "missions/events/facts/playercommands.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <array>
#include <bitset>
#include <utility>

static constexpr size_t QUEUE_SIZE = 32;

struct QueuedAction {
    int command, value, b, c;
    bool reversed;
};
struct DeferredAction {
    int tick;
    QueuedAction action;
};

// A gun's operator looks over its sights, everybody else out of their seat.
static void VehicleView(const DCB* object, FixedPose* out) {
    const PersonDcb* person = dcb_AsPerson(object);
    bool atGun = person && person->mount_kind == MOUNT_GUNNER;
    atGun ? wpn_GetMountedViewPose(out, person) : player_EyeOrigin(object, out);
}

const InputMode inp_Modes[MODE_COUNT] = {
    {"null", nullptr, nullptr},
    {"troop", player_HandleCommand, player_EyeOrigin},
    {"tank", player_HandleCommand, VehicleView},
};

// What can be done in a mode, and for each key which modifiers mean something of their own there.
struct BindList {
    std::vector<int> actions;
    std::array<uint8_t, KEY_CODES> modifiers{};
};

static struct {
    InputModeId mode = MODE_NULL;
    bool spectating = false;
    BindList lists[MODE_COUNT];
    std::vector<QueuedAction> queue;
    std::vector<DeferredAction> deferred;
    std::array<uint8_t, INPUT_ACTIONS> held{};   // an InputKind, as the commands told it
    std::bitset<INPUT_ACTIONS> down;             // as the devices have it
    std::bitset<INPUT_ACTIONS> unheard;          // went down under a menu: their release is the menu's, too
    std::bitset<KEY_CODES> pressed;              // since the last tick, even if released again
    std::bitset<KEY_CODES> typed;                // went into a text: nothing else until they are released
    std::array<uint8_t, KEY_CODES> chord{};      // the modifiers that were held when the key went down
    bool padEnter = false;                       // the Enter that is held is the keypad's
    bool anew = false;                           // what is down already is no press
    int running = 0;                             // the action that runs by itself
    MouseMotion mouse{}, late{};                 // this tick's; what smoothing keeps for the next
    int restX = 0, restY = 0;                    // of the mouse's way, less than one step of the view
} input;

// Bindings

static uint8_t ModifierBit(int key) { return key == KEY_CTRL ? 1 : key == KEY_SHIFT ? 2 : key == KEY_ALT ? 4 : 0; }

static uint8_t HeldModifiers() {
    uint8_t bits = 0;
    for (int key : {KEY_CTRL, KEY_SHIFT, KEY_ALT})
        if (key_IsDown(key)) bits |= ModifierBit(key);
    return bits;
}

static bool IsInMode(const InputAction& action, InputModeId mode) {
    static constexpr uint32_t PLACES[MODE_COUNT] = {0, AF_ON_FOOT, AF_IN_VEHICLE};
    uint32_t place = PLACES[mode];
    uint32_t places = action.flags & (AF_ON_FOOT | AF_IN_VEHICLE);
    return !place || !places || (places & place);
}

void inp_BuildBindLists() {
    for (int mode = 0; mode < MODE_COUNT; ++mode) {
        BindList& list = input.lists[mode];
        list = {};
        for (int command = 1; command < INPUT_ACTIONS; ++command) {
            const InputAction& action = inp_GetAction(command);
            if (!(action.key[0] || action.key[1] || action.mouse || action.joystick)) continue;
            if (!IsInMode(action, static_cast<InputModeId>(mode))) continue;
            list.actions.push_back(command);
            for (int i = 0; i < 2; ++i)
                if (action.key[i] && action.key[i] < KEY_CODES)
                    list.modifiers[action.key[i]] |= ModifierBit(action.modifier[i]);
        }
    }
}

void inp_SetMode(InputModeId mode) { input.mode = mode; }
void inp_SetSpectating(bool on) { input.spectating = on; }
bool inp_IsForNow(const InputAction& action) { return IsInMode(action, input.mode); }

static bool IsAllowed(const InputAction& action) {
    if (!inp_IsForNow(action)) return false;
    if (action.flags & AF_SPECTATING && !input.spectating) return false;
    return !game_IsPaused() || action.flags & AF_WHILE_PAUSED;
}

// The queues

static bool Queue(int command, int value, int b, int c, bool reversed) {
    if (rec_IsPlaying()) return false;
    // The end of a held action is never dropped, or it would stay held: fire that is let go during a pause.
    const InputAction& action = inp_GetAction(command);
    bool endsHold = b == INPUT_RELEASED && input.held[action.command] != INPUT_RELEASED;
    if (!endsHold && (input.queue.size() >= QUEUE_SIZE || !IsAllowed(action))) return false;
    input.queue.push_back({command, value, b, c, reversed});
    return true;
}

bool inp_QueueAction(int command, int value, int b, int c) { return Queue(command, value, b, c, /*reversed=*/false); }

bool inp_QueueDeferredAction(int command, int tick, int value, int b, int c) {
    if (rec_IsPlaying() || input.deferred.size() >= QUEUE_SIZE || !IsAllowed(inp_GetAction(command))) return false;
    input.deferred.push_back({tick, {command, value, b, c, /*reversed=*/false}});
    return true;
}

int inp_ExecuteCommand(int command, int value, int b, int c, int d) {
    if (int taken = spectator_FilterCommand(command, value)) return taken;
    if (int taken = cine_FilterCommand(command, b)) return taken;
    if (command_Run(command, value, b, c)) return 1;
    const InputMode& mode = inp_Modes[input.mode];
    return mode.command ? mode.command(command, value, b, c, d) : 0;
}

static void Run(const QueuedAction& action) {
    rec_WriteAction({action.command | (action.reversed ? ActionRecord::REVERSED : 0),
                     game_TickCount,
                     {action.value, action.b, action.c}});
    const InputAction& record = inp_GetAction(action.command);
    if (record.flags & AF_RELEASE) input.held[record.command] = static_cast<uint8_t>(action.b);
    bool released = record.flags & AF_RELEASE && action.b == INPUT_RELEASED;
    int taken = inp_ExecuteCommand(action.command, action.value, action.b, action.c, action.reversed);
    if (taken && !released) evt_NotePlayerAction(action.command);
}

static void RunQueue() {
    while (const ActionRecord* record = rec_NextDue(game_TickCount))
        Run({record->command & ~ActionRecord::REVERSED, record->value[0], record->value[1], record->value[2],
             (record->command & ActionRecord::REVERSED) != 0});

    auto isDue = [](const DeferredAction& later) { return later.tick <= game_TickCount; };
    for (const DeferredAction& later : input.deferred)
        if (isDue(later)) inp_QueueAction(later.action.command, later.action.value, later.action.b, later.action.c);
    std::erase_if(input.deferred, isDue);

    // What these commands queue is the next tick's.
    for (const QueuedAction& action : std::exchange(input.queue, {})) Run(action);
}

// Keys and buttons

static bool IsHeld(int key) {
    if (key == KEY_PAD_ENTER) return input.padEnter && key_IsDown(KEY_ENTER);
    return key_IsDown(key) && !(key == KEY_ENTER && input.padEnter);
}

static bool IsKeyDown(int key, int modifier) {
    auto index = static_cast<size_t>(key);
    if (input.typed[index] || (!IsHeld(key) && !input.pressed[index])) return false;
    uint8_t chord = input.chord[index];
    return modifier ? chord & ModifierBit(modifier) : !(input.lists[input.mode].modifiers[index] & chord);
}

static int WhatHolds(const InputAction& action) {
    for (int i = 0; i < 2; ++i)
        if (action.key[i] && action.key[i] < KEY_CODES && IsKeyDown(action.key[i], action.modifier[i]))
            return INPUT_KEY;
    if (action.mouse & input.mouse.buttons && (!action.modifier[2] || key_IsDown(action.modifier[2])))
        return INPUT_MOUSE;
    if (action.joystick && game_Options.joystick && joy_IsButtonDown(action.joystick - 1)) return INPUT_JOYSTICK;
    return INPUT_RELEASED;
}

bool inp_IsActionHeld(int command, int* kind) {
    const InputAction& action = inp_GetAction(command);
    int what = input.held[action.command];
    if (!(action.flags & AF_RELEASE) && !rec_IsPlaying()) what = WhatHolds(action);
    if (kind) *kind = what;
    return what != INPUT_RELEASED;
}

static bool EndsRunning(int command) {
    return command == ACTION_BACK || command == ACTION_FORWARD || command == ACTION_STRAFE_LEFT ||
           command == ACTION_STRAFE_RIGHT || command == ACTION_USE;
}

static void ReadAction(int command) {
    const InputAction& action = inp_GetAction(command);
    int what = WhatHolds(action);
    auto index = static_cast<size_t>(command);
    // Each notch of the wheel is a press of its own.
    bool was = input.down[index] && !(what == INPUT_MOUSE && action.mouse & (BUTTON_WHEEL_UP | BUTTON_WHEEL_DOWN));
    input.down[index] = what != INPUT_RELEASED;
    if (!was) input.unheard[index] = input.anew && what;
    if (input.anew && what) return;   // but what was let go under a menu ends
    // In a vehicle Ctrl is for the seats' keys, and would change the gear at each change of seats.
    bool ctrl = key_IsDown(KEY_CTRL) || input.pressed[KEY_CTRL];
    if (command == ACTION_CROUCH && input.mode == MODE_TANK && ctrl) return;

    bool reversed = action.flags & AF_REVERSIBLE && key_IsDown(KEY_SHIFT);
    if (what && !was && action.flags & AF_TOGGLED)
        input.running = input.running == command ? 0 : command;
    else if (what && (!was || action.flags & AF_HELD))
        Queue(command, 0, what, 0, reversed);
    else if (!what && was && action.flags & AF_RELEASE && !input.unheard[index])
        Queue(command, 0, INPUT_RELEASED, 0, reversed);
    if (what && EndsRunning(command)) input.running = 0;
}

// Waiting key events belong to the prompt or an open menu of digits; the others only tell what was pressed. A key means
// what it meant when it went down: Ctrl may be up again by now, and releasing it before the 1 draws no knife.
static void ReadKeys() {
    input.pressed.reset();
    uint8_t modifiers = HeldModifiers();
    for (size_t key = 0; key < KEY_CODES; ++key) {
        bool held = IsHeld(static_cast<int>(key));
        input.typed[key] = held && (input.typed[key] || prompt_IsOpen());
        if (!held) input.chord[key] = modifiers;
    }
    while (uint32_t event = key_GetEvent()) {
        if (key_Code(event) == KEY_ENTER) input.padEnter = key_IsEnter(event);
        auto key = static_cast<size_t>(key_IsEnter(event) ? KEY_PAD_ENTER : key_Code(event));
        if (prompt_OnKey(event) || cine_OnKey(event) || command_OnKey(event))
            input.typed.set(key);
        else if (!(event & (KEYEVENT_REPEAT | KEYEVENT_ALONE))) {
            input.pressed.set(key);
            input.chord[key] = (event & KEYEVENT_CTRL ? ModifierBit(KEY_CTRL) : 0) |
                               (event & KEYEVENT_SHIFT ? ModifierBit(KEY_SHIFT) : 0) |
                               (event & KEYEVENT_ALT ? ModifierBit(KEY_ALT) : 0);
        }
    }
}

// The mouse turns the view, a sensitivity of 8 by one step of 1/65536 turn for each pixel, and through a scope by as
// much less as it magnifies: what one sees goes by as fast.
static void MouseLook() {
    constexpr int BINOCULARS = 4;
    int zoom = player_State.binoculars ? BINOCULARS : player_IsViewThroughOptics() ? player_GetScopeMag() : 1;
    int step = 8 * std::max(zoom, 1);
    int x = input.mouse.dx * game_Options.mouse_sensitivity + input.restX;
    int y = (game_Options.invert_mouse ? 1 : -1) * input.mouse.dy * game_Options.mouse_sensitivity + input.restY;
    input.restX = x % step;
    input.restY = y % step;
    if (x / step) Queue(ACTION_LOOK_HEADING, x / step, INPUT_MOUSE, 0, /*reversed=*/false);
    if (y / step) Queue(ACTION_LOOK_PITCH, y / step, INPUT_MOUSE, 0, /*reversed=*/false);
}

// Two axes walk, two more look around.
static void ReadJoystick() {
    if (!game_Options.joystick || !joy_IsPresent()) return;
    auto send = [](int command, int value) {
        if (value) Queue(command, value, INPUT_JOYSTICK, 0, /*reversed=*/false);
    };
    send(ACTION_STRAFE_LEFT, joy_Axis(0));
    send(ACTION_FORWARD, joy_Axis(1));
    send(ACTION_LOOK_HEADING, joy_Axis(2) / 4);
    send(ACTION_LOOK_PITCH, joy_Axis(3) / (game_Options.invert_joystick ? 4 : -4));
}

// The game loop

void inp_ClearControls() {
    input.running = 0;
    input.held.fill(INPUT_RELEASED);
    input.pressed.reset();
    input.anew = true;
    player_ClearControls();
}

void inp_FlushActions() {
    inp_ClearControls();
    input.queue.clear();
    input.deferred.clear();
    key_FlushEvents();
}

void inp_ToggleMapView() {
    int first = cfg_Settings.map_turns ? 1 : 2;
    game_Options.map_view = game_Options.map_view == 0 ? first : game_Options.map_view < 3 ? 3 : 0;
}

void inp_BeginMission() {
    inp_FlushActions();
    input.down.reset();
    input.restX = input.restY = 0;
    mouse_Capture(true);
    mouse_Read();
}

void inp_EndMission() {
    prompt_Close();
    inp_FlushActions();
    mouse_Capture(false);
}

void inp_ReadMouse() {
    MouseMotion now = mouse_Read();
    now.dx += std::exchange(input.late.dx, 0);
    now.dy += std::exchange(input.late.dy, 0);
    if (game_Options.mouse_smoothing) {
        input.late = {now.dx / 2, now.dy / 2, 0};
        now.dx -= input.late.dx;
        now.dy -= input.late.dy;
    }
    input.mouse = mainmenu_IsInGameMenuUp() ? MouseMotion{} : now;   // a click into a menu is no shot
}

void inp_Tick() {
    profile_FollowKeyboard();
    joy_Poll();
    ReadKeys();
    key_TakeText(command_ReadsText());   // until the next tick; what opens below takes it by itself
    // Nobody but the player themselves ends a playback early.
    if (rec_IsPlaying() && input.pressed[KEY_ESCAPE]) inp_ExecuteCommand(ACTION_LEAVE);
    for (int command : input.lists[input.mode].actions) ReadAction(command);
    input.anew = false;
    MouseLook();
    ReadJoystick();
    if (input.running) Queue(input.running, 0, INPUT_KEY, 0, /*reversed=*/false);
    RunQueue();
}
