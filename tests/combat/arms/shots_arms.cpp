// The heavier weapons in the player's hands, the supplies and the mounted gun.
#include "combat/arms/armedgame.h"
#include <algorithm>

namespace {

class Sheet {
public:
    Sheet(int columns, int rows) : game(WIDTH, HEIGHT), strip_(columns, rows, WIDTH, HEIGHT) {}
    void After(int ticks) {
        game.Play(ticks);
        strip_.Add(game.Draw());
    }
    void FetchAll() {
        for (IslandItem supply : {SHOTGUN, SATCHELS, CLAYMORES, MINES, ROCKETS, LAUNCHER})
            game.StepOn(ArmedGame::Find(supply));
        game.Place(-75, -60, 40, -4);
    }
    Picture Take() { return strip_.picture; }
    ArmedGame game;

private:
    static constexpr int WIDTH = 480, HEIGHT = 360;
    Strip strip_;
};

}   // namespace

SHOT(arms_hands) {
    Sheet s(4, 2);
    if (!s.game.ok) return s.Take();
    s.FetchAll();
    for (const char* name : {"SHOTGUN", "LAUNCHER", "ROCKET", "FRAG", "SATCHEL", "DETONATOR", "CLAYMORE", "MINE"}) {
        s.game.Take(std::string("WPN_") + name);
        s.After(0);
    }
    return s.Take();
}

// The flash of each gun, and two moments of what follows it.
SHOT(arms_firing) {
    Sheet s(4, 3);
    if (!s.game.ok) return s.Take();
    s.FetchAll();
    s.game.Place(-75, -60, 220, 2);
    for (const char* name : {"WPN_M4AUTO", "WPN_PISTOL"}) {
        s.game.Take(name);
        s.game.Fire(/*heldTicks=*/1);
        s.After(0);
        s.game.Play(20);
    }
    s.game.Take("WPN_FRAG");
    s.game.Fire();
    s.After(4);
    s.After(7);
    s.game.Play(80);
    for (const char* name : {"WPN_SHOTGUN", "WPN_LAUNCHER"}) {
        s.game.Take(name);
        s.game.Fire(/*heldTicks=*/1);
        s.After(0);
        s.After(name == std::string("WPN_SHOTGUN") ? 22 : 92);
        s.game.Play(200);
    }
    s.game.Take("WPN_ROCKET");
    s.game.Fire(/*heldTicks=*/1);
    for (int ticks : {1, 12, 30, 130}) s.After(ticks);
    return s.Take();
}

SHOT(arms_gun) {
    Sheet s(3, 2);
    if (!s.game.ok) return s.Take();
    s.game.Place(-149, -104, 55, -14);
    s.After(10);
    s.game.Place(-139, -97, 112, -24);
    s.After(10);
    s.game.StandBehind(ArmedGame::Find(HEAVY_GUN));
    s.game.player->pose.pitch = -0x10000000;
    s.After(0);
    s.game.Press(ACTION_USE);
    s.After(40);
    s.game.HoldFire(0);
    s.game.Play(22, {ACTION_TURN_LEFT});
    s.After(1);
    s.game.Play(8, {ACTION_LOOK_UP});
    s.After(240);
    return s.Take();
}
