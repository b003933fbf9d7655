// Device capabilities: what the adapter can do, as the rest of the program asks for it, and the display modes for the
// options screens.
// The game itself does not call ReadAdapterCaps.
#pragma once
#include <cstdint>

enum GhwCapsFlags : int32_t {
    CAPS_TRANSFORMED = 0x1,   // the driver levels of old ...
    CAPS_DX6 = 0x2,
    CAPS_DX7 = 0x4,
    CAPS_DX8 = 0x8,
    CAPS_DX9 = 0x10,   // ... up to here
    CAPS_WHQL = 0x20,
    CAPS_TRANSFORM_LIGHT = 0x40,   // in hardware
    CAPS_VERTEX_SHADERS = 0x80,
    CAPS_PIXEL_SHADERS = 0x100,
    CAPS_PIXEL_SHADERS_11 = 0x200,
    CAPS_PIXEL_SHADERS_14 = 0x400,
    CAPS_PIXEL_SHADERS_20 = 0x800,
    CAPS_PALETTE_SKINNING = 0x1000,
};

// The game itself reads only the largest width and height of textures and how many go together, their memory, cube
// maps, the flags, gamma, `multilight` and table fog.
struct GhwCaps {
    int32_t always1, always2;
    int32_t maxTextureWidth, maxTextureHeight, maxTextureAspect;
    int32_t maxTextures;   // stages that materials bind
    int32_t textureOps;
    int32_t nonLocalTextures;   // 0 or 0x1000
    int32_t textureMemory;      // bytes, approximate
    int32_t cubeTextures, volumeTextures;
    int32_t always3;
    int32_t windows2000;
    int32_t flags;   // GhwCapsFlags
    int32_t anyTextureSize;
    int32_t aaModes;
    int32_t gamma;
    int32_t staticBuffers;
    int32_t multilight, multipass;   // workarounds
    int32_t adapterA, adapterB, adapterC;
    int32_t tableFog, wFog;
};
static_assert(sizeof(GhwCaps) == 100);

struct GhwDisplayMode {
    int32_t width, height;
    int32_t aspect;   // 1 4:3, 2 5:4, 3 16:9, 4 16:10
};

namespace Ghw {

int GetCaps(GhwCaps* caps);            // of the adapter in use
int GetEffectiveCaps(GhwCaps* caps);   // within the shader and texture limits of the settings
int ReadCaps(GhwCaps* caps, int adapter);
int ReadAdapterCaps(int adapter, GhwCaps* caps);
void SetShaderLimits(int vertexLimit, int pixelLimit);   // major x 256 + minor
void SetTextureLimits(int textures, bool dot3);          // at once; 0: all that the adapter has
bool HasDot3();                                          // TOP_DOTPRODUCT3, within those limits

int EnumDisplayModes(GhwDisplayMode* out, int capacity);

}   // namespace Ghw
