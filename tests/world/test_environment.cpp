// Weather, sky and time of day.
#include "core/files/files.h"
#include "game/game.h"
#include "game/role.h"
#include "support/support.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include <cstring>
#include <gtest/gtest.h>

static constexpr int32_t HOUR = 0x10000;

// Definition files are written into the test's own folder.
static void WriteText(const char* name, std::string_view text) {
    ASSERT_TRUE(file_Replace(name, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}));
}

class Environment : public testing::Test {
protected:
    void SetUp() override { env_SetDefaults(); }
    void TearDown() override {
        for (const char* name : {"t.trn", "t.env", "overcast.def"}) std::remove(name);
    }
};

TEST_F(Environment, ClockTexts) {
    struct {
        const char* text;
        int32_t hours;
    } cases[] = {
        {"0630", 6 * HOUR + HOUR / 2},
        {"630", 6 * HOUR + HOUR / 2},
        {"1845", 0x12c000},
        {"2575", 23 * HOUR + 59 * HOUR / 60},
        {"30", 0},
        {"", 0},
        {"x", 0},
    };
    for (const auto& c : cases) EXPECT_EQ(env_ParseClockTime(c.text), c.hours) << c.text;
}

TEST_F(Environment, FilesFillTheRecord) {
    WriteText("t.trn", "polytrn_wrapx 1\ntod_begin 1200\nfog_rgb 9 9 9\ntod_end\nsun_rgb 1 1 1\n");
    WriteText("overcast.def", "tod_begin 0600\nfog_rgb 5 5 5\ntod_end\n");
    WriteText("t.env", "envscale 2\nSUN_RGB 200 100 50\nenvscale 1\nfog_rgb 10 20 30\nskyfog_rgb 1 2 3\n"
                       "terrain_rgb 255 0 64\nwater_height 9\nwater_murk 5\nsky_map1 a_name_much_too_long.tga\n"
                       "curtime 1830\ntod_rate 30\ntimeofday dusk\nfog_level 300\nground_rgb 7 7 7\n"
                       "tod_begin 1800\nsun_rgb 3 3 3\ntod_end\ntod_begin 0600\nsun_rgb 4 4 4\ntod_end\n");
    std::string seen;
    auto first = [&seen](const AsciiLine* line, int) {
        if (line) seen += line->token[0][0];
        return line && std::string_view(line->token[0]) == "ground_rgb";   // kept from the environment
    };
    ASSERT_EQ(env_LoadFiles("t.trn", "t", first), 0);
    EXPECT_EQ(seen.substr(0, 5), "ptfts");
    const EnvState& s = envState;
    EXPECT_EQ(s.Sun.base, 0xffc864u) << "doubled, and red is capped";
    EXPECT_EQ(s.Fog.base, 0x0a141eu);
    EXPECT_EQ(s.SkyFog.base, 0x010203u);
    EXPECT_EQ(s.Ground.base, 0x202020u);
    EXPECT_EQ(s.terrainColour, 0xff0040u);
    EXPECT_EQ(s.terrainInverse, 0x8080ffu);
    EXPECT_EQ(s.waterLevel, 0x48000);
    EXPECT_FLOAT_EQ(s.waterMurk, 0.99f);
    EXPECT_STREQ(s.skyMap1, "a_name_much_too");
    EXPECT_EQ(s.clock, 18 * CLOCK_HOUR + CLOCK_HOUR / 2);
    EXPECT_EQ(s.clockRate, 1804);
    EXPECT_EQ(game_Session.time_of_day, 3);
    EXPECT_EQ(s.FogDist.base, 300 << 16);
    ASSERT_EQ(s.clearKeys.count, 2);
    EXPECT_EQ(s.clearKeys.keys[0].time, 6 * HOUR);
    EXPECT_EQ(s.clearKeys.keys[0].colour[KEY_SUN], 0x040404u);
    ASSERT_EQ(s.overcastKeys.count, 2) << "terrain file and overcast.def share one collection";
    EXPECT_EQ(s.overcastKeys.keys[0].colour[KEY_FOG], 0x050505u);

    // The next mission starts afresh.
    env_SetDefaults();
    WriteText("t.env", "tod_begin 0600\ntod_end\n");
    ASSERT_EQ(env_LoadFiles("", "t", nullptr), 0);
    EXPECT_EQ(s.clearKeys.keys[0].colour[KEY_SUN], 0u);
    EXPECT_EQ(s.Sun.base, 0x646440u);
}

TEST_F(Environment, MissingFilesAndTooManyKeyframes) {
    ProblemLog problems;
    EXPECT_EQ(env_LoadFiles("none.trn", "", nullptr), -1);
    EXPECT_EQ(env_LoadFiles("", "none", nullptr), -1);
    EXPECT_TRUE(problems.Mentions("none.trn"));
    EXPECT_TRUE(problems.Mentions("none.env"));

    std::string text;
    for (int i = 0; i < 17; ++i)
        text += "tod_begin 0" + std::to_string(100 + i) + "\nsun_rgb 1 1 " + std::to_string(i) + "\n";
    WriteText("t.env", text);
    ASSERT_EQ(env_LoadFiles("", "t", nullptr), 0);
    EXPECT_EQ(envState.clearKeys.count, 16);
    EXPECT_EQ(envState.clearKeys.keys[15].colour[KEY_SUN], 0x010110u) << "the seventeenth writes into the sixteenth";
}

TEST_F(Environment, SavedRecordIsCheckedWhenItComesBack) {
    envState.waterLevel = 0x12345;
    envState.clearKeys.count = 900;
    envState.ringIndex = -3;
    std::memset(envState.sunModel, 'x', ENV_NAME);
    ByteWriter save;
    env_CaptureState(&save);
    ASSERT_EQ(save.Data().size(), ENV_STATE_SIZE);
    // Names come first, then the clock.
    EXPECT_EQ(ByteReader(std::span(save.Data()).subspan(96)).I32(), envState.clock);

    env_SetDefaults();
    ByteReader cut(save.Data().data(), ENV_STATE_SIZE - 1);
    EXPECT_FALSE(env_RestoreState(&cut));
    EXPECT_EQ(envState.waterLevel, 0);
    ByteReader whole(save.Data());
    EXPECT_TRUE(env_RestoreState(&whole));
    EXPECT_EQ(envState.waterLevel, 0x12345);
    EXPECT_EQ(envState.clearKeys.count, ENV_KEYFRAMES);
    EXPECT_EQ(envState.ringIndex, 253);
    EXPECT_EQ(std::string_view(envState.sunModel), std::string(15, 'x'));
}

// Sunrise at 6 with red sun, noon green, dusk at 18 blue; the moon is grey.
static void SetThreeKeyframes() {
    uint32_t suns[] = {0x800000, 0x008000, 0x000080};
    for (int i = 0; i < 3; ++i) {
        envState.clearKeys.keys[i].time = (6 + 6 * i) * HOUR;
        envState.clearKeys.keys[i].colour[KEY_SUN] = suns[i];
        envState.clearKeys.keys[i].colour[KEY_MOON] = 0x101010;
    }
    envState.clearKeys.count = 3;
}

TEST_F(Environment, TheClockGivesTheColours) {
    SetThreeKeyframes();
    struct {
        const char* time;
        uint32_t sun;
        int32_t night;
    } cases[] = {
        {"0559", 0x101010, 1}, {"0600", 0x800000, 0}, {"0900", 0x404000, 0},
        {"1200", 0x008000, 0}, {"1844", 0x080078, 0},   // 44 minutes of the twelve hours from dusk to dawn
        {"1845", 0x101010, 1}, {"0000", 0x101010, 1},
    };
    for (const auto& c : cases) {
        env_SetClock(env_ParseClockTime(c.time) << 8);
        EXPECT_EQ(envState.Sun.current, c.sun) << c.time << std::hex << ' ' << envState.Sun.current;
        EXPECT_EQ(envState.night, c.night) << c.time;
    }
    env_SetClock(-CLOCK_HOUR);
    EXPECT_EQ(envState.clock, 23 * CLOCK_HOUR);

    envState.Overcast.current = 0x8000;   // half way to the overcast table, which is empty: black
    env_SetClock(12 * CLOCK_HOUR);
    EXPECT_EQ(envState.Sun.current, 0x004000u);
}

TEST_F(Environment, SunAndMoonCircle) {
    auto near = [](FixedVec v, double x, double y, double z) {
        return std::abs(v.x / 65536.0 - x) < 0.002 && std::abs(v.y / 65536.0 - y) < 0.002 &&
               std::abs(v.z / 65536.0 - z) < 0.002;
    };
    env_SetClock(0);
    EXPECT_TRUE(near(env_GetSunPosition(), 0, 0.342, -0.940));
    EXPECT_TRUE(near(env_GetMoonPosition(), 0, 0.5, 0.866));
    env_SetClock(6 * CLOCK_HOUR);
    EXPECT_TRUE(near(env_GetSunPosition(), 0.940, 0.342, 0)) << "rises in the east";
    env_SetClock(12 * CLOCK_HOUR);
    EXPECT_TRUE(near(env_GetLightPosition(), 0, 0.342, 0.940));
    Vec3 light = env_GetLightDirection();
    EXPECT_NEAR(light.x, -0.342f, 0.002f);
    EXPECT_NEAR(light.y, 0.940f, 0.002f);
}

TEST_F(Environment, MissionStartShowsNoRamp) {
    envState.Overcast.base = 0x8000;
    env_ResetTargets();
    env_StartMission();
    EXPECT_EQ(envState.Sun.current, 0x646440u);
    EXPECT_EQ(envState.Fog.current, 0xffffffu) << "doubled at the end of the tick";
    EXPECT_EQ(envState.OutDoor,
              ((100 * 181 + 64 * 257) >> 8) << 16 | ((100 * 181 + 64 * 257) >> 8) << 8 | ((64 * 181 + 100 * 257) >> 8));
    EXPECT_EQ(envState.FogDist.current, 1000 << 16) << "kept to its limit";
    envState.FogDist.current = 400 << 16;
    EXPECT_EQ(env_GetFogDistance(false), 300 << 16);
    EXPECT_NEAR(env_GetFogDistance(true) / 65536.0, 25.4, 0.1);
    int32_t epoch = envState.lightEpoch;
    for (int i = 0; i < 311; ++i) env_Tick();
    EXPECT_EQ(envState.lightEpoch, epoch + 1);
}

TEST_F(Environment, GroundIsPaintedAnewOnlyUnderAnotherSun) {
    env_SetClockRate(0);
    env_ResetTargets();
    env_StartMission();
    auto epochAfter = [](int ticks) {
        for (int i = 0; i < ticks; ++i) env_Tick();
        return envState.lightEpoch;
    };
    int32_t epoch = epochAfter(320);
    EXPECT_EQ(epochAfter(1000), epoch) << "the clock stands still";
    env_SetTimeOfDay(18 * CLOCK_HOUR);
    EXPECT_EQ(epochAfter(20), epoch + 1) << "a script has set it";
    EXPECT_EQ(epochAfter(1000), epoch + 1);
}

TEST_F(Environment, MissionsBeginInTheirOwnWeather) {
    env_ResetTargets();
    env_StartMission();
    EnvState& s = envState;
    s.Overcast.target = FIXED_ONE / 2, s.Overcast.maxStep = FIXED_ONE / 2 / 62;       // within a second
    s.FogDist.target = 380 * FIXED_ONE, s.FogDist.maxStep = 620 * FIXED_ONE / 3720;   // within a minute
    env_SettleWeather();
    EXPECT_NEAR(s.Overcast.current, s.Overcast.target, 100);
    EXPECT_GT(s.FogDist.current, 950 * FIXED_ONE) << "what comes slowly is seen to come";
}

TEST_F(Environment, RampsFlashesAndBlackout) {
    env_ResetTargets();
    env_StartMission();
    EnvState& s = envState;
    s.Ground.target = 0x802020;   // red from 32 to 128 in 62 ticks
    env_RampColour(&s.Ground, 62);
    EXPECT_EQ(s.Ground.rate[2], ((96 << 20) + 31) / 62);
    for (int i = 0; i < 31; ++i) env_Tick();
    EXPECT_NEAR(s.Ground.current >> 16, 80, 1);
    for (int i = 0; i < 100; ++i) env_Tick();
    EXPECT_EQ(s.Ground.current, 0x802020u);

    s.nearStrikeTicks = 11;
    env_Tick();
    EXPECT_EQ(s.Sky.overlay, 0x646464u) << "128 x 200 / 256";
    for (int i = 0; i < 10; ++i) env_Tick();
    EXPECT_EQ(s.Sky.overlay, 0u);
    EXPECT_EQ(s.nearStrikeTicks, 0);

    s.blackout = 0x4000;
    env_Tick();
    EXPECT_EQ(s.Ground.current, 0x100404u) << "half of itself, of the gain and of the iris";
    s.blackoutDecay = 0x4000;
    env_Tick();
    EXPECT_EQ(s.Ground.current, 0x802020u);

    s.Gain.target = 0x808080;   // doubles everything but itself
    env_RampColour(&s.Gain, 1);
    for (int i = 0; i < 200; ++i) env_Tick();
    EXPECT_EQ(s.Ground.current, 0xff4040u);

    s.FogDist.target = 100 << 16;
    for (int i = 0; i < 1000; ++i) env_Tick();
    EXPECT_EQ(s.SkyFog.current, s.Fog.current) << "in thick fog the sky is fog";
    s.SunFade.target = 50 << 16;
    s.SunFade.maxStep = FIXED_ONE;
    for (int i = 0; i < 1000; ++i) env_Tick();
    EXPECT_NEAR(s.SunFade.current / 65536.0, 50, 0.01);
}

TEST_F(Environment, ATremorShakesWhatStandsOnTheGround) {
    dcb_CreatePools();
    auto person = [](uint32_t flags) {
        DCB* p = dcb_AllocObject(POOL_PEOPLE, 0);
        p->item_index = 1;
        p->flags = flags;
        return dcb_AsPerson(p);
    };
    PersonDcb *stands = person(0), *flies = person(DCB_AIRBORNE), *sits = person(DCB_MOUNTED), *dead = person(DCB_DEAD);
    player_Local = stands;
    env_ResetTargets();
    envState.tremorTicks = 20;
    for (int i = 0; i < 30; ++i) env_Tick();
    EXPECT_EQ(envState.tremorTicks, 0);
    EXPECT_GT(stands->pose.position.x, 0);
    EXPECT_LT(stands->pose.position.x, 20 * 64);
    for (const PersonDcb* p : {flies, sits, dead}) EXPECT_EQ(p->pose.position.x, 0);
    EXPECT_NE(cam_View.shake.x, 0);
    cam_View.shake = {};
    player_Local = nullptr;
    dcb_FreePools();
}

TEST_F(Environment, WaterCrossing) {
    constexpr Fixed M = FIXED_ONE;
    envState.waterLevel = 10 * M;
    FixedVec out{1, 2, 3};
    EXPECT_FALSE(env_IntersectWaterLevel({0, 0, 10 * M}, {9 * M, 0, 10 * M}, &out)) << "lies in the surface";
    EXPECT_FALSE(env_IntersectWaterLevel({0, 0, 11 * M}, {9 * M, 0, 20 * M}, &out));
    EXPECT_EQ(out, (FixedVec{1, 2, 3}));
    EXPECT_TRUE(env_IntersectWaterLevel({0, 8 * M, 14 * M}, {8 * M, 0, 6 * M}, &out));
    EXPECT_EQ(out, (FixedVec{4 * M, 4 * M, 10 * M}));
}
