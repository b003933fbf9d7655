// Cameras, light projections, fog and cubes of the graphics system.
#include "core/files/pff.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "platform/gpu/gpu_pixels.h"
#include "support/support.h"
#include <bit>
#include <cmath>

// Sets cameras, light projections and fog, and compares the resulting matrices and states with
// places and distances worked out by hand. State and camera are globals that outlive a test, so
// the constructor clears them before gsys_Init and then sets a viewport of 800 x 600. Most checks
// project a point whose place in the picture is known, or read what the recorded device received.
// The environment cube is tested without this fixture, on a layer of its own that reads pixels
// back.
struct GsysTest : GhwTest {
    GsysTest() {
        Start();
        Ghw::SetShaderLimits(0x101, 0x104);
        gsys_State = {};
        gsys_Camera = {};
        gsys_Init(1000);
        gsys_SetViewport(0, 0, 800, 600);
    }
    ~GsysTest() override { gsys_Shutdown(); }
};

// Clip space after the division.
static Vec3 Project(Vec3 p) {
    const Mat4& m = gsys_Camera.viewProjection;
    // Points are row vectors here, so w comes from the fourth column. The point must not lie in
    // the camera's own plane, where w is 0.
    float w = p.x * m.m[0][3] + p.y * m.m[1][3] + p.z * m.m[2][3] + m.m[3][3];
    return math_TransformFloat(m, p) * (1 / w);
}

TEST_F(GsysTest, CameraShowsTheAskedFieldInTheChosenAspect) {
    // Type, and what the picture's upper edge shows at distance 1 when its right edge shows 1.
    static constexpr struct {
        // The heights are 3/4, 3/5, 9/16 and 10/16 of the width. The unknown type 7 gets the same
        // as type 0.
        int type;
        float height;
    } CASES[] = {{0, 0.75f}, {1, 0.6f}, {2, 0.5625f}, {3, 0.625f}, {7, 0.75f}};
    for (auto c : CASES) {
        gsys_SetAspectType(c.type);
        EXPECT_FLOAT_EQ(gsys_GetAspect(), c.height);
        // Cleared by hand, so that the check at the end proves that setting the camera marks it as
        // changed.
        gsys_State.cameraDirty = false;
        gsys_SetCameraFov(math_FloatIdentity(), 90);
        // Half of 90 degrees has a tangent of 1, so at depth 10 the right edge shows 10 and the
        // upper edge 10 times the height.
        Vec3 corner = Project({10, 10 * c.height, 10});
        EXPECT_NEAR(corner.x, 1, 1e-4) << c.type;
        EXPECT_NEAR(corner.y, 1, 1e-4) << c.type;
    }
    EXPECT_NEAR(Project({0, 0, 0.2f}).z, 0, 1e-5);
    EXPECT_NEAR(Project({0, 0, 1000}).z, 1, 1e-5);
    EXPECT_EQ(gpu.states.projection, gsys_Camera.projection);
    EXPECT_TRUE(gsys_State.cameraDirty);
}

TEST_F(GsysTest, InverseViewHoldsTheCameraAndReflectionsGetItsRotation) {
    // The view moves the world by (-3, -4, -5) before it turns, so the camera itself stands at (3,
    // 4, 5).
    Mat4 view = math_MulFloatMatrix(math_FloatTranslation(-3, -4, -5), math_FloatRotationY(1));
    gsys_SetCamera(view, 60, 1, 1);
    Vec3 at = gsys_CameraPosition();
    EXPECT_NEAR(at.x, 3, 1e-4);
    EXPECT_NEAR(at.y, 4, 1e-4);
    EXPECT_NEAR(at.z, 5, 1e-4);
    // Reflections look up directions, which a translation would falsify, so only the rotation may
    // arrive here.
    EXPECT_EQ(math_GetMatrixPosition(Ghw::textureMatrices[2]), Vec3{});
    EXPECT_NEAR(Ghw::textureMatrices[2].m[0][0], std::cos(1.0f), 1e-5);
    EXPECT_NEAR(gsys_ViewDepth(at), 0, 1e-4);
}

TEST_F(GsysTest, ParallelCamerasCoverTheirSquareFromEveryDirection) {
    for (Vec3 way : {Vec3{0, 0, 1}, Vec3{1, 2, 3}, Vec3{0, -1, 0}, Vec3{0, 1, 0}}) {   // the sun may stand overhead
        gsys_SetProjection(way, 50);
        // The camera counts as standing at the origin, although its view matrix pushes the world
        // 100 ahead.
        EXPECT_EQ(gsys_CameraPosition(), Vec3{});
        EXPECT_EQ(gsys_Camera.view.m[3][2], 100);
        // The first row of the inverse is the camera's right in the world. Its length would not be
        // 1 if the axes collapsed for a vertical direction.
        Vec3 right{gsys_Camera.viewInverse.m[0][0], gsys_Camera.viewInverse.m[0][1], gsys_Camera.viewInverse.m[0][2]};
        EXPECT_NEAR(math_Length(right), 1, 1e-5);
        EXPECT_NEAR(Project(right * 50).x, 1, 1e-4);
    }
    gsys_SetObliqueCamera({1, 2, 4}, 100);   // as (0.5, 1, 2)
    // The direction is scaled to a height of 1. Ten units up then shift the picture by 10 x 2 /
    // 100 = 0.2 across and 10 x 0.5 / 100 = 0.05 down.
    Vec3 high = Project({0, 10, 0}), ground = Project({0, 0, 0});
    EXPECT_NEAR(high.z - ground.z, 10 * 0.0005f, 1e-6);
    EXPECT_NEAR(high.x - ground.x, 0.2f, 1e-5);
    EXPECT_NEAR(high.y - ground.y, -0.05f, 1e-5);
}

TEST_F(GsysTest, LightProjectionCentresItsPicture) {
    for (Vec3 way : {Vec3{1, -1, 0.5f}, Vec3{0, -1, 0}}) {
        Vec3 centre{7, 8, 9};
        Mat4 map, fade;
        gsys_BuildLightProjection(&map, &fade, way, 20, centre, {0, 0, 1}, false);
        // The results are texture coordinates from 0 to 1, so the centre belongs at 0.5 and a
        // point 20 to the right of it at the edge, 1.
        Vec3 at = math_TransformFloat(map, centre), faded = math_TransformFloat(fade, centre);
        EXPECT_NEAR(at.x, 0.5f, 1e-5);
        EXPECT_NEAR(at.y, 0.5f, 1e-5);
        EXPECT_NEAR(faded.x, 0.5f, 1e-5);
        EXPECT_NEAR(faded.y, 0.5f, 1e-5);
        Mat4 look = gsys_LookAlong(way);
        // This matrix leads from the world to the camera, so its right axis stands in the first
        // column, not in the first row as in an inverse.
        Vec3 right{look.m[0][0], look.m[1][0], look.m[2][0]};
        EXPECT_NEAR(math_TransformFloat(map, centre + right * 20).x, 1, 1e-4);
    }
}

TEST_F(GsysTest, FogReachesTheDeviceByItsType) {
    // Type, haze, and where fog begins when it ends at 1000.
    static constexpr struct {
        // Type 2 takes the start from the haze and stops at 0: 0.4 gives 300, 1.5 gives 0. Type 3
        // starts at a quarter of the end, and the unknown type 9 keeps the given 10 like type 1.
        int type;
        float haze, start;
    } CASES[] = {{1, 0.4f, 10}, {2, 0.4f, 300}, {3, 0, 250}, {2, 1.5f, 0}, {9, 0, 10}};
    for (auto c : CASES) {
        gsys_SetFog(10, 1000, c.type, c.haze);
        EXPECT_NEAR(gsys_State.fogStart, c.start, 1e-3);
        gsys_ResetFog();
        // Render states are plain 32-bit words, so a float travels as its bit pattern.
        EXPECT_NEAR(std::bit_cast<float>(gpu.states.render[RS_FOGSTART]), c.start, 1e-3);
        EXPECT_EQ(gpu.states.render[RS_FOGVERTEXMODE], uint32_t{FOG_LINEAR});
    }
    gsys_SetFog(10, 1000, 0, 0);
    gsys_ResetFog();
    // Either of the two modes may carry the fog as long as the other is off. Sorting them accepts
    // both ways.
    auto [low, high] = std::minmax(gpu.states.render[RS_FOGTABLEMODE], gpu.states.render[RS_FOGVERTEXMODE]);
    EXPECT_EQ(low, uint32_t{FOG_NONE});
    EXPECT_EQ(high, uint32_t{FOG_EXP});
    // At the end distance 1/64 of the light is left, so the density is ln 64 / 1000, about
    // 0.00416.
    EXPECT_NEAR(std::exp(-1000 * std::bit_cast<float>(gpu.states.render[RS_FOGDENSITY])), 1.0 / 64, 1e-5);
}

TEST_F(GsysTest, LookupTexturesAndCubesComeAndGo) {
    gsys_CreateLookupTextures();
    std::vector<uint32_t> phong(256 * 256);
    Ghw::ReadTextureLevel(gsys_State.phongTexture, phong.data(), 0);
    // The alpha follows the column, here 7 and then 9. The colour follows the row: white in the
    // last one, still black in row 40.
    EXPECT_EQ(phong[255 * 256 + 7], 0x07ffffffu);
    EXPECT_EQ(phong[40 * 256 + 9], 0x09000000u);
    ASSERT_TRUE(gsys_State.grayTexture);
    gsys_ToggleGrayOverride();
    EXPECT_EQ(gsys_State.textureOverride, gsys_State.grayTexture);
    gsys_CreateCubeMaps();
    ASSERT_TRUE(gsys_Cubes.specular && gsys_Cubes.specular->texture);
    EXPECT_EQ(Ghw::CountObjects(KIND_CUBE), 3);
    gsys_Shutdown();
    // The second call must find nothing left to release. The destructor of the fixture calls it
    // once more.
    gsys_Shutdown();
    EXPECT_FALSE(gsys_State.textureOverride);
    EXPECT_FALSE(gsys_Cubes.environment);
    EXPECT_EQ(Ghw::CountObjects(KIND_CUBE), 0);
}

TEST(EnvironmentCube, ComesFromAFile) {
    RealGhw layer;
    test_UseContent();
    gsys_CreateCubeMaps();
    gsys_LoadEnvCubeMap("HwmCube.dds");
    GpuImageFile image;
    ASSERT_EQ(gpu_ReadTexture(*Ghw::GetDevice(), gsys_Cubes.environment->texture, &image), GPU_OK);
    ASSERT_EQ(image.faces.size(), 6u);
    // In memory the lowest byte of A8R8G8B8 comes first, and that is blue. Faces 2 and 3 of a cube
    // look up and down.
    auto blueOf = [&](size_t face) { return gpu_ConvertPixels(image.faces[face][0], FMT_A8R8G8B8).bytes[0]; };
    EXPECT_GT(blueOf(2), 120);   // the sky above, the ground below
    EXPECT_LT(blueOf(3), 80);
    gsys_Shutdown();
    pff_CloseAll();
}
