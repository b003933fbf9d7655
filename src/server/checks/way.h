// Ways: whether a guest can be where their program says. It decides where its player is, but nobody is anywhere at
// once. Asked with each of their reports (net/codecs/ownstate.cpp).
#pragma once
#include "core/math/fixed.h"

struct PersonReport;
struct ServerPlayerSlot;

void server_BeginWay(ServerPlayerSlot* slot);   // from where they are, as whoever has sat in a vehicle
// Every tick, also while their line is silent: where the host puts them they begin anew, and what carries them leaves a
// trace.
void server_NotePlace(ServerPlayerSlot* slot);
// From where they were last believed. A place that can't be, below the ground or high above it, is put right.
bool server_TakeWay(ServerPlayerSlot* slot, PersonReport* report);
// For who rides on something that moves, or did a moment ago: the place where they have been since that is nearest to
// this. Null: none is within reach.
const FixedVec* server_FindCarried(const ServerPlayerSlot& slot, FixedVec point, Fixed reach);
// Whether others had them elsewhere a moment ago than they said, on foot: behind a wall, or too far off for an honest
// line. Lost reports do that, too, so it only keeps them from firing. Else who says to stand before a wall for the
// length of a shot, or round a corner, would be hit by nobody.
bool server_IsSeenElsewhere(const ServerPlayerSlot& slot);
