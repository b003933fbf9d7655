/*
 * Keeps the menu manager going from its creation to its end, with the mouse, the keys and the
 * music that go with it. Opening creates the manager once and later only takes it up again;
 * leaving takes the screen down but keeps the manager, and destroying ends it. The flags in front
 * say whether input is taken and music plays, so that taking, releasing and starting do nothing
 * when called a second time. Mouse events pass the diverted taker first and then the manager.
 */
#include "menu/frontend.h"
#include "audio/mission.h"
#include "audio/music/music.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/system.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "input/console/prompt.h"
#include "menu/cache/caches.h"
#include "menu/ingame.h"
#include "menu/screens/screens.h"
#include "render/screen/screen.h"
#include <utility>

static constexpr int MOUSE_SLOT = 0;
static constexpr uint32_t KEY_DATA_REPEATED = 0x40000000;

FrontEndWish mainmenu_Wish = WISH_NONE;

bool mainmenu_ExpansionChanged = false;

static struct {
    bool has_input = false, music_plays = false;
    bool (*mouse_taker)(const MouseEvent&) = nullptr;
} front;

// ---- Input ----

static void OnMouse(const MouseEvent& event) {
    if (!front.mouse_taker || !front.mouse_taker(event)) mnu_Menu->OnMouse(event);
}

void mainmenu_DivertMouse(bool (*taker)(const MouseEvent&)) { front.mouse_taker = taker; }

static void OnKey(KeyMessage message, uint32_t code, uint32_t data) {
    // The key that has brought a screen up is often still held, and must not take it away again.
    bool heldOver = (data & KEY_DATA_REPEATED) && (code == KEY_ESCAPE || code == KEY_ENTER) && !mnu_Windows.focus;
    // After a death and after a match they may chat, and the Escape that ends a line must not ask whether to leave.
    bool forPrompt = prompt_IsOpen() && (mainmenu_IsInGameMenu("DEATH") || mainmenu_IsInGameMenu("STAT"));
    if (!heldOver && !forPrompt) mnu_Menu->OnKey(message, code, data);
}

void mainmenu_TakeInput() {
    if (std::exchange(front.has_input, true)) return;
    SetCallbackEx(OnMouse, MOUSE_SLOT);
    key_SetCallback(OnKey);
    sys_HideCursor();
}

void mainmenu_ReleaseInput() {
    if (!std::exchange(front.has_input, false)) return;
    SetCallbackEx(/*callback=*/nullptr, MOUSE_SLOT);
    key_SetCallback(nullptr);
    sys_ShowCursor();
}

// ---- Music ----

void menumusic_Start() {
    if (std::exchange(front.music_plays, true)) return;
    MusicFiles files = snd_GetMusicFiles(MUSIC_FOR_MENUS);
    Music_Play(files.bank, files.script, "music");
    Music_SetVolume(cfg_Settings.music_volume);
}

void menumusic_Stop() {
    Music_Stop();
    front.music_plays = false;
}

// ---- The manager ----

static bool CreateFirstScreens() {
    bool drawn = Ghw::GetDevice();
    // Without a device the grid's own size stands in for the screen's, so the manager can be
    // created all the same.
    mnu_CreateMenu(drawn ? scr_Main.width : MENU_GRID_WIDTH, drawn ? scr_Main.height : MENU_GRID_HEIGHT, "3",
                   main_Switches.menuLog ? uint32_t{MENU_WRITE_LOG} : 0);
    mnu_Menu->LoadCookieFile(COOKIE_FILE);
    mnu_Menu->LoadStyleFile("menu_style.mns");
    mnu_Menu->AddHandler(mainmenu_OnMenuEvent);
    mainmenu_OpenVideos();
    // The screen can be activated only once its file is loaded; && stops at the first failure,
    // which the caller gets as false.
    return mnu_Menu->LoadScreenFile("main.mnu") == MENU_OK &&
           mnu_Menu->ActivateScreen("Startup", PUSH_HISTORY) == MENU_OK;
}

bool mainmenu_OpenFrontEnd() {
    mainmenu_Wish = WISH_NONE;
    menumusic_Start();
    if (mnu_Menu)
        mnu_Menu->ClearHistory(/*reactivate=*/true);
    else if (!CreateFirstScreens())
        return false;
    mnu_Menu->SetSoundVolume(cfg_Settings.SFXLevel);
    mainmenu_TakeInput();
    return true;
}

void mainmenu_DrawFrontEnd() {
    // Stands before the check of the device, so the music goes on while nothing can be drawn.
    if (front.music_plays) Music_Pump();
    if (!Ghw::GetDevice() || Ghw::CheckDeviceLost() != 0) return;
    Ghw::BeginScene();
    Ghw::SetClearColor(0);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    mnu_Menu->Draw();
    Ghw::EndScene();
    Ghw::Present();
}

void mainmenu_LeaveFrontEnd() {
    mainmenu_ReleaseInput();
    menumusic_Stop();
    // Marked while the screen being left is still the active one; the empty name after it takes
    // that screen down without an entry in the history.
    mnu_Menu->MarkHistory();
    mnu_Menu->ActivateScreen({}, WITHOUT_HISTORY);
    mnu_Menu->SaveCookieFile(COOKIE_FILE);
    mnu_FlushCaches();
    mainmenu_ReleaseVideos();
}

void mainmenu_DestroyFrontEnd() {
    mainmenu_ReleaseInput();
    mainmenu_CloseVideos();
    if (mnu_Menu) mnu_DestroyMenu();
    // Last, as mainmenu_ReleaseInput does its work only while has_input is set. It also drops the
    // taker of the mouse.
    front = {};
}
