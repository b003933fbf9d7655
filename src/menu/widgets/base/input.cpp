// How input reaches a window and its events leave it. Handlers may remove children while a loop is at them, so the
// loops go by index and look again at each step.
#include "platform/desktop/input.h"
#include "menu/cache/caches.h"
#include "menu/core/gamemenu.h"
#include <algorithm>
#include <utility>

// ---- Handlers and hot keys ----

void _Window::AddHandler(uint32_t mask, WindowCallback callback, int key) {
    handlers_.push_back({mask, callback, key});
}

void _Window::AddHandlerTree(uint32_t mask, WindowCallback callback, int key) {
    AddHandler(mask, callback, key);
    for (_Window* child : children_) child->AddHandlerTree(mask, callback, key);
}

void _Window::ClearHandlers() {
    handlers_.clear();
    ++handler_clearings_;
}

void _Window::ClearHandlersTree() {
    ClearHandlers();
    for (_Window* child : children_) child->ClearHandlersTree();
}

void _Window::AddAction(const WindowAction& action) { actions_.insert(actions_.begin(), action); }

void _Window::RegisterHotKey(int key, HotKeyKind kind) {
    if (key != 0 && menu_ && menu_->RegisterHotKey(GetScreenName(), key, this, kind) == MENU_OK)
        has_registered_hot_keys_ = true;
}

void _Window::LoadResources() {
    for (const WindowHotKey& hotKey : hot_keys_) RegisterHotKey(hotKey.key, hotKey.kind);
    for (_Window* child : children_) child->LoadResources();
}

void _Window::ClearHotKeys() {
    hot_keys_.clear();
    if (menu_) menu_->ReloadHotKeys(GetScreenName());
}

// ---- Events ----

// The handlers are off the window while they run: one that sets its text does not hear of that.
void _Window::FireEvent(MenuEvent event, const WindowEvent& data) {
    OnCommand(*this, event, data);
    if (handlers_.empty()) return;
    std::vector<WindowHandler> running = std::exchange(handlers_, {});
    const uint32_t clearings = handler_clearings_;
    for (auto handler = running.rbegin(); handler != running.rend(); ++handler)
        if (handler->mask & mnu_MaskOf(event)) handler->callback(event, data, handler->key);
    if (clearings != handler_clearings_) return;
    running.insert(running.end(), handlers_.begin(), handlers_.end());
    handlers_ = std::move(running);
}

// A download must not get at a local window's ACTIONs by taking its name.
bool _Window::IsOwnCommand(const _Window& source) const {
    return &source == this || (!name_.empty() && source.name_ == name_ && source.IsDownloaded() == IsDownloaded());
}

void _Window::PassToParent(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (parent_) parent_->OnCommand(source, event, data);
}

void _Window::MoveFocusByTab() {
    for (const WindowAction& action : actions_) {
        _Window* next = action.kind == DO_TAB && menu_ ? menu_->FindWindow({}, action.text) : nullptr;
        if (next) next->SetFocus();
    }
}

void _Window::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source)) {
        if (event == EVENT_KEY_DOWN && data.As<KeyEventData>().key == KEY_TAB) MoveFocusByTab();
        if (event == EVENT_PRESSED)
            for (const WindowAction& action : std::vector(actions_)) mnu_RunAction(*this, action);
    }
    PassToParent(source, event, data);
}

void _Window::OnEvent(MenuBroadcast event, const BroadcastData& data) {
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->OnEvent(event, data);
}

// ---- Input ----

template <typename Record> void _Window::Deliver(MenuEvent event, Record data) {
    if (std::exchange(last_input_number_, mnu_Windows.input_number) == mnu_Windows.input_number) return;
    data.window = this;
    data.name = name_;
    // Moving over a window, or pressing elsewhere while it is the popup, is not acting on it.
    const bool acts = mnu_IsLeftPress(event) ? mnu_Windows.popup != this : mnu_MaskOf(event) == HEAR_KEYS;
    mnu_Windows.acted_on = acts ? this : nullptr;
    FireEvent(event, data);
    mnu_Windows.acted_on = nullptr;
}

void _Window::DispatchMouse(MenuEvent event, const MouseEventData& data) {
    if (mnu_Windows.popup) mnu_Windows.popup->Deliver(event, data);
    if (mnu_Windows.capture) return mnu_Windows.capture->Deliver(event, data);
    if (!visible_ || !enabled_) return;

    bool own = HitTest(data.at);
    for (size_t i = children_.size(); i-- > 0;) {
        if (i >= children_.size()) continue;
        if (children_[i]->HitTest(data.at)) own = false;
        if (!mnu_Windows.capture) children_[i]->DispatchMouse(event, data);
    }
    if (own) Deliver(event, data);
}

void _Window::DispatchKey(MenuEvent event, const KeyEventData& data) {
    if (mnu_Windows.focus) mnu_Windows.focus->Deliver(event, data);
}

// ---- The tick ----

bool _Window::IsUnderPointer() const {
    const MenuWindows::Pointer& pointer = mnu_Windows.pointer;
    if (pointer.taken) return false;
    const MenuPoint at = scale_.ToGrid(pointer.pixels);
    if (!HitTest(at)) return false;
    if (pointer.capture) return pointer.capture == this;
    return std::none_of(children_.begin(), children_.end(),
                        [&](const _Window* child) { return child->HitTest(at, /*deep=*/true); });
}

// Leaving and clicking sound each time; arriving only once while the pointer stays.
void _Window::PlayStateSound(SoundState sound) {
    if (sound == sound_state_) return;
    const auto& entry = sounds_.states[sound];
    if (entry.bank && menu_) SndCache_Play(entry.trigger, menu_->GetSoundVolume(), entry.bank);
    sound_state_ = sound == SOUND_MOUSEIN ? sound : SOUND_NONE;
}

void _Window::Update() {
    if (!visible_) return;
    const bool leftDown = mnu_Windows.pointer.left_down;
    const bool over = IsUnderPointer() && AcceptsInput();
    const bool pressed = std::exchange(press_pending_, false) && AcceptsInput();
    const bool clicked = pressed || (over && state_ == STATE_SELECTED && !leftDown);

    if (over || pressed) mnu_Windows.cursor_image = GetCursor();
    if (over) {
        mnu_Windows.pointer.taken = true;
        mnu_Windows.mouse_over = this;
    }

    if (clicked)
        PlayStateSound(SOUND_SELECTED);
    else if (over && !leftDown)
        PlayStateSound(SOUND_MOUSEIN);
    else if (!over && state_ == STATE_MOUSEOVER)
        PlayStateSound(SOUND_MOUSEOUT);

    state_ = enabled_ ? STATE_DEFAULT : STATE_DISABLED;
    if (over || clicked) state_ = leftDown && !clicked ? STATE_SELECTED : STATE_MOUSEOVER;
    drawn_state_ = appearance_.states[state_].present ? state_ : STATE_DEFAULT;
    if (!appearance_.states[drawn_state_].present) drawn_state_ = STATE_NONE;

    for (size_t i = children_.size(); i-- > 0;)
        if (i < children_.size()) children_[i]->Update();

    if (!clicked || destroyed_) return;
    mnu_Windows.acted_on = this;
    FirePressed();
    mnu_Windows.acted_on = nullptr;
}
