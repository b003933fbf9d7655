// Faders: doors and other things that ramp between closed and open. Owns the mission's list of them.
// Ticked once per world tick on every machine; the host tells the clients when a ramp begins and ends.
#pragma once
#include "core/math/fixed.h"

struct DCB;

inline constexpr int FADERS_MOST = 10000;

enum FaderState : int32_t { FADER_CLOSED, FADER_OPENING, FADER_OPEN, FADER_CLOSING };

struct Fader {
    int32_t state = FADER_CLOSED;
    Fixed value = 0;   // 0 closed to 1.0 open
    Fixed rate = 0;    // a tick, both ways
    Fixed rate2 = 0;   // from the item definition; the tick does not use it
    DCB* object = nullptr;
    int32_t part = 0;   // 1-based
};

void fader_Reset();
int fader_Alloc();             // -1: all are taken
Fader* fader_Get(int index);   // null: not allocated
int fader_GetCount();
void fader_Tick();
void fader_Unbind(const DCB* object);   // it is removed: its doors rest, and nobody is told of them

// Doors: an object's moving parts. Event 7 opens, 8 closes; a door that is on its way turns round.
void obj_OperateDoor(DCB* door, int event);
// One part, on the host: FADER_OPENING or FADER_CLOSING. False: it stands or goes that way already.
bool obj_OperateDoorPart(DCB* door, int part, FaderState wanted);
void fader_Follow(DCB* door, int part, FaderState state);   // on a client, as the host has it
bool obj_IsDoorOpen(const DCB* door);                       // the first of its parts stands open
Fixed obj_GetDoorValue(const DCB* door, int part);          // 1-based; what the model shows
// The event function of the class "door".
void obj_DoorEvent(DCB* door, int code, int argument);
