// The world tick: everything that exists moves on by one step, in one fixed order. Runs on every machine of a game,
// with or without a picture. The game loop calls it once per tick (62.5 a second); while the game is paused, or
// before there is a player, it does nothing.
// The game itself does not call sim_NullMotion.
#pragma once
#include <cstdint>

struct DCB;

void sim_WorldTick();
void sim_UpdateObject(DCB* object);   // one moving object
void sim_NullMotion(DCB* object);     // the motion of what stays where it is
void sim_EndMission();                // forgets every object, before the pools are emptied
void sim_StartMission();              // proximity lists built, people at rest
