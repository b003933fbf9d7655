// What broken things leave in the picture: wreckage in the water, and no shadow.
#include "combat/wounds/palms.h"
#include "game/game.h"
#include "support/game.h"
#include "world/env/environment.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/debris.h"
#include "world/sim/view/camera.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include <gtest/gtest.h>

namespace {

// How much a crate's wreckage changes the picture that somebody before the shore sees, who looks down at the water.
double Shows(PlayedGame* game, float metresDeep) {
    cam_View.free = true;
    cam_View.pose = {{-178 * FIXED_ONE, -140 * FIXED_ONE, envState.waterLevel + 2 * FIXED_ONE}, 0, -20 * ANGLE_DEGREE};
    FixedVec place = cam_View.pose.position + FixedVec{5 * FIXED_ONE, 0, 0};
    place.z = envState.waterLevel - math_ToFixed(metresDeep);
    dcb_ResetDebris();
    Picture without = game->Draw();
    Debris* piece = dcb_AllocDebris();
    for (VehicleDcb& object : dcb_Moving())
        if (object.item_index && object.ssn == 110) piece->model = object.model;
    piece->pose = piece->previous = {place};
    piece->radius = 2 * FIXED_ONE;
    piece->drawn = true;
    return MeanDifference(without, game->Draw());
}

TEST(Remains, InTheWaterAreSeenThroughItAndNotMirrored) {
    double shown[2] = {};
    for (int mirror : {0, 1}) {
        GameSettings settings;
        settings.water_quality = mirror ? 3 : 0;
        PlayedGame game("island.bms", 640, 480, /*firstStart=*/false, settings);
        ASSERT_TRUE(game.ok);
        shown[mirror] = Shows(&game, 1.5f);
    }
    EXPECT_GT(shown[0], 0.2);
    EXPECT_NEAR(shown[1], shown[0], 0.2);   // a mirror image is far plainer
}

TEST(Remains, APalmThatIsHiddenOrFelledTakesItsShadowAlong) {
    PlayedGame game("island.bms", 640, 480);
    ASSERT_TRUE(game.ok);
    DCB* palm = game.FindStatic(268);
    ASSERT_TRUE(palm);
    cam_View.free = true;
    cam_View.pose = {palm->pose.position + FixedVec{-14 * FIXED_ONE, 0, 12 * FIXED_ONE}, 0, -40 * ANGLE_DEGREE};
    auto draw = [&] {   // until all of the ground in view is painted
        for (int i = 0; i < 8; ++i) game.Draw();
        return game.Draw();
    };
    Picture before = draw();
    auto expectTrueShadow = [&](const char* when) {
        Picture seen = draw();
        polytrn_ResetDetailCache();
        Picture fresh = draw();
        EXPECT_GT(MeanDifference(before, fresh), 0.5) << when;
        EXPECT_LT(MeanDifference(seen, fresh), 0.3) << when;
        before = fresh;
    };
    dcb_SetHidden(palm, /*hidden=*/true);
    expectTrueShadow("hidden");
    dcb_SetHidden(palm, /*hidden=*/false);
    expectTrueShadow("shown again");
    palm->health = 0;
    palm_OnEvent(palm, EVENT_BLAST, 0);
    expectTrueShadow("felled");
}

}   // namespace
