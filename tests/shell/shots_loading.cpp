// What players see between missions and after a mishap: the loading screen, caught while the starter mission loads, and
// the game on a device that had to begin anew.
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "render/manager/manager.h"
#include "support/game.h"
#include "support/missions/ownmission.h"
#include <cstring>

static Picture ReadScreen() {
    GpuRect all{0, 0, gfx_Manager.width, gfx_Manager.height};
    Picture picture(all.right, all.bottom);
    Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
    return picture;
}

// A mission whose terrain is missing. Takes ten seconds: nobody presses a key.
SHOT(loading_errors) {
    OwnMission own([](MissionFile& mission) { std::strcpy(mission.header.terrain, "nowhere.trn"); });
    game_Start.loose_file = true;
    PlayedGame game("aown.bms");
    game_Start.loose_file = false;
    return ReadScreen();
}

SHOT(mission_own_fog) {
    OwnMission own(test_MakeFoggy);
    game_Start.loose_file = true;
    PlayedGame game("aown.bms");
    game_Start.loose_file = false;
    if (!game.ok) return Picture(1, 1);
    game.Place(-58, -37, 40);
    game.Play(80);
    return game.Draw();
}

SHOT(loading_screen) {
    PlayedGame game;
    game.Restart();   // no frame of the game is drawn after it: the last one of the loading screen still stands
    return ReadScreen();
}

// The village after the device has lost everything that it can lose.
SHOT(game_after_reset) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(9.5f);
    game.Place(-75, -60, 40);
    game.Play(20);
    game.Draw();
    Ghw::ChangeMode(1024, 768, true, CLASS_C32_D32, 0, false);
    return game.Draw();
}
