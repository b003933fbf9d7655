#include "gfx/ghw/frame/scene.h"
#include "core/files/files.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/ghw/resource/cube.h"
#include "gfx/ghw/resource/target.h"
#include <algorithm>
#include <cmath>
#include <utility>

static void ForceWhereNeeded() {
    if (Ghw::device.quirks.resendEachFrame) Ghw::device.forceResend = true;
}

int Ghw::BeginScene() {
    if (!device.device) return GHW_NOT_STARTED;
    if (state.inScene) return GHW_IN_SCENE;
    if (device.device->BeginScene() != GPU_OK) return GHW_FAILED;
    state.inScene = true;
    ForceWhereNeeded();
    mainVertices.discardNext = mainIndices.discardNext = true;
    return 0;
}

void Ghw::StartDrawing() {
    if (device.device) device.device->StartDrawing();
}

int Ghw::EndScene() {
    if (!device.device) return GHW_NOT_STARTED;
    ASSERT(state.inScene);
    GpuDevice& gpu = *device.device;
    gpu.SetTexture(0, nullptr);
    gpu.SetTexture(1, nullptr);
    gpu.SetStreamSource(nullptr, 0, 0);
    gpu.SetIndices(nullptr);
    gpu.SetPixelShader(nullptr);
    int result = gpu.EndScene();
    state.inScene = false;
    return result == GPU_OK ? 0 : int{GHW_FAILED};
}

static int PresentRect(const GpuRect* rect) {
    if (!Ghw::device.device) return GHW_NOT_STARTED;
    ASSERT(!Ghw::state.inScene);
    ++Ghw::device.framesPresented;
    Ghw::ResetTextureStats();
    ForceWhereNeeded();
    return Ghw::device.device->Present(rect, Ghw::state.window) == GPU_OK ? 0 : int{GHW_FAILED};
}

int Ghw::Present() { return PresentRect(nullptr); }

int Ghw::PresentViewport() {
    GpuRect rect;
    GetViewportRect(&rect);
    return PresentRect(&rect);
}

int Ghw::Clear(const GpuRect* rect, uint32_t flags) {
    if (!device.device) return GHW_NOT_STARTED;
    uint32_t what = flags & (CLEAR_TARGET | CLEAR_ZBUFFER);
    if (what & CLEAR_ZBUFFER && device.stencilBits > 0) what |= CLEAR_STENCIL;
    device.wanted.stencilMode = 1;
    ApplyRenderState();
    int result = device.device->Clear(rect, what, state.clearColor, state.clearDepth, 0);
    device.wanted.stencilMode = 0;   // sent with the next flush
    return result;
}

void Ghw::GetViewportRect(GpuRect* out) {
    GpuViewport v;
    *out = {};
    if (device.device && device.device->GetViewport(&v) == GPU_OK) *out = {v.x, v.y, v.x + v.width, v.y + v.height};
}

GMaterial* Ghw::SetCurrentMaterial(GMaterial* material) { return std::exchange(state.material, material); }

int Ghw::SetGamma(float gamma) {
    LogF("Setting Gamma to %3.2f\n", static_cast<double>(gamma));
    device.gamma = gamma;
    for (int i = 0; i < 256; ++i)
        device.gammaRamp[i] = static_cast<uint16_t>(std::clamp(65535 * std::pow(i / 255.0, gamma), 0.0, 65535.0));
    uint16_t ramps[3][256];
    for (auto& ramp : ramps) std::copy(std::begin(device.gammaRamp), std::end(device.gammaRamp), ramp);
    return device.device ? device.device->SetGammaRamp(ramps) : int{GHW_NOT_STARTED};
}

void Ghw::RestoreGamma() {
    if (device.gamma > 0) SetGamma(device.gamma);
}

// ---- Taking pictures ----

static uint32_t PixelAt(const GpuPixels& p, int x, int y) {
    const uint8_t* at = p.bytes.data() + static_cast<size_t>(y) * static_cast<size_t>(p.pitch) +
                        static_cast<size_t>(x) * static_cast<size_t>(gpu_BytesPerPixel(p.format));
    uint32_t v = at[0] | uint32_t{at[1]} << 8;
    auto widen5 = [](uint32_t c) { return c << 3 | c >> 2; };
    auto widen6 = [](uint32_t c) { return c << 2 | c >> 4; };
    switch (p.format) {
    case FMT_R5G6B5:
        return widen5(v >> 11) << 16 | widen6(v >> 5 & 63) << 8 | widen5(v & 31);
    case FMT_X1R5G5B5:
    case FMT_A1R5G5B5:
        return widen5(v >> 10 & 31) << 16 | widen5(v >> 5 & 31) << 8 | widen5(v & 31);
    default:
        return v | uint32_t{at[2]} << 16 | uint32_t{at[3]} << 24;
    }
}

bool Ghw::CopyArea(const GpuPixels& from, const GpuRect& area, uint32_t* pixels, int count,
                   uint32_t (*convert)(uint32_t)) {
    constexpr GpuFormat KNOWN[] = {FMT_A8R8G8B8, FMT_X8R8G8B8, FMT_R5G6B5, FMT_X1R5G5B5, FMT_A1R5G5B5};
    if (std::find(std::begin(KNOWN), std::end(KNOWN), from.format) == std::end(KNOWN)) return false;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) {
            if (count-- <= 0) return true;
            bool inside = x >= 0 && y >= 0 && x < from.width && y < from.height;
            *pixels++ = inside ? convert(PixelAt(from, x, y)) : 0;
        }
    return true;
}

static uint32_t WithGamma(uint32_t color) {
    const uint16_t* ramp = Ghw::device.gammaRamp;
    if (Ghw::device.gamma <= 0) return color & 0xffffff;
    return (ramp[color >> 16 & 255] & 0xff00u) << 8 | (ramp[color >> 8 & 255] & 0xff00u) | ramp[color & 255] >> 8;
}

int Ghw::ReadBackBuffer(const GpuRect* rect, uint32_t* pixels, int count, int mode) {
    if (!pixels || count <= 0 || !device.device) return GHW_FAILED;
    Log("Taking Snapshot\n");
    GpuPixels picture;
    if (device.device->ReadSurface(device.device->GetRenderTarget(), &picture) != GPU_OK) return GHW_FAILED;
    GpuRect area;
    GetViewportRect(&area);
    area = rect ? *rect : GpuRect{0, 0, area.right - area.left, area.bottom - area.top};
    if (mode == 1) CopyArea(picture, area, pixels, count, WithGamma);
    return 0;
}

int Ghw::TakeSnapshot(std::string_view fileName, int fileKind) {
    Log("Taking Snapshot\n");
    GpuPixels picture;
    if (!device.device || device.device->ReadSurface(device.device->GetRenderTarget(), &picture) != GPU_OK)
        return GHW_FAILED;
    Bytes file = gpu_WritePicture(picture, fileKind);
    return !file.empty() && file_Replace(fileName, file) ? 0 : int{GHW_FAILED};
}

// ---- Targets ----

int Ghw::SetRenderTarget(GTexture* target, uint32_t clearFlags, uint32_t color, float depth, int face) {
    if (!device.device) return GHW_NOT_STARTED;
    GpuDevice& gpu = *device.device;
    GhwSavedTarget& saved = device.savedTarget;
    if (!target) {
        if (!saved.active) return 0;
        GhwSavedTarget back = std::exchange(saved, {});
        bool ok = gpu.SetRenderTarget(back.color) == GPU_OK && gpu.SetDepthStencilSurface(back.depth) == GPU_OK &&
                  gpu.SetViewport(back.viewport) == GPU_OK;
        gpu.SetRenderState(RS_ZENABLE, 1);
        return ok ? 0 : int{GHW_NO_TARGET};
    }
    if (target->kind != KIND_TARGET && target->kind != KIND_CUBE) return GHW_FAILED;
    bool cube = target->kind == KIND_CUBE;
    GpuViewport viewport;
    if (cube)
        static_cast<GTexCube*>(target)->GetViewport(&viewport);
    else
        static_cast<GTexRT*>(target)->GetViewport(&viewport);
    if (!saved.active) {
        saved = {true, gpu.GetRenderTarget(), gpu.GetDepthStencilSurface(), {}};
        gpu.GetViewport(&saved.viewport);
    }
    if (int result = gpu.SetRenderTarget({target->texture, face, 0}); result != GPU_OK) {
        LogF(cube ? "SRT(GTexCube)   Error!  (%08x)\n" : "SRT(GTexRT)   Error!  (%08x)\n",
             static_cast<unsigned>(result));
        return GHW_NO_TARGET;
    }
    GpuSurface depthSurface =
        cube ? static_cast<GTexCube*>(target)->depthSurface : static_cast<GTexRT*>(target)->depthSurface;
    if (int result = gpu.SetDepthStencilSurface(depthSurface); result != GPU_OK) {
        LogF("SRT(GTexRT)   Error calling SetDepthStencilSurface!  (%08x)\n", static_cast<unsigned>(result));
        return GHW_NO_TARGET;
    }
    gpu.SetViewport(viewport);
    clearFlags &= CLEAR_TARGET | CLEAR_ZBUFFER;
    if (clearFlags) gpu.Clear(/*rect=*/nullptr, clearFlags, color, depth, 0);
    return 0;
}
