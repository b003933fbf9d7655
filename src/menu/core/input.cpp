// The menu manager's input, tick and frame. Any window that is called here may change the screen or remove windows,
// so the loops go by index and look again at each step.
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/text/names.h"
#include "menu/core/gamemenu.h"
#include <utility>

// ---- Hot keys ----

int _GameMenu::RegisterHotKey(std::string_view screen, int key, _Window* window, HotKeyKind kind) {
    GameMenuScreen* owner = FindScreen(screen);
    constexpr size_t MOST_HOT_KEYS = 1024;   // of a screen: each new one is compared with all
    if (!owner || !window || owner->hot_keys.size() >= MOST_HOT_KEYS) return MENU_FAILED;
    for (const MenuHotKey& known : owner->hot_keys)
        if (known.key == key && known.window == window) return MENU_OK;
    owner->hot_keys.push_back({key, kind, window});
    return MENU_OK;
}

void _GameMenu::ForgetHotKeys(const _Window* window) {
    for (const auto& screen : screens_)
        std::erase_if(screen->hot_keys, [&](const MenuHotKey& hotKey) { return hotKey.window == window; });
}

void _GameMenu::ReloadHotKeys(std::string_view screen) {
    GameMenuScreen* owner = FindScreen(screen);
    if (!owner) return;
    owner->hot_keys.clear();
    for (const auto& top : owner->windows) top->LoadResources();
}

static int LowerCase(int character) { return character < 128 ? name_Lower(static_cast<char>(character)) : character; }

bool _GameMenu::PressHotKey(int key, HotKeyKind kind) {
    if (!active_) return false;
    for (const MenuHotKey& hotKey : active_->hot_keys) {
        bool sameKey = kind == HOTKEY_VIRTUAL ? hotKey.key == key : LowerCase(hotKey.key) == LowerCase(key);
        if (hotKey.kind != kind || !sameKey || !hotKey.window->AcceptsInput()) continue;
        hotKey.window->Press();
        return true;
    }
    return kind == HOTKEY_VIRTUAL && key == KEY_ESCAPE && PressWayBack();
}

// ---- Input ----

// A button that is still held from the last screen, or from the game, presses nothing here.
void _GameMenu::ResetInput() {
    mnu_Windows.focus = mnu_Windows.capture = mnu_Windows.mouse_over = mnu_Windows.popup = nullptr;
    mnu_Windows.unseen.clear();
    left_down_ = false;
    if (!active_) return;
    for (const auto& top : active_->windows) top->ForgetPresses();
}

static constexpr struct {
    uint32_t what;
    MenuEvent event;
} MOUSE_EVENTS[] = {
    {MOUSE_MOVE, EVENT_MOUSE_MOVE},
    {MOUSE_LEFT_PRESS, EVENT_LEFT_DOWN},
    {MOUSE_LEFT_RELEASE, EVENT_LEFT_UP},
    {MOUSE_LEFT_DOUBLE, EVENT_LEFT_DOUBLE},
    {MOUSE_RIGHT_PRESS, EVENT_RIGHT_DOWN},
    {MOUSE_RIGHT_RELEASE, EVENT_RIGHT_UP},
    {MOUSE_RIGHT_DOUBLE, EVENT_RIGHT_DOUBLE},
    {MOUSE_MIDDLE_PRESS, EVENT_MIDDLE_DOWN},
    {MOUSE_MIDDLE_RELEASE, EVENT_MIDDLE_UP},
    {MOUSE_MIDDLE_DOUBLE, EVENT_MIDDLE_DOUBLE},
    {MOUSE_WHEEL_UP, EVENT_WHEEL},
    {MOUSE_WHEEL_DOWN, EVENT_WHEEL},
};

static std::optional<MenuEvent> EventOf(const MouseEvent& mouse) {
    for (const auto& row : MOUSE_EVENTS)
        if (row.what == mouse.what) return row.event;
    return std::nullopt;
}

// With the capture of that moment: a drop-down list is gone before the update, which must not take the press for one
// on the button below it.
static void KeepForUpdate(const MouseEvent& mouse, bool leftDown) {
    constexpr size_t MOST_KEPT = 16;
    auto& unseen = mnu_Windows.unseen;
    if (unseen.size() == MOST_KEPT) unseen.erase(unseen.begin());
    unseen.push_back({{mouse.x, mouse.y}, leftDown, mnu_Windows.capture});
}

void _GameMenu::OnMouse(const MouseEvent& mouse) {
    const GameMenuScreen* screen = active_;
    std::optional<MenuEvent> event = EventOf(mouse);
    if (!screen || !event) return;
    const MouseEventData data{{}, scale_.ToGrid(MenuPoint{mouse.x, mouse.y}), mouse.buttons, mouse.wheel};
    const bool press = mnu_IsLeftPress(*event);
    if (press) left_down_ = true;
    if (*event == EVENT_LEFT_UP && std::exchange(left_down_, false)) KeepForUpdate(mouse, /*leftDown=*/false);

    ++mnu_Windows.input_number;
    if (mnu_Windows.modal) {
        mnu_Windows.modal->DispatchMouse(*event, data);
    } else {
        for (size_t i = screen->windows.size(); i-- > 0 && screen == active_;)
            if (i < screen->windows.size()) screen->windows[i]->DispatchMouse(*event, data);
    }
    if (press && left_down_) KeepForUpdate(mouse, /*leftDown=*/true);
}

// Escape closes an open drop-down list first, and only then the page.
static bool ClosePopup() {
    _Window* popup = mnu_Windows.popup;
    if (!popup || !popup->AcceptsInput()) return false;
    popup->FireEvent(EVENT_PRESSED, popup->AsEvent());
    return true;
}

bool _GameMenu::ShowsStranger() const {
    const _Window* place = IsActiveScreen(ONLINE_SCREEN) ? FindWindow({}, ONLINE_PLACE) : nullptr;
    return place && place->GetOrigin().IsStranger();
}

// Whatever a download has made of the online screen, Escape leads back from there: a page may have hidden the button,
// or put a modal window before it.
bool _GameMenu::PressWayBack() {
    _Window* back = IsActiveScreen(ONLINE_SCREEN) ? FindWindow({}, "BACK") : nullptr;
    if (!back || back->IsDownloaded()) return false;
    back->FirePressed();
    return true;
}

void _GameMenu::OnKey(KeyMessage message, uint32_t code, uint32_t data) {
    if (!active_ || message == KeyMessage::Up) return;
    const bool down = message == KeyMessage::Down;
    const KeyEventData key{{}, static_cast<int>(code), static_cast<int>(data & 0xFFFF), data >> 16};
    if (down && key.key == KEY_ESCAPE && ((ShowsStranger() && PressWayBack()) || ClosePopup())) return;
    ++mnu_Windows.input_number;
    if (_Window* focus = mnu_Windows.focus)
        focus->DispatchKey(down ? EVENT_KEY_DOWN : EVENT_CHARACTER, key);
    else
        PressHotKey(key.key, down ? HOTKEY_VIRTUAL : HOTKEY_CHARACTER);
}

// ---- Tick ----

static MenuPoint MousePosition() {
    MenuPoint pixels;
    mouse_GetPosition(&pixels.x, &pixels.y);
    return pixels;
}

void _GameMenu::UpdateWindows(const MenuWindows::Pointer& pointer) {
    const GameMenuScreen* screen = active_;
    mnu_Windows.pointer = pointer;
    mnu_Windows.mouse_over = nullptr;
    if (mnu_Windows.modal) return mnu_Windows.modal->Update();
    for (size_t i = screen ? screen->windows.size() : 0; i-- > 0 && screen == active_;)
        if (i < screen->windows.size()) screen->windows[i]->Update();
}

void _GameMenu::ChooseCursor() {
    int& cursor = mnu_Windows.cursor_image;
    if (!cursor && mnu_Windows.capture) cursor = mnu_Windows.capture->GetCursor();
    for (const auto& top : active_->windows)
        if (!cursor) cursor = top->GetCursor();
}

void _GameMenu::Update() {
    mnu_Windows.cursor_image = 0;
    ++updates_running_;
    if (active_) {
        UpdateWeb();
        // One pass for each press and release since the last tick, however quick the click was.
        auto& unseen = mnu_Windows.unseen;
        if (unseen.empty()) UpdateWindows({MousePosition(), left_down_, mnu_Windows.capture});
        while (!unseen.empty()) {
            const MenuWindows::Pointer pointer = unseen.front();
            unseen.erase(unseen.begin());
            UpdateWindows(pointer);
        }
    }
    if (active_) {
        for (const auto& top : active_->windows) top->ApplyRaise();
        ChooseCursor();
    }
    if (--updates_running_ == 0) _Window::FreeDestroyed();
}

// ---- Frame ----

void _GameMenu::SetOverrideCursor(std::string_view image, uint32_t drawFlags) {
    override_cursor_ = ImageCache_Load(image, IMAGE_FROM_FILE, drawFlags);
}

void _GameMenu::Draw() {
    const GameMenuScreen* screen = active_;
    if (!screen) return;
    for (const auto& top : screen->windows) top->ApplyRaise();   // a question may have come up since the last tick
    for (size_t i = 0; i < screen->windows.size(); ++i) screen->windows[i]->Draw();

    const int cursor = override_cursor_ ? override_cursor_ : mnu_Windows.cursor_image;
    const MenuRect picture{0, 0, ImageCache_Width(cursor), ImageCache_Height(cursor)};
    const MenuPoint at = MousePosition();
    ImageCache_Draw(cursor, picture.Moved(at.x, at.y), MenuScale{});
}
