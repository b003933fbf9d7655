/*
 * Holds the state of sky, light and weather and fills it with defaults, from definition files or
 * from a save. Files are parsed line by line: most keys go straight into envState, while the
 * colours that change with the hour gather in load until TakeKeyframes sorts them into a table.
 * env_SetDefaults empties those tables too, so it must run before env_LoadFiles. For colours and
 * weather parameters the files give only base values, which env_ResetTargets and env_StartMission
 * carry on.
 */
#include "world/env/environment.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "game/game.h"
#include "world/env/daytime.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <type_traits>
#include <utility>

EnvState envState;

// What a load collects before it goes into envState.
static struct {
    EnvKeyframe base;   // keys outside any "tod_begin" block
    EnvKeyframe keys[ENV_KEYFRAMES];
    int count;
    EnvKeyframe* writing;   // where colour keys go
    AsciiHandler first;
    float scale;
} load;

static constexpr uint32_t DEFAULT_FOG = 0xc0c0ff;   // also means: no sky fog was given yet

static void SetName(char (&field)[ENV_NAME], std::string_view name) {
    size_t length = std::min<size_t>(name.size(), ENV_NAME - 1);
    // Clears the whole field, so a name cut to ENV_NAME - 1 characters still ends with a zero. The
    // name must not lie inside the field itself, as it would be gone before the copy.
    std::memset(field, 0, ENV_NAME);
    std::memcpy(field, name.data(), length);
}

void env_SetDefaults() {
    envState = {};
    EnvState& s = envState;
    SetName(s.skyMap1, "cld_day1.pcx");
    SetName(s.skyMap2, "cld_day1b.pcx");
    SetName(s.sunModel, "msun.3di");
    SetName(s.moonModel, "fmoon4.3di");
    SetName(s.glareModel, "mglare.3di");
    SetName(s.starModel, "mstar.3di");
    s.clock = 15 * CLOCK_HOUR;
    s.clockRate = 75;
    s.irisPercent = 50.0f;
    s.irisCenter = 1.25f;
    s.waterMurk = 0.8f;
    s.lightningColour = 0x808080;
    s.Cloud.base = 0x808080;
    s.Fog.base = s.SkyFog.base = DEFAULT_FOG;
    s.Sun.base = 0x646440;
    s.Sky.base = 0x404064;
    s.Ground.base = 0x202020;
    s.Ceiling.base = 0x333640;
    s.Floor.base = 0x2e1a1a;
    // 0x40 is the neutral factor in StepColour, so by default these two leave the other colours as
    // they are.
    s.Gain.base = s.Iris.base = 0x404040;
    s.terrainColour = 0xffffff;
    s.terrainInverse = 0x808080;
    s.waterColour = 0x685039;
    s.fogType = 1;
    s.FogDist.base = s.fogLimit = FOG_LIMIT;
    s.FOV.base = 80 << 16;
    s.SkyHeight.base = 200;   // 3 mm, and saves know it: the sky takes 200 m for anything below a metre
    s.flickerAmplitude = 256;
    // The sun's path is not part of envState, so the assignment above does not reach it.
    env_SetSunPath(0, 0);
}

int32_t env_ParseClockTime(std::string_view text) {
    // Digits are counted from the end, without a separator: 630 is 6:30 and 1830 is 18:30, or 18 *
    // 65536 + 32768 = 1212416. Fewer than three characters mean midnight; hours and minutes stop
    // at 23 and 59.
    if (text.size() < 3) return 0;
    std::string minutes(text.substr(text.size() - 2));
    std::string hours(text.substr(text.size() < 4 ? 0 : text.size() - 4, text.size() < 4 ? 1 : 2));
    return std::min(std::atoi(hours.c_str()), 23) * 0x10000 + std::min(std::atoi(minutes.c_str()), 59) * 0x10000 / 60;
}

uint32_t env_ScaleColour(int red, int green, int blue, float scale) {
    auto channel = [scale](int v) {
        float scaled = static_cast<float>(v) * scale;
        // Each channel is capped on its own: (200, 100, 50) at 1.5 becomes (255, 150, 75), which
        // shifts the hue a little.
        return static_cast<uint32_t>(scaled < 255.0f ? static_cast<int>(std::max(scaled, -1e9f)) : 255);
    };
    return channel(red) << 16 | channel(green) << 8 | channel(blue);
}

// 32640 / channel, so that ground colour x inverse is neutral.
static uint32_t InverseColour(const int (&rgb)[3]) {
    uint32_t inverse = 0;
    // A channel of 255 gives 128 and one of 128 gives 255. Darker ones stay at 255, and 0, which
    // cannot divide, gives 128.
    for (int c : rgb) inverse = inverse << 8 | static_cast<uint32_t>(c ? std::clamp(32640 / c, 0, 255) : 128);
    return inverse;
}

static void BeginKeyframe(const char* time) {
    if (load.count == ENV_KEYFRAMES) return;
    load.writing = &load.keys[load.count++];   // a colour that the block does not give stays what the slot held
    load.writing->time = env_ParseClockTime(time);
}

// A colour that can change with the time of day. False: the key is none.
static bool ReadKeyframeColour(const char* name, uint32_t colour) {
    static constexpr struct {
        const char* name;
        KeyColour key;
    } KEYFRAMED[] = {
        {"sun_rgb", KEY_SUN},
        {"moon_rgb", KEY_MOON},
        {"ambient_rgb", KEY_GROUND},
        {"ground_rgb", KEY_GROUND},
        {"sky_rgb", KEY_SKY},
        {"fog_rgb", KEY_FOG},
        {"skyfog_rgb", KEY_SKY_FOG},
        {"skybase_rgb", KEY_SKY_BASE},
        {"skybright_rgb", KEY_SKY_BRIGHT},
        {"skyhighlight_rgb", KEY_SKY_HIGHLIGHT},
        {"cloudbase_rgb", KEY_CLOUD_BASE},
        {"cloudhighlight_rgb", KEY_CLOUD_HIGHLIGHT},
        {"cloudedge_rgb", KEY_CLOUD_EDGE},
    };
    for (const auto& row : KEYFRAMED) {
        if (!name_Same(name, row.name)) continue;
        uint32_t* colours = load.writing->colour;
        colours[row.key] = colour;
        // The first fog colour also becomes the sky fog. Once that differs from the default, a
        // later fog_rgb leaves it alone, so an explicit skyfog_rgb may come before or after.
        if (row.key == KEY_FOG && colours[KEY_SKY_FOG] == DEFAULT_FOG) colours[KEY_SKY_FOG] = colour;
        return true;
    }
    return false;
}

static int OnDefinitionKey(const AsciiLine* line, int lineNumber) {
    // The caller's handler is asked first, also with a null line, and what it claims with a
    // nonzero result is not read here.
    if (load.first && load.first(line, lineNumber)) return 0;
    if (!line) return 0;
    EnvState& s = envState;
    const char* value = line->token[1];
    int number = std::atoi(value);
    float real = static_cast<float>(std::atof(value));
    int rgb[3] = {number, std::atoi(line->token[2]), std::atoi(line->token[3])};
    // An envscale line acts on the colours after it, in the files read later too, as only
    // env_LoadFiles sets it back to 1.
    uint32_t colour = env_ScaleColour(rgb[0], rgb[1], rgb[2], load.scale);
    auto is = [line](const char* key) { return name_Same(line->token[0], key); };

    if (ReadKeyframeColour(line->token[0], colour)) return 0;
    if (is("envscale"))
        load.scale = real;
    else if (is("tod_begin"))
        BeginKeyframe(value);
    else if (is("tod_end"))
        load.writing = &load.base;
    else if (is("iris_percent"))
        s.irisPercent = real;
    else if (is("iris_center"))
        s.irisCenter = real;
    else if (is("lightning_rgb"))
        s.lightningColour = colour;
    else if (is("cloud_rgb"))
        s.Cloud.base = colour;
    else if (is("ceiling_rgb"))
        s.Ceiling.base = colour;
    else if (is("floor_rgb"))
        s.Floor.base = colour;
    else if (is("terrain_rgb")) {
        // Unlike the other colours this one ignores envscale, and so does its inverse.
        s.terrainColour = static_cast<uint32_t>((rgb[0] << 16) + (rgb[1] << 8) + rgb[2]);
        s.terrainInverse = InverseColour(rgb);
    } else if (is("water_rgb"))
        s.waterColour = colour;
    else if (is("water_height"))
        s.waterLevel = number << 15;   // half metres
    else if (is("water_murk"))
        s.waterMurk = real < 0.99f ? real : 0.99f;
    else if (is("sky_height"))
        s.SkyHeight.base = number << 16;
    else if (is("sky_speed"))
        s.SkySpeed.base = number << 10;
    else if (is("sky_map1"))
        SetName(s.skyMap1, file_SetExtension(value, "pcx"));
    else if (is("sky_map2"))
        SetName(s.skyMap2, file_SetExtension(value, "pcx"));
    else if (is("fog_level"))
        s.FogDist.base = number << 16;
    else if (is("fog_type"))
        s.fogType = number;
    else if (is("sun_3di"))
        SetName(s.sunModel, value);
    else if (is("moon_3di"))
        SetName(s.moonModel, value);
    else if (is("glare_3di"))
        SetName(s.glareModel, value);
    else if (is("star_3di"))
        SetName(s.starModel, value);
    else if (is("advanced_clouds"))
        s.advancedClouds = number;
    else if (is("curtime"))
        s.clock = env_ParseClockTime(value) << 8;
    else if (is("tod_rate"))
        s.clockRate = env_ClockRate(number);
    else if (is("timeofday")) {
        static constexpr const char* WORDS[] = {"dawn", "day", "dusk", "night"};
        // An unknown word leaves 0; the known ones count from 1, so night is 4.
        game_Session.time_of_day = 0;
        for (int i = 0; i < 4; ++i)
            if (name_Same(value, WORDS[i])) game_Session.time_of_day = i + 1;
    }
    return 0;
}

static void TakeKeyframes(EnvKeyframeTable* table) {
    // ColoursAt searches the table backwards and needs it in order of time. The stable sort leaves
    // keys of the same time in the order of the file, and of those the last one rules from that
    // time on.
    std::stable_sort(load.keys, load.keys + load.count, [](auto& a, auto& b) { return a.time < b.time; });
    std::copy(load.keys, load.keys + load.count, table->keys);
    table->count = load.count;
    // Only the count is cleared. The slots keep their colours, and a block of the next file that
    // omits one gets the colour left there.
    load.count = 0;
    load.writing = &load.base;
}

static bool ReadDefinitions(const std::string& name) {
    if (file_ExistsAny(name) && ParseASCIIFile(name, OnDefinitionKey, KEY_DEFINITIONS) == 0) return true;
    log_Problem("%s: missing or unreadable", name.c_str());
    return false;
}

int env_LoadFiles(std::string_view terrainFile, std::string_view environmentFile, AsciiHandler first) {
    load = {};   // nothing of the previous mission shines through
    load.scale = 1.0f;
    load.first = std::move(first);
    load.writing = &load.base;
    load.base.colour[KEY_FOG] = load.base.colour[KEY_SKY_FOG] = DEFAULT_FOG;
    load.base.colour[KEY_GROUND] = 0x202020;
    load.base.colour[KEY_SUN] = 0x646440;
    load.base.colour[KEY_SKY] = 0x404064;

    // A failure returns at once; what the lines read so far have changed in envState stays
    // changed.
    if (!terrainFile.empty() && !ReadDefinitions(file_SetExtension(terrainFile, "trn"))) return -1;
    if (file_ExistsAny("overcast.def")) ReadDefinitions("overcast.def");
    // Blocks from the terrain file and from overcast.def both end up here. Taking them now leaves
    // the clear sky's table to the blocks of the environment file alone.
    TakeKeyframes(&envState.overcastKeys);
    if (!environmentFile.empty() && !ReadDefinitions(file_SetExtension(environmentFile, "env"))) return -1;

    EnvState& s = envState;
    // Has to follow the order of KeyColour, as the loop below uses the key as the index.
    EnvColour* const bases[KEY_COLOURS] = {
        &s.Sun,       &s.Moon,         &s.Sky,       &s.Ground,         &s.Fog,      &s.SkyFog, &s.SkyBase,
        &s.SkyBright, &s.SkyHighlight, &s.CloudBase, &s.CloudHighlight, &s.CloudEdge};
    for (int i = 0; i < KEY_COLOURS; ++i) bases[i]->base = load.base.colour[i];
    TakeKeyframes(&s.clearKeys);
    return 0;
}

// --- Save games hold the record in the order of its fields; Fields is that order, for both directions.

namespace {

struct Save {
    ByteWriter* out;
    void operator()(int32_t& v) { out->I32(v); }
    void operator()(uint32_t& v) { out->U32(v); }
    void operator()(float& v) { out->F32(v); }
    void operator()(char (&name)[ENV_NAME]) { out->Text(name, ENV_NAME); }
};
struct Restore {
    ByteReader* in;
    void operator()(int32_t& v) { v = in->I32(); }
    void operator()(uint32_t& v) { v = in->U32(); }
    void operator()(float& v) { v = in->F32(); }
    void operator()(char (&name)[ENV_NAME]) { SetName(name, in->Text(ENV_NAME)); }
};

// Adding, removing or moving a field changes the layout for writing and reading at once, and saves
// written before no longer fit.
template <class Io> struct Fields {
    Io io;
    // The comma fold runs from left to right, which is what fixes the order in the save.
    template <class... Ts> void All(Ts&... fields) { (Field(fields), ...); }
    template <class T> void Field(T& v) { io(v); }
    template <class T, size_t N> void Field(T (&v)[N]) {
        if constexpr (std::is_same_v<T, char>)
            io(v);
        else
            for (T& each : v) Field(each);
    }
    void Field(EnvColour& c) { All(c.current, c.withOverlay, c.accumulator, c.rate, c.base, c.target, c.overlay); }
    void Field(EnvParam& p) { All(p.current, p.target, p.base, p.maxStep, p.limit); }
    void Field(EnvKeyframe& k) { All(k.time, k.colour); }
    void Field(EnvKeyframeTable& t) { All(t.keys, t.count); }
    void Field(EnvState& s) {
        All(s.skyMap1, s.skyMap2, s.sunModel, s.moonModel, s.glareModel, s.starModel, s.clock, s.clockRate,
            s.lightEpoch, s.waterLevel, s.waterMurk, s.night, s.irisPercent, s.irisCenter, s.lightningColour);
        All(s.Ceiling, s.Cloud, s.Floor, s.Fog, s.SkyFog, s.Sun, s.Moon, s.Sky, s.Ground, s.Gain, s.Iris);
        All(s.advancedClouds, s.SkyBase, s.SkyBright, s.SkyHighlight, s.CloudBase, s.CloudHighlight, s.CloudEdge);
        All(s.OutDoor, s.InDoor, s.terrainColour, s.terrainInverse, s.waterColour, s.underwaterColour, s.fogType,
            s.cloudScroll);
        All(s.FogDist, s.SunFade, s.FOV, s.SkyHeight, s.SkySpeed, s.Rain, s.Overcast, s.fogLimit);
        All(s.tremorTicks, s.blackout, s.blackoutDecay, s.nearStrikeTicks, s.farStrikeTicks, s.flickerAmplitude,
            s.noiseState, s.ringIndex, s.flickerRing, s.swayRing);
        All(s.clearKeys, s.overcastKeys, s.spare);
    }
};

}   // namespace

void env_CaptureState(ByteWriter* save) { Fields<Save>{{save}}.Field(envState); }

bool env_RestoreState(ByteReader* save) {
    // Read into a separate record, so a save that fails half way leaves the running state as it
    // was.
    EnvState state{};
    Fields<Restore>{{save}}.Field(state);
    if (save->Failed()) return false;
    // ColoursAt and env_FixKeyColour go through the keys by this count, so a wrong number would
    // lead them outside the table.
    for (EnvKeyframeTable* table : {&state.clearKeys, &state.overcastKeys})
        table->count = std::clamp(table->count, 0, ENV_KEYFRAMES);
    // Keeps the index inside both rings; the mask works only while ENV_RING is a power of two.
    state.ringIndex &= ENV_RING - 1;
    envState = state;
    return true;
}
