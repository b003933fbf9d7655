/*
 * Draws, measures and wraps text through a FontHandle, which pairs a GFont with a scale for each
 * axis. The single-text functions differ in alignment, opacity, scale and coordinates, and all end
 * in Draw. The wrapping ones cut the text with WordWrapper, which measures in unscaled font
 * pixels, and carry one GFontTagState from line to line so that bold or a colour outlasts a break.
 * textDepth is shared by all handles and counts only for calls with FONT_DEPTH.
 */
#include "gfx/text/fonthandle.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include <string>
#include <utility>

static float textDepth = 0.5f;

int font_InitHandle(FontHandle* handle) {
    *handle = {};
    return 0;
}

bool font_Load(std::string_view fileName, FontHandle* handle, uint32_t scale) {
    Bytes file;
    // Without the file the handle has no font and scale 1; drawing and measuring through it then
    // do nothing.
    if (!file_ReadAll(fileName, &file)) {
        *handle = {nullptr, 1, 1};
        return false;
    }
    // The scale is fixed point with 16 bits of fraction: 65536 is 1 and 32768 is 0.5.
    float factor = static_cast<float>(scale) / 65536;
    *handle = {Ghw::CreateFont(), factor, factor};
    // Damage is only logged: the handle keeps its new font and the result is still true.
    if (handle->font->LoadFNT0(file) != 0)
        log_Problem("%.*s: damaged font file", static_cast<int>(fileName.size()), fileName.data());
    return true;
}

int font_Free(FontHandle* handle) {
    Ghw::FreeFont(handle->font);
    // The handle is emptied so that it no longer points at the deleted font. Copies of the handle
    // are not reached by this.
    return font_InitHandle(handle);
}

void font_SetDepth(float z) { textDepth = z; }

void font_SetTabWidth(const FontHandle& handle, int width) {
    if (handle.font) handle.font->SetTabWidth(width);
}

// ---- Single texts ----

// The pages double the colour that they are drawn with.
static uint32_t HalfRange(uint32_t color) { return (color & 0xFF000000) | (color >> 1 & 0x7F7F7F); }
// Lets callers pass a colour without alpha. The Alpha functions leave this out, so that their text
// can be translucent.
static uint32_t Opaque(uint32_t color) { return color | 0xFF000000; }

static int Draw(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options,
                uint32_t alignment, float xFactor = 1, float yFactor = 1) {
    if (!handle.font) return 0;
    uint32_t flags = alignment;
    if (options & FONT_TAGS_OFF) flags |= TEXT_TAGS_OFF;
    if (options & FONT_DEPTH) flags |= TEXT_DEPTH_TEST;
    // HalfRange leaves alpha whole and halves the rest: 0xFFFF8040 becomes 0xFF7F4020. The factors
    // of the call multiply the handle's own scale.
    return handle.font->DrawText(static_cast<float>(x), static_cast<float>(y), HalfRange(color), text,
                                 handle.xScale * xFactor, handle.yScale * yFactor, flags,
                                 options & FONT_DEPTH ? textDepth : 0.5f);
}

int font_DrawText(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    return Draw(handle, x, y, text, Opaque(color), options, 0);
}
int font_DrawTextCentred(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    return Draw(handle, x, y, text, Opaque(color), options, TEXT_CENTRED);
}
int font_DrawTextRight(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    return Draw(handle, x, y, text, Opaque(color), options, TEXT_RIGHT);
}
int font_DrawTextAlpha(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    return Draw(handle, x, y, text, color, options, 0);
}
int font_DrawTextCentredAlpha(const FontHandle& handle, int x, int y, const char* text, uint32_t color,
                              uint32_t options) {
    return Draw(handle, x, y, text, color, options, TEXT_CENTRED);
}
int font_DrawTextRightAlpha(const FontHandle& handle, int x, int y, const char* text, uint32_t color,
                            uint32_t options) {
    return Draw(handle, x, y, text, color, options, TEXT_RIGHT);
}
int font_DrawTextScaled(const FontHandle& handle, int x, int y, const char* text, uint32_t color, float xFactor,
                        float yFactor, uint32_t options) {
    return Draw(handle, x, y, text, Opaque(color), options, 0, xFactor, yFactor);
}
int font_DrawTextCentredScaled(const FontHandle& handle, int x, int y, const char* text, uint32_t color, float xFactor,
                               float yFactor, uint32_t options) {
    return Draw(handle, x, y, text, Opaque(color), options, TEXT_CENTRED, xFactor, yFactor);
}

// Maps a 1024 by 768 grid onto the real screen; adding half the divisor rounds to the nearest
// pixel. On 1920 by 1080, x 100 gives (192000 + 512) / 1024 = 188 and y 100 gives (108000 + 384) /
// 768 = 141. Only the position is mapped, not the size of the text.
static GhwPoint FromVirtual(int x, int y) {
    const GpuPresentation& screen = Ghw::device.presentation;
    return {(x * screen.width + 512) / 1024, (y * screen.height + 384) / 768};
}

int font_PrintF(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    GhwPoint at = FromVirtual(x, y);
    return font_DrawText(handle, at.x, at.y, text, color, options);
}
int font_PrintFCentred(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    GhwPoint at = FromVirtual(x, y);
    return font_DrawTextCentred(handle, at.x, at.y, text, color, options);
}
int font_PrintFRight(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options) {
    GhwPoint at = FromVirtual(x, y);
    return font_DrawTextRight(handle, at.x, at.y, text, color, options);
}

// ---- Measuring ----

static int UnitWidth(const GFont& font, const char* text) {
    int width = 0, height;
    font.MeasureTextUnit(text, &width, &height);
    return width;
}

static int CharWidth(const GFont& font, char character) {
    int width = 0, height;
    font.GetCharSize(static_cast<uint8_t>(character), &width, &height);
    return width;
}

int font_TextWidth(const char* text, const FontHandle& handle) {
    // The fraction is cut off, not rounded: 15 at scale 0.5 gives 7.
    return handle.font ? static_cast<int>(static_cast<float>(UnitWidth(*handle.font, text)) * handle.xScale) : 0;
}

int font_CharHeight(uint8_t character, const FontHandle& handle) {
    int width, height = 0;
    if (handle.font) handle.font->GetCharSize(character, &width, &height);
    return static_cast<int>(static_cast<float>(height) * handle.yScale);
}

int font_MeasureText(const char* text, const FontHandle& handle, int* width, int* height) {
    *width = *height = 0;
    if (handle.font) handle.font->MeasureText(text, width, height, handle.xScale, handle.yScale);
    return *height;
}

// ---- Wrapping ----

int font_FitText(const FontHandle& handle, char* text, int width, int used) {
    if (!handle.font) return 0;
    // Breaks the text inside the caller's buffer, which must be writable: the space at each cut
    // becomes a terminator. The result is the number of lines, and an empty text counts as one.
    for (int lines = 1;; ++lines) {
        if (!*text || UnitWidth(*handle.font, text) < width + used) return lines;
        char* space = nullptr;
        for (char* at = text; *at; ++at) {
            // Noted before the width test, so a space that itself runs over the edge can be the
            // cut.
            if (*at == ' ') space = at;
            used += CharWidth(*handle.font, *at) + 1;
            if (used > width) break;
        }
        // Either the text ran out within the width, or there is no space to cut at; the rest then
        // stays in one piece, however long.
        if (used <= width || !space) return lines;
        *space = '\0';
        text = space + 1;
        used = 2 * CharWidth(*handle.font, ' ');   // lines that go on are indented
    }
}

// Cuts a text into lines that fit a width: at spaces, at carriage returns, and within words that are too long.
class WordWrapper {
public:
    // Works on a copy of the text, because Measure writes into it. The font is held by reference
    // and has to outlive the wrapper.
    WordWrapper(const GFont& font, const char* text) : font_(font), text_(text) {}
    bool AtEnd() const { return atEnd_; }

    // Adds one unit at a time until the line no longer fits, then goes back to the last space. If
    // every character were 1 wide, "one two three" at width 5 would give "one", "two" and "three".
    // Each try measures the whole line again, so that tags count as the font counts them.
    std::string NextLine(int width) {
        const size_t start = next_;
        size_t space = std::string::npos, at = start;
        while (text_[at] && text_[at] != '\r') {
            // Noted before measuring: a space that no longer fits still ends the line and is
            // dropped.
            if (text_[at] == ' ') space = at;
            size_t after = AfterUnit(at);
            if (Measure(start, after) > width) {
                if (space != std::string::npos) break;
                size_t end = at > start ? at : after;   // a line takes at least one character
                atEnd_ = !text_[end];
                // No separator stood here, so nothing is skipped and the next line begins with the
                // character that did not fit.
                return EndLine(start, end, 0);
            }
            at = after;
        }
        // Neither the end nor a carriage return stopped the loop, so the line was too wide and is
        // cut at its last space.
        if (text_[at] && text_[at] != '\r') at = space;
        // A separator that ends the text does not count as the end: "a" and a carriage return give
        // "a" and then an empty line.
        atEnd_ = !text_[at];
        return EndLine(start, at, text_[at] ? 1 : 0);
    }

private:
    // A tag, or a backslash with its character, is not torn.
    size_t AfterUnit(size_t at) const {
        // ParseTag moves the position to the last character of a tag, so one more is the next
        // unit. The state is thrown away, as only the length matters here. A '<' that opens no tag
        // is a plain character.
        int position = static_cast<int>(at);
        GFontTagState state;
        if (text_[at] == '\\' && text_[at + 1]) return at + 2;
        if (text_[at] == '<' && GFont::ParseTag(text_.c_str(), &position, &state)) at = static_cast<size_t>(position);
        return at + 1;
    }
    int Measure(size_t start, size_t end) {
        // Ends the string at this point for a moment, so that the font measures just the piece,
        // then puts the character back. The end may equal the string's size, where writing a
        // terminator is allowed.
        char next = std::exchange(text_[end], '\0');
        int width = UnitWidth(font_, &text_[start]);
        text_[end] = next;
        return width;
    }
    std::string EndLine(size_t start, size_t end, size_t skip) {
        next_ = end + skip;
        // A line feed right after the separator goes with it, so that a carriage return and line
        // feed make one break. By itself a line feed breaks nothing.
        if (skip && text_[next_] == '\n') ++next_;
        return text_.substr(start, end - start);
    }

    const GFont& font_;
    std::string text_;
    size_t next_ = 0;
    bool atEnd_ = false;
};

struct Aligned {
    int x;
    uint32_t flags;
};
// Gives the x that the draw flags refer to: the middle for 4, the right edge for 5, and the left
// edge for any other value. Left 100 and right 301 have their middle at 100 + (201 >> 1) = 200.
static Aligned Align(int left, int right, int alignment) {
    if (alignment == 4) return {left + ((right - left) >> 1), TEXT_CENTRED};
    if (alignment == 5) return {right, TEXT_RIGHT};
    return {left, 0};
}

// Returns 0 when the text is finished or cannot be drawn, else the number of the next line, which
// can be passed as firstLine to go on from there.
int font_DrawWrapped(const char* text, const FontHandle& handle, int left, int top, int right, int bottom,
                     int alignment, uint32_t color, int firstLine) {
    if (!text || !handle.font) return 0;
    // The box is turned into font pixels for the wrapper: 300 pixels at scale 0.5 hold 600.
    int width = static_cast<int>(static_cast<float>(right - left) / handle.xScale);
    if (width <= 0) return 0;
    int lineHeight = font_CharHeight('I', handle), y = top;
    GFontTagState state;
    // Halved here because these lines go straight to GFont::DrawText and not through Draw.
    state.color = state.baseColor = HalfRange(color);
    state.tabWidth = handle.font->tabWidth;
    Aligned at = Align(left, right, alignment);

    WordWrapper lines(*handle.font, text);
    for (int n = 0;;) {
        std::string line = lines.NextLine(width);
        // Skipped lines are cut like the others, so that line numbers agree between calls, but
        // they take up no height.
        if (n >= firstLine) {
            if (!line.empty())
                handle.font->DrawText(static_cast<float>(at.x), static_cast<float>(y), state.color, line.c_str(),
                                      handle.xScale, handle.yScale, at.flags, 0.5f, &state);
            y += line.empty() ? lineHeight >> 1 : lineHeight;
        }
        ++n;
        // Tested before the bottom, so a text that ends on the last line that fits gives 0 and
        // asks for no further page.
        if (lines.AtEnd()) return 0;
        // Looks ahead by a full line. With top 0, bottom 50 and lines of 20, y is 40 after two
        // lines, and 60 > 50 returns 2. Equal top and bottom mean no lower limit.
        if (top != bottom && y + lineHeight > bottom) return n;
    }
}

// Wraps as font_DrawWrapped does, but unscaled and into the font's own pixel target. The colour is
// used as it comes, so it must already be in half range.
int font_DrawWrappedEx(const char* text, GFont* font, int left, int top, int right, int bottom, int alignment,
                       uint32_t color, int firstLine, bool indentFirst, bool indentOthers) {
    if (!text || !font || right <= left) return 0;
    int charWidth, lineHeight = 0, y = top;
    font->GetCharSize('I', &charWidth, &lineHeight);
    GFontTagState state;
    state.color = state.baseColor = color;
    state.tabWidth = font->tabWidth;
    const Aligned at = Align(left, right, alignment);
    const int firstIndent = indentFirst ? font->tabWidth : 0, otherIndent = indentOthers ? font->tabWidth : 0;

    int indent = firstIndent, lastX = left;   // a line of tags only takes the place of the last line that showed
    WordWrapper lines(*font, text);
    for (int n = 0;;) {
        // The indent takes room from the line, so it has to be known before the line is cut.
        std::string line = lines.NextLine(right - left - indent);
        bool shows = UnitWidth(*font, line.c_str()) > 0;
        if (shows) lastX = at.x;
        if (n >= firstLine) {
            // A line of tags alone is drawn too, since drawing is what carries its tags into the
            // state for later lines.
            if (!line.empty())
                font->DrawTextToBuffer(static_cast<float>(lastX + indent), static_cast<float>(y), state.color,
                                       line.c_str(), shows ? at.flags : 0, &state);
            y += shows ? lineHeight : lineHeight >> 1;
        }
        // Only a line that shows nothing brings the first indent back; after a carriage return
        // alone the next line gets the other one.
        indent = shows ? otherIndent : firstIndent;   // skipped lines too, so that they break where they did before
        ++n;
        if (lines.AtEnd()) return 0;
        if (top != bottom && y + lineHeight > bottom) return n;
    }
}
