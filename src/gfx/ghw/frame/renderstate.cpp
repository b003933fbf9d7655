#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/material/material.h"
#include <cmath>

// What is sent for each stencil mode; fail and pass do the same.
static constexpr struct {
    uint32_t function, operation;
} STENCIL_MODES[] = {
    {CMP_ALWAYS, STENCILOP_KEEP},    {CMP_ALWAYS, STENCILOP_REPLACE},   {CMP_ALWAYS, STENCILOP_INCRSAT},
    {CMP_ALWAYS, STENCILOP_DECRSAT}, {CMP_NOTEQUAL, STENCILOP_REPLACE}, {CMP_NOTEQUAL, STENCILOP_KEEP},
};

// A whole set of fog parameters: near fog for most of the scene, far fog for what is seen beyond it.
static struct FogSet {
    uint32_t tableMode, vertexMode;
    bool range;
    float start, end, density;
} fogSets[2];

namespace {

// Sends the words that differ from what the device has.
struct Flush {
    GpuDevice& gpu = *Ghw::device.device;
    GhwStateWords& wanted = Ghw::device.wanted;
    GhwStateWords& applied = Ghw::device.applied;
    const bool force = Ghw::device.forceResend;

    void Switch(int32_t GhwStateWords::*word, uint32_t state) {
        if (force || wanted.*word != applied.*word) gpu.SetRenderState(state, wanted.*word != 0);
    }
    void Value(uint32_t GhwStateWords::*word, uint32_t state) {
        if (force || wanted.*word != applied.*word) gpu.SetRenderState(state, wanted.*word);
    }

    void Filters(int stage) {
        if (!force && wanted.mipped[stage] == applied.mipped[stage] && wanted.linear[stage] == applied.linear[stage])
            return;
        if (!wanted.mipped[stage]) {
            uint32_t filter = wanted.linear[stage] ? TEXF_LINEAR : TEXF_POINT;
            gpu.SetSamplerState(stage, SAMP_MINFILTER, filter);
            gpu.SetSamplerState(stage, SAMP_MAGFILTER, filter);
            gpu.SetSamplerState(stage, SAMP_MIPFILTER, TEXF_POINT);
            return;
        }
        int quality = Ghw::device.filterQuality;
        bool anisotropic = quality == 3 || quality == 4;
        gpu.SetSamplerState(stage, SAMP_MINFILTER, anisotropic ? TEXF_ANISOTROPIC : TEXF_LINEAR);
        gpu.SetSamplerState(stage, SAMP_MAGFILTER, TEXF_LINEAR);
        gpu.SetSamplerState(stage, SAMP_MIPFILTER, quality >= 2 && quality <= 4 ? TEXF_LINEAR : TEXF_POINT);
        if (!anisotropic) return;
        wanted.anisotropy[stage] = quality == 3 ? 2 : Ghw::device.maxAnisotropy;
        if (force || wanted.anisotropy[stage] != applied.anisotropy[stage])
            gpu.SetSamplerState(stage, SAMP_MAXANISOTROPY, static_cast<uint32_t>(wanted.anisotropy[stage]));
    }

    void Addressing(int stage) {
        if (!force && wanted.clamp[stage] == applied.clamp[stage]) return;
        uint32_t mode = wanted.clamp[stage] ? ADDRESS_CLAMP : ADDRESS_WRAP;
        for (uint32_t state : {SAMP_ADDRESSU, SAMP_ADDRESSV, SAMP_ADDRESSW}) gpu.SetSamplerState(stage, state, mode);
    }
};

}   // namespace

int Ghw::ApplyRenderState() {
    if (!device.device) return GHW_NOT_STARTED;
    Flush f;
    f.Switch(&GhwStateWords::depthWrite, RS_ZWRITEENABLE);
    if (f.force || f.wanted.depthTest != f.applied.depthTest)
        f.gpu.SetRenderState(RS_ZFUNC, f.wanted.depthTest ? static_cast<uint32_t>(device.zFunc) : uint32_t{CMP_ALWAYS});
    f.Switch(&GhwStateWords::fog, RS_FOGENABLE);
    f.Switch(&GhwStateWords::alphaTest, RS_ALPHATESTENABLE);
    f.Switch(&GhwStateWords::specular, RS_SPECULARENABLE);
    f.Value(&GhwStateWords::textureFactor, RS_TEXTUREFACTOR);
    if (f.force || f.wanted.cull != f.applied.cull)
        f.gpu.SetRenderState(RS_CULLMODE, static_cast<uint32_t>(f.wanted.cull));
    for (int stage = 0; stage < TEXTURE_STAGES; ++stage) {
        f.Filters(stage);
        f.Addressing(stage);
    }
    ApplyStencilMode();
    f.Value(&GhwStateWords::fogColor, RS_FOGCOLOR);
    device.applied = device.wanted;
    device.forceResend = false;
    return 0;
}

void Ghw::ResetStateCache() {
    device.forceResend = true;
    device.zFunc = CMP_LESSEQUAL;
    ClearTextureSlots();
}

void Ghw::SetZFunc(int function) {
    if (device.device && function != device.zFunc && device.applied.depthTest)
        device.device->SetRenderState(RS_ZFUNC, static_cast<uint32_t>(function));
    device.zFunc = function;
}

int Ghw::SetStencilMode(int mode) {
    device.wanted.stencilMode = mode;
    return ApplyStencilMode();
}

// Whether stencil is on at all is the affair of those who use it.
int Ghw::ApplyStencilMode() {
    if (!device.device || device.stencilBits == 0) return GHW_FAILED;
    GpuDevice& gpu = *device.device;
    if (device.forceResend) {
        gpu.SetRenderState(RS_STENCILREF, 0);
        gpu.SetRenderState(RS_STENCILMASK, 0xffffffff);
        gpu.SetRenderState(RS_STENCILWRITEMASK, 0xffffffff);
    }
    int mode = device.wanted.stencilMode;
    if (mode == device.applied.stencilMode && !device.forceResend) return 0;
    if (mode >= 0 && mode < static_cast<int>(std::size(STENCIL_MODES))) {
        gpu.SetRenderState(RS_STENCILFUNC, STENCIL_MODES[mode].function);
        gpu.SetRenderState(RS_STENCILFAIL, STENCIL_MODES[mode].operation);
        gpu.SetRenderState(RS_STENCILPASS, STENCIL_MODES[mode].operation);
    }
    device.applied.stencilMode = mode;
    return 0;
}

int Ghw::SetStateOverride(int index, int value) {
    if (index != OVERRIDE_STENCIL && index != OVERRIDE_BLEND) return GHW_FAILED;
    device.overrideValue[index] = value;
    device.overrideSet[index] = value != -1;
    return 0;
}

void Ghw::SetFilterQuality(int quality) {
    if (quality != device.filterQuality) device.forceResend = true;
    device.filterQuality = quality;
    if (device.device) SendSharpness();
}

// Without an anisotropic filter the ground, seen at a slant, would be a blur.
void Ghw::SendSharpness() {
    constexpr float SHARPER = -0.3f;   // levels; more would glitter, and costs time without a graphics card
    for (int stage : {0, 1})
        device.device->SetSamplerStateF(stage, SAMP_MIPMAPLODBIAS, device.filterQuality < 3 ? SHARPER : 0);
}

void Ghw::SetCullFlip(bool flip) { device.cullFlip = flip; }

void Ghw::SendDefaultStates(bool afterReset) {
    GpuDevice& gpu = *device.device;
    static constexpr struct {
        uint32_t state, value;
    } STATES[] = {{RS_DITHERENABLE, 1}, {RS_SPECULARENABLE, 0}, {RS_AMBIENT, 0x88888888},  {RS_COLORVERTEX, 1},
                  {RS_CLIPPING, 1},     {RS_LIGHTING, 0},       {RS_ZFUNC, CMP_LESSEQUAL}, {RS_CULLMODE, CULL_NONE}};
    if (afterReset) gpu.SetRenderState(RS_ZENABLE, 1);
    for (auto& s : STATES) gpu.SetRenderState(s.state, s.value);
    gpu.SetSoftwareVertexProcessing(false);
    for (int stage = 0; stage < 2; ++stage) {
        gpu.SetTextureStageState(stage, TSS_TEXCOORDINDEX, static_cast<uint32_t>(stage));
        gpu.SetSamplerState(stage, SAMP_MINFILTER, TEXF_LINEAR);
        gpu.SetSamplerState(stage, SAMP_MAGFILTER, TEXF_LINEAR);
        gpu.SetSamplerState(stage, SAMP_MAXMIPLEVEL, 0);
        gpu.SetSamplerState(stage, SAMP_MIPFILTER, TEXF_POINT);
        if (!afterReset) gpu.SetSamplerState(stage, SAMP_MAXANISOTROPY, 2);
    }
    SendSharpness();
    SetAlphaTest(state.alphaReference);
    ResetStateCache();   // all of this went past the caches
}

void Ghw::SetFogColor(uint32_t color) { state.fogColor = device.wanted.fogColor = color; }
void Ghw::SetClearColor(uint32_t color) { state.clearColor = color; }
void Ghw::SetColor(uint32_t color) { state.drawColor = color; }
void Ghw::SetTextureFactor(uint32_t color) { state.textureFactor = color; }
void Ghw::SetClearDepth(float depth) { state.clearDepth = depth; }
void Ghw::SetDrawDepth(float depth) { state.drawDepth = depth; }

void Ghw::SetAlphaTest(int reference) {
    state.alphaReference = reference;
    if (!device.device) return;
    device.device->SetRenderState(RS_ALPHAFUNC, reference >= 0 ? CMP_GREATER : CMP_LESSEQUAL);
    device.device->SetRenderState(RS_ALPHAREF, static_cast<uint32_t>(std::abs(reference)));
}

void Ghw::SetFogMode(int mode) {
    bool known = mode >= 0 && mode <= 11;
    if (known && device.device) {
        GpuDevice& gpu = *device.device;
        if (mode >> 2 != state.fogMode >> 2) {
            FogSet set = mode < 8 ? fogSets[mode >> 2] : FogSet{};
            gpu.SetRenderState(RS_FOGTABLEMODE, set.tableMode);
            gpu.SetRenderState(RS_FOGVERTEXMODE, set.vertexMode);
            if (mode < 8) {
                gpu.SetRenderStateF(RS_FOGSTART, set.start);
                gpu.SetRenderStateF(RS_FOGEND, set.end);
                gpu.SetRenderStateF(RS_FOGDENSITY, set.density);
                gpu.SetRenderState(RS_RANGEFOGENABLE, set.range);
            }
        }
        const uint32_t colors[4] = {state.fogColor, 0xff7f7f7f, 0xff000000, 0xffffffff};
        device.wanted.fogColor = colors[mode & 3];
        if (device.forceResend || device.wanted.fogColor != device.applied.fogColor) {
            gpu.SetRenderState(RS_FOGCOLOR, device.wanted.fogColor);
            device.applied.fogColor = device.wanted.fogColor;
        }
    }
    state.fogMode = mode;
}

// At `end` exponential fog leaves 1/64 of the scene's colour.
Ghw::FogRange Ghw::GetFogRange() { return {fogSets[0].start, fogSets[0].end}; }

void Ghw::SetFogRange(float start, float end, bool linear) {
    for (int i = 0; i < 2; ++i) {
        FogSet& set = fogSets[i];
        float far = i == 0 ? end : end * 3;
        if (start == end) {
            set = {FOG_NONE, FOG_LINEAR, false, 1000, 1001, 0};
        } else if (linear) {
            set = {FOG_NONE, FOG_LINEAR, true, start, far, 0};
        } else {
            bool table = state.caps.tableFog;
            set = {table ? FOG_EXP : FOG_NONE, table ? FOG_NONE : FOG_EXP, false, set.start, set.end,
                   std::log(64.0f) / far};
        }
    }
}
