#include "menu/core/factory.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/browser/globaltable.h"
#include "menu/browser/gopher.h"
#include "menu/browser/lanlist.h"
#include "menu/core/elements.h"
#include "menu/web/client.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/buttons/radioedit.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/table/table.h"
#include "menu/widgets/text/marquee.h"
#include "menu/widgets/text/multiedit.h"

// ---- Whose page it is ----

bool PageOrigin::IsStranger() const { return is_download && !web_IsOfService(site); }

bool PageOrigin::Shares(const PageOrigin& other) const {
    if (!IsStranger() && !other.IsStranger()) return true;
    return is_download == other.is_download && name_Same(site, other.site);
}

// ---- The page that is being built ----

static PageBuild* currentBuild;

PageBuild::PageBuild(std::string_view fileName, const PageOrigin& pageOrigin, int firstLine)
    : file(fileName), origin(pageOrigin), first_line(firstLine), outer_(currentBuild) {
    currentBuild = this;
}

PageBuild::~PageBuild() { currentBuild = outer_; }

PageBuild* PageBuild::Current() { return currentBuild; }

void mnu_NoteElement(const MarkupNode& element) {
    if (currentBuild) currentBuild->line = element.line;
}

void mnu_ReportFault(std::string_view what) {
    constexpr size_t LONGEST_LINE = 300;
    std::string place;
    if (const PageBuild* build = currentBuild)
        place = text_Format("%.100s, line %d: ", build->file.c_str(), build->first_line + build->line - 1);
    log_Problem("%s", text_Printable(place + std::string(what.substr(0, LONGEST_LINE))).c_str());
}

void mnu_ReportFault(const MarkupNode& element, std::string_view what) {
    mnu_NoteElement(element);
    mnu_ReportFault(what);
}

template <typename Class> static _Window* Make() { return new Class; }

// Any other TYPE makes a plain window.
static constexpr struct {
    std::string_view type;
    _Window* (*make)();
} WINDOW_CLASSES[] = {
    {"STATIC", Make<_StaticWnd>},        {"BUTTON", Make<_ButtonWnd>},       {"SCROLL", Make<_ScrollWnd>},
    {"RADIO", Make<_RadioWnd>},          {"LIST", Make<_ListWnd>},           {"EDIT", Make<_EditWnd>},
    {"MULTILINE_EDIT", Make<_MEditWnd>}, {"SPINLIST", Make<_SpinListWnd>},   {"CHECKBOX", Make<_CheckWnd>},
    {"TABLE", Make<_TableWnd>},          {"RADIOEDIT", Make<_RadioEditWnd>}, {"MARQUEE_WND", Make<_MarqueeWnd>},
    {"COMBOBOX", Make<_ComboWnd>},       {"LAN_LIST", Make<_LanWnd>},        {"GLB_TABLE", Make<_GLBTableWnd>},
    {"GOPHER", Make<_GopherWnd>},
};

static _Window* MakeWindow(std::string_view type) {
    for (const auto& windowClass : WINDOW_CLASSES)
        if (name_Same(windowClass.type, type)) return windowClass.make();
    return new _Window;
}

static bool IsWithinLimits(PageBuild* build, const MarkupNode& element) {
    if (build->refused) return false;
    if (build->depth >= MENU_MOST_DEPTH)
        mnu_ReportFault(element, text_Format("windows are nested more than %d deep", MENU_MOST_DEPTH));
    else if (build->windows >= MENU_MOST_WINDOWS)
        mnu_ReportFault(element, text_Format("more than %d windows", MENU_MOST_WINDOWS));
    else
        return true;
    build->refused = true;
    return false;
}

bool mnu_CountPart(const MarkupNode& element) {
    if (!currentBuild) return true;
    if (!IsWithinLimits(currentBuild, element)) return false;
    ++currentBuild->windows;
    return true;
}

_Window* CreateWindowByType(const MarkupNode& element, _Window* parent) {
    std::optional<PageBuild> ownBuild;
    if (!currentBuild) ownBuild.emplace("a menu window", PAGE_LOCAL);
    PageBuild* build = currentBuild;

    std::optional<std::string> type = mnu_Attribute(element, "TYPE");
    if (!element.firstChild || !type || !IsWithinLimits(build, element)) return nullptr;
    _Window* window = MakeWindow(*type);
    ++build->windows;
    ++build->depth;
    window->Create("", parent, {}, &element);
    --build->depth;
    return window;
}
