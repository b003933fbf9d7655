/*
 * Reads a credits file into a list of texts and pictures and rolls them up the window. LoadCredits
 * gives each entry a fixed offset through AddLine, while ReadCommand changes the style for later
 * texts or adds a picture. Draw then only moves rolled_ on and places each entry at the window's
 * bottom, less rolled_, plus its offset. As the step is taken in drawing, the roll stands still
 * while the window is hidden.
 */
#include "menu/widgets/text/marquee.h"
#include "core/text/cfg.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include <algorithm>
#include <cstdlib>

static constexpr int FADE_UNITS = 50, RIGHT_MARGIN = 5;
static constexpr float FASTEST = MENU_GRID_HEIGHT;

int _MarqueeWnd::ApplyAttributes(const MarkupNode& element) {
    _Window::ApplyAttributes(element);
    for (const MarkupNode& setting : mnu_Children(element))
        if (mnu_Is(setting, "DATASOURCE")) LoadCredits(mnu_Text(setting));
    // DrawEntry also draws lines that are only partly inside; this clip cuts them off at the
    // window's edges.
    SetClipRect(GetScreenRect());
    return MENU_OK;
}

// ---- The credits file ----

void _MarqueeWnd::AddLine(CreditEntry entry) {
    entry.offset = next_offset_;
    // A fading picture takes no line of its own. An empty entry moves the offset on but is not
    // stored: with a space of 20, a text, a <CR> and a text lie at 0 and 40.
    if (!entry.fade_at) next_offset_ = mnu_LimitUnits(next_offset_ + vertical_space_);
    if (entry.image || !entry.text.empty()) entries_.push_back(std::move(entry));
}

// Reads the number in front and drops it with its bar: "120|80|logo" gives 120 and leaves
// "80|logo". Without a bar nothing is left.
static int TakeNumber(std::string_view* fields) {
    int number = mnu_LimitUnits(mnu_ParseNumber(*fields));
    size_t bar = fields->find('|');
    fields->remove_prefix(bar == fields->npos ? fields->size() : bar + 1);
    return number;
}

void _MarqueeWnd::ReadCommand(std::string_view command, CreditEntry* style) {
    if (command.empty()) return;
    char letter = name_Lower(command[0]);
    std::string_view rest = command.substr(1);
    if (letter == 'c') style->color = static_cast<uint32_t>(std::strtoul(std::string(rest).c_str(), nullptr, 16));
    if (letter == 'j')
        style->justify = name_Begins(rest, "L")   ? JUSTIFY_LEFT
                         : name_Begins(rest, "R") ? JUSTIFY_RIGHT
                                                  : JUSTIFY_CENTER;
    if (letter != 'i' && letter != 'f') return;

    // Starts from the defaults, so the running colour and justification do not reach pictures.
    CreditEntry picture;
    // Braces make C++ evaluate the calls from left to right, so x is taken before y; parentheses
    // would not promise that.
    if (letter == 'f') picture.fade_at = MenuPoint{TakeNumber(&rest), TakeNumber(&rest)};
    picture.image = LoadImage(rest, DRAW_BLENDED);
    if (picture.image) AddLine(picture);
}

void _MarqueeWnd::LoadCredits(std::string_view file) {
    if (!MayOpenFile(file) || !cfg_LoadDefault(file)) return;
    float rate = 1;
    int centre = MENU_GRID_WIDTH / 2, space = 0;
    cfg_GetLabelItemDefault("ENV", "SCROLL_RATE", /*text=*/nullptr, 0, &rate, CFG_FLOAT, 1);
    cfg_LabelElementDefault("ENV", "CENTER_X", /*text=*/nullptr, 0, &centre);
    cfg_LabelElementDefault("ENV", "VERTICAL_SPACE", /*text=*/nullptr, 0, &space);
    // A rate of 0 or less stops the roll, and none may exceed the grid's height in one frame.
    scroll_rate_ = rate > 0 ? std::min(rate, FASTEST) : 0;
    centre_x_ = mnu_LimitUnits(centre);
    vertical_space_ = mnu_LimitUnits(space);
    next_offset_ = 0;

    CreditEntry style;
    char line[128], font[32];
    bool hasTexts = cfg_FindLabelDefault("TEXT");
    while (hasTexts && cfg_GetItemDefault("TEXT", line, sizeof line, /*out=*/nullptr, CFG_TEXT, 1)) {
        if (name_Same(line, "<CR>")) {
            AddLine({});
        } else if (line[0] == '~') {
            ReadCommand(line + 1, &style);
        } else {
            bool hasFont = cfg_GetNextItemDefault("TEXT", font, sizeof font, /*out=*/nullptr, CFG_TEXT, 2);
            // The font holds for this line only and falls back to 0, whereas colour and
            // justification carry over until the next command.
            style.font = hasFont ? LoadFont(font) : 0;
            style.text = line;
            std::ranges::replace(style.text, '_', ' ');
            std::ranges::replace(style.text, '@', ',');
            AddLine(style);
        }
    }
    cfg_FreeDefault();
}

// ---- The roll ----

static MenuRect ImageAt(int image, int left, int top) {
    return {left, top, left + ImageCache_Width(image), top + ImageCache_Height(image)};
}

void _MarqueeWnd::DrawFadingImage(const CreditEntry& entry, int y) const {
    MenuRect box = GetScreenRect();
    // The picture stays in place, and y, where its line would be in the roll, only sets its
    // strength. That grows over 50 units from either edge: 10 units inside gives an alpha of 51,
    // 50 or more gives 255, and outside nothing is drawn.
    int depth = std::min({y - box.top, box.bottom - y, FADE_UNITS});
    if (depth < 0) return;
    auto alpha = static_cast<uint32_t>(depth * 255 / FADE_UNITS);
    MenuRect place = ImageAt(entry.image, box.left + entry.fade_at->x, box.top + entry.fade_at->y);
    ImageCache_Draw(entry.image, place, scale_, alpha << 24 | (MENU_FULL_BRIGHTNESS & 0xFFFFFF));
}

void _MarqueeWnd::DrawEntry(const CreditEntry& entry, int y) const {
    MenuRect box = GetScreenRect();
    int height = entry.image ? ImageCache_Height(entry.image) : FontCache_LineHeight(entry.font);
    if (y >= box.bottom || y + height <= box.top) return;
    if (entry.image) {
        // Pictures centre on centre_x_ as it stands, without the window's left edge, while texts
        // are anchored to the window.
        int left = centre_x_ - ImageCache_Width(entry.image) / 2;
        return ImageCache_Draw(entry.image, ImageAt(entry.image, left, y), scale_);
    }
    int anchors[] = {box.left, box.left + box.Width() / 2, box.right - RIGHT_MARGIN};   // by MenuJustify
    FontCache_DrawTextInRect(entry.text, {entry.font, entry.color, scale_}, {anchors[entry.justify], y}, entry.justify);
}

void _MarqueeWnd::DrawCredits() {
    if (entries_.empty()) return;
    rolled_ += scroll_rate_;
    // Begins again once the last entry's top has passed the window's top: with an offset of 400
    // and a height of 200, after 600 units.
    if (rolled_ > static_cast<float>(entries_.back().offset + rect_.Height())) rolled_ = 0;
    int start = GetScreenRect().bottom - static_cast<int>(rolled_);
    // Fading pictures go first, so that the rolling lines pass over them.
    for (const CreditEntry& entry : entries_)
        if (entry.fade_at) DrawFadingImage(entry, start + entry.offset);
    for (const CreditEntry& entry : entries_)
        if (!entry.fade_at) DrawEntry(entry, start + entry.offset);
}

void _MarqueeWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    DrawCredits();
    RestoreClip();
    DrawChildren();
}
