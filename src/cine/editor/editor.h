// The cinematic editor: dialogs over the running game that show and change the player's list of events.
// The console's "cine_editor" opens it, never in a network game. While it is open the mission stands still; with the
// right mouse button held in the picture, the author looks and walks about, and it goes on.
// Safe without a device.
#pragma once
#include "cine/event.h"
#include "core/math/fixed.h"
#include <string>
#include <string_view>

void cineed_ToggleEditor();   // closing keeps the list in "NAME.oln"
bool cineed_IsOpen();
void cineed_Tick();         // in place of inp_Tick while it is open
void cineed_Draw();         // over all else in the frame
void cineed_EndMission();   // or its restart: closes it

// For the dialogs.
void cineed_AddMessage(std::string_view text);   // the newest of three lines
FixedPose cineed_GetCameraView();                // where new cameras start
void cineed_RemoveSystemEvents();                // what the program has added, cameras apart

// Times as the author sees them: minutes, seconds and ticks, "00:01:31".
std::string cineed_FormatTicks(int ticks);
int cineed_ParseTicks(std::string_view text);
