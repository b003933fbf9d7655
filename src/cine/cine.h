// Cinematics: a mission's opening and ending, the epilog and the failed screen.
// A list of events plays on the world's ticks: cine_Tick takes it one tick further, the frame asks whether it plays and
// lets it draw (views.h), the input's filter holds the player's keys back. Files and sequences fill the list.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

void cine_Start(std::string_view fileName);   // plays that file; without one the cinematic ends at once
void cine_ResetTick();                        // before the first tick
void cine_Tick();                             // once per world tick, and right after a start
void cine_Stop();                             // when the mission ends
void cine_EmptyHook();                        // a restart shows no opening

// Notices the end of playback, and ends it.
bool cine_IsPlaying();
bool cine_IsCameraActive();                      // the view is not the player's
bool cine_IsFastForward();                       // the cinematic is being skipped
int cine_FilterCommand(int command, int kind);   // not 0: a cinematic has taken the player's command
FixedPose cine_GetCameraPose();   // where one hears from: a cinematic's camera, a free one, or the player

// What a mission ends with. The host calls one of them when the game is over.
void cine_PlayEndSequence();   // won: its ending, then the epilog
void cine_ShowMissionFailed();
