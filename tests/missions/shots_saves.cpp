// The same moment twice: as it is saved, and as a fresh start brings it back.
#include "combat/player/player.h"
#include "missions/events/orders.h"
#include "missions/save/save.h"
#include "support/game.h"
#include "vehicles/move/wrecks.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include <algorithm>

// Draws a scene with a wreck and two dead soldiers, saves it, restarts, restores the save and
// draws again. Both pictures go side by side into one, the saved moment on the left. Rows are
// copied one by one, and the right picture must be at least as tall as the left, whose height sets
// the result's.
static Picture Beside(const Picture& left, const Picture& right) {
    Picture both(left.width + right.width, left.height);
    for (int y = 0; y < left.height; ++y) {
        auto row = both.pixels.begin() + ptrdiff_t{y} * both.width;
        std::copy_n(left.pixels.begin() + ptrdiff_t{y} * left.width, left.width, row);
        std::copy_n(right.pixels.begin() + ptrdiff_t{y} * right.width, right.width, row + left.width);
    }
    return both;
}

SHOT(saved_and_loaded) {
    PlayedGame game("tarn1.bms", 800, 600);
    for (VehicleDcb& vehicle : dcb_Moving())
        if (vehicle.item && vehicle.item->kind == KIND_VEHICLE) {
            vehicle.pose.position = player_Local->pose.position;
            vehicle.pose.position.x += 12 * FIXED_ONE;
            // The vehicle gets 60 ticks at its new place before it is destroyed.
            game.Play(60);
            vehicle.health = -1;
            veh_OnDestroyed(&vehicle, DESTROY_LOUD);
            // One wreck is enough.
            break;
        }
    for (int ssn : {2, 3}) order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
    game.Play(200);
    player_Local->pose.yaw = 0;
    game.Play(5);
    Picture saved = game.Draw();
    // Picture and save are taken with no tick between them, so both show the same moment.
    Bytes save = save_BuildGame("", 1);
    game.Restart();
    save_RestoreGame(save);
    game.Play(100);   // the smoke rises again
    return Beside(saved, game.Draw());
}
