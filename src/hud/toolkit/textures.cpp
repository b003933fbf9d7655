/*
 * Loads, holds and frees the HUD's pictures, strips and font. hud_LoadTextures goes through a
 * table of fixed files, the crosshair and the records that layout, items and weapons fill with
 * names; each goes through hud_LoadHudTexture, which makes a texture and then a material on it.
 * hud_FreeImages walks the same lists and leaves the names in the named records, so that they can
 * be loaded again. The font has its own path, where hud_LoadFonts remembers the screen size and
 * does nothing while it is unchanged.
 */
#include "hud/toolkit/textures.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/settings/settings.h"
#include "gfx/ghw/material/material.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "gfx/text/gamefonts.h"
#include "hud/layout.h"
#include "hud/map/footprints.h"
#include "hud/toolkit/draw.h"
#include "world/models/models.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <set>

HudTextureSet hud_Textures;
FontHandle hud_Font;

// Its texture is nothing but an alpha.
static constexpr int ALPHA_PICTURE = MODE_COLOR_VERTEX_2X | MODE_ALPHA_PRODUCT | MODE_BLENDED;
static constexpr int LOW_FONT_WIDTH = 640;   // pixels

// --- Single pictures

std::string hud_PictureFile(std::string_view name, PictureKind* kind) {
    std::string file(name);
    for (char& c : file)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    // The name is in capitals by now, so an ending in small letters matches too. "dot.tga.alpha"
    // gives "DOT.TGA" and PICTURE_ALPHA_ONLY. Without an ending `kind` is not written, and the
    // caller's choice stands.
    for (auto [suffix, forced] : {std::pair{".FULL", PICTURE_FULL}, {".ALPHA", PICTURE_ALPHA_ONLY}}) {
        size_t at = file.find(suffix);
        if (at == file.npos) continue;
        if (kind) *kind = forced;
        return file.substr(0, at);
    }
    return file;
}

static std::span<uint32_t> Pixels(const GImageRecord& image) {
    return {image.pixels.get(), static_cast<size_t>(image.width * image.height)};
}

// A PCX has no alpha: its blue serves for it.
static void BlueToAlpha(GImageRecord* image) {
    // Blue is the lowest byte, and the shift drops the other three: 0xFF102040 becomes 0x40FFFFFF,
    // white with an alpha of 0x40.
    for (uint32_t& pixel : Pixels(*image)) pixel = pixel << 24 | 0xFFFFFF;
}

GTexture* hud_LoadTextureFile(std::string_view name, PictureKind kind, int* width, int* height) {
    GImageRecord image;
    // A PCX that fails to import ends in the second test, which its ending fails, and so returns
    // null as any other kind of file does. Width and height are written only after a successful
    // import.
    if (file_HasExtension(name, ".pcx") && ImportPCXFromPff32(&image, name) == 0)
        BlueToAlpha(&image);
    else if (!file_HasExtension(name, ".tga") || ImportTGAFromPff32(&image, name) != 0)
        return nullptr;
    *width = image.width;
    *height = image.height;

    // Textures are known by their names, and one file may serve in both ways.
    std::string known = text_Format("HUD%d:", kind).append(name);
    // One byte a pixel is enough here. If that texture cannot be made, the full four-byte one
    // below takes its place, under the same name.
    if (kind == PICTURE_ALPHA_ONLY) {
        std::vector<uint8_t> alphas;
        for (uint32_t pixel : Pixels(image)) alphas.push_back(static_cast<uint8_t>(pixel >> 24));
        if (GTexture* made = Ghw::CreateTexture(known, alphas.data(), PIXELS_A8, *width, *height, TEX_ONE_LEVEL))
            return made;
    }
    return Ghw::CreateTexture(known, image.pixels.get(), PIXELS_A8R8G8B8, *width, *height, TEX_ONE_LEVEL);
}

GMaterial* hud_LoadHudTexture(std::string_view name, PictureKind kind, HudImage* out) {
    // `kind` is a copy that the name's ending may overrule, so what the caller passes is only the
    // default. The texture and the material below must both go by the overruled value.
    std::string file = hud_PictureFile(name, &kind);
    int width = 0, height = 0;
    GTexture* texture = file_ExistsAny(file) ? hud_LoadTextureFile(file, kind, &width, &height) : nullptr;
    if (!texture) return nullptr;
    GMaterial* material = Ghw::CreateMaterial(texture, kind == PICTURE_ALPHA_ONLY ? ALPHA_PICTURE : int{MODE_PICTURE});
    // `name` may look into out->file, as it does when hud_LoadTextures reloads a record in place.
    // The new record takes its own copy of the name before the old one is overwritten. The name is
    // kept with its ending, so a later load chooses the same kind.
    if (material) *out = {std::string(name), texture, material, width, height};
    return material;
}

void hud_FreeHudTexture(HudImage* picture) {
    // The material goes first, as it was made on the texture. The name is cleared as well, unlike
    // in hud_FreeImages.
    if (picture->material) Ghw::FreeMaterial(picture->material);
    if (picture->texture) Ghw::FreeTexture(picture->texture);
    *picture = {};
}

GImage* hud_LoadImage(std::string_view name, int mode, uint32_t flags) {
    GImageRecord picture;
    bool tga = file_HasExtension(name, ".tga");
    if ((tga ? ImportTGAFromPff32(&picture, name) : ImportPCXFromPff32(&picture, name)) != 0) return nullptr;
    if (!tga && (flags & IMAGE_PCX_IS_ALPHA)) BlueToAlpha(&picture);
    GImage* image = Ghw::CreateImage();
    // Frames are square, so the width serves as frame height: a strip of 32 by 256 holds eight.
    Ghw::InitImageFrames(image, picture.pixels.get(), picture.width, picture.height, /*frameHeight=*/picture.width,
                         mode, flags);
    return image;
}

// --- The set

struct FixedPicture {
    // A member pointer instead of an address lets one constant table serve both loading and
    // freeing.
    HudImage HudTextureSet::*picture;
    const char* file;
};
static constexpr FixedPicture FIXED_PICTURES[] = {
    {&HudTextureSet::rocket_pip, "rockpip.tga"},       {&HudTextureSet::turret_pip, "turrpip.tga"},
    {&HudTextureSet::friend_box, "comlck2x.tga"},      {&HudTextureSet::target_box, "comalck2.tga"},
    {&HudTextureSet::compass, "compring.tga"},         {&HudTextureSet::wide_slice, "dmgslice.tga"},
    {&HudTextureSet::fine_slice, "dmgslc_n.tga"},      {&HudTextureSet::flag, "H_flag.tga"},
    {&HudTextureSet::document, "H_docmnt.tga"},        {&HudTextureSet::helicopter_logo, "LogoHelo.tga"},
    {&HudTextureSet::car_logo, "LogoHumm.tga"},        {&HudTextureSet::boat_logo, "LogoBoat.tga"},
    {&HudTextureSet::other_point, "lfp_alf.tga"},      {&HudTextureSet::own_point, "lfp_dlf.tga"},
    {&HudTextureSet::direction_guide, "dirguide.tga"},
};

// Every picture that a definition file can name.
template <typename Visit> static void ForNamedPictures(Visit visit) {
    // Loading and freeing both come through here, so a picture added to this walk gets both. The
    // kinds are defaults that an ending in the name can overrule.
    HudLayout& l = hud_Layout;
    for (HudPlacedPicture& stance : l.stances) visit(&stance.picture, PICTURE_ALPHA_ONLY);
    for (HudImage* p : {&l.slot_bracket, &l.slot_more.picture, &l.static_frame.picture}) visit(p, PICTURE_FULL);
    for (HudImage* p : {&l.parachute.picture, &l.armor.picture}) visit(p, PICTURE_ALPHA_ONLY);
    for (ItemDef& item : itm_Defs)
        if (item.hud)
            for (HudImage* p : {&item.hud->icon, &item.hud->diagram, &item.hud->screen}) visit(p, PICTURE_ALPHA_ONLY);
    for (int id = 0; id < WEAPONS_MOST; ++id) {
        WeaponDef& w = *wpn_GetRow(id);
        for (HudImage* p :
             {&w.clip_image, &w.round_image, &w.hudicon, &w.loadout_select, &w.crosshair, &w.crosshair2, &w.commanders})
            visit(p, PICTURE_FULL);
    }
}

static void FindScreenCorners(const ItemDef& item) {
    for (int corner = 0; corner < 4; ++corner) {
        // The model counts its corners from 1, the array from 0. A corner that the model lacks
        // becomes the zero vector.
        const GpmUserpoint* point = modelgpm_FindUserpointByName(item.models[0], text_Format("MFD_1_%d", corner + 1));
        item.hud->screen_corners[corner] = point ? point->position : FixedVec{};
    }
}

void hud_LoadTextures() {
    HudTextureSet& t = hud_Textures;
    for (const FixedPicture& row : FIXED_PICTURES) hud_LoadHudTexture(row.file, PICTURE_FULL, &(t.*row.picture));
    hud_ReloadCrosshair();
    // The record is both the source of the name and the target. Records without a name are
    // skipped.
    ForNamedPictures([](HudImage* picture, PictureKind kind) {
        if (!picture->file.empty()) hud_LoadHudTexture(picture->file, kind, picture);
    });
    for (const ItemDef& item : itm_Defs)
        if (item.hud && !item.hud->screen.file.empty()) FindScreenCorners(item);

    t.map_icons = hud_LoadImage("TSDicon.tga", MODE_PICTURE, 0);
    t.waypoint_levels = hud_LoadImage("WPIndctr.tga", HUD_STRIP_MODE, TEX_ONE_LEVEL);
    t.point_icons[0] = hud_LoadImage("N_LFP.tga", HUD_STRIP_MODE, 0);
    t.point_icons[1] = hud_LoadImage("FQ_LFP.tga", HUD_STRIP_MODE, 0);
    t.point_icons[2] = hud_LoadImage("R_LFP.tga", HUD_STRIP_MODE, 0);
    t.digits = hud_LoadImage("BNumbers.tga", MODE_COLOR_TEXTURE | MODE_ADDED | MODE_OVER_ALL, 0);
}

void hud_FreeImages() {
    HudTextureSet& t = hud_Textures;
    std::set<GTexture*> textures;   // records that name one file share it
    // Each record has a material of its own, which is freed at once. Textures are gathered in a
    // set first, so one that three records share is freed once and not three times.
    auto release = [&textures](HudImage* picture, PictureKind = PICTURE_FULL) {
        if (picture->material) Ghw::FreeMaterial(picture->material);
        if (picture->texture) textures.insert(picture->texture);
        *picture = {.file = picture->file};
    };
    for (const FixedPicture& row : FIXED_PICTURES) release(&(t.*row.picture));
    release(&t.crosshair);
    // The visitor is passed by value, but its copy refers to the same set, so these textures are
    // gathered with the others.
    ForNamedPictures(release);
    for (GTexture* texture : textures) Ghw::FreeTexture(texture);

    for (GImage* strip :
         {t.map_icons, t.waypoint_levels, t.point_icons[0], t.point_icons[1], t.point_icons[2], t.digits})
        Ghw::FreeImage(strip);
    t = {};
}

void hud_ResetTextures() {
    std::ranges::fill(hud_Layout.models, nullptr);
    hud_ForgetFootprints();
}

void hud_LoadCrosshairTexture(std::string_view name) {
    // The old one goes first, so after a failed load there is no crosshair at all. This also
    // clears the record's name, so `name` must not point into it.
    hud_FreeCrosshairTexture();
    hud_LoadHudTexture(name, PICTURE_FULL, &hud_Textures.crosshair);
}

void hud_FreeCrosshairTexture() { hud_FreeHudTexture(&hud_Textures.crosshair); }

void hud_ReloadCrosshair() {
    // The setting counts from 0 and the files from 1: 0 gives "cross01.tga".
    hud_LoadCrosshairTexture(text_Format("cross%02d.tga", cfg_Settings.xhair_appearance + 1));
}

// --- The font

static int fontsWidth, fontsHeight;   // of the screen that they were loaded for; 0: none

// Ours to free. Without one hud_Font is the game's plain font, which others free and load anew.
static FontHandle layoutFont;

void hud_LoadFonts(int screenWidth, int screenHeight) {
    if (screenWidth == fontsWidth && screenHeight == fontsHeight) return;
    hud_FreeFont();
    // The game's fonts come before the choice, because hud_SelectFont may fall back on
    // text_Fonts.plain and must find the new one there.
    text_LoadFonts(screenWidth, screenHeight);
    hud_SelectFont(screenWidth, screenHeight);
    // The size is noted last: hud_SelectFont calls hud_FreeFont, which sets it to zero. Noted
    // earlier it would be lost, and each call would load everything again.
    fontsWidth = screenWidth;
    fontsHeight = screenHeight;
}

void hud_SelectFont(int screenWidth, int screenHeight) {
    hud_FreeFont();
    // A width of exactly 640 still takes the low font.
    const std::string& name = screenWidth <= LOW_FONT_WIDTH ? hud_Layout.font_low : hud_Layout.font_high;
    float scale = text_ScaleFor(screenWidth, screenHeight);
    // An empty name is not tried, and a failed load falls back in the same way. Called on its own,
    // this leaves the noted size at zero, so the next hud_LoadFonts loads afresh.
    hud_Font = !name.empty() && text_LoadScaledFont(name, &layoutFont, scale) ? layoutFont : text_Fonts.plain;
}

void hud_FreeFont() {
    font_Free(&layoutFont);
    hud_Font = {};
    fontsWidth = fontsHeight = 0;
}
