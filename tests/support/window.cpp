#include "support/window.h"
#include "platform/desktop/window.h"
#include "shell/start/startup.h"
#include <SDL.h>
#include <csignal>

void test_OpenWindow() {
    if (!win_Sdl()) main_OpenWindow();
    for (int signal : {SIGTERM, SIGINT}) std::signal(signal, SIG_DFL);
}

void test_CloseWindow() { win_Destroy(); }

void test_GiveFocus(bool on) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = on ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
    SDL_PushEvent(&event);
}
