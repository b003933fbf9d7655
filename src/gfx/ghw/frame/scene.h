// A frame: open the scene, clear, draw, close, present. And what can be taken from the finished picture.
#pragma once
#include "platform/gpu/gpu.h"
#include <string_view>

struct GMaterial;
struct GTexture;

namespace Ghw {

int BeginScene();
int EndScene();
int Present();
int PresentViewport();                           // only the rectangle of the viewport

enum GhwClearFlags { CLEAR_COLOR = 1, CLEAR_DEPTH = 2 };   // depth takes the stencil with it
int Clear(const GpuRect* rect, uint32_t flags);  // null: the whole viewport; colour and depth as set before
void GetViewportRect(GpuRect* out);
GMaterial* SetCurrentMaterial(GMaterial* material);   // of 2D lines; the previous one

int SetGamma(float gamma);

// The area's rows packed as 0x00RRGGBB, gamma applied, until `count` pixels are written. Mode 1; others copy nothing.
// Pixels outside the back buffer are 0. Null: as large as the viewport.
int ReadBackBuffer(const GpuRect* rect, uint32_t* pixels, int count, int mode);
enum GhwFileFormat { FILE_BMP = 0, FILE_TGA = 2, FILE_PNG = 3, FILE_DDS = 4 };
int TakeSnapshot(std::string_view fileName, int fileFormat);

// Draws into a target or a cube's face until called with null. Most callers want GTexRT::Select.
int SetRenderTarget(GTexture* target, uint32_t clearFlags, uint32_t color, float depth, int face = 0);

}   // namespace Ghw
