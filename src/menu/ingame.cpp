#include "menu/ingame.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/input/input.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include <string>
#include <utility>

static struct {
    bool up = false, closeAsked = false, gameInput = false;
    std::string menu;
} ingame;

int mainmenu_OpenInGameMenu(const char*, const char*, void (*)()) {
    return 0;   // PENDING: the menu engine, and its pages in the content: "death.mnu", "cmap.mnu"
}

void mainmenu_CloseInGameMenu() {
    ingame = {};
    game_Session.weaponMenu = game_Session.vehicleMenu = false;
}

void mainmenu_RequestCloseInGameMenu() {
    // PENDING: nothing while the options' mode is not 0
    ingame.closeAsked = true;
    game_Session.weaponMenu = game_Session.vehicleMenu = false;
    inp_ClearControls();
}

int mainmenu_IsInGameMenuUp() { return ingame.up; }
bool mainmenu_IsInGameMenu(const char* menu) { return ingame.up && name_Same(ingame.menu, menu); }
void mainmenu_SetGameInputWhileMenu(int on) { ingame.gameInput = on != 0; }

void mainmenu_TickInGameMenu() {
    if (ingame.closeAsked) return mainmenu_CloseInGameMenu();
    // PENDING: _GameMenu::Update, options_QueryResolution, deathscr_Tick
    if (ingame.gameInput) inp_Tick();
}

void mainmenu_DrawInGameMenu() {}   // PENDING: the menu engine

void mainmenu_OfferDeathMenu(bool wanted) {
    static bool offered = false;
    if (wanted && !offered && !mainmenu_IsInGameMenuUp()) {
        mainmenu_OpenInGameMenu("death.mnu", "DEATH");
        offered = true;
    } else if (!wanted && std::exchange(offered, false) && mainmenu_IsInGameMenu("DEATH")) {
        mainmenu_RequestCloseInGameMenu();
    }
}

void mainmenu_AnnounceGoCode(int, int code, int) {
    static constexpr const char* CODES[] = {"UNIFORM", "VICTOR", "WHISKEY", "XRAY", "YANKEE", "ZULU"};
    if (code < 0 || code >= 6) return;
    hud_AddSystemMessage(text_GetGameString("HUD", std::string("HUD_CMAP_GOCODE") + CODES[code]), -1, LOG_TICKS);
    // PENDING: the player's voice: its prefix and "_GC_" with the code
}
