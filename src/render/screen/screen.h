// The virtual screen: HUD, overlays and loading screens lay things out on 1024 x 768 units, whatever the real size.
// Scales their coordinates and draws clipped lines, text, rectangles, rings, digits and bars. Inside the frame's scene.
// The game itself does not call scr_DrawLineVirtualAlpha, scr_DrawTextPx and scr_DrawCircle.
#pragma once
#include "gfx/text/fonthandle.h"
#include <cstdint>
#include <vector>

struct GhwVertex2D;

struct RenderScreen {
    int width = 0, height = 0;                                      // pixels
    int clipLeft = 0, clipTop = 0, clipRight = 0, clipBottom = 0;   // inclusive
};
extern RenderScreen scr_Main;   // sized by the display mode

// The rows of the screen that the overlays use.
struct ViewBand {
    int top = 0, bottom = 0;   // pixels
    int virtual_top = 0, virtual_bottom = 768;
    int prompt_line = 608;   // virtual
};
extern ViewBand scr_ViewBand;   // set with the display mode

struct ScreenRect {
    int left, top, right, bottom;
};
struct ScreenRectF {
    float left, top, right, bottom;
};

RenderScreen* scr_ResetClip(RenderScreen* screen);   // the whole screen; at the start of every scene

int scr_VirtualToScreen(const RenderScreen& screen, int* x, int* y);   // either may be null; the last value
void scr_VirtualToScreenF(const RenderScreen& screen, float* x, float* y);
void scr_VirtualRectToScreen(const RenderScreen& screen, ScreenRect* rect);
void scr_VirtualRectToScreenF(const RenderScreen& screen, ScreenRectF* rect);
// For what belongs to the view: that is as wide on every screen, so on a wide one its masks and marks reach beyond the
// picture's top and bottom, and circles stay circles.
void scr_FitToView(const RenderScreen& screen, float* top, float* bottom);
void scr_ScreenToVirtual(const RenderScreen& screen, int* x, int* y);

void scr_DrawLineVirtual(const RenderScreen& screen, int x0, int y0, int x1, int y1, uint32_t color);   // opaque
void scr_DrawLineVirtualAlpha(const RenderScreen& screen, int x0, int y0, int x1, int y1, uint32_t color, int alpha);
void scr_DrawLine(const RenderScreen& screen, int x0, int y0, int x1, int y1, uint32_t color);   // pixels
void scr_DrawLineAlpha(const RenderScreen& screen, int x0, int y0, int x1, int y1, uint32_t color, int alpha);

enum TextAlignment { ALIGN_LEFT, ALIGN_RIGHT, ALIGN_CENTRED };
// Opaque text at a virtual position, the same with further options, and text with its colour's own alpha.
void scr_DrawText(const RenderScreen& screen, int x, int y, const char* text, const FontHandle& font, uint32_t color,
                  int alignment);
void scr_DrawTextEx(const RenderScreen& screen, int x, int y, const char* text, const FontHandle& font, uint32_t color,
                    int alignment, uint32_t options);
void scr_DrawTextAlpha(const RenderScreen& screen, int x, int y, const char* text, const FontHandle& font,
                       uint32_t color, int alignment);
// The same at pixels.
void scr_DrawTextPx(int x, int y, const char* text, const FontHandle& font, uint32_t color, int alignment);
void scr_DrawTextPxEx(int x, int y, const char* text, const FontHandle& font, uint32_t color, int alignment,
                      uint32_t options);
void scr_DrawTextPxAlpha(int x, int y, const char* text, const FontHandle& font, uint32_t color, int alignment);

struct ScreenCircle {
    int x, y, radius;                 // pixels
    uint32_t outline = 0, fill = 0;   // 0: none
};
void scr_DrawCircle(const RenderScreen& screen, const ScreenCircle& circle);

struct ScreenRing {
    float x, y, depth, radius, width;
    uint32_t fill = 0;   // 0: none
    uint32_t color = 0;
    float scaleX = 1;   // for pixels that are not square
};
void scr_DrawRing(const ScreenRing& ring, uint32_t mode);
// Its triangles, for who draws many at once.
void scr_AddRing(const ScreenRing& ring, std::vector<GhwVertex2D>* vertices, std::vector<uint16_t>* indices);
void scr_DrawRingVirtual(const RenderScreen& screen, ScreenRing ring, uint32_t mode);

void scr_DrawRectOutline(const RenderScreen& screen, int left, int top, int right, int bottom, uint32_t color);
void scr_FillRect(int left, int top, int right, int bottom, uint32_t color);   // within the viewport
void scr_FillRectVirtual(const RenderScreen& screen, int left, int top, int right, int bottom, uint32_t color);
void scr_DrawDigits(int x, int y, int width, int height, int value);   // 0 to 999
// A bar of percent; a mark above 0 is where 100 lies. Colour 0: green to red by the value.
void scr_DrawProgressBar(int x, int y, int width, int height, int mark, int percent, uint32_t color);
