// A frame: open the scene, clear, draw, close, present. And what can be taken from the finished picture.
// The game itself does not call PresentViewport, SetCurrentMaterial and ReadBackBuffer.
#pragma once
#include "platform/gpu/gpu.h"
#include <string_view>

struct GMaterial;
struct GTexture;

namespace Ghw {

int BeginScene();
int EndScene();
void StartDrawing();   // of what the scene has so far; worth it a few times a frame, between large parts
int Present();
int PresentViewport();   // only the rectangle of the viewport

// CLEAR_TARGET and CLEAR_ZBUFFER (which takes the stencil with it), with the clear colour and depth set before.
int Clear(const GpuRect* rect, uint32_t flags);   // null: the whole viewport
void GetViewportRect(GpuRect* out);
GMaterial* SetCurrentMaterial(GMaterial* material);   // of 2D lines; the previous one

int SetGamma(float gamma);
void RestoreGamma();   // after a reset

// The area's rows packed as 0x00RRGGBB, gamma applied, until `count` pixels are written. Mode 1; others copy nothing.
// Pixels outside the back buffer are 0. Null: as large as the viewport.
int ReadBackBuffer(const GpuRect* rect, uint32_t* pixels, int count, int mode);
// The same for any picture read from the device; false when its format cannot be copied.
// `convert` gets 0xAARRGGBB, the alpha of 16-bit colours being 0.
bool CopyArea(const GpuPixels& from, const GpuRect& area, uint32_t* pixels, int count, uint32_t (*convert)(uint32_t));
int TakeSnapshot(std::string_view fileName, int fileKind);   // GpuFileKind

// Draws into a target or a cube's face until called with null. Most callers want GTexRT::Select.
int SetRenderTarget(GTexture* target, uint32_t clearFlags, uint32_t color, float depth, int face = 0);

}   // namespace Ghw
