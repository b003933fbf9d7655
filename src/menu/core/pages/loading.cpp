// From a page's text to its screens: style strings, mark-up, windows, hot keys, handlers.
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include "menu/web/utilities.h"

// Turns page text into screens of windows, and keeps the style strings that go into it.
// LoadScreenFile finds the text, AddScreens passes it through ParsePage and ParseScreen into a
// local list, and OnScreenLoaded then moves each screen into the menu. A PageBuild must be current
// while windows are made: it carries the line for reports and the mark of a refusal.
static constexpr size_t PAGE_MOST_BYTES = 16 << 20;   // with its style strings put in

int _GameMenu::LoadStyleFile(std::string_view file) {
    std::string text;
    // A missing or empty file is no failure: the strings loaded earlier stay in use.
    if (!web_ReadLocalFile(file, &text) || text.empty()) return MENU_OK;
    PageBuild build(file, PAGE_LOCAL);
    style_ = {};
    return ParseStyleText(text);
}

static void ReportAtLine(int line, std::string_view what) {
    if (PageBuild* build = PageBuild::Current()) build->line = line;
    mnu_ReportFault(what);
}

int _GameMenu::ParseStyleText(std::string_view text) {
    int faultLine = style_.Parse(text);
    if (faultLine == 0) return MENU_OK;
    ReportAtLine(faultLine, "a style string needs a name, a blank and a value");
    return MENU_FAILED;
}

bool _GameMenu::ParsePage(std::string text, size_t mostBytes, MarkupTree* tree) const {
    if (!SubstituteRawText(&text, mostBytes)) {
        mnu_ReportFault("the page is too long with its style strings");
        return false;
    }
    if (mnu_ParseMarkup({reinterpret_cast<const uint8_t*>(text.data()), text.size()}, tree) == 0) return true;
    ReportAtLine(tree->faultLine, tree->fault);
    return false;
}

int _GameMenu::ParseScreen(const MarkupNode& element, GameMenuScreen* screen) {
    // The name needs its own pass, since a window may stand before NAME and is given the screen's
    // name below.
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "NAME")) screen->name = mnu_Text(child);
        if (mnu_Is(child, "MUSICVAR")) screen->music_var = mnu_ParseNumber(mnu_Unquoted(child.value));
    }
    for (const MarkupNode& child : mnu_Children(element)) {
        _Window* window = mnu_Is(child, "WINDOW") ? CreateWindowByType(child, /*parent=*/nullptr) : nullptr;
        if (!window) continue;
        window->SetMenu(this);
        window->SetScreenName(screen->name);
        screen->windows.emplace_back(window);
    }
    // The mark belongs to the whole build, so one refused screen fails the page.
    return PageBuild::Current()->refused ? MENU_FAILED : MENU_OK;
}

void _GameMenu::OnScreenLoaded(std::unique_ptr<GameMenuScreen> screen) {
    const GameMenuScreen& added = *screens_.emplace_back(std::move(screen));
    for (const auto& top : added.windows) top->LoadResources();
    NotifyScreen(MENU_SCREEN_LOADED, added);
}

// All screens are built before the first is added, so that a faulty page changes nothing.
int _GameMenu::AddScreens(std::string_view file, std::string_view text, std::string_view replaced) {
    const uint32_t checksum = web_Crc32(text);
    const GameMenuScreen* older = FindScreen(replaced);
    // The checksum is taken before style strings go in, so a change to those alone does not
    // rebuild the screen.
    if (older && older->checksum == checksum) return MENU_OK;

    std::vector<std::unique_ptr<GameMenuScreen>> built;
    {
        // This build ends before listeners run, or windows they make would count as this page's.
        PageBuild build(file, PAGE_LOCAL);
        MarkupTree tree;
        if (!ParsePage(std::string(text), PAGE_MOST_BYTES, &tree)) return MENU_FAILED;
        for (const MarkupNode& element : MarkupSiblings{tree.root}) {
            if (!mnu_Is(element, "SCREEN")) continue;
            GameMenuScreen* screen = built.emplace_back(std::make_unique<GameMenuScreen>()).get();
            screen->checksum = checksum;
            if (ParseScreen(element, screen) != MENU_OK) return MENU_FAILED;
        }
    }
    auto replaces = [&](const auto& screen) { return name_Same(screen->name, replaced); };
    // A page without a screen of that name leaves the older one standing beside the new ones.
    if (older && std::any_of(built.begin(), built.end(), replaces)) RemoveWindow(replaced, replaced);
    for (auto& screen : built) OnScreenLoaded(std::move(screen));
    BindHandlers();
    return MENU_OK;
}

int _GameMenu::LoadScreenFile(std::string_view name, std::string_view screen, PageSource source) {
    // Here the name argument is the page's text itself.
    if (source == PAGE_TEXT) return name.empty() ? MENU_FAILED : AddScreens("a menu page", name, screen);
    std::string text;
    if (web_ReadLocalFile(name, &text) && !text.empty()) return AddScreens(name, text, screen);
    mnu_ReportFault("the menu page " + std::string(name) + " is missing or empty");
    return MENU_FAILED;
}
