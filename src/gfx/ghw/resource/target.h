// Render targets: textures that the scene can be drawn into, with a depth buffer of their own if wanted.
// Select draws into one, Deselect returns to what was current. A reset empties them.
// The game itself does not call SetTexture, DestroyAll and SetTargetTexture.
#pragma once
#include "gfx/ghw/texture/texture.h"

enum GhwTargetResult {
    TARGET_NO_VIEWPORT = -28671,
    TARGET_NOT_RESTORED = -28670,
    TARGET_NO_TEXTURE = -28669,
    TARGET_NO_DEPTH = -28668,
};

inline constexpr uint32_t KEEP_COLOR = 0xABCDABCD;   // as a clear colour: do not clear it

struct GTexRT : GTexture {
    // Kinds: GhwPixelKind, or 0 for the back buffer's format. Makes the object only; CreateSurfaces the rest.
    GTexRT(int w, int h, int pixelKind, bool hasDepth);
    ~GTexRT();
    int CreateSurfaces();
    void ReleaseSurfaces();

    int Select(uint32_t clearColor, float clearZ);
    int Deselect();
    void SetTexture(int stage);
    void GetViewport(GpuViewport* out);
    // The area's rows packed, until `count` pixels are written. Mode 1; others copy nothing. Null: the whole target.
    int GetSnapshot(const GpuRect* rect, uint32_t* out, int count, int mode);

    static void DestroyAll();
    static void PreResetCB();
    static int PostResetCB();

    GpuSurface depthSurface;
    GpuViewport savedViewport;
    GpuSurface savedTarget, savedDepth;
    const int pixelKind;
    const bool withDepth;
    GTexRT* next = nullptr;

private:
    int64_t Memory() const;
};

namespace Ghw {

GTexRT* CreateTarget(int width, int height);   // 32 bits, with depth; never null
GTexRT* CreateTargetEx(int width, int height, bool withDepth);
int FreeTarget(GTexRT* target);
int SelectTarget(GTexRT* target, uint32_t clearColor, float clearZ);
int DeselectTarget(GTexRT* target);
void SetTargetTexture(GTexRT* target, int stage);

// Around a series of targets: until the restore, Deselect leaves the device as it is. Does not nest.
void SaveRenderTarget();
int RestoreRenderTarget();

// Shared with the cubes: a depth buffer of the first format of a list that the device can make.
GpuSurface CreateDepthSurface(int width, int height, std::initializer_list<GpuFormat> formats);

}   // namespace Ghw
