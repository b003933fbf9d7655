// _Window: the base class of everything on a menu page. A node in a tree, with a rectangle on the grid, an appearance
// for each of four states, handlers and ACTIONs.
//
// Input comes as events, at once. Clicks come from Update, which follows the pointer once a tick. Every event that a
// window fires goes first through OnCommand, its own and then each ancestor's, and then to its handlers.
// A handler may remove any window: that is unlinked at once and freed after the update.
// The game itself does not call GetState, SetStateColors, SetStateCustom, CopyAppearance and GetPrivateData.
#pragma once
#include "menu/cache/fonts.h"
#include "menu/cache/images.h"
#include "menu/core/factory.h"
#include "menu/widgets/base/actions.h"
#include "menu/widgets/base/frame.h"
#include <optional>
#include <vector>

enum AppearanceKind : uint32_t { APPEAR_COLOR = 1, APPEAR_IMAGE = 2, APPEAR_CUSTOM = 4, APPEAR_OUTLINE = 8 };

struct AppearanceState {
    bool present = false;
    uint32_t kinds = 0;                           // AppearanceKind
    uint32_t fill_color = 0, outline_color = 0;   // ARGB, full range
    int image = 0, image_frame = 0;
};

struct WindowAppearance {
    AppearanceState states[WINDOW_STATES];   // by WindowState
    MenuFont font;                           // handle 0: the nearest ancestor's
};

enum SoundState { SOUND_NONE, SOUND_MOUSEIN, SOUND_MOUSEOUT, SOUND_SELECTED };

struct WindowSounds {
    struct {
        std::string trigger;
        int bank = 0;
    } states[SOUND_SELECTED + 1];
};

enum HotKeyKind { HOTKEY_CHARACTER, HOTKEY_VIRTUAL };

struct WindowHotKey {
    int key;
    HotKeyKind kind;
};

// A form on its way through the windows of a screen.
struct FormData {
    int id = 0;
    std::string key;          // scrambles the values; empty: none
    PageOrigin reader = {};   // only windows that it may read take part
    std::string body;         // "&name=value" for each field
};

// The windows that have a part to play, one of each in the whole program. A window that goes is taken out.
struct MenuWindows {
    _Window* focus = nullptr;     // gets the keys; hot keys work only without one
    _Window* capture = nullptr;   // gets the mouse while a button is held
    _Window* popup = nullptr;     // gets every mouse event first
    _Window* modal = nullptr;     // it alone, with its descendants, gets input
    _Window* mouse_over = nullptr;
    _Window* acted_on = nullptr;   // the player's own click or key is being delivered to it
    int cursor_image = 0;
    uint32_t input_number = 0;   // counts input events, so that a window gets each once

    // The mouse as one pass of Update sees it.
    struct Pointer {
        MenuPoint pixels;
        bool left_down = false;
        _Window* capture = nullptr;
        bool taken = false;   // a window has found it over itself
    } pointer;
    std::vector<Pointer> unseen;   // presses and releases since the last update, oldest first
};
extern MenuWindows mnu_Windows;

class _Window {
public:
    _Window();
    virtual ~_Window();
    _Window(const _Window&) = delete;
    _Window& operator=(const _Window&) = delete;

    // ---- Making ----

    // Joins the parent, reads the element, makes the class's own parts, and fires EVENT_CREATED.
    void Create(std::string_view name, _Window* parent, std::optional<MenuRect> rect = {},
                const MarkupNode* element = nullptr);
    // The same for a part that is a member of its parent, with the rectangle that it has. The parent does not free it.
    void CreateAsPart(std::string_view name, _Window* parent);
    // Reads a WINDOW element, or one that stands for a part (SCROLLBAR). The window has no menu and no handlers yet.
    virtual int ApplyAttributes(const MarkupNode& element);
    int ApplyAsPart(const MarkupNode& element, _Window* parent);   // joins it first, for its font and its texts
    virtual void LoadResources();                                  // registers the hot keys of the tree with the menu

    // For ApplyAttributes: an APPEARANCE, or an element of its form, into the states of a block. Gives the size of its
    // picture, if any. Nothing, with a line in the log, when it names no STATE: the reading must stop there.
    std::optional<MenuSize> ReadAppearance(const MarkupNode& element, AppearanceState (&states)[WINDOW_STATES]) const;
    std::string ReadText(const MarkupNode& element) const;   // with TYPE="ID" it is a key of the string table
    std::string LookUpText(std::string_view key) const;      // the key itself when the table has no such text
    static uint32_t ParseFlagNames(std::string_view names);
    static int ParseVirtualKey(std::string_view name);

    // A download's windows name files without a path. Ask before opening any file that a page has named.
    bool IsDownloaded() const { return origin_.is_download; }
    const PageOrigin& GetOrigin() const { return origin_; }
    bool MayOpenFile(std::string_view name) const;   // false: with a line in the log
    virtual bool IsOpenToDownloads() const;          // their forms and addresses may hold its text,
    bool IsOpenTo(const PageOrigin& reader) const;   // where they share it
    int LoadImage(std::string_view name, uint32_t drawFlags = DRAW_STANDARD_TRANSPARENT, int frameHeight = ONE_FRAME,
                  uint32_t loadFlags = IMAGE_FROM_FILE) const;
    int LoadFont(std::string_view name) const;

    // ---- The tree ----

    int AddChild(_Window* child);      // as the topmost
    int RemoveChild(_Window* child);   // does not destroy it
    int SetParent(_Window* parent);
    _Window* FindChild(std::string_view name);   // itself first, then depth first; any letter case
    void DestroyChild(std::string_view name);
    void Destroy();                                 // unlinks it everywhere; parts of other windows stay
    static void FreeDestroyed();                    // when no window's code is running
    bool IsInside(const _Window* ancestor) const;   // or is it
    _Window* GetParent() const { return parent_; }
    const std::vector<_Window*>& GetChildren() const { return children_; }
    bool IsOwned() const { return owned_; }
    void SetOwned(bool owned) { owned_ = owned; }

    void SetMenu(_GameMenu* menu);   // these two on the whole tree
    void SetScale(MenuScale scale);
    void SetScreenName(std::string_view name) { screen_name_ = name; }
    const std::string& GetName() const { return name_; }
    MenuScale GetScale() const { return scale_; }

    // Its own, or the nearest ancestor's.
    _GameMenu* GetMenu() const;
    const std::string& GetScreenName() const;
    const std::string& GetTextResource() const;
    int GetCursor() const;
    const WindowFrame* FindFrame() const;
    virtual const MenuFont& GetFont() const;

    // ---- Place: rectangles are relative to the parent ----

    virtual void SetRect(const MenuRect& rect) { rect_ = rect; }
    const MenuRect& GetRect() const { return rect_; }
    void MoveTo(MenuPoint topLeft);
    MenuRect ToScreenRect(const MenuRect& rect) const;   // adds the ancestors' corners: still grid units
    MenuRect GetScreenRect() const { return ToScreenRect(rect_); }
    MenuPoint ToAbsolutePoint(MenuPoint point) const;
    MenuPoint ToLocalPoint(MenuPoint absolute) const;   // from its own top left corner
    bool HitTest(MenuPoint absolute, bool deep = false) const;
    void RaiseToTop();   // with its ancestors, at the end of the next update
    void ApplyRaise();

    // ---- State ----

    bool Show(bool visible);     // gives what it was
    bool Enable(bool enabled);   // the descendants too
    bool IsVisible() const { return visible_; }
    bool IsEnabled() const { return enabled_; }
    bool AcceptsInput() const;
    void SetState(WindowState state);
    WindowState GetState() const { return state_; }
    bool IsPressedState() const { return state_ == STATE_MOUSEOVER || state_ == STATE_SELECTED; }
    virtual void ForgetPresses();   // of the tree: a press that began before it was put away must not end as a click

    // State bits: 1 << WindowState.
    void SetStateColors(uint32_t color, uint32_t stateBits);
    void SetStateCustom(uint32_t stateBits);
    int SetStateImages(std::string_view name, uint32_t stateBits, uint32_t drawFlags = DRAW_STANDARD_TRANSPARENT);
    void CopyAppearance(const WindowAppearance& appearance) { appearance_ = appearance; }
    WindowAppearance& GetAppearance() { return appearance_; }
    void SetStateSounds(const WindowSounds& sounds) { sounds_ = sounds; }
    const WindowSounds& GetStateSounds() const { return sounds_; }

    // ---- Values ----

    virtual bool IsGlobalVar() const { return global_var_; }
    virtual void SetValue(std::string_view) {}
    virtual const char* GetValue() const { return nullptr; }
    virtual void CollectFormData(FormData* form) const;   // of the tree
    virtual void LeaveGroup(int /*group*/) {}             // a sibling of that radio group was pressed
    const std::string& GetPrivateData() const { return private_data_; }
    void SetPrivateData(std::string_view text) { private_data_ = text; }

    // ---- Events ----

    virtual void AddHandler(uint32_t mask, WindowCallback callback, int key);   // MenuEventMask; the newest runs first
    virtual void AddHandlerTree(uint32_t mask, WindowCallback callback, int key);
    void ClearHandlers();
    void ClearHandlersTree();
    void AddAction(const WindowAction& action);                                // it runs before the others
    const std::vector<WindowAction>& GetActions() const { return actions_; }   // in the order in which they run
    void RegisterHotKey(int key, HotKeyKind kind);   // with the menu only, until its hot keys are next rebuilt
    void ClearHotKeys();

    virtual void DispatchMouse(MenuEvent event, const MouseEventData& data);
    virtual void DispatchKey(MenuEvent event, const KeyEventData& data);
    virtual void Update();
    void Press() { press_pending_ = true; }   // the next update takes it as clicked

    WindowEvent AsEvent() { return {this, name_}; }   // what every record begins with
    virtual void FireEvent(MenuEvent event, const WindowEvent& data);
    void FirePressed() { FireEvent(EVENT_PRESSED, AsEvent()); }
    // An event of the window or of a descendant. Runs the ACTIONs of its own press, and passes all on to the parent.
    virtual void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data);
    virtual void OnEvent(MenuBroadcast event, const BroadcastData& data);

    void SetFocus() { mnu_Windows.focus = this; }
    void SetCapture() { mnu_Windows.capture = this; }
    void SetPopup() { mnu_Windows.popup = this; }
    void SetModal() { mnu_Windows.modal = this; }
    bool HasFocus() const { return mnu_Windows.focus == this; }
    bool HasCapture() const { return mnu_Windows.capture == this; }
    static void ClearFocus() { mnu_Windows.focus = nullptr; }
    static void ReleaseCapture() { mnu_Windows.capture = nullptr; }
    static void ClearPopup() { mnu_Windows.popup = nullptr; }
    static void ClearModal() { mnu_Windows.modal = nullptr; }

    // ---- Drawing: rectangles are relative to the parent, as the window's own is ----

    virtual void Draw();
    void SetClipRect(std::optional<MenuRect> absolute) { clip_ = absolute; }   // of its own drawing, not its children's
    void FillRect(uint32_t color, const MenuRect& rect) const;
    void DrawStateImage(const AppearanceState& state, const MenuRect& rect) const;
    void DrawOutline(uint32_t color, const MenuRect& rect) const;
    void FireCustomDraw();
    void DrawAppearance(const AppearanceState& state, const MenuRect& rect);   // the four above, as it has them
    MenuTextStyle GetTextStyle(WindowState state, uint32_t flags = 0) const;

protected:
    virtual void CreateParts() {}   // after the element was read

    // Commands go by name, so a window also answers for a descendant that bears its name.
    bool IsOwnCommand(const _Window& source) const;
    void PassToParent(const _Window& source, MenuEvent event, const WindowEvent& data);

    // A subclass draws: if (!visible_) return; ApplyClip; DrawBackground; its content; RestoreClip; DrawChildren.
    void ApplyClip();
    void DrawFrame() const;                   // when it has DRAW_FRAME
    void DrawBackground(WindowState state);   // the frame, then that state's appearance
    void RestoreClip();
    void DrawChildren();

    std::string name_;
    MenuRect rect_;
    MenuScale scale_;
    bool visible_ = true, enabled_ = true;
    WindowState state_ = STATE_DEFAULT;
    WindowState drawn_state_ = STATE_DEFAULT;   // the state whose appearance shows, or STATE_NONE
    WindowAppearance appearance_;
    std::vector<WindowHotKey> hot_keys_;
    int form_ = 0;

private:
    struct WindowHandler {
        uint32_t mask;
        WindowCallback callback;
        int key;
    };

    void ReadOwnAttributes(const MarkupNode& element);
    bool ReadSetting(const MarkupNode& setting, MenuSize* largestImage);
    void ReadPosition(const MarkupNode& element);
    void ReadFont(const MarkupNode& element);
    bool ReadSound(const MarkupNode& element);
    void ReadCursor(const MarkupNode& element);
    void ReadHotKey(const MarkupNode& element);
    void ReadAction(const MarkupNode& element);

    template <typename Record> void Deliver(MenuEvent event, Record data);
    bool IsUnderPointer() const;
    void PlayStateSound(SoundState sound);
    void MoveFocusByTab();
    void Forget();
    void ForgetTree();

    _Window* parent_ = nullptr;
    std::vector<_Window*> children_;   // in drawing order
    _GameMenu* menu_ = nullptr;
    std::string screen_name_, text_resource_, private_data_;
    WindowSounds sounds_;
    SoundState sound_state_ = SOUND_NONE;
    WindowFrame frame_;
    int cursor_ = 0;
    std::vector<WindowAction> actions_;
    std::vector<WindowHandler> handlers_;   // oldest first
    uint32_t handler_clearings_ = 0;
    uint32_t last_input_number_ = 0;
    std::optional<MenuRect> clip_;
    bool clip_applied_ = false;
    const PageOrigin origin_;
    bool owned_ = true, global_var_ = false, draw_frame_ = false, modal_ = false;
    bool press_pending_ = false, raise_pending_ = false, has_registered_hot_keys_ = false, destroyed_ = false;
};
