// Applying a template: its blocks replace windows of loaded screens and press windows of the active one.
// A download reaches only the online screen, and one window of the host screen.
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include "menu/web/utilities.h"
#include <algorithm>
#include <utility>

static constexpr std::string_view HOST_SCREEN = "MULTI_PLAYER_HOST", HOST_PANEL = "HOSTMNX";

// A template can press a window that opens a template.
static constexpr int MOST_OPENINGS_DEEP = 8;
static constexpr int MOST_OPENINGS = 32;   // in all, from one template on
static constexpr int MOST_PRESSES = 64;    // likewise; each can run hundreds of ACTIONs

static bool IsInHostPanel(const _Window* window) {
    while (window && !name_Same(window->GetName(), HOST_PANEL)) window = window->GetParent();
    return window && name_Same(window->GetScreenName(), HOST_SCREEN);
}

static bool IsInReachOfDownloads(const _Window* window) {
    return name_Same(window->GetScreenName(), ONLINE_SCREEN) || IsInHostPanel(window);
}

bool _GameMenu::MayDownloadReplace(std::string_view screen, std::string_view window, std::string_view parent) const {
    if (name_Same(screen, ONLINE_SCREEN)) return true;
    const GameMenuScreen* host = name_Same(screen, HOST_SCREEN) ? FindScreen(screen) : nullptr;
    if (!host) return false;
    for (const auto& top : host->windows)
        if (const _Window* removed = top->FindChild(window); removed && !IsInHostPanel(removed)) return false;
    return name_Same(window, HOST_PANEL) || IsInHostPanel(FindWindow(screen, parent));
}

// A window of that name in the tree, outside the host panel.
static bool HasOwnWindow(const _Window* tree, std::string_view name) {
    if (name_Same(tree->GetName(), HOST_PANEL)) return false;
    return name_Same(tree->GetName(), name) ||
           std::ranges::any_of(tree->GetChildren(), [&](const _Window* child) { return HasOwnWindow(child, name); });
}

// The host screen's code finds its windows and binds its handlers by name. A download's window of the same name would
// be given the password to show, or would start the game when it is pressed.
static const _Window* FindImpostor(const _Window* built, const GameMenuScreen& host) {
    auto takesName = [&](const auto& top) { return HasOwnWindow(top.get(), built->GetName()); };
    if (built->IsOwned() && !built->GetName().empty() && std::ranges::any_of(host.windows, takesName)) return built;
    for (const _Window* child : built->GetChildren())
        if (const _Window* impostor = FindImpostor(child, host)) return impostor;
    return nullptr;
}

// False: with a line in the log.
bool _GameMenu::MayDownloadKeep(const _Window* built) const {
    if (name_Same(built->GetScreenName(), ONLINE_SCREEN)) return true;
    if (!IsInHostPanel(built)) {
        mnu_ReportFault("a download may only build the window HOSTMNX here");
        return false;
    }
    const _Window* impostor = FindImpostor(built, *FindScreen(HOST_SCREEN));
    if (impostor) mnu_ReportFault("a download may not take the name " + std::string(impostor->GetName()));
    return !impostor;
}

// ---- Fragments ----

_Window* _GameMenu::BuildFragment(const MarkupTree& tree, _Window* parent) {
    PageBuild* build = PageBuild::Current();
    for (const _Window* above = parent; above; above = above->GetParent()) ++build->depth;
    for (const MarkupNode& element : MarkupSiblings{tree.root}) {
        _Window* window = mnu_Is(element, "WINDOW") ? CreateWindowByType(element, parent) : nullptr;
        if (!window) continue;
        mnu_NoteElement(element);
        if (!build->refused && (build->origin == PAGE_LOCAL || MayDownloadKeep(window))) return window;
        window->Destroy();
        break;
    }
    return nullptr;
}

void _GameMenu::PlaceFragment(const MarkupTree& tree, std::string_view screen, std::string_view parent,
                              std::string_view address, PageOrigin origin, int line) {
    _Window* built = nullptr;
    if (_Window* holder = FindWindow(screen, parent)) {
        PageBuild build(address, origin, line);
        build.windows = openings_.windows;
        built = BuildFragment(tree, holder);
        openings_.windows = build.windows;
        openings_.given_up |= build.refused;
    }
    if (!built) return;
    built->SetMenu(this);
    BindHandlers();
    ReloadHotKeys(built->GetScreenName());
    NotifyListeners(MENU_WINDOW_CHANGED, {built->AsEvent(), screen, {}, /*added=*/true});
}

void _GameMenu::LoadPageText(std::string_view text, std::string_view screen, std::string_view parent) {
    constexpr std::string_view SOURCE = "a menu fragment";
    MarkupTree tree;
    {
        PageBuild build(SOURCE, PAGE_LOCAL);
        if (!ParsePage(std::string(text), TEMPLATE_MOST_BYTES, &tree)) return;
    }
    PlaceFragment(tree, screen, parent, SOURCE, PAGE_LOCAL, /*line=*/1);
}

// ---- Blocks ----

// The body is parsed before the old window goes, so that a malformed one leaves it there. No build may be under way
// while listeners run: the windows that they make would count as the template's.
void _GameMenu::ReplaceWindow(std::string_view address, const MenuPageBlock& block, PageOrigin origin) {
    const std::string* screen = block.FindHeader("SCREEN");
    const std::string* name = block.FindHeader("NAME");
    const std::string* parent = block.FindHeader("PARENT");
    if (!screen || !name || !parent) return;

    MarkupTree tree;
    {
        PageBuild build(address, origin, block.line);
        if (origin == PAGE_DOWNLOADED && !MayDownloadReplace(*screen, *name, *parent))
            return mnu_ReportFault("a download may not replace " + *name + " of " + *screen);
        if (!ParsePage(block.body, TEMPLATE_MOST_BYTES, &tree)) return;
    }
    RemoveWindow(*screen, *name);
    PlaceFragment(tree, *screen, *parent, address, origin, block.line);
}

void _GameMenu::ActivateWindow(std::string_view name, PageOrigin origin) {
    _Window* window = FindWindow({}, name);
    if (!window) return;
    if (origin == PAGE_DOWNLOADED && !IsInReachOfDownloads(window))
        return mnu_ReportFault("a download may not press " + std::string(name) + " of " + active_->name);
    if (++openings_.presses > MOST_PRESSES) {
        openings_.given_up = true;
        return mnu_ReportFault("a menu template keeps pressing windows: it is given up");
    }
    window->FireEvent(EVENT_PRESSED, {window, name});
}

// False: the remaining blocks are not applied.
bool _GameMenu::ApplyBlock(std::string_view address, const MenuPageBlock& block, PageOrigin origin) {
    const std::string* action = block.FindHeader("ACTION");
    if (action && name_Same(*action, "REPLACE")) {
        const std::string* type = block.FindHeader("TYPE");
        if (!type) return false;
        if (name_Same(*type, "WINDOW")) ReplaceWindow(address, block, origin);
    }
    for (const MenuVariable& header : block.headers)
        if (name_Same(header.name, "ACTIVATE") && !openings_.given_up) ActivateWindow(header.value, origin);
    return !openings_.given_up;
}

bool _GameMenu::CountOpening() {
    if (openings_.depth == 0) return true;
    if (openings_.given_up) return false;
    openings_.given_up = openings_.depth >= MOST_OPENINGS_DEEP || ++openings_.count > MOST_OPENINGS;
    if (openings_.given_up) mnu_ReportFault("a menu template keeps opening pages: it is given up");
    return !openings_.given_up;
}

int _GameMenu::ApplyPageBlocks(std::string_view address, std::string_view text, const PageBlocks& page,
                               PageOrigin origin) {
    if (!CountOpening()) return MENU_FAILED;
    std::vector<MenuPageBlock> blocks;
    {
        PageBuild build(address, origin);
        if (!mnu_ParseBlocks(text, &blocks) || !mnu_FillBlocks(page, &blocks)) return MENU_FAILED;
    }

    // What the template presses is not the player's doing, even when his click has opened it.
    _Window* const actedOn = std::exchange(mnu_Windows.acted_on, nullptr);
    ++openings_.depth;
    for (const MenuPageBlock& block : blocks)
        if (!ApplyBlock(address, block, origin)) break;
    const bool givenUp = openings_.given_up;
    if (--openings_.depth == 0) openings_ = {};
    mnu_Windows.acted_on = actedOn;
    return givenUp ? MENU_FAILED : MENU_OK;
}

int _GameMenu::OpenPage(std::string_view file, const std::vector<MenuSubstitution>& substitutions, PageOrigin origin) {
    PageBlocks page;
    page.substitutions = substitutions;
    std::string text;
    if (origin == PAGE_DOWNLOADED && !file_IsBareName(file))
        mnu_ReportFault("a download may not name the path " + std::string(file));
    else if (!web_ReadLocalFile(file, &text))
        mnu_ReportFault("the menu template " + std::string(file) + " is missing");
    else
        return ApplyPageBlocks(file, text, page, origin);
    return MENU_FAILED;
}
