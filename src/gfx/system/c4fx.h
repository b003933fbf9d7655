// Draws a caller's array of coloured, twice textured vertices in the scene: coronas, trails, weather, markers.
// The caller has set material, world matrix and states. Types: GpuPrimitive.
// The game itself does not call c4fx_DrawFan.
#pragma once
#include <cstdint>

struct C4fxVertex {
    float x, y, z;   // renderer space
    uint32_t diffuse, specular;
    float u0, v0, u1, v1;
};
static_assert(sizeof(C4fxVertex) == 36);
inline constexpr uint32_t C4FX_FORMAT = 0x2C2;
inline constexpr int C4FX_VERTICES = 2048, C4FX_INDICES = 8192;   // in one call; more draw nothing

void c4fx_CreateBuffers();   // again: made anew
void c4fx_ReleaseBuffers();
void c4fx_DrawPrimitive(uint32_t type, const C4fxVertex* vertices, int count);
void c4fx_DrawIndexed(uint32_t type, const C4fxVertex* vertices, int vertexCount, const uint16_t* indices,
                      int indexCount);
int c4fx_DrawFan(int count, const C4fxVertex* vertices);   // the device's result; -1: too many
