/*
 * Creates materials, keeps them in one list, and sends their state to the device when they are
 * selected. A material takes its textures from its own pointers or from shared global slots, and
 * its mode or custom setup is matched to a permutation when it is set. Selecting it binds the
 * textures, applies that permutation, and then collects the wanted render states, which
 * ApplyRenderState puts into effect. Freeing a material or forgetting a texture clears the
 * pointers held here, so later selections do not meet stale ones.
 */
#include "gfx/ghw/material/material.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/permutation.h"
#include "gfx/ghw/material/stagecache.h"
#include <algorithm>

// Slot materials look here each time they bind, so changing a slot changes what they draw without
// touching the materials.
GTexture* Ghw::textureSlots[TEXTURE_SLOTS];
// Holds each material from its constructor to its destructor; the functions that take options or
// free a material check it first.
static GList<GMaterial> materials;

GMaterial::GMaterial() : GObject(KIND_MATERIAL) { materials.Add(this); }

// Clears the global pointers to this material, so neither the current selection nor
// GetDefaultMaterial can hand out a dead one. Textures and the permutation are not freed with it.
GMaterial::~GMaterial() {
    materials.Remove(this);
    if (Ghw::state.material == this) Ghw::state.material = nullptr;
    for (GMaterial*& m : Ghw::state.defaultMaterial)
        if (m == this) m = nullptr;
}

void GMaterial::SetSlots(int s0, int s1, int s2, int s3) {
    // Stages 4 and 5 keep the slots they had.
    int slots[TEXTURE_STAGES] = {s0, s1, s2, s3, slot[4], slot[5]};
    SetSlots6(slots);
}

void GMaterial::SetSlots6(const int slots[TEXTURE_STAGES]) {
    usesSlots = true;
    for (int i = 0; i < TEXTURE_STAGES; ++i) {
        ASSERT(slots[i] >= 0 && slots[i] < Ghw::TEXTURE_SLOTS);
        // Keeps the later lookup in textureSlots within bounds even if execution goes on past the
        // assertion.
        slot[i] = std::clamp(slots[i], 0, Ghw::TEXTURE_SLOTS - 1);
    }
}

// The textures are bound so that the device validates the setup with their formats.
void GMaterial::PrepareSearch(int newMode, int code) {
    mode = newMode;
    combineCode = code;
    // Empties the slots for everyone, not just for this material. Setting a mode, and so creating
    // a material, loses their contents: fill the slots afterwards. A slot material is therefore
    // searched with no texture bound.
    std::fill(std::begin(Ghw::textureSlots), std::end(Ghw::textureSlots), nullptr);
    BindTextures();
}

void GMaterial::SetMode(int newMode) {
    PrepareSearch(newMode, 0);
    // Must follow PrepareSearch, since the search depends on the textures bound there. Select
    // copes with a null permutation by leaving the stage states alone.
    permutation = Ghw::FindPermutation(newMode);
}

void GMaterial::SetMode2(int newMode, int code) {
    PrepareSearch(newMode, code);
    permutation = Ghw::FindPermutation2(newMode, code);
}

void GMaterial::SetCustomStages(const GhwStageSetup* setup, int newMode) {
    // The code -1 marks a setup given by the caller, where SetMode stores 0.
    PrepareSearch(newMode, -1);
    permutation = Ghw::FindCustomPermutation(setup);
}

int GMaterial::SetStencilMode(int newMode) {
    // A mode outside 0 to 5 is refused and the old one stays.
    if (newMode < 0 || newMode > 5) return GHW_FAILED;
    stencilMode = newMode;
    return 0;
}

void GMaterial::SetTexCoordGen(int stage, int newMode, int matrix) {
    ASSERT(stage >= 0 && stage < TEXTURE_STAGES && matrix >= 0 && matrix < std::ssize(Ghw::textureMatrices));
    if (stage < 0 || stage >= TEXTURE_STAGES) return;
    // Only recorded here; the device gets it at the next Select. Matrix 0 stands for no matrix.
    coordMode[stage] = static_cast<uint8_t>(newMode);
    coordMatrix[stage] = static_cast<uint8_t>(matrix);
}

void GMaterial::SetAllTexCoordGen(int newMode, int matrix) {
    for (int i = 0; i < TEXTURE_STAGES; ++i) SetTexCoordGen(i, newMode, matrix);
}

void GMaterial::SetLighting(int on, int diffuse, int emissive, int ambient) {
    // From now on each Select sends this material's lighting, unless its extra flags switch
    // lighting off. Without it the material leaves the device's lighting as it finds it.
    setsLighting = true;
    lighting = {static_cast<uint8_t>(on), static_cast<uint8_t>(diffuse), static_cast<uint8_t>(emissive),
                static_cast<uint8_t>(ambient)};
}

void GMaterial::SetLightingPacked(const GhwLighting* packed) {
    setsLighting = true;
    // Null does not cancel the setting: the material then sends a default GhwLighting.
    lighting = packed ? *packed : GhwLighting{};
}

// Without a texture the stage keeps its wishes.
void Ghw::BindTexture(int stage, GTexture* t) {
    ASSERT(stage >= 0 && stage < TEXTURE_STAGES);
    device.device->SetTexture(stage, t ? t->texture : nullptr);
    if (!t) return;
    t->Touch();
    // These are wishes that take effect with ApplyRenderState. Textures are filtered linearly
    // unless they ask for point sampling.
    device.wanted.linear[stage] = !(t->flags & TEX_POINT);
    device.wanted.mipped[stage] = (t->flags & TEX_MIPPED) != 0;
    device.wanted.clamp[stage] = (t->flags & TEX_CLAMP) != 0;
}

void GMaterial::BindTextures() {
    // Stages beyond what the adapter offers are skipped, whatever the material holds for them.
    int stages = std::min(TEXTURE_STAGES, Ghw::state.caps.maxTextures);
    for (int i = 0; i < stages; ++i) Ghw::BindTexture(i, usesSlots ? Ghw::textureSlots[slot[i]] : texture[i]);
}

static void SendLighting(const GMaterial& material, uint32_t extraFlags) {
    GpuDevice& gpu = *Ghw::device.device;
    // Looks at the flags of this selection only, not at the material's own mode, and they win over
    // the material's lighting.
    if (extraFlags & MODE_NO_LIGHTING) {
        gpu.SetRenderState(RS_LIGHTING, 0);
    } else if (material.setsLighting) {
        const GhwLighting& l = material.lighting;
        gpu.SetRenderState(RS_LIGHTING, l.on != 0);
        // The colour sources matter only while lighting is on, so they are not sent otherwise.
        if (!l.on) return;
        gpu.SetRenderState(RS_DIFFUSEMATERIALSOURCE, l.diffuse);
        gpu.SetRenderState(RS_EMISSIVEMATERIALSOURCE, l.emissive);
        gpu.SetRenderState(RS_AMBIENTMATERIALSOURCE, l.ambient);
    }
}

static void SendTextureCoordinates(const GMaterial& material) {
    const GhwStageCache& cache = ghwStageCache;
    for (int i = 0; i < TEXTURE_STAGES; ++i) {
        int mode = Ghw::COORDS_OWN, matrix = 0;
        if (material.usesCoordModes) {
            bool overridden = cache.overrideMode[i] != 0;
            // An override in the stage cache beats the material, and its matrix comes along with
            // it. Mode 0 in the cache means that there is no override.
            mode = overridden ? cache.overrideMode[i] : material.coordMode[i];
            matrix = overridden ? cache.overrideMatrix[i] : material.coordMatrix[i];
            // Leaves the stage with whatever coordinates the previous selection gave it.
            if (mode == Ghw::COORDS_KEEP) continue;
        }
        // Index 0 or one outside the array sends no matrix.
        bool hasMatrix = matrix > 0 && matrix < static_cast<int>(std::size(Ghw::textureMatrices));
        Ghw::SetTexCoordGen(i, mode, hasMatrix ? &Ghw::textureMatrices[matrix] : nullptr);
    }
}

static void WantStates(const GMaterial& material, uint32_t flags) {
    GhwStateWords& wanted = Ghw::device.wanted;
    wanted.depthWrite = !(flags & MODE_NO_DEPTH_WRITE);
    wanted.depthTest = !(flags & MODE_NO_DEPTH_TEST);
    wanted.specular = (flags & MODE_SPECULAR) != 0;
    wanted.fog = (flags & MODE_FOG) != 0;
    wanted.alphaTest = (flags & MODE_ALPHATEST) != 0;
    // Only ever adds clamping: a texture that asks for it keeps it without the flag. This relies
    // on BindTexture having written the clamp wishes before, as it would otherwise overwrite them.
    if (flags & MODE_CLAMP0) wanted.clamp[0] = 1;
    if (flags & MODE_CLAMP1) wanted.clamp[1] = 1;
    wanted.textureFactor = Ghw::state.textureFactor;
    wanted.stencilMode =
        Ghw::device.overrideSet[OVERRIDE_STENCIL] ? Ghw::device.overrideValue[OVERRIDE_STENCIL] : material.stencilMode;
    // MODE_NO_CULL wins over the flip, which merely exchanges the two winding orders.
    wanted.cull = flags & MODE_NO_CULL ? CULL_NONE : Ghw::device.cullFlip ? CULL_CW : CULL_CCW;
}

// The order matters: binding the textures sets sampler wishes that WantStates then adjusts, and
// ApplyRenderState comes last to act on all of them. The result is that of ApplyRenderState, or
// GHW_NOT_STARTED without a device.
int GMaterial::Select(uint32_t extraFlags) {
    if (!Ghw::device.device) return GHW_NOT_STARTED;
    BindTextures();
    if (permutation) {
        // With a pixel shader only the blend states are needed, since the shader replaces the
        // fixed texture stages.
        const GhwStageSetup& setup = permutation->setup;
        if (setup.pixelShader)
            Ghw::ApplyBlendStates(setup);
        else
            Ghw::ApplyStageStates(setup);
        // Sent even when null, to switch off the shader of the previous material. A vertex shader
        // is sent only if the setup has one, so otherwise the current one stays.
        Ghw::device.device->SetPixelShader(setup.pixelShader);
        if (setup.vertexShader) Ghw::device.device->SetVertexShader(setup.vertexShader);
    }
    SendLighting(*this, extraFlags);
    SendTextureCoordinates(*this);
    WantStates(*this, extraFlags | static_cast<uint32_t>(mode));
    return Ghw::ApplyRenderState();
}

// ---- Creation ----

namespace {

// The lists do not own their elements, so a Sources is good only for the duration of the call that
// it is written in.
struct Sources {
    std::initializer_list<GTexture*> textures;
    std::initializer_list<int> slots;
    bool ownCoords = false;
};

GMaterial* Create(const Sources& from) {
    if (!Ghw::device.device) return nullptr;
    auto* material = new GMaterial;
    int stage = 0;
    for (GTexture* t : from.textures) material->texture[stage++] = t;
    if (from.slots.size()) {
        // Stages without a slot of their own get slot 0: a material made for slot 3 has 3, 0, 0,
        // 0, 0, 0, so its later stages bind whatever slot 0 holds.
        int slots[TEXTURE_STAGES] = {};
        std::copy(from.slots.begin(), from.slots.end(), slots);
        material->SetSlots6(slots);
    }
    if (from.ownCoords) material->SetAllTexCoordGen(Ghw::COORDS_OWN, 0);
    return material;
}

GMaterial* CreateWithMode(const Sources& from, int mode) {
    GMaterial* material = Create(from);
    // The textures or slots are in place before the mode is set, because the search binds them.
    // The material is returned even if no permutation was found; null means that there is no
    // device.
    if (material) material->SetMode(mode);
    return material;
}

GMaterial* CreateWithMode2(const Sources& from, int mode, int code) {
    GMaterial* material = Create(from);
    if (material) material->SetMode2(mode, code);
    return material;
}

GMaterial* CreateWithStages(const Sources& from, const GhwStageSetup* setup, int mode) {
    GMaterial* material = Create(from);
    if (material) material->SetCustomStages(setup, mode);
    return material;
}

}   // namespace

GMaterial* Ghw::CreateMaterial(GTexture* t, int mode) { return CreateWithMode({{t}, {}}, mode); }
// The TC variants set all stages to their own coordinates without a matrix; the plain ones leave
// the material's initial settings.
GMaterial* Ghw::CreateMaterialTC(GTexture* t, int mode) { return CreateWithMode({{t}, {}, true}, mode); }
GMaterial* Ghw::CreateSlotMaterial(int slot, int mode) { return CreateWithMode({{}, {slot}}, mode); }
GMaterial* Ghw::CreateSlotMaterialTC(int slot, int mode) { return CreateWithMode({{}, {slot}, true}, mode); }
GMaterial* Ghw::CreateMaterial2(GTexture* t0, GTexture* t1, int mode, int code) {
    return CreateWithMode2({{t0, t1}, {}}, mode, code);
}
GMaterial* Ghw::CreateMaterial2TC(GTexture* t0, GTexture* t1, int mode, int code) {
    return CreateWithMode2({{t0, t1}, {}, true}, mode, code);
}
GMaterial* Ghw::CreateSlotMaterial2(int s0, int s1, int mode, int code) {
    return CreateWithMode2({{}, {s0, s1}}, mode, code);
}
GMaterial* Ghw::CreateSlotMaterial2TC(int s0, int s1, int mode, int code) {
    return CreateWithMode2({{}, {s0, s1}, true}, mode, code);
}
// Custom materials always get the stages' own coordinates, so they need no TC variants.
GMaterial* Ghw::CreateCustomMaterial1(GTexture* t, const GhwStageSetup* setup, int mode) {
    return CreateWithStages({{t}, {}, true}, setup, mode);
}
GMaterial* Ghw::CreateCustomMaterial2(GTexture* t0, GTexture* t1, const GhwStageSetup* setup, int mode) {
    return CreateWithStages({{t0, t1}, {}, true}, setup, mode);
}
GMaterial* Ghw::CreateCustomMaterial3(GTexture* t0, GTexture* t1, GTexture* t2, const GhwStageSetup* setup, int mode) {
    return CreateWithStages({{t0, t1, t2}, {}, true}, setup, mode);
}
GMaterial* Ghw::CreateCustomMaterial4(GTexture* t0, GTexture* t1, GTexture* t2, GTexture* t3,
                                      const GhwStageSetup* setup, int mode) {
    return CreateWithStages({{t0, t1, t2, t3}, {}, true}, setup, mode);
}
GMaterial* Ghw::CreateCustomSlotMaterial(int s0, int s1, int s2, int s3, const GhwStageSetup* setup, int mode) {
    return CreateWithStages({{}, {s0, s1, s2, s3}, true}, setup, mode);
}
GMaterial* Ghw::CreateCustomSlotMaterial6(const int s[TEXTURE_STAGES], const GhwStageSetup* setup, int mode) {
    return CreateWithStages({{}, {s[0], s[1], s[2], s[3], s[4], s[5]}, true}, setup, mode);
}

// ---- Use and end ----

int Ghw::SelectMaterial(GMaterial* material, uint32_t extraFlags) {
    // Rejects null only; unlike the functions below it does not look the material up in the list.
    return material ? material->Select(extraFlags) : int{GHW_BAD_OBJECT};
}
int Ghw::SelectMaterial2(GMaterial* material, uint32_t extraFlags) { return SelectMaterial(material, extraFlags); }

int Ghw::SetMaterialOption(GMaterial* material, int option, int value) {
    if (!material || !materials.Has(material)) return GHW_BAD_OBJECT;
    if (option == 1) return material->SetStencilMode(value);
    // Option 2 is accepted and does nothing; any other number fails.
    return option == 2 ? 0 : int{GHW_FAILED};
}

int Ghw::FreeMaterial(GMaterial* material) {
    if (!material || !materials.Has(material)) return GHW_BAD_OBJECT;
    delete material;
    return 0;
}

static void ForgetCoordinates() {
    GhwStageCache& cache = ghwStageCache;
    // Zero in overrideMode is what makes SendTextureCoordinates use the material's own mode again.
    for (int i = 0; i < TEXTURE_STAGES; ++i) cache.coordMode[i] = cache.overrideMode[i] = cache.overrideMatrix[i] = 0;
}

void Ghw::FreeAllMaterials() {
    // Runs before anything is deleted, while the materials still exist.
    if (owners.forgetFontPages) owners.forgetFontPages();
    // From here until the loop ends the materials point to freed permutations, so none may be
    // selected. Their destructors do not touch the permutation, and each takes itself off the
    // list, which lets the loop reach its end.
    FreeAllPermutations();
    while (materials.head) delete materials.head;
    std::fill(std::begin(textureSlots), std::end(textureSlots), nullptr);
    ForgetCoordinates();
}

void Ghw::ClearTextureSlots() {
    std::fill(std::begin(textureSlots), std::end(textureSlots), nullptr);
    // Makes the next stage states go out in full rather than only where they differ from the
    // cache.
    ghwStageCache.force = true;
    ForgetCoordinates();
}

// Call it when a texture goes away: slots and materials compare the pointer without reading the
// texture. A material that used it stays valid and binds no texture in that stage from then on.
void Ghw::ForgetTexture(const GTexture* texture) {
    std::replace(std::begin(textureSlots), std::end(textureSlots), const_cast<GTexture*>(texture),
                 static_cast<GTexture*>(nullptr));
    materials.ForEach([&](GMaterial* m) {
        for (GTexture*& t : m->texture)
            if (t == texture) t = nullptr;
    });
}

void Ghw::CreateDefaultMaterials() {
    constexpr int COLORED = MODE_COLOR_VERTEX | MODE_ALPHA_VERTEX;
    static constexpr struct {
        int kind, mode;
    } DEFAULTS[] = {{MATERIAL_OPAQUE, MODE_COLOR_VERTEX},
                    {MATERIAL_BLENDED, COLORED | MODE_BLENDED},
                    {MATERIAL_MULTIPLIED, COLORED | MODE_MULTIPLIED},
                    {MATERIAL_MULTIPLIED_2X, COLORED | MODE_MULTIPLIED_2X},
                    {MATERIAL_BLENDED_NO_DEPTH_TEST, COLORED | MODE_BLENDED | MODE_NO_DEPTH_TEST},
                    {MATERIAL_ADDED, COLORED | MODE_ADDED}};
    // These draw with vertex colours alone. Without a device CreateMaterial returns null, and so
    // will GetDefaultMaterial. Creating them also empties the texture slots, through the mode
    // search.
    for (auto& d : DEFAULTS) state.defaultMaterial[d.kind] = CreateMaterial(/*texture=*/nullptr, d.mode);
}

GMaterial* Ghw::GetDefaultMaterial(int kind) {
    // Null for a kind out of range as well as for a default that has been freed, so callers must
    // expect it.
    return kind >= 0 && kind < static_cast<int>(std::size(state.defaultMaterial)) ? state.defaultMaterial[kind]
                                                                                  : nullptr;
}

void Ghw::ResetMaterialStates() {
    // Has to come first: it sets the force flag that ApplyStageStates relies on below.
    ClearTextureSlots();
    GhwStageSetup plain{1, {BLEND_ONE, BLEND_ZERO, 0}, {}, 0, nullptr, nullptr};
    // One stage passes the vertex colour and alpha through, and the blend lets the source replace
    // the destination: a known starting point that depends on no texture.
    plain.stage[0] = {TOP_SELECTARG1, 0, TA_DIFFUSE, TA_CURRENT, TOP_SELECTARG1, 0, TA_DIFFUSE, TA_CURRENT, 0};
    ApplyStageStates(plain);   // forced: all of it is sent
}
