// A player with weapons of a test's own, in a world of the test's own.
#pragma once
#include "combat/player/hands/select.h"
#include "combat/player/hands/view.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/input/commands.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/actions.h"
#include "combat/weapons/states/states.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "input/input.h"
#include "net/client/requests.h"
#include "server/fire/shots.h"
#include "support/host.h"
#include "world/env/environment.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/sim/view/camera.h"
#include "world/world.h"

class WeaponTest : public WorldTest {
protected:
    WeaponTest() {
        ammo_ParseText("ammo BALL\n velocity 800\n max_age 3\nend\n", "ammo.def");
        wpn_ResetTable();
        charattr_Free();
        player_Muzzle = {};
        game_TickCount = 0;
        envState.waterLevel = 0;   // a game that was played before had some
        shots.clear();
        inp_ResetActions();
        inp_SetMode(MODE_TROOP);
        rounds_Init();
    }
    ~WeaponTest() override {
        rounds_Init();
        inp_FlushActions();
        inp_SetMode(MODE_NULL);
        player_State = {};
        player_Controls = {};
        wpn_ResetTable();
        ammo_FreeAll();
        game_Flags = 0;
        game_TickCount = 0;
        game_Options = {};
        game_Start = {};
    }

    // Starts a mission in which the player carries these weapons.
    static void Arm(std::string_view weapons, const std::vector<std::string>& names) {
        wpn_ParseText(weapons);
        std::vector<LoadoutItem> items;
        for (const std::string& name : names) items.push_back({name});
        game_Start.loadout = loadout_Pack(items);
        Make(4501)->flags |= DCB_PLAYER;
        ASSERT_TRUE(TestHost::Enter());
    }

    // The game loop's order: commands, client and server, the weapons.
    static void Tick(std::initializer_list<int> commands = {}) {
        inp_Tick();   // what earlier commands have queued
        for (int command : commands) player_HandleCommand(command, 0, 1, 0, 0);
        TestHost::Tick();
        server_ClearFiredRounds();
        wpn_TickAll();
        for (const FiredRound& round : server_FiredRounds()) shots.push_back(game_TickCount), last_shot = round;
        ++game_TickCount;
    }
    static void Run(int ticks) {
        while (ticks-- > 0) Tick();
    }
    static void Press() {
        inp_QueueAction(ACTION_FIRE, 0, INPUT_KEY);
        inp_Tick();
    }
    static void Release() {
        inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
        inp_Tick();
    }

    static WeaponSlot& Slot(const char* name) { return *wpn_FindSlotByDef(wpn_GetDefByName(name), player_State.slots); }
    static int Carried(const char* name) { return wpn_GetAmmo(wpn_GetDefByName(name)->ammoclass, player_Local); }

    static inline std::vector<int> shots;   // ticks
    static inline FiredRound last_shot;
    TestHost host;
};
