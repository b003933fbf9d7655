// The graphics device and what a mission draws with. A server without a picture calls none of it.
// PENDING: the graphics manager with its modules, loading screen and video test takes the place of this
#pragma once

bool main_OpenGraphics();           // false: no device; the game cannot be shown
void main_LoadMissionGraphics();
void main_FreeMissionGraphics();
void main_CloseGraphics();
