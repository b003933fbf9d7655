/*
 * Fills and keeps the table of effect records. fx_LoadAll empties it, notes whether pixel shaders
 * are allowed, builds the plain effects and then sends the files of a folder and the archives
 * through fx_Compile. That descrambles, parses and compiles a file, picks one technique for each
 * type and derives flags and a sort key from what the programs read. Sorting comes last, so a
 * record's index means nothing before fx_LoadAll has returned. The filter level is read while
 * compiling and has to be set before.
 */
#include "gfx/effects/effects.h"
#include "core/bytes/scramble.h"
#include "core/files/lastextension.h"
#include "core/files/pff.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "gfx/ghw/device/device.h"
#include "platform/desktop/window.h"
#include "platform/files/diskfile.h"
#include <algorithm>

static constexpr int TOOL_VERSION = 256;   // effects that ask for a later one are left out
static constexpr int LAST_ARCHIVE = 14;

// Records are held by pointer, so an EffectRecord stays where it is when the vector grows or is
// sorted.
static struct {
    std::vector<std::unique_ptr<EffectRecord>> records;
    FxPool pool;
    FxValue* testRelay = nullptr;
    int filterLevel = 0;
    bool pixelShaders = false;   // allowed by adapter and settings
} table;

void fx_SetFilterLevel(int level) { table.filterLevel = level; }
int fx_Count() { return static_cast<int>(table.records.size()); }
EffectRecord* fx_Get(int i) { return i >= 0 && i < fx_Count() ? table.records[static_cast<size_t>(i)].get() : nullptr; }
FxValue* fx_TestRelay() { return table.testRelay; }

int fx_FindByTag(std::string_view tag) {
    for (int i = 0; i < fx_Count(); ++i)
        if (name_Same(fx_Get(i)->tag, tag)) return i;
    return -1;
}

// ---- Reading ----

static bool ReadFile(std::string_view path, std::string* text) {
    Bytes file;
    // A file that is too short for the mark or does not begin with it is refused without a
    // message.
    if (!file_ReadAll(path, &file) || file.size() < SCRAMBLED_MARK.size() ||
        !std::equal(SCRAMBLED_MARK.begin(), SCRAMBLED_MARK.end(), file.begin()))
        return false;
    file.erase(file.begin(), file.begin() + static_cast<std::ptrdiff_t>(SCRAMBLED_MARK.size()));
    asc_Descramble(file.data(), file.size(), KEY_EFFECTS);
    // A closing zero byte can only be seen once the text is descrambled; it is not part of the
    // source.
    if (!file.empty() && file.back() == 0) file.pop_back();
    text->assign(file.begin(), file.end());
    return true;
}

static std::string Text(const FxAnnotations& list, std::string_view name) {
    for (const FxAnnotation& a : list)
        if (a.name == name) return a.text;
    return {};
}
// A missing annotation counts as 0, so a technique without "ttype" is a TYPE_NORMAL one.
static int Number(const FxAnnotations& list, std::string_view name) {
    for (const FxAnnotation& a : list)
        if (a.name == name) return a.Number();
    return 0;
}

// A later annotation overwrites what an earlier one set.
static EffectPass ReadPass(const FxAnnotations& annotations) {
    // Each name owns the bits of its mask: "zmode" 2 becomes 2 << 6 = 0x80, PASS_NO_DEPTH_TEST,
    // and "passrules" 2 becomes 2 << 1 = 0x4, PASS_PER_LIGHT. Bits outside the mask are cut off.
    // The masks overlap: "passrules" also covers those of "light_plv", "light_opp" and
    // "light_ops", so the order in the file counts.
    static constexpr struct {
        const char* name;
        uint32_t mask;
        int shift;
    } WORDS[] = {{"light_setdir", 0x1, 0}, {"passsetup", 0x1, 0},  {"light_plv", 0x2, 1}, {"light_opp", 0x4, 2},
                 {"light_ops", 0x8, 3},    {"passrules", 0x3E, 1}, {"zmode", 0xC0, 6},    {"amode", 0x300, 8}};
    EffectPass pass;
    for (const FxAnnotation& a : annotations) {
        if (a.name == "fogmode") pass.fogMode = a.Number();
        if (a.name == "lamps") pass.lamps = a.Number();
        for (const auto& w : WORDS)
            if (a.name == w.name)
                pass.flags = (pass.flags & ~w.mask) | (static_cast<uint32_t>(a.Number()) << w.shift & w.mask);
    }
    return pass;
}

static EffectTechnique ReadTechnique(const FxEffect& effect, const FxEffect::Technique& t) {
    EffectTechnique out;
    // Points into the effect's own list, so it is good for as long as the record keeps that
    // effect.
    out.technique = &t;
    out.passCount = static_cast<int>(t.passes.size());
    out.type = Number(t.annotations, "ttype");
    out.vertexShader = Number(t.annotations, "usevs");
    out.pixelShader = Number(t.annotations, "useps");
    out.hardwareLights = Number(t.annotations, "useffplights");
    // `passes` has room for MAX_EFFECT_PASSES and there is no check here; ChooseTechniques turns
    // longer techniques away first.
    for (int i = 0; i < out.passCount; ++i) {
        out.passes[i] = ReadPass(t.passes[static_cast<size_t>(i)].annotations);
        out.tangents |= effect.ReadsTangents(t.passes[static_cast<size_t>(i)]);
    }
    return out;
}

// Every type once, the first that the machine may use. False: nothing to draw with.
static bool ChooseTechniques(EffectRecord* record) {
    for (const FxEffect::Technique& t : record->effect->Techniques()) {
        if (t.passes.size() > MAX_EFFECT_PASSES) {
            log_Problem("Effect %s: technique %s has more than %d passes", record->tag.c_str(), t.name.c_str(),
                        MAX_EFFECT_PASSES);
            continue;
        }
        EffectTechnique read = ReadTechnique(*record->effect, t);
        // Skipping instead of failing lets a file offer fallbacks. With two techniques of type 0,
        // the first with "useps" set, a machine without pixel shaders takes the second and others
        // the first.
        if ((read.pixelShader && !table.pixelShaders) || read.type < 0 || read.type >= EFFECT_TYPES) continue;
        record->anyVertexShader |= read.vertexShader;
        if (!record->techniques[read.type].technique) record->techniques[read.type] = read;
    }
    if (!record->techniques[TYPE_NORMAL].technique) return false;
    // The copy keeps `type` at TYPE_NORMAL, so the place in the array tells what it is used for,
    // not the field.
    if (!record->techniques[TYPE_CLIPPED].technique) record->techniques[TYPE_CLIPPED] = record->techniques[TYPE_NORMAL];
    return true;
}

// What the effect takes decides how models use it and where it stands in the table.
static void ReadUses(EffectRecord* record, bool uvVariant) {
    // The key decides the place in the table, lower first; a key of 0 leaves the place alone.
    static constexpr struct {
        int param;
        uint32_t flag, key;
    } USES[] = {{PARAM_TEX_DIFFUSE1, FX_DIFFUSE1, 0},      {PARAM_TEX_DIFFUSE2, FX_DIFFUSE2, 0x4},
                {PARAM_TEX_NORMAL1, FX_NORMAL1, 0x10},     {PARAM_TEX_NORMAL2, FX_NORMAL2, 0x20},
                {PARAM_TEX_HORIZON, FX_HORIZON, 0},        {PARAM_TEX_OCCLUSION, FX_OCCLUSION, 0},
                {PARAM_TEX_SPECULAR_CTRL, FX_SPECULAR, 0}, {PARAM_DISPLACE, FX_DISPLACES, 0},
                {PARAM_REFLECT_COLOR, FX_REFLECTS, 0x8},   {PARAM_SKIN_WORLDS, FX_SKINNED, 0x80},
                {PARAM_CUBE_SPECULAR, FX_GLOWS, 0}};
    const FxEffect& effect = *record->effect;
    const auto& techniques = effect.Techniques();
    // Looks at all techniques of the effect, also those that ChooseTechniques passed over.
    auto used = [&](const FxValue* value) {
        return value &&
               std::any_of(techniques.begin(), techniques.end(), [&](const auto& t) { return effect.Uses(t, value); });
    };
    for (int i = 0; i < EFFECT_PARAMS; ++i) {
        FxValue* value = fx_ParamNames[i] ? effect.Find(fx_ParamNames[i]) : nullptr;
        // Shared values reach the other effects through whichever is set first.
        if (value && (value->shared || used(value))) record->params[i] = value;
    }
    // Asks again whether the value is used, since a shared one is entered in `params` even when no
    // technique here reads it.
    for (const auto& use : USES)
        if (used(record->params[use.param])) record->flags |= use.flag, record->sortKey |= use.key;
    for (const auto& t : techniques) {
        if (Number(t.annotations, "blending")) record->flags |= FX_BLENDS, record->sortKey |= 0x1;
        for (const auto& pass : t.passes)
            if (effect.ReadsTangents(pass)) record->flags |= FX_TANGENTS, record->sortKey |= 0x40;
    }
    // Effects that displace come before all others but the special ones, which go last. An
    // ordinary blended effect with a second diffuse texture gets 0x8000 + 0x4 + 0x1 = 0x8005 and
    // stands behind a plain one with 0x8000.
    if (!(record->flags & FX_DISPLACES)) record->sortKey |= 0x8000;
    if (Number(effect.Info(), "EffectSpecial")) record->sortKey |= 0x10000;
    if (uvVariant) record->flags |= FX_UV_VARIANT;
}

EffectRecord* fx_Compile(std::string_view path, const std::vector<std::string>& extraMacros, bool uvVariant) {
    std::vector<std::string> macros{"FFPTRANSPOSE"};
    if (table.filterLevel == 1) macros.emplace_back("TRILINEAR");
    if (table.filterLevel == 2) macros.emplace_back("ANISO");
    if (uvVariant) macros.emplace_back("TEX_UVXFORM");
    macros.insert(macros.end(), extraMacros.begin(), extraMacros.end());

    // What is left before the bare name, with its slash: "a/b.fx" gives "a/". Includes are looked
    // for there, also those that an included file asks for.
    std::string folder(path.substr(0, path.size() - file_BareName(path).size())), text, errors;
    if (!ReadFile(path, &text)) return nullptr;
    FxSource source;
    auto include = [&folder](std::string_view name, std::string* out) {
        return ReadFile(folder + std::string(name), out);
    };
    std::unique_ptr<FxEffect> effect;
    if (fx_ParseSource(text, macros, include, &source, &errors))
        effect = FxEffect::Create(source, &table.pool, &errors);
    if (!errors.empty()) {
        log_Problem("%s:%s", std::string(path).c_str(), errors.c_str());
        win_ShowMessage(path, errors);
    }
    if (!effect) return nullptr;

    const FxAnnotations& info = effect->Info();
    bool alternative = Number(info, "EffectAlt_UV");
    std::string tag = Text(info, "EffectTag").substr(0, 31);
    // Added after the cut to 31 characters, so that a long tag cannot lose it and clash with the
    // tag of the first record.
    if (uvVariant && alternative) tag += "#UV";
    // The first record with a tag wins and later ones are dropped without a message. The order in
    // which fx_LoadAll scans therefore decides which file counts.
    if (Number(info, "MinToolVersion") > TOOL_VERSION || fx_FindByTag(tag) >= 0 || fx_Count() >= MAX_EFFECTS)
        return nullptr;

    EffectRecord* record = table.records.emplace_back(std::make_unique<EffectRecord>()).get();
    record->tag = tag;
    record->name = Text(info, "EffectName").substr(0, 127);
    record->hasUvVariant = alternative;
    record->effect = std::move(effect);
    // The record is in the table by now and stays there with its tag, although the caller gets
    // null.
    if (!ChooseTechniques(record)) {
        record->sortKey = UINT32_MAX;   // never first, where unknown tags find theirs
        return nullptr;
    }
    ReadUses(record, uvVariant && alternative);
    if (!table.testRelay) table.testRelay = record->effect->Find("TestRelay");
    return record;
}

// ---- The whole table ----

static constexpr uint32_t FF_LIT = 0, FF_SELF_LIT = FX_GLOWS | 0x1;

// One file gives the plain effects: one or two textures, lit or glowing, opaque, blended or added.
static bool BuildPlainEffects() {
    // The tag is put together as texture, blend, light: "FF_MT_AD_LUM" has two textures, is added
    // and glows. That makes 2 * 2 * 3 = 12 effects, and twice as many if the file offers the
    // moving variant.
    static constexpr struct Choice {
        const char *tag, *macro;
        uint32_t flags;
    } TEXTURES[] = {{"_ST", "TEX_SINGLE", FX_DIFFUSE1}, {"_MT", "TEX_MULTIPLE", FX_DIFFUSE1 | FX_DIFFUSE2}},
      LIGHTS[] = {{"", "", FF_LIT}, {"_LUM", "SELFLUM", FF_SELF_LIT}},
      BLENDS[] = {{"_OP", "BLEND_NONE", 0}, {"_AB", "BLEND_ALPHA", FX_BLENDS | 0x2}, {"_AD", "BLEND_ADD", FX_BLENDS}};
    for (const Choice& texture : TEXTURES)
        for (const Choice& light : LIGHTS)
            for (const Choice& blend : BLENDS)
                for (bool uv : {false, true}) {
                    std::vector<std::string> macros{texture.macro, blend.macro};
                    // The lit choice has an empty macro, which must not be defined as a name.
                    if (*light.macro) macros.emplace_back(light.macro);
                    EffectRecord* record = fx_Compile("_ffp.fx", macros, uv);
                    if (!record) return false;
                    // The new tag also frees the one from the file; fx_Compile would refuse the
                    // next variant if it carried the same.
                    record->tag = std::string("FF") + texture.tag + blend.tag + light.tag + (uv ? "#UV" : "");
                    // Replaces the flags that ReadUses found. The sort key from there remains.
                    record->flags = texture.flags | light.flags | blend.flags | (uv ? uint32_t{FX_UV_VARIANT} : 0);
                    if (light.flags) record->techniques[TYPE_GLOW] = record->techniques[TYPE_NORMAL];
                    // Each type has its own copy of the passes, so the flag has to be set in every
                    // one, and after TYPE_GLOW was copied.
                    if (blend.flags)
                        for (int type : {TYPE_NORMAL, TYPE_CLIPPED, TYPE_SUN_SHADOW, TYPE_LIGHT_SHADOW, TYPE_GLOW})
                            record->techniques[type].passes[0].flags |= PASS_NO_DEPTH_WRITE;
                    if (!record->hasUvVariant) break;
                }
    return true;
}

static void CompileBoth(const std::string& path) {
    // Names with a leading "_" are not effects of their own; "_ffp.fx" is compiled by
    // BuildPlainEffects.
    if (file_BareName(path).starts_with("_")) return;
    EffectRecord* record = fx_Compile(path, {}, /*uvVariant=*/false);
    if (!record || !record->hasUvVariant) return;
    if (EffectRecord* moving = fx_Compile(path, {}, /*uvVariant=*/true)) moving->name += ", UVGen";
}

static void ScanDirectory(std::string_view folder) {
    // The current folder gets no prefix, so its files go by their bare names, like those in the
    // archives.
    std::string prefix = folder == "." ? "" : std::string(folder) + "/";
    for (const DiskEntry& entry : disk_List(prefix + "*.fx"))
        if (!entry.folder) CompileBoth(prefix + entry.name);
}

static void ScanArchives() {
    for (int slot = 0; slot <= LAST_ARCHIVE; ++slot)
        if (PffArchive* archive = pff_GetArchive(slot))
            for (const PffEntry& entry : archive->entries)
                if (entry.inUse && file_HasLastExtension(entry.name, ".fx")) CompileBoth(entry.name);
}

void fx_LoadAll(std::string_view folder, std::string_view overrideFolder) {
    fx_ReleaseAll();
    if (!Ghw::GetDevice()) return;
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    // Has to be known before the first fx_Compile, since ChooseTechniques goes by it.
    table.pixelShaders = caps.flags & CAPS_PIXEL_SHADERS;
    if (!BuildPlainEffects()) BuildPlainEffects();
    if (!overrideFolder.empty()) {
        ScanDirectory(overrideFolder);
    } else {
        // The folder goes before the archives, so a loose file takes the tag of an archived one.
        // An override folder replaces both.
        if (!folder.empty()) ScanDirectory(folder);
        ScanArchives();
    }
    // Stable, so that records with equal keys stay in the order of loading, the plain effects
    // first.
    std::stable_sort(table.records.begin(), table.records.end(),
                     [](const auto& a, const auto& b) { return a->sortKey < b->sortKey; });
    for (int i = 0; i < fx_Count(); ++i) fx_Get(i)->index = i;
}

void fx_ReleaseAll() {
    table.records.clear();
    table.pool.clear();
    // It points to a value that has just gone with the records and the pool. The filter level is a
    // setting and survives.
    table.testRelay = nullptr;
}

void fx_UnbindTextures() {
    for (auto& record : table.records)
        for (int param : {PARAM_CUBE_ENVIRONMENT, PARAM_CUBE_NORMALIZE, PARAM_CUBE_SPECULAR})
            if (record->params[param]) record->params[param]->SetTexture(nullptr);
}

// Programs outlive a reset; textures that were bound as targets do not.
void fx_OnLostDevice() {
    for (auto& record : table.records)
        for (FxValue* value : record->params)
            if (value) value->SetTexture(nullptr);
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetProgram(nullptr);
}
void fx_OnResetDevice() {}
