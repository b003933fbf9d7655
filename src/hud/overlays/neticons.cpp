#include "hud/overlays/neticons.h"
#include "game/role.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "hud/toolkit/draw.h"
#include "net/session/manager.h"
#include "net/session/quality.h"

static constexpr int FADING_TICKS = 62;   // at its end the flash shows no direction

static struct {
    GImage *problem = nullptr, *level = nullptr, *lobby = nullptr;   // strips, one frame below the other
} icons;

static GImage* Load(const char* name, int frames) {
    GImageRecord picture;
    if (ImportTGAFromPff32(&picture, name) != 0) return nullptr;
    GImage* image = Ghw::CreateImage();
    Ghw::InitImageFrames(image, picture.pixels.get(), picture.width, picture.height, picture.height / frames,
                         HUD_STRIP_MODE, TEX_ONE_LEVEL);
    return image;
}

void net_LoadNetIcons() {
    net_FreeNetIcons();
    if (!game_Role.network_game) return;
    icons = {Load("neticon1.tga", 4), Load("neticon2.tga", 4), Load("neticon3.tga", 2)};
}

void net_FreeNetIcons() {
    for (GImage* image : {icons.problem, icons.level, icons.lobby})
        if (image) Ghw::FreeImage(image);
    icons = {};
}

static void DrawFrame(GImage* strip, const ScreenRect& rect, int frame, int alpha) {
    if (strip && alpha > 0) hud_DrawStripFrame(strip, rect, frame, hud_WithAlpha(PICTURE_WHITE, alpha));
}

void net_DrawLevelFrame(const ScreenRect& rect, int level) {
    if (level >= QUALITY_GOOD && level <= QUALITY_POOR) DrawFrame(icons.level, rect, level - QUALITY_GOOD, 255);
}

// A good connection needs no sign.
void net_DrawNetIcon(NetIconPlaces places, NetIconsMode mode) {
    static constexpr HudPoint CORNER[] = {{4, 4}, {20, 4}, {52, 4}};
    const HudPoint* at = places == ICONS_BY_LAYOUT ? hud_Layout.network_icons : CORNER;
    auto box = [](HudPoint p, int width, int height) { return ScreenRect{p.x, p.y, p.x + width, p.y + height}; };
    ScreenRect level = box(at[0], 12, 12), problem = box(at[1], 24, 12), lobby = box(at[2], 8, 8);
    const NetIcon& icon = net_Icon;
    bool all = mode == ICONS_FOR_PREVIEW;
    if (!game_Role.network_game && !all) return;
    for (int frame : {2, 1})
        DrawFrame(icons.level, level, frame, all ? 255 : icon.level_alphas[static_cast<size_t>(frame)]);
    bool plain = icon.blink || icon.problem_ticks <= FADING_TICKS;
    DrawFrame(icons.problem, problem, plain ? 0 : icon.problems, all ? 255 : icon.problem_alpha);
    if (net_Manager.game_type != NET_ONLINE && !all) return;
    int alpha = all ? 255 : icon.lobby_alpha;
    if (icons.lobby)
        DrawFrame(icons.lobby, lobby, alpha == 255 && icon.lobby_blink, alpha);
    else
        DrawFrame(icons.level, lobby, 2, alpha);
}
