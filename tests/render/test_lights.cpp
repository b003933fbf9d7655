// Lamps: which are chosen, and what they reach.
#include "gfx/ghw/ghw_fixture.h"
#include "render/lights/lights.h"
#include "render/lights/projectors.h"
#include "support/game.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/pools.h"
#include <cmath>

struct LightTest : GhwTest {
    LightTest() {
        Start();
        light_Reset();
    }
    ~LightTest() override { light_Reset(); }
    static LightHandle At(int x, int mode = LIGHT_STEADY, int ticks = -1, Fixed radius = 2 << 16) {
        return light_Create({x << 16, 0, 0}, radius, 0xffffff, mode, ticks);
    }
    static FixedVec Corner(int size) { return {size << 16, size << 16, size << 16}; }
};

TEST_F(LightTest, SlotsAreReusedAndTheTableHasAnEnd) {
    for (int i = 0; i < MAX_LIGHTS; ++i) ASSERT_EQ(At(0), i | 0x8000);
    EXPECT_EQ(At(0), 0);
    light_Free(0x8011);
    EXPECT_EQ(At(0), 0x8011);
    light_Free(0xffff);   // no such slot
    light_SetIntensity(0xffff, 1);
    light_SetPosition(17, {});   // not a handle
    EXPECT_FALSE(light_Get(17));
}

TEST_F(LightTest, LightsFadeFlashAndWaitByTheirMode) {
    LightHandle fading = At(0, LIGHT_FADING, 31), frame = At(1, LIGHT_EACH_FRAME), flash = At(2, LIGHT_FLASH, 5),
                endless = At(3, LIGHT_FADING, 0);
    light_Tick();
    EXPECT_FLOAT_EQ(light_Get(fading)->intensity, 30.0f / 31);
    EXPECT_FLOAT_EQ(light_Get(endless)->intensity, 1);
    light_EndFrame();
    EXPECT_FALSE(light_Get(frame)->Lit());
    EXPECT_EQ(light_Get(flash)->mode, LIGHT_FADE_AND_KEEP);
    light_SetIntensity(frame, 1);
    EXPECT_TRUE(light_Get(frame)->Lit());
    for (int i = 0; i < 4; ++i) light_Tick();
    EXPECT_FALSE(light_Get(flash)->Lit());   // dark, but it keeps its place
    for (int i = 0; i < 26; ++i) light_Tick();
    EXPECT_FALSE(light_Get(fading));
    // A flash that ends before any frame does keeps its place too.
    LightHandle late = At(4, LIGHT_FLASH, 2);
    light_Tick(), light_Tick(), light_Tick();
    ASSERT_TRUE(light_Get(late));
    EXPECT_FALSE(light_Get(late)->Lit());
}

TEST_F(LightTest, TheNearestLightsAreChosen) {
    for (int x : {5, -3, 1, 4, -1, 2}) At(x, LIGHT_STEADY, -1, 9 << 16);
    LightHandle far = At(500);
    auto found = light_FindInBox({}, Corner(0), 4);
    ASSERT_EQ(found.size(), 4u);
    std::vector<int> places;
    for (LightHandle light : found) places.push_back(light_Get(light)->position.x >> 16);
    EXPECT_EQ(places, (std::vector<int>{1, -1, 2, -3}));
    gpu.Forget();
    light_ChooseHardwareLights({}, Corner(0));
    EXPECT_EQ(gpu.states.lit.size(), 4u);
    EXPECT_EQ(light_GetCandidates().size(), 6u);
    light_ChooseHardwareLights({500 << 16, 0, 0}, {500 << 16, 0, 0});
    EXPECT_EQ(gpu.states.lit, std::vector<int>{FIRST_HARDWARE_LIGHT + (far & 0x7fff)});
    light_SetDisabled(true);
    EXPECT_TRUE(light_FindInBox({}, Corner(0), 4).empty());
}

TEST_F(LightTest, OwnersDecideWhoIsLit) {
    DCB house, other;
    LightHandle lamp = At(0);
    EXPECT_TRUE(light_PassesOwnerFilter(lamp));
    light_SetOwner(lamp, &house, 3);
    struct {
        const DCB* first;
        int part;
        const DCB* second;
        int secondPart;
        bool passes;
    } CASES[] = {{nullptr, 0, nullptr, 0, false},
                 {&house, 3, nullptr, 0, true},
                 {&house, 2, nullptr, 3, false},
                 {&house, 0, &other, 3, true},
                 {&other, 3, &house, 0, true}};
    for (auto& c : CASES) {
        light_SetOwnerFilter(c.first, c.part);
        light_SetSecondaryOwnerFilter(c.second, c.secondPart);
        EXPECT_EQ(light_PassesOwnerFilter(lamp), c.passes);
    }
    light_SetOwnerFilter(nullptr, 0);
    light_SetSecondaryOwnerFilter(nullptr, 0);
}

TEST_F(LightTest, TheFirstFourProjectedLightsHaveAPictureEach) {
    static int drawn;
    drawn = 0;
    for (int x = 0; x < 5; ++x)
        light_CreateProjected({x << 16, 0, 0}, 1 << 16, 9 << 16, math_FloatIdentity(), {0, 0, 1}, 0xffffff,
                              LIGHT_STEADY, -1);
    light_SetProjectorScene([] { ++drawn; });
    light_BeginFrame();
    light_RenderProjectorTargets();   // there is nothing to draw them into
    EXPECT_EQ(drawn, 0);
    light_CreateProjectorTargets();
    light_RenderProjectorTargets();
    EXPECT_EQ(drawn, 4);
    EXPECT_NE(light_GetProjectedPicture(0), light_GetProjectedPicture(3));
    light_SetProjectorScene(nullptr);
    light_Release();
    EXPECT_EQ(light_GetProjectedPicture(0), light_GetProjectedPicture(3));
}

TEST_F(LightTest, ALightWithoutRadiusDividesByNothing) {
    LightShaderParams params;
    ASSERT_TRUE(light_GetShaderParams(At(1, LIGHT_STEADY, -1, 0), &params));
    EXPECT_TRUE(std::isfinite(params.position[3]));
    EXPECT_TRUE(std::isfinite(params.attenuation[2]));
}

TEST_F(LightTest, ABlackLightIsNotWorthAPass) {
    LightHandle lamp = At(1, LIGHT_STEADY, -1, 1 << 16);
    LightShaderParams params;
    for (float intensity : {0.0f, 0.01f}) {
        light_SetIntensity(lamp, intensity);
        EXPECT_EQ(light_GetShaderParams(lamp, &params), intensity > 0);
    }
}

TEST_F(LightTest, TheDeviceAndEffectsGetTheSameLight) {
    LightHandle lamp = At(1, LIGHT_STEADY, -1, 1 << 16);
    GpuLight hardware;
    ASSERT_TRUE(light_FillHardwareLight(lamp & 0x7fff, &hardware));
    EXPECT_FLOAT_EQ(hardware.diffuse.r, 1.494140625f);
    EXPECT_FLOAT_EQ(hardware.range, 1.25f);
    EXPECT_FLOAT_EQ(hardware.attenuation2, 9.6f);
    LightShaderParams params;
    ASSERT_TRUE(light_GetShaderParams(lamp, &params));
    EXPECT_FLOAT_EQ(params.color[0], 0.99609375f);
    EXPECT_FLOAT_EQ(params.attenuation[2], 9.6f);
    EXPECT_FLOAT_EQ(params.position[2], 1);   // the world's x is ahead
    light_SetIntensity(lamp, 0);
    EXPECT_FALSE(light_GetShaderParams(lamp, &params));
    light_SetSwitch(4, false);
    light_SetSwitch(2, false);
    int32_t switches[4];
    light_GetSwitches(switches);
    EXPECT_EQ(switches[2], 0);
    EXPECT_EQ(switches[3], FIXED_ONE);
}

// The landing ship has one on its bridge.
TEST(LampsOfModels, GoWithWhatCarriesThem) {
    PlayedGame game("tarn6.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    DCB* ship = dcb_FindBySsn(95);
    ASSERT_TRUE(ship && light_Get(ship->light));
    FixedVec before = light_Get(ship->light)->position;
    ship->pose.position.x -= 40 * FIXED_ONE;
    game.Play(2);
    FixedVec way = light_Get(ship->light)->position - before;
    EXPECT_NEAR(math_ToFloat(way.x), -40, 0.5f);
    EXPECT_NEAR(math_ToFloat(way.y), 0, 0.5f);

    // What leaves a house no longer lights a room there.
    DCB* house = dcb_GetObject(POOL_STATIC, 1);
    ship->rooms[0] = dcb_MakeRoomRef(house, 2);
    attach_MoveLights(ship);
    EXPECT_EQ(light_Get(ship->light)->owner, house);
    game.Play(70);
    EXPECT_FALSE(light_Get(ship->light)->owner);
}
