// Applying a template: its blocks replace windows of loaded screens and press windows of the active one.
// A download reaches only the online screen, and one window of the host screen; a stranger's only what they have put
// up.
#include "core/files/files.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include "menu/web/utilities.h"
#include <algorithm>
#include <utility>

// A template can press a window that opens a template.
static constexpr int MOST_OPENINGS_DEEP = 8;
static constexpr int MOST_OPENINGS = 32;   // in all, from one template on
static constexpr int MOST_PRESSES = 64;    // likewise; each can run hundreds of ACTIONs

// Whether it is the window that its screen keeps for downloads, or inside that.
static bool IsInPlace(const _Window* window) {
    const std::string& screen = window->GetScreenName();
    const std::string_view place = name_Same(screen, ONLINE_SCREEN) ? ONLINE_PLACE
                                   : name_Same(screen, HOST_SCREEN) ? HOST_PLACE
                                                                    : std::string_view();
    while (window && !name_Same(window->GetName(), place)) window = window->GetParent();
    return window && !place.empty();
}

static bool MayPress(const PageOrigin& origin, const _Window* window) {
    const bool isInReach = name_Same(window->GetScreenName(), ONLINE_SCREEN) || IsInPlace(window);
    return isInReach && origin.Shares(window->GetOrigin());
}

// The place itself goes to whoever comes next, with all that is in it.
bool _GameMenu::MayDownloadReplace(const PageOrigin& origin, std::string_view screen, std::string_view window,
                                   std::string_view parent) const {
    const bool isOnline = name_Same(screen, ONLINE_SCREEN);
    const bool isForHosts = name_Same(screen, HOST_SCREEN) && !origin.IsStranger();
    const GameMenuScreen* searched = isOnline || isForHosts ? FindScreen(screen) : nullptr;
    if (!searched) return false;
    const bool isPlace = name_Same(window, isOnline ? ONLINE_PLACE : HOST_PLACE);
    auto mayChange = [&](const _Window* found) {
        return IsInPlace(found) && (isPlace || origin.Shares(found->GetOrigin()));
    };
    for (const auto& top : searched->windows)
        if (const _Window* removed = top->FindChild(window); removed && !mayChange(removed)) return false;
    const _Window* holder = FindWindow(screen, parent);
    return isPlace || (holder && mayChange(holder));
}

// A window of that name in the tree, outside the host panel.
static bool HasOwnWindow(const _Window* tree, std::string_view name) {
    if (name_Same(tree->GetName(), HOST_PLACE)) return false;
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
    const bool isOnline = name_Same(built->GetScreenName(), ONLINE_SCREEN);
    if (!IsInPlace(built)) {
        mnu_ReportFault("a download may only build the window " + std::string(isOnline ? ONLINE_PLACE : HOST_PLACE) +
                        " here");
        return false;
    }
    if (isOnline) return true;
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
        if (!build->refused && (!build->origin.is_download || MayDownloadKeep(window))) return window;
        window->Destroy();
        break;
    }
    return nullptr;
}

// The text is parsed before the old window goes, so that a malformed one leaves it there. No build may be under way
// while listeners run: the windows that they make would count as the fragment's.
void _GameMenu::LoadPageText(std::string_view text, std::string_view screen, std::string_view parent,
                             const FragmentSource& source, std::string_view replaced) {
    MarkupTree tree;
    {
        PageBuild build(source.address, source.origin, source.line);
        if (!ParsePage(std::string(text), TEMPLATE_MOST_BYTES, &tree)) return;
    }
    if (!replaced.empty()) RemoveWindow(screen, replaced);

    _Window* built = nullptr;
    if (_Window* holder = FindWindow(screen, parent)) {
        PageBuild build(source.address, source.origin, source.line);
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

// ---- Blocks ----

void _GameMenu::ReplaceWindow(std::string_view address, const MenuPageBlock& block, const PageOrigin& origin) {
    const std::string* screen = block.FindHeader("SCREEN");
    const std::string* name = block.FindHeader("NAME");
    const std::string* parent = block.FindHeader("PARENT");
    if (!screen || !name || !parent) return;
    if (origin.is_download && !MayDownloadReplace(origin, *screen, *name, *parent)) {
        PageBuild build(address, origin, block.line);
        return mnu_ReportFault("a download may not replace " + *name + " of " + *screen);
    }
    LoadPageText(block.body, *screen, *parent, {address, origin, block.line}, *name);
}

void _GameMenu::ActivateWindow(std::string_view name, const PageOrigin& origin) {
    _Window* window = FindWindow({}, name);
    if (!window) return;
    if (origin.is_download && !MayPress(origin, window))
        return mnu_ReportFault("a download may not press " + std::string(name) + " of " + active_->name);
    if (++openings_.presses > MOST_PRESSES) {
        openings_.given_up = true;
        return mnu_ReportFault("a menu template keeps pressing windows: it is given up");
    }
    window->FireEvent(EVENT_PRESSED, {window, name});
}

// False: the remaining blocks are not applied.
bool _GameMenu::ApplyBlock(std::string_view address, const MenuPageBlock& block, const PageOrigin& origin) {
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
                               const PageOrigin& origin) {
    if (!CountOpening()) return MENU_FAILED;
    std::vector<MenuPageBlock> blocks;
    {
        PageBuild build(address, origin);
        if (!mnu_ParseBlocks(text, &blocks) || !mnu_FillBlocks(page, &blocks)) return MENU_FAILED;
    }

    // What the template presses is not the player's doing, even when their click has opened it.
    _Window* const actedOn = std::exchange(mnu_Windows.acted_on, nullptr);
    ++openings_.depth;
    for (const MenuPageBlock& block : blocks)
        if (!ApplyBlock(address, block, origin)) break;
    const bool givenUp = openings_.given_up;
    if (--openings_.depth == 0) openings_ = {};
    mnu_Windows.acted_on = actedOn;
    return givenUp ? MENU_FAILED : MENU_OK;
}

int _GameMenu::OpenPage(std::string_view file, const std::vector<MenuSubstitution>& substitutions,
                        const PageOrigin& origin) {
    PageBlocks page;
    page.substitutions = substitutions;
    std::string text;
    if (origin.is_download && !file_IsBareName(file))
        mnu_ReportFault("a download may not name the path " + std::string(file));
    else if (!web_ReadLocalFile(file, &text))
        mnu_ReportFault("the menu template " + std::string(file) + " is missing");
    else
        return ApplyPageBlocks(file, text, page, origin);
    return MENU_FAILED;
}
