#include "support/window.h"
#include "platform/desktop/window.h"
#include "shell/start/startup.h"
#include <csignal>

void test_OpenWindow() {
    if (!win_Sdl()) main_OpenWindow();
    for (int signal : {SIGTERM, SIGINT}) std::signal(signal, SIG_DFL);
}

void test_CloseWindow() { win_Destroy(); }
