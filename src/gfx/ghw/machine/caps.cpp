#include "gfx/ghw/machine/caps.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include <cmath>

static int32_t FlagsOf(const GpuCaps& c, bool whql) {
    int32_t flags = 0;
    auto set = [&](int32_t bit, bool on) {
        if (on) flags |= bit;
    };
    bool pixelShaders = c.pixelShaderVersion != 0;
    set(CAPS_TRANSFORMED, c.drawTransformed);
    set(CAPS_DX6, c.drawPrimitives2);
    set(CAPS_DX7, c.drawPrimitives2Ex);
    set(CAPS_DX8, c.maxStreams != 0);
    set(CAPS_DX9, c.streamOffset);
    set(CAPS_WHQL, whql);
    set(CAPS_TRANSFORM_LIGHT, c.hardwareTransform);
    set(CAPS_VERTEX_SHADERS, c.vertexShaderVersion != 0 && pixelShaders && c.maxVertexShaderConst != 0);
    set(CAPS_PIXEL_SHADERS, pixelShaders);
    set(CAPS_PIXEL_SHADERS_11, c.pixelShaderVersion >= 0x101);
    set(CAPS_PIXEL_SHADERS_14, c.pixelShaderVersion >= 0x104);
    set(CAPS_PIXEL_SHADERS_20, c.pixelShaderVersion >= 0x200);
    set(CAPS_PALETTE_SKINNING, c.maxVertexBlendMatrixIndex != 0 && c.maxVertexBlendMatrices >= 24);
    return flags;
}

int Ghw::ReadCaps(GhwCaps* caps, int adapter) {
    *caps = {};
    GpuCaps c;
    if (!device.adapters || adapter < 0 || adapter >= device.adapterCount) return GHW_BAD_ARGUMENT;
    if (!device.adapters->GetDeviceCaps(adapter, &c)) return GHW_FAILED;
    const GhwWorkarounds& q = device.quirks;
    bool inUse = device.device && adapter == device.adapter;
    GpuAdapterIdentity identity;
    bool whql = inUse ? q.whql : device.adapters->GetAdapterIdentifier(adapter, &identity) && identity.whql;
    auto edge = [&](int most) {
        if (most <= 0) most = 256;
        return q.textureSizeCap ? std::min(most, q.textureSizeCap) : most;
    };

    caps->always1 = caps->always2 = caps->always3 = 1;
    caps->maxTextureWidth = edge(c.maxTextureWidth);
    caps->maxTextureHeight = edge(c.maxTextureHeight);
    caps->maxTextureAspect = c.maxTextureAspect ? c.maxTextureAspect : 8;
    caps->maxTextures = c.maxSimultaneousTextures ? c.maxSimultaneousTextures : 1;
    caps->textureOps = (c.textureOps & (gpu_OpBit(TOP_DISABLE) | gpu_OpBit(TOP_SELECTARG2))) != 0 && !q.singleStage;
    caps->nonLocalTextures = c.texturesNonLocal ? 0x1000 : 0;
    caps->textureMemory = static_cast<int32_t>(std::min<int64_t>(device.textureMemory, INT32_MAX));
    caps->cubeTextures = c.cubeTextures;
    caps->volumeTextures = c.volumeTextures;
    caps->windows2000 = device.info.os == 4;
    caps->flags = FlagsOf(c, whql);
    caps->anyTextureSize = !q.textureSize;
    caps->aaModes = inUse ? device.aaModes : 0;
    caps->gamma = c.fullscreenGamma;
    caps->staticBuffers = !q.noStaticBuffers;
    caps->multilight = q.multilight;
    caps->multipass = q.multipass;
    caps->adapterA = q.adapterA, caps->adapterB = q.adapterB, caps->adapterC = q.adapterC;
    caps->tableFog = c.tableFog;
    caps->wFog = c.wFog;
    return 0;
}

int Ghw::ReadAdapterCaps(int adapter, GhwCaps* caps) { return caps ? ReadCaps(caps, adapter) : int{GHW_FAILED}; }
int Ghw::GetCaps(GhwCaps* caps) { return ReadCaps(caps, device.adapter); }

int Ghw::GetEffectiveCaps(GhwCaps* caps) {
    int result = GetCaps(caps);
    if (state.vertexShaderLimit < 0x101) caps->flags &= ~CAPS_VERTEX_SHADERS;
    if (state.pixelShaderLimit < 0x104) caps->flags &= ~CAPS_PIXEL_SHADERS_14;
    if (state.pixelShaderLimit < 0x101) caps->flags &= ~(CAPS_PIXEL_SHADERS | CAPS_PIXEL_SHADERS_11);
    if (state.textureLimit) caps->maxTextures = std::min(caps->maxTextures, state.textureLimit);
    return result;
}

void Ghw::SetShaderLimits(int vertexLimit, int pixelLimit) {
    state.vertexShaderLimit = vertexLimit;
    state.pixelShaderLimit = pixelLimit;
}

void Ghw::SetTextureLimits(int textures, bool dot3) {
    state.textureLimit = textures;
    state.dot3Allowed = dot3;
}

bool Ghw::HasDot3() {
    GpuCaps c;
    return state.dot3Allowed && device.adapters && device.adapters->GetDeviceCaps(device.adapter, &c) &&
           c.textureOps & gpu_OpBit(TOP_DOTPRODUCT3);
}

void Ghw::LogDriverLevel(const GhwCaps& caps) {
    static constexpr struct {
        int32_t flag;
        const char* line;
    } LEVELS[] = {{CAPS_DX9, "Driver:   DX9 level\n"},
                  {CAPS_DX8, "Driver:   DX8 level\n"},
                  {CAPS_DX7, "Driver:   DX7 level\n"},
                  {CAPS_DX6, "Driver:   DX6 level\n"}};
    for (auto& level : LEVELS)
        if (caps.flags & level.flag) {
            Log(level.line);
            break;
        }
    auto yes = [&](int32_t flag) { return caps.flags & flag ? "YES" : "NO"; };
    LogF("Supports: T&L:%s  HWVS:%s  HWPS:%s  PALSKIN:%s\n", yes(CAPS_TRANSFORM_LIGHT), yes(CAPS_VERTEX_SHADERS),
         yes(CAPS_PIXEL_SHADERS), yes(CAPS_PALETTE_SKINNING));
}

int Ghw::EnumDisplayModes(GhwDisplayMode* out, int capacity) {
    static constexpr float ASPECTS[] = {1.3333334f, 1.25f, 1.7777778f, 1.6f};
    if (!device.adapters) return 0;
    int count = 0, aspect = 0;
    for (const GpuDisplayMode& mode : device.adapters->EnumAdapterModes(device.adapter, FMT_X8R8G8B8)) {
        if (mode.width < 800 || mode.width > 1920) continue;
        if (std::any_of(out, out + count, [&](auto& o) { return o.width == mode.width && o.height == mode.height; }))
            continue;
        if (count >= capacity) break;
        if (mode.height > mode.width) {
            aspect = 1;
        } else {
            float ratio = static_cast<float>(mode.width) / static_cast<float>(mode.height), nearest = 1;
            for (int i = 0; i < 4; ++i) {
                float distance = std::fabs(ratio - ASPECTS[i]);
                if (distance < nearest) nearest = distance, aspect = i + 1;
            }
        }
        out[count++] = {mode.width, mode.height, aspect};
    }
    return count;
}
