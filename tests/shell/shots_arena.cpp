// The arenas of the network games: as players find them, and what their games are about.
#include "hud/hud.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"

struct Middle {
    float east, north;
};
static constexpr Middle FARM{105, -80}, SKERRY{-88, -414}, VILLAGE{-33, -21}, MOOR{-235, -35};

static Picture Stand(Middle middle, const char* mission, float x, float y, float heading, float pitch = 0) {
    PlayedGame game(mission, 1280, 720);
    game.Play(700);   // the start's count-down is over
    game.Place(middle.east + x, middle.north + y, heading, pitch);
    game.Play(40);
    return game.Draw();
}

static Angle ToAngle(float degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.7)); }

// From so many metres above the ground, with nothing but the place in the picture.
static Picture Look(Middle middle, const char* mission, float x, float y, float up, float heading, float pitch) {
    PlayedGame game(mission, 1366, 768);
    game.Play(700);
    hud_SetDisplayFlags(0);
    FixedVec eye{math_ToFixed(middle.east + x), math_ToFixed(middle.north + y), math_ToFixed(up)};
    eye.z += polytrn_GetGroundHeight(eye.x, eye.y);
    game.Place(middle.east + x, middle.north + y, heading);
    game.Play(2);
    cam_View.free = true;
    cam_View.pose = {eye, ToAngle(heading), ToAngle(pitch), 0};
    for (int i = 0; i < 6; ++i) game.Draw();   // the eye gets used to the light
    return game.Draw();
}

SHOT(arena_yard) { return Stand(FARM, "arena_ctf.bms", -61, 5, -15); }
SHOT(arena_bay) { return Stand(FARM, "arena_ctf.bms", -42, -33, 165); }
SHOT(arena_square) { return Stand(FARM, "arena_aas.bms", -22, -8, 15); }
SHOT(arena_lane) { return Stand(FARM, "arena_dm.bms", -44, -27, 15); }
SHOT(arena_targets) { return Stand(FARM, "arena_sd.bms", 30, 4, 10); }
SHOT(arena_armory) { return Stand(FARM, "arena_tdm.bms", -54, -10, -50); }
SHOT(arena_hill) { return Stand(FARM, "arena_koth.bms", -20, -10, 20); }

SHOT(skerry_landing) { return Stand(SKERRY, "skerry_fb.bms", 2, -33, 95); }
SHOT(skerry_mast) { return Stand(SKERRY, "skerry_koth.bms", 11, -13, 130); }

SHOT(match_village_west) { return Stand(VILLAGE, "village_ctf.bms", -70, -42, 28); }
SHOT(match_village_east) { return Stand(VILLAGE, "village_ctf.bms", 74, -20, 165); }
SHOT(match_village_square) { return Stand(VILLAGE, "village_tkoth.bms", -16, -13, 55); }

SHOT(moor_camp) { return Stand(MOOR, "moor_ctf.bms", -118, 5, 5); }
SHOT(moor_farm) { return Stand(MOOR, "moor_aas.bms", -80, 0, 8); }
SHOT(moor_ridge) { return Stand(MOOR, "moor_aas.bms", -32, 2, 5); }

// Each from above; scripts/loadingpictures.sh makes of them what is shown while the places load.
SHOT(above_arena) { return Look(FARM, "arena_aas.bms", -58, -38, 9, 33, -5); }
SHOT(above_skerry) { return Look(SKERRY, "skerry_tdm.bms", 33, -22, 5, 150, -2); }
SHOT(above_village) { return Look(VILLAGE, "village_coop.bms", -42, -26, 7, 34, -3); }
SHOT(above_moor) { return Look(MOOR, "moor_ctf.bms", -112, 6, 4, -28, -4); }
