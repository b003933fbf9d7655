// Cinematics that the program makes itself: the epilog of a won mission and the screen of a lost one, and what it adds
// to a mission's opening.
// Safe without a device.
#pragma once
#include <cstdint>

// A step of the end screens, which are built while the picture behind them plays. By cine_Tick.
void cine_BuildEpilog();
void cine_BuildFailedScreen();
// They take their keys before anything else does: Escape leaves, a digit loads that saved game.
bool cine_OnKey(uint32_t event);

void cine_LoadingScreen();    // its picture fades into the opening, under the cinema's bars
void cine_LocaleTeletype();   // where we are: "LOCALE" in the mission's "CineText"
