/*
 * Moves sky, light and weather on by one game tick. env_Tick is the centre: it sets the clock,
 * takes the keyframed colours of that hour, steps noise, tremor, strikes and weather, then tints
 * the colours and mixes the derived ones from them. Most of the state is in envState, which is
 * saved; the struct run and the sun's path are not. Base values must be there before
 * env_ResetTargets copies them to the targets, and env_StartMission then makes the targets the
 * present state.
 */
#include "world/env/daytime.h"
#include "audio/game/sound.h"
#include "audio/mixer/channels.h"
#include "core/log/assert.h"
#include "core/math/random.h"
#include "game/role.h"
#include "game/ticks.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>
#include <utility>

static constexpr int32_t HOUR = 0x10000;   // of a keyframe's time
static constexpr int32_t DAY = 24 * HOUR;
static constexpr int32_t MORNING = 6 * HOUR;   // from here on the sun gives the light ...
static constexpr int32_t EVENING = 0x12bff4;   // ... until 18:45
static constexpr int REFRESH_TICKS = 5 * TICKS_PER_SECOND;
static constexpr uint32_t NOISE_SEED = 0x12333333;

// What a save does not hold.
static struct {
    int refresh;       // ticks until the ground's sunlight is painted anew
    int32_t painted;   // the clock it was last painted for
    int32_t flicker;
    int32_t swayPosition, swaySpeed, sway;   // a damped swing about 0x8000, and its slow follower
} run;

static uint32_t Channel(uint32_t colour, int shift) { return (colour >> shift) & 255; }

// Builds a colour from its red, green and blue; alpha becomes 0.
template <class F> static uint32_t EachChannel(F f) {
    uint32_t colour = 0;
    // The mask wraps instead of capping, so f has to cap its own result: 256 would come out as 0.
    for (int shift : {0, 8, 16}) colour |= (static_cast<uint32_t>(f(shift)) & 255) << shift;
    return colour;
}

static uint32_t AddSaturated(uint32_t a, uint32_t b) {
    uint32_t sum = 0;
    for (int shift : {0, 8, 16, 24}) sum |= std::min(255u, Channel(a, shift) + Channel(b, shift)) << shift;
    return sum;
}

// --- Clock and keyframes

int32_t env_AutoGain = 1;

void env_SetTimeOfDay(int32_t clock) {
    envState.clock = clock;
    // The colours follow when env_Tick next calls env_SetClock. With 10 here, the eleventh tick
    // from now checks whether the ground's light has to be painted.
    run.refresh = 10;
}

int32_t env_ClockRate(int minutes) {
    return static_cast<int32_t>(CLOCK_DAY / (int64_t{std::max(minutes, 60)} * TICKS_PER_MINUTE));
}

int32_t env_SetDayLength(int minutes) { return envState.clockRate = minutes ? env_ClockRate(minutes) : 0; }

static uint32_t LerpColour(uint32_t a, uint32_t b, int32_t fraction) {
    return EachChannel([=](int shift) {
        int32_t from = static_cast<int32_t>(Channel(a, shift)), to = static_cast<int32_t>(Channel(b, shift));
        return (from * 0x10000 + (to - from) * fraction + 0x8000) >> 16;
    });
}

static EnvKeyframe LerpKeyframe(const EnvKeyframe& a, const EnvKeyframe& b, int32_t fraction) {
    fraction = fraction < 0 ? 0 : fraction > 63356 ? 0x10000 : fraction;   // the last thirtieth counts as arrived
    EnvKeyframe key{};
    for (int i = 0; i < KEY_COLOURS; ++i) key.colour[i] = LerpColour(a.colour[i], b.colour[i], fraction);
    return key;
}

// The colours of an hour; the table is a circle. All black when it is empty.
static EnvKeyframe ColoursAt(const EnvKeyframeTable& table, int32_t hour) {
    if (table.count == 0) return {};
    int before = table.count - 1;
    while (before > 0 && table.keys[before].time > hour) --before;
    // Even the first key is later, so the hour belongs to the stretch that began the evening
    // before. With keys at 6:00 and 20:00, the hour 2:00 has a span of 10 hours, an offset of 6
    // and a fraction of 0.6.
    if (table.keys[before].time > hour) before = table.count - 1;
    const EnvKeyframe &a = table.keys[before], &b = table.keys[(before + 1) % table.count];
    int64_t span = b.time - a.time, offset = hour - a.time;
    if (span < 0) span += DAY;
    if (offset < 0) offset += DAY;
    // With a single key both ends are the same and the span is 0, which must not become a divisor.
    return LerpKeyframe(a, b, span > 0 ? static_cast<int32_t>((offset << 16) / span) : 0);
}

static void SetColour(EnvColour* colour, uint32_t value) {
    colour->current = colour->base = colour->target = value;
    for (int i = 0; i < 4; ++i) colour->accumulator[i] = static_cast<int32_t>(Channel(value, 8 * i)) << 20;
}

void env_SetClock(int32_t clock) {
    EnvState& s = envState;
    clock %= CLOCK_DAY;
    // The remainder of a negative clock is negative, so a clock that runs backwards needs this to
    // wrap from midnight to the evening.
    if (clock < 0) clock += CLOCK_DAY;
    s.clock = clock;
    // Without keys the colours and the night flag stay as they are, and targets set by scripts
    // count. With keys SetColour overwrites base and target on each tick, so a script cannot ramp
    // the colours below.
    if (s.clearKeys.count == 0) return;

    int32_t hour = clock >> 8;
    s.night = hour < MORNING || hour >= EVENING;
    EnvKeyframe key = LerpKeyframe(ColoursAt(s.clearKeys, hour), ColoursAt(s.overcastKeys, hour), s.Overcast.current);
    SetColour(&s.Fog, key.colour[KEY_FOG]);
    SetColour(&s.SkyFog, key.colour[KEY_SKY_FOG]);
    SetColour(&s.Sun, key.colour[s.night ? KEY_MOON : KEY_SUN]);
    SetColour(&s.Sky, key.colour[KEY_SKY]);
    SetColour(&s.Ground, key.colour[KEY_GROUND]);
    SetColour(&s.SkyBase, key.colour[KEY_SKY_BASE]);
    SetColour(&s.SkyBright, key.colour[KEY_SKY_BRIGHT]);
    SetColour(&s.SkyHighlight, key.colour[KEY_SKY_HIGHLIGHT]);
    SetColour(&s.CloudBase, key.colour[KEY_CLOUD_BASE]);
    SetColour(&s.CloudHighlight, key.colour[KEY_CLOUD_HIGHLIGHT]);
    SetColour(&s.CloudEdge, key.colour[KEY_CLOUD_EDGE]);
}

// Writes into the loaded tables, so it has to come after env_LoadFiles, which fills them anew. The
// colour shows from the next env_SetClock on.
void env_FixKeyColour(KeyColour which, uint32_t colour) {
    for (EnvKeyframeTable* table : {&envState.clearKeys, &envState.overcastKeys})
        for (EnvKeyframe& key : std::span(table->keys).first(static_cast<size_t>(table->count)))
            key.colour[which] = colour;
}

// --- Sun and moon: each circles once a day in a plane that leans towards y.

// Comes from the mission's header, so a save need not hold it.
static struct SunPath {
    Angle turn = 0;                       // of both circles about the vertical
    FixedMatrix turned = {};              // the same: it is asked for often
    Fixed radius = 61583, lean = 22414;   // 20 degrees
} sunPath;

void env_SetSunPath(int bearing, int lean) {
    auto toAngle = [](int64_t degrees) { return static_cast<Angle>(degrees * 0x100000000 / 360); };
    // Starts from the usual path, so that a bearing or lean of 0 brings it back.
    sunPath = {};
    if (bearing) sunPath.turn = toAngle(90 - bearing % 360);
    math_EulerToFixedMatrix(&sunPath.turned, sunPath.turn, 0, 0);
    if (!lean) return;
    // At 90 degrees the circle would shrink to a point and the sun would stand still.
    Angle leaning = toAngle(std::clamp(lean, -89, 89));
    sunPath.radius = math_Mul22(FIXED_ONE, math_Cos(leaning));
    sunPath.lean = math_Mul22(FIXED_ONE, math_Sin(leaning));
}

// Angle 0 is the lowest point; a quarter turn later the body stands on the horizon towards plus x,
// before the turn about the vertical. Radius and lean are cosine and sine of one angle, which
// keeps the length at 1.
static FixedVec OnCircle(int32_t angle, Fixed radius, Fixed lean) {
    double radians = angle * 1.4629627251502471e-9;
    auto along = [radius](double v) { return math_Mul(static_cast<int32_t>(v * MATRIX_ONE) >> 6, radius); };
    FixedVec direction{along(std::sin(radians)), lean, along(-std::cos(radians))};
    if (!sunPath.turn) return direction;
    geo_RotatePoint(sunPath.turned, direction, &direction);
    return direction;
}

static int32_t ClockAngle() { return (envState.clock >> 16) * 699050; }

FixedVec env_GetSunPosition() { return OnCircle(ClockAngle(), sunPath.radius, sunPath.lean); }
FixedVec env_GetMoonPosition() { return OnCircle(ClockAngle() + 180 * ANGLE_DEGREE, 56755, 0x8000); }   // 30 degrees
FixedVec env_GetLightPosition() { return envState.night ? env_GetMoonPosition() : env_GetSunPosition(); }
Vec3 env_GetSunDirection() { return math_FixedToFloatVec(env_GetSunPosition()); }
Vec3 env_GetMoonDirection() { return math_FixedToFloatVec(env_GetMoonPosition()); }
Vec3 env_GetLightDirection() { return math_FixedToFloatVec(env_GetLightPosition()); }

// --- Colours and parameters on their way

void env_RampColour(EnvColour* colour, int ticks) {
    // The rate comes from the distance still to go, so the target must be set first. From 0 to 128
    // in 64 ticks gives 2 levels a tick. The end takes longer than asked, because StepColour goes
    // at most an eighth of the way at a time.
    int64_t n = std::max(ticks, 1);
    for (int i = 0; i < 4; ++i) {
        int64_t distance = (int64_t{Channel(colour->target, 8 * i)} << 20) - colour->accumulator[i];
        colour->rate[i] = static_cast<int32_t>(std::abs(distance + (n >> 1)) / n);
    }
}

static void StepColour(EnvColour* colour, uint32_t modulator) {
    uint32_t plain = 0;
    for (int i = 0; i < 4; ++i) {
        int32_t& at = colour->accumulator[i];
        // An eighth of the way, capped by the rate: with 80 levels to go the step is 10 at most,
        // and the last levels ease out.
        int32_t step = ((static_cast<int32_t>(Channel(colour->target, 8 * i)) << 20) - at) >> 3;
        at += std::clamp(step, -std::abs(colour->rate[i]), std::abs(colour->rate[i]));
        plain |= (static_cast<uint32_t>((at + 0x80000) >> 20) & 255) << (8 * i);
    }
    colour->withOverlay = AddSaturated(plain, colour->overlay);
    // light is at most 2048, which makes a modulator of 0x40 neutral: 200 * 64 / 2 * 2048 / 65536
    // = 200. As Iris feeds Gain and Gain feeds the other colours, a blackout acts on those three
    // times: at half darkness an eighth is left.
    uint32_t light = static_cast<uint32_t>(std::clamp(0x8000 - envState.blackout, 0, 0x8000)) >> 4;
    colour->current = 0;
    for (int shift : {0, 8, 16, 24}) {
        uint32_t lit = ((Channel(colour->withOverlay, shift) * Channel(modulator, shift)) >> 1) * light >> 16;
        colour->current |= std::min(255u, lit) << shift;
    }
}

static void StepByRate(EnvParam* p) {
    // A thirty-second of the way, rounded up, so a small rise still moves by 1; on the way down
    // the value can come to rest up to 31 units above the target. A maxStep of 0 holds it still,
    // and a limit of 0 forces it to 0.
    int32_t most = std::abs(p->maxStep), limit = std::abs(p->limit);
    p->current = std::clamp(p->current + std::clamp((p->target - p->current + 31) >> 5, -most, most), -limit, limit);
}

static void StepFreely(EnvParam* p) {
    // An eighth of the way with no cap: maxStep and limit have no effect on parameters stepped
    // here.
    int32_t step = (p->target - p->current + 7) >> 3;
    bool passes = step > 0 ? p->current + step > p->target : p->current + step < p->target && step < 0;
    p->current = passes ? p->target : p->current + step;
}

// --- Weather effects

static int32_t Noise() {
    uint32_t& state = envState.noiseState;
    // A state of 0 would stay 0 for good, so it needs the seed from env_ResetTargets. It is saved,
    // and a restored game goes on with the same sequence.
    state = state << 9 | state >> 23;
    if (state & 0x80000000) state += 0x1abb09;
    return static_cast<int32_t>(state & 0xfff);
}

static void StepFlickerAndSway() {
    EnvState& s = envState;
    int32_t n = Noise();
    // At an amplitude of 256 this is 15 parts of the old value and 1 of the new, over 16. Squaring
    // makes small values common and large ones rare.
    run.flicker = ((n * n >> 8) + 15 * run.flicker) * s.flickerAmplitude >> 12;
    run.swayPosition += run.flicker + run.swaySpeed;
    run.sway = std::clamp((31 * run.sway + run.swayPosition) >> 5, 0, 0xffff);
    run.swaySpeed = (((0x8000 - run.swayPosition) >> 4) + run.swaySpeed) * 63 >> 6;
    s.ringIndex = (s.ringIndex + 1) & (ENV_RING - 1);
    s.flickerRing[s.ringIndex] = std::max(0, 0xffff - 2 * run.flicker);
    s.swayRing[s.ringIndex] = run.sway;
}

void env_SetLightningFlash(int level) {
    ASSERT(level >= 0 && level <= 255);
    auto flash = [level](int shift) {
        return EachChannel([=](int channel) {
            return std::min(255u, Channel(envState.lightningColour, channel) * static_cast<uint32_t>(level) >> shift);
        });
    };
    // With a lightning colour of 0x808080 and level 255 the sky gains 127, the fog 63 and the
    // ground 31. An overlay stays until the next call, so a strike has to end with level 0.
    envState.Fog.overlay = envState.SkyFog.overlay = flash(9);
    envState.Sky.overlay = flash(8);
    envState.Ground.overlay = flash(10);
    envState.Sun.overlay = 0;
}

struct Flash {
    int tick, level;
};

// Counts a strike down through its flashes; true at its thunder.
static bool StepStrike(int32_t* ticks, std::initializer_list<Flash> flashes) {
    if (*ticks == 0) return false;
    --*ticks;
    for (const Flash& flash : flashes)
        if (flash.tick == *ticks) env_SetLightningFlash(flash.level);
    return *ticks == 0;
}

static void StepStrikes() {
    if (StepStrike(&envState.nearStrikeTicks, {{10, 200}, {6, 255}, {4, 200}, {2, 255}, {0, 0}}))
        snd_Play2DEx(snd_Named.thunder, FIXED_ONE, DIRECTION_AHEAD);
    if (StepStrike(&envState.farStrikeTicks,
                   {{31, 200}, {28, 150}, {26, 200}, {24, 150}, {23, 100}, {22, 50}, {20, 0}}))
        snd_Play2DEx(snd_Named.thunder, 10 * FIXED_ONE, DIRECTION_BEHIND);
}

static void Shake(DCB* object, Angle* heading) {
    int32_t n = static_cast<int32_t>(envState.noiseState & 0xfff);
    object->pose.position.x += n >> 6;
    object->pose.position.y += static_cast<int8_t>(n) * 4;
    *heading += n >> 3;
    Noise();
    // StepTremor skips a mounted player, so his camera is jolted through the vehicle that is his
    // parent.
    if (!player_Local || (object != player_Local && object != player_Local->parent)) return;
    // Up to 16 mm. Not by Noise, which moves the next object: only this machine's player has a camera.
    auto jolt = [] { return (static_cast<int32_t>(math_RandomC() & 0xfff) - 0x800) / 2; };
    cam_View.shake = {jolt(), jolt(), jolt()};
}

// What stands on the ground trembles with it.
static void StepTremor() {
    if (envState.tremorTicks == 0) return;
    --envState.tremorTicks;
    for (PersonDcb& person : dcb_People())
        if (person.item_index && !(person.flags & (DCB_DEAD | DCB_AIRBORNE | DCB_MOUNTED)))
            Shake(&person, &person.previous.yaw);
    for (VehicleDcb& vehicle : dcb_Moving())
        if (vehicle.item_index && !(vehicle.flags & (DCB_DEAD | DCB_AIRBORNE)) && vehicle.item &&
            (vehicle.item->attrib & ITEM_PLAYER_CONTROL))
            Shake(&vehicle, &vehicle.pose.yaw);
}

static void StepWeather() {
    EnvState& s = envState;
    StepByRate(&s.FogDist);
    StepByRate(&s.SunFade);
    StepFreely(&s.FOV);
    StepFreely(&s.SkyHeight);
    StepFreely(&s.SkySpeed);
    StepByRate(&s.Rain);
    StepByRate(&s.Overcast);
}

// --- The tick

// In thick fog the sky takes the fog's colour: wholly from a quarter of the farthest fog on.
static void BlendSkyFog() {
    EnvState& s = envState;
    int32_t half = s.fogLimit / 2, quarter = s.fogLimit / 4, distance = s.FogDist.current;
    // As an unsigned number a negative distance is huge and ends here too. The second test keeps
    // the divisor below above 0.
    if (static_cast<uint32_t>(distance) >= static_cast<uint32_t>(half) || half <= quarter) return;
    auto sky = static_cast<uint32_t>((int64_t{std::max(0, distance - quarter)} << 16) / (half - quarter));
    // Both factors have 15 bits so that their product fits into 32: 255 becomes 32767, times 32767
    // / 65536 makes 16383, and the last shift by 6 gives 255 again.
    auto wide = [](uint32_t colour, int shift) { return Channel(colour, shift) * 257 >> 1; };
    s.SkyFog.current = EachChannel([&](int shift) {
        return std::min(255u, ((wide(s.Fog.current, shift) * ((0xffff - sky) >> 1) >> 16) +
                               (wide(s.SkyFog.current, shift) * (sky >> 1) >> 16)) >>
                                  6);
    });
}

static void DeriveColours() {
    EnvState& s = envState;
    auto mix = [](const EnvColour& a, uint32_t partA, const EnvColour& b, uint32_t partB) {
        return EachChannel([&](int shift) {
            return std::min(0xffffu, Channel(a.current, shift) * partA + Channel(b.current, shift) * partB) >> 8;
        });
    };
    // Sun 100 and sky 64 give (18100 + 16448) / 256 = 134. In that light a water channel of 104
    // becomes 104 * 134 / 128 = 108.
    s.OutDoor = mix(s.Sun, 181, s.Sky, 257);
    s.InDoor = mix(s.Ceiling, 181, s.Floor, 181);
    s.underwaterColour = EachChannel(
        [&](int shift) { return std::min(255u, Channel(s.waterColour, shift) * Channel(s.OutDoor, shift) >> 7); });
}

static void ScrollClouds() {
    auto speed = envState.SkySpeed.current;
    uint32_t* scroll = envState.cloudScroll;
    // Two layers go at full speed, one at two thirds and one at four thirds: 300 gives 300, 300,
    // 200 and 400. The unsigned sums may wrap, and a negative speed scrolls backwards.
    scroll[0] += static_cast<uint32_t>(speed);
    scroll[1] += static_cast<uint32_t>(speed);
    scroll[2] += static_cast<uint32_t>(speed - speed / 3);
    scroll[3] += static_cast<uint32_t>(speed + speed / 3);
}

// The order is part of the result: later steps read what earlier ones have set.
void env_Tick() {
    EnvState& s = envState;
    env_SetClock(s.clock + s.clockRate);
    if (--run.refresh < 0) {
        run.refresh = REFRESH_TICKS;
        // Also when the clock stands still: a script or the server may have set it.
        if (std::exchange(run.painted, s.clock) != s.clock) ++s.lightEpoch;
    }
    StepFlickerAndSway();
    s.blackout = std::max(0, s.blackout - s.blackoutDecay);
    StepTremor();
    StepStrikes();
    // Has to come before BlendSkyFog, which reads the new fog distance. Overcast reaches the
    // keyframed colours one tick later, as env_SetClock has already run.
    StepWeather();

    StepColour(&s.Iris, 0x404040);
    StepColour(&s.Gain, s.Iris.current);
    for (EnvColour* colour : {&s.Sun, &s.Sky, &s.Ground, &s.Fog, &s.SkyFog, &s.Ceiling, &s.Cloud, &s.Floor, &s.SkyBase,
                              &s.SkyBright, &s.SkyHighlight, &s.CloudBase, &s.CloudHighlight, &s.CloudEdge})
        StepColour(colour, s.Gain.current);
    BlendSkyFog();
    DeriveColours();
    // Doubled only after BlendSkyFog, which mixes the two at single strength. StepColour builds
    // current anew on each tick, so the doubling does not pile up.
    s.Fog.current = AddSaturated(s.Fog.current, s.Fog.current);
    s.SkyFog.current = AddSaturated(s.SkyFog.current, s.SkyFog.current);
    ScrollClouds();
}

// --- Mission start

// Every colour but the moon's, which only the keyframes use.
template <class F> static void EachColour(F f) {
    EnvState& s = envState;
    for (EnvColour* colour :
         {&s.Ceiling, &s.Cloud, &s.Floor, &s.Fog, &s.SkyFog, &s.Sun, &s.Sky, &s.Ground, &s.Gain, &s.Iris, &s.SkyBase,
          &s.SkyBright, &s.SkyHighlight, &s.CloudBase, &s.CloudHighlight, &s.CloudEdge})
        f(*colour);
}
template <class F> static void EachParam(F f) {
    EnvState& s = envState;
    for (EnvParam* p : {&s.FogDist, &s.SunFade, &s.FOV, &s.SkyHeight, &s.SkySpeed, &s.Rain, &s.Overcast}) f(*p);
}

// current stays as it was; env_StartMission takes it from the targets, which can still be changed
// in between.
void env_ResetTargets() {
    EachColour([](EnvColour& colour) { colour.target = colour.base; });
    EachParam([](EnvParam& p) { p.target = p.base; });
    EnvState& s = envState;
    s.tremorTicks = s.blackout = s.blackoutDecay = s.nearStrikeTicks = s.farStrikeTicks = 0;
    s.noiseState = NOISE_SEED;
}

void env_StartMission() {
    EachColour([](EnvColour& colour) {
        uint32_t base = colour.base;
        SetColour(&colour, colour.target);
        // SetColour has just written the target into base as well, but base has to stay the value
        // that env_ResetTargets goes back to.
        colour.base = base;
        std::fill_n(colour.rate, 4, 0x2800000);   // 40 levels a tick
        colour.overlay = 0;
    });
    EachParam([](EnvParam& p) { p.current = p.target; });
    EnvState& s = envState;
    for (EnvParam* p : {&s.Rain, &s.Overcast}) p->maxStep = 4096, p->limit = 0xffff;
    s.FogDist.maxStep = 0xff0000;
    s.FogDist.limit = 1000 << 16;
    s.SunFade.limit = 100 << 16;   // percent: without it the sun could never fade
    // Lets flicker and sway run in, as nothing else resets them between missions. The clock moves
    // on by 255 times its rate.
    for (int i = 0; i < 255; ++i) env_Tick();
}

void env_SettleWeather() {
    for (int i = 0; i < 4 * TICKS_PER_SECOND; ++i) StepWeather();
    env_Tick();   // with its colours, for the first frame
}

void env_OnMissionEnd() {}

// --- Fog and water

Fixed env_GetFogDistance(bool underwater) {
    const EnvState& s = envState;
    if (!underwater) return math_Mul(s.FogDist.current, FIXED_ONE - s.Overcast.current / 2);
    float clear = 1.0f - s.waterMurk;   // 200 m without murk, 25 m at 0.8
    // The factor 0.992 keeps a remainder: even with clear at 0, 0.8 percent of 200 m is left,
    // which is 1.6 m.
    return static_cast<Fixed>((1.0f - (1.0f - (clear + 1.0f) * clear * 0.5f) * 0.992f) * 13107200.0f);
}

bool env_IntersectWaterLevel(const FixedVec& a, const FixedVec& b, FixedVec* out) {
    const FixedVec &low = b.z < a.z ? b : a, &high = b.z < a.z ? a : b;
    int64_t rise = int64_t{high.z} - low.z, depth = int64_t{envState.waterLevel} - low.z;
    // A horizontal segment never counts, not even when it lies in the surface; an end that just
    // touches the level does. From -1 m to 3 m with the water at 0, the point is a quarter of the
    // way up from the lower end.
    if (depth < 0 || depth > rise || rise == 0) return false;
    auto along = [=](Fixed from, Fixed to) { return from + static_cast<Fixed>((int64_t{to} - from) * depth / rise); };
    *out = {along(low.x, high.x), along(low.y, high.y), envState.waterLevel};
    return true;
}
