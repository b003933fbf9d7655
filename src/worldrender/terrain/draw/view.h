// The terrain quad tree, what one view shows of the ground: a tree of square nodes over the four stored blocks is
// walked for every sector round the camera, and near nodes are split into finer tiles.
//
// A frame prepares the view first (meshes and pictures of the tiles get ready; this may draw into textures), then
// draws it. Renderer axes: u runs along the store's rows (the negated world y), v along its columns (world x).
#pragma once
#include "core/math/floatmath.h"
#include <cstdint>
#include <vector>

inline constexpr int COARSEST = 15;   // the band of the simplest meshes

struct TerrainViewParams {
    Mat4 view;          // renderer space to view space; the third component is the depth
    Vec3 camera;        // u, height, v in metres
    float angle = 80;   // horizontal, degrees
    float detailFactor = 1;
    float farDistance = 0;    // above 0: the new far distance, which stays for later views
    bool nearDetail = true;   // collect the cells in which plants stand
    int depthLimit = 100;
    bool noLookAhead = false;   // do not load what the next frames will need
    bool underwater = false;
    int coarser = 0;    // so many bands, up to COARSEST: for small pictures
    float floor = -1;   // ground below this height is left out
};

struct TerrainNode {
    int depth;             // 1 is a block of 512 m, 4 the finest tile of 64 m, 6 a cell of 16 m
    int u, v, size;        // in the store, metres
    float low, high;       // heights
    bool terminal;         // the walk goes no deeper
    int children;          // the first of four, or 0
    Vec3 Centre() const;   // within its sector
    float Radius() const;
};

inline constexpr uint32_t FILLER = 0x80000000;   // in a key: flat ground at height 0, where there is no terrain

struct TerrainDrawEntry {
    uint32_t key;   // v << 16 | u in the store
    int depth;
    int band;               // 0 to 15 from near to far
    int sectorU, sectorV;   // where the sector begins, metres
    const TerrainNode* node;
    float distance;   // from the camera, metres
};

// The cells near the camera in which plants are drawn.
struct NearCell {
    uint32_t key;   // as the plants' generator takes it: it names the place in the world
    int depth;      // its node's; for tools
    int sectorU, sectorV;
    float distance;
    const TerrainNode* node;
};

struct TerrainView {
    std::vector<TerrainDrawEntry> draw;     // the nearest first: what they hide then costs next to nothing
    std::vector<TerrainDrawEntry> detail;   // tiles of the next frames
    std::vector<NearCell> nearCells;
    float low, high;        // of what polytrn_ComputeVisibleBounds has seen
    int tiles, triangles;   // drawn since the last count
};
extern TerrainView polytrn_View;

void polytrn_BuildQuadTree();   // after the heights are loaded
void polytrn_FreeQuadTree();
void polytrn_SetGlobalDetail(float scale);   // of the options

void polytrn_PrepareView(const TerrainViewParams& params);
void polytrn_PrepareViewCounted(const TerrainViewParams& params);   // also starts a new count
void polytrn_PrepareDetailView(const TerrainViewParams& params);    // only pictures, for a view to come
void polytrn_ComputeVisibleBounds(const TerrainViewParams& params);
void polytrn_DrawTerrain(const TerrainViewParams& params);
