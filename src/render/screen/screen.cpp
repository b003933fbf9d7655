#include "render/screen/screen.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "platform/system/timer.h"
#include <algorithm>
#include <cmath>
#include <vector>

RenderScreen scr_Main;
ViewBand scr_ViewBand;

static constexpr int VIRTUAL_WIDTH = 1024, VIRTUAL_HEIGHT = 768;

// --- Coordinates -------------------------------------------------------------------------------------------

RenderScreen* scr_ResetClip(RenderScreen* s) {
    s->clipLeft = s->clipTop = 0;
    s->clipRight = s->width - 1;
    s->clipBottom = s->height - 1;
    return s;
}

int scr_VirtualToScreen(const RenderScreen& s, int* x, int* y) {
    int last = 0;
    if (x) last = *x = (*x * s.width + VIRTUAL_WIDTH / 2) / VIRTUAL_WIDTH;
    if (y) last = *y = (*y * s.height + VIRTUAL_HEIGHT / 2) / VIRTUAL_HEIGHT;
    return last;
}

void scr_VirtualToScreenF(const RenderScreen& s, float* x, float* y) {
    if (x) *x = static_cast<float>(s.width) * *x / VIRTUAL_WIDTH;
    if (y) *y = static_cast<float>(s.height) * *y * 0.0013020834f;
}

void scr_VirtualRectToScreen(const RenderScreen& s, ScreenRect* r) {
    scr_VirtualToScreen(s, &r->left, &r->top);
    scr_VirtualToScreen(s, &r->right, &r->bottom);
}

void scr_VirtualRectToScreenF(const RenderScreen& s, ScreenRectF* r) {
    scr_VirtualToScreenF(s, &r->left, &r->top);
    scr_VirtualToScreenF(s, &r->right, &r->bottom);
}

void scr_FitToView(const RenderScreen& s, float* top, float* bottom) {
    float middle = static_cast<float>(s.height) / 2, scale = 0.75f / gsys_GetAspect();
    for (float* y : {top, bottom}) *y = middle + (*y - middle) * scale;
}

void scr_ScreenToVirtual(const RenderScreen& s, int* x, int* y) {
    *x = (*x * VIRTUAL_WIDTH + s.width / 2) / std::max(s.width, 1);
    *y = (*y * VIRTUAL_HEIGHT + s.height / 2) / std::max(s.height, 1);
}

// --- Lines -------------------------------------------------------------------------------------------------

static int Outcode(int x, int y, const ScreenRect& r) {
    return (x < r.left ? 8 : 0) | (x > r.right ? 4 : 0) | (y < r.top ? 2 : 0) | (y > r.bottom ? 1 : 0);
}

// Moves both ends onto the edges; false when nothing is left.
static bool ClipLine(const ScreenRect& r, int* x0, int* y0, int* x1, int* y1) {
    if (Outcode(*x0, *y0, r) & Outcode(*x1, *y1, r)) return false;
    auto cut = [](int edge, int* along, int* across, int otherAlong, int otherAcross) {
        *across += static_cast<int>(int64_t{edge - *along} * (otherAcross - *across) / (otherAlong - *along));
        *along = edge;
    };
    auto clipAxis = [&](int low, int high, int* a0, int* b0, int* a1, int* b1) {
        if (*a0 < low) cut(low, a0, b0, *a1, *b1);
        if (*a0 > high) cut(high, a0, b0, *a1, *b1);
        if (*a1 < low) cut(low, a1, b1, *a0, *b0);
        if (*a1 > high) cut(high, a1, b1, *a0, *b0);
    };
    clipAxis(r.left, r.right, x0, y0, x1, y1);
    if (Outcode(*x0, *y0, r) & Outcode(*x1, *y1, r)) return false;
    clipAxis(r.top, r.bottom, y0, x0, y1, x1);
    return true;
}

static GhwVertex2D Point(float x, float y, uint32_t color, float z = 0.5f) {
    return {x, y, z, 1, color, 0, 0, 0, 0, 0};
}

static void DrawVertexLine(int type, int material, int x0, int y0, int x1, int y1, uint32_t color) {
    if (x0 == x1 && y0 == y1) return;
    GhwVertex2D ends[] = {Point(static_cast<float>(x0), static_cast<float>(y0), color),
                          Point(static_cast<float>(x1), static_cast<float>(y1), color)};
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(material), MODE_OVER_ALL);
    Ghw::DrawPrimitive(static_cast<uint32_t>(type), ends, 2);
}

static uint32_t WithAlpha(uint32_t color, int alpha) {
    return (color & 0xFFFFFF) | static_cast<uint32_t>(std::clamp(alpha, 0, 255)) << 24;
}

static ScreenRect ClipOf(const RenderScreen& s) { return {s.clipLeft, s.clipTop, s.clipRight, s.clipBottom}; }

void scr_DrawLineVirtual(const RenderScreen& s, int x0, int y0, int x1, int y1, uint32_t color) {
    if (!ClipLine({0, 0, VIRTUAL_WIDTH - 1, VIRTUAL_HEIGHT - 1}, &x0, &y0, &x1, &y1)) return;
    scr_VirtualToScreen(s, &x0, &y0);
    scr_VirtualToScreen(s, &x1, &y1);
    DrawVertexLine(PT_LINESTRIP, MATERIAL_OPAQUE, x0, y0, x1, y1, WithAlpha(color, 255));
}

void scr_DrawLineVirtualAlpha(const RenderScreen& s, int x0, int y0, int x1, int y1, uint32_t color, int alpha) {
    if (!ClipLine(ClipOf(s), &x0, &y0, &x1, &y1)) return;
    scr_VirtualToScreen(s, &x0, &y0);
    scr_VirtualToScreen(s, &x1, &y1);
    DrawVertexLine(PT_LINESTRIP, MATERIAL_BLENDED, x0, y0, x1, y1, WithAlpha(color, alpha));
}

void scr_DrawLine(const RenderScreen& s, int x0, int y0, int x1, int y1, uint32_t color) {
    if (!ClipLine(ClipOf(s), &x0, &y0, &x1, &y1)) return;
    Ghw::SetColor(color);
    Ghw::DrawLineXY(x0, y0, x1, y1);
}

void scr_DrawLineAlpha(const RenderScreen& s, int x0, int y0, int x1, int y1, uint32_t color, int alpha) {
    if (!ClipLine(ClipOf(s), &x0, &y0, &x1, &y1)) return;
    DrawVertexLine(PT_LINELIST, MATERIAL_BLENDED, x0, y0, x1, y1, WithAlpha(color, alpha));
}

// --- Text --------------------------------------------------------------------------------------------------

void scr_DrawTextPxEx(int x, int y, const char* text, const FontHandle& font, uint32_t color, int alignment,
                      uint32_t options) {
    auto draw = alignment == ALIGN_RIGHT     ? font_DrawTextRight
                : alignment == ALIGN_CENTRED ? font_DrawTextCentred
                                             : font_DrawText;
    draw(font, x, y, text, color, options | 1);
}

void scr_DrawTextPx(int x, int y, const char* text, const FontHandle& font, uint32_t color, int alignment) {
    scr_DrawTextPxEx(x, y, text, font, color, alignment, 0);
}

void scr_DrawTextPxAlpha(int x, int y, const char* text, const FontHandle& font, uint32_t color, int alignment) {
    auto draw = alignment == ALIGN_RIGHT     ? font_DrawTextRightAlpha
                : alignment == ALIGN_CENTRED ? font_DrawTextCentredAlpha
                                             : font_DrawTextAlpha;
    draw(font, x, y, text, color, 1);
}

void scr_DrawTextEx(const RenderScreen& s, int x, int y, const char* text, const FontHandle& font, uint32_t color,
                    int alignment, uint32_t options) {
    scr_VirtualToScreen(s, &x, &y);
    scr_DrawTextPxEx(x, y, text, font, color, alignment, options);
}

void scr_DrawText(const RenderScreen& s, int x, int y, const char* text, const FontHandle& font, uint32_t color,
                  int alignment) {
    scr_DrawTextEx(s, x, y, text, font, color, alignment, 0);
}

void scr_DrawTextAlpha(const RenderScreen& s, int x, int y, const char* text, const FontHandle& font, uint32_t color,
                       int alignment) {
    scr_VirtualToScreen(s, &x, &y);
    scr_DrawTextPxAlpha(x, y, text, font, color, alignment);
}

// --- Round things ------------------------------------------------------------------------------------------

static Angle AngleOf(int i, int n) { return static_cast<Angle>(i * (0x100000000LL / n)); }

void scr_DrawCircle(const RenderScreen& s, const ScreenCircle& c) {
    if (c.fill)
        for (int i = -c.radius; i < c.radius; ++i) {
            auto square = static_cast<double>(int64_t{c.radius} * c.radius - int64_t{i} * i);
            int half = (static_cast<int>(std::lround(std::sqrt(square * 65536))) + 64) >> 8;
            scr_DrawLine(s, c.x - half, c.y + i, c.x + half, c.y + i, c.fill);
        }
    if (!c.outline || c.radius <= 0) return;
    int n = std::max(static_cast<int>(static_cast<double>(c.radius) * 4.188793), 1);
    auto at = [&](int centre, int32_t wave) { return centre + ((c.radius * (wave >> 6) + 0x8000) >> 16); };
    int x = 0, y = 0;
    for (int i = 0; i <= n; ++i) {
        Angle a = AngleOf(i, n);
        int nextX = at(c.x, math_Cos(a)), nextY = at(c.y, math_Sin(a));
        if (i) scr_DrawLine(s, x, y, nextX, nextY, c.outline);
        x = nextX;
        y = nextY;
    }
}

void scr_AddRing(const ScreenRing& r, std::vector<GhwVertex2D>* vertices, std::vector<uint16_t>* indices) {
    float h = std::max(r.width / 2 - 1, 0.0f);
    float radii[] = {std::max(r.radius - h - 1, 0.0f), std::max(r.radius - h, 0.0f), r.radius + h, r.radius + h + 1};
    uint32_t faded = r.color & 0xFFFFFF;
    uint32_t colors[] = {r.fill ? r.fill : faded, r.color, r.color, faded};
    int n = std::clamp(static_cast<int>(r.radius / 3 * 12.56638f), 4, 95);

    int first = static_cast<int>(vertices->size());
    for (int i = 0; i <= n; ++i) {
        float c = static_cast<float>(math_Cos(AngleOf(i, n))) / MATRIX_ONE,
              s = static_cast<float>(math_Sin(AngleOf(i, n))) / MATRIX_ONE;
        for (int k = 0; k < 4; ++k)
            vertices->push_back(Point(r.x + radii[k] * c * r.scaleX, r.y + radii[k] * s, colors[k], r.depth));
    }
    auto triangle = [=](int a, int b, int c) {
        for (int v : {a, b, c}) indices->push_back(static_cast<uint16_t>(first + v));
    };
    for (int i = 0; i < n; ++i)
        for (int k = 0; k < 3; ++k) {
            int a = i * 4 + k;
            triangle(a, a + 1, a + 5);
            triangle(a, a + 5, a + 4);
        }
    if (r.fill) {
        int centre = static_cast<int>(vertices->size()) - first;
        vertices->push_back(Point(r.x, r.y, r.fill, r.depth));
        for (int i = 0; i < n; ++i) triangle(centre, i * 4, i * 4 + 4);
    }
}

void scr_DrawRing(const ScreenRing& ring, uint32_t mode) {
    std::vector<GhwVertex2D> vertices;
    std::vector<uint16_t> indices;
    scr_AddRing(ring, &vertices, &indices);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), mode | MODE_NO_CULL);
    Ghw::DrawIndexedPrimitive(PT_TRIANGLELIST, vertices.data(), static_cast<int>(vertices.size()), indices.data(),
                              static_cast<int>(indices.size()));
}

void scr_DrawRingVirtual(const RenderScreen& s, ScreenRing ring, uint32_t mode) {
    float across = static_cast<float>(s.width) / VIRTUAL_WIDTH, down = static_cast<float>(s.height) / VIRTUAL_HEIGHT;
    ring.x *= across;
    ring.radius *= across;
    ring.y *= down;
    ring.width *= down;
    scr_DrawRing(ring, mode);
}

// --- Rectangles, digits, bars ------------------------------------------------------------------------------

void scr_DrawRectOutline(const RenderScreen& s, int left, int top, int right, int bottom, uint32_t color) {
    scr_DrawLine(s, left, top, right, top, color);
    scr_DrawLine(s, right, top, right, bottom, color);
    scr_DrawLine(s, right, bottom, left, bottom, color);
    scr_DrawLine(s, left, bottom, left, top, color);
}

void scr_FillRect(int left, int top, int right, int bottom, uint32_t color) {
    GpuRect view;
    Ghw::GetViewportRect(&view);
    GpuRect rect{left + view.left, top + view.top, right + view.left, bottom + view.top};
    Ghw::SetClearColor(color);
    Ghw::Clear(&rect, CLEAR_TARGET);
}

void scr_FillRectVirtual(const RenderScreen& s, int left, int top, int right, int bottom, uint32_t color) {
    ScreenRect r{left, top, right, bottom};
    scr_VirtualRectToScreen(s, &r);
    scr_FillRect(r.left, r.top, r.right, r.bottom, color);
}

void scr_DrawDigits(int x, int y, int w, int h, int value) {
    static constexpr uint8_t SEGMENTS[] = {0x3F, 0x06, 0x5B, 0x4F, 0x66, 0x6D, 0x7D, 0x07, 0x7F, 0x6F};
    value = std::clamp(value, 0, 999);
    Ghw::SetColor(0xFFFFFF);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL);
    for (int unit : {100, 10, 1}) {
        if (unit == 100 && value < 100) continue;
        int mask = SEGMENTS[value / unit % 10], r = x + w, m = y + w, b = y + h;
        const int lines[7][4] = {{x + 1, y, r, y}, {r, y + 1, r, m}, {r, m + 1, r, b}, {x + 1, b, r, b},
                                 {x, m + 1, x, b}, {x, y + 1, x, m}, {x + 1, m, r, m}};
        for (int i = 0; i < 7; ++i)
            if (mask >> i & 1) Ghw::DrawLineXY(lines[i][0], lines[i][1], lines[i][2], lines[i][3]);
        x = r + 2;
    }
}

static uint32_t BarColor(int percent) {
    if (percent <= 90) return 0x00FF00;
    if (percent <= 100) return 0xE0E000;
    if (percent <= 150) return 0xFF0000;
    return time_TickMs() & 0x100 ? 0xFF4040 : 0xA02020;
}

void scr_DrawProgressBar(int x, int y, int w, int h, int mark, int percent, uint32_t color) {
    percent = std::max(percent, 0);
    int left = x, top = y, right = x + w + 6, bottom = y + h + 6;
    for (uint32_t frame : {0x000000u, 0xC0C0C0u, 0x000000u}) {
        scr_FillRect(left, top, right, bottom, frame);
        ++left, ++top, --right, --bottom;
    }
    --left, --top, ++right, ++bottom;   // the inner rectangle
    int64_t length = mark > 0 ? int64_t{mark} * percent / 100 : int64_t{percent} * (right - left) / 100;
    int end = static_cast<int>(std::min<int64_t>(left + length + 2, right - 1));
    if (mark > 0) scr_FillRect(left + mark + 1, top, left + mark + 2, bottom, 0xA0A0A0);
    if (end > left + 1) scr_FillRect(left + 1, top + 1, end, bottom - 1, color ? color : BarColor(percent));
}
