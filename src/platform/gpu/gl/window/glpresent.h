// Shows the back buffer: turns it over (a window's rows run upwards), applies the gamma ramp, waits for blanks.
// The game itself does not call gl_ReadWindow.
#pragma once
#include "platform/desktop/window.h"
#include "platform/gpu/gl/resources/gltextures.h"
#include <chrono>

class Presenter {
public:
    ~Presenter();
    void Configure(const GpuPresentation& presentation);
    void SetGammaRamp(const uint16_t ramp[3][256]);
    int Present(const GpuSurface& surface, const GpuRect* rect,
                Window* window);   // disturbs the bound framebuffer and program

private:
    void DrawWithGamma(const GpuSurface& surface, const GpuRect& from, const WindowArea& to);
    void Pace();

    int width_ = 0, height_ = 0;
    int blanks_ = 0;   // that the driver does not wait for by itself
    int refreshRate_ = 60;
    std::chrono::steady_clock::time_point next_;
    bool plain_ = true;   // the ramp changes nothing
    GLuint ramp_ = 0, program_ = 0, arrays_ = 0;
};

GpuPixels gl_ReadWindow();   // what the window holds, for tests: call it before the next Present
