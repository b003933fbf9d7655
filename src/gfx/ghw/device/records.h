// The two records of the graphics layer, one of each: `device` is the device and what is known of it, `state` what
// callers have set. Everybody may read them; only this layer's modules write.
// The game itself does not read `depthFormat`, nor of GhwAdapterInfo more than `os`, `cpuMHz`, `memoryMB`, `vendorId`
// and `videoMemory`.
#pragma once
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/machine/caps.h"
#include "gfx/ghw/material/stages.h"
#include "platform/gpu/gpu.h"

struct GMaterial;

// About this machine and its first adapter; GetAdapterInfo copies it out.
struct GhwAdapterInfo {
    int32_t cpuVendor;   // 1 AMD, 0 others
    int32_t cpuMHz;
    int32_t memoryMB;
    int32_t os;   // 1 to 5: a Windows; 0 other
    uint16_t vendorId, deviceId;
    uint16_t driverVersion[4];
    int32_t videoMemory;    // bytes, at most INT32_MAX; 0 unknown
    char description[32];   // at most 4 characters are filled
};
static_assert(sizeof(GhwAdapterInfo) == 64);

// The render states that materials set, as wanted and as the device has them.
struct GhwStateWords {
    int32_t depthWrite, depthTest, alphaTest, fog, specular;
    int32_t linear[TEXTURE_STAGES];   // without mip levels: linear, else point
    int32_t mipped[TEXTURE_STAGES];   // filtered by the quality setting
    int32_t clamp[TEXTURE_STAGES];
    uint32_t textureFactor;
    int32_t stencilMode;
    uint32_t fogColor;
    int32_t cull;
    int32_t anisotropy[TEXTURE_STAGES];
};

struct GhwSavedTarget {
    bool active = false;
    GpuSurface color, depth;
    GpuViewport viewport;
};

enum GhwOverride { OVERRIDE_STENCIL = 1, OVERRIDE_BLEND = 2, OVERRIDE_COUNT = 256 };
inline constexpr int MAX_AA_MODES = 16;

struct GhwDevice {
    std::unique_ptr<Gpu> adapters;       // from Startup to Close
    std::shared_ptr<GpuDevice> device;   // from Init to Shutdown
    GpuSurface depthSurface;
    GpuPresentation presentation;
    uint32_t displayFormat = 0, depthFormat = 0;
    bool antialias = false;
    GpuAdapterIdentity::Guid guid;
    int maxAnisotropy = 0;
    GhwSavedTarget savedTarget;   // of SetRenderTarget
    GpuFenceRef fence;
    bool fenceIssued = false;
    int presentMode = 0;   // 0 as the caller asks; 1 to 4: every so many blanks at 60 Hz
    GhwAdapterInfo info{};
    int desktopDepth = 0;
    int adapterCount = 0;
    int adapter = 0;   // in use

    GhwWorkarounds quirks;
    int64_t textureMemory = 0;
    int stencilBits = 0;

    GhwStateWords wanted{}, applied{};
    bool forceResend = false;
    int filterQuality = 0;   // 0, 1 bilinear, 2 trilinear, 3 anisotropic 2, 4 all the device has
    uint32_t framesPresented = 0;
    int zFunc = CMP_LESSEQUAL;
    bool cullFlip = false;   // mirrored views
    int overrideValue[OVERRIDE_COUNT] = {};
    bool overrideSet[OVERRIDE_COUNT] = {};

    float gamma = 0;                // 0: never set
    uint16_t gammaRamp[256] = {};   // of each colour

    void (*preReset)() = nullptr;
    void (*postReset)() = nullptr;
    int aaModes = 0;
    uint32_t aaSamples[MAX_AA_MODES] = {}, aaQuality[MAX_AA_MODES] = {};   // no samples: the driver's own kind
};

struct GhwState {
    uint32_t fogColor = 0, clearColor = 0, drawColor = 0, textureFactor = 0;
    float clearDepth = 0, drawDepth = 0;
    int alphaReference = 0;   // negative: what is at most that passes
    int penX = 0, penY = 0;
    GMaterial* material = nullptr;   // of 2D lines
    int fogMode = 0;                 // -1: send it whole next time
    GhwCaps caps{};
    GMaterial* defaultMaterial[17] = {};   // by kind
    Window* window = nullptr;              // presents there instead of the device's window
    bool started = false;
    bool inScene = false;
    int vertexShaderLimit = 0, pixelShaderLimit = 0;
    int textureLimit = 0;   // 0: none
    bool dot3Allowed = true;
};

namespace Ghw {
extern GhwDevice device;
extern GhwState state;
}   // namespace Ghw
