// The table of effects: every ".fx" file of the game, compiled for the player's filter and shader settings, and the
// plain ones that "_ffp.fx" gives in all its variants. Model materials find theirs by tag.
//
// The graphics manager fills the table with the device objects and again when those settings change; who keeps
// records binds them anew then. Files are only accepted scrambled (the maker of the content does it).
//
// Annotations. EffectInfo: EffectTag, EffectName, EffectAlt_UV (a second record "TAG#UV", compiled with TEX_UVXFORM,
// moves its texture coordinates), EffectSpecial, MinToolVersion. Techniques: ttype (EffectType), usevs, useps,
// useffplights, blending. Passes: zmode, amode, fogmode, light_setdir, light_plv, light_opp, light_ops, passsetup,
// passrules (EffectPassFlags), and lamps: the pass is only for surfaces on which so many point lights shine.
// The game itself does not read EffectTechnique::tangents.
#pragma once
#include "gfx/effects/effect.h"
#include "gfx/effects/params.h"

inline constexpr int MAX_EFFECTS = 1024;
inline constexpr int MAX_EFFECT_PASSES = 8;

enum EffectType {   // what a technique is for
    TYPE_NORMAL = 0,
    TYPE_SUN_SHADOW = 1,
    TYPE_LIGHT_SHADOW = 2,
    TYPE_CLIPPED = 3,   // shows nothing below the water plane
    TYPE_GLOW = 4,
    TYPE_ON_GROUND = 5,   // takes on the ground's colour
    EFFECT_TYPES = 6,
};

enum EffectPassFlags : uint32_t {
    PASS_LIGHT_DIRECTIONS = 0x1,    // skinned: the light in every bone's space
    PASS_LIGHT_ARRAYS = 0x2,        // the point lights, all in one pass
    PASS_PER_LIGHT = 0x4,           // drawn once for each point light
    PASS_PER_PROJECTED = 0x8,       // ... for each projected light
    PASS_UNPROJECTED_ONLY = 0x10,   // not where a projected light shines
    PASS_PROJECTED_ONLY = 0x20,
    PASS_LIGHT_RULES = 0x3C,
    PASS_NO_DEPTH_WRITE = 0x40,
    PASS_NO_DEPTH_TEST = 0x80,
    PASS_ALPHA_HALF = 0x100,   // alpha test at half, whatever the material says
    PASS_ALPHA_ANY = 0x200,    // ... of what is not wholly clear
};

enum EffectFlags : uint32_t {
    FX_DIFFUSE1 = 0x4,
    FX_DIFFUSE2 = 0x8,
    FX_NORMAL1 = 0x10,
    FX_NORMAL2 = 0x20,
    FX_HORIZON = 0x40,
    FX_OCCLUSION = 0x80,
    FX_SPECULAR = 0x100,
    FX_DISPLACES = 0x200,
    FX_BLENDS = 0x1000,
    FX_REFLECTS = 0x2000,
    FX_SKINNED = 0x4000,
    FX_TANGENTS = 0x8000,
    FX_UV_VARIANT = 0x10000,
    FX_GLOWS = 0x10000000,   // also queued for the glow
};

struct EffectPass {
    uint32_t flags = 0;   // EffectPassFlags
    int fogMode = 0;      // Ghw::SetFogMode
    int lamps = -1;       // only with so many point lights; -1: with any number
};
struct EffectTechnique {
    const FxEffect::Technique* technique = nullptr;   // none: this type draws nothing
    int passCount = 0;
    int type = 0;
    bool vertexShader = false, pixelShader = false, tangents = false, hardwareLights = false;
    EffectPass passes[MAX_EFFECT_PASSES];
};

struct EffectRecord {
    std::string tag, name;
    uint32_t flags = 0;   // EffectFlags
    uint32_t sortKey = 0;
    bool anyVertexShader = false;
    bool hasUvVariant = false;
    int index = 0;   // in the table, once it is sorted
    std::unique_ptr<FxEffect> effect;
    EffectTechnique techniques[EFFECT_TYPES];
    FxValue* params[EFFECT_PARAMS] = {};   // by EffectParam; none: no technique takes it
};

void fx_SetFilterLevel(int level);   // 0 plain, 1 trilinear, 2 anisotropic; for what is compiled next
void fx_LoadAll(std::string_view folder, std::string_view overrideFolder);
void fx_ReleaseAll();
int fx_Count();
EffectRecord* fx_Get(int index);          // null beyond the last
int fx_FindByTag(std::string_view tag);   // in any letter case; -1: none
FxValue* fx_TestRelay();                  // a switch that changes every second, for trying things out; may be null

// One file into a new record. Null: it cannot be used.
EffectRecord* fx_Compile(std::string_view path, const std::vector<std::string>& macros, bool uvVariant);

// Around a device reset.
void fx_UnbindTextures();
void fx_OnLostDevice();
void fx_OnResetDevice();
