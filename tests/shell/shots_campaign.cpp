// The campaign's missions, as they begin and where they are decided.
#include "support/game.h"

SHOT(campaign_first_light) {
    PlayedGame game("tarn1.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

SHOT(campaign_first_light_village) {
    PlayedGame game("tarn1.bms", 1280, 720);
    game.Place(-86, -60, 35);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_lights_out) {
    PlayedGame game("tarn2.bms", 1280, 720);
    game.Place(139, 142, 40, 12);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_lights_out_by_day) {   // how the mast stands
    PlayedGame game("tarn2.bms", 1280, 720);
    game.SetHour(11);
    game.Place(139, 142, 40, 12);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_way_home) {
    PlayedGame game("tarn3.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

SHOT(campaign_way_home_landing) {
    PlayedGame game("tarn3.bms", 1280, 720);
    game.Place(204, -62, 150);
    game.Play(60);
    return game.Draw();
}
