// Screenshots and films: "SS00000.png" and so on, the first name that is free. A film is every frame in turn, in the
// folder "film".
// Safe without a device.
#pragma once

void main_WriteScreenshot();   // at the end of every frame, before it is shown: writes when it was asked to
void loop_AskScreenshot();
void loop_ToggleFilm();   // while it runs, each frame shows one tick
bool loop_IsFilming();
