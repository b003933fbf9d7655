// What the world pass draws and in which order, in the starter mission on a device that only remembers.
#include "combat/player/player.h"
#include "combat/rounds/range.h"
#include "core/files/files.h"
#include "game/game.h"
#include "game/text/messages.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/camera.h"
#include "render/frame/frame.h"
#include "render/frame/screenshot.h"
#include "render/frame/snapshot.h"
#include "render/frame/view.h"
#include "render/frame/world.h"
#include "render/lights/looks.h"
#include "render/objects/draw.h"
#include "render/objects/light.h"
#include "render/queue/entry.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "support/gpu/gpu_recorder.h"
#include "support/support.h"
#include "world/env/environment.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/data/description.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/marks/parts.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/foliage/layers.h"
#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <sys/resource.h>

namespace {

constexpr int HOUSE = 200;
constexpr uint32_t MAP_NO_TERRAIN = 0x10;

// The order of the members matters: the game comes last, so the device and the problem log exist
// before it starts and outlive it.
struct World : testing::Test {
    ProblemLog problems;   // this device compiles no effects
    GpuRecorder gpu;
    PlayedGame game{"island.bms", 320, 240};

    // A fatal failure here keeps the test body from running on a game that did not start.
    void SetUp() override { ASSERT_TRUE(game.ok); }
    // Forgets what was recorded before, so the counts read afterwards belong to this frame alone.
    void Frame() {
        gpu.Forget();
        Sniper_Draw();
    }
    void Look(float x, float y, float heading, float pitch = 0) {
        game.Place(x, y, heading, pitch);
        game.Play(2);
        // As each Frame forgets the one before, only the draws of the third are left to count.
        for (int i = 0; i < 3; ++i) Frame();
    }
    int Draws(uint32_t format) const { return static_cast<int>(std::ranges::count(gpu.draws, format, &GpuDraw::fvf)); }
    // Puts the guard on the ground the given number of metres ahead of the player. The previous
    // position moves too, so he is not drawn somewhere between the old place and the new, and the
    // matrix flag is cleared because the old matrix no longer fits.
    PersonDcb& PutGuard(float ahead) {
        PersonDcb& guard = *std::ranges::find(dcb_People(), 10, &PersonDcb::ssn);
        FixedVec at = math_PointAhead(game.player->pose, math_ToFixed(ahead));
        at.z = polytrn_GetGroundHeight(at.x, at.y);
        guard.pose.position = guard.previous.position = at;
        guard.flags &= ~DCB_MATRIX_SET;
        guard.visibility_countdown = 20;   // whatever hill lies between
        return guard;
    }
};

TEST_F(World, WhoLiesLowIsTintedThenHiddenByPlantsThenDrawn) {
    Look(-100, -80, 40);
    PersonDcb& guard = PutGuard(42);
    for (uint32_t stance : {0u, uint32_t{CONTROL_CROUCH}, uint32_t{CONTROL_PRONE}}) {
        guard.control = stance;
        Frame();
        // The list is written by hand to hold him alone, so whatever is drawn or queued below is
        // his doing.
        render_Visible.people = {{&guard, 10 << 16, 0, 0, 42 << 16, false}};
        for (bool tinted : {true, false}) {
            SCOPED_TRACE(testing::Message() << "stance " << stance << ", tinted " << tinted);
            gpu.Forget();
            // An empty queue lets its count tell whether this one pass submitted him.
            RenderQueue::Reset();
            render_DrawPersonList(false, tinted);
            // Plants are drawn only for someone crouching or prone, and only in the pass that is
            // not tinted.
            EXPECT_EQ(Draws(FOLIAGE_FORMAT) > 0, stance && !tinted);
            // Standing, he is left out of the tinted pass and submitted in the other; lying low,
            // he is submitted in both.
            EXPECT_EQ(renderQueue.transforms.count > 0, stance || !tinted);   // he was submitted
        }
    }
}

TEST_F(World, AMissionWithoutGroundKeepsItsWater) {
    Look(-178, -140, 55, -4);
    auto water = [this] { return gpu.Count("DrawIndexedPrimitiveUP"); };
    int withGround = water();
    // Otherwise the later comparison could be met by no water at all, before and after.
    ASSERT_GT(withGround, 0);
    mission_Header.map_flags |= MAP_NO_TERRAIN;
    EXPECT_FALSE(view_Choose().terrain);   // from the first frame on
    Frame();
    EXPECT_EQ(water(), withGround);
    EXPECT_GT(gpu.Count("SetRenderTarget"), 0);   // to its mirror
    EXPECT_EQ(Draws(FOLIAGE_FORMAT), 0);
}

TEST_F(World, WithoutWaterNobodyIsUnderIt) {
    Look(-75, -60, 40);
    polytrn_Desc.detailDensity2 = 16;
    cam_View.free = true;
    cam_View.pose.position.z = -FIXED_ONE;
    // Level 0 means that there is no water, not that its surface is at height 0; otherwise the
    // camera, a metre below, would be under it in both rounds.
    for (Fixed level : {FIXED_ONE, 0}) {
        envState.waterLevel = level;
        Frame();
        EXPECT_EQ(view_Choose().sky, level == 0);
        EXPECT_EQ(render_View.aboveWater, level == 0);
        // Under water the waves' light lies on the ground, at a size of its own.
        polytrn_RenderMainPass(render_Camera, false);
        // Multiplying by the ground's own density leaves the repeats alone: 8 under water, and
        // above it the 16 set at the start of the test.
        float repeats = Ghw::textureMatrices[MATRIX_DETAIL2].m[0][0] * static_cast<float>(polytrn_Desc.detailDensity);
        EXPECT_FLOAT_EQ(repeats, level ? 8 : 16);
    }
}

TEST_F(World, AFilmHasTheFinestModels) {
    Look(-178, -140, 55, -4);
    game_Video.object_polydetail = 3;
    CameraFrustum camera;
    geo_BuildFrustum(&camera, {cam_View.pose, 1280, 720, 0, 0, 1279, 719, 80 << 16});
    // A set built for another camera first, so that its detail scale of 1 must not linger when
    // filming begins.
    render_BuildReflectionSets(&camera, true);   // not that of the view before
    EXPECT_FLOAT_EQ(render_View.detailScale, 1);
    loop_ToggleFilm();
    Frame();
    EXPECT_FLOAT_EQ(render_View.detailScale, 4);
    EXPECT_TRUE(file_Exists("film/SS00000.tga"));
    // The call toggles, so without the question it would start a film if none were running.
    if (loop_IsFilming()) loop_ToggleFilm();
}

TEST_F(World, WhoAsksForAScreenshotReadsThatTheDiskIsFull) {
    cfg_Settings.screenshot_format = "tga";
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Writing past the limit raises this signal, which by default ends the process. Ignored, it
    // lets the write fail with an error instead, as on a full disk.
    auto handler = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit goes down to 4096 bytes. A hard limit, once lowered, could not be raised
    // again without privileges.
    rlimit full{.rlim_cur = 4096, .rlim_max = usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    loop_AskScreenshot();
    Frame();
    // Restored before any expectation, so that the test's own output is not cut short too.
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(hud_ChatLog.lines[0].text.starts_with("The screenshot could not be written"));
    // What was written up to the limit must not stay behind as a broken picture.
    for (const auto& file : std::filesystem::directory_iterator("."))
        EXPECT_FALSE(file.path().filename().string().starts_with("SS0")) << file.path();
    loop_AskScreenshot();
    Frame();
    // Number 0 is still free, so the failed attempt has used up none.
    EXPECT_TRUE(std::filesystem::remove("SS00000.tga"));
}

TEST_F(World, MarksCanBeSwitchedOff) {
    game.PlaceAt(HOUSE, 8, 0, 180);
    game.Play(2);
    DCB* house = game.FindStatic(HOUSE);
    Range::Shoot("RIFLE_556", Beside(house, 5, -0.25, 1.2), Beside(house, 3, -0.25, 1.2));
    game.Play(4);
    Frame();
    EXPECT_GT(Draws(MARK_FORMAT), 0);
    game_DebugFlags = DEBUG_NO_SCARS;
    Frame();
    // Reset at once, as the flags are global; the recorded draws stay until the next Frame.
    game_DebugFlags = 0;
    EXPECT_EQ(Draws(MARK_FORMAT), 0);
}

TEST_F(World, LanternsBurnByNightWheneverTheMissionBegan) {
    // The comma makes the frame come first, since drawing it brings the switch's register up to
    // date.
    auto burn = [this] { return Frame(), ctrlreg_Values[REG_LIGHTSWITCH0].value != 0; };
    EXPECT_FALSE(burn());
    Bytes source = test_ReadSource("world/island.npj");
    std::string text(source.begin(), source.end());
    // The brackets make sure that the whole value is found, and 7 is its length with them.
    text.replace(text.find(">88000<"), 7, ">170000<");   // eleven in the evening
    ASSERT_TRUE(file_Replace("night.npj", Bytes(text.begin(), text.end())));
    game_Start.mission_file = "night.npj";
    game_Start.loose_file = true;
    game.Restart();
    // The restart has already used it, and a failing ASSERT below would skip a later reset.
    game_Start.loose_file = false;
    ASSERT_TRUE(game.ok && envState.night);
    EXPECT_TRUE(burn());
    game.SetHour(12);
    EXPECT_FALSE(burn());
}

TEST_F(World, CoronasGlowNearByAndInRoomsThatAreSeen) {
    Look(-75, -60, 40);
    DCB* house = game.FindStatic(HOUSE);
    // Bit 1 alone is set, so room 1 of the house counts as seen and room 2 does not.
    render_SetRoomMask(house, 1 << 1);
    struct {
        const char* what;
        int lights;
        float ahead, radius;
        int room;   // 0: none
        uint32_t flags;
        // Each light makes three squares: 33 lights make 99, drawn as 32 + 32 + 32 + 3. An empty
        // list means that nothing is drawn.
        std::vector<int> squares;   // of each draw
    } const cases[] = {
        {"a batch holds 32 squares", 33, 10, 2, 0, 0, {32, 32, 32, 3}},
        {"near enough", 1, 99.9f, 2, 0, 0, {3}},
        {"too far", 1, 100.1f, 2, 0, 0, {}},
        {"behind the camera", 1, -5, 2, 0, 0, {}},
        {"no radius", 1, 10, 0, 0, 0, {}},
        {"wants none", 1, 10, 2, 0, LIGHT_NO_CORONA, {}},
        {"its room is seen", 1, 10, 2, 1, 0, {3}},
        {"its room is not", 1, 10, 2, 2, 0, {}},
    };
    for (const auto& c : cases) {
        // Lights of the case before would otherwise be drawn along with this one's.
        light_Reset();
        for (int i = 0; i < c.lights; ++i) {
            FixedVec at = math_PointAhead(cam_View.pose, math_ToFixed(c.ahead));
            LightHandle light = light_Create(at, math_ToFixed(c.radius), 0xffffff, LIGHT_STEADY, -1);
            light_SetFlags(light, c.flags, c.flags);
            if (c.room) light_SetOwner(light, house, c.room);
        }
        gpu.Forget();
        light_DrawCoronas(true);
        std::vector<int> squares;
        // A square is two triangles, so half of a draw's count gives its squares.
        for (const GpuDraw& draw : gpu.draws) squares.push_back(draw.count / 2);
        EXPECT_EQ(squares, c.squares) << c.what;
    }
}

TEST_F(World, FineWaterMirrorsCoronas) {
    Look(-178, -140, 55, -4);
    light_Reset();
    light_Create(math_PointAhead(cam_View.pose, 10 << 16), 2 << 16, 0xffffff, LIGHT_STEADY, -1);
    for (int quality : {1, 2}) {
        game_Video.water_quality = quality;
        gpu.Forget();
        render_DrawReflectedWorld(false);
        // The quality less one is the number of draws expected: none at 1 and one at 2.
        EXPECT_EQ(Draws(C4FX_FORMAT), quality - 1);
    }
}

TEST_F(World, ExposureHasAValueInUtterDarkness) {
    // With all three colours at 0 there is no brightness to work from. The comparison below fails
    // on a result that is not a number, so the exposure has to stay finite.
    for (EnvColour* colour : {&envState.Sun, &envState.Sky, &envState.Ground}) colour->current = 0;
    envState.irisCenter = 1;
    for (auto [percent, exposure] : {std::pair(0.0f, 64.0f), {50.0f, 255.0f}}) {
        envState.irisPercent = percent;
        EXPECT_FLOAT_EQ(render_GetExposureAt(game.player, game.player->pose.position), exposure);
    }
}

TEST_F(World, ASaveWhosePictureCannotBeReadHasNone) {
    Frame();
    render_WriteSnapshotPCX("unread.bmx");
    // The first picture has to exist, so that the failed second attempt is seen to remove it and
    // not to leave an old picture with a new save.
    ASSERT_TRUE(file_Exists("unread.pcx"));
    gpu.results["ReadSurface"] = GPU_FAILED;
    render_WriteSnapshotPCX("unread.bmx");
    EXPECT_FALSE(file_Exists("unread.pcx"));
    EXPECT_TRUE(problems.Mentions("unread.pcx"));
}

// The line of each object, by view and number.
std::map<std::string, std::map<int, std::string>> ReadLog() {
    std::ifstream file("_render.txt");
    std::map<std::string, std::map<int, std::string>> views;
    std::string view;
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(" "))
            views[view][std::stoi(line.substr(23))] = line;
        else
            view = line.substr(0, line.find(':'));
    return views;
}

TEST_F(World, TheLogSaysOfEverythingWhyItIsMissing) {
    Look(-178, -140, 55, -4);
    // At 300 m both he and the crate, which is put in the same place, are too small to be drawn.
    PersonDcb& guard = PutGuard(300);
    VehicleDcb& crate = *std::ranges::find(dcb_Moving(), 110, &VehicleDcb::ssn);
    crate.pose.position = crate.previous.position = guard.pose.position;
    // Without the reflected flag the crate has a reason of its own to be missing from the water's
    // mirror.
    crate.flags &= ~(DCB_MATRIX_SET | DCB_REFLECTED);
    crate.visibility_countdown = 20;
    game.FindStatic(HOUSE)->flags |= DCB_HIDDEN;
    game_Video.water_quality = 1;
    // Opening it for writing empties the file, so no lines of an earlier run are read.
    std::ofstream("_render.txt").close();
    render_OpenSetLog();
    Frame(), Frame();
    auto log = ReadLog();
    std::filesystem::rename("_render.txt", "render_read.txt");
    render_OpenSetLog();
    struct {
        const char* view;
        int ssn;
        const char* says;
    } const cases[] = {{"main view", guard.ssn, "left out: too small"},
                       {"main view", crate.ssn, "left out: too small"},
                       {"main view", HOUSE, "left out: switched off"},
                       {"main view", game.player->ssn, "left out: the camera looks out of their eyes"},
                       {"the water's mirror", crate.ssn, "left out: not mirrored"}};
    // An object without a line yields an empty text here, in which the reason is not found, so
    // that fails as well.
    for (const auto& c : cases)
        EXPECT_NE(log[c.view][c.ssn].find(c.says), std::string::npos) << c.says << ": " << log[c.view][c.ssn];
    // Both views must account for the same number of objects, whether drawn or left out.
    EXPECT_EQ(log["main view"].size(), log["the water's mirror"].size());
}

}   // namespace
