// Effects on the finished picture.
#include "game/game.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/system/gsys.h"
#include "render/post/framefx.h"
#include "render/post/passes.h"
#include <cstring>

struct PostEffects : GhwTest {
    ~PostEffects() override {
        Unload();
        game_Video = {};
    }
    static void Unload() {
        framefx_UnloadShaders();
        framefx_ReleaseVertexBuffer();
        framefx_DestroyTargets();
    }
    void Load(int width = 800, int height = 600, int level = 2) {
        game_Video.fbeffects_level = level;
        if (!Ghw::GetDevice()) {
            Ghw::Startup();
            ASSERT_EQ(Ghw::Init(AnyWindow(), 0, width, height, 1, true, 3, 0, false), 0);
        }
        Ghw::SetShaderLimits(0x101, 0x104);
        framefx_Init();
        framefx_CreateTargets();
        framefx_RestoreVertexBuffer();
        framefx_LoadShaders();
        NewLog();
        gpu.Forget();
    }
    int Copies() { return gpu.Count("StretchRect"); }
};

TEST_F(PostEffects, TheCopyIsThePowerBelowTheScreen) {
    struct {
        int width, height, copyWidth, copyHeight;
    } const cases[] = {{800, 600, 512, 512}, {1280, 1024, 1024, 512}, {640, 480, 512, 256}, {1024, 1024, 512, 512}};
    for (const auto& c : cases) {
        Unload();
        Ghw::Shutdown();
        Ghw::Close();
        Load(c.width, c.height);
        EXPECT_EQ(frameFx.copy->width, c.copyWidth);
        EXPECT_EQ(frameFx.copy->height, c.copyHeight);
    }
}

TEST_F(PostEffects, DeathTakesMorePassesAsItGoesOn) {
    Load();
    for (auto [strength, passes] : {std::pair(0.0f, 1), {1.99f, 1}, {2.0f, 2}, {7.9f, 2}, {8.0f, 3}}) {
        gpu.Forget();
        framefx_Apply(POST_DEATH, strength);
        EXPECT_EQ(gpu.draws.size(), static_cast<size_t>(passes + 1)) << strength;   // one more shrinks the picture
        EXPECT_EQ(gpu.draws.back().type, uint32_t{PT_TRIANGLEFAN});
        EXPECT_EQ(gpu.draws.back().count, 4);
    }
}

TEST_F(PostEffects, LightDamageOnlyMixesIn) {
    Load();
    framefx_Apply(POST_DAMAGE, 0.25f);
    ASSERT_EQ(gpu.draws.size(), 2u);
    EXPECT_EQ(gpu.states.pixelConstants[0][3], 0.5f);
    EXPECT_EQ(gpu.states.render[RS_SRCBLEND], uint32_t{BLEND_SRCALPHA});
    float corner[13];
    std::memcpy(corner, gpu.draws[1].vertices.data(), sizeof corner);
    for (int tap = 0; tap < 4; ++tap) EXPECT_EQ(corner[5 + 2 * tap], 1 / 512.0f);
}

TEST_F(PostEffects, LevelsDecideWhatRuns) {
    Load(800, 600, 0);
    framefx_Apply(POST_DAMAGE, 1);
    EXPECT_TRUE(gpu.draws.empty());
    framefx_ApplyLate(POST_THERMAL, 0);
    EXPECT_EQ(gpu.draws.size(), 2u);
    EXPECT_FALSE(framefx_HasAltBuffer());
    Load(800, 600, 3);
    EXPECT_TRUE(framefx_HasAltBuffer() && frameFx.altBuffer);
}

TEST_F(PostEffects, TheSeventeenthFailureSwitchesThemOff) {
    Load();
    gpu.results["StretchRect"] = GPU_FAILED;
    for (int i = 0; i < 16; ++i) framefx_Apply(POST_DAMAGE, 1);
    EXPECT_EQ(NewLog().find("System Disabled"), std::string::npos);
    for (int i = 0; i < 3; ++i) framefx_Apply(POST_DAMAGE, 1);
    std::string log = NewLog();
    size_t at = log.find("FrameFX: System Disabled\n");
    EXPECT_NE(at, std::string::npos);
    EXPECT_EQ(log.find("FrameFX", at + 1), std::string::npos);
    EXPECT_EQ(Copies(), 17 * 2);   // each tried a second time without filtering
    EXPECT_TRUE(gpu.draws.empty());
    gpu.results.clear();
    framefx_Init();
    framefx_Apply(POST_DAMAGE, 1);
    EXPECT_FALSE(gpu.draws.empty());
}

// Else the glow would be painted over the frame.
TEST_F(PostEffects, AGlowWithoutItsBufferLeavesTheFrameAlone) {
    Load(800, 600, 3);
    gpu.results["SetRenderTarget"] = GPU_FAILED;
    framefx_Apply(POST_GLOW, 0);
    EXPECT_EQ(gpu.Count("Clear"), 0);
    EXPECT_TRUE(gpu.draws.empty());
    EXPECT_NE(NewLog().find("could not select altbuffer"), std::string::npos);
}
