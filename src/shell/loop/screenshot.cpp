// Frames as files: "SS00000.png" and so on, the first name that is free. A film is every frame in turn.
#include "core/log/log.h"
#include "shell/loop/gameloop.h"

static struct { bool asked = false, filming = false; } capture;

void loop_AskScreenshot() { capture.asked = true; }
bool loop_IsFilming() { return capture.filming; }

void loop_ToggleFilm() {
    capture.filming = !capture.filming;
    state_SetOneTickPerFrame(capture.filming);
}

void main_WriteScreenshot() {
    if (!capture.asked && !capture.filming) return;
    capture.asked = false;
    log_Problem("Screenshots cannot be made yet");   // PENDING: Ghw::ReadBackBuffer
}
