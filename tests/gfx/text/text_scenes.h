// Pages of text over a picture, from the starter content.
#pragma once
#include "core/files/files.h"
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "gfx/text/fonthandle.h"
#include "support/support.h"

// Builds the pages that picture tests show: a briefing with marked-up text over a tiled picture,
// and a sheet of whole character sets. A page loads its fonts and pictures when it is constructed,
// and its Draw can then run any number of times without loading again. Fonts also points the
// loaders at the starter content, so it must be constructed before a picture is loaded. Colours
// are written as alpha, red, green and blue.
inline constexpr int TEXT_PAGE_WIDTH = 800, TEXT_PAGE_HEIGHT = 600;
inline constexpr uint32_t WHITE = 0xFFFFFFFF, GOLD = 0xFFE8C070, GREY = 0xFFA8B0BC, PALE = 0xFFD0D4DA;
inline constexpr uint32_t FULL = 0xFF7F7F7F;   // a picture's own colours

struct Fonts {
    // The order must match FILES, as a value is used as the index of both the file name and the
    // handle.
    enum { SMALL, TEXT, TYPED, TITLE, BANNER, COUNT };
    static constexpr const char* FILES[COUNT] = {"Arials18.fnt", "Arial22.fnt", "couri20b.fnt", "Impac22b.fnt",
                                                 "Impac38b.fnt"};
    FontHandle font[COUNT];
    Fonts() {
        test_UseContent();
        // 0x10000 is a scale of 1, so the fonts keep their own size.
        for (int i = 0; i < COUNT; ++i) font_Load(FILES[i], &font[i], 0x10000);
    }
    ~Fonts() {
        for (FontHandle& handle : font) font_Free(&handle);
    }
    const FontHandle& operator[](int i) const { return font[i]; }
};

inline GImage* LoadPicture(const char* name, int mode) {
    // The record owns the pixels and frees them on return; Init is only lent a pointer to them.
    GImageRecord record;
    GImage* image = Ghw::CreateImage();
    // The ending is compared as written, so anything but a lower-case .pcx is read as a TGA.
    if (std::string_view(name).ends_with(".pcx"))
        ImportPCXFromPff32(&record, name);
    else
        ImportTGAFromPff32(&record, name);
    image->Init(record.pixels.get(), record.width, record.height, mode, TEX_ONE_LEVEL);
    return image;
}

inline void Shade(int left, int top, int right, int bottom) {
    // The rectangle is drawn with the material selected last, so this has to come before FillRect.
    // The blending lets the picture show through the alpha of A0, about 63 percent cover.
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED_NO_DEPTH_TEST), 0);
    FillRect(left, top, right, bottom, 0xA0060A10);
}

// How a briefing could look: every way to align, wrap and mark up text, over a picture cut into 12 tiles.
struct BriefingPage : Page {
    // Members are constructed in this order, and the pictures need the content that the
    // constructor of Fonts selects.
    Fonts fonts;
    GImage* picture = LoadPicture("mnurelod.pcx", 0x600);
    GImage* emblem = LoadPicture("emblem.tga", 0x651);

    void Draw() override {
        // Later draws cover earlier ones: first the picture, then the shade, then the text that
        // has to be readable on it.
        Ghw::DrawImage(picture, {0, 0, TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT}, FULL);
        font_DrawTextCentred(fonts[Fonts::BANNER], TEXT_PAGE_WIDTH / 2, 16, "QUILLMARK TARNWATCH", GOLD);
        font_DrawTextCentred(fonts[Fonts::TITLE], TEXT_PAGE_WIDTH / 2, 52,
                             "Mission 3:  The <C FFFFFF>Northern<CO> Shore", GOLD);

        Shade(300, 90, 780, 330);
        Ghw::DrawImage(emblem, {312, 100, 376, 164}, FULL);
        font_DrawWrapped("<CH>Situation.<CO> The tower on the <U>western bank<-U> has been silent since dusk. Two "
                         "patrols are overdue.\r\r<CH>Orders.<CO> Cross the tarn, reach the tower and <B>hold it until "
                         "0600<-B>. <I>No lights on the water.<-I> Expect <C 7F3828>hostile vehicles<CO> on the road.",
                         fonts[Fonts::TEXT], 390, 100, 770, 236, 0, PALE, 0);
        // 4 centres the lines in the box, and the 5 of the next call moves them to its right edge.
        font_DrawWrapped("Text can be centred in its box, and is then balanced around the middle.", fonts[Fonts::SMALL],
                         312, 246, 532, 284, 4, GREY, 0);
        font_DrawWrapped("Or it ends at the right edge, line by line, as far as it goes.", fonts[Fonts::SMALL], 546,
                         246, 768, 284, 5, GREY, 0);

        // The stops are counted from the left edge of the text, so the columns are at 312, 442 and
        // 572 as long as a word is narrower than 130.
        fonts[Fonts::TYPED].font->SetTabWidth(130);
        font_DrawText(fonts[Fonts::TYPED], 312, 284, "UNIT\tSTRENGTH\tRADIO\nAlpha\t6\t41.50\nBravo\t4\t<C 7F3828>none",
                      WHITE);
        font_DrawTextAlpha(fonts[Fonts::TITLE], 20, 560, "Half transparent", 0x80FFFFFF);
        font_DrawTextRight(fonts[Fonts::SMALL], TEXT_PAGE_WIDTH - 20, 570, "press <CH>[SPACE]<CO> to go on", GREY);
        // The font_ calls above halve a colour themselves. This one goes around them and is given
        // half white directly.
        Ghw::DrawFontText(fonts[Fonts::TEXT].font, 300, 560, 0xFF7F7F7F, "callsign: Heron", 1, 1, 0, 14);
    }
};

// Every character of every font, and one font at other sizes.
struct FontSheet : Page {
    Fonts fonts;

    void Draw() override {
        int y = 8;
        for (int i = 0; i < Fonts::COUNT; ++i) {
            font_DrawText(fonts[Fonts::SMALL], 8, y, Fonts::FILES[i], GOLD);
            int height = font_CharHeight('I', fonts[i]);
            // The 224 characters from 32 up make four rows of 56. The banner font is wider and
            // gets 38 to a row, which makes six rows with 34 in the last.
            for (int first = 32; first < 256; first += i == Fonts::BANNER ? 38 : 56) {
                std::string line;
                // A backslash is an escape in drawn text, so it is doubled to appear once.
                for (int c = first; c < std::min(256, first + (i == Fonts::BANNER ? 38 : 56)); ++c)
                    line += c == '\\' ? "\\\\" : std::string(1, static_cast<char>(c));
                font_DrawText(fonts[i], 100, y, line.c_str(), WHITE, FONT_TAGS_OFF);
                y += height;
            }
            y += 10;
        }
        for (int i = 0, x = 8; i < 4; ++i) {
            // The scale and its label are worked out separately and must agree: 0.75, 1, 1.25 and
            // 1.5 for 75 to 150 percent.
            float scale = 0.75f + 0.25f * static_cast<float>(i);
            std::string text = "Scaled by " + std::to_string(75 + 25 * i) + "%";
            font_DrawTextScaled(fonts[Fonts::TEXT], x, y, text.c_str(), WHITE, scale, scale);
            // The measured width is for a scale of 1, so it is scaled here before the gap of 24 is
            // added.
            x += static_cast<int>(static_cast<float>(font_TextWidth(text.c_str(), fonts[Fonts::TEXT])) * scale) + 24;
        }
    }
};
