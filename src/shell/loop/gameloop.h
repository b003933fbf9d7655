// The "Game Loop" state: a mission from its start to its end. Each step is a plain list of the modules that take part,
// in the order that they rely on.
#pragma once
#include "game/state.h"

extern ProgramState loop_State;   // "Game Loop"

void Sniper_Start(int restart);   // 0: a new mission, 1: the same one again
int Sniper_Tick();                // 62.5 times a second; not 0: the state is over
void Sniper_Draw();               // once a frame
void Sniper_LeaveMission();       // the network's share of the next two
void Sniper_Clear();
void Sniper_Restart();
