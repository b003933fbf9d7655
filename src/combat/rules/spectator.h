// Spectating: a player who takes no part flies a free camera, or follows another player.
// Owns the mode and the followed object. The input offers every command to spectator_FilterCommand first; the camera
// follows the target in its mode CAMERA_SPECTATOR. Their own body is where their camera is, unseen and untouched: the
// server tells them what happens round it.
// No key chooses SPECTATE_LOCKED.
#pragma once

struct DCB;
struct PersonDcb;

enum SpectatorMode { SPECTATE_FREE, SPECTATE_FOLLOW, SPECTATE_LOCKED };   // locked: they cannot turn the camera

struct SpectatorState {
    bool allowed = false;      // by the server; see spectator_SetAllowed
    bool any_object = false;   // the host has chosen a `target` that is no player
    SpectatorMode mode = SPECTATE_FREE;
    DCB* target = nullptr;
};
extern SpectatorState spectator_State;

void spectator_SetAllowed(bool allowed);   // also switches the spectator's keys on; off: back to their own eyes
void spectator_Follow(DCB* object);        // a player
void spectator_FollowAny(DCB* object);     // as the host asks: also a flag, or a vehicle
// 1 the next player, -1 the one before. Returns the number of records searched, or 0: with direction 0, and when there
// is nobody to follow, the camera is free again.
int spectator_CycleTarget(int direction);
void spectator_ShowNext(int direction);   // likewise, and the free camera begins to follow them
void spectator_CycleMode(int direction);
void spectator_AimCamera();               // at the target, or out of their own eyes while the camera is free
void spectator_MoveCamera(int command);   // ACTION_CAMERA_LEFT and the five after it
int spectator_FilterCommand(int command, int value);   // not 0: taken here
void spectator_MoveBody(PersonDcb* body);              // their own, once per world tick
void spectator_ForgetObject(const DCB* object);        // it is being removed: the next player is followed
