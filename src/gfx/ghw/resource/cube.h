// Cube maps: six square faces that the program fills or renders itself, or a cube from a DDS file.
// Faces: +x -x +y -y +z -z. A reset empties the ones that were not loaded; their owner fills them again.
// The game itself does not call LoadFromFile, SaveToFile and FillFromFunction.
#pragma once
#include "gfx/ghw/texture/texture.h"
#include <functional>

// One light of FillLights. Direction is the way that the light travels.
struct GhwLightLobe {
    float x, y, z;
    uint8_t blue, green, red, unused;
    float intensity;
    int32_t exponent;
};
static_assert(sizeof(GhwLightLobe) == 24);

struct GhwTexel {
    float r, g, b, a;   // 0 to 1
    bool isSigned;      // -1 to 1 instead
};

struct GTexCube : GTexture {
    // Kinds: GhwPixelKind, or 0 for the back buffer's format. Makes the object only; CreateSurfaces the rest.
    GTexCube(int edge, int pixelKind, bool hasDepth);
    ~GTexCube();
    int CreateSurfaces();
    void ReleaseSurfaces();
    int LoadFromMemory(const void* data, size_t size);
    int LoadFromFile(std::string_view path);
    int SaveToFile(std::string_view path);
    void GetViewport(GpuViewport* out);

    void FillNormalizer();   // each texel is its own direction
    void FillLights(const GhwLightLobe* lobes, int count);
    using TexelFunction = std::function<GhwTexel(Vec3 direction, int face, int column, int row)>;
    void FillFromFunction(const TexelFunction& function);

    // One face a call, from +x round to -z and again.
    using DrawFunction = std::function<void(const Mat4& view, int face, int edge)>;
    void RenderNextFace(float x, float y, float z, const DrawFunction& draw);
    void GetFaceMatrices(int face, Vec3 position, float far, Mat4* view, Mat4* projection);

    static void PreResetCB();
    static int PostResetCB();

    GpuSurface depthSurface;
    int nextFace = 0;
    bool fromFile = false;
    const int pixelKind;
    const bool withDepth;
    GTexCube* next = nullptr;

private:
    template <class Texel> void Fill(GpuFormat source, float offset, Texel texel);
};
