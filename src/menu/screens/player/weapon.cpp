// WEAPON: at an armory, and before a match begins, a player chooses what they carry, and in a network game their class.
// What they choose holds until the mission ends; their profile keeps its own.
#include "combat/player/input/commands.h"
#include "combat/player/player.h"
#include "combat/weapons/availability.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/toolkit/draw.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "menu/screens/player/loadout.h"
#include "menu/widgets/lists/spinlist.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"

static constexpr ScreenWindows WEAPON{"WEAPON"};
static constexpr int CLASSES = LAST_CLASS - FIRST_CLASS + 1;

static struct {
    int side = -1;   // whose texts these are: 0 blue, 1 red; -1: nobody's yet
    int character_class = 0;
    std::array<std::string, 16> texts;   // by class
} armory;

static std::string& TextOf(int characterClass) {
    return armory.texts[static_cast<size_t>(characterClass) % armory.texts.size()];
}

void weaponscr_EndMission() { armory = {}; }

// ---- Class ----

static bool MayPlay(int characterClass) { return client_State.classes >> characterClass & 1; }

static int weaponscr_PickClass() {
    int own = player_Local->character_class;
    return game_Role.network_game ? client_PickClass(own) : own;
}

static void ShowClasses() {
    static constexpr const char* TEXTS[CLASSES] = {"CHARCLASS_MEDIC", "CHARCLASS_SNIPER", "CHARCLASS_GUNNER",
                                                   "CHARCLASS_RIFLEMAN", "CHARCLASS_ENGINEER"};
    WEAPON.Show("PLAYER_CLASS", game_Role.network_game);
    WEAPON.Show("STATIC_PLAYER_CLASS", game_Role.network_game);
    auto* classes = WEAPON.Find<_SpinListWnd>("PLAYER_CLASS");
    if (!classes) return;
    classes->DeleteItem(SPIN_ALL);
    for (int i = 0; i < CLASSES; ++i) {
        classes->InsertItem(text_GetGameString("Menu", TEXTS[i]), FIRST_CLASS + i);
        classes->SetItemEnabled(i, MayPlay(FIRST_CLASS + i));
    }
    classes->SelectValue(armory.character_class);
}

// ---- Weapons ----

// A player without a network has one loadout, their mission's.
static void weaponscr_LoadSideLoadouts(int side) {
    armory.side = side;
    armory.texts.fill(game_Start.loadout);
    const LoadoutRecord* chosen = profile_CurrentLoadout();
    if (!chosen || !game_Role.network_game) return;
    for (int c = FIRST_CLASS; c <= LAST_CLASS; ++c)
        TextOf(c) = chosen->side[side].texts[static_cast<size_t>(c - FIRST_CLASS)];
}

// As the host will judge it.
static bool IsAvailable(int weapon) {
    static constexpr int FROM_ARMORY = 2;
    uint8_t state = game_WeaponAvailability[static_cast<size_t>(weapon)];
    return state == FROM_ARMORY ? (player_Local->flags & DCB_AT_ARMORY) != 0 : state != 0;
}

static void ShowWeapons() {
    playerinfo_FillWeaponLists(WEAPON, {armory.side, armory.character_class, IsAvailable},
                               TextOf(armory.character_class));
}

static void weaponscr_OnClassChange(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_SPIN_CHANGED || !game_Role.network_game) return;
    TextOf(armory.character_class) = playerinfo_BuildLoadoutString();
    armory.character_class = data.As<SpinEvent>().value;
    ShowWeapons();
}

// ---- Closing ----

// The host decides, and its answer arms the player. Until then they have nothing in their hands.
static void AskHost() {
    client_SendLoadout(player_Local->team, armory.character_class, game_Start.loadout, player_State.selected);
    if (!game_Role.host) wpn_ClearSlots(player_State.slots, player_Local);
}

// False: the lists stay up, as there is nobody to arm.
static bool TakeLoadout() {
    ServerPlayerSlot* slot = game_Role.network_game ? nullptr : server_FindSlotByDcb(player_Local);
    if (!slot && !game_Role.network_game) return false;
    game_Start.loadout = TextOf(armory.character_class) = playerinfo_BuildLoadoutString();
    if (!slot) {
        AskHost();
        return true;
    }
    slot->loadoutBlock = game_Start.loadout;
    server_RearmSlot(slot);
    server_SendLoadout(slot);
    return true;
}

enum CloseKey { CLOSE_ACCEPT, CLOSE_CANCEL };

static void weaponscr_OnClose(MenuEvent, const WindowEvent&, int how) {
    if (mainmenu_IsUseKeyHeld() || !mainmenu_IsInGameMenu(WEAPON.screen) || !player_Local) return;
    inp_FlushActions();
    if (how == CLOSE_CANCEL || TakeLoadout()) mainmenu_RequestCloseInGameMenu();
}

// ---- The screen ----

void weaponscr_Setup() {
    loadout_SetUpPage(WEAPON);
    WEAPON.On("ACCEPT", HEAR_PRESS, weaponscr_OnClose, CLOSE_ACCEPT);
    WEAPON.On("CANCEL", HEAR_PRESS, weaponscr_OnClose, CLOSE_CANCEL);
    WEAPON.On("PLAYER_CLASS", HEAR_SPIN, weaponscr_OnClassChange);
}

// The key that opens the screen also accepts.
static void GiveAcceptItsKeys() {
    _Window* accept = WEAPON.Find("ACCEPT");
    if (!accept) return;
    accept->ClearHotKeys();
    for (int key : inp_GetAction(ACTION_USE).key) accept->RegisterHotKey(key, HOTKEY_VIRTUAL);
}

void weaponscr_Refresh() {
    if (!player_Local) return;
    armory.character_class = weaponscr_PickClass();
    ShowClasses();
    if (int side = player_Local->team == 2 || player_Local->team == 4; side != armory.side)
        weaponscr_LoadSideLoadouts(side);
    GiveAcceptItsKeys();
    ShowWeapons();
    weaponscr_Tick();
}

// Who has just been served has to wait, and the host would refuse them.
void weaponscr_Tick() {
    if (!mainmenu_IsInGameMenu(WEAPON.screen) || !player_Local) return;
    if (player_Local->flags & DCB_DEAD) return mainmenu_RequestCloseInGameMenu();
    std::string wait = hud_ArmoryWaitText();
    WEAPON.Enable("ACCEPT", wait.empty());
    WEAPON.SetText("ARMORY_WAIT", wait);
}
