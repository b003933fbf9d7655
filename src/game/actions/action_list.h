// The list behind actions.cpp: one row for each action that does something, with the keys of a new player.
#pragma once
#include "game/actions/actions.h"

struct ActionRow {
    int command;
    uint32_t flags;
    ActionGroup group;
    const char* display;
    const char* name;
    // Up to two keys, a mouse button (MOUSE1 to 5, WHEELUP, WHEELDOWN) and a joystick button (JOY1 ...), each with
    // CTRL-, SHIFT- or ALT- before it.
    const char* keys = "";
    uint32_t nameCrc = 0;   // of a name that is not stored, so that only who knows it can type it
};
extern const ActionRow ACTION_LIST[];
extern const int ACTION_LIST_COUNT;
