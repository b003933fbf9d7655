/*
 * Manages textures that can be drawn into, and the switch of the device to them and back. Select
 * remembers the device's surfaces and viewport, binds the target and clears it; Deselect puts them
 * back. SaveRenderTarget and RestoreRenderTarget can bracket a run of such pairs: while the
 * layer's save is active, targets neither store nor restore surfaces themselves. A list of live
 * targets lets a reset release and remake them all.
 */
#include "gfx/ghw/resource/target.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/scene.h"
#include <utility>

static GList<GTexRT> targets;
static GhwSavedTarget layerSave;   // of SaveRenderTarget

GpuSurface Ghw::CreateDepthSurface(int width, int height, std::initializer_list<GpuFormat> formats) {
    // The order is the preference: the first format that the device accepts wins. An empty surface
    // means that none did.
    for (GpuFormat format : formats) {
        GpuTextureInfo info{GpuTextureKind::Plain, width, height, 1, 1, format, USAGE_DEPTHSTENCIL};
        GpuSurface surface;
        if (device.device->CreateTexture(info, &surface.texture) == GPU_OK && surface) return surface;
    }
    return {};
}

GTexRT::GTexRT(int w, int h, int kindOfPixels, bool hasDepth)
    : GTexture(KIND_TARGET), pixelKind(kindOfPixels), withDepth(hasDepth) {
    width = w;
    height = h;
    format = pixelKind == 0 ? Ghw::device.presentation.format : Ghw::FormatOfKind(pixelKind);
    Ghw::AddStat(KIND_TARGET, Memory());
    targets.Add(this);
}

GTexRT::~GTexRT() {
    Ghw::SubStat(KIND_TARGET, Memory());
    targets.Remove(this);
}

// Worked out from pixelKind and not from format, which CreateSurfaces may change: constructor and
// destructor must get the same sum. Depth counts as much as colour, so 640 by 480 with depth at 4
// bytes a pixel is 2 * 307200 * 4 = 2457600.
int64_t GTexRT::Memory() const { return (withDepth ? 2 : 1) * int64_t{width} * height * Ghw::BytesOfKind(pixelKind); }

int GTexRT::CreateSurfaces() {
    ReleaseSurfaces();
    if (!Ghw::device.device) return TARGET_NO_TEXTURE;
    if (format == FMT_X8R8G8B8) format = FMT_A8R8G8B8;
    auto canDraw = [](uint32_t f) {
        return Ghw::device.adapters->CheckDeviceFormat(Ghw::device.adapter, Ghw::device.displayFormat,
                                                       USAGE_RENDERTARGET, GpuTextureKind::Plain, f) == GPU_OK;
    };
    // The fallback is taken only if the adapter can draw to it. It stays in `format`, so remaking
    // after a reset starts from it.
    if (!canDraw(format) && canDraw(FMT_A8R8G8B8)) format = FMT_A8R8G8B8;
    GpuTextureInfo info{GpuTextureKind::Plain, width, height, 1, 1, static_cast<GpuFormat>(format), USAGE_RENDERTARGET};
    if (Ghw::device.device->CreateTexture(info, &texture) != GPU_OK) return TARGET_NO_TEXTURE;
    if (!withDepth) return 0;
    depthSurface = format == FMT_A8R8G8B8
                       ? Ghw::CreateDepthSurface(width, height, {FMT_D24S8, FMT_D24X8, FMT_D32, FMT_D16})
                       : Ghw::CreateDepthSurface(width, height, {FMT_D16, FMT_D15S1});
    // Without depth the texture is kept, and Select still works with depth testing off.
    return depthSurface ? 0 : int{TARGET_NO_DEPTH};
}

void GTexRT::ReleaseSurfaces() {
    texture = nullptr;
    depthSurface = {};
}

int GTexRT::Select(uint32_t clearColor, float clearZ) {
    if (!texture) {
        Ghw::Log("GTexRT::Select()   m_pTex is NULL\n");
        return GHW_FAILED;
    }
    GpuDevice& gpu = *Ghw::device.device;
    // Must come before the switch, while the device still has the caller's viewport.
    gpu.GetViewport(&savedViewport);
    // With a layer save active, RestoreRenderTarget brings the surfaces back, so none are held
    // here.
    if (!layerSave.active) {
        savedTarget = gpu.GetRenderTarget();
        savedDepth = gpu.GetDepthStencilSurface();
    }
    auto failed = [](const char* call, int result) {
        if (result != GPU_OK)
            Ghw::LogF("GTexRT::Select()   Error calling %s()   (%08x)\n", call, static_cast<unsigned>(result));
        return result != GPU_OK;
    };
    GpuViewport whole;
    GetViewport(&whole);
    if (failed("SetRenderTarget", gpu.SetRenderTarget({texture, 0, 0}))) return GHW_NO_TARGET;
    if (failed("SetDepthStencilSurface", gpu.SetDepthStencilSurface(depthSurface))) return GHW_NO_TARGET;
    if (failed("SetViewport", gpu.SetViewport(whole))) return TARGET_NO_VIEWPORT;

    // On as well: a target without depth, selected before this one, may have left it off.
    gpu.SetRenderState(RS_ZENABLE, depthSurface ? 1 : 0);
    // KEEP_COLOR is itself a colour value, so that one colour cannot be asked for. Depth is
    // cleared whenever there is a depth surface, even if the colour is kept; the stencil is not.
    uint32_t what = clearColor == KEEP_COLOR ? 0u : uint32_t{CLEAR_TARGET};
    if (depthSurface) what |= CLEAR_ZBUFFER;
    if (what) gpu.Clear(/*rect=*/nullptr, what, clearColor, clearZ, 0);
    return 0;
}

int GTexRT::Deselect() {
    if (!texture) return GHW_FAILED;
    // The target stays bound until the next Select or RestoreRenderTarget.
    if (layerSave.active) return 0;
    GpuDevice& gpu = *Ghw::device.device;
    // Moved out, so that this object no longer holds references to the caller's surfaces.
    GpuSurface color = std::exchange(savedTarget, {}), depthBefore = std::exchange(savedDepth, {});
    // The first failure ends the chain. The viewport goes last, when the target that it belongs to
    // is bound again.
    if (gpu.SetRenderTarget(color) != GPU_OK || gpu.SetDepthStencilSurface(depthBefore) != GPU_OK ||
        gpu.SetViewport(savedViewport) != GPU_OK)
        return TARGET_NOT_RESTORED;
    // Select may have turned depth testing off. It goes on here whatever it was before Select.
    gpu.SetRenderState(RS_ZENABLE, 1);
    return 0;
}

void GTexRT::SetTexture(int stage) {
    if (Ghw::device.device) Ghw::device.device->SetTexture(stage, texture);
}

void GTexRT::GetViewport(GpuViewport* out) {
    if (Ghw::device.device) Ghw::device.device->GetViewport(out);
    out->x = out->y = 0;
    out->width = width;
    out->height = height;
}

int GTexRT::GetSnapshot(const GpuRect* rect, uint32_t* out, int count, int mode) {
    if (!out || count <= 0) return GHW_FAILED;
    Ghw::Log("Taking Snapshot\n");
    if (!texture) {
        Ghw::Log("GTexRT::GetSnapshot()   Error calling GetSurfaceLevel()\n");
        return GHW_FAILED;
    }
    GpuPixels picture;
    if (Ghw::device.device->ReadSurface({texture, 0, 0}, &picture) != GPU_OK) return GHW_FAILED;
    // A null rect means the whole target.
    GpuRect area = rect ? *rect : GpuRect{0, 0, width, height};
    if (mode == 1) Ghw::CopyArea(picture, area, out, count, [](uint32_t color) { return color; });
    return 0;
}

// Each destructor unlinks its target and so moves the head on, which ends the loop. Pointers that
// owners still hold are dead afterwards.
void GTexRT::DestroyAll() {
    while (targets.head) delete targets.head;
}

void GTexRT::PreResetCB() {
    // The layer's save holds surfaces too. A save and its restore must therefore not straddle a
    // reset, or the assert in RestoreRenderTarget fires.
    layerSave = {};
    targets.ForEach([](GTexRT* t) {
        t->ReleaseSurfaces();
        t->savedTarget = t->savedDepth = {};   // they would keep what the reset must free
    });
}

int GTexRT::PostResetCB() {
    int result = 0;
    targets.ForEach([&](GTexRT* t) { result = t->CreateSurfaces(); });
    return result;
}

// ---- The layer's entries ----

GTexRT* Ghw::CreateTargetEx(int width, int height, bool withDepth) {
    // The object is returned even if its surfaces could not be made; Select then fails, and the
    // next reset tries again. The caller owns it.
    auto* target = new GTexRT(width, height, PIXELS_A8R8G8B8, withDepth);
    target->CreateSurfaces();
    return target;
}
GTexRT* Ghw::CreateTarget(int width, int height) { return CreateTargetEx(width, height, /*withDepth=*/true); }

int Ghw::FreeTarget(GTexRT* target) {
    if (!target) return GHW_FAILED;
    delete target;
    return 0;
}

int Ghw::SelectTarget(GTexRT* target, uint32_t clearColor, float clearZ) {
    return target ? target->Select(clearColor, clearZ) : int{GHW_FAILED};
}
int Ghw::DeselectTarget(GTexRT* target) { return target ? target->Deselect() : int{GHW_FAILED}; }
void Ghw::SetTargetTexture(GTexRT* target, int stage) {
    if (target) target->SetTexture(stage);
}

void Ghw::SaveRenderTarget() {
    // One level only: a second save would overwrite the first.
    ASSERT(!layerSave.active);
    if (!device.device) return;
    layerSave = {true, device.device->GetRenderTarget(), device.device->GetDepthStencilSurface(), {}};
    device.device->GetViewport(&layerSave.viewport);
}

int Ghw::RestoreRenderTarget() {
    ASSERT(layerSave.active || !device.device);
    // Emptied first, so the save ends on each path, even without a device, and its references go
    // when this function returns.
    GhwSavedTarget back = std::exchange(layerSave, {});
    if (!device.device) return GHW_NOT_STARTED;
    GpuDevice& gpu = *device.device;
    int result = 0;
    if (back.active) {
        gpu.SetRenderTarget(back.color);
        result = gpu.SetDepthStencilSurface(back.depth);
        if (result == GPU_OK) result = gpu.SetViewport(back.viewport);
    }
    gpu.SetRenderState(RS_ZENABLE, 1);
    return result;
}
