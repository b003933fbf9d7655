// How bodies move, as others see them: nothing of them leaps from one tick to the next.
#include "combat/rounds/range.h"
#include "world/models/pose/person.h"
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
    FixedVec at = Meadow(0, 0);
    PersonDcb* man = PutDummy(at);
    game.Play(10);
    man->pose.position.z -= FIXED_ONE / 2 - 0x100;   // as if the ground before him were higher
    game.Play(1);
    EXPECT_EQ(man->pose.position.z, at.z);
    EXPECT_LT(PartsOf(*man)[HEAD].z, at.z + FIXED_ONE * 3 / 2);
    game.Play(40);
    EXPECT_GT(PartsOf(*man)[HEAD].z, at.z + FIXED_ONE * 3 / 2);
}

}   // namespace
