// How bodies move, as others see them: nothing of them leaps from one tick to the next.
#include "combat/rounds/range.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/wounds/death.h"
#include "world/env/environment.h"
#include "world/models/pose/person.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace {

constexpr int HEAD = PART_HEAD, FEET[] = {17, 18};

std::vector<FixedVec> PartsOf(const PersonDcb& man) {
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseCollision(man, man.model->collision, posed);
    std::vector<FixedVec> parts;
    for (int i = 0; i < std::ssize(man.model->collision.objects); ++i)
        parts.push_back(person_GetPartCentre(man, posed, i));
    return parts;
}

struct Bodies : testing::Test, Range {
    // The farthest way of any part in one of these ticks, in metres.
    float WidestStep(const PersonDcb& man, int ticks) {
        float widest = 0;
        for (std::vector<FixedVec> before = PartsOf(man); ticks-- > 0;) {
            game.Play(1);
            std::vector<FixedVec> now = PartsOf(man);
            for (size_t i = 0; i < now.size(); ++i)
                widest = std::max(widest, math_ToFloat(math_Length(now[i] - before[i])));
            before = now;
        }
        return widest;
    }
    static void Kill(PersonDcb* man) {
        man->health = 1;
        FixedVec chest = ChestOf(man);
        Shoot("RIFLE_556", math_PointAhead({chest, man->pose.yaw}, FIXED_ONE), chest);
    }
};

TEST_F(Bodies, WhoIsShotWhileHeAimsToOneSideLetsHisArmsSink) {
    PersonDcb* man = PutSoldier(Meadow(0, 0), 180, 2);
    man->pose.yaw += Degrees(40);
    for (int i = 0; i < 40; ++i) man->loud_ticks = 30, game.Play(1);
    Kill(man);
    EXPECT_LT(WidestStep(*man, 20), 0.15f);
    EXPECT_TRUE(man->flags & DCB_DEAD);
}

TEST_F(Bodies, AMovementThatIsCutShortGoesOnFromWhereItWas) {
    PersonDcb* man = PutDummy(Meadow(0, 0));
    man->control = CONTROL_CROUCH;
    game.Play(7);
    man->control = 0;
    EXPECT_LT(WidestStep(*man, 1), 0.1f);
}

TEST_F(Bodies, WhoLiesOnASlopeLiesAlongIt) {
    PersonDcb* man = PutDummy(OnGround(Metres(76, 132, 0)));
    int32_t east = 0, south = 0;
    polytrn_GetSlope(man->pose.position.x, man->pose.position.y, &east, &south);
    man->pose.yaw = man->body_yaw = math_FixedAtan2(-south, east);   // uphill
    man->control = CONTROL_PRONE;
    game.Play(80);
    std::vector<FixedVec> parts = PartsOf(*man);
    for (int foot : FEET) {
        FixedVec at = parts[static_cast<size_t>(foot)];
        EXPECT_NEAR(math_ToFloat(at.z - OnGround(at).z), 0.1f, 0.2f);
    }
}

TEST_F(Bodies, TheDeadStayAlongTheSlopeWhenABlastLiftsThem) {
    PersonDcb* man = PutDummy(OnGround(Metres(76, 132, 0)));
    Kill(man);
    game.Play(120);
    man->velocity = {0, 0, FIXED_ONE / 20};
    man->flags |= DCB_AIRBORNE;
    EXPECT_LT(WidestStep(*man, 60), 0.15f);
}

TEST_F(Bodies, WhoIsShotAtARunDoesNotStopAtOnce) {
    PersonDcb* man = PutDummy(Meadow(0, 0));
    man->control = CONTROL_MOVE;
    game.Play(60);
    Kill(man);
    game.Play(2);
    ASSERT_TRUE(man->flags & DCB_DEAD);
    FixedVec fell = man->pose.position;
    game.Play(60);
    EXPECT_NEAR(math_ToFloat(math_Length(man->pose.position - fell)), 0.5f, 0.2f);
}

TEST_F(Bodies, AStepUpLiftsThemInSeveralTicks) {
    PersonDcb* man = PutDummy(Beside(Put(CRATE_ITEM, Meadow(0, 0)), 0, 0, 3));
    game.Play(60);
    ASSERT_TRUE(man->support);
    Fixed top = man->pose.position.z;
    man->pose.position.z -= FIXED_ONE / 2 - 0x100;   // as if he came to it from a lower one
    game.Play(1);
    EXPECT_EQ(man->pose.position.z, top);
    EXPECT_LT(PartsOf(*man)[HEAD].z, top + FIXED_ONE * 3 / 2);
    game.Play(40);
    EXPECT_GT(PartsOf(*man)[HEAD].z, top + FIXED_ONE * 3 / 2);
}

TEST_F(Bodies, ASteepSlopeDoesNotShakeTheEyesOfWhoRunsUpIt) {
    PersonDcb* man = PutDummy(OnGround(Metres(122, 158, 0)));
    int32_t east = 0, south = 0;
    polytrn_GetSlope(man->pose.position.x, man->pose.position.y, &east, &south);
    man->pose.yaw = man->body_yaw = math_FixedAtan2(-south, east);
    man->control = CONTROL_MOVE;
    game.Play(50);
    auto eyes = [man] { return math_ToFloat(man->pose.position.z + man->eye_offset.z); };
    float before = eyes(), steepest = 0;
    game.Play(1);
    for (float rise = eyes() - before, next = 0; man->moving_ticks < 90; rise = next) {
        before = eyes();
        game.Play(1);
        next = eyes() - before;
        EXPECT_NEAR(next, rise, 0.02f) << man->moving_ticks;
        steepest = std::max(steepest, next);
    }
    EXPECT_GT(steepest, 0.095f) << "it was not steep enough to tell";
}

TEST_F(Bodies, WhoIsShotWhileSwimmingComesToFloat) {
    FixedVec at{0, 0, envState.waterLevel - FIXED_ONE};
    while (polytrn_GetGroundHeight(at.x, at.y) > envState.waterLevel - 3 * FIXED_ONE) at.x -= 4 * FIXED_ONE;
    PersonDcb* man = PutDummy(at);
    game.Play(60);
    ASSERT_TRUE(man->flags & DCB_IN_WATER);
    person_Hurt(man, 10000, 0);
    EXPECT_LT(WidestStep(*man, 200), 0.15f);
    for (int foot : FEET)
        EXPECT_NEAR(math_ToFloat(PartsOf(*man)[static_cast<size_t>(foot)].z - envState.waterLevel), 0, 0.25f);
}

TEST_F(Bodies, WhoTurnsOnTheSpotStepsRoundAndStaysThere) {
    for (uint32_t stance : {0u, uint32_t{CONTROL_CROUCH}}) {
        PersonDcb* man = PutDummy(Meadow(stance ? 5 : 0, 0));
        man->control = stance;
        game.Play(60);
        FixedVec at = man->pose.position;
        man->pose.yaw += Degrees(80);
        Fixed lifted = 0;
        for (int i = 0; i < 60; ++i) {
            game.Play(1);
            std::vector<FixedVec> parts = PartsOf(*man);
            lifted = std::max(lifted, std::abs(parts[size_t{FEET[0]}].z - parts[size_t{FEET[1]}].z));
        }
        EXPECT_GT(lifted, FIXED_ONE / 25);
        EXPECT_NEAR(man->body_yaw / ANGLE_DEGREE, man->pose.yaw / ANGLE_DEGREE, 3);
        EXPECT_EQ(man->pose.position, at);
    }
}

TEST_F(Bodies, AGunnerKeepsTheGripsInHisHands) {
    constexpr int GUN_ITEM = 5520, HANDS[] = {15, 16};
    auto gun = std::ranges::find_if(dcb_Moving(), [](const VehicleDcb& v) { return v.item && v.item->id == GUN_ITEM; });
    ASSERT_NE(gun, dcb_Moving().end());
    PersonDcb* man = PutDummy(gun->pose.position);
    ASSERT_TRUE(wpn_MountGun(man, &*gun, SEAT_GUNNER, /*force=*/true));
    for (double pitch : {0., 20., -15.}) {
        man->pose.pitch = Degrees(pitch);
        game.Play(30);
        FixedVec grips = math_PointAhead({gun->pose.position + Metres(0, 0, 1.28), man->pose.yaw, man->pose.pitch},
                                         math_ToFixed(-0.46f));
        for (int hand : HANDS)
            EXPECT_LT(math_ToFloat(math_Length(PartsOf(*man)[static_cast<size_t>(hand)] - grips)), 0.2f) << pitch;
    }
}

}   // namespace
