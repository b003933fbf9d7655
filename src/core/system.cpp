/*
 * Ties window, input, sound and timer together for the game. Window creation stores the handlers
 * that the window's end calls back, pumping collects close requests, and the timer counts ticks
 * while the program is awake.
 */
#include "core/system.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "platform/desktop/audio.h"
#include "platform/desktop/window.h"
#include "platform/system/crash.h"
#include "platform/system/process.h"
#include "platform/system/timer.h"
#include <atomic>

static constexpr int TIMER_MS = 33;

static struct {
    SystemHandlers handlers;
    bool closeAsked = false;
    // Atomic like ticks, because the timer's callback reads it while other threads may set it.
    std::atomic<bool> background = false;
    std::atomic<uint32_t> ticks = 0;
} sys;

void sys_CatchExceptions() { crash_Install("SYSDUMP.TXT"); }

static void OnDestroy() {
    // Runs while the timer still works; stopping the timer first would reverse the order the
    // handler is promised.
    if (sys.handlers.destroyed) sys.handlers.destroyed();
    sys_StopTimer();
}

bool sys_CreateWindow(const char* title, const SystemHandlers& handlers) {
    process_CatchTerminate();
    input_SetHandlers({key_OnKey, key_OnCharacter, mouse_OnInput});
    sys.handlers = handlers;
    return win_Create(title, 640, 480, {nullptr, nullptr, OnDestroy});
}

void sys_DestroyWindow() {
    if (win_Sdl())
        win_Destroy();
    else
        OnDestroy();   // a server without a window has a timer too
    // Cleared last, since OnDestroy still needs them.
    sys.handlers = {};
}

bool sys_PumpMessages() {
    bool quit = win_Pump();
    // Accumulates, so a later pump without a quit message does not erase the request.
    sys.closeAsked |= quit;
    audio_ReopenIfLost();
    return quit;
}

bool sys_CloseAsked() { return sys.closeAsked; }
void sys_AskClose() { win_AskClose(); }
bool sys_IsActive() { return win_HasFocus(); }
void sys_SetRunInBackground(bool on) { sys.background = on; }
bool sys_IsAwake() { return sys.background || win_HasFocus(); }
bool sys_IsLeft() { return !sys.background && win_IsLeft(); }

static void OnTimer() {
    // Time asleep is not made up for later.
    if (sys_IsAwake()) ++sys.ticks;
}

void sys_StartTimer() { timer_Start(TIMER_MS, OnTimer); }
void sys_StopTimer() { timer_Stop(); }
uint32_t sys_TimerTicks() { return sys.ticks; }

void sys_ShowCursor() { win_ShowCursor(); }
void sys_HideCursor() { win_HideCursor(); }
