// What every window reads from its element. Elements of other names are a subclass's, and are passed over.
#include "core/files/files.h"
#include "core/text/names.h"
#include "menu/cache/caches.h"
#include "menu/core/elements.h"
#include "menu/core/factory.h"
#include "menu/widgets/base/window.h"
#include "platform/desktop/input.h"
#include <algorithm>

// The words of a FLAGS setting: parts of a material's mode word.
static constexpr struct {
    std::string_view name;
    uint32_t value;
} FLAG_NAMES[] = {
    {"STANDARD", DRAW_STANDARD},
    {"STANDARD_TRANSPARENT", DRAW_STANDARD_TRANSPARENT},
    {"AFUNC_BITMASK", 0xF},
    {"ASRC_BITMASK", 0xF0},
    {"COLOR_BITMASK", 0xF00},
    {"AFUNC_NONE", 0x0},
    {"AFUNC_BLEND", 0x1},
    {"AFUNC_SRCCOPY", 0x0},
    {"AFUNC_ADD", 0x2},
    {"AFUNC_SHADE", 0x3},
    {"AFUNC_GLOW", 0x4},
    {"AFUNC_ALPHALIGHT", 0x5},
    {"AFUNC_MULTIPLY", 0x6},
    {"AFUNC_DEST", 0x7},
    {"AFUNC_MULTIPLYDBL", 0x8},
    {"AFUNC_SQR", 0x9},
    {"AFUNC_SQRADD", 0xA},
    {"ASRC_NONE", 0x0},
    {"ASRC_CONSTANT", 0x10},
    {"ASRC_ITERATED", 0x20},
    {"ASRC_TEXTURE", 0x30},
    {"ASRC_TEXTURExCONSTANT", 0x40},
    {"ASRC_TEXTURExITERATED", 0x50},
    {"COLOR_NONE", 0x0},
    {"COLOR_CONSTANT", 0x100},
    {"COLOR_ITERATED", 0x200},
    {"COLOR_ITERATEDxCONSTANT", 0x300},
    {"COLOR_TEXTURE", 0x400},
    {"COLOR_TEXTURExCONSTANT", 0x500},
    {"COLOR_TEXTURExITERATED", 0x600},
    {"COLOR_TEXTURERAMP", 0x700},
    {"COLOR_TEXTUREdpCONSTANT", 0x800},
    {"COLOR_TEXTUREdpITERATED", 0x900},
    {"COLOR2_SQRD", 0x1000},
    {"APPLYSPECULAR", 0x10000},
    {"APPLYFOG", 0x20000},
    {"ALPHATEST", 0x40000},
    {"NATIVE2X", 0x80000},
    {"NOWRITEDEPTH", 0x100000},
    {"NOCHECKDEPTH", 0x200000},
    {"GMAT_OVR_CLAMPUV1", 0x1000000},
    {"GMAT_OVR_CLAMPUV2", 0x2000000},
};

static constexpr const char* STATE_NAMES[WINDOW_STATES] = {"DEFAULT", "DISABLED", "MOUSEOVER", "SELECTED"};

uint32_t _Window::ParseFlagNames(std::string_view names) {
    uint32_t flags = 0;
    while (!names.empty()) {
        const std::string_view name = names.substr(0, names.find_first_of(" \t\r\n,|+"));
        for (const auto& flag : FLAG_NAMES)
            if (name_Same(flag.name, name)) flags |= flag.value;
        names.remove_prefix(std::min(name.size() + 1, names.size()));
    }
    return flags;
}

int _Window::ParseVirtualKey(std::string_view name) {
    if (name_Same(name, "VK_RETURN")) return KEY_ENTER;
    return name_Same(name, "VK_ESCAPE") ? KEY_ESCAPE : 0;
}

// ---- Files and texts that a page names ----

bool _Window::MayOpenFile(std::string_view name) const {
    if (!IsDownloaded() || file_IsBareName(name)) return true;
    mnu_ReportFault("a download may not name the path " + std::string(name));
    return false;
}

int _Window::LoadImage(std::string_view name, uint32_t drawFlags, int frameHeight, uint32_t loadFlags) const {
    const bool isWebAddress = (loadFlags & IMAGE_FROM_ADDRESS) && !name_Begins(name, "file");
    return isWebAddress || MayOpenFile(name) ? ImageCache_Load(name, loadFlags, drawFlags, frameHeight) : 0;
}

int _Window::LoadFont(std::string_view name) const { return MayOpenFile(name) ? FontCache_Load(name) : 0; }

std::string _Window::LookUpText(std::string_view key) const { return mnu_LookupString(GetTextResource(), key); }

std::string _Window::ReadText(const MarkupNode& element) const {
    mnu_NoteElement(element);
    return mnu_AttributeIs(element, "TYPE", "ID") ? LookUpText(mnu_Text(element)) : mnu_Text(element);
}

// ---- Settings ----

std::optional<MenuSize> _Window::ReadAppearance(const MarkupNode& element,
                                                AppearanceState (&states)[WINDOW_STATES]) const {
    mnu_NoteElement(element);
    const int named = mnu_AttributeChoice(element, "STATE", {"DEFAULT", "DISABLED", "MOUSEOVER", "SELECTED"});
    if (named == NO_CHOICE) {
        mnu_ReportFault("an appearance needs a STATE: DEFAULT, DISABLED, MOUSEOVER or SELECTED");
        return std::nullopt;
    }
    AppearanceState& state = states[named];
    state.present = true;
    const int type = mnu_AttributeChoice(element, "TYPE", {"COLOR", "IMAGE", "CUSTOM", "OUTLINE"});
    const uint32_t kind = type == NO_CHOICE ? 0 : 1u << type;
    state.kinds |= kind;
    if (kind == APPEAR_COLOR) state.fill_color = mnu_Color(element);
    if (kind == APPEAR_OUTLINE) state.outline_color = mnu_Color(element);
    if (kind != APPEAR_IMAGE) return MenuSize{};

    const std::optional<std::string> flags = mnu_Attribute(element, "FLAGS");
    const int frameHeight = mnu_LimitUnits(mnu_AttributeNumber(element, "HEIGHT", ONE_FRAME));
    state.image = LoadImage(mnu_Text(element), flags ? ParseFlagNames(*flags) : DRAW_STANDARD_TRANSPARENT, frameHeight);
    state.image_frame = mnu_AttributeNumber(element, "MAP_STATE");
    return MenuSize{ImageCache_Width(state.image), frameHeight > 0 ? frameHeight : ImageCache_Height(state.image)};
}

bool _Window::ReadSound(const MarkupNode& element) {
    const int named = mnu_AttributeChoice(element, "STATE", {"MOUSEIN", "MOUSEOUT", "SELECTED"});
    const std::optional<std::string> trigger = mnu_Attribute(element, "TRIGGER");
    if (named == NO_CHOICE || !trigger) {
        mnu_ReportFault("a SOUND needs a TRIGGER and a STATE: MOUSEIN, MOUSEOUT or SELECTED");
        return false;
    }
    auto& sound = sounds_.states[SOUND_MOUSEIN + named];
    const std::string bank = mnu_Text(element);
    sound.trigger = *trigger;
    if (int opened = MayOpenFile(bank) ? SndCache_Open(bank) : 0) sound.bank = opened;
    return true;
}

void _Window::ReadPosition(const MarkupNode& element) {
    for (const MarkupNode& child : mnu_Children(element)) {
        const int units = mnu_Units(child);
        if (mnu_Is(child, "LEFT") || mnu_Is(child, "ULX")) rect_.left = units;
        if (mnu_Is(child, "TOP") || mnu_Is(child, "ULY")) rect_.top = units;
        if (mnu_Is(child, "RIGHT")) rect_.right = units;
        if (mnu_Is(child, "BOTTOM")) rect_.bottom = units;
        if (mnu_Is(child, "WIDTH")) rect_.right = rect_.left + units;
        if (mnu_Is(child, "HEIGHT")) rect_.bottom = rect_.top + units;
    }
}

void _Window::ReadFont(const MarkupNode& element) {
    MenuFont& font = appearance_.font;
    for (const MarkupNode& child : mnu_Children(element)) {
        mnu_NoteElement(child);
        if (int loaded = mnu_Is(child, "NAME") ? LoadFont(mnu_Text(child)) : 0) font.handle = loaded;
        for (int state = 0; state < WINDOW_STATES; ++state) {
            const std::string name = STATE_NAMES[state];
            if (mnu_Is(child, name + "_FG")) font.colors.foreground[state] = mnu_Color(child);
            if (mnu_Is(child, name + "_BG")) font.colors.background[state] = mnu_Color(child);
        }
    }
}

void _Window::ReadCursor(const MarkupNode& element) {
    const MarkupNode* file = markup_FindChild(&element, "FILE");
    const MarkupNode* flags = markup_FindChild(&element, "FLAGS");
    if (!file) return;
    const std::string name = mnu_Text(*file);   // empty: no pointer shows here
    const uint32_t drawFlags = flags ? ParseFlagNames(mnu_Text(*flags)) : DRAW_STANDARD_TRANSPARENT;
    cursor_ = name.empty() ? 0 : LoadImage(name, drawFlags);
}

void _Window::ReadHotKey(const MarkupNode& element) {
    if (mnu_HasAttribute(element, "VIRTUAL"))
        hot_keys_.push_back({ParseVirtualKey(mnu_Text(element)), HOTKEY_VIRTUAL});
    else
        hot_keys_.push_back({static_cast<uint8_t>(mnu_Text(element)[0]), HOTKEY_CHARACTER});
}

// False: it is malformed, and the reading ends.
bool _Window::ReadSetting(const MarkupNode& setting, MenuSize* largestImage) {
    mnu_NoteElement(setting);
    if (mnu_Is(setting, "APPEARANCE")) {
        const std::optional<MenuSize> image = ReadAppearance(setting, appearance_.states);
        if (!image) return false;
        *largestImage = {std::max(largestImage->width, image->width), std::max(largestImage->height, image->height)};
    }
    if (mnu_Is(setting, "SOUND")) return ReadSound(setting);
    if (mnu_Is(setting, "FRAME")) frame_.Read(setting, *this);
    if (mnu_Is(setting, "POSITION")) ReadPosition(setting);
    if (mnu_Is(setting, "FONT")) ReadFont(setting);
    if (mnu_Is(setting, "TEXT_RSRC") && MayOpenFile(mnu_Text(setting))) text_resource_ = mnu_Text(setting);
    if (mnu_Is(setting, "CURSOR")) ReadCursor(setting);
    if (mnu_Is(setting, "HOTKEY")) ReadHotKey(setting);
    if (mnu_Is(setting, "PRIVATE_DATA")) SetPrivateData(mnu_Text(setting));
    if (mnu_Is(setting, "ACTION")) ReadAction(setting);
    return true;
}

void _Window::ReadAction(const MarkupNode& element) {
    constexpr size_t MOST_ACTIONS = 256;   // a template may press the window a thousand times
    if (actions_.size() < MOST_ACTIONS) AddAction(mnu_ReadAction(element));
}

void _Window::ReadOwnAttributes(const MarkupNode& element) {
    if (std::optional<std::string> name = mnu_Attribute(element, "NAME")) name_ = *name;
    form_ = mnu_AttributeNumber(element, "FORM", form_);
    if (mnu_HasAttribute(element, "HIDDEN")) visible_ = false;
    if (mnu_HasAttribute(element, "DISABLE")) enabled_ = false;
    global_var_ |= mnu_HasAttribute(element, "GLOBAL_VAR");
    draw_frame_ |= mnu_HasAttribute(element, "DRAW_FRAME");
    modal_ |= mnu_HasAttribute(element, "MODAL");
}

int _Window::ApplyAttributes(const MarkupNode& element) {
    ReadOwnAttributes(element);
    MenuSize largestImage;
    for (const MarkupNode& setting : mnu_Children(element))
        if (!ReadSetting(setting, &largestImage)) return MENU_FAILED;

    if (rect_.Height() <= 0) rect_.bottom = rect_.top + largestImage.height;
    if (rect_.Width() <= 0) rect_.right = rect_.left + largestImage.width;
    for (const MarkupNode& child : mnu_Children(element))
        if (mnu_Is(child, "WINDOW")) CreateWindowByType(child, this);
    mnu_NoteElement(element);
    frame_.Build();
    return MENU_OK;
}
