// Shaders of our own in place of the fixed function, or beside it: a vertex shader works with fixed texture
// stages, a pixel shader with fixed lighting and coordinates. Texts are GLSL 3.30 without a #version line;
// what they may use is declared for them.
//
// A vertex shader defines `void vertex()`. It reads what the vertex holds (missing values: diffuse white, the
// rest 0)
//     vec4 position; vec3 normal, tangent, binormal; vec4 diffuse, specular; vec4 coord[8];
//     vec4 blendWeight, blendIndices;
// and writes
//     vec4 oPosition;               clip space: depth 0 to w, y up
//     vec4 oDiffuse, oSpecular;     start as the vertex's own, clamped to 0..1 afterwards
//     vec4 oCoord[8];               start as (0, 0, 0, 1)
//     float oFog;                   1 (the start) no fog .. 0 only fog; table fog needs no help
// and may call
//     vec4 transformed(vec4 v, int first)   by the matrix in c[first] to c[first + 3], which hold its columns
//
// A pixel shader defines `vec4 pixel()`, which returns the colour, and reads
//     vec4 diffuse, specular; vec4 coord[8];
//     sampler2D s0 .. s7; samplerCube cube0 .. cube7; sampler3D volume0 .. volume7;   the textures of the stages
//     vec4 bx2(vec4 v)              v x 2 - 1, for normals kept in textures
//
// Both read `vec4 c[n]`, their constant registers. Fog, alpha test and blending follow the render states as for
// every other draw; specular is not added. Matrices: pass a Mat4 as it is and write `M * v`.
//
// Variants of a text: #define at its start, #ifdef in it. Then only what a variant reads is handed to it; behind an #if
// all coordinates count as read.
//
// A program is a pair of such texts that may also declare uniforms of its own, set by name: numbers, vectors,
// matrices, arrays of them, and samplers. Each sampler has a stage, where its texture and filters are set.
#pragma once
#include "platform/gpu/gpu_codes.h"
#include <memory>
#include <string>
#include <string_view>
#include <vector>

inline constexpr int GPU_VERTEX_CONSTANTS = 128;
inline constexpr int GPU_PIXEL_CONSTANTS = 32;

enum class GpuShaderKind { Vertex, Pixel };

class GpuShader {
public:
    explicit GpuShader(GpuShaderKind k) : kind(k) {}
    virtual ~GpuShader() = default;
    const GpuShaderKind kind;
};
using GpuShaderRef = std::shared_ptr<GpuShader>;

struct GpuParameter {
    std::string name;   // without an array's brackets
    int numbers = 1;    // in one element: 1 to 4, 9 or 16 for matrices; 0 for a sampler
    int count = 1;      // elements
    int stage = -1;     // of a sampler
};

class GpuProgram {
public:
    virtual ~GpuProgram() = default;
    const std::vector<GpuParameter>& Parameters() const { return parameters_; }   // those that the texts really use
    int Find(std::string_view name) const {                                       // its index, or -1
        for (size_t i = 0; i < parameters_.size(); ++i)
            if (parameters_[i].name == name) return static_cast<int>(i);
        return -1;
    }
    bool Reads(GpuElementUsage usage) const { return inputs_ >> usage & 1; }   // does it use tangents, say?
    // Numbers for as many elements; integers and truth values are given as numbers too. Kept until set again.
    virtual void Set(int parameter, const float* values, int elements = 1) = 0;

protected:
    std::vector<GpuParameter> parameters_;
    uint32_t inputs_ = 0;   // bit GpuElementUsage
};
using GpuProgramRef = std::shared_ptr<GpuProgram>;
