// The main window, its messages and the 33 ms timer, as the game sees them.
// Start-up: sys_CatchExceptions, sys_CreateWindow, sys_StartTimer. Every tick and every wait loop: sys_PumpMessages.
// Shutdown: sys_DestroyWindow, which ends the sound, then the timer.
// The game itself does not call sys_TimerTicks.
#pragma once
#include <cstdint>

// The higher modules that take part; shell fills it.
struct SystemHandlers {
    void (*destroyed)() = nullptr;   // before the timer stops: the sound ends
};

void sys_CatchExceptions();                                                 // the first crash writes "SYSDUMP.TXT"
bool sys_CreateWindow(const char* title, const SystemHandlers& handlers);   // 640 x 480, centred
void sys_DestroyWindow();

// Runs every waiting message; stops at a quit message and then returns true. Callers may ignore the result: the
// close request stays readable below. Brings back a sound device that was lost.
bool sys_PumpMessages();
bool sys_CloseAsked();   // once set it stays set; the state runner and the wait loops read it
void sys_AskClose();     // the window's close button, pressed by the program

bool sys_IsActive();                    // the window has the focus; any thread
void sys_SetRunInBackground(bool on);   // the timer works on without the focus
bool sys_IsAwake();                     // either of the two; any thread
bool sys_IsLeft();                      // whoever plays here has gone to another window

void sys_StartTimer();       // 33 ms
void sys_StopTimer();        // waits for a running call
uint32_t sys_TimerTicks();   // counted while the window has the focus or the program runs in the background

void sys_ShowCursor();   // counted
void sys_HideCursor();
