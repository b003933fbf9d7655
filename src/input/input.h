// Input: turns key, mouse and joystick events into actions, and actions into commands to the game.
//
// Every tick of the game loop inp_ReadMouse and inp_Tick run: keys, buttons, the mouse's way and the joystick are
// read, the commands bound to them join the queue, and the queue is run. A recording holds what the queue ran; while
// one is played back, the queue takes nothing else.
// The game itself does not call inp_QueueDeferredAction, nor ask for an input mode's name and view.
#pragma once
#include "game/actions/actions.h"
#include <cstdint>

struct DCB;
struct FixedPose;

// How a command came: `b` of the commands of keys and buttons.
enum InputKind { INPUT_RELEASED = 0, INPUT_KEY = 1, INPUT_MOUSE = 2, INPUT_JOYSTICK = 3 };

// False: the queue is full (32 in a tick), or the command means nothing in this mode.
bool inp_QueueAction(int command, int value = 0, int b = 0, int c = 0);
// For a later tick; at most 32 wait.
bool inp_QueueDeferredAction(int command, int tick, int value = 0, int b = 0, int c = 0);
// At once: the filters of spectators and cinematics, the program's own commands, then the controlled object's mode.
// Not 0 when one of them took it. `d` asks for the other way (less in place of more).
int inp_ExecuteCommand(int command, int value = 0, int b = 0, int c = 0, int d = 0);

bool inp_IsActionHeld(int command, int* kind = nullptr);   // what holds it: an InputKind
void inp_ClearControls();   // the player stands still, and what is down already counts as no press
void inp_FlushActions();    // that, and the queues and waiting key events are emptied

// One mode for each kind of object that a player controls.
struct InputMode {
    const char* name;                                                   // up to 8 characters
    int (*command)(int command, int value, int b, int c, int negate);   // not 0: handled
    void (*view)(const DCB* object, FixedPose* pose);                   // where its eyes are
};
enum InputModeId { MODE_NULL, MODE_TROOP, MODE_TANK, MODE_COUNT };
extern const InputMode inp_Modes[MODE_COUNT];
void inp_SetMode(InputModeId mode);
void inp_SetSpectating(bool on);
bool inp_IsForNow(const InputAction& action);   // it means something in this mode

void inp_ToggleMapView();   // off, the box (1 where it turns with the player, else 2), the full screen (3), off

// The game loop.
void inp_BeginMission();   // takes the mouse
void inp_EndMission();     // gives it back
void inp_ReadMouse();
void inp_Tick();
