// Picture settings for each machine, and the loading screen.
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "gfx/pools.h"
#include "gfx/system/gsys.h"
#include "platform/desktop/window.h"
#include "render/manager/manager.h"
#include "render/manager/presets.h"
#include "support/support.h"
#include <fstream>

struct ManagerTest : GhwTest {
    ManagerTest() {
        if (!win_Sdl()) win_Create("tests", 640, 480, {});
        cfg_Settings = {};
        gfx_Manager = {};
    }
    ~ManagerTest() override {
        gfx_Manager.FreeLoadingImage();
        pool_Configure({});
    }
};

// ---- Presets ----

static HardwareClass Machine(bool fast, bool slow, bool largeMemory, int generation) {
    HardwareClass h{};
    h.cpuFast = fast, h.cpuSlow = slow, h.cpuMid = !fast && !slow;
    h.vramLarge = largeMemory;
    h.tnl = generation > 0, h.fixedOnly = generation == 0;
    h.shaders = h.ps11 = generation > 1;
    h.shaders2 = h.ps14 = h.ps20 = generation > 2;
    return h;
}

static std::vector<int> Levels(const VideoOptions& o) {
    return {o.terrain_polydetail, o.terrain_texdetail,  o.object_polydetail,   o.object_texdetail, o.water_quality,
            o.shadow_quality,     o.particle_density,   o.antialias_mode,      o.display_16x9,     o.texfilter_level,
            o.fbeffects_level,    o.shader_usage_level, o.texcompression_level};
}

static HardwareClass WithoutCard() {
    HardwareClass h = Machine(false, false, true, 3);
    h.software = true;
    return h;
}

TEST(Presets, FollowTheMachine) {
    struct Case {
        HardwareClass machine;
        int preset;
        std::vector<int> levels;
    };
    for (const Case& c : {Case{Machine(true, false, true, 0), PRESET_QUALITY, {0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0}},
                          {Machine(true, false, true, 3), PRESET_DEFAULT, {2, 3, 2, 2, 2, 3, 2, 0, 0, 1, 3, 2, 1}},
                          {Machine(true, false, true, 3), PRESET_QUALITY, {3, 3, 3, 3, 3, 3, 2, 0, 0, 3, 3, 2, 2}},
                          {WithoutCard(), PRESET_DEFAULT, {0, 1, 0, 2, 1, 1, 0, 0, 0, 0, 0, 2, 0}},
                          {Machine(false, true, false, 2), PRESET_PERFORMANCE, {0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1, 0}},
                          {Machine(false, false, false, 1), PRESET_QUALITY, {2, 2, 2, 2, 2, 2, 2, 0, 0, 2, 2, 0, 1}}})
        EXPECT_EQ(Levels(gfxmgr_PresetFor(c.machine, c.preset)), c.levels);
}

TEST(Presets, AFirstStartTakesWhatTheMachineDraws) {
    constexpr double ANY = 1e12, WINDOW = 1280 * 720;
    const HardwareClass card = Machine(true, false, true, 3);
    struct {
        const HardwareClass& machine;
        double speed;
        DisplayMode desktop;
        double most;
        int preset, width, height;
    } const cases[] = {{WithoutCard(), 0, {1920, 1080}, ANY, PRESET_DEFAULT, 1280, 720},
                       {WithoutCard(), 0, {3840, 2160}, WINDOW, PRESET_DEFAULT, 1280, 720},
                       {WithoutCard(), 0, {1920, 1200}, ANY, PRESET_DEFAULT, 1214, 758},
                       {WithoutCard(), 0, {1024, 768}, ANY, PRESET_DEFAULT, 1024, 768},
                       {card, 50e9, {3840, 2160}, ANY, PRESET_DEFAULT, 3840, 2160},
                       {card, 50e9, {3840, 2160}, WINDOW, PRESET_DEFAULT, 1280, 720},
                       {card, 50e9, {3840, 2160}, 4 * WINDOW, PRESET_DEFAULT, 2560, 1440},
                       {card, 0, {3840, 2160}, ANY, PRESET_PERFORMANCE, 1280, 720},
                       {card, 0, {1024, 768}, ANY, PRESET_PERFORMANCE, 1024, 768}};
    for (const auto& c : cases) {
        FirstChoice first = gfxmgr_ChooseFirst(c.machine, c.speed, c.desktop, c.most);
        EXPECT_EQ(first.preset, c.preset) << c.speed;
        EXPECT_EQ(first.mode.width, c.width) << c.speed;
        EXPECT_EQ(first.mode.height, c.height) << c.speed;
    }
    // A fine screen on a small card: fewer pixels, before there are fewer details.
    FirstChoice laptop = gfxmgr_ChooseFirst(card, 2e9, {3840, 2160}, ANY);
    EXPECT_EQ(laptop.preset, PRESET_DEFAULT);
    EXPECT_GT(laptop.mode.width, 1280);
    EXPECT_LT(laptop.mode.width, 3840);
}

TEST(Presets, RecommendedTexturesFitTheMemory) {
    HardwareClass best = Machine(true, false, true, 3);
    EXPECT_EQ(Levels(gfxmgr_RecommendedFor(best, 4096)), (std::vector<int>{3, 3, 3, 3, 3, 3, 2, 3, 0, 3, 3, 2, 2}));
    EXPECT_EQ(gfxmgr_RecommendedFor(best, 256).object_texdetail, 2);
    EXPECT_EQ(gfxmgr_RecommendedFor(best, 200).object_texdetail, 0);
    EXPECT_EQ(Levels(gfxmgr_RecommendedFor(Machine(true, false, true, 0), 4096)),
              (std::vector<int>{1, 1, 1, 1, 1, 1, 1, 3, 0, 1, 0, 0, 2}));
}

TEST(Presets, TheReportHasARowForEachMachine) {
    ASSERT_TRUE(gfxmgr_WritePresetReport("presets.txt"));
    std::ifstream file("presets.txt");
    int rows = 0;
    std::string last;
    for (std::string line; std::getline(file, line); ++rows) last = line;
    EXPECT_EQ(rows, 6 * 3 * 8);
    EXPECT_EQ(last, "GeForceFX / Radeon9800  256Mb      High      High      High   ");   // shadows, best quality
}

// ---- The display mode ----

TEST_F(ManagerTest, AboveTheThirdLevelOnlyListedModesCount) {
    int base = gfx_Manager.GetModeLevel(0);
    ASSERT_GE(base, 1);
    ASSERT_LE(base, 3);
    EXPECT_EQ(gfx_Manager.GetModeLevel(-9), 1);
    struct {
        uint32_t listed;   // of MODE_KEYS
        int level;
    } const cases[] = {{0x1f, 3}, {0x20, 6}, {0x60, 7}};
    for (auto& c : cases) {
        cfg_Settings.hw3d_modes = c.listed;
        for (int wanted : {4, 7}) EXPECT_EQ(gfx_Manager.GetModeLevel(wanted - base), c.level) << c.listed;
        EXPECT_EQ(gfx_Manager.GetModeLevel(8 - base), 8);
    }
}

TEST_F(ManagerTest, AModeThatTheDeviceRefusesHasFallbacks) {
    struct Case {
        int width, height, aa;   // asked
        int most;                // the widest that the device takes; smooth pictures: half of it
        int gotWidth, gotAa;     // 0: nothing
    };
    for (Case c : {Case{1280, 1024, 1, 4000, 1280, 1},
                   {1280, 1024, 1, 2000, 1280, 0},
                   {1280, 1024, 1, 1100, 1024, 0},
                   {1024, 768, 0, 900, 800, 0},
                   {1280, 1024, 0, 500, 0, 0}}) {
        gpu.canPresent = [&](const GpuPresentation& p) { return p.width <= (p.samples > 1 ? c.most / 2 : c.most); };
        gfx_Manager = {};
        ASSERT_TRUE(gfx_Manager.InitHardware());
        gfx_Manager.windowed = true;
        gfx_Manager.desktopWidth = 800, gfx_Manager.desktopHeight = 600;
        cfg_Settings.antialias_mode = c.aa;
        EXPECT_EQ(gfx_Manager.SetDisplayMode(c.width, c.height), c.gotWidth != 0);
        EXPECT_EQ(gfx_Manager.width, c.gotWidth);
        EXPECT_EQ(gfx_Manager.aaMode, c.gotAa);
        EXPECT_EQ(gfx_Manager.ShutdownHardware(), 0);
        EXPECT_EQ(gfx_Manager.ShutdownHardware(), GHW_NOT_STARTED);
    }
}

TEST_F(ManagerTest, PoolsAreSizedByTheVideoMemory) {
    gpu.textureMemory = 128 << 20;
    gfx_Manager.windowed = true;
    ASSERT_TRUE(gfx_Manager.InitHardware() && gfx_Manager.SetDisplayMode(640, 480));
    gfx_Manager.SizeBufferPools();
    pool_CreateBuffers();
    auto bytes = [](int kind) { return pool_Report(kind).substr(pool_Report(kind).find("Alloc")); };
    EXPECT_EQ(bytes(POOL_VERTICES), "Alloc 16384k\n");
    EXPECT_EQ(bytes(POOL_INDICES), "Alloc 2048k\n");
    EXPECT_EQ(bytes(POOL_SYSTEM_VERTICES), "Alloc 8192k\n");
}

// ---- Loading ----

TEST_F(ManagerTest, TheLoadingBarCreepsAheadOfWhatWasAsked) {
    gfx_Manager.windowed = true;
    ASSERT_TRUE(gfx_Manager.InitHardware() && gfx_Manager.SetDisplayMode(640, 480));
    gpu.Forget();
    gfx_Manager.DrawLoadingProgress(50);
    EXPECT_TRUE(gpu.draws.empty());   // no picture, no screen

    GImageRecord picture;
    AllocImage32(&picture, 64, 64);
    gfx_Manager.SetLoadingImage(picture);
    gpu.Forget();
    gfx_Manager.DrawLoadingProgress(50);
    EXPECT_EQ(gfx_Manager.loadShownValue, 1u);
    EXPECT_EQ(gpu.Count("Clear"), 1 + 4);   // the screen, then the bar's three frames and its filling
    gpu.Forget();
    for (int i = 0; i < 49; ++i) gfx_Manager.DrawLoadingProgress(50);
    EXPECT_EQ(gfx_Manager.loadShownValue, 50u);
    EXPECT_LT(gpu.Count("Clear"), 49 * (1 + 4));   // steps that follow each other at once share a picture
    gpu.Forget();
    gfx_Manager.RedrawLoadingProgress();   // within a tenth of a second, and nothing is new
    EXPECT_TRUE(gpu.draws.empty());
    gfx_Manager.loadLastTick -= 100;
    gfx_Manager.RedrawLoadingProgress();
    EXPECT_EQ(gfx_Manager.loadShownValue, 51u);
    for (int i = 0; i < 200; ++i) gfx_Manager.DrawLoadingProgress(100);
    EXPECT_EQ(gfx_Manager.loadShownValue, 100u);
    gfx_Manager.SetLoadingImage(picture);   // the next mission's
    EXPECT_EQ(gfx_Manager.loadShownValue, 0u);

    gpu.health = GPU_LOST;
    gpu.Forget();
    gfx_Manager.DrawLoadingProgress(10);
    EXPECT_TRUE(gpu.draws.empty());
}

TEST_F(ManagerTest, ModulesAreOnlyAskedWithADevice) {
    gfx_Manager.CreateModules(52);
    EXPECT_TRUE(gpu.calls.empty());
    Start();
    GImageRecord picture;
    AllocImage32(&picture, 64, 64);
    gfx_Manager.SetLoadingImage(picture);
    int before = *gpu.volatileResources;
    gfx_Manager.CreateModules(52);
    EXPECT_GT(*gpu.volatileResources, before);
    EXPECT_EQ(gfx_Manager.loadLastValue, 61);
    gfx_Manager.DestroyModules();
    EXPECT_EQ(*gpu.volatileResources, before);
}

TEST_F(ManagerTest, WhatIsKeptIsNotUnloaded) {
    Start();
    gsys_CreateLookupTextures();
    gfx_Manager.UnloadModules(/*keep=*/true);
    EXPECT_NE(gsys_State.grayTexture, nullptr);
    gfx_Manager.UnloadModules(/*keep=*/false);
    EXPECT_EQ(gsys_State.grayTexture, nullptr);
}
