/*
 * Fills the input modes and the hooks through which the player, weapon and mission code reach the
 * shell, so that those modules need not include it.
 */
#include "shell/input/playermode.h"
#include "combat/player/input/commands.h"
#include "combat/player/player.h"
#include "combat/player/services.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/services.h"
#include "missions/load/bms.h"
#include "shell/game/game.h"
#include "shell/input/input.h"
#include "shell/text/gametext.h"
#include "shell/text/messages.h"

void inp_IntroducePlayer() {
    inp_Modes[MODE_NULL].view = player_EyeOrigin;
    // Replaces the whole entry, whereas MODE_NULL above keeps all but its view.
    inp_Modes[MODE_TROOP] = {"troop", player_HandleCommand, player_EyeOrigin};
    inp_Modes[MODE_TANK] = {"tank", player_HandleCommand, player_EyeOrigin};   // PENDING: the vehicle's own view
    player_Services.queue = inp_QueueAction;
    player_Services.is_held = inp_IsActionHeld;
    player_Services.toggle_map = inp_ToggleMapView;
    player_Services.show_line = [](const char* text) { hud_AddChatMessage(text, -1, LOG_TICKS); };
    wpn_Services.find_text = text_FindMissionOrGameString;
    // Looks in the weapon table when asked, not now: main_LoadWeapons fills that table only at a
    // mission's start.
    mission_Loadout.is_available = [](std::string_view weapon) { return wpn_GetDefByName(weapon) != nullptr; };
    mission_Loadout.set_weapons = [](std::string_view list) { game_Start.loadout = list; };
    // PENDING: message 13 to the server, after a command with AF_REPORT
}
