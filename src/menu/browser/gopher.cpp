#include "menu/browser/gopher.h"
#include "core/text/names.h"
#include "menu/browser/globaltable.h"
#include "menu/core/elements.h"
#include <algorithm>
#include <utility>

static constexpr std::string_view FIRST_LEVEL = "LEVEL0";

static bool IsLevel(const _Window* window) { return name_Begins(window->GetName(), "LEVEL"); }

static std::string Join(const std::string& filter, std::string_view clause) {
    return filter.empty() || clause.empty() ? filter + std::string(clause) : filter + "|" + std::string(clause);
}

// ---- Items and infos: texts that can count ----

// Both are windows that a page may also remove, so they are found in the tree each time.
struct GopherCounter {
    std::string text, filter, table;   // the text has "%PlayersFiltered" and "%PlayersCapacity"

    void Read(const MarkupNode& element) {
        text = mnu_Text(element);
        filter = mnu_Attribute(element, "FILTER").value_or("");
        table = mnu_Attribute(element, "TABLE").value_or("");
    }
    std::string Count(const _GLBTableWnd& games) const;
};

template <typename Base> struct GopherPart : Base { GopherCounter counter; };
using GopherItem = GopherPart<_ButtonWnd>;
using GopherInfo = GopherPart<_StaticWnd>;

static GopherCounter* CounterOf(_Window* window) {
    if (auto* item = dynamic_cast<GopherItem*>(window)) return &item->counter;
    auto* info = dynamic_cast<GopherInfo*>(window);
    return info ? &info->counter : nullptr;
}

std::string GopherCounter::Count(const _GLBTableWnd& games) const {
    std::string result;
    for (size_t at = 0; at < text.size();) {
        const std::string_view rest = std::string_view(text).substr(at);
        auto isNext = [&](std::string_view name) { return rest[0] == '%' && name_Begins(rest.substr(1), name); };
        size_t length = 1;
        for (std::string_view name : {"PlayersFiltered", "PlayersCapacity"}) {
            if (!isNext(name)) continue;
            result += std::to_string(games.CountPlayers(name));
            length = 1 + name.size();
        }
        if (length == 1) result += rest[0];
        at += length;
    }
    return result;
}

// ---- Reading the page ----

_Window* _GopherWnd::FindLevel(std::string_view name) {
    if (_Window* found = FindChild(name); found && found != this) return found;
    auto* level = new _Window;
    level->Create(name, this, MenuRect{0, 0, rect_.Width(), rect_.Height()});
    return level;
}

bool _GopherWnd::BuildCategory(const MarkupNode& element, const MarkupNode& filters) {
    const std::string levelName = mnu_Attribute(element, "LEVEL").value_or(std::string(FIRST_LEVEL));
    if (!mnu_CountPart(element)) return false;
    auto* category = new _StaticWnd;
    category->Create("CATEGORY", FindLevel(levelName));
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "LABEL")) category->ApplyAttributes(child);
        const bool isItem = mnu_Is(child, "ITEM");
        if (!isItem && !mnu_Is(child, "INFO")) continue;
        if (!mnu_CountPart(child)) return false;
        _StaticWnd* window = isItem ? static_cast<_StaticWnd*>(new GopherItem) : new GopherInfo;
        window->Create(mnu_Attribute(child, "NAME").value_or(isItem ? "GOPHER_BUTTON" : "GOPHER_INFO"), category, {},
                       &filters);
        GopherCounter* counter = CounterOf(window);
        counter->Read(child);
        window->SetText(counter->text);
        window->SizeToText();
        if (!isItem)   // only buttons look like something to press
            for (AppearanceState& state : window->GetAppearance().states) state = {};
        else
            window->AddAction({.kind = DO_GOPHER,
                               .text = mnu_Attribute(child, "TARGET").value_or(""),
                               .file = name_,
                               .field = levelName,
                               .third_text = counter->filter});
    }
    return true;
}

int _GopherWnd::ApplyAttributes(const MarkupNode& element) {
    if (int result = _Window::ApplyAttributes(element); result != MENU_OK) return result;
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "TARGET")) targets_.push_back(mnu_Text(child));
        if (mnu_Is(child, "GOPHER_BACK")) back_.ApplyAsPart(child, this);
        if (!mnu_Is(child, "FILTERS")) continue;
        for (const MarkupNode& category : mnu_Children(child))
            if (mnu_Is(category, "CATEGORY") && !BuildCategory(category, child)) return MENU_OK;
    }
    return MENU_OK;
}

// ---- Place ----

// The categories stand side by side, each with its items below one another.
void _GopherWnd::LayOut(_Window* level) {
    std::vector<_Window*> categories;
    for (_Window* child : level->GetChildren())
        if (name_Same(child->GetName(), "CATEGORY")) categories.push_back(child);
    const int count = static_cast<int>(categories.size());
    const int line = FontCache_MeasureText("W", GetFont().handle).height;
    const int up = back_.GetRect().Height() / 2;
    for (int i = 0; i < count; ++i) {
        const int left = rect_.Width() * i / count, right = rect_.Width() * (i + 1) / count;
        categories[static_cast<size_t>(i)]->SetRect({left, -up, right, rect_.Height() - up});
        int top = line;
        for (_Window* item : categories[static_cast<size_t>(i)]->GetChildren()) {
            const MenuRect& rect = item->GetRect();
            top += line + rect.Height();
            item->MoveTo({(right - left - rect.Width()) / 2, rect.top + top});
        }
    }
}

void _GopherWnd::CreateParts() {
    back_.CreateAsPart("GOPHER_BACK_NAV", this);
    back_.AddAction({.kind = DO_GOPHER, .file = name_});
    back_.Show(false);
    for (_Window* child : GetChildren()) {
        if (!IsLevel(child)) continue;
        LayOut(child);
        child->Show(name_Same(child->GetName(), FIRST_LEVEL));
    }
    for (const std::string& target : targets_)
        if (_Window* window = FindChild(target)) window->Show(false);
}

// ---- The player's way ----

void _GopherWnd::ShowOnly(std::string_view name) {
    for (_Window* child : GetChildren()) child->Show(false);
    if (_Window* window = FindChild(name)) window->Show(true);
}

void _GopherWnd::StepBack() {
    if (way_.empty()) {
        filter_.clear();
        ShowOnly(FIRST_LEVEL);
    } else {
        filter_.resize(std::min(way_.back().filter_length, filter_.size()));
        ShowOnly(way_.back().level);
        way_.pop_back();
    }
    back_.Show(!way_.empty());
    SendFilter();
}

void _GopherWnd::Navigate(const GopherEvent& to) {
    if (to.show.empty()) return StepBack();
    _Window* window = FindChild(to.show);
    if (!window || window == this) return;   // the page lacks it
    if (to.hide.empty())
        ShowOnly(to.show);
    else if (_Window* left = FindChild(to.hide))
        left->Show(false);
    window->Show(true);
    const bool isFirst = name_Same(to.show, FIRST_LEVEL);
    if (!isFirst) way_.push_back({std::string(to.hide), filter_.size()});
    back_.Show(!isFirst);
    filter_ = Join(filter_, to.filter);
    if (!IsLevel(window)) SendFilter();
}

void _GopherWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (&source == this && event == EVENT_GOPHER) {
        Navigate(data.As<GopherEvent>());
        UpdateCounts();
    }
    _Window::OnCommand(source, event, data);
}

// ---- Filters and counts ----

template <typename Action> static void ForTree(_Window* window, const Action& action) {
    action(window);
    for (_Window* child : window->GetChildren()) ForTree(child, action);
}

void _GopherWnd::SendFilter() {
    ForTree(this, [this](_Window* window) {
        if (auto* games = dynamic_cast<_GLBTableWnd*>(window)) games->ApplyFilter(filter_);
    });
}

// A table counts what it shows, and then shows the player's choice again.
void _GopherWnd::UpdateCounts() {
    bool counted = false;
    ForTree(this, [&](_Window* window) {
        const GopherCounter* counter = CounterOf(window);
        if (!counter || counter->text.find('%') == std::string::npos) return;
        const _Window* category = window->GetParent();
        if (!category->IsVisible() || !category->GetParent()->IsVisible()) return;
        auto* games = dynamic_cast<_GLBTableWnd*>(FindChild(counter->table));
        if (!games) return;
        games->ApplyFilter(Join(filter_, counter->filter));
        static_cast<_StaticWnd*>(window)->SetText(counter->Count(*games));
        counted = true;
    });
    if (counted) SendFilter();
}

// A list can come in hundreds of parts within one tick.
void _GopherWnd::OnEvent(MenuBroadcast event, const BroadcastData& data) {
    _Window::OnEvent(event, data);
    has_new_list_ |= event == BROADCAST_SERVERS_ADDED || event == BROADCAST_LIST_REFRESHED;
}

void _GopherWnd::Update() {
    _Window::Update();
    if (std::exchange(has_new_list_, false)) UpdateCounts();
}
