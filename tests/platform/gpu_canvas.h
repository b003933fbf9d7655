// A real device with a small back buffer, off-screen, and short ways to draw on it and to look at its pixels.
#pragma once
#include "platform/gpu/gpu_states.h"
#include "support/shots.h"
#include <cstring>

// The device reads these 40 bytes by FVF_2D, so the order of the fields must match it. The
// defaults let a vertex be given by x and y alone: white, at middle depth.
struct Vertex2D {   // format 0x2C4
    float x, y, z = 0.5f, rhw = 1;
    uint32_t diffuse = 0xffffffff, specular = 0;
    float u0 = 0, v0 = 0, u1 = 0, v1 = 0;
};
inline constexpr uint32_t FVF_2D = FVF_XYZRHW | FVF_DIFFUSE | FVF_SPECULAR | FVF_TEX2;

class GpuCanvas {
public:
    // If there is no graphics library or no device, the constructor returns early and device stays
    // null. Callers that may run without one must look at it before they draw, since the other
    // methods use it unasked.
    explicit GpuCanvas(int width = 16, int height = 16, int samples = 0) : gpu(gpu_Open()) {
        if (gpu)
            gpu->CreateDevice(0, false, {.width = width, .height = height, .format = FMT_A8R8G8B8, .samples = samples},
                              &device);
        if (!device) return;
        device->SetFVF(FVF_2D);
        // Without culling, rectangles and strips may be wound either way.
        device->SetRenderState(RS_CULLMODE, CULL_NONE);
        device->SetRenderState(RS_LIGHTING, 0);
        device->Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER | CLEAR_STENCIL, 0xff000000, 1, 0);
    }

    // A rectangle from pixel (l, t) up to, not including, (r, b); the texture from corner to corner.
    void Quad(float l, float t, float r, float b, uint32_t diffuse = 0xffffffff, float z = 0.5f,
              uint32_t specular = 0) {
        // Pixel centres lie on whole numbers. Quad(0, 0, 16, 16) therefore runs from -0.5 to 15.5
        // and covers the centres 0 to 15.
        l -= 0.5f, t -= 0.5f, r -= 0.5f, b -= 0.5f;   // texels on pixels
        // Both sets of coordinates are the same, so either stage can have a texture. The vertex
        // format must be FVF_2D here; who sets another has to set it back first.
        Vertex2D v[4] = {{l, t, z, 1, diffuse, specular, 0, 0, 0, 0},
                         {r, t, z, 1, diffuse, specular, 1, 0, 1, 0},
                         {l, b, z, 1, diffuse, specular, 0, 1, 0, 1},
                         {r, b, z, 1, diffuse, specular, 1, 1, 1, 1}};
        device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    }
    // Takes width * height texels, row by row from the top, for the first level only. With more
    // levels the caller fills the others.
    GpuTextureRef Texture(int width, int height, const std::vector<uint32_t>& argb, int levels = 1) {
        GpuTextureRef t;
        device->CreateTexture({.width = width, .height = height, .levels = levels}, &t);
        device->WriteSurface({t}, gpu_WrapPixels(FMT_A8R8G8B8, width, height, argb.data()));
        return t;
    }
    GpuTextureRef Flat(uint32_t argb) { return Texture(1, 1, {argb}); }
    // Unless told otherwise, alpha goes through the stage as it came.
    void Stage(int stage, uint32_t op, uint32_t arg1, uint32_t arg2 = TA_CURRENT, uint32_t alphaOp = TOP_SELECTARG1,
               uint32_t alpha1 = TA_CURRENT, uint32_t alpha2 = TA_CURRENT) {
        device->SetTextureStageState(stage, TSS_COLOROP, op);
        device->SetTextureStageState(stage, TSS_COLORARG1, arg1);
        device->SetTextureStageState(stage, TSS_COLORARG2, arg2);
        device->SetTextureStageState(stage, TSS_ALPHAOP, alphaOp);
        device->SetTextureStageState(stage, TSS_ALPHAARG1, alpha1);
        device->SetTextureStageState(stage, TSS_ALPHAARG2, alpha2);
    }

    GpuPixels Read(const GpuSurface& surface) {
        GpuPixels p;
        device->ReadSurface(surface, &p);
        return gpu_ConvertPixels(p, FMT_A8R8G8B8);
    }
    uint32_t Pixel(int x, int y) { return Pixel(device->GetRenderTarget(), x, y); }
    // Reads the whole surface for one pixel, so Shot is better for many. Rows are pitch bytes
    // apart: pixel (3, 2) starts at 2 * pitch + 12. A surface that could not be read gives 0; x
    // and y must lie within it.
    uint32_t Pixel(const GpuSurface& surface, int x, int y) {
        GpuPixels p = Read(surface);
        uint32_t argb = 0;
        if (!p.bytes.empty()) std::memcpy(&argb, p.bytes.data() + y * p.pitch + x * 4, 4);
        return argb;
    }
    Picture Shot() {
        GpuPixels p = Read(device->GetRenderTarget());
        Picture picture(p.width, p.height);
        // Copied in one piece, so the rows have to follow each other without gaps, as those of the
        // picture do.
        std::memcpy(picture.pixels.data(), p.bytes.data(), p.bytes.size());
        return picture;
    }

    // Declared before the device and so destroyed after it.
    std::unique_ptr<Gpu> gpu;
    std::shared_ptr<GpuDevice> device;
};
