// The environment of the current mission: clock, light, fog, sky, water and weather, in one record.
// env_SetDefaults and env_LoadFiles fill it when the terrain loads (polytrn_LoadDescription calls both), daytime.h
// moves it with every tick, and sky, sun, water, ground, particles and the HUD read it. Save games store it whole.
//
// Colours are 0xAARRGGBB. The light colours are half-range: 0x80 is full light. Lengths are 16.16 metres.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/fixed.h"
#include "core/text/ascii.h"
#include <cstdint>
#include <string_view>

// A colour on its way from what it is to its target.
struct EnvColour {
    uint32_t current;   // what everybody reads: with overlay, gain and blackout
    uint32_t withOverlay;
    int32_t accumulator[4];   // blue, green, red, alpha: the plain colour, 12.20
    int32_t rate[4];          // largest change of each per tick, 12.20
    uint32_t base;            // from the files or the keyframes
    uint32_t target;          // where scripts send it
    uint32_t overlay;         // added on top: lightning
};

// A smoothed number. Not every one uses the last two fields.
struct EnvParam {
    int32_t current, target, base;
    int32_t maxStep;   // per tick
    int32_t limit;     // of the absolute value
};

enum KeyColour {   // in the order of the stored keyframes
    KEY_SUN,
    KEY_MOON,
    KEY_SKY,
    KEY_GROUND,
    KEY_FOG,
    KEY_SKY_FOG,
    KEY_SKY_BASE,
    KEY_SKY_BRIGHT,
    KEY_SKY_HIGHLIGHT,
    KEY_CLOUD_BASE,
    KEY_CLOUD_HIGHLIGHT,
    KEY_CLOUD_EDGE,
    KEY_COLOURS
};
struct EnvKeyframe {
    int32_t time;   // hours, 16.16
    uint32_t colour[KEY_COLOURS];
};
inline constexpr int ENV_KEYFRAMES = 16;
struct EnvKeyframeTable {
    EnvKeyframe keys[ENV_KEYFRAMES];   // by rising time
    int32_t count;
};

inline constexpr int ENV_NAME = 16;
inline constexpr int ENV_RING = 256;
inline constexpr int32_t CLOCK_HOUR = 0x1000000;
inline constexpr int32_t CLOCK_DAY = 24 * CLOCK_HOUR;
inline constexpr Fixed FOG_LIMIT = 1024 << 16;

struct EnvState {
    char skyMap1[ENV_NAME], skyMap2[ENV_NAME];
    char sunModel[ENV_NAME], moonModel[ENV_NAME], glareModel[ENV_NAME], starModel[ENV_NAME];
    int32_t clock;        // CLOCK_HOUR an hour
    int32_t clockRate;    // per tick; 0 stops it
    int32_t lightEpoch;   // rises when the ground's painted sunlight is out of date
    int32_t waterLevel;   // 16.16; 0 is no water
    float waterMurk;      // 0 to 0.99
    int32_t night;        // 1: the moon gives the light
    float irisPercent, irisCenter;
    uint32_t lightningColour;
    EnvColour Ceiling, Cloud, Floor, Fog, SkyFog, Sun, Moon, Sky, Ground, Gain, Iris;
    int32_t advancedClouds;
    EnvColour SkyBase, SkyBright, SkyHighlight, CloudBase, CloudHighlight, CloudEdge;
    uint32_t OutDoor, InDoor;   // daylight and room light as one colour each
    uint32_t terrainColour, terrainInverse;
    uint32_t waterColour, underwaterColour;
    int32_t fogType;
    uint32_t cloudScroll[4];
    EnvParam FogDist;     // 16.16 metres
    EnvParam SunFade;     // percent, 16.16
    EnvParam FOV;         // degrees, 16.16
    EnvParam SkyHeight;   // 16.16 metres
    EnvParam SkySpeed;
    EnvParam Rain, Overcast;   // 0 to 0x10000
    int32_t fogLimit;          // the farthest fog that scripts may ask for, 16.16 metres
    int32_t tremorTicks;
    int32_t blackout;                          // 0 to 0x8000, which is dark
    int32_t blackoutDecay;                     // per tick
    int32_t nearStrikeTicks, farStrikeTicks;   // lightning on its way; 11 and 32 start it
    int32_t flickerAmplitude;
    uint32_t noiseState;
    int32_t ringIndex;               // the newest entry of both rings
    int32_t flickerRing[ENV_RING];   // fires and lamps, 0 to 0xffff
    int32_t swayRing[ENV_RING];      // plants
    EnvKeyframeTable clearKeys, overcastKeys;
    uint32_t spare[4];   // stored, not used
};
inline constexpr size_t ENV_STATE_SIZE = 4976;   // in a save game
static_assert(sizeof(EnvState) == ENV_STATE_SIZE);
extern EnvState envState;

void env_SetDefaults();
// Reads the terrain file, "overcast.def" and the environment file. `first` sees each line before the environment
// does and keeps it by a nonzero result. 0 on success, -1 when a file is missing or cannot be read.
int env_LoadFiles(std::string_view terrainFile, std::string_view environmentFile, AsciiHandler first);

int32_t env_ParseClockTime(std::string_view text);   // "0630" or "630" gives 6.5 hours, 16.16
uint32_t env_ScaleColour(int red, int green, int blue, float scale);

void env_CaptureState(ByteWriter* save);
bool env_RestoreState(ByteReader* save);   // false: cut off, and nothing has changed

inline void env_SetWaterMurk(float murk) { envState.waterMurk = murk; }
inline void env_SetWaterColour(uint32_t colour) { envState.waterColour = colour; }
