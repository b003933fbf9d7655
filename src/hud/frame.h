// The HUD of one frame: builds the subject, counts the timers, and draws every element in its order.
// Called by render_DrawFrame after the world, while the local player lives and looks through their own eyes or drives.
#pragma once

struct SndTrigSet;
extern SndTrigSet* hud_LockWarningSound;   // found by hud_Init

bool hud_DrawFrame();   // false: no element was drawn
