#include "render/manager/presets.h"
#include "core/files/files.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/machine/cpu.h"
#include "render/manager/manager.h"
#include <algorithm>
#include <cmath>

static constexpr int64_t LARGE_VRAM = 0x7800000, SMALL_VRAM = 0x3C00000;

static void SetSpeed(HardwareClass* h, int64_t mhz) {
    h->cpuFast = mhz > 2980;
    h->cpuSlow = mhz < 1980;
    h->cpuMid = !h->cpuFast && !h->cpuSlow;
}

HardwareClass gfxmgr_ClassifyHardware() {
    HardwareClass h{};
    GhwCaps caps;
    Ghw::GetCaps(&caps);
    auto has = [&](int32_t flag) { return (caps.flags & flag) != 0; };
    h.software = Ghw::IsSoftware();
    int64_t mhz = Ghw::GetCpuMHz() / 1000000;
    // The limits are clocks of old; a modern processor does far more in a cycle. Without a card it has to draw, too.
    if (Ghw::HasModernCpu() && !h.software) mhz = std::max<int64_t>(mhz, 3000);
    SetSpeed(&h, mhz);
    h.vramLarge = caps.textureMemory > LARGE_VRAM;
    h.vramSmall = caps.textureMemory < SMALL_VRAM;
    h.ramSmall = game_Facts.physical_mb < 255;
    h.tnl = has(CAPS_TRANSFORM_LIGHT);
    h.ps11 = has(CAPS_PIXEL_SHADERS_11);
    h.ps14 = has(CAPS_PIXEL_SHADERS_14);
    h.ps20 = has(CAPS_PIXEL_SHADERS_20);
    h.shaders = has(CAPS_PIXEL_SHADERS) && has(CAPS_VERTEX_SHADERS);
    h.shaders2 = h.shaders && h.ps20;
    h.fixedOnly = !h.tnl && !h.shaders && !h.shaders2;
    return h;
}

VideoOptions gfxmgr_PresetFor(const HardwareClass& h, int preset) {
    VideoOptions o{};
    int* fields[] = {&o.terrain_polydetail,  &o.terrain_texdetail, &o.object_polydetail, &o.object_texdetail,
                     &o.water_quality,       &o.shadow_quality,    &o.particle_density,  &o.antialias_mode,
                     &o.display_16x9,        &o.texfilter_level,   &o.fbeffects_level,   &o.shader_usage_level,
                     &o.texcompression_level};
    for (int* field : fields) *field = 0;
    o.water_quality = 1;
    if (h.fixedOnly) return o;
    if (h.software) --preset;

    o.texfilter_level = 1 + preset * (h.shaders ? 2 : 1);

    o.shader_usage_level = h.shaders2 ? 2 : h.shaders ? 1 : 0;
    if (!h.ps14) o.shader_usage_level = std::min(o.shader_usage_level, 1);
    if (!h.ps11) o.shader_usage_level = 0;

    o.texcompression_level = h.shaders2 + preset;

    o.terrain_polydetail = 1;
    if (h.shaders && h.cpuFast) o.terrain_polydetail = 2;
    if (!h.shaders && h.cpuSlow) o.terrain_polydetail = 0;
    o.terrain_polydetail += preset;

    o.terrain_texdetail = (h.shaders2 && h.cpuFast ? 3 : 2) - !h.vramLarge + preset;

    o.object_polydetail = h.cpuFast && h.vramLarge ? 2 : 1;
    if (h.cpuSlow && !(h.shaders && h.vramLarge)) o.object_polydetail = 0;
    o.object_polydetail += preset;

    o.object_texdetail = h.vramLarge && h.shaders2 ? 2 : 1;
    if (h.ramSmall || h.vramSmall) o.object_texdetail = 0;
    o.object_texdetail += preset;

    o.water_quality = (h.shaders ? 2 : 1) + preset;

    o.shadow_quality = 2;
    if (h.shaders) {
        if (h.cpuFast && h.vramLarge) o.shadow_quality = 3;
        if (h.cpuSlow && !h.vramLarge) o.shadow_quality = 1;
    } else {
        if (h.cpuMid) o.shadow_quality = 1;
        if (h.cpuSlow) o.shadow_quality = 0;
    }
    o.shadow_quality += preset;

    o.particle_density = h.cpuFast ? 2 : 1;
    if (h.cpuSlow && !h.shaders) o.particle_density = 0;
    o.particle_density += preset;

    o.fbeffects_level = (!h.shaders2 ? 1 : h.vramSmall ? 0 : 3) + preset;

    if (h.software) {
        o.shadow_quality = std::min(o.shadow_quality, 1);   // painted on the ground and under people, they cost little
        o.fbeffects_level -= 2;                             // what is drawn over the whole picture costs most
        if (!h.ramSmall) o.object_texdetail = std::max(o.object_texdetail, 2);   // memory, not time
    }

    for (int* field : fields) *field = std::clamp(*field, 0, 3);
    o.water_quality = std::max(o.water_quality, 1);
    for (int* field : {&o.particle_density, &o.shader_usage_level, &o.texcompression_level})
        *field = std::min(*field, 2);
    return o;
}

VideoOptions gfxmgr_RecommendedFor(const HardwareClass& h, int physicalMB) {
    struct Row {
        int terrainPoly, objectPoly, terrainTex, objectTex, filter, water, shadow, particle, effects, shaders;
    };
    int large = h.vramLarge;
    Row row = {1, 1, 1, 1, 1, 1, 1, 1, 0, 0};
    if (h.shaders2)
        row = {2 + large, 2 + large, 2 + large, 2 + large, 2 + large, 3, 3, 2, 3, 2};
    else if (h.shaders)
        row = {2 + large, 2 + large, 2, 2, 2 + large, 3, 3, 2, 3, h.ps14 ? 2 : 1};
    else if (h.tnl)
        row = {1 + large, 1 + large, 2, 2, 2, 1, 3, 2, 2, 0};

    VideoOptions o{};
    o.terrain_polydetail = row.terrainPoly;
    o.object_polydetail = row.objectPoly;
    o.terrain_texdetail = row.terrainTex;
    o.object_texdetail = physicalMB < 255 ? 0 : physicalMB < 511 ? std::min(row.objectTex, 2) : row.objectTex;
    o.texfilter_level = row.filter;
    o.water_quality = row.water;
    o.shadow_quality = row.shadow;
    o.particle_density = row.particle;
    o.fbeffects_level = row.effects;
    o.shader_usage_level = row.shaders;
    o.texcompression_level = 2;
    o.antialias_mode = 3;
    o.display_16x9 = 0;
    return o;
}

// --- The first start

static constexpr double LEAST_PIXELS = 1280 * 720;

static DisplayMode ModeOf(DisplayMode desktop, double pixels) {
    double scale = std::sqrt(pixels / desktop.width / desktop.height);
    if (scale >= 1) return desktop;
    auto scaled = [scale](int edge) { return 2 * static_cast<int>(std::lround(edge * scale / 2)); };
    return {scaled(desktop.width), scaled(desktop.height)};
}

// The largest picture, in pixels, that a card draws 60 times a second with a preset. The costs are in pixels of the
// speed test, as the benchmark PresetOnCard measures them. A frame also waits for other things than pixels: it gets a
// third.
static double PixelsFor(int preset, double speed) {
    struct Cost {
        double frame, pixel;   // whatever the picture's size; for each of its pixels
    };
    constexpr Cost PERFORMANCE = {0.7e6, 2.7}, DEFAULT = {1e6, 2.8};
    constexpr double PART = 1.0 / 3;
    const Cost& cost = preset == PRESET_PERFORMANCE ? PERFORMANCE : DEFAULT;
    return (speed * PART / 60 - cost.frame) / cost.pixel;
}

FirstChoice gfxmgr_ChooseFirst(const HardwareClass& h, double speed, DisplayMode desktop, double most) {
    if (h.software) return {PRESET_DEFAULT, ModeOf(desktop, LEAST_PIXELS)};
    int preset = PixelsFor(PRESET_DEFAULT, speed) < LEAST_PIXELS ? PRESET_PERFORMANCE : PRESET_DEFAULT;
    double pixels = std::max(PixelsFor(preset, speed), LEAST_PIXELS);
    return {preset, ModeOf(desktop, std::min(pixels, most))};
}

VideoOptions* _GraphicsManagerStd::GetPresetOptions(VideoOptions* options, int preset) {
    if (options) *options = gfxmgr_PresetFor(gfxmgr_ClassifyHardware(), preset);
    return options;
}

VideoOptions* _GraphicsManagerStd::GetRecommendedOptions(VideoOptions* options) {
    if (options) *options = gfxmgr_RecommendedFor(gfxmgr_ClassifyHardware(), game_Facts.physical_mb);
    return options;
}

int _GraphicsManagerStd::GetModeLevel(int offset) {
    HardwareClass h = gfxmgr_ClassifyHardware();
    int level = std::max((h.shaders ? 3 : h.vramSmall ? 1 : 2) + offset, 1);
    if (level < 4 || level > 7) return level;
    auto offered = [](int mode) { return (cfg_Settings.hw3d_modes >> mode & 1) != 0; };   // in the order of MODE_KEYS
    return offered(6) ? 7 : offered(5) ? 6 : 3;
}

// ---- The report ----

static std::string LevelRow(const char* machine, const HardwareClass& hardware, int VideoOptions::*option, int preset,
                            bool canBeOff) {
    static constexpr const char* NAMES[] = {"   Off    ", "   Low    ", "  Normal  ", "   High   ", "  Highest "};
    std::string row = machine;
    for (int mhz : {1200, 2000, 3200}) {
        HardwareClass h = hardware;
        SetSpeed(&h, mhz);
        row += NAMES[gfxmgr_PresetFor(h, preset).*option + (canBeOff ? 0 : 1)];
    }
    return row + "\n";
}

bool gfxmgr_WritePresetReport(std::string_view path) {
    // Three generations of adapters, each with two sizes of memory.
    static constexpr struct {
        const char* name;
        int generation, megabytes;
    } MACHINES[] = {{"GeForce2 / Radeon7200   32Mb    ", 1, 32},  {"GeForce2 / Radeon7200   64Mb    ", 1, 64},
                    {"GeForce3,4 / Radeon8500 64Mb    ", 2, 64},  {"GeForce3,4 / Radeon8500 128Mb   ", 2, 128},
                    {"GeForceFX / Radeon9800  128Mb   ", 3, 128}, {"GeForceFX / Radeon9800  256Mb   ", 3, 256}};
    static constexpr struct {
        const char* name;
        int VideoOptions::*option;
    } OPTIONS[] = {{"Terrain Poly Detail", &VideoOptions::terrain_polydetail},
                   {"Terrain Texture Quality", &VideoOptions::terrain_texdetail},
                   {"Object Poly Detail", &VideoOptions::object_polydetail},
                   {"Object Texture Quality", &VideoOptions::object_texdetail},
                   {"Water Quality", &VideoOptions::water_quality},
                   {"Shadow Quality", &VideoOptions::shadow_quality}};
    static constexpr const char* PRESETS[] = {"Performance\n", "Default\n", "Quality\n"};

    std::string text;
    for (auto& option : OPTIONS)
        for (int preset = PRESET_PERFORMANCE; preset <= PRESET_QUALITY; ++preset) {
            text.append(option.name).append(" ").append(PRESETS[preset + 1]);
            text.append(32, ' ').append("  1.2Ghz    2.0Ghz    3.2Ghz  \n");
            for (auto& machine : MACHINES) {
                HardwareClass h{};
                h.tnl = true;
                h.shaders = h.ps11 = machine.generation > 1;
                h.shaders2 = h.ps14 = machine.generation > 2;
                h.vramLarge = machine.megabytes << 20 > LARGE_VRAM;
                h.vramSmall = machine.megabytes << 20 < SMALL_VRAM;
                text +=
                    LevelRow(machine.name, h, option.option, preset, option.option == &VideoOptions::shadow_quality);
            }
        }
    return file_Replace(path, text);
}
