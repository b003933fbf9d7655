// The small pictures of the tiles: 128 textures, painted when a tile comes into view, kept while it is seen. Each
// holds the ground's colour with what lies on it (laid tiles, scorch marks), and in its alpha the sun's light.
#pragma once
#include "core/math/floatmath.h"
#include "gfx/ghw/resource/target.h"

inline constexpr int DETAIL_TILES = 128;

// Device objects: created when the graphics modules load or after a reset.
void polytrn_CreateDetailTargets();
void polytrn_ReleaseDetailTargets();
void polytrn_ResetDetailCache();   // paint everything anew
void polytrn_ClearDetailCacheAndScorches();

void detail_NextFrame();   // once for each view that is prepared
// Keys and sectors are those of TerrainDrawEntry. 1: painted now; 0: it was there, or no place is free.
int polytrn_ComposeDetailTile(int depth, uint32_t key, int sectorU, int sectorV);
void polytrn_EvictStaleDetailTile();   // one that was painted under an older sun

// The picture of a tile, or null; counts it as used.
GTexRT* polytrn_GetDetailTile(int depth, uint32_t key, int sectorU, int sectorV);

// For what stands on the ground: the finest picture that covers a place, and where it begins.
struct DetailPlace {
    GTexRT* picture;
    float u, v, size;   // metres in renderer space
};
bool polytrn_FindDetailTile(uint32_t key, int sectorU, int sectorV, DetailPlace* out);
// The matrix takes renderer positions to coordinates on the picture; the identity and null where there is none.
GTexture* polytrn_GetDetailTileTransform(int u, int v, Mat4* matrix);
