/*
 * Fills fonts with pages of glyphs and gives the pages back. Reading a file or rasterising yields
 * a FontPages, from which MakePages builds a texture and a material for each page; the pixels stay
 * in memory only on request. Fonts also enter a shared list, through which Ghw can make them all
 * forget their pages.
 */
#include "gfx/text/font.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "gfx/ghw/material/material.h"
#include <algorithm>

static GList<GFont> fonts;

// Blended by alpha; the colour is twice texture times vertex colour.
static constexpr uint32_t PAGE_FLAGS = TEX_CLAMP | TEX_ONE_LEVEL | TEX_TRUE_COLOR;

GFont::GFont() : GObject(KIND_FONT) {
    fonts.Add(this);
    // Only clears the pointers and frees nothing, so a later ReleasePages passes over these pages.
    // Each new font installs the same function again.
    Ghw::owners.forgetFontPages = [] {
        fonts.ForEach([](GFont* font) {
            std::fill(std::begin(font->texture), std::end(font->texture), nullptr);
            std::fill(std::begin(font->material), std::end(font->material), nullptr);
        });
    };
}

// Pages that are left would be found again, by their names, by the next font at this address.
GFont::~GFont() {
    ReleasePages();
    fonts.Remove(this);
}

int GFont::ReleasePages() {
    // The material goes before the texture it was made from. pageCount stays as it was, so
    // GetPageTexture gives null for these pages afterwards.
    for (int i = 0; i < pageCount; ++i) {
        if (material[i]) Ghw::FreeMaterial(material[i]);
        if (texture[i]) Ghw::FreeTexture(texture[i]);
        material[i] = nullptr;
        texture[i] = nullptr;
    }
    data.pages.clear();
    return 0;
}

void GFont::MakePages(FontPages pages, bool keep) {
    // Has to come before pageCount changes, since the old count says how many pages there are to
    // free.
    ReleasePages();
    data = std::move(pages);
    pageCount = static_cast<int32_t>(data.pages.size());
    for (int i = 0; i < pageCount; ++i) {
        std::string name = text_Format("GFONT%p:%02d", static_cast<void*>(this), i);
        texture[i] = Ghw::CreateTexture(name, data.pages[static_cast<size_t>(i)].data(), PIXELS_A8R8G8B8,
                                        FONT_PAGE_EDGE, FONT_PAGE_EDGE, PAGE_FLAGS);
        material[i] = Ghw::CreateMaterial(texture[i], MODE_PICTURE);
    }
    if (!keep) data.pages.clear();
}

int GFont::LoadFNT0(std::span<const uint8_t> file) {
    FontPages read;
    // A failed read returns before MakePages, so the font keeps the pages it had.
    if (!font_ReadFNT0(file, &read)) return -1;
    MakePages(std::move(read), keepPixels);
    return 0;
}

int GFont::LoadFNT0File(std::string_view path) {
    Bytes file;
    return file_ReadDiskAll(path, &file) ? LoadFNT0(file) : -1;
}

int GFont::SaveFNT0(std::string_view path) const {
    bool kept = style & FONT_KEEP_PAGES && !data.pages.empty();
    return kept && file_Replace(path, font_WriteFNT0(data)) ? 0 : -1;
}

int GFont::CreateFromSystemFont(std::string_view faceName, int pointSize, uint32_t fontStyle) {
    // Unlike in LoadFNT0, the old pages go first, so a failure leaves the font without any.
    ReleasePages();
    face = faceName.substr(0, 79);
    rasterHeight = 2 * pointSize;
    style = fontStyle;
    FontPages drawn;
    if (!font_Rasterise(face, pointSize, style, &drawn)) return static_cast<int>(0x80004005);
    MakePages(std::move(drawn), keepPixels || style & FONT_KEEP_PAGES);
    return 0;
}

int GFont::SetTabWidth(int width) {
    tabWidth = std::max(width, 0);
    return 0;
}

GFont* Ghw::CreateFont() { return new GFont; }

int Ghw::FreeFont(GFont* font) {
    delete font;
    return 0;
}

int Ghw::ReleaseFontPages(GFont* font) { return font->ReleasePages(); }
int Ghw::LoadFontFNT0(GFont* font, std::span<const uint8_t> file) { return font->LoadFNT0(file); }

uint32_t* GFont::ExpandGrey(uint32_t* pixels, int edge, uint32_t bits) {
    // The multiplication repeats the low byte: 0x12345680 becomes 0x80808080, and with bits
    // 0xff000000 it ends as 0xff808080.
    for (int i = 0; i < edge * edge; ++i, ++pixels) *pixels = (*pixels & 0xff) * 0x01010101 | bits;
    return pixels;
}
