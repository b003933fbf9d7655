// Draws the box with the current tip. Which one that is, overlays/tips.h knows.
#include "game/text/gametext.h"
#include "gfx/framedbox.h"
#include "hud/overlays/panels/panels.h"
#include "hud/overlays/tips.h"
#include <algorithm>

static constexpr const char* BOX_NAME = "MrClippy";
static HudImage keyIcon, gameIcon;

// The box itself goes with all the others, when the mission ends.
void mrclippy_LoadGraphics() {
    if (!box_Find(BOX_NAME)) box_BuildTextures(box_Create(BOX_NAME), "border3.tga", "", "", /*stretchCentre=*/true);
    hud_LoadHudTexture("k_tip.tga", PICTURE_FULL, &keyIcon);
    hud_LoadHudTexture("g_tip.tga", PICTURE_FULL, &gameIcon);
}

void mrclippy_FreeGraphics() {
    hud_FreeHudTexture(&keyIcon);
    hud_FreeHudTexture(&gameIcon);
}

void mrclippy_Draw(bool overMap) {
    constexpr int ICON = 48;
    std::string body = mrclippy_GetText();
    if (body.empty() || !hud_GetDisplayFlags()) return;
    bool keyboard = mrclippy_IsKeyboardTip(mrclippy_Get().tip);
    const char* titleKey = keyboard ? "StrKBTip" : "StrGPTip";
    const char* title = text_GetGameStringOr("Tips", titleKey, titleKey);
    const FontHandle& font = text_Fonts.title;
    font_SetTabWidth(font, hud_ToPixels(HudPoint{192, 0}).x);
    HudPoint size = hud_MeasureText(body, font);
    int width = std::max(size.x, hud_MeasureText(title, font).x + 52), height = std::max(size.y, 32);

    auto [x, y, moreWidth, moreHeight] = overMap ? hud_Layout.tips_over_map : hud_Layout.tips;
    int alpha = std::min(mrclippy_Get().countdown * 4, 255);
    ScreenRect r = hud_ToPixels(ScreenRect{x, y, x + moreWidth + width, y + moreHeight + height});
    box_Draw(box_Find(BOX_NAME), {r.left, r.top, r.right, r.bottom}, /*tabWidth=*/0, hud_UnitsToPixels(1), alpha);
    hud_DrawSpriteAt({x + 28, y + 32}, ICON, ICON, keyboard ? keyIcon : gameIcon, hud_WithAlpha(0x808080, alpha));
    scr_DrawTextAlpha(scr_Main, x + 80, y + 42, title, font, hud_WithAlpha(0xEEA400, alpha), ALIGN_LEFT);
    scr_DrawTextAlpha(scr_Main, x + 28, y + 92, body.c_str(), font, hud_WithAlpha(0xFFFFFF, alpha), ALIGN_LEFT);
}
