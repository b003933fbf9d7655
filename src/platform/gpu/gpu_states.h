// All state that callers set on a device, with the values it starts with. Both the real device and the recording
// one keep such a record.
#pragma once
#include "platform/gpu/gpu.h"
#include <array>
#include <map>

inline constexpr int GPU_STAGES = 8;

struct GpuStates {
    GpuStates();
    std::array<uint32_t, RS_COUNT> render{};
    std::array<std::array<uint32_t, TSS_COUNT>, GPU_STAGES> stage{};
    std::array<std::array<uint32_t, SAMP_COUNT>, GPU_STAGES> sampler{};
    std::array<GpuTextureRef, GPU_STAGES> textures;
    Mat4 world, view, projection;
    std::array<Mat4, GPU_STAGES> textureMatrix;
    GpuMaterial material;
    std::map<int, GpuLight> lights;
    std::vector<int> lit;   // indices of the enabled lights, in the order in which they were enabled

    GpuSurface target, depth;
    GpuViewport viewport;
    GpuRect scissor;   // only while it has an area

    uint32_t fvf = 0;   // 0 while a declaration is set
    GpuVertexDeclarationRef declaration;
    GpuBufferRef stream, indices;
    int streamOffset = 0, stride = 0;
    GpuShaderRef vertexShader, pixelShader;
    GpuProgramRef program;
    std::array<std::array<float, 4>, GPU_VERTEX_CONSTANTS> vertexConstants{};
    std::array<std::array<float, 4>, GPU_PIXEL_CONSTANTS> pixelConstants{};

    Mat4* Transform(uint32_t transform);   // null for a number that means nothing
    void Enable(int light, bool on);
};

int gpu_VertexCount(uint32_t type, int primitives);   // vertices that so many primitives take; 0 for no such type
