// The moving parts of models.
#include "gfx/system/camera.h"
#include "world/models/pose/subobjects.h"
#include "world/objects/classes/ctrlreg.h"
#include <gtest/gtest.h>

// Two parts: the second hangs on the first, its pivot a metre above.
struct SubObjectTest : testing::Test {
    GpmModel model{};
    RModel level{};
    Mat4 base[2] = {math_FloatIdentity(), math_FloatIdentity()};
    SubObjectTest() {
        level.owner = &model;
        level.subObjects.resize(2);
        level.subObjects[1].pivot = {0, 1, 0};
        level.animation.resize(2);
        level.animation[1].source = 1;
    }
    void Animate(uint32_t flags) { level.animation[1].flags = SUBANIM_ANIMATED | flags; }
    static ValueSource Constant(int value) { return {VALUE_CONSTANT, 0, 0, static_cast<int16_t>(value), 0}; }
    Vec3 Place(Vec3 p) { return math_TransformFloat(gsys_EvaluateSubObjects(level, base, nullptr)[1], p); }
    static void Near(Vec3 a, Vec3 b) {
        EXPECT_NEAR(a.x, b.x, 1e-4);
        EXPECT_NEAR(a.y, b.y, 1e-4);
        EXPECT_NEAR(a.z, b.z, 1e-4);
    }
};

TEST_F(SubObjectTest, WithoutAnimationThePartsStayWhereTheyWereGiven) {
    level.animation.clear();
    EXPECT_EQ(gsys_EvaluateSubObjects(level, base, nullptr), base);
    base[1].m[3][3] = 0;
    Mat4 world = math_FloatTranslation(5, 0, 0);
    const Mat4* placed = gsys_EvaluateSubObjects(level, base, &world);
    EXPECT_EQ(placed, gsys_GetSubObjectMatrices());
    EXPECT_EQ(placed[0].m[3][0], 5);
    EXPECT_EQ(placed[0].m[3][3], 1);
    EXPECT_EQ(placed[1].m[3][3], 0);   // hidden
}

TEST_F(SubObjectTest, PartsTurnScaleAndSlideAboutTheirPivots) {
    base[0] = base[1] = math_FloatTranslation(10, 0, 0);
    Near(Place({0, 1, 0}), {10, 1, 0});
    Animate(SUBANIM_SCALE);
    level.animation[1].scale[0] = Constant(512);
    Near(Place({1, 1, 0}), {12, 1, 0});
    Near(Place({0, 1, 0}), {10, 1, 0});
    Animate(SUBANIM_ROTATE);
    level.animation[1].rotate[2] = Constant(4096);   // a quarter turn about z
    Near(Place({1, 1, 0}), {10, 2, 0});
    Near(Place({0, 1, 0}), {10, 1, 0});
    Animate(SUBANIM_SLIDE_Z);
    level.animation[1].slide = Constant(256);
    Near(Place({0, 1, 0}), {10, 1, 1});
    // A register moves it: what doors and wheels do.
    level.animation[1].slide = {VALUE_REGISTER, 40, 0, 0, 512};
    ctrlreg_Set(40, 0x8000);
    Near(Place({0, 1, 0}), {10, 1, 1});
}

TEST_F(SubObjectTest, SomePartsFaceTheCamera) {
    gsys_Camera.viewInverse = math_MulFloatMatrix(math_FloatRotationX(0.7f), math_FloatRotationY(1.1f));
    base[1] = math_FloatTranslation(0, 0, 4);
    Animate(SUBANIM_FACE_CAMERA);
    Near(Place({0, 1, 0}), {0, 1, 4});   // the pivot stays
    Near(Place({1, 1, 0}) - Place({0, 1, 0}), math_RotateFloat(gsys_Camera.viewInverse, {1, 0, 0}));
    Animate(SUBANIM_FACE_CAMERA_UPRIGHT);
    Near(Place({0, 2, 0}) - Place({0, 1, 0}), {0, 1, 0});
    gsys_Camera = {};
}
