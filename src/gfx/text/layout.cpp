// How a font's text is measured and laid out, and the two ways to draw it: as textured quads, and into memory.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/material/material.h"
#include "gfx/text/font.h"
#include <algorithm>
#include <cmath>

static constexpr float EDGE = FONT_PAGE_EDGE;

// Sizes come from files: the largest must still be a number of pixels.
static int WholePixels(float pixels) { return static_cast<int>(std::clamp(pixels, -1e9f, 1e9f)); }

// ---- Tags ----

// The number after the tag's letter, up to the closing '>'.
template <typename Digit> static uint32_t ReadValue(const char* text, int* at, Digit digit) {
    // Stops on the '>' or the NUL without stepping over it, because ParseTag looks there to see
    // whether the tag was closed.
    uint32_t value = 0;
    for (++*at; text[*at] && text[*at] != '>'; ++*at) digit(text[*at], &value);
    return value;
}

// Hex digits shift in from the right, 'o' takes the base colour back and 'h' a lighter one. Other
// characters are passed over.
static void ColourDigit(char c, uint32_t* value, uint32_t baseColor) {
    char lower = static_cast<char>(c | 0x20);
    if (c >= '0' && c <= '9') *value = *value * 16 + static_cast<uint32_t>(c - '0');
    if (lower >= 'a' && lower <= 'f') *value = *value * 16 + static_cast<uint32_t>(lower - 'a' + 10);
    if (lower == 'o') *value = baseColor;
    if (lower == 'h') *value = baseColor | 0x1F1F1F;
}

// Letters switch styles on, and those after a '-' switch them off: "<b-u>" is bold without
// underline. All changes go into a copy, so a tag that is never closed leaves state and position
// alone and its '<' is drawn as a character.
bool GFont::ParseTag(const char* text, int* position, GFontTagState* state) {
    GFontTagState next = *state;
    bool on = true;
    int at = *position + 1;
    for (; text[at] && text[at] != '>'; ++at) {
        char letter = static_cast<char>(text[at] | 0x20);
        if (text[at] == '-') on = false;
        if (letter == 'b') next.bold = on;
        if (letter == 'u') next.underline = on;
        if (letter == 'i') next.italic = on;
        if (letter == 'c') {
            uint32_t color = ReadValue(text, &at, [&](char c, uint32_t* v) { ColourDigit(c, v, next.baseColor); });
            // "<cFF8000>" gives 0xFFFF8000. A value of 0 keeps the current colour, so "<c000000>"
            // does not turn text black.
            if (color) next.color = color | 0xFF000000;
            // The value has used up the tag to its end; its digits must not be read as style
            // letters such as 'b'.
            break;
        }
        if (letter == 't') {
            uint32_t width = ReadValue(text, &at, [](char c, uint32_t* v) {
                if (c >= '0' && c <= '9') *v = *v * 10 + static_cast<uint32_t>(c - '0');
            });
            if (width) next.tabWidth = static_cast<int32_t>(width);
            break;
        }
    }
    if (!text[at]) return false;
    *state = next;
    *position = at;
    // The position is now that of the '>', and the walker's next step moves past it.
    return true;
}

// ---- Stepping through a text ----

// Moves to the next character that shows, or that moves the pen: tags go into the state on the way, a backslash gives
// the character after it. 0 at the end.
struct TextWalker {
    const char* text;
    GFontTagState* state;
    // Next() steps before it reads, so the first call sees character 0. After it has returned 0 it
    // must not be called again, or it would read beyond the NUL.
    int position = -1;

    uint8_t Next() {
        for (;;) {
            ++position;
            // "\\<" shows a '<' that opens no tag. A backslash at the very end meets the NUL and
            // ends the text.
            if (text[position] == '\\')
                ++position;
            else if (text[position] == '<' && !state->tagsOff && GFont::ParseTag(text, &position, state))
                continue;
            auto c = static_cast<uint8_t>(text[position]);
            // Other control characters and 127 to 129 are passed over; font_Rasterise makes no
            // glyphs for those three either.
            if (c == 0 || c == '\n' || c == '\t' || (c >= 32 && (c < 127 || c > 129))) return c;
        }
    }
};

static const GFontGlyph& GlyphOf(const GFont& font, uint8_t c) {
    return font.data.glyphs[static_cast<size_t>(c < FONT_FIRST ? 0 : c - FONT_FIRST)];   // a tab looks like a space
}
static float Width(const GFontGlyph& glyph) { return (glyph.right - glyph.left) * EDGE; }
static float LineHeight(const GFont& font) { return (font.data.glyphs[0].bottom - font.data.glyphs[0].top) * EDGE; }

// The next cell starts spacingAdjust - 1 texels after this one ends, so with no adjustment
// neighbours overlap by one. The pen is rounded to a whole pixel each time: from 10, a 9 texel
// glyph at scale 1.5 leads to 10 + 13.5 - 1.5 = 22.
static float Advance(const GFont& font, float pen, const GFontGlyph& glyph, float scale) {
    return std::floor(pen + scale * Width(glyph) + scale * static_cast<float>(font.data.spacingAdjust - 1) + 0.5f);
}

// Goes to the next stop even from a stop: with a width of 40, both 40 and 50 lead to 80. The width
// must be above 0, which callers check first.
static float NextTab(float pen, int tabWidth) {
    auto step = static_cast<float>(tabWidth);
    return (std::floor(pen / step) + 1) * step;
}

// ---- Measuring ----

int GFont::GetCharSize(uint8_t character, int* width, int* height) const {
    // A tab reports the tab width unscaled. Control characters give -1 with both sizes set to 0.
    if (!width || !height) return -1;
    *width = *height = 0;
    if (character < FONT_FIRST && character != '\t') return -1;
    *width =
        character == '\t' && tabWidth > 0
            ? tabWidth
            : WholePixels(std::floor((Width(GlyphOf(*this, character)) + static_cast<float>(data.spacingAdjust - 1)) *
                                         data.scaleFactor +
                                     0.5f));
    *height = WholePixels(LineHeight(*this) * data.scaleFactor);
    return 0;
}

int GFont::GetGlyphGap() const {
    return WholePixels(static_cast<float>(data.spacingAdjust - 1) * data.scaleFactor) + 1;
}

// The widest line, at `scale` pixels a texel.
static int MeasureWidth(const GFont& font, const char* text, float scale, const GFontTagState* state, int* lines) {
    // Works on a copy, so tags met while measuring do not change the caller's state.
    GFontTagState tags = state ? *state : GFontTagState();
    TextWalker walker{text, &tags};
    float pen = 0, widest = 0;
    while (uint8_t c = walker.Next()) {
        if (c == '\n') {
            pen = 0;
            ++*lines;
        } else if (c == '\t' && font.tabWidth > 0) {
            // The tab does not widen the line by itself; only a glyph after it does.
            pen = NextTab(pen, font.tabWidth);
        } else {
            pen = Advance(font, pen, GlyphOf(font, c), scale);
            widest = std::max(widest, pen);
        }
    }
    // The pen stands where a further glyph would start, so the last gap is taken out again. Two
    // glyphs of 10 texels at scale 1 without adjustment leave the pen at 18, and the text is 19
    // wide.
    return widest > 0 ? WholePixels(widest - scale * static_cast<float>(font.data.spacingAdjust - 1)) : 0;
}

// Height counts newlines, not glyphs: an empty text is one line high, and a newline at the end
// adds a line here.
int GFont::MeasureText(const char* text, int* width, int* height, float xScale, float yScale,
                       const GFontTagState* state) const {
    if (!text || !width || !height) return -1;
    int lines = 1;
    *width = MeasureWidth(*this, text, data.scaleFactor * xScale, state, &lines);
    *height = WholePixels(LineHeight(*this) * static_cast<float>(lines) * data.scaleFactor * yScale);
    return 0;
}

// ---- Laying out ----

// Cuts a text into lines, without their carriage returns. A newline at the end gives no empty last line.
struct GFontLineReader {
    const char* text;
    std::string* line;   // keeps its capacity from call to call

    // False only at the end of the text. An empty line between two newlines is true with an empty
    // string, so it still takes up its height.
    bool ReadLine() {
        line->clear();
        if (!*text) return false;
        for (; *text && *text != '\n'; ++text)
            if (*text != '\r') line->push_back(*text);
        if (*text) ++text;
        return true;
    }
};

struct TextLayout {
    const GFont& font;
    float x, y;
    float xScale, yScale;   // pixels a texel
    uint32_t flags;
};

// Calls emit(glyph, pen, top, position in the line) for every glyph of the text, whatever its page.
template <typename Emit> static void LayOut(const TextLayout& at, const char* text, GFontTagState* state, Emit emit) {
    // One buffer serves all calls, so emit must not lay out another text, and two threads must not
    // be in here at once.
    static std::string line;
    float top = at.y;
    for (GFontLineReader reader{text, &line}; reader.ReadLine(); top += LineHeight(at.font) * at.yScale) {
        float pen = at.x;
        if (at.flags & (TEXT_CENTRED | TEXT_RIGHT)) {
            int lines = 1;
            // Each line is aligned by itself. It is measured in whole texels and then scaled: 100
            // texels at 1.5 are 150 pixels, so a centred line starts 75 left of x and a
            // right-aligned one 150.
            float width = static_cast<float>(MeasureWidth(at.font, line.c_str(), 1, state, &lines)) * at.xScale;
            pen -= at.flags & TEXT_CENTRED ? width / 2 : width;
        }
        TextWalker walker{line.c_str(), state};
        while (uint8_t c = walker.Next()) {
            if (c == '\t' && state->tabWidth > 0) {
                // Stops count from x, not from the screen's edge: with x 100 and a width of 40, a
                // pen at 150 goes to 180. Centred and right-aligned lines start left of x, and
                // there the tab leads to x itself.
                pen = pen < at.x ? at.x : at.x + NextTab(pen - at.x, state->tabWidth);
                continue;
            }
            const GFontGlyph& glyph = GlyphOf(at.font, c);
            // The position is an index into the line, counting tags and backslashes but no
            // carriage returns, and starts again at 0 on each line.
            emit(glyph, pen, top, walker.position);
            pen = Advance(at.font, pen, glyph, at.xScale);
        }
    }
}

// A given state carries on from an earlier text, and then `color` is not used. Flags can only
// switch things on.
static GFontTagState StartState(const GFont& font, uint32_t color, uint32_t flags, const GFontTagState* given) {
    GFontTagState state = given ? *given : GFontTagState{false, false, false, false, color, color, font.tabWidth};
    if (flags & TEXT_TAGS_OFF) state.tagsOff = true;
    if (flags & TEXT_BOLD) state.bold = true;
    if (flags & TEXT_ITALIC) state.italic = true;
    if (flags & TEXT_UNDERLINED) state.underline = true;
    return state;
}

// ---- Drawing on the device ----

// Vertices wait here until there are enough for one draw call. Both are empty between texts.
template <int SIZE> struct TextBatch {
    GhwVertex2D vertices[SIZE];
    int count = 0;

    // Does not check for room: the caller flushes as soon as IsFull() says so. That tests for the
    // exact size, so SIZE must be a multiple of the vertices added between two checks, 6 for a
    // glyph and 2 for a line.
    void Add(float x, float y, float z, uint32_t color, float u = 0, float v = 0) {
        vertices[count++] = {x, y, z, 1, color, 0, u, v, 0, 0};
    }
    void Flush(GMaterial* material, uint32_t extraFlags, uint32_t type) {
        if (count == 0) return;
        Ghw::SelectMaterial2(material, extraFlags);
        Ghw::DrawPrimitive(type, vertices, count);
        count = 0;
    }
    bool IsFull() const { return count == SIZE; }
};

static TextBatch<384> glyphBatch;   // 64 glyphs
static TextBatch<128> lineBatch;    // 64 underlines

// Makes two triangles with the same winding. Italic shifts the top right and the bottom left by an
// eighth of the height each, 4 pixels at a height of 32, and leaves the width as it is.
static void AddGlyph(const GFontGlyph& glyph, float pen, float top, float width, float height, float z,
                     const GFontTagState& state) {
    // Half a pixel up and left, so that texels lie on pixels; half a texel more below, as tall as the quad.
    float slant = state.italic ? height / 8 : 0, left = pen - 0.5f, right = left + width;
    float bottom = top + height - 0.5f, vBottom = glyph.bottom + 0.5f / EDGE;
    top -= 0.5f;
    auto add = [&](float x, float y, float u, float v) { glyphBatch.Add(x, y, z, state.color, u, v); };
    add(left - slant, bottom, glyph.left, vBottom);
    add(left + slant, top, glyph.left, glyph.top);
    add(right - slant, bottom, glyph.right, vBottom);
    add(right + slant, top, glyph.right, glyph.top);
    add(right - slant, bottom, glyph.right, vBottom);
    add(left + slant, top, glyph.left, glyph.top);
}

// Lines have no texture that would double them as it does the glyphs' colour.
static uint32_t Doubled(uint32_t color) {
    // Alpha stays, and each colour channel stops at 255: 0xFF804020 becomes 0xFFFF8040.
    uint32_t result = color & 0xFF000000;
    for (int shift : {0, 8, 16}) result |= std::min((color >> shift & 0xFF) * 2, 0xFFu) << shift;
    return result;
}

// Lays the whole text out once for every page and draws only that page's glyphs, so that a batch
// needs just one material. The caller's state is read at the start and written at the end, so a
// following text can go on with it.
int GFont::DrawText(float x, float y, uint32_t color, const char* text, float xScale, float yScale, uint32_t flags,
                    float z, GFontTagState* state, int caret) {
    if (!Ghw::GetDevice() || !text) return -1;
    const GFontTagState start = StartState(*this, color, flags, state);
    uint32_t extraFlags = MODE_NO_DEPTH_WRITE;
    if (!(flags & TEXT_DEPTH_TEST)) extraFlags |= MODE_NO_DEPTH_TEST;
    TextLayout layout{*this, x, y, xScale * data.scaleFactor, yScale * data.scaleFactor, flags};
    auto flushLines = [] { lineBatch.Flush(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL, PT_LINELIST); };

    GFontTagState now = start;
    for (int page = 0; page < pageCount; ++page) {
        // Every page replays the tags from the beginning; otherwise it would start with the styles
        // that the last one ended with.
        now = start;
        LayOut(layout, text, &now, [&](const GFontGlyph& glyph, float pen, float top, int position) {
            // LayOut moves the pen after this returns, so glyphs of other pages still keep their
            // space.
            if (glyph.page != page) return;
            float width = Width(glyph) * layout.xScale;
            float height = ((glyph.bottom - glyph.top) * EDGE + 0.5f) * layout.yScale;
            // Bold is the same glyph again, one screen pixel to the right. The advance does not
            // grow, so bold text measures the same.
            for (int pass = 0; pass <= now.bold; ++pass) {
                AddGlyph(glyph, pen + static_cast<float>(pass), top, width, height, z, now);
                if (glyphBatch.IsFull()) glyphBatch.Flush(material[page], extraFlags, PT_TRIANGLELIST);
                // The glyph at the caret's position gets a line even without underlining.
                if (!now.underline && position != caret) continue;
                for (float end : {0.0f, width})
                    lineBatch.Add(pen - 0.5f + end, top + height - 1.5f, z, Doubled(now.color));
                if (lineBatch.IsFull()) flushLines();
            }
        });
        // What is left must go out before the material changes with the page, and before the next
        // text uses the shared batches.
        glyphBatch.Flush(material[page], extraFlags, PT_TRIANGLELIST);
        flushLines();
    }
    if (state) *state = now;
    return 0;
}

// ---- Drawing into memory ----

static void FillRow(const PixelTarget& target, int x, int y, int count, uint32_t color) {
    // Cut to the target on all sides: 10 pixels from x = -3 fill columns 0 to 6.
    if (y < 0 || y >= target.height) return;
    int end = std::min(x + count, target.width);
    for (int i = std::max(x, 0); i < end; ++i)
        target.pixels[static_cast<std::ptrdiff_t>(y) * target.stride + i] = color;
}

// Draws one texel to a pixel, tinted by the colour and blended by the page's alpha. A glyph whose
// page is not held in data.pages draws nothing.
void GFont::BlitGlyph(int x, int y, uint32_t color, const GFontGlyph& glyph) {
    if (glyph.page < 0 || glyph.page >= static_cast<int>(data.pages.size()) || !target.pixels) return;
    const FontPage& page = data.pages[static_cast<size_t>(glyph.page)];
    int left = WholePixels(glyph.left * EDGE), top = WholePixels(glyph.top * EDGE);
    int width = WholePixels(Width(glyph)), height = WholePixels((glyph.bottom - glyph.top) * EDGE);
    uint32_t red = color >> 16 & 0xFF, green = color >> 8 & 0xFF, blue = color & 0xFF;
    // Starting at -y skips the rows above the target: y = -3 begins with row 3. One row below the
    // cell is drawn too, unless the page ends there.
    for (int row = std::max(0, -y); row <= height && top + row < FONT_PAGE_EDGE && y + row < target.height; ++row)
        for (int column = std::max(0, -x); column < width && x + column < target.width; ++column) {
            uint32_t from = page[static_cast<size_t>((top + row) * FONT_PAGE_EDGE + left + column)];
            uint32_t& to = target.pixels[static_cast<std::ptrdiff_t>(y + row) * target.stride + x + column];
            // The weights add up to 256, so alpha 0 leaves the pixel's colour exactly as it was.
            // Alpha 255 keeps 1/256 of it: white on black gives 255 * 255 * 255 >> 16 = 253.
            uint32_t alpha = from >> 24, rest = 256 - alpha;
            uint32_t r = ((from >> 16 & 0xFF) * red * alpha + (to >> 16 & 0xFF) * rest * 256) >> 16;
            uint32_t g = ((from >> 8 & 0xFF) * green * alpha + (to >> 8 & 0xFF) * rest * 256) >> 16;
            uint32_t b = (((from & 0xFF) * blue >> 8) * alpha + (to & 0xFF) * rest) >> 8;
            // The target's top byte becomes 0, whatever it held.
            to = r << 16 | g << 8 | b;
        }
}

// Uses neither scaleFactor nor any other scale, so sizes here are the page's own texels. One pass
// is enough, since BlitGlyph finds each glyph's page itself.
int GFont::DrawTextToBuffer(float x, float y, uint32_t color, const char* text, uint32_t flags, GFontTagState* state) {
    if (!text) return 0;
    GFontTagState now = StartState(*this, color, flags, state);
    LayOut({*this, x, y, 1, 1, flags}, text, &now, [&](const GFontGlyph& glyph, float pen, float top, int) {
        for (int pass = 0; pass <= now.bold; ++pass)
            BlitGlyph(WholePixels(pen) + pass, WholePixels(top), now.color, glyph);
        // Drawn after the glyph, as the line lies on the extra row that BlitGlyph fills below the
        // cell.
        if (now.underline)
            FillRow(target, WholePixels(pen), WholePixels(top) + WholePixels((glyph.bottom - glyph.top) * EDGE),
                    WholePixels(Width(glyph)), now.color);
    });
    if (state) *state = now;
    return 0;
}
