// Copies of the finished picture, which the effects read, and the alternate buffer, into which only what glows is
// drawn.
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/gsys.h"
#include "render/post/framefx.h"
#include "render/post/passes.h"
#include "render/queue/queue.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/water/water.h"

static constexpr int FAILURES = 16;   // of one kind; then the effects stay off

// Each kind of failure has its own counter. The limit is passed at the 17th, which sets `off` and
// logs offMessage once; the result comes back unchanged. `message` must hold one placeholder for
// an unsigned number.
static int Failed(int* count, const char* message, int result, bool* off, const char* offMessage) {
    ++*count;
    Ghw::LogF(message, static_cast<unsigned>(result));
    if (*count > FAILURES && !*off) {
        *off = true;
        Ghw::Log(offMessage);
    }
    return result;
}
// A failed copy leaves the effects nothing to read, so here the limit switches off all of them,
// not just the glow.
static void CopyFailed(int* count, const char* message, int result) {
    Failed(count, message, result, &frameFx.off, "FrameFX: System Disabled\n");
}

// Stretches the whole surface over frameFx.copy. Returns 0, -2 if there is no copy to write to, or
// -3 if the transfer fails.
static int CopyFrom(const GpuSurface& from) {
    FrameFxState& fx = frameFx;
    if (!fx.copy || !fx.copy->texture) {
        CopyFailed(&fx.failedSurfaces, "FrameFX: could not get surface! (%08X)\n", GPU_FAILED);
        return -2;
    }
    GpuSurface to{fx.copy->texture, 0, 0};
    int result = Ghw::GetDevice()->StretchRect(from, /*fromRect=*/nullptr, to, /*toRect=*/nullptr, fx.filter);
    // A device may refuse to filter linearly. The point filter is then tried, and kept if it
    // works, so that later frames do not fail first.
    if (result != GPU_OK && fx.filter == TEXF_LINEAR) {
        ++fx.pointRetries;
        result = Ghw::GetDevice()->StretchRect(from, /*fromRect=*/nullptr, to, /*toRect=*/nullptr, TEXF_POINT);
        if (result == GPU_OK) fx.filter = TEXF_POINT;
    }
    if (result == GPU_OK) return 0;
    CopyFailed(&fx.failedCopies, "FrameFX: could not blit! (%08X)\n", result);
    return -3;
}

// Reads frameFx.copy, so it may run only after CopyFrom has succeeded; frameFx.a then holds the
// reduced picture from which most effects start.
static void Downsample() {
    framefx_Transfer({.source = frameFx.copy,
                      .texel = 1 / 2048.0f,
                      .destination = frameFx.a,
                      .material = FX_DOWN,
                      .shape = SHAPE_TAPS,
                      .radius = 1 / 1024.0f,
                      .angle = frameFx.shaders ? 30 : 90});
}

// Returns 0, -1 without a back buffer, or the error of CopyFrom. On failure frameFx.a still holds
// an older picture, so callers must stop.
int framefx_CopyBackBuffer(bool downsample) {
    GpuSurface back = Ghw::GetDevice()->GetBackBuffer();
    if (!back) {
        CopyFailed(&frameFx.failedBackBuffers, "FrameFX: could not get BB! (%08X)\n", GPU_FAILED);
        return -1;
    }
    int result = CopyFrom(back);
    if (result == 0 && downsample) Downsample();
    return result;
}

// Replaces the frame's picture in frameFx.copy and frameFx.a with the glow sources. An effect that
// needs the frame afterwards has to copy it again.
int framefx_CopyAltBuffer() {
    int result = CopyFrom(frameFx.altBuffer);
    if (result == 0 && frameFx.shaders) Downsample();
    return result;
}

bool framefx_RenderGlowSources() {
    GpuDevice& gpu = *Ghw::GetDevice();
    GpuSurface frame = gpu.GetRenderTarget();
    GpuViewport viewport;
    // Saved before the target changes, because in Direct3D selecting a render target resets the
    // viewport.
    gpu.GetViewport(&viewport);
    // A missing buffer counts as a failed selection, so after 17 attempts the glow is switched off
    // while the other effects go on.
    int result = frameFx.altBuffer ? gpu.SetRenderTarget(frameFx.altBuffer) : int{GPU_FAILED};
    if (result != GPU_OK) {   // what follows would paint over the frame
        Failed(&frameFx.failedSelections, "FrameFX: could not select altbuffer! (%08X)\n", result, &frameFx.glowOff,
               "FrameFX: Bloom Disabled\n");
        return false;
    }
    // Clears the colour only. The depth of the frame stays, so that what is hidden there does not
    // glow here.
    gpu.Clear(/*rect=*/nullptr, CLEAR_TARGET, 0, FAR_DEPTH, 0);
    // The viewport starts at 0, 0 and reaches the far edges of the old one: x = 100 with a width
    // of 800 gives 900.
    int width = viewport.x + viewport.width, height = viewport.y + viewport.height;
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_NO_DEPTH_WRITE | MODE_NO_CULL);
    gsys_SetViewport(0, 0, width, height);
    RenderQueue::Flush(QUEUE_GLOW);
    water_DrawPass(/*fromBelow=*/false, /*highlights=*/true);
    gsys_SetViewportFar(0, 0, width, height);
    celestial_DrawSunMoon(true);
    celestial_DrawGlare(/*tested=*/false, /*additive=*/false);
    // The target goes back before the viewport, which would otherwise be reset again.
    gpu.SetRenderTarget(frame);
    gpu.SetViewport(viewport);
    return true;
}

// --- The alternate buffer: as large as the back buffer, with the same samples, so that both share its depth

bool framefx_HasAltBuffer() { return game_Video.fbeffects_level > 2; }

// Releases the old buffer first, so that none is left when the level no longer asks for one or
// there is no device.
void framefx_RestoreAltBuffer() {
    framefx_ReleaseAltBuffer();
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu || !framefx_HasAltBuffer()) return;
    const GpuPresentation& screen = Ghw::device.presentation;
    GpuTextureInfo info{GpuTextureKind::Plain, screen.width,       screen.height, 1, 1,
                        screen.format,         USAGE_RENDERTARGET, screen.samples};
    // The glow buffer takes the back buffer's format, but with an alpha channel in place of the
    // unused byte.
    if (info.format == FMT_X8R8G8B8) info.format = FMT_A8R8G8B8;
    // A failure is only logged; framefx_RenderGlowSources tests the buffer before it draws.
    if (int result = gpu->CreateTexture(info, &frameFx.altBuffer.texture); result != GPU_OK)
        Ghw::LogF("FrameFX: Failure creating altbuffer! (%08X)\n", static_cast<unsigned>(result));
}

void framefx_ReleaseAltBuffer() { frameFx.altBuffer = {}; }
