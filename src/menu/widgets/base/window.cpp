// A window's life, its place in the tree, and its plain state.
#include "menu/widgets/base/window.h"
#include "core/text/names.h"
#include "menu/core/gamemenu.h"
#include <algorithm>
#include <utility>

MenuWindows mnu_Windows;

static std::vector<_Window*> destroyedWindows;   // unlinked; their code may still be running

// ---- Life ----

_Window::_Window() : origin_(PageBuild::Current() ? PageBuild::Current()->origin : PAGE_LOCAL) {}

// Parts that are members of a subclass have gone before this runs, and have taken themselves out of children_.
_Window::~_Window() {
    Forget();
    if (parent_) parent_->RemoveChild(this);
    for (_Window* child : std::exchange(children_, {})) {
        child->parent_ = nullptr;
        if (child->owned_) delete child;
    }
}

void _Window::Create(std::string_view name, _Window* parent, std::optional<MenuRect> rect, const MarkupNode* element) {
    name_ = name;
    if (rect) rect_ = *rect;
    if (parent) SetParent(parent);
    if (element) ApplyAttributes(*element);
    CreateParts();
    FireEvent(EVENT_CREATED, RectEvent{AsEvent(), rect_});
}

void _Window::CreateAsPart(std::string_view name, _Window* parent) {
    SetOwned(false);
    Create(name, parent);
}

int _Window::ApplyAsPart(const MarkupNode& element, _Window* parent) {
    SetOwned(false);
    SetParent(parent);
    return ApplyAttributes(element);
}

// Takes the window out of everything that points at it from outside its tree.
void _Window::Forget() {
    MenuWindows& all = mnu_Windows;
    for (_Window** role : {&all.focus, &all.capture, &all.popup, &all.modal, &all.mouse_over, &all.acted_on})
        if (*role == this) *role = nullptr;
    if (all.pointer.capture == this) all.pointer = {.taken = true};
    std::erase_if(all.unseen, [&](const MenuWindows::Pointer& pointer) { return pointer.capture == this; });
    if (std::exchange(has_registered_hot_keys_, false) && menu_) menu_->ForgetHotKeys(this);
}

void _Window::ForgetTree() {
    Forget();
    for (_Window* child : children_) child->ForgetTree();
}

void _Window::Destroy() {
    if (!owned_ || destroyed_) return;
    destroyed_ = true;
    visible_ = false;
    screen_name_ = std::string(GetScreenName());   // the rest of its ACTIONs still need it
    ForgetTree();
    if (parent_)
        parent_->RemoveChild(this);
    else if (menu_)
        menu_->ReleaseTopWindow(this);
    destroyedWindows.push_back(this);
}

void _Window::DestroyChild(std::string_view name) {
    if (_Window* found = FindChild(name)) found->Destroy();
}

void _Window::FreeDestroyed() {
    for (_Window* window : std::exchange(destroyedWindows, {})) delete window;
}

// ---- The tree ----

int _Window::AddChild(_Window* child) {
    if (!child) return MENU_FAILED;
    children_.push_back(child);
    child->parent_ = this;
    child->SetMenu(GetMenu());
    return MENU_OK;
}

int _Window::RemoveChild(_Window* child) {
    if (std::erase(children_, child) == 0) return MENU_FAILED;
    child->parent_ = nullptr;
    return MENU_OK;
}

int _Window::SetParent(_Window* parent) {
    if (parent_ && parent_->RemoveChild(this) != MENU_OK) return MENU_FAILED;
    return parent ? parent->AddChild(this) : MENU_OK;
}

_Window* _Window::FindChild(std::string_view name) {
    if (name.empty()) return nullptr;
    if (name_Same(name_, name)) return this;
    for (_Window* child : children_)
        if (_Window* found = child->FindChild(name)) return found;
    return nullptr;
}

bool _Window::IsInside(const _Window* ancestor) const {
    return this == ancestor || (parent_ && parent_->IsInside(ancestor));
}

void _Window::SetMenu(_GameMenu* menu) {
    menu_ = menu;
    scale_ = menu ? menu->GetScale() : MenuScale{};
    for (_Window* child : children_) child->SetMenu(menu);
}

void _Window::SetScale(MenuScale scale) {
    scale_ = scale;
    for (_Window* child : children_) child->SetScale(scale);
}

_GameMenu* _Window::GetMenu() const { return menu_ || !parent_ ? menu_ : parent_->GetMenu(); }
int _Window::GetCursor() const { return cursor_ || !parent_ ? cursor_ : parent_->GetCursor(); }

const std::string& _Window::GetScreenName() const {
    return !screen_name_.empty() || !parent_ ? screen_name_ : parent_->GetScreenName();
}

const std::string& _Window::GetTextResource() const {
    return !text_resource_.empty() || !parent_ ? text_resource_ : parent_->GetTextResource();
}

const MenuFont& _Window::GetFont() const {
    return appearance_.font.handle || !parent_ ? appearance_.font : parent_->GetFont();
}

const WindowFrame* _Window::FindFrame() const {
    if (frame_.ready) return &frame_;
    return parent_ ? parent_->FindFrame() : nullptr;
}

// ---- Place ----

void _Window::MoveTo(MenuPoint topLeft) { rect_ = rect_.Moved(topLeft.x - rect_.left, topLeft.y - rect_.top); }

MenuPoint _Window::ToAbsolutePoint(MenuPoint point) const {
    for (const _Window* above = parent_; above; above = above->parent_)
        point = {point.x + above->rect_.left, point.y + above->rect_.top};
    return point;
}

MenuRect _Window::ToScreenRect(const MenuRect& rect) const {
    const MenuPoint origin = ToAbsolutePoint({});
    return rect.Moved(origin.x, origin.y);
}

MenuPoint _Window::ToLocalPoint(MenuPoint absolute) const {
    const MenuRect own = GetScreenRect();
    return {absolute.x - own.left, absolute.y - own.top};
}

bool _Window::HitTest(MenuPoint absolute, bool deep) const {
    if (!visible_) return false;
    if (GetScreenRect().Contains(absolute)) return true;
    return deep && std::any_of(children_.begin(), children_.end(),
                               [&](const _Window* child) { return child->HitTest(absolute, /*deep=*/true); });
}

void _Window::RaiseToTop() {
    for (_Window* window = this; window; window = window->parent_) window->raise_pending_ = true;
}

void _Window::ApplyRaise() {
    auto stays = [](const _Window* child) { return !child->raise_pending_; };
    if (!std::all_of(children_.begin(), children_.end(), stays))
        std::stable_partition(children_.begin(), children_.end(), stays);
    for (_Window* child : children_) child->ApplyRaise();
    raise_pending_ = false;
}

// ---- State ----

bool _Window::Show(bool visible) {
    if (modal_ && visible) RaiseToTop();
    if (modal_) mnu_Windows.modal = visible ? this : nullptr;
    if (visible_ && !visible) ForgetPresses();
    return std::exchange(visible_, visible);
}

bool _Window::Enable(bool enabled) {
    for (_Window* child : children_) child->Enable(enabled);
    // At once: beneath a question no window has a tick.
    if (enabled != enabled_) SetState(enabled ? STATE_DEFAULT : STATE_DISABLED);
    return std::exchange(enabled_, enabled);
}

bool _Window::AcceptsInput() const {
    for (const _Window* window = this; window; window = window->parent_)
        if (!window->visible_ || !window->enabled_) return false;
    return !mnu_Windows.modal || IsInside(mnu_Windows.modal);
}

void _Window::SetState(WindowState state) {
    state_ = state;
    if (state < STATE_DEFAULT || state >= WINDOW_STATES) return;
    drawn_state_ = appearance_.states[state].present ? state : STATE_DEFAULT;
    if (!appearance_.states[STATE_DEFAULT].present) drawn_state_ = STATE_NONE;
}

void _Window::ForgetPresses() {
    press_pending_ = false;
    sound_state_ = SOUND_NONE;
    if (IsPressedState()) SetState(STATE_DEFAULT);
    for (_Window* child : children_) child->ForgetPresses();
}

template <typename Change> static void ChangeStates(WindowAppearance* appearance, uint32_t stateBits, Change change) {
    for (int state = 0; state < WINDOW_STATES; ++state) {
        if (!(stateBits & (1u << state))) continue;
        appearance->states[state].present = true;
        change(appearance->states[state]);
    }
}

void _Window::SetStateColors(uint32_t color, uint32_t stateBits) {
    ChangeStates(&appearance_, stateBits, [&](AppearanceState& state) {
        state.kinds = APPEAR_COLOR;
        state.fill_color = color;
    });
}

void _Window::SetStateCustom(uint32_t stateBits) {
    ChangeStates(&appearance_, stateBits, [](AppearanceState& state) { state.kinds = APPEAR_CUSTOM; });
}

int _Window::SetStateImages(std::string_view name, uint32_t stateBits, uint32_t drawFlags) {
    const int image = LoadImage(name, drawFlags);
    ChangeStates(&appearance_, stateBits, [&](AppearanceState& state) {
        state.kinds |= APPEAR_IMAGE;
        state.image = image;
    });
    return image ? MENU_OK : MENU_FAILED;
}

bool _Window::IsOpenToDownloads() const { return IsDownloaded() || name_Same(GetScreenName(), ONLINE_SCREEN); }

bool _Window::IsOpenTo(const PageOrigin& reader) const {
    return !reader.is_download || (IsOpenToDownloads() && reader.Shares(origin_));
}

void _Window::CollectFormData(FormData* form) const {
    for (const _Window* child : children_) child->CollectFormData(form);
}
