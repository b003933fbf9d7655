/*
 * Sends blend, stage and coordinate states to the device through `ghwStageCache`, and skips what
 * the device already has. Whatever else changes these states must raise `force`, or the cache
 * would skip a needed write. ApplyStageStates sends the blend, then the stages, and lowers `force`
 * at the end; SetTexCoordGen reads the same flag but leaves it up. With the resendEachFrame quirk,
 * blend and stage states are sent without comparing.
 */
#include "gfx/ghw/material/stages.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/records.h"
#include "gfx/ghw/material/formulas.h"
#include "gfx/ghw/material/stagecache.h"

GhwStageCache ghwStageCache;
Mat4 Ghw::textureMatrices[24];

void Ghw::ApplyBlendStates(const GhwStageSetup& setup) {
    GhwStageCache& cache = ghwStageCache;
    GhwBlend blend = setup.blend;
    if (device.overrideSet[OVERRIDE_BLEND]) {
        // The override is a blend mode, of which the first variant is taken untested. A mode
        // without variants leaves the setup's own blend.
        auto variants = formula_Blend(device.overrideValue[OVERRIDE_BLEND]);
        if (!variants.empty()) blend = variants[0];
    }
    bool force = device.quirks.resendEachFrame || cache.force;
    if (force || blend.on != cache.blend.on) device.device->SetRenderState(RS_ALPHABLENDENABLE, blend.on != 0);
    cache.blend.on = blend.on;
    // While blending is off the factors are not sent, and unless forced the cache keeps the old
    // ones, which still hold on the device. Switching the same blend off and on again then costs
    // only the enable state.
    if (!blend.on) {
        if (force) cache.blend.source = cache.blend.dest = 0;   // nobody knows what the device has
        return;
    }
    if (force || blend != cache.blend) {
        device.device->SetRenderState(RS_SRCBLEND, static_cast<uint32_t>(blend.source));
        device.device->SetRenderState(RS_DESTBLEND, static_cast<uint32_t>(blend.dest));
        cache.blend = blend;
    }
}

namespace {

struct Word {
    uint32_t state;
    int32_t GhwStage::*field;
    bool onlyIfSet;   // argument 0 is rare: never sent when it is 0
};
constexpr Word WORDS[] = {
    {TSS_ALPHAOP, &GhwStage::alphaOp, false},     {TSS_ALPHAARG0, &GhwStage::alphaArg0, true},
    {TSS_ALPHAARG1, &GhwStage::alphaArg1, false}, {TSS_ALPHAARG2, &GhwStage::alphaArg2, false},
    {TSS_COLOROP, &GhwStage::colorOp, false},     {TSS_COLORARG0, &GhwStage::colorArg0, true},
    {TSS_COLORARG1, &GhwStage::colorArg1, false}, {TSS_COLORARG2, &GhwStage::colorArg2, false},
};

void SendStage(int stage, const GhwStage& wanted, bool force) {
    GhwStage& sent = ghwStageCache.stage[stage];
    GpuDevice& gpu = *Ghw::device.device;
    for (const Word& word : WORDS) {
        int32_t value = wanted.*word.field;
        // For a 0 the device keeps its old argument while the cache notes the 0; a later non-zero
        // value differs from that and is sent.
        if (word.onlyIfSet && (stage == 0 || value == 0)) continue;
        if (force || value != sent.*word.field)
            gpu.SetTextureStageState(stage, word.state, static_cast<uint32_t>(value));
    }
    if (force || wanted.toTemp != sent.toTemp)
        gpu.SetTextureStageState(stage, TSS_RESULTARG, wanted.toTemp ? TA_TEMP : TA_CURRENT);
    sent = wanted;
}

}   // namespace

int Ghw::ApplyStageStates(const GhwStageSetup& setup) {
    GhwStageCache& cache = ghwStageCache;
    // Comes first because it reads `force`, which is lowered below.
    ApplyBlendStates(setup);
    bool force = device.quirks.resendEachFrame || cache.force;
    if (setup.count > 0) SendStage(0, setup.stage[0], force);
    int stages = std::min(TEXTURE_STAGES, state.caps.maxTextures);
    for (int i = 1; i < stages; ++i) {
        if (i < setup.count) {
            // A stage at or past the old count may have been switched off without a note in its
            // cache entry, so it is sent in full. Going from 1 stage to 3, stages 1 and 2 are.
            SendStage(i, setup.stage[i], force || i >= cache.count);
        } else if (i < cache.count || force) {
            // Going from 3 stages to 1, this switches off 1 and 2; the later ones are left alone
            // unless forced.
            device.device->SetTextureStageState(i, TSS_ALPHAOP, TOP_DISABLE);
            device.device->SetTextureStageState(i, TSS_COLOROP, TOP_DISABLE);
        }
    }
    cache.count = setup.count;
    cache.force = false;
    return setup.count;
}

void Ghw::SetTexCoordGen(int stage, int mode, const Mat4* matrix) {
    ASSERT(stage >= 0 && stage < 8);
    if (!device.device) return;
    GpuDevice& gpu = *device.device;
    if (mode != ghwStageCache.coordMode[stage] || ghwStageCache.force) {
        // A mode without a case below, such as COORDS_OWN, keeps these values: the stage's own
        // set, untransformed.
        uint32_t index = static_cast<uint32_t>(stage), transform = TTFF_DISABLE;
        switch (mode) {
        case COORDS_SET0:
        case COORDS_SET1:
        case COORDS_SET2:
        case COORDS_SET3:
            index = static_cast<uint32_t>(mode - COORDS_SET0);
            break;
        case COORDS_SET0_MATRIX:
        case COORDS_SET1_MATRIX:
            index = static_cast<uint32_t>(mode - COORDS_SET0_MATRIX);
            transform = TTFF_COUNT2;
            break;
        case COORDS_OWN_MATRIX:
            transform = TTFF_COUNT2;
            break;
        case COORDS_OWN_MATRIX3:
            transform = TTFF_COUNT3;
            break;
        case COORDS_POSITION:
        case COORDS_REFLECTION:
            transform = TTFF_COUNT2;
            break;
        case COORDS_POSITION3:
        case COORDS_REFLECTION3:
            transform = TTFF_COUNT3;
            break;
        case COORDS_POSITION_PROJECTED:
        case COORDS_REFLECTION_PROJECTED:
            transform = TTFF_COUNT3 | TTFF_PROJECTED;
            break;
        }
        // Generated coordinates replace the index, so no set of the vertex is read.
        if (mode >= COORDS_POSITION && mode <= COORDS_POSITION_PROJECTED) index = TCI_CAMERASPACEPOSITION;
        if (mode >= COORDS_REFLECTION && mode <= COORDS_REFLECTION_PROJECTED) index = TCI_CAMERASPACEREFLECTION;
        gpu.SetTextureStageState(stage, TSS_TEXCOORDINDEX, index);
        gpu.SetTextureStageState(stage, TSS_TEXTURETRANSFORMFLAGS, transform);
        ghwStageCache.coordMode[stage] = static_cast<uint8_t>(mode);
    }
    // Sent at each call, as its contents may change while the mode stays.
    if (matrix) gpu.SetTransform(TS_TEXTURE0 + static_cast<uint32_t>(stage), *matrix);
}

void Ghw::SetStageTexCoordOverride(int stage, int mode, int matrix) {
    if (stage < 0 || stage >= TEXTURE_STAGES) return;
    // Nothing is sent here; the values wait in the cache.
    ghwStageCache.overrideMode[stage] = static_cast<uint8_t>(mode);
    ghwStageCache.overrideMatrix[stage] = static_cast<uint8_t>(matrix);
}
