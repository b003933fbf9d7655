// The OpenGL context: one for the whole run, in the program's window or in a hidden one of its own (tests, pictures).
// It outlives devices, so that compiled shaders stay.
#pragma once
#include "platform/gpu/gpu.h"

struct SDL_Window;

bool gl_MakeCurrent(bool programsWindow);   // else the hidden one. False, and a log line, without OpenGL 3.3
bool gl_IsCurrent();                        // false after the window went: nothing may be released then
SDL_Window* gl_CurrentWindow();

// What the driver is, read once.
struct GlFacts {
    std::string renderer, vendor, version;
    int maxTextureSize = 0, maxSamples = 0, maxAnisotropy = 1;
    bool dxt = false;
    bool software = false;   // the processor draws, and every change of target waits for all its threads
};
const GlFacts& gl_Facts();

std::unique_ptr<Gpu> gl_Open();
int gl_CreateDevice(const GpuPresentation& presentation, std::shared_ptr<GpuDevice>* out);
