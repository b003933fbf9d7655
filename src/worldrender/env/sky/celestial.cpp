#include "worldrender/env/sky/celestial.h"
#include "combat/rounds/traces/traces.h"
#include "core/math/random.h"
#include "game/role.h"
#include "game/ticks.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "render/post/framefx.h"
#include "render/queue/queue.h"
#include "render/screen/tints.h"
#include "world/env/daytime.h"
#include "world/models/models.h"
#include "world/models/pose/subobjects.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <utility>

static constexpr int REG_STRENGTH = 32;                   // "UPL_INTENSITY": the models' materials fade by it
static constexpr float SKY_AWAY = 64, GLINT_AWAY = 128;   // metres

static struct {
    GpmModel *sun, *moon, *glare;
    GpmModel *stars, *lamp;   // loaded, but no view draws them
    // Each history has a bit for a ray that got through, the newest on top; each visibility follows it, 0 to 256.
    uint8_t sunRays, glintRays;
    int sunVisible, glintVisible;
    uint32_t sunCounter, glintCounter;
    int32_t sunTick, glintTick;   // of their last steps
    StarRecord field[STARS];
} sky;

static StarRecord MakeStar() {
    auto draw = [] { return static_cast<int>(math_Random()); };
    StarRecord star;
    FixedVec& at = star.position;
    at.x = (draw() - 0x8000) * 512;   // within 256 m
    at.y = (draw() - 0x8000) * 512;
    at.z = (draw() + 0x20000) * 64 - (std::abs(at.x) + std::abs(at.y)) / 8;   // lower towards the edge
    star.size = (draw() & 0x3ff) + 0x3000;
    star.twinkleMask = 31 >> (draw() & 3);
    star.brightness = std::clamp(draw() & 0xff, 1, 255 - star.twinkleMask);
    FixedVec way{at.x >> 8, at.y >> 8, at.z >> 8};
    int64_t inverse = 0x100000000 / static_cast<int64_t>(std::hypot(way.x, way.y, way.z));
    auto unit = [inverse](Fixed v) { return static_cast<Fixed>((v * inverse + 0x8000) >> 16); };
    star.direction = {unit(way.x), unit(way.y), unit(way.z)};
    return star;
}

std::span<const StarRecord, STARS> celestial_GetStars() { return sky.field; }

void celestial_LoadModels() {
    auto load = [](GpmModel** model, const char* name, bool plain) {
        if (*model || !name[0]) return;
        if (plain) modelgpm_SetLoadFlags(0x300000, 0);
        *model = modelgpm_GetModel(name);
        modelgpm_SetLoadFlags(0, 0);
    };
    load(&sky.sun, envState.sunModel, false);
    load(&sky.moon, envState.moonModel, false);
    load(&sky.glare, envState.glareModel, true);
    load(&sky.stars, envState.starModel, true);
    load(&sky.lamp, "upl.3di", true);
    std::ranges::generate(sky.field, MakeStar);
}

void celestial_Reset() { sky = {}; }   // or the next mission began with this one's sun in the eyes

// What fades every light of the sky, 0 to 1.
static float ClearSky() {
    return (100 - math_ToFloat(envState.SunFade.current)) / 100 *
           (1 - std::min(1.0f, math_ToFloat(envState.Overcast.current)));
}

static void Submit(GpmModel* model, Vec3 direction, float away, float strength, uint32_t flags) {
    if (!model || model->levels.empty() || strength <= 0) return;
    Vec3 place = gsys_CameraPosition() + direction * away;
    ctrlreg_Set(REG_STRENGTH, static_cast<int32_t>(std::min(strength, 1.0f) * 65536));
    QueueMark waiting = RenderQueue::Mark();   // the windows of buildings, say
    render_QueueModel(&model->levels[0],
                      gsys_SameMatrix(model->levels[0], math_FloatTranslation(place.x, place.y, place.z)),
                      /*world=*/nullptr, flags | SUBMIT_NO_GLOW);
    RenderQueue::Flush(QUEUE_ALL, waiting);   // now, while the register has its strength
}

void celestial_DrawSunMoon(bool foggy) {
    Ghw::SetFogMode(foggy ? 2 : 0);
    float overcast = std::min(1.0f, math_ToFloat(envState.Overcast.current));
    Submit(sky.sun, env_GetSunDirection(), SKY_AWAY, ClearSky(), 0);
    float fog = static_cast<float>(envState.FogDist.current >> 16);   // the moon needs clear air
    float moon = foggy ? fog * 0.0002f : (fog - 400) * 0.0016666667f;
    Submit(sky.moon, env_GetMoonDirection(), SKY_AWAY, moon * (1 - overcast), 0);
}

// --- How much of the sun reaches the camera

// The ticks since the last frame, each of which takes a step: glare comes and goes as fast on every machine. After 16
// it has arrived.
static int StepsSince(int32_t* last) {
    auto passed = static_cast<uint32_t>(game_TickCount - std::exchange(*last, game_TickCount));
    return static_cast<int>(std::min(passed, 16u));
}

static int Towards(int now, int target) { return std::abs(target - now) <= 16 ? now : now + (target > now ? 16 : -16); }

static FixedVec CameraPlace() { return math_FloatToFixedVec(gsys_CameraPosition()); }
static FixedVec Along(const FixedVec& from, const FixedVec& direction, int metres) {
    return {from.x + direction.x * metres, from.y + direction.y * metres, from.z + direction.z * metres};
}

static bool NothingBetween(FixedVec camera, FixedVec point) {
    TraceSegment segment;
    if (trace_SetupSegment(&segment, camera, point, 0) != 0) return true;
    segment.ignored[0] = player_Local;
    for (int pool : {POOL_STATIC, POOL_MOVING, POOL_PEOPLE})
        if (trace_SegmentVsPool(pool, &segment, WITH_FLAGGED) == TEST_HIT) return false;
    return true;
}

static Fixed Jitter(uint32_t bit, int metres) { return (bit ? -metres : metres) * FIXED_ONE; }

// Only the ground is tested from higher up, since its far tiles are drawn coarser than they are. Objects are tested
// from the eye, or the sun would shine through every low roof; their rays spread over the sun's disc.
static void TestSun() {
    FixedVec camera = CameraPlace(), sun = Along(camera, env_GetSunPosition(), 1024);
    for (int sample = 0; sample < 2; ++sample) {
        uint32_t count = sky.sunCounter++;
        FixedVec raised = camera + FixedVec{0, 0, static_cast<Fixed>(count & 3) * 0x8000 + 0x10000};
        FixedVec aside{0, Jitter(count & 1, 16) - Jitter((count + 1) & 4, 8), -Jitter((count + 1) & 2, 16)};
        bool visible = polytrn_LineOfSight(raised, sun) && NothingBetween(camera, sun + aside);
        sky.sunRays = static_cast<uint8_t>(sky.sunRays >> 1 | (visible ? 0x80 : 0));
    }
    float far = std::min(1.0f, math_ToFloat(envState.FogDist.current) / 1000);
    sky.sunVisible =
        Towards(sky.sunVisible, static_cast<int>(static_cast<float>(__builtin_popcount(sky.sunRays) * 32) * far));
}

// How nearly the camera looks along a direction: 0 at a right angle and beyond, then steeply up to 1.
static float Facing(Vec3 direction, int power) {
    float c = math_Dot(math_GetMatrixForward(gsys_Camera.viewInverse), direction);
    return c > 0 ? std::pow(c, static_cast<float>(power)) : 0;
}

void celestial_DrawGlare(bool tested, bool additive) {
    for (int steps = tested ? StepsSince(&sky.sunTick) : 0; steps > 0; --steps) TestSun();
    if (!sky.glare || (tested && sky.sunVisible == 0)) return;
    Vec3 sun = env_GetSunDirection();
    float far = math_ToFloat(envState.FogDist.current) / 1000, strength = Facing(sun, 4) / 2;
    strength *= tested ? static_cast<float>(sky.sunVisible) / 256 : (far + 1) * 0.5f;
    if (framefx_HasAltBuffer()) strength /= 4;   // the glow of bright things adds the rest
    Submit(sky.glare, sun, SKY_AWAY, strength * ClearSky(), additive ? uint32_t{SUBMIT_NO_DEPTH_TEST} : 0);
}

// --- The reflection: where the line from the mirrored camera to the sun meets the water.

static bool GlintPoint(Fixed offset, FixedVec* out) {
    FixedVec camera = CameraPlace(), sun = env_GetSunPosition();
    int64_t mirrored = 2 * int64_t{envState.waterLevel} - camera.z - offset;
    int64_t rise = int64_t{sun.z} * 2048 + camera.z - mirrored;
    if (mirrored >= envState.waterLevel || rise <= 0) return false;   // dusk: the sun stands too low
    double part = static_cast<double>(envState.waterLevel - mirrored) / static_cast<double>(rise);
    auto along = [part](Fixed from, Fixed direction) { return from + static_cast<Fixed>(part * 2048 * direction); };
    *out = {along(camera.x, sun.x), along(camera.y, sun.y), envState.waterLevel};
    return true;
}

static void TestGlint() {
    ++sky.glintCounter;
    sky.glintRays >>= 1;
    FixedVec glint, camera = CameraPlace();
    if (GlintPoint(static_cast<Fixed>(sky.glintCounter & 3) << 14, &glint) &&
        polytrn_LineOfSight(glint, Along(camera, env_GetSunPosition(), 2048)) && polytrn_LineOfSight(glint, camera) &&
        NothingBetween(camera, glint + FixedVec{Jitter(sky.glintCounter & 1, 2), 0, Jitter(sky.glintCounter & 2, 2)}))
        sky.glintRays |= 8;
    sky.glintVisible = Towards(sky.glintVisible, __builtin_popcount(sky.glintRays) * 64);
}

void celestial_DrawGlint() {
    for (int steps = StepsSince(&sky.glintTick); steps > 0; --steps) TestGlint();
    if (sky.glintVisible == 0) return;
    Vec3 below = env_GetSunDirection();
    below.y = -below.y;
    float strength = std::max(0.0f, Facing(below, 4) - 0.4375f) * static_cast<float>(sky.glintVisible) / 256 / 4;
    Submit(sky.glare, below, GLINT_AWAY, strength * ClearSky(), SUBMIT_NO_DEPTH_TEST);
}

// --- Flare: looking into the sun or its reflection whitens the picture and darkens the world

void celestial_ApplyFlare() {
    if (!sky.sun) return;
    float flash = 0, iris = 0;
    auto look = [&](Vec3 direction, float level) {
        flash += std::min(255.0f, Facing(direction, 16) * level * 192) * ClearSky();
        iris += std::min(40.0f, Facing(direction, 64) * level * 40) * ClearSky();
    };
    look(env_GetSunDirection(), static_cast<float>(sky.sunVisible) / 256);
    FixedVec glint;
    if (envState.waterLevel && GlintPoint(0, &glint))
        look(math_Normalize(math_FixedToFloatVec(glint) - gsys_CameraPosition()),
             static_cast<float>(sky.glintVisible) / 1024);

    int white = std::min(static_cast<int>(flash), 192), dim = std::min(static_cast<int>(iris), 40);
    if (white > 2) render_DrawScreenTint(static_cast<uint32_t>(white) << 24 | 0xffffff, TINT_GLARE);
    envState.Iris.target = 0x404040 - static_cast<uint32_t>(dim * 3 >> 1) * 0x10101;
    env_RampColour(&envState.Iris, dim < 1 ? 124 : 8);
}
