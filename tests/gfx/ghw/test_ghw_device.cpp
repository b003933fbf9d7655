// The hardware layer's device: start, modes, loss and adapters.
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/ghw/machine/caps.h"
#include "gfx/ghw/resource/target.h"

namespace {

TEST_F(GhwTest, StartsOnceAndSaysSo) {
    gpu.adapters[0].driverVersion[3] = 17;
    EXPECT_EQ(Ghw::Startup(), 0);
    // Drops what the first start logged, so the comparison below sees the second call's line and
    // nothing else.
    NewLog();
    EXPECT_EQ(Ghw::Startup(), GHW_ALREADY_STARTED);
    EXPECT_EQ(NewLog(), "Error: Corvane has already been initted\n");
    EXPECT_NE(Ghw::GetD3D(), nullptr);
    EXPECT_STREQ(Ghw::GetAdapterName(0), "Recorder");
    // The build number set above is the last of the four version parts, so 17 reads as 0.0.0.17.
    EXPECT_STREQ(Ghw::GetDriverVersion(0), "0.0.0.17");
    EXPECT_EQ(Ghw::GetAdapterName(1), nullptr);
    // Three refusals: no window, an adapter index past the single adapter, and 5 where the valid
    // calls pass 3. None may leave the device half started, because the call after them has to
    // succeed.
    EXPECT_EQ(Ghw::Init(nullptr, 0, 640, 480, 1, true, 3, 0, false), GHW_BAD_WINDOW);
    EXPECT_EQ(Ghw::Init(AnyWindow(), 1, 640, 480, 1, true, 3, 0, false), GHW_BAD_ARGUMENT);
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 640, 480, 1, false, 5, 0, false), GHW_BAD_ARGUMENT);
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 640, 480, 1, true, 3, 0, false), 0);
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 640, 480, 1, true, 3, 0, false), GHW_ALREADY_STARTED);
}

TEST_F(GhwTest, FullScreenFallsBackToFewerColours) {
    gpu.deviceType = [](uint32_t display, uint32_t, bool) { return display == FMT_X1R5G5B5; };
    // A format without a usage passes, but with one D16 alone does. Together with the single
    // display format above, this leaves one 16-bit combination for the search to end on.
    gpu.deviceFormat = [](uint32_t, uint32_t usage, uint32_t format) { return !usage || format == FMT_D16; };
    EXPECT_EQ(Start(false), 0);
    EXPECT_EQ(gpu.presentation.format, FMT_A1R5G5B5);
    EXPECT_EQ(gpu.presentation.depthFormat, FMT_D16);
    Ghw::Shutdown();
    // With no display format accepted the search runs dry. The failed Init must leave no device
    // behind, which is why the later health check answers GHW_NOT_STARTED.
    gpu.deviceType = [](uint32_t, uint32_t, bool) { return false; };
    NewLog();
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 640, 480, 1, false, 3, 0, false), GHW_FAILED);
    EXPECT_NE(NewLog().find("Unable to find any valid display combinations\n"), std::string::npos);
    EXPECT_EQ(Ghw::CheckDeviceLost(), GHW_NOT_STARTED);
    EXPECT_EQ(gpu.Count("CheckDeviceType", {}), 12 + 20 + 10);
}

TEST_F(GhwTest, WindowsNeverGetAnAlphaBackBuffer) {
    gpu.desktopDepth = 16;
    // Refusing each depth match makes the search go through all its candidates, so the count below
    // is the full list rather than the part before a success.
    gpu.depthMatch = [](uint32_t, uint32_t, uint32_t) { return false; };
    Ghw::Startup();
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 640, 480, 1, true, 3, 0, false), GHW_FAILED);
    EXPECT_EQ(gpu.Count("CheckDeviceType"), 6);   // the desktop's class, whatever was asked
    // The first two arguments are the display and back buffer formats. Their being equal is what
    // rules out an alpha variant such as A1R5G5B5 over X1R5G5B5.
    for (const GpuCall& call : gpu.calls) EXPECT_TRUE(call.name != "CheckDeviceType" || call.args[0] == call.args[1]);
}

TEST_F(GhwTest, AntialiasingModes) {
    // Each row holds the quality levels the device reports, the mode asked for, the sample count
    // expected and a line the log must contain. By default the list is 2x and 4x, so mode 2 gives
    // 4 samples and mode 3 runs past the end and gives 0. In the third row, three levels for one
    // sample are q0 to q2, and mode 3 ends on q2.
    struct {
        std::function<int(int)> levels;
        int aa, samples;
        const char* line;
    } cases[] = {
        {{}, 2, 4, "Selected AA: 4x maskable\n"},
        {{}, 3, 0, "Maskable AA: 2x 4x \n"},   // there are only two
        {[](int samples) { return samples == 1 ? 3 : 0; }, 3, 1, "Selected AA: q2 non-maskable\n"},
        {[](int) { return 0; }, 1, 0, "AA not supported: 0\n"},
    };
    for (auto& c : cases) {
        gpu.qualityLevels = c.levels;
        NewLog();
        EXPECT_EQ(Start(true, 3, c.aa), 0);
        EXPECT_EQ(gpu.presentation.samples, c.samples) << c.line;
        EXPECT_NE(NewLog().find(c.line), std::string::npos) << c.line;
        Ghw::Shutdown();
    }
}

TEST_F(GhwTest, WideScreensNeedHardwareTransform) {
    gpu.caps.hardwareTransform = false;
    Ghw::Startup();
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 1280, 1024, 1, false, 3, 0, false), GHW_FAILED);
    // The size is turned down before the format search begins. The refusal also leaves the layer
    // started, so 1024 by 768 can follow without another Startup.
    EXPECT_EQ(gpu.Count("CheckDeviceType"), 0);
    EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 1024, 768, 1, false, 3, 0, false), 0);
}

TEST_F(GhwTest, VerticalBlanks) {
    // In full screen, mode 0 follows vsync with 1 or 0 blanks and leaves the refresh rate at 0.
    // Modes 2 and 4 fix that many blanks at 60 whatever vsync says, while 7 gives no blanks at 60.
    // In a window, mode 2 with vsync gives 0 blanks and no rate.
    struct {
        int mode;
        bool windowed, vsync;
        int blanks, refresh;
    } cases[] = {{0, false, true, 1, 0},  {0, false, false, 0, 0}, {2, false, false, 2, 60}, {4, false, true, 4, 60},
                 {7, false, true, 0, 60}, {2, true, true, 0, 0},   {0, true, true, 1, 0}};
    // One Startup serves all the rows: Init works again after each Shutdown.
    Ghw::Startup();
    for (auto& c : cases) {
        // Has to be set before Init, which turns it into the presentation values read below.
        Ghw::device.presentMode = c.mode;
        EXPECT_EQ(Ghw::Init(AnyWindow(), 0, 640, 480, 1, c.windowed, 3, 0, c.vsync), 0);
        EXPECT_EQ(gpu.presentation.verticalBlanks, c.blanks);
        EXPECT_EQ(gpu.presentation.refreshRate, c.refresh);
        Ghw::Shutdown();
    }
}

static int preResets, postResets;

TEST_F(GhwTest, LostDeviceComesBackWithEverythingRemade) {
    ASSERT_EQ(Start(), 0);
    GStaticVB vertices;
    ASSERT_EQ(vertices.Init(1000, false), 0);
    GTexRT* target = Ghw::CreateTarget(64, 64);
    Ghw::SetResetCallbacks([] { ++preResets; }, [] { ++postResets; });
    // The counters are static and keep their values between runs, so they start from zero here,
    // after the callbacks are registered and before the device is lost.
    preResets = postResets = 0;

    gpu.health = GPU_LOST;
    // While the device is merely lost there is nothing to reset yet. The single preResets counted
    // below belongs to the next check.
    EXPECT_EQ(Ghw::CheckDeviceLost(), GHW_DEVICE_LOST);
    gpu.health = GPU_NOT_RESET;
    gpu.results["Reset"] = GPU_FAILED;
    // The owners let go of their buffers before Reset is tried, so a failed Reset leaves them
    // empty, with the first callback run and the second still waiting.
    EXPECT_EQ(Ghw::CheckDeviceLost(), GHW_FAILED);
    EXPECT_EQ(preResets, 1);
    EXPECT_EQ(postResets, 0);
    EXPECT_EQ(vertices.buffer, nullptr);

    // Removes the forced failure but not the GPU_NOT_RESET state, so the next check tries Reset
    // again.
    gpu.results.clear();
    EXPECT_EQ(Ghw::CheckDeviceLost(), GHW_FAILED);   // this frame is skipped too
    EXPECT_EQ(postResets, 1);
    // Direct3D 9 refuses a Reset while resources in the default pool are still alive, so the
    // number left at that moment must be zero.
    EXPECT_EQ(gpu.leftAtReset, 0);
    EXPECT_NE(vertices.buffer, nullptr);
    EXPECT_NE(target->texture, nullptr);
    EXPECT_NE(Ghw::mainVertices.buffer, nullptr);
    EXPECT_EQ(Ghw::CheckDeviceLost(), 0);
    vertices.Release();
    Ghw::FreeTarget(target);
}

TEST_F(GhwTest, ChangingTheModeKeepsTheDevice) {
    ASSERT_EQ(Start(), 0);
    Ghw::SetGamma(2);
    // Clears the recorded calls, so the one gamma ramp counted below was sent because of the mode
    // change and not by SetGamma.
    gpu.Forget();
    EXPECT_EQ(Ghw::ChangeMode(800, 600, false, 3, 1, true), 0);
    EXPECT_EQ(gpu.presentation.width, 800);
    EXPECT_EQ(gpu.presentation.samples, 2);
    // ChangeMode takes no window, so the one given at the start has to carry over.
    EXPECT_EQ(gpu.presentation.window, AnyWindow());
    EXPECT_EQ(gpu.Count("SetGammaRamp"), 1);
    gpu.results["Reset"] = GPU_FAILED;
    EXPECT_EQ(Ghw::ChangeMode(1024, 768, false, 3, 0, true), GHW_FAILED);
    EXPECT_EQ(Ghw::device.presentation.width, 800);   // what the next attempt goes back to
}

// The shell closes the device and makes a new one for every display mode; targets of other modules live on.
TEST_F(GhwTest, OwnersOutliveTheDevice) {
    ASSERT_EQ(Start(), 0);
    GTexRT* target = Ghw::CreateTarget(64, 64);
    Ghw::Shutdown();
    EXPECT_FALSE(gpu.hasDevice);
    // Shutdown releases the target's device resources but not the target itself. The same pointer
    // is selected on the next device below without being created again.
    EXPECT_EQ(*gpu.volatileResources, 0);
    EXPECT_EQ(Start(), 0);
    EXPECT_EQ(target->Select(0, 1), 0);
    EXPECT_EQ(target->Deselect(), 0);
    Ghw::FreeTarget(target);
}

TEST_F(GhwTest, CapsWithinTheLimitsOfTheSettings) {
    // A reported width of zero comes out as 256.
    gpu.caps.maxTextureWidth = 0;
    ASSERT_EQ(Start(), 0);
    GhwCaps caps;
    EXPECT_EQ(Ghw::GetCaps(&caps), 0);
    EXPECT_EQ(caps.maxTextureWidth, 256);
    EXPECT_EQ(caps.aaModes, 2);
    Ghw::SetShaderLimits(0x101, 0x101);
    Ghw::GetEffectiveCaps(&caps);
    // The mask keeps bits 7 to 11, so flags outside the shader group can't disturb the comparison.
    EXPECT_EQ(caps.flags & 0xF80,
              CAPS_VERTEX_SHADERS | CAPS_PIXEL_SHADERS | CAPS_PIXEL_SHADERS_11 | CAPS_PIXEL_SHADERS_20);
    Ghw::SetShaderLimits(0, 0);
    Ghw::GetEffectiveCaps(&caps);
    EXPECT_EQ(caps.flags & 0xF80, CAPS_PIXEL_SHADERS_20);
    EXPECT_EQ(Ghw::ReadCaps(&caps, 1), GHW_BAD_ARGUMENT);
}

TEST_F(GhwTest, DisplayModesBySizeAndAspect) {
    gpu.modes = {{640, 480, 60},  {1024, 768, 60},  {1024, 768, 75},  {1280, 1024, 60},
                 {1280, 720, 60}, {1680, 1050, 60}, {1024, 1280, 60}, {2560, 1440, 60}};
    Ghw::Startup();
    GhwDisplayMode modes[8];
    // Eight modes go in and five come out, so the return value is the number of entries written,
    // not the number offered. With room for two, the last call below stops at 2.
    ASSERT_EQ(Ghw::EnumDisplayModes(modes, 8), 5);
    int aspects[5];
    for (int i = 0; i < 5; ++i) aspects[i] = modes[i].aspect;
    EXPECT_EQ(std::vector<int>(aspects, aspects + 5), (std::vector<int>{1, 2, 3, 4, 1}));
    EXPECT_EQ(Ghw::EnumDisplayModes(modes, 2), 2);
}

TEST_F(GhwTest, OldAdaptersByName) {
    // Vendor, device and driver build go in, and a predicate on the resulting workarounds comes
    // out. The last row repeats device 0x330 under vendor 0 and gets none of its treatment, so a
    // device number counts only together with its vendor.
    struct {
        uint32_t vendor, device;
        uint16_t build;
        bool (*holds)(const GhwWorkarounds&);
    } cases[] = {
        {0x10DE, 0x110, 4000,
         [](auto& q) { return q.noStaticBuffers && q.multipass && !q.multilight && q.coarseDxt1; }},
        {0x10DE, 0x200, 100, [](auto& q) { return q.multilight && q.formatTable == 3 && !q.adapterB; }},
        {0x10DE, 0x330, 9999, [](auto& q) { return q.adapterB && !q.coarseDxt1; }},
        {0x121A, 5, 0, [](auto& q) { return q.resendEachFrame && q.noCurrentArgument && q.textureSizeCap == 256; }},
        {0x1002, 0x4C42, 0, [](auto& q) { return q.tristrip && q.forced.size() == 2; }},
        {0x8086, 0x7800, 0, [](auto& q) { return q.noCurrentArgument; }},
        {0, 0x330, 0, [](auto& q) { return !q.adapterB && q.forced.empty() && q.bias[0] > 0; }},
    };
    for (auto& c : cases) {
        // The adapter must be described before Start, since the workarounds are settled there. The
        // Shutdown at the end of the turn lets the next row start afresh.
        gpu.adapters[0].vendorId = c.vendor;
        gpu.adapters[0].deviceId = c.device;
        gpu.adapters[0].driverVersion[3] = c.build;
        ASSERT_EQ(Start(), 0);
        EXPECT_TRUE(c.holds(Ghw::device.quirks)) << std::hex << c.vendor << " " << c.device;
        Ghw::Shutdown();
    }
}

}   // namespace
