// Nobody does more than a person can in the time that has passed here. What a guest reports costs the time that it
// takes: a way their running, a shot its weapon's cycle, a magazine its loading. Time that they do not use is kept for
// a second, since reports come unevenly. When nothing is heard of them, all of it is kept: what a line has held up
// comes at once.
//
// It errs on the side of whoever plays. One who is refused has only to go on: the time since then counts as well. Shots
// that come together wait for each other: server/fire/shots.h.
#pragma once
#include "world/objects/dcb/dcb.h"

struct PersonReport;
struct ServerPlayerSlot;

inline constexpr int PACE_KEPT = 1000;   // milliseconds

struct Pace {
    int32_t left = PACE_KEPT;   // milliseconds that they have not used; below 0 they have yet to pass
    uint32_t time = 0;          // when that was so: of the system ...
    int32_t tick = 0;           // ... and of the game
};
void pace_Begin(Pace* pace);            // now
int pace_Left(const Pace& pace);        // by now
void pace_Take(Pace* pace, int cost);   // whatever is left

void server_BeginWay(ServerPlayerSlot* slot);   // from where they are, as whoever has sat in a vehicle
// Every tick: where the host puts them they begin anew, also while their line is silent.
void server_NotePlace(ServerPlayerSlot* slot);
// Whether they can be where their program says, from where it was last believed. What they stand on is put right.
bool server_TakeWay(ServerPlayerSlot* slot, PersonReport* report);
