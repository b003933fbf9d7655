#include "menu/ingame.h"
#include "audio/game/sound.h"
#include "audio/voices/radio.h"
#include "audio/voices/voices.h"
#include "core/input/joystick.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "input/input.h"
#include "input/recording.h"
#include "menu/cache/caches.h"
#include "menu/frontend.h"
#include "menu/screens/options/options.h"
#include "net/client/players.h"
#include "world/objects/dcb/persondcb.h"
#include <string>
#include <utility>

static struct {
    bool up = false, closeAsked = false, gameInput = false;
    bool useKeyHeld = false;   // since it opened the menu
    std::string menu;
} ingame;

static bool deathMenuOffered = false;

// Without history: going back must never bring a screen of the front end up in a mission.
int mainmenu_OpenInGameMenu(const char* page, const char* menu, void (*setUp)()) {
    if (ingame.up || !mnu_Menu || rec_IsPlaying()) return 0;
    if (mnu_Menu->LoadScreenFile(page, menu) != MENU_OK) return 0;
    if (mnu_Menu->ActivateScreen(menu, WITHOUT_HISTORY) != MENU_OK) return 0;
    ingame.up = true;
    ingame.menu = menu;
    if (setUp) setUp();
    mouse_Capture(false);
    MenuPoint middle = mnu_Menu->GetScale().ToScreen(MenuPoint{MENU_GRID_WIDTH / 2, MENU_GRID_HEIGHT / 2});
    mouse_MoveTo(middle.x, middle.y);
    mainmenu_TakeInput();
    return 1;
}

// What was typed, clicked and moved meanwhile was meant for the menu.
static void GiveInputBack() {
    mainmenu_ReleaseInput();
    key_FlushEvents();
    inp_ClearControls();
    mouse_Capture(true);
    mouse_Read();
}

void mainmenu_CloseInGameMenu() {
    if (ingame.up) {
        mode_EndTrial();
        mnu_Menu->ActivateScreen({}, WITHOUT_HISTORY);
        mnu_Menu->ClearHistory(/*reactivate=*/false);
        mnu_FlushCaches();
        GiveInputBack();
    }
    ingame = {};
}

void mainmenu_EndMission() {
    mainmenu_CloseInGameMenu();
    weaponscr_EndMission();
    deathMenuOffered = false;
}

void mainmenu_RequestCloseInGameMenu() {
    if (options_Mode != OPTIONS_IDLE) return;
    ingame.closeAsked = ingame.up;
    inp_ClearControls();
}

int mainmenu_IsInGameMenuUp() { return ingame.up; }
bool mainmenu_IsInGameMenu(const char* menu) { return ingame.up && name_Same(ingame.menu, menu); }

void mainmenu_SetGameInputWhileMenu(int on) {
    if (on && !ingame.gameInput) key_FlushEvents();
    ingame.gameInput = on != 0;
}

// Nobody goes on walking or firing under the menu. A playback opens none, and stops them all the same.
void mainmenu_ToggleByUseKey(const char* page, const char* menu) {
    if (ingame.useKeyHeld) return;
    bool closesIt = mainmenu_IsInGameMenu(menu);
    // Who still chooses where to come in goes on with that afterwards.
    if (mainmenu_IsInGameMenu("DEATH")) deathMenuOffered = false;
    mainmenu_CloseInGameMenu();
    if (closesIt) return;
    inp_ClearControls();
    ingame.useKeyHeld = mainmenu_OpenInGameMenu(page, menu) != 0;
}

bool mainmenu_IsUseKeyHeld() { return ingame.useKeyHeld; }

// What opened the menu may be a key, a button of the mouse or one of the joystick, which only inp_Tick reads otherwise.
static void WatchUseKey() {
    if (!ingame.useKeyHeld) return;
    joy_Poll();
    ingame.useKeyHeld = inp_IsActionHeld(ACTION_USE);
}

static void TickPages() {
    WatchUseKey();
    mnu_Menu->Update();
    options_QueryResolution();
    deathscr_Tick();
    statscr_Tick();
    vehiclescr_Tick();
    weaponscr_Tick();
    cmap_Tick();
    ingame_Tick();
    if (ingame.gameInput) inp_Tick();
}

void mainmenu_TickInGameMenu() {
    if (ingame.up && !ingame.closeAsked) TickPages();   // the end of a match asks whether there is one or not
    // In the same tick: else a frame would show what a page has turned back to, or the world without its question.
    if (ingame.closeAsked) mainmenu_CloseInGameMenu();
}

void mainmenu_DrawInGameMenu() { mnu_Menu->Draw(); }

void mainmenu_OfferDeathMenu(bool wanted) {
    if (wanted && !deathMenuOffered && !mainmenu_IsInGameMenuUp()) {
        mainmenu_OpenInGameMenu("death.mnu", "DEATH");
        deathMenuOffered = true;
    } else if (!wanted && std::exchange(deathMenuOffered, false) && mainmenu_IsInGameMenu("DEATH")) {
        mainmenu_RequestCloseInGameMenu();
    }
}

void mainmenu_AnnounceGoCode(int player, int code, int flags) {
    static constexpr const char* CODES[] = {"UNIFORM", "VICTOR", "WHISKEY", "XRAY", "YANKEE", "ZULU"};
    if (code < 0 || code >= std::ssize(CODES)) return;
    if (!(flags & MUTE_CHAT))
        hud_AddSystemMessage(text_GetGameString("HUD", std::string("HUD_CMAP_GOCODE") + CODES[code]), -1, LOG_TICKS);
    const ClientPlayerEntry* entry = client_GetPlayer(player);
    if (!entry || !entry->object || (flags & MUTE_VOICE)) return;
    radio_PlaySet(snd_FindSound(text_Format("%s_GC_%s", snd_VoiceSetName(entry->object), CODES[code])), entry->object);
}

// --- Variables

bool mainmenu_HasVariable(std::string_view name) { return mnu_Menu && mnu_Menu->GetCookie(name).has_value(); }

bool mainmenu_SetVariable(std::string_view name, std::string_view value) {
    if (mnu_Menu) mnu_Menu->SetCookie(name, value);
    return mnu_Menu != nullptr;
}
