// Bars and scales: health, a barrel's heat, the power of a throw, breath, and an aircraft's height.
#include "combat/player/player.h"
#include "combat/weapons/states/states.h"
#include "core/text/format.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "input/recording.h"
#include "net/client/client.h"
#include <algorithm>

// Draws the HUD's gauges from hud_Subject, with places and colours from hud_Layout. Each drawing
// function first decides whether its gauge applies at this moment, then turns layout units into
// pixels with hud_ToPixels and fills what the value calls for. Bars take a Fixed fraction in which
// FIXED_ONE is full. The throw and the breath are the exceptions to the source: they come from
// player_State and client_State.
static const HudSubjectState& s = hud_Subject;
static const HudLayout& layout = hud_Layout;

static void Fill(int left, int top, int right, int bottom, uint32_t colour) {
    hud_FillRect(
        {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right), static_cast<float>(bottom)},
        colour);
}

// An upright one fills from below.
static void DrawBar(ScreenRect r, Fixed fraction, uint32_t border, uint32_t colour) {
    int width = r.right - r.left, height = r.bottom - r.top;
    // The shape alone chooses the direction: a box taller than it is wide fills upward, any other
    // from the left. The fill starts one pixel inside, and the outline is drawn last so that it
    // lies on top.
    if (width < height)
        Fill(r.left + 1, r.bottom - math_Mul(height, fraction) + 1, r.right, r.bottom, hud_Opaque(colour));
    else
        Fill(r.left + 1, r.top + 1, r.left + math_Mul(width, fraction), r.bottom, hud_Opaque(colour));
    hud_DrawOutline(r, border);
}

void hud_DrawHealthBar() {
    const ScreenRect& box = layout.health;
    // A layout without a health bar leaves its box all zero.
    if (!box.left && !box.top && !box.right && !box.bottom) return;
    ScreenRect r = hud_ToPixels(box);
    Fill(r.left + 1, r.top + 1, r.left + math_Mul(r.right - r.left, s.health), r.bottom,
         hud_Opaque(layout.health_colours[hud_HealthLevel(s.health)]));
    hud_DrawOutline(r, layout.health_border);
}

void hud_DrawHeatBar() {
    if (s.heat) DrawBar(hud_ToPixels(layout.heat), s.heat, layout.heat_border, layout.health_colours[HEALTH_BAD]);
}

// A quick throw has full power; held longer, the power begins at nothing and grows.
void hud_DrawPowerBar() {
    constexpr int QUICK_TICKS = 31, GROWING_TICKS = 93;
    bool holdsThrow = s.weapon && (s.weapon->flags1 & WF_POWER_THROW) && player_State.throw_start;
    // player_State describes the local player alone, so the bar would be wrong for anybody else
    // who is being watched.
    if (s.person != player_Local || !holdsThrow || !wpn_IsReady(s.slot)) return;
    // Held for 30 ticks the throw has full power, at 31 it drops to 0, at 77 it is 46/93 or 49%,
    // and from 124 on it is full again. Capping before the multiplication keeps the product
    // bounded however long it is held.
    int held = game_TickCount - player_State.throw_start;
    Fixed power =
        held < QUICK_TICKS ? FIXED_ONE : std::min(held - QUICK_TICKS, GROWING_TICKS) * FIXED_ONE / GROWING_TICKS;
    const HudBox& box = layout.power_bar;
    ScreenRect r = hud_ToPixels(ScreenRect{box.x, box.y, box.x + box.width, box.y + box.height});
    DrawBar(r, power, hud_GetTextColour(), hud_GetTextColour());
    int above = std::max(15, font_CharHeight('0', text_Fonts.plain));
    font_DrawText(text_Fonts.plain, r.left, r.top - above, text_Format("%d%%", power * 100 / FIXED_ONE).c_str(),
                  hud_GetTextColour());
}

void hud_DrawBreathMeter() {
    constexpr int WIDTH = 200, HEIGHT = 10, LAST_STEPS = 40;
    // A playing recording counts as one step held, so that the meter is visible with an almost
    // full bar.
    int capacity = 4 * client_State.breath_limit, held = rec_IsPlaying() ? 1 : client_State.waits.breath;
    if (!hud_IsGroupShown(HUDDECLUT_BREATHTIME) || capacity < 1 || held == 0) return;
    // With a breath_limit of 50 the capacity is 200, and the colour turns from green to red at
    // 161.
    uint32_t colour = held > capacity - LAST_STEPS ? 0xFFFF0000 : 0xFF00FF00;
    HudTextPlace at = layout.breath;
    int left = at.x - (at.align == ALIGN_RIGHT ? WIDTH : at.align == ALIGN_CENTRED ? WIDTH / 2 : 0);
    // Once the capacity is used up there is no bar, only the text below it.
    if (held < capacity)
        hud_DrawProgressBar(hud_ToPixels(ScreenRect{left, at.y, left + WIDTH, at.y + HEIGHT}), colour, colour,
                            1 - static_cast<float>(held) / static_cast<float>(capacity), FILL_FROM_MIDDLE);
    at.y += 15;
    hud_DrawAligned(at, hud_Text("STROVER91"), text_Fonts.bold, colour);
}

// A tape whose lower end is the ground: it sinks as the aircraft climbs, fast at first.
void hud_DrawAglScale() {
    constexpr int UNIT = 21501, TOP = 500, STEP = 100;   // about a foot; of those
    if (!hud_IsFlashLit(FLASH_HEIGHT_SCALE)) return;
    auto [x1, y] = hud_ToPixels(HudPoint{layout.height_left, layout.height_top});
    auto [x2, length] = hud_ToPixels(HudPoint{layout.height_right, layout.height_length});
    int pointer = hud_ToPixels(HudPoint{layout.height_pointer, 0}).x;
    // At 100 units below is 400, so the ground has sunk by 36% of the length; the last 100 units
    // before TOP move it by just 4%. From TOP upward the tape stands still.
    int height = s.height / UNIT, below = TOP - std::min(height, TOP);
    int ground = y + length - length * below * below / (TOP * TOP);
    uint32_t colour = layout.height_colour;

    Fill(std::min(x1, x2), ground - length, std::max(x1, x2), ground, colour);
    for (int n = TOP; n >= 0; n -= STEP) {
        // Here n counts down from TOP: the mark for 100 units above the ground has n = 400. By the
        // same square law, the mark that matches the present height lies at y.
        int at = ground - length + length * n * n / (TOP * TOP);
        scr_DrawLine(scr_Main, x2, at, x1 + 4, at, colour);
    }
    if (!hud_IsFlashLit(FLASH_HEIGHT_VALUE)) return;
    // The value hangs on the tape's lower end and moves with it: a line leads out to end, then
    // forks to the two left corners of the box.
    int end = x1 + 2 + 2 * pointer, line = font_CharHeight('0', hud_Font);
    ScreenRect box{end + pointer, ground - line / 2 - 1, end + pointer + font_TextWidth("0000", hud_Font) + 4,
                   ground + line / 2 + 1};
    scr_DrawLine(scr_Main, x1 + 2, ground, end, ground, colour);
    for (int corner : {box.top, box.bottom}) scr_DrawLine(scr_Main, end, ground, box.left, corner, colour);
    hud_DrawOutline(box, colour);
    font_DrawTextRight(hud_Font, box.right - 2, box.top + 1, text_Format("%3d", height).c_str(), colour);
    font_DrawText(text_Fonts.plain, box.left, box.bottom + 2, text_GetGameStringOr("HUD", "altitude", "altitude"),
                  colour);
}
