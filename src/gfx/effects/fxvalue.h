// The values that effects take: numbers and textures. Whoever draws sets them; the passes send what has changed.
#pragma once
#include "platform/gpu/gpu.h"
#include <string>
#include <vector>

// How a texture is read. "best" follows the player's filter setting.
struct FxSampling {
    uint32_t filter = TEXF_LINEAR;   // TEXF_POINT, TEXF_LINEAR or TEXF_ANISOTROPIC
    uint32_t mipFilter = TEXF_POINT;
    uint32_t address = ADDRESS_WRAP;
};

struct FxValue {
    std::string name;
    int numbers = 0;   // of one element; 0: a texture
    bool shared = false;
    std::vector<float> data;
    GpuTextureRef texture;
    uint32_t changes = 1;

    void Set(const float* values, int count);
    void SetFloat(float v) { Set(&v, 1); }
    void SetVector(float x, float y, float z, float w) {
        float v[4] = {x, y, z, w};
        Set(v, 4);
    }
    void SetMatrix(const Mat4& m) { Set(m.Data(), 16); }
    void SetTexture(const GpuTextureRef& t) {
        if (texture == t) return;
        texture = t;
        ++changes;
    }
};
