// What the plants' own files share: the model of each layer as the drawing needs it.
#pragma once
#include "core/math/floatmath.h"
#include "gfx/ghw/material/material.h"
#include <vector>

struct PlantVertex {
    Vec3 position;   // model axes, metres
    Vec3 normal;
    float u, v;
};

struct PlantLayer {
    std::vector<PlantVertex> vertices;   // empty: there is no such layer
    std::vector<uint16_t> indices;       // triangles
    Vec3 centre;                         // of what it covers; height 0
    float halfSize = 0;
    GTexture* texture = nullptr;   // middle grey in the plant's shape, with a soft edge ...
    bool hasSilhouette = false;    // ... or else the model's own, which the model's materials share
    bool HasModel() const { return !vertices.empty(); }
};
extern PlantLayer foliage_Layers[4];

// What both kinds of drawing hold in their buffers.
struct FoliageVertex {
    Vec3 position, normal;
    uint32_t colour;
    float u, v;
};
static_assert(sizeof(FoliageVertex) == 36);
inline constexpr uint32_t FOLIAGE_FORMAT = FVF_XYZ | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX1;

void foliage_CreateCells();
void foliage_FreeCells();
void foliage_ResetCells();
void foliage_CreatePatches();
void foliage_FreePatches();
void foliage_FillPatches();   // the buffers, also after a device reset
