// Lights that the game itself never makes, on the real device: those that throw a picture, and those of a machine
// without shaders.
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "gfx/system/c4fx.h"
#include "render/lights/looks.h"
#include "render/lights/projectors.h"
#include "render/scene.h"
#include <gtest/gtest.h>

namespace {

struct LightPasses : testing::Test {
    ModelScene scene{320, 240};
    LightPasses() { light_ClearAll(); }
    ~LightPasses() override {
        light_Release();
        file_SetPreferDisk(false);
        pff_CloseAll();
    }
};

int Red(uint32_t c) { return static_cast<int>(c >> 16 & 255); }
int Green(uint32_t c) { return static_cast<int>(c >> 8 & 255); }
int Blue(uint32_t c) { return static_cast<int>(c & 255); }

// Adds the thrown picture in red, the round spot in green, and in blue how near a place is to the light.
constexpr char THROWN[] = R"(
EffectInfo < EffectTag = "thrown"; >;
#define BLEND_NONE
technique Thrown < ttype = 0; > {
    pass { vertex = Lit; pixel = Lit; }
    pass < light_ops = true; zmode = 1; > { vertex = Thrown; pixel = Thrown; blend = add; fog = off; }
}
#include "_scene.fx"
#include "_model.fx"
mat4 SpotLightProjMatrix;
sampler2D TexCookie { address = clamp; };
vertex Thrown {
void vertex() {
    PlaceModel();
    oCoord[0] = SpotLightProjMatrix * vec4(at, 1.0);
    oCoord[1].x = dot(vec4(at, 1.0), VecDepthMaskPlane);
}
}
pixel Thrown {
vec4 pixel() {
    vec2 place = coord[0].xy / max(coord[0].w, 0.001), depth = vec2(coord[1].x, 0.5);
    float near = texture(TexDepthGradTest, depth).r * step(0.01, texture(TexDepthGradWrite, depth).a);
    return vec4(texture(TexCookie, place).r, texture(TexSpot2D, place).g, near, 1.0);
}
}
)";

// From a point on the axis through the crate's middle, ahead along z: renderer axes to the light's picture.
Mat4 ThrownFrom(Vec3 eye, float wide, float near, float far) {
    Mat4 lens{};
    lens.m[0][0] = lens.m[1][1] = 1 / wide;
    lens.m[2][2] = far / (far - near), lens.m[3][2] = -near * far / (far - near), lens.m[2][3] = 1;
    return math_MulFloatMatrix4(math_FloatTranslation(-eye.x, -eye.y, -eye.z), lens);
}

TEST_F(LightPasses, AThrownPictureLandsWhereItIsAimedAt) {
    std::string text = THROWN;
    asc_Scramble(text.data(), text.size(), KEY_EFFECTS);
    ASSERT_TRUE(file_Replace("thrown.fx", std::string(SCRAMBLED_MARK) + text));
    file_SetPreferDisk(true);
    EffectRecord* effect = fx_Compile("thrown.fx", {}, false);
    ASSERT_TRUE(effect);
    GpmModel* crate = modelgpm_GetModel("crate");
    ASSERT_TRUE(crate);
    for (GpmMaterial& material : crate->materials) material.effect = effect;

    scene.LookAt({0, 0.5f, 0}, 3, 0, 0);
    auto see = [&](float aside) {
        Vec3 eye{aside, 0.5f, -4};
        LightHandle light =
            light_CreateProjected({math_ToFixed(eye.z), math_ToFixed(-eye.x), math_ToFixed(eye.y)}, FIXED_ONE,
                                  9 * FIXED_ONE, ThrownFrom(eye, 0.05f, 1, 9), {0, 0, 2}, 0xffffff, LIGHT_STEADY, -1);
        Picture picture = scene.Draw([&] {
            light_FindInBox({-FIXED_ONE, -FIXED_ONE, -FIXED_ONE}, {FIXED_ONE, FIXED_ONE, FIXED_ONE}, 3);
            ModelScene::Submit(crate);
        });
        light_Free(light);
        return picture;
    };
    Picture dark = see(50), lit = see(0);
    auto at = [](const Picture& p, int x, int y) { return p.pixels[static_cast<size_t>(y * p.width + x)]; };
    uint32_t before = at(dark, 160, 120), middle = at(lit, 160, 120);
    EXPECT_GT(Red(middle), Red(before) + 60);
    EXPECT_GT(Green(middle), Green(before) + 60);
    EXPECT_GT(Blue(middle), Blue(before) + 60);
    int changed = 0;
    for (size_t i = 0; i < lit.pixels.size(); ++i) changed += Red(lit.pixels[i]) > Red(dark.pixels[i]) + 8;
    EXPECT_GT(changed, 500);
    EXPECT_LT(changed, 8000) << "it lit more than its spot";

    // With targets it throws what stands before it: here a red pane over the upper half.
    light_CreateProjectorTargets();
    light_SetProjectorScene([] {
        GpuRect upper{0, 0, 512, 256};
        Ghw::SetClearColor(0xffff0000);
        Ghw::Clear(&upper, CLEAR_TARGET);
    });
    light_CreateProjected({-4 * FIXED_ONE, 0, FIXED_ONE / 2}, FIXED_ONE, 9 * FIXED_ONE,
                          ThrownFrom({0, 0.5f, -4}, 0.05f, 1, 9), {0, 0, 1}, 0xffffff, LIGHT_STEADY, -1);
    light_BeginFrame();
    light_RenderProjectorTargets();
    light_Free(0x8000);
    light_SetProjectorScene(nullptr);
    Picture pane = see(0);
    int higher = 0, lower = 0;
    for (int y = 0; y < pane.height; ++y)
        for (int x = 0; x < pane.width; ++x) (y < 120 ? higher : lower) += Red(at(pane, x, y)) > Red(at(lit, x, y)) + 8;
    EXPECT_GT(higher, 500);
    EXPECT_LT(lower, 50);
}

// A floor under a lamp, by both passes: bright below it, dark where it ends. The first pass replaces what was there.
TEST_F(LightPasses, BothPassesLightTheFloorBelowALamp) {
    uint32_t white = 0xffffffff, up = 0xff8080ff;   // a normal of the ground
    GTexture *surface = Ghw::CreateTexture("white", &white, PIXELS_A8R8G8B8, 1, 1, 0),
             *normals = Ghw::CreateTexture("up", &up, PIXELS_A8R8G8B8, 1, 1, 0);
    c4fx_CreateBuffers();
    LightHandle lamp = light_Create({0, 0, FIXED_ONE}, 5 * FIXED_ONE / 2, 0xffffff, LIGHT_STEADY, -1);
    scene.LookAt({0, 0, 0}, 10, 0, 89);
    constexpr uint32_t GREY = 0xff404040;
    auto see = [&](void (*select)(LightHandle, bool), bool first) {
        Picture p = scene.Draw(
            [&] {
                gsys_SetWorldMatrix(math_FloatIdentity());
                Ghw::textureSlots[1] = surface, Ghw::textureSlots[8] = normals;
                select(lamp, first);
                C4fxVertex floor[4]{};
                for (int i = 0; i < 4; ++i)
                    floor[i] = {i & 1 ? 20.0f : -20.0f, 0, i & 2 ? -20.0f : 20.0f, 0xffffffff, 0, 0, 0, 0, 0};
                c4fx_DrawPrimitive(PT_TRIANGLESTRIP, floor, 4);
            },
            GREY);
        auto at = [&p](int x) { return Red(p.pixels[static_cast<size_t>(120 * p.width + x)]); };
        return std::pair(at(160), at(4));
    };
    for (auto select : {light_SelectFixedFunctionPass, light_SelectShaderPass}) {
        auto [below, beyond] = see(select, /*first=*/true);
        EXPECT_GT(below, 0x18);
        EXPECT_EQ(beyond, 0);
        auto [added, kept] = see(select, /*first=*/false);
        EXPECT_NEAR(added, std::min(below + 0x40, 255), 3);
        EXPECT_NEAR(kept, 0x40, 1);
    }
    c4fx_ReleaseBuffers();
}

// A menu opens and closes them for each look at a soldier.
TEST_F(LightPasses, NothingStaysBehind) {
    light_Release();
    int materials = Ghw::CountObjects(KIND_MATERIAL);
    light_ClearAll();
    EXPECT_GT(Ghw::CountObjects(KIND_MATERIAL), materials);
    light_ClearAll();
    light_Release();
    EXPECT_EQ(Ghw::CountObjects(KIND_MATERIAL), materials);
}

}   // namespace
