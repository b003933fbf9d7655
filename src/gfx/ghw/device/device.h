// The life of the one graphics device: start-up, creation, the lost-device test of every frame, resets, shutdown.
//
// Start-up calls Startup, then Init; the frame calls CheckDeviceLost before it draws; exit calls Shutdown and Close.
// Around a reset the owners of targets and buffers release and refill theirs in the two callbacks.
// The game itself does not call GetAdapterGuid, GetD3D, UpdateWindow and SetWindow.
#pragma once
#include "gfx/ghw/device/records.h"

// Results of this layer; 0 is success.
enum GhwResult {
    GHW_FAILED = -1,
    GHW_ALREADY_STARTED = -32768,
    GHW_NOT_STARTED = -32767,
    GHW_WRONG_VERSION = -32766,
    GHW_NO_GRAPHICS = -32765,
    GHW_BAD_WINDOW = -32760,
    GHW_DEVICE_LOST = -32759,
    GHW_IN_SCENE = -32758,
    GHW_MODE_USABLE = -32753,   // the yes of ValidateDisplayMode
    GHW_NO_TARGET = -28672,
    GHW_BAD_ARGUMENT = -65280,
    GHW_BAD_OBJECT = -65279,
};

// Colour and depth classes: 1 or 16, 2, 3 or 32.
enum GhwDepthClass { CLASS_C16_D16 = 1, CLASS_C16_D32 = 2, CLASS_C32_D32 = 3 };

namespace Ghw {

int Startup();
int Close();

int GetAdapterCount();
const char* GetAdapterName(int adapter);   // until the next call
int GetAdapterGuid(int adapter, GpuAdapterIdentity::Guid* out);
const char* GetDriverVersion(int adapter);   // until the next call
void GetAdapterInfo(GhwAdapterInfo* out);
Gpu* GetD3D();
GpuDevice* GetDevice();   // null without a device
// False: it does not compile, and the log has the errors under this name. Needs a device.
bool CreateShader(GpuShaderKind kind, const std::string& text, GpuShaderRef* shader, const char* name);

// `depth` only names itself in the log; there is always a depth buffer. A window takes the desktop's class.
// `aa` 0 off, else the number of a mode found.
int Init(Window* window, int adapter, int width, int height, int depth, bool windowed, int depthClass, int aa,
         bool vsync);
int Shutdown();

int CheckDeviceLost();   // 0: draw this frame
int Reset();
int ChangeMode(int width, int height, bool windowed, int depthClass, int aa, bool vsync);
int UpdateWindow(Window* window, int width, int height);
int ValidateDisplayMode(int adapter, int width, int height, int depthClass);   // GHW_MODE_USABLE
int SetWindow(Window* window);   // presents there; null: the device's window
void SetResetCallbacks(void (*pre)(), void (*post)());

// How far behind the device is: issue once a frame, then poll. 1: it has caught up, or cannot tell.
void IssueGpuFence();
int WaitForGpu(int milliseconds = 0);   // at most

}   // namespace Ghw
