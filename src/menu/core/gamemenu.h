// _GameMenu: the menu manager. Owns every loaded screen, knows the active one and the way back from it, routes input
// to its windows, and binds the game's handlers to windows by name.
// There is one, from the first start of the front end; the menus over a running game use it too. Main thread only.
// The game itself does not call DebugLine, IsDownloading and GetCookies.
#pragma once
#include "menu/browser/serverlist.h"
#include "menu/core/factory.h"
#include "menu/core/pages/blocks.h"
#include "menu/core/pages/style.h"
#include "menu/widgets/base/window.h"
#include <memory>

struct MarkupTree;
struct MouseEvent;
enum class KeyMessage;

struct MenuHotKey {
    int key;
    HotKeyKind kind;
    _Window* window;
};

struct GameMenuScreen {
    std::string name;
    std::vector<MenuHotKey> hot_keys;
    std::vector<std::unique_ptr<_Window>> windows;   // the top windows, in drawing order
    int music_var = 0;
    uint32_t checksum = 0;   // of its page's text
};

struct MenuLanGame {
    std::string text;      // as the list shows it
    std::string address;   // with its port
};

enum MenuFlags : uint32_t {
    MENU_WRITE_LOG = 0x1,
    MENU_ALL_SERVERS = 0x2,   // games of other versions and expansions look like all others
};
enum HistoryUse { WITHOUT_HISTORY, PUSH_HISTORY };
enum PageSource { PAGE_FILE, PAGE_TEXT };
enum UrlTarget { URL_IN_MENU, URL_IN_BROWSER };

// Where a fragment of a page comes from: for the log, and for what its windows may do.
struct FragmentSource {
    std::string_view address = "a menu fragment";
    PageOrigin origin = PAGE_LOCAL;
    int line = 1;
};

// An empty screen name means the active screen, unless a function says otherwise. Names match in any letter case.
class _GameMenu {
public:
    _GameMenu(int screenWidth, int screenHeight);
    ~_GameMenu();
    _GameMenu(const _GameMenu&) = delete;
    _GameMenu& operator=(const _GameMenu&) = delete;

    // ---- Scale ----

    void SetScreenSize(int width, int height);   // for every window of every screen
    MenuScale GetScale() const { return scale_; }
    MenuRect ScaleRectToScreen(const MenuRect& grid) const { return scale_.ToScreen(grid); }
    MenuRect ScaleRectToGrid(const MenuRect& pixels) const { return scale_.ToGrid(pixels); }

    // ---- Pages and screens ----

    int LoadStyleFile(std::string_view file);   // a missing one is no failure
    int ParseStyleText(std::string_view text);
    // False: the text would become longer than that.
    bool SubstituteRawText(std::string* text, size_t mostBytes) const { return style_.Substitute(text, mostBytes); }
    // With a screen's name, a page that is loaded already and has not changed is skipped; without, each load adds its
    // screens again. A failure gives one line in the log and leaves the screens that there were.
    int LoadScreenFile(std::string_view name, std::string_view screen = {}, PageSource source = PAGE_FILE);

    int ActivateScreen(std::string_view screen, HistoryUse history);   // no name: none is active afterwards
    const char* GetActiveScreenName() const;                           // null: none
    bool IsActiveScreen(std::string_view screen) const;
    int GetMusicVar() const { return active_ ? active_->music_var : 0; }

    _Window* FindWindow(std::string_view screen, std::string_view window) const;
    template <typename Class> Class* Find(std::string_view screen, std::string_view window) const {
        return dynamic_cast<Class*>(FindWindow(screen, window));   // null too when the page made it of another class
    }
    void RemoveWindow(std::string_view screen, std::string_view window);

    // ---- History ----

    void PushHistory(std::string_view screen);
    void PopScreen(bool activate = true);   // never past a marker
    void MarkHistory();                     // on leaving the front end: the active screen, then a marker
    void ClearHistory(bool reactivate);     // down to the marker; reactivating also returns to the screen below it

    // ---- Page variables ----

    // Each stranger has variables of their own. Null: none, or a download asks for a private one, which holds the text
    // of a window that it may not read.
    const char* GetVariable(std::string_view name, const PageOrigin& reader = PAGE_LOCAL,
                            PageOrigin* owner = nullptr) const;
    void SetVariable(std::string_view name, std::string_view value, const PageOrigin& owner = PAGE_LOCAL,
                     bool isPrivate = false);

    // ---- Handlers and listeners: they stay registered, and are bound again after every load ----

    // No screen name: on every screen. No window name: on every window. Mask: MenuEventMask.
    void AddHandler(std::string_view screen, std::string_view window, uint32_t mask, WindowCallback callback,
                    int key = 0);
    void AddHandler(ListenerCallback listener, int key = 0);   // the newest is told first
    void BindHandlers();
    // A listener does not hear what it causes itself, unless it has added a handler or loaded a page by then.
    void NotifyListeners(ListenerEvent event, const MenuEventData& data);
    void NotifyAppMessage(std::string_view message);
    void BroadcastEvent(MenuBroadcast event, const WindowAction* action = nullptr);   // what has caused it, if any

    // ---- Hot keys ----

    int RegisterHotKey(std::string_view screen, int key, _Window* window, HotKeyKind kind);
    bool PressHotKey(int key, HotKeyKind kind);
    void ReloadHotKeys(std::string_view screen);

    // ---- Input, tick and frame: nothing happens without an active screen ----

    void OnMouse(const MouseEvent& mouse);
    void OnKey(KeyMessage message, uint32_t code, uint32_t data);
    void Update();
    void Draw();

    void SetSoundVolume(int volume);   // 0 to 255
    int GetSoundVolume() const { return sound_volume_; }
    void SetOverrideCursor(std::string_view image, uint32_t drawFlags = DRAW_STANDARD_TRANSPARENT);
    void ClearOverrideCursor() { override_cursor_ = 0; }
    std::string DebugLine() const;

    // ---- Templates, and pages by address. `origin` is that of whoever asks ----

    int OpenPage(std::string_view file, const std::vector<MenuSubstitution>& substitutions = {},
                 const PageOrigin& origin = PAGE_LOCAL);
    int OpenUrl(std::string_view address, UrlTarget target = URL_IN_MENU, const PageOrigin& origin = PAGE_LOCAL);
    int PostForm(std::string_view address, int form, const PageOrigin& origin = PAGE_LOCAL);
    void OnPageReceived(std::string_view address, const std::string* data,   // null: the download failed
                        bool mayCommand = true);                             // its title may
    void OnPageRead(std::string_view address, const PageBlocks& page);
    int ApplyPageBlocks(std::string_view address, std::string_view text, const PageBlocks& page,
                        const PageOrigin& origin);
    // Builds the first WINDOW of a fragment under a window. The window that it replaces goes first.
    void LoadPageText(std::string_view text, std::string_view screen, std::string_view parent,
                      const FragmentSource& source = {}, std::string_view replaced = {});
    // Counts a page that a template's doing opens. False: there were too many, and the template is given up.
    bool CountOpening();
    void SetWebDomain(std::string_view address);   // of the lobby; empty: none
    void CancelPages();                            // what is still on its way, and the refresh of what is shown
    bool IsDownloading() const { return web_.downloading; }

    // The program itself knows all cookies of the online service, a download what its host is sent.
    std::optional<std::string> GetCookie(std::string_view name, const PageOrigin& reader = PAGE_LOCAL) const;
    std::vector<MenuVariable> GetCookies(std::string_view pattern) const;
    void SetCookie(std::string_view name, std::string_view value);
    int LoadCookieFile(std::string_view path);
    int SaveCookieFile(std::string_view path) const;

    // ---- Games on the LAN: every change reaches the LAN_LISTs of the active screen ----

    const std::vector<MenuLanGame>& GetLanGames() const { return lan_games_; }
    void AddLanGame(const MenuLanGame& game);
    void ClearLanGames();

    // ---- The global server list: every change reaches the GLB_TABLEs of the active screen ----

    // Pings each server once the list is whole.
    int LoadServerList(std::string_view address, bool ping, const PageOrigin& origin = PAGE_LOCAL);
    void StartPings();
    void RefreshServerList();   // has it shown anew
    const ServerList& GetServerList() const { return server_list_; }
    int GetPing(size_t server) const;   // milliseconds, or a ServerPing

    // ---- For _Window ----

    void ForgetHotKeys(const _Window* window);
    void ReleaseTopWindow(const _Window* window);   // takes it off its screen without freeing it

    uint32_t flags = 0;             // MenuFlags
    std::string server_list_text;   // the version of the games that this program can join, in their VER1

private:
    struct MenuHandlerReg {
        std::string screen, window;
        uint32_t mask;
        WindowCallback callback;
        int key;
    };
    struct MenuListener {
        ListenerCallback callback;
        int key;
        bool operator==(const MenuListener&) const = default;
    };
    struct WebState {
        std::string address;           // of the last page received
        std::string pending_address;   // takes its place when no download is under way
        std::string template_address;
        std::string refresh_address;
        PageOrigin refresh_origin;
        uint32_t refresh_due_ms = 0;
        bool downloading = false;
    };
    struct PageVariable {
        std::string name, value;
        PageOrigin owner;
        bool is_private = false;
    };
    struct Openings {
        int depth = 0, count = 0, windows = 0, presses = 0;
        bool given_up = false;
    };

    GameMenuScreen* FindScreen(std::string_view name) const;
    bool ParsePage(std::string text, size_t mostBytes, MarkupTree* tree) const;
    int ParseScreen(const MarkupNode& element, GameMenuScreen* screen);
    int AddScreens(std::string_view file, std::string_view text, std::string_view replaced);
    void OnScreenLoaded(std::unique_ptr<GameMenuScreen> screen);
    void NotifyScreen(ListenerEvent event, const GameMenuScreen& screen);
    void UnloadAll();
    void Bind(const MenuHandlerReg& handler);
    void ResetInput();
    void UpdateWindows(const MenuWindows::Pointer& pointer);
    void ChooseCursor();
    void UpdateWeb();
    std::string Resolve(std::string_view address, const PageOrigin& origin) const;
    void CheckArrival();
    bool ShowsStranger() const;
    bool PressWayBack();
    void ReadServerList(std::string_view document);
    void CancelPings();
    void PollPings();
    bool ApplyBlock(std::string_view address, const MenuPageBlock& block, const PageOrigin& origin);
    void ReplaceWindow(std::string_view address, const MenuPageBlock& block, const PageOrigin& origin);
    void ActivateWindow(std::string_view name, const PageOrigin& origin);
    bool MayDownloadReplace(const PageOrigin& origin, std::string_view screen, std::string_view window,
                            std::string_view parent) const;
    bool MayDownloadKeep(const _Window* built) const;
    _Window* BuildFragment(const MarkupTree& tree, _Window* parent);

    MenuScale scale_;
    std::vector<std::unique_ptr<GameMenuScreen>> screens_;   // oldest first; of two with one name the newer counts
    GameMenuScreen* active_ = nullptr;
    std::vector<std::optional<std::string>> history_;   // without a name: a marker
    std::vector<PageVariable> variables_;
    MenuStyle style_;
    std::vector<MenuHandlerReg> handlers_;
    bool masks_changed_ = false;   // since the handlers were last bound
    std::vector<MenuListener> listeners_;
    bool listeners_busy_ = false;
    bool left_down_ = false;   // pressed on the active screen, and still held
    int updates_running_ = 0;
    int sound_volume_ = 255;
    int override_cursor_ = 0;
    WebState web_;
    Openings openings_;
    std::vector<MenuLanGame> lan_games_;

    ServerList server_list_;
    std::string server_list_address_;
    int server_list_loads_ = 0;
    bool ping_servers_ = false;
    std::vector<int> pings_;   // by server; none before the list is whole
    bool has_new_pings_ = false;
};

inline constexpr std::string_view COOKIE_FILE = "qz_cdata.coo";
inline constexpr std::string_view ONLINE_SCREEN = "QZ_MULTI_PLAYER", ONLINE_PLACE = "SKYHARBOR";   // for its pages
inline constexpr std::string_view HOST_SCREEN = "MULTI_PLAYER_HOST", HOST_PLACE = "HOSTMNX";       // for a part of one

extern _GameMenu* mnu_Menu;   // null while there is none

// These two set and clear mnu_Menu, and prepare and free the caches. Flags: MenuFlags.
_GameMenu* mnu_CreateMenu(int screenWidth, int screenHeight, std::string_view serverListText = "3", uint32_t flags = 0);
void mnu_DestroyMenu();

// A window with GLOBAL_VAR stores its value. Without a menu: nothing.
void mnu_SetGlobalValue(_GameMenu* menu, const _Window& window, std::string_view name, std::string_view value);
