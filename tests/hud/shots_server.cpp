// The screen of a server on which nobody plays, full.
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "hud/serverscreen/serverscreen.h"
#include "server/slots/slots.h"
#include "support/game.h"

static Picture FullServer(bool panel, bool history = false) {
    PlayedGame game("arena_tdm.bms");
    static constexpr const char* NAMES[] = {"Vic", "Mara Holt", "Old Tom", "Penhaligon Trevelyan", "Nix"};
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (slot.isHostSlot || slot.number % 9 == 8) continue;
        slot.inUse = true;
        slot.name = NAMES[slot.number % 5];
        slot.team = static_cast<uint8_t>(1 + slot.number % 2);
        slot.state = slot.number % 7 ? SLOT_IN_GAME : SLOT_WORLD;
        slot.isSpectator = slot.number % 13 == 12;
        slot.stats.counters[STAT_POINTS] = slot.number * 7 % 120;
    }
    hud_AddSystemMessage("Vic: Has anybody seen the boat?", -1, LOG_TICKS);
    hud_AddSystemMessage("Mara Holt: It went down with Tom in it.", -1, LOG_TICKS);
    game_Role.client = false;
    if (panel) server_TogglePlayerPanel();
    game_Session.history_panel = history;
    Picture picture = game.Draw();
    game_Session.history_panel = false;
    if (panel) server_TogglePlayerPanel();
    game_Role.client = true;
    for (ServerPlayerSlot& slot : server_Slots())
        if (!slot.isHostSlot) server_ClearSlot(&slot);
    return picture;
}

SHOT(server_screen) { return FullServer(/*panel=*/false); }
SHOT(server_panel) { return FullServer(/*panel=*/true); }
SHOT(server_history) { return FullServer(/*panel=*/false, /*history=*/true); }
