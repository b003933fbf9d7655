// The "Game Loop" state: a mission from its start to its end. Each step is a plain list of the modules that take part,
// in the order that they rely on.
#pragma once
#include "shell/loop/state.h"

extern ProgramState loop_State;   // "Game Loop"

void Sniper_Start(int restart);   // 0: a new mission, 1: the same one again
int Sniper_Tick();                // 62.5 times a second; not 0: the state is over
void Sniper_Draw();               // once a frame
void Sniper_Clear();
void Sniper_Restart();

// Frames as pictures: "SS00000.png" and so on, the first name that is free. A film is every frame in turn, in "film".
void main_WriteScreenshot();   // at the end of every frame, before it is shown: writes when it was asked to
void loop_AskScreenshot();
void loop_ToggleFilm();   // while it runs, each frame shows one tick
bool loop_IsFilming();
