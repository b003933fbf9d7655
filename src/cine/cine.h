// Cinematics: a mission's opening and ending, the epilog and the failed screen.
// Safe without a device.
#pragma once

void cine_Tick();            // once per world tick
bool cine_IsFastForward();   // the cinematic is being skipped
