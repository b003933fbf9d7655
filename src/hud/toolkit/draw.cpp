#include "hud/toolkit/draw.h"
#include "core/text/format.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "gfx/framedbox.h"
#include "gfx/image/tiledimage.h"
#include "world/objects/dcb/life.h"
#include <algorithm>

static float F(int value) { return static_cast<float>(value); }

// --- Colours

uint32_t hud_Pulse(uint32_t colour, int tick) {
    int phase = (tick - 8) & 63;
    auto part = static_cast<uint32_t>(phase > 32 ? 63 - phase : phase);
    uint32_t out = colour & 0xFF000000;
    for (int shift : {0, 8, 16}) {
        uint32_t channel = colour >> shift & 255;
        out |= (channel + (255 - channel) * part / 32) << shift;
    }
    return out;
}

uint32_t hud_TeamColour(int team) { return team == 1 ? COLOUR_TEAM_1 : team == 2 ? COLOUR_TEAM_2 : COLOUR_GREEN; }

int hud_FadeAlpha(int ticksLeft) {
    constexpr int FADE_TICKS = 3 * TICKS_PER_SECOND;
    return std::clamp(ticksLeft, 0, FADE_TICKS) * 255 / FADE_TICKS;
}

HealthLevel hud_HealthLevel(Fixed fraction) {
    return fraction > 0xC000 ? HEALTH_GOOD : fraction > 0x6FFF ? HEALTH_MIDDLE : HEALTH_BAD;
}

Fixed hud_HealthFraction(const DCB* object) {
    int most = std::max(dcb_GetMaxHealth(object), 1);
    return std::clamp<int>(object->health, 0, most) * FIXED_ONE / most;
}

// --- Places

HudPoint hud_ToPixels(HudPoint place) {
    scr_VirtualToScreen(scr_Main, &place.x, &place.y);
    return place;
}

HudPoint hud_ToVirtual(HudPoint pixel) {
    scr_ScreenToVirtual(scr_Main, &pixel.x, &pixel.y);
    return pixel;
}

ScreenRect hud_ToPixels(ScreenRect rect) {
    scr_VirtualRectToScreen(scr_Main, &rect);
    return rect;
}

void hud_MakeRoom(ScreenRect* label, LabelMoves direction, std::vector<ScreenRect>* others) {
    int height = label->bottom - label->top;
    auto under = [label, others] {
        return std::ranges::find_if(*others, [label](const ScreenRect& other) {
            return label->left < other.right && other.left < label->right && label->top < other.bottom &&
                   other.top < label->bottom;
        });
    };
    for (auto other = under(); other != others->end(); other = under()) {
        label->top = direction == LABEL_MOVES_UP ? other->top - height : other->bottom;
        label->bottom = label->top + height;
    }
    others->push_back(*label);
}

// --- Sprites

GhwVertex2D hud_Vertex(float x, float y, uint32_t colour, float depth, float u, float v) {
    return {x, y, depth, 1, colour, 0, u, v, u, v};
}

// A pixel's middle lies on a whole number, so a picture's corner lies half a pixel before it.
static void DrawPictures(std::span<const ScreenRect> places, const HudImage& picture, uint32_t colour) {
    if (!picture.material || places.empty()) return;
    std::vector<GhwVertex2D> list;
    for (const ScreenRect& place : places) {
        ScreenRect r = hud_ToPixels(place);
        for (int corner : {0, 1, 2, 2, 1, 3}) {
            bool right = corner & 1, lower = corner & 2;
            list.push_back(hud_Vertex(F(right ? r.right : r.left) - 0.5f, F(lower ? r.bottom : r.top) - 0.5f, colour,
                                      0.9f, right, lower));
        }
    }
    Ghw::SelectMaterial2(picture.material, HUD_OVER_ALL | MODE_CLAMP0);
    Ghw::DrawPrimitive(PT_TRIANGLELIST, list.data(), static_cast<int>(list.size()));
}

void hud_DrawSprite(HudPoint middle, int width, int height, const HudImage& picture, uint32_t colour, SpriteEdge edge) {
    ScreenRect r{middle.x - width / 2, middle.y - height / 2, middle.x + width / 2, middle.y + height / 2};
    if (edge == KEEP_ON_SCREEN) {
        int dx = r.left < 0 ? 1 - r.left : r.right > HUD_WIDTH ? HUD_WIDTH - 1 - r.right : 0;
        int dy = r.top < 0 ? 1 - r.top : r.bottom > HUD_HEIGHT ? HUD_HEIGHT - 1 - r.bottom : 0;
        r = {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy};
        if (dx || dy) colour = COLOUR_OFF_SCREEN;
    }
    DrawPictures({&r, 1}, picture, colour);
}

void hud_DrawSprite(HudPoint middle, const HudImage& picture, uint32_t colour, SpriteEdge edge) {
    hud_DrawSprite(middle, picture.width, picture.height, picture, colour, edge);
}

void hud_DrawSpriteAt(HudPoint corner, int width, int height, const HudImage& picture, uint32_t colour) {
    ScreenRect r{corner.x, corner.y, corner.x + width, corner.y + height};
    DrawPictures({&r, 1}, picture, colour);
}

void hud_DrawSpriteAt(HudPoint corner, const HudImage& picture, uint32_t colour) {
    hud_DrawSpriteAt(corner, picture.width, picture.height, picture, colour);
}

void hud_DrawSpriteRow(HudPoint corner, HudPoint step, int count, const HudImage& picture, uint32_t colour) {
    std::vector<ScreenRect> places;
    for (int n = 0; n < count; ++n, corner = corner + step)
        places.push_back({corner.x, corner.y, corner.x + picture.width, corner.y + picture.height});
    DrawPictures(places, picture, colour);
}

void hud_DrawStripFrame(GImage* strip, ScreenRect rect, int frame, uint32_t colour) {
    ScreenRect r = hud_ToPixels(rect);
    Ghw::DrawImageFrame(strip, {r.left, r.top, r.right, r.bottom}, colour, frame);
}

// The picture is cut along its diagonals into four arms round a small square; each strip is given by its texture
// coordinates, which are also its place in the picture's box.
void hud_DrawCrosshairPiece(CrosshairPiece piece, float x, float y, const HudImage& picture, uint32_t colour) {
    constexpr float NEAR = 0.45f, FAR = 0.55f;
    static constexpr GhwPointF STRIPS[][5] = {
        {{0, 0}, {NEAR, NEAR}, {0.5f, 0}, {FAR, NEAR}, {1, 0}}, {{0, 1}, {NEAR, FAR}, {0.5f, 1}, {FAR, FAR}, {1, 1}},
        {{0, 0}, {NEAR, NEAR}, {0, 0.5f}, {NEAR, FAR}, {0, 1}}, {{1, 0}, {FAR, NEAR}, {1, 0.5f}, {FAR, FAR}, {1, 1}},
        {{FAR, NEAR}, {NEAR, NEAR}, {FAR, FAR}, {NEAR, FAR}},
    };
    if (!picture.material) return;
    int count = piece == PIECE_CENTRE ? 4 : 5;
    GhwVertex2D strip[5];
    for (int i = 0; i < count; ++i) {
        GhwPointF at = STRIPS[piece][i];
        float px = x + (at.x - 0.5f) * F(picture.width), py = y + (at.y - 0.5f) * F(picture.height);
        scr_VirtualToScreenF(scr_Main, &px, &py);
        strip[i] = hud_Vertex(px, py, colour, 0.9f, at.x, at.y);
    }
    Ghw::SelectMaterial2(picture.material, HUD_OVER_ALL | MODE_CLAMP0);
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, strip, count);
}

// --- Texts

void hud_DrawText(HudPoint place, const std::string& text, const FontHandle& font, uint32_t colour, TextAlignment align,
                  uint32_t options) {
    if (!text.empty()) scr_DrawTextEx(scr_Main, place.x, place.y, text.c_str(), font, colour, align, options);
}

void hud_DrawAligned(const HudTextPlace& place, const std::string& text, const FontHandle& font, uint32_t colour) {
    hud_DrawText({place.x, place.y}, text, font, colour, place.align);
}

HudPoint hud_MeasureText(const std::string& text, const FontHandle& font) {
    HudPoint size;
    font_MeasureText(text.c_str(), font, &size.x, &size.y);
    return hud_ToVirtual(size);
}

int hud_LineHeight(const FontHandle& font) { return hud_ToVirtual({0, font_CharHeight('I', font)}).y; }

const char* hud_Text(std::string_view key, const char* otherwise) {
    return text_GetGameStringOr("Overlays", key, otherwise);
}

std::string hud_FormatDistance(int metres, const char* metresFormat) {
    return metres <= 1000 ? txt_Fill(metresFormat, {metres}) : text_Format("%1.2fk", metres * 0.001);
}

// The frame's line runs a little inside the rectangle; its shadow and a title's tab lie outside it. It is scaled so
// that the tab holds a line of text.
void text_DrawStdBox(ScreenRect rect, const std::string& title, uint32_t titleColour, int alpha) {
    constexpr float FRAME_LEFT = 15, FRAME_TOP = 23, TAB_TOP = 3, TAB_INSIDE = 20, TAB_TEXT = 24;   // texels
    const FontHandle& font = text_Fonts.bold;
    float scale = F(font_CharHeight('I', font) + 2) / TAB_INSIDE;
    auto scaled = [scale](float texels) { return static_cast<int>(texels * scale); };
    ScreenRect r = hud_ToPixels(ScreenRect{rect.left + 4, rect.top + 8, rect.right - 4, rect.bottom - 8});
    BoxRect outer{r.left - scaled(FRAME_LEFT), r.top - scaled(FRAME_TOP), r.right + scaled(FRAME_LEFT),
                  r.bottom + scaled(FRAME_TOP)};
    int tab = title.empty() ? 0 : std::max(font_TextWidth(title.c_str(), font) - scaled(FRAME_LEFT), 1);
    box_Draw(box_Find("stdbox"), outer, tab, scale, alpha);
    if (tab)
        font_DrawText(font, outer.left + scaled(TAB_TEXT), outer.top + scaled(TAB_TOP) + 1, title.c_str(), titleColour);
}

// --- Plain shapes

struct ColouredRect {
    GhwRectF rect;
    uint32_t colour;
};

static void FillRects(std::initializer_list<ColouredRect> rects, uint32_t mode) {
    std::vector<GhwVertex2D> list;
    for (const auto& [r, colour] : rects)
        for (auto [x, y] : {GhwPointF{r.left, r.top},
                            {r.right, r.top},
                            {r.left, r.bottom},
                            {r.left, r.bottom},
                            {r.right, r.top},
                            {r.right, r.bottom}})
            list.push_back(hud_Vertex(x, y, colour, 0.5f));
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), mode);
    Ghw::DrawPrimitive(PT_TRIANGLELIST, list.data(), static_cast<int>(list.size()));
}

void hud_FillRect(const GhwRectF& rect, uint32_t colour, uint32_t mode) {
    if (rect.right > rect.left && rect.bottom > rect.top) FillRects({{rect, colour}}, mode);
}

void hud_DrawOutline(ScreenRect rect, uint32_t colour) {
    scr_DrawRectOutline(scr_Main, rect.left, rect.top, rect.right, rect.bottom, hud_Opaque(colour));
}

void hud_DrawProgressBar(ScreenRect rect, uint32_t frame, uint32_t fill, float fraction, BarFill from) {
    float l = F(rect.left), t = F(rect.top), r = F(rect.right), b = F(rect.bottom);
    float width = std::clamp(fraction, 0.0f, 1.0f) * (r - l - 4);
    float start = from == FILL_FROM_MIDDLE ? (l + r - width) / 2 : l + 2;
    FillRects({{{l, t, r, b}, hud_Opaque(frame)},
               {{l + 1, t + 1, r - 1, b - 1}, hud_Opaque(0)},
               {{start, t + 2, start + width, b - 2}, hud_Opaque(fill)}},
              HUD_OVER_ALL);
}

void hud_DrawMarkBox(const GhwRectF& r, MarkDepth depth, int alpha) {
    float dx = (r.right - r.left) / 8, dy = (r.bottom - r.top) / 8;
    uint32_t red = hud_WithAlpha(0xFF0000, alpha);
    FillRects({{r, hud_WithAlpha(COLOUR_WHITE, alpha)},
               {{r.left + 3 * dx, r.top + dy, r.right - 3 * dx, r.bottom - dy}, red},
               {{r.left + dx, r.top + 3 * dy, r.right - dx, r.bottom - 3 * dy}, red}},
              depth == MARK_DEPTH_TESTED ? MODE_NO_CULL : HUD_OVER_ALL);
}
