// The HUD's pictures and its font: those with fixed names, and those that the layout, the weapons and the vehicles
// name. Loaded with a mission's graphics, after hud_Init, and freed with them. A missing one is left out by all that
// draw.
#pragma once
#include "combat/weapons/defs/weapondef.h"
#include "gfx/text/fonthandle.h"

struct GImage;

struct HudTextureSet {
    HudImage crosshair, direction_guide, target_box, friend_box, rocket_pip, turret_pip;
    HudImage compass, wide_slice, fine_slice;
    HudImage flag, document;
    HudImage helicopter_logo, car_logo, boat_logo;
    HudImage other_point, own_point;   // the flags of takeover points

    // Strips of square frames, one below the other.
    GImage* map_icons = nullptr;   // by BlipKind
    GImage* waypoint_levels = nullptr;
    GImage* point_icons[3] = {};   // by team
    GImage* digits = nullptr;
};
extern HudTextureSet hud_Textures;
extern FontHandle hud_Font;

void hud_LoadTextures();
void hud_FreeImages();      // all that was loaded
void hud_ResetTextures();   // at mission end: forgets the models, and what was worked out of them

// The game's four fonts and the HUD's, in the sizes for this screen; nothing when they are there already.
void hud_LoadFonts(int screenWidth, int screenHeight);
void hud_SelectFont(int screenWidth, int screenHeight);   // the layout's, else the game's plain one
void hud_FreeFont();

void hud_ReloadCrosshair();   // the one that the settings name
void hud_LoadCrosshairTexture(std::string_view name);
void hud_FreeCrosshairTexture();

// An alpha-only picture takes all of its colour from who draws it. ".ALPHA" or ".FULL" after a name says which it is.
enum PictureKind { PICTURE_FULL, PICTURE_ALPHA_ONLY };
std::string hud_PictureFile(std::string_view name, PictureKind* kind = nullptr);
GMaterial* hud_LoadHudTexture(std::string_view name, PictureKind kind, HudImage* out);   // null: `out` is as it was
void hud_FreeHudTexture(HudImage* picture);   // one that no other record shares
GTexture* hud_LoadTextureFile(std::string_view name, PictureKind kind, int* width, int* height);
inline constexpr uint32_t IMAGE_PCX_IS_ALPHA = 0x200000;
GImage* hud_LoadImage(std::string_view name, int mode, uint32_t flags);   // a strip
