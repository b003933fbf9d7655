#include "menu/cache/fonts.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "gfx/text/font.h"
#include "menu/cache/caches.h"
#include <algorithm>

struct FontEntry {
    std::string file;
    GFont* font;   // null after a flush
};
static std::vector<FontEntry> fonts;

static GFont* ReadFont(const std::string& file) {
    if (mnu_IsMissing("font", file)) return nullptr;
    Bytes bytes;
    GFont* font = Ghw::CreateFont();
    if (file_ReadAll(file, &bytes) && Ghw::LoadFontFNT0(font, bytes) == 0) return font;
    Ghw::FreeFont(font);
    mnu_ReportMissing("font", file);
    return nullptr;
}

bool FontCache_Ensure(int handle) {
    if (handle < 1 || handle > static_cast<int>(fonts.size())) return false;
    FontEntry& entry = fonts[static_cast<size_t>(handle - 1)];
    if (!entry.font) entry.font = ReadFont(entry.file);
    return entry.font;
}

int FontCache_Load(std::string_view name) {
    const std::string file = mnu_ReplaceExtension(name, "fnt");
    for (size_t i = 0; i < fonts.size(); ++i)
        if (name_Same(fonts[i].file, file)) return static_cast<int>(i) + 1;
    GFont* font = ReadFont(file);
    if (!font) return 0;
    fonts.push_back({file, font});
    return static_cast<int>(fonts.size());
}

void FontCache_Flush() {
    for (FontEntry& entry : fonts) {
        Ghw::FreeFont(entry.font);
        entry.font = nullptr;
    }
}

void FontCache_Destroy() {
    FontCache_Flush();
    fonts.clear();
}

// ---- One font at one scale: everything in pixels ----

static float narrowing = 1;   // of all letters, also where the grid measures them

void FontCache_SetScreen(MenuScale scale) {
    constexpr float WIDEST = 4.0f / 3;   // pixels of a grid unit across for one down, at 16:9
    narrowing = scale.x > scale.y * WIDEST ? scale.y * WIDEST / scale.x : 1;
}

static MenuScale Narrowed(MenuScale scale) { return {scale.x * narrowing, scale.y}; }

namespace {

struct TextLine {
    size_t begin, end;
};

class Pen {
public:
    Pen(int handle, MenuScale scale, uint32_t flags)
        : font_(FontCache_Ensure(handle) ? fonts[static_cast<size_t>(handle - 1)].font : nullptr),
          scale_(Narrowed(scale)), plain_(flags & MENU_TEXT_PLAIN) {}
    explicit Pen(const MenuTextStyle& style) : Pen(style.font, style.scale, style.flags) {
        tags_.color = tags_.baseColor = style.flags & MENU_TEXT_ALPHA ? style.color : style.color | 0xFF000000;
    }

    bool HasFont() const { return font_; }

    MenuSize Measure(std::string_view text) const {
        MenuSize size;
        font_->MeasureText(ForFont(text), &size.width, &size.height, scale_.x, scale_.y);
        return size;
    }

    // Where the character after the text begins. A measure leaves out the gap behind the last one.
    int Advance(std::string_view text) const { return Measure(std::string(text) + "_").width - Measure("_").width; }

    // Of what the font takes as one: a character, a backslash with the next, or a tag.
    size_t UnitLength(std::string_view text) const {
        if (plain_) return 1;
        if (text[0] == '\\') return std::min<size_t>(2, text.size());
        size_t end = text[0] == '<' ? text.substr(0, LONGEST_TAG).find('>') : text.npos;
        return end == text.npos ? 1 : end + 1;
    }

    // Tags hold from one call to the next.
    void Draw(std::string_view text, MenuPoint at, float stretch = 1) {
        font_->DrawText(static_cast<float>(at.x), static_cast<float>(at.y), tags_.color, ForFont(text),
                        scale_.x * stretch, scale_.y, 0, 0, &tags_);
    }

    void TakeTags(std::string_view text) {
        for (; !plain_ && !text.empty(); text.remove_prefix(UnitLength(text))) {
            int position = 0;
            if (text[0] == '<') GFont::ParseTag(ForFont(text.substr(0, UnitLength(text))), &position, &tags_);
        }
    }

    std::vector<TextLine> Wrap(std::string_view text, int width) const {
        std::vector<TextLine> lines;
        size_t begin = 0, afterBlank = 0;
        int used = 0, usedAtBlank = 0;
        for (size_t at = 0; at < text.size();) {
            const std::string_view unit = text.substr(at, UnitLength(text.substr(at)));
            const int advance = AdvanceOf(unit);
            if (unit == "\n") {
                lines.push_back({begin, at});
                begin = ++at;
                used = 0;
            } else if (advance > 0 && used + advance > width && at > begin && unit != " ") {
                const bool atBlank = afterBlank > begin;
                lines.push_back({begin, atBlank ? afterBlank : at});
                begin = lines.back().end;
                used = atBlank ? used - usedAtBlank : 0;
            } else {
                at += unit.size();
                used += advance;
                if (unit != " ") continue;
                afterBlank = at;
                usedAtBlank = used;
            }
        }
        lines.push_back({begin, text.size()});
        return lines;
    }

private:
    static constexpr size_t LONGEST_TAG = 256;

    // Valid until the next call. Plain text gets a backslash before what the font would take as its own.
    const char* ForFont(std::string_view text) const {
        static std::string buffer;
        if (!plain_) return buffer.assign(text).c_str();
        buffer.clear();
        for (char c : text) {
            if (c == '\\' || c == '<') buffer += '\\';
            buffer += c;
        }
        return buffer.c_str();
    }

    int AdvanceOf(std::string_view unit) const {
        if (unit == "\n") return 0;
        if (unit.size() > 1) return Advance(unit);
        int& known = advances_[static_cast<uint8_t>(unit[0])];
        if (known == 0) known = Advance(unit);
        return known;
    }

    GFont* font_;
    MenuScale scale_;
    bool plain_;
    GFontTagState tags_;
    mutable int advances_[256] = {};   // of single characters, as they are met
};

}   // namespace

// ---- One line ----

std::string FontCache_Plain(std::string_view text) { return text_Literal(text); }

MenuSize FontCache_MeasureText(std::string_view text, int handle, uint32_t flags, MenuScale scale) {
    const Pen pen(handle, scale, flags);
    return pen.HasFont() ? pen.Measure(text) : MenuSize{};
}

int FontCache_LineHeight(int handle) { return FontCache_MeasureText("W", handle).height; }

std::string_view FontCache_CutText(std::string_view text, int handle, int width, uint32_t flags) {
    const Pen pen(handle, {}, flags);
    if (!pen.HasFont()) return text;
    std::vector<size_t> ends;
    for (size_t at = 0; at < text.size();) ends.push_back(at += pen.UnitLength(text.substr(at)));
    auto tooWide = std::partition_point(ends.begin(), ends.end(),
                                        [&](size_t end) { return pen.Measure(text.substr(0, end)).width < width; });
    return text.substr(0, tooWide == ends.begin() ? 0 : tooWide[-1]);
}

static int JustifiedStart(const Pen& pen, std::string_view text, int x, MenuJustify justify) {
    if (justify == JUSTIFY_LEFT) return x;
    const int width = pen.Measure(text).width;
    return x - (justify == JUSTIFY_CENTER ? width / 2 : width);
}

static void DrawUnderline(Pen* pen, std::string_view text, MenuPoint start, size_t index) {
    const std::string_view marked = index < text.size() ? text.substr(index, pen->UnitLength(text.substr(index))) : "_";
    const float stretch =
        static_cast<float>(pen->Measure(marked).width) / static_cast<float>(std::max(pen->Measure("_").width, 1));
    pen->Draw("_", {start.x + pen->Advance(text.substr(0, index)), start.y}, stretch);
}

void FontCache_DrawText(std::string_view text, const MenuTextStyle& style, MenuPoint at) {
    FontCache_DrawTextInRect(text, style, at);
}

void FontCache_DrawTextInRect(std::string_view text, const MenuTextStyle& style, MenuPoint at, MenuJustify justify,
                              int caret) {
    Pen pen(style);
    if (!pen.HasFont()) return;
    MenuPoint start = style.scale.ToScreen(at);
    start.x = JustifiedStart(pen, text, start.x, justify);
    pen.Draw(text, start);
    if (caret >= 0 && static_cast<size_t>(caret) <= text.size())
        DrawUnderline(&pen, text, start, static_cast<size_t>(caret));
}

// ---- Wrapped ----

static MenuPoint PixelLimits(MenuSize size, MenuScale scale) {
    constexpr int NO_LIMIT = 65536;
    return scale.ToScreen(MenuPoint{size.width ? size.width : NO_LIMIT, size.height ? size.height : NO_LIMIT});
}

void FontCache_DrawTextWrapped(std::string_view text, const MenuTextStyle& style, const MenuTextBox& box) {
    Pen pen(style);
    if (!pen.HasFont()) return;
    const MenuPoint limit = PixelLimits(box.size, style.scale), origin = style.scale.ToScreen(box.at);
    const int lineHeight = pen.Measure("W").height;
    const std::vector<TextLine> lines = pen.Wrap(text, limit.x);
    const size_t first = std::min(static_cast<size_t>(std::max(box.first_line, 0)), lines.size() - 1);
    pen.TakeTags(text.substr(0, lines[first].begin));

    int down = 0;
    for (size_t i = first; i < lines.size(); ++i, down += lineHeight) {
        if ((style.flags & MENU_TEXT_STOP_AT_HEIGHT) && i > first && down + lineHeight > limit.y) break;
        const std::string_view line = text.substr(lines[i].begin, lines[i].end - lines[i].begin);
        const MenuPoint start{JustifiedStart(pen, line, origin.x, box.justify), origin.y + down};
        pen.Draw(line, start);

        const auto caret = static_cast<size_t>(box.caret);
        const size_t next = i + 1 < lines.size() ? lines[i + 1].begin : text.size() + 1;
        if (box.caret < 0 || caret < lines[i].begin || caret >= next) continue;
        const int caretX = start.x + pen.Advance(line.substr(0, caret - lines[i].begin));
        pen.Draw("|", {caretX - pen.Measure("|").width / 2, start.y});
    }
}

MenuLineCount FontCache_CountLines(std::string_view text, const MenuTextStyle& style, MenuSize size) {
    const Pen pen(style);
    if (!pen.HasFont()) return {};
    const MenuPoint limit = PixelLimits(size, style.scale);
    const auto total = static_cast<int>(pen.Wrap(text, limit.x).size());
    return {std::clamp(limit.y / std::max(pen.Measure("W").height, 1), 0, total), total};
}
