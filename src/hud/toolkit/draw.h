// What the HUD's elements draw with: sprites and texts on the virtual screen, bars and marks in pixels, colours.
// Inside the frame's scene, over all that is there. Pictures take half-bright colours (0x7F7F7F is white), texts and
// plain shapes full ones.
#pragma once
#include "gfx/clip2d.h"
#include "gfx/ghw/material/material.h"
#include "gfx/text/gamefonts.h"
#include "hud/layout.h"
#include "hud/toolkit/textures.h"

inline constexpr int HUD_WIDTH = 1024, HUD_HEIGHT = 768;
inline constexpr HudPoint HUD_MIDDLE = {HUD_WIDTH / 2, HUD_HEIGHT / 2};
inline constexpr uint32_t HUD_OVER_ALL = MODE_OVER_ALL | MODE_NO_CULL;
// Of strips of small pictures.
inline constexpr int HUD_STRIP_MODE = MODE_COLOR_PRODUCT | MODE_ALPHA_TEXTURE | MODE_BLENDED | MODE_OVER_ALL;
inline constexpr uint32_t PICTURE_WHITE = 0xFF7F7F7F;

// --- Colours

constexpr uint32_t hud_WithAlpha(uint32_t colour, int alpha) {
    return (colour & 0xFFFFFF) | static_cast<uint32_t>(alpha < 0 ? 0 : alpha > 255 ? 255 : alpha) << 24;
}
constexpr uint32_t hud_Opaque(uint32_t colour) { return colour | 0xFF000000; }
constexpr uint32_t hud_HalfBright(uint32_t colour) { return (colour & 0xFF000000) | (colour >> 1 & 0x7F7F7F); }
uint32_t hud_Pulse(uint32_t colour, int tick);   // to white and back in 64 ticks
uint32_t hud_TeamColour(int team);               // green for none
int hud_FadeAlpha(int ticksLeft);                // 255 until the last three seconds

constexpr bool hud_InLongBlink(int tick) { return tick & 0x18; }   // 24 of every 32 ticks

enum HealthLevel { HEALTH_BAD, HEALTH_MIDDLE, HEALTH_GOOD };
HealthLevel hud_HealthLevel(Fixed fraction);
Fixed hud_HealthFraction(const DCB* object);   // 0 to 1.0

// --- Places

HudPoint hud_ToPixels(HudPoint place);
HudPoint hud_ToVirtual(HudPoint pixel);
ScreenRect hud_ToPixels(ScreenRect rect);
inline float hud_UnitsToPixels(float units) { return units * static_cast<float>(scr_Main.height) / HUD_HEIGHT; }
// Of signs that go with texts: so many pixels up to a screen of 1280 x 720, and more on larger ones, as the fonts.
inline float hud_SignPixels(float pixels) { return pixels * text_ScaleFor(scr_Main.width, scr_Main.height); }

// Moves a label until it lies on none of the others, and joins them.
enum LabelMoves { LABEL_MOVES_UP, LABEL_MOVES_DOWN };
void hud_MakeRoom(ScreenRect* label, LabelMoves direction, std::vector<ScreenRect>* others);

// --- On the virtual screen

enum SpriteEdge { MAY_LEAVE_SCREEN, KEEP_ON_SCREEN };   // the second: pushed back in, and orange then
void hud_DrawSprite(HudPoint middle, int width, int height, const HudImage& picture, uint32_t colour,
                    SpriteEdge edge = MAY_LEAVE_SCREEN);
void hud_DrawSprite(HudPoint middle, const HudImage& picture, uint32_t colour, SpriteEdge edge = MAY_LEAVE_SCREEN);
void hud_DrawSpriteAt(HudPoint corner, int width, int height, const HudImage& picture, uint32_t colour);
void hud_DrawSpriteAt(HudPoint corner, const HudImage& picture, uint32_t colour);
void hud_DrawSpriteRow(HudPoint corner, HudPoint step, int count, const HudImage& picture, uint32_t colour);
void hud_DrawStripFrame(GImage* strip, ScreenRect rect, int frame, uint32_t colour = PICTURE_WHITE);

enum CrosshairPiece { PIECE_TOP, PIECE_BOTTOM, PIECE_LEFT, PIECE_RIGHT, PIECE_CENTRE };
void hud_DrawCrosshairPiece(CrosshairPiece piece, float x, float y, const HudImage& picture, uint32_t colour);

void hud_DrawText(HudPoint place, const std::string& text, const FontHandle& font, uint32_t colour,
                  TextAlignment align = ALIGN_LEFT, uint32_t options = 0);
void hud_DrawAligned(const HudTextPlace& place, const std::string& text, const FontHandle& font, uint32_t colour);
HudPoint hud_MeasureText(const std::string& text, const FontHandle& font);
int hud_LineHeight(const FontHandle& font);

// Section "Overlays" of the game's texts.
const char* hud_Text(std::string_view key, const char* otherwise = "");
std::string hud_FormatDistance(int metres, const char* metresFormat);   // beyond 1000 m in kilometres

// The standard panel. The title stands on a tab, in the given colour.
void text_DrawStdBox(ScreenRect rect, const std::string& title = {}, uint32_t titleColour = 0xFFFFFFFF,
                     int alpha = 255);

// --- In pixels

GhwVertex2D hud_Vertex(float x, float y, uint32_t colour, float depth = 0.9f, float u = 0, float v = 0);
void hud_FillRect(const GhwRectF& rect, uint32_t colour, uint32_t mode = HUD_OVER_ALL);   // blended by its alpha
void hud_DrawOutline(ScreenRect rect, uint32_t colour);                                   // opaque; edges inclusive
enum BarFill { FILL_FROM_LEFT, FILL_FROM_MIDDLE };
void hud_DrawProgressBar(ScreenRect rect, uint32_t frame, uint32_t fill, float fraction, BarFill from = FILL_FROM_LEFT);
// A medic's red cross on white. With the depth test it is cut by the map's mask.
enum MarkDepth { MARK_OVER_ALL, MARK_DEPTH_TESTED };
void hud_DrawMarkBox(const GhwRectF& rect, MarkDepth depth, int alpha);
