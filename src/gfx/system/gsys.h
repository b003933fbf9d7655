// Shared render state: what the renderer, the menus and the effects share around every frame: clip planes, aspect,
// viewport, fog, colour gain, and the small lookup textures. The camera and the cube maps that build on it are in
// camera.h and cubes.h.
//
// A mission start, and each menu screen that shows models, calls gsys_Init and gsys_CreateLookupTextures; leaving
// calls gsys_Shutdown. Every view of the world begins with gsys_ResetFog and gsys_ResetRenderState.
// The game itself does not call gsys_GetDrawStats.
#pragma once
#include "core/math/floatmath.h"
#include "gfx/ghw/machine/caps.h"
#include "platform/gpu/gpu.h"

struct GTexture;

// The farthest depth of the world; what is cleared lies there.
inline constexpr float FAR_DEPTH = 0.99996948f;

// What gsys_SetShaderOverrides switches off.
enum ShaderOverride : uint32_t {
    NO_TRANSFORM_LIGHT = 1,
    NO_VERTEX_SHADERS = 2,
    NO_PIXEL_SHADERS = 4,
    NO_PALETTE_SKINNING = 8,
};

struct DrawStats {
    int draws = 0, vertices = 0, primitives = 0;
};

struct GsysState {
    float farPlane = 1000, nearPlane = 0.2f;   // metres
    int cubeMapSizeLevel = 2;
    float aspectScale = 1, aspect = 0.75f;   // height over width
    float colorScale[4] = {1, 1, 1, 1};      // what effects multiply their result with
    GhwCaps caps{};                          // within the settings and the overrides
    uint32_t overrideMask = 0;               // ShaderOverride
    GpuViewport viewport;
    float fogStart = 0, fogEnd = 0;
    bool globalsDirty = true, cameraDirty = true;   // effects have older textures, or an older camera or fog
    GTexture* textureOverride = nullptr;            // takes the place of every diffuse texture
    GTexture *clipTexture = nullptr, *grayTexture = nullptr, *phongTexture = nullptr;
    DrawStats stats, lastStats, savedStats;
};
extern GsysState gsys_State;

void gsys_Init(int farDistance);
void gsys_Shutdown();   // frees the cube maps and the lookup textures
void gsys_SetShaderOverrides(uint32_t mask);
void gsys_SetCubeMapSize(int level);   // 0 to 2: 64, 128 or 256 pixels

void gsys_ResetRenderState();   // what fixed-function drawing starts from
void gsys_DisableLighting();
void gsys_DisableLights();   // the first four
void gsys_SetWorldMatrix(const Mat4& world);

// The near one is for the weapon in hand and models over the picture, the far one for the sky.
void gsys_SetViewport(int x, int y, int width, int height);
void gsys_SetViewportNear(int x, int y, int width, int height);
void gsys_SetViewportFar(int x, int y, int width, int height);

enum FogType { FOG_TYPE_EXPONENTIAL = 0, FOG_TYPE_LINEAR = 1, FOG_TYPE_HALF = 2, FOG_TYPE_QUARTER = 3 };
void gsys_SetFog(float start, float end, int type, float haze);   // haze brings types 2 and 3 nearer
void gsys_ResetFog();                                             // has everything about fog and camera sent again
void gsys_SetColorScale(uint32_t color);                          // 0x00RRGGBB; 0x404040 changes nothing

void gsys_CreateLookupTextures();
void gsys_FreeLookupTextures();
void gsys_ToggleGrayOverride();   // shows models without their textures

void gsys_DarkenScreen(int width, int height);

// What c4fx.h has drawn, for the debug pages. The render queue counts models itself.
void gsys_EndFrameStats();
void gsys_PushDrawStats();   // around a picture that is no part of the frame
void gsys_PopDrawStats();
void gsys_GetLastDrawStats(int* draws, int* vertices, int* primitives);   // of the last frame
void gsys_GetDrawStats(int* draws, int* vertices, int* primitives);       // so far
