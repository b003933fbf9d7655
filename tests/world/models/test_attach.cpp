// Where the points of an object's model are in the world, and the lamps there.
#include "gfx/ghw/ghw_fixture.h"
#include "render/lights/lights.h"
#include "world/models/pose/attach.h"
#include "world/objects/items/itemdef.h"

// A mast whose second part carries a point half way up, looking ahead.
struct AttachTest : GhwTest {
    GpmModel mast{};
    ItemDef item;
    DCB object;
    AttachTest() {
        math_Init();
        Start();
        light_Reset();
        attach_ForgetLights();
        RModel& level = mast.levels.emplace_back();
        level.owner = &mast;
        level.subObjects.resize(2);
        mast.userpoints.push_back({{0, 0, 2 << 16}, {1 << 16, 0, 0}, 1, "LAMP"});
        object.item = &item;
        object.model = &mast;
        object.pose = {{10 << 16, 20 << 16, 5 << 16}, ANGLE_QUARTER, 0, 0};   // looks north
        math_AnglesToMatrix(&object.matrix, object.pose);
    }
    static void Near(FixedVec a, double x, double y, double z) {
        EXPECT_NEAR(a.x / 65536.0, x, 0.002);
        EXPECT_NEAR(a.y / 65536.0, y, 0.002);
        EXPECT_NEAR(a.z / 65536.0, z, 0.002);
    }
};

TEST_F(AttachTest, PointsFollowTheObjectAndItsParts) {
    FixedPose at;
    FixedVec way;
    attach_GetUserpointWorld(&at, object.matrix, &way, &object, mast.userpoints[0], mast);
    Near(at.position, 10, 20, 7);
    Near(way, 0, 1, 0);
    mast.userpoints[0].subObject = 2;   // none: the first part
    attach_GetUserpointWorld(&at, object.matrix, nullptr, &object, mast.userpoints[0], mast);
    Near(at.position, 10, 20, 7);
    EXPECT_NEAR(at.yaw, ANGLE_QUARTER, 1 << 22);

    // A point that looks straight up has sound axes.
    mast.userpoints[0].orientation = {0, 0, 1 << 16};
    FixedMatrix m;
    attach_GetUserpointMatrix(&m, object.matrix, &object, mast.userpoints[0], mast);
    Near(math_GetFixedTranslation(m), 10, 20, 7);
    for (FixedVec axis : {math_GetFixedAxisX(m), math_GetFixedAxisY(m), math_GetFixedAxisZ(m)})
        EXPECT_NEAR(math_Length(axis), FIXED_ONE, 200);

    object.item = nullptr;
    way = {1, 2, 3};
    attach_GetUserpointWorld(&at, object.matrix, &way, &object, mast.userpoints[0], mast);
    EXPECT_EQ(at, object.pose);
    EXPECT_EQ(way, (FixedVec{1, 2, 3}));
}

TEST_F(AttachTest, AFlashLeavesTheLampsOfTheModelAlone) {
    attach_CreateLight(&object, {});
    LightHandle flash = object.light;
    ASSERT_TRUE(light_Get(flash));
    attach_FreeLights(&object);
    EXPECT_FALSE(light_Get(flash));

    ModelLight lamp{};
    lamp.position = {0, 3, 0};
    lamp.radius = 4;
    lamp.attachment = 1;
    mast.lights = {lamp, lamp};
    attach_CreateObjectLights(&object);
    LightHandle last = object.light;
    Near(light_Get(last)->position, 10, 20, 8);
    attach_CreateLight(&object, {1, 2, 3});
    attach_CreateLight(&object, {4, 5, 6});
    EXPECT_EQ(object.light, last);
    Near(light_Get(last)->position, 10, 20, 8);
    light_Tick();
    EXPECT_EQ(light_UsedCount(), 3);
    attach_FreeLights(&object);
    light_Tick();
    EXPECT_EQ(light_UsedCount(), 0);
}
