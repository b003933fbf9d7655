// PENDING: the bodies that are not written yet; each fails in the way its header names.
#include "core/input/joystick.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/system/system.h"
#include "platform/desktop/audio.h"
#include "platform/desktop/window.h"
#include "platform/files/diskfile.h"
#include "platform/files/keystore.h"
#include "platform/files/textcode.h"
#include "platform/net/socket.h"
#include "platform/system/crash.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "platform/system/timer.h"

bool win_Create(const char*, int, int, const WindowHandlers&) { return false; }
void win_Destroy() {}
// Null, so a caller must check before handing it to SDL.
SDL_Window* win_Sdl() { return nullptr; }
bool win_Pump() { return false; }
void win_AskClose() {}
bool win_HasFocus() { return false; }
void win_Raise() {}
void win_SetTitle(const char*) {}
bool win_SetMode(int, int, bool) { return false; }
// Both pointers are written without a check, so neither may be null; the caller reads a size of 0
// x 0, not stale values.
void win_GetSize(int* width, int* height) { *width = *height = 0; }
DisplayMode win_DesktopMode() { return {}; }
std::vector<DisplayMode> win_DisplayModes() { return {}; }
void win_ShowMessage(std::string_view, std::string_view) {}
// Answers as if OK had been chosen, unlike the false of its neighbours: a caller goes ahead with
// what it asked about.
bool win_AskOkCancel(std::string_view, std::string_view) { return true; }
void win_ShowCursor() {}
void win_HideCursor() {}

void sys_CatchExceptions() {}
bool sys_CreateWindow(const char*, const SystemHandlers&) { return false; }
void sys_DestroyWindow() {}
bool sys_PumpMessages() { return false; }
bool sys_CloseAsked() { return false; }
void sys_AskClose() {}
bool sys_IsActive() { return false; }
void sys_SetRunInBackground(bool) {}
void sys_StartTimer() {}
void sys_StopTimer() {}
// The count stands still, so a loop that waits for it to advance would not end.
uint32_t sys_TimerTicks() { return 0; }
void sys_ShowCursor() {}
void sys_HideCursor() {}

uint32_t key_GetEvent() { return 0; }
void key_FlushEvents() {}
bool key_IsEnter(uint32_t) { return false; }
bool key_IsDown(int) { return false; }
void key_ClearScrollLock() {}
// The callback is not kept, so nothing here calls it.
void key_SetCallback(KeyCallback) {}
void key_OnKey(const KeyInput&) {}
void key_OnCharacter(uint32_t) {}

void Mouse_SetCallback(MouseCallback) {}
void SetCallbackEx(MouseCallback, int) {}
MouseMotion mouse_Read() { return {}; }
// As with the window's size, both pointers must be valid and receive 0.
void mouse_GetPosition(int* x, int* y) { *x = *y = 0; }
uint32_t mouse_Buttons() { return 0; }
void mouse_MoveTo(int, int) {}
void mouse_Capture(bool) {}
void mouse_OnInput(const MouseInput&) {}

void joy_Select(int) {}
void joy_Poll() {}
bool joy_IsPresent() { return false; }
bool joy_IsButtonDown(int) { return false; }
int joy_Axis(int) { return 0; }
void ffb_Enable(bool) {}
void ffb_Rumble(float, float, int) {}
void ffb_Reset() {}

const CpuFacts& machine_Cpu() {
    // The function returns a reference, so the object has to outlive the call. It is made once, on
    // first use, and each call gives the same one.
    static const CpuFacts facts;
    return facts;
}
MemoryStatus machine_Memory() { return {}; }
// Two readings are always equal: a duration taken from them is 0 and must not be used as a
// divisor.
uint64_t time_CycleCounter() { return 0; }
