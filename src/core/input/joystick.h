// The selected game controller and its rumble. Polled once in every tick, after sys_PumpMessages.
#pragma once
#include "platform/desktop/input.h"

void joy_Select(int index);   // -1: none; the first one is selected at the start
void joy_Poll();
bool joy_IsPresent();
bool joy_IsButtonDown(int button);   // 0 .. 159
int joy_Axis(int axis);              // -1023 .. 1023; the middle is still

// Force feedback is plain rumble.
void ffb_Enable(bool on);
void ffb_Rumble(float strong, float weak, int milliseconds);   // 0 .. 1 each
void ffb_Reset();                                              // stops it
