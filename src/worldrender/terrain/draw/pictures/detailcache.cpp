#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "world/env/daytime.h"
#include "world/terrain/surfaces.h"
#include "worldrender/terrain/draw/pictures/detailarea.h"
#include "worldrender/terrain/draw/pictures/lightmap.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"
#include <cmath>
#include <iterator>

static constexpr uint32_t FREE = 0xffffffff;
static constexpr float CLEAR_DEPTH_VALUE = 0.99995f, DRAW_DEPTH = 0.5f;
static constexpr int IN_SECTOR = SECTOR_METRES - 1;

struct DetailTile {
    int depth = -1;
    uint32_t key = FREE;
    int sectorU = 0, sectorV = 0;
    uint32_t lastUsed = 0, created = 0;   // in prepared views
    int32_t epoch = 0;                    // of the environment's light, when it was painted
    GTexRT* target = nullptr;

    int U() const { return static_cast<int>(key & IN_SECTOR) + sectorU; }
    int V() const { return static_cast<int>(key >> 16 & IN_SECTOR) + sectorV; }
    int Size() const { return GROUND_SIDE >> depth; }
    bool Free() const { return key == FREE; }
};

static struct {
    DetailTile tiles[DETAIL_TILES];
    uint32_t frame = 2;   // counts prepared views
    int edge = 128;       // pixels
} cache;

// --- Life

void polytrn_InvalidateDetailArea(Fixed west, Fixed south, Fixed east, Fixed north) {
    for (DetailTile& tile : cache.tiles) {
        if (tile.Free()) continue;
        int64_t size = int64_t{tile.Size()} << 16, left = int64_t{tile.V()} << 16, top = -(int64_t{tile.U()} << 16);
        if (left <= east && left + size >= west && top - size <= north && top >= south)
            tile.key = FREE, tile.lastUsed = 0;
    }
}

void polytrn_InvalidateShadow(FixedVec at, Fixed radius) {
    Fixed reach = radius + SHADOW_LENGTH_MOST * radius;
    polytrn_InvalidateDetailArea(at.x - reach, at.y - reach, at.x + reach, at.y + reach);
}

void polytrn_ResetDetailCache() {
    for (DetailTile& tile : cache.tiles) tile.depth = -1, tile.key = FREE, tile.lastUsed = 0;
}

void polytrn_ClearDetailCacheAndScorches() {
    polytrn_Scorches.clear();
    polytrn_ResetDetailCache();
}

void polytrn_CreateDetailTargets() {
    polytrn_ReleaseDetailTargets();
    if (!Ghw::GetDevice()) return;
    cache.edge = polytrn_Desc.PictureSide();
    lightmap_Create(2 * cache.edge);
    for (DetailTile& tile : cache.tiles) {
        tile.target = Ghw::CreateTargetEx(cache.edge, cache.edge, /*withDepth=*/false);
        tile.target->SetFlags(TEX_CLAMP);
        if (Ghw::SelectTarget(tile.target, 0xffff6060, CLEAR_DEPTH_VALUE) == 0) Ghw::DeselectTarget(tile.target);
    }
}

void polytrn_ReleaseDetailTargets() {
    lightmap_Release();
    for (DetailTile& tile : cache.tiles) {
        if (tile.target) Ghw::FreeTarget(tile.target);
        tile = {};
    }
}

void detail_NextFrame() { ++cache.frame; }

// --- Finding

// All flat sea shares one picture.
static void ShareFiller(int* depth, uint32_t* key, int* sectorU, int* sectorV) {
    if (!(*key & FILLER)) return;
    *depth = 0, *key = FILLER, *sectorU = 0, *sectorV = 0;
}

static DetailTile* Find(int depth, uint32_t key, int sectorU, int sectorV) {
    for (DetailTile& tile : cache.tiles)
        if (tile.key == key && tile.depth == depth && tile.sectorU == sectorU && tile.sectorV == sectorV) return &tile;
    return nullptr;
}

GTexRT* polytrn_GetDetailTile(int depth, uint32_t key, int sectorU, int sectorV) {
    ShareFiller(&depth, &key, &sectorU, &sectorV);
    DetailTile* tile = Find(depth, key, sectorU, sectorV);
    if (!tile) return nullptr;
    tile->lastUsed = cache.frame;
    return tile->target;
}

// The first tile in use that holds a place, looked for among tiles aligned to 32 m, then 64 and so on to 512. The flat
// sea's has no place of its own.
static DetailTile* FindCovering(uint32_t key, int sectorU, int sectorV, uint32_t within) {
    for (int i = 0; i < 5; ++i) {
        uint32_t mask = ((~0u << (i + 5)) & within) * 65537;
        for (DetailTile& tile : cache.tiles) {
            bool hasPlace = !tile.Free() && !(tile.key & FILLER);
            if (hasPlace && (tile.key & mask) == (key & mask) && tile.sectorU == sectorU && tile.sectorV == sectorV)
                return &tile;
        }
    }
    return nullptr;
}

bool polytrn_FindDetailTile(uint32_t key, int sectorU, int sectorV, DetailPlace* out) {
    DetailTile* tile = FindCovering(key, sectorU, sectorV, 0x3ff);
    if (!tile) return false;
    tile->lastUsed = cache.frame;
    // What the whole picture covers: half a pixel more than the tile on each side.
    float pixel = static_cast<float>(tile->Size()) / static_cast<float>(cache.edge - 1);
    *out = {tile->target, static_cast<float>(tile->U()) - pixel / 2, static_cast<float>(tile->V()) - pixel / 2,
            pixel * static_cast<float>(cache.edge)};
    return true;
}

GTexture* polytrn_GetDetailTileTransform(int u, int v, Mat4* matrix) {
    *matrix = math_FloatIdentity();
    uint32_t key = static_cast<uint32_t>(v & IN_SECTOR) << 16 | static_cast<uint32_t>(u & IN_SECTOR);
    DetailTile* tile = FindCovering(key, u & ~IN_SECTOR, v & ~IN_SECTOR, IN_SECTOR);
    if (!tile) return nullptr;
    tile->lastUsed = cache.frame;
    float half = 0.5f / static_cast<float>(cache.edge), scale = (1 - 2 * half) / static_cast<float>(tile->Size());
    *matrix = {};
    matrix->m[0][1] = matrix->m[2][0] = scale;
    matrix->m[3][0] = half - scale * static_cast<float>(tile->V());
    matrix->m[3][1] = half - scale * static_cast<float>(tile->U());
    return tile->target;
}

// --- Painting

// What this view or the last has drawn is never taken.
static DetailTile* LeastRecentlyUsed() {
    DetailTile* oldest = nullptr;
    uint32_t most = 1;
    for (DetailTile& tile : cache.tiles)
        if (uint32_t age = cache.frame - tile.lastUsed; tile.target && age > most) oldest = &tile, most = age;
    return oldest;
}

// By when they were painted: the tiles in view, which need the new sun most, are used in every frame.
static DetailTile* OldestStale() {
    DetailTile* oldest = nullptr;
    uint32_t most = 1;
    for (DetailTile& tile : cache.tiles) {
        bool stale = !tile.Free() && tile.epoch != envState.lightEpoch;
        if (uint32_t age = cache.frame - tile.created; stale && age > most) oldest = &tile, most = age;
    }
    return oldest;
}

void polytrn_EvictStaleDetailTile() {
    DetailTile* tile = OldestStale();
    if (!tile) return;
    GTexRT* target = tile->target;
    *tile = {};
    tile->target = target;
    tile->lastUsed = cache.frame - 0x10000;
}

static void WriteChannels(uint32_t mask) { Ghw::GetDevice()->SetRenderState(RS_COLORWRITEENABLE, mask); }

// Texture coordinates of a strip cell over four corners, turned as the tile's flags say, half a texel inside.
static void DrawStripQuad(const GhwRectF& from, const GhwRectF& to, uint32_t colour, int orientation) {
    const TerrainTextures& t = polytrn_Textures;
    float u0 = from.left + 0.5f / static_cast<float>(t.strip->width),
          u1 = from.right - 0.5f / static_cast<float>(t.strip->width);
    float v0 = from.top + 0.5f / static_cast<float>(t.strip->height),
          v1 = from.bottom - 0.5f / static_cast<float>(t.strip->height);
    if (orientation & 1) std::swap(u0, u1);
    if (orientation & 2) std::swap(v0, v1);
    bool turned = orientation & 4;
    GhwVertex2D corners[4] = {
        {to.left, to.top, DRAW_DEPTH, 1, colour, 0, u0, v0, 0, 0},
        {to.right, to.top, DRAW_DEPTH, 1, colour, 0, turned ? u0 : u1, turned ? v1 : v0, 0, 0},
        {to.left, to.bottom, DRAW_DEPTH, 1, colour, 0, turned ? u1 : u0, turned ? v0 : v1, 0, 0},
        {to.right, to.bottom, DRAW_DEPTH, 1, colour, 0, u1, v1, 0, 0},
    };
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, corners, 4);
}

// Where a rectangle of the world lies on the tile's picture; false when it does not touch it.
static bool Place(const DetailTile& tile, Fixed west, Fixed negatedNorth, Fixed east, Fixed negatedSouth,
                  GhwRectF* out) {
    int64_t left = int64_t{tile.V()} << 16, top = int64_t{tile.U()} << 16, size = int64_t{tile.Size()} << 16;
    if (east < left || west > left + size || negatedSouth < top || negatedNorth > top + size) return false;
    auto scaled = [&](int64_t d) {
        return static_cast<float>(d) * static_cast<float>(cache.edge - 1) / static_cast<float>(size);
    };
    *out = {scaled(west - left), scaled(negatedNorth - top), scaled(east - left), scaled(negatedSouth - top)};
    return true;
}

static void PaintTiles(const DetailTile& tile) {
    const TerrainTextures& t = polytrn_Textures;
    if (!t.strip || polytrn.tiles.empty()) return;
    Ghw::SelectMaterial(t.stripMaterial, MODE_OVER_ALL | MODE_NO_CULL | MODE_NO_LIGHTING);
    float width = 64.0f / static_cast<float>(t.strip->width), height = 64.0f / static_cast<float>(t.strip->height);
    for (const TileOverride& laid : polytrn.tiles) {
        GhwRectF to;
        if (!Place(tile, laid.x, laid.y - TILE_SIZE, laid.x + TILE_SIZE, laid.y, &to)) continue;
        float u = width * static_cast<float>(laid.type % t.stripColumns),
              v = height * static_cast<float>(laid.type / t.stripColumns);
        DrawStripQuad({u, v, u + width, v + height}, to, polytrn.halfTint, laid.orientation);
    }
}

static void PaintScorches(const DetailTile& tile) {
    Ghw::SetColor(0xff808080);
    for (const Scorch& mark : polytrn_Scorches) {
        GMaterial* material = polytrn_Textures.scorches[mark.texture];
        GhwRectF to;
        if (!material || !Place(tile, mark.west, -mark.north, mark.east, -mark.south, &to)) continue;
        Ghw::SelectMaterial(material, MODE_NO_LIGHTING);
        Ghw::DrawQuad({0, 0, 1, 1}, to);
    }
}

struct Quarter {   // where a tile lies on the pictures of its quarter of the store
    int number;
    GhwRectF part;
};

static Quarter QuarterOf(const DetailTile& tile) {
    if (tile.key & FILLER) return {0, {0, 0, 0, 0}};
    float u = static_cast<float>(tile.key & IN_SECTOR) / SECTOR_METRES,
          v = static_cast<float>(tile.key >> 16 & IN_SECTOR) / SECTOR_METRES;
    float size = static_cast<float>(tile.Size()) / SECTOR_METRES;
    return {static_cast<int>(2 * (tile.key >> 25 & 1) + (tile.key >> 9 & 1)), {v, u, v + size, u + size}};
}

// The middles of a picture's outer pixels lie on the tile's edge (lod.pictureSide), so it shows half a pixel beyond it.
static GhwRectF Whole(float edge) { return {-0.5f, -0.5f, edge - 0.5f, edge - 0.5f}; }
static GhwRectF Widened(const GhwRectF& part, float edge) {
    float x = (part.right - part.left) / 2 / (edge - 1), y = (part.bottom - part.top) / 2 / (edge - 1);
    return {part.left - x, part.top - y, part.right + x, part.bottom + y};
}

// The sun's light on open ground, as the product of each spot's normal and the light's direction.
static void PaintSunlight(float edge, const void* tile) {
    Quarter quarter = QuarterOf(*static_cast<const DetailTile*>(tile));
    Vec3 d = env_GetLightDirection();
    auto byte = [](float v) { return static_cast<uint32_t>(std::lround(127.5f * (v + 1))); };
    Ghw::SetDrawDepth(DRAW_DEPTH);
    Ghw::SetColor(0xff000000 | byte(d.z) << 16 | byte(d.x) << 8 | byte(d.y));
    Ghw::textureSlots[SLOT_NORMALS] = polytrn_Textures.normals[quarter.number];
    Ghw::SelectMaterial(polytrn_Textures.paintSunlight, MODE_NO_LIGHTING);
    Ghw::DrawQuad(Widened(quarter.part, edge), Whole(edge));
}

static void Paint(const DetailTile& tile, GTexRT* shadows) {
    Quarter quarter = QuarterOf(tile);
    auto edge = static_cast<float>(cache.edge);
    bool opened = Ghw::BeginScene() == 0;
    Ghw::SetDrawDepth(DRAW_DEPTH);
    Ghw::SetColor(0xff808080);
    Ghw::textureSlots[SLOT_TILE] = polytrn_Textures.colours[quarter.number];
    Ghw::SelectMaterial(polytrn_Textures.paintColour, MODE_NO_LIGHTING);
    WriteChannels(7);
    Ghw::DrawQuad(Widened(quarter.part, edge), Whole(edge));
    if (!(tile.key & FILLER)) PaintTiles(tile);
    PaintScorches(tile);

    WriteChannels(8);
    if (shadows) {
        Ghw::textureSlots[SLOT_TILE] = shadows;
        Ghw::SelectMaterial(polytrn_Textures.paintShadows, MODE_NO_LIGHTING);
        float half = 0.5f / static_cast<float>(shadows->width);
        Ghw::DrawQuad(Widened({half, half, 1 - half, 1 - half}, edge), Whole(edge));
    } else
        PaintSunlight(edge, &tile);
    WriteChannels(15);
    if (opened) Ghw::EndScene();
}

int polytrn_ComposeDetailTile(int depth, uint32_t key, int sectorU, int sectorV) {
    ShareFiller(&depth, &key, &sectorU, &sectorV);
    if (DetailTile* tile = Find(depth, key, sectorU, sectorV)) {
        tile->lastUsed = cache.frame;
        return 0;
    }
    DetailTile* tile = polytrn_Textures.Ready() ? LeastRecentlyUsed() : nullptr;
    if (!tile) return 0;
    DetailTile wanted{depth, key, sectorU, sectorV, cache.frame, cache.frame, envState.lightEpoch, tile->target};
    bool shaded = polytrn_Options.shadows && !(key & FILLER);
    GTexRT* shadows =
        shaded ? polytrn_RenderTileLightMap(wanted.U(), wanted.V(), wanted.Size(), PaintSunlight, &wanted) : nullptr;
    if (Ghw::SelectTarget(wanted.target, KEEP_COLOR, CLEAR_DEPTH_VALUE) != 0) return 0;
    *tile = wanted;
    Paint(*tile, shadows);
    Ghw::DeselectTarget(wanted.target);
    return 1;
}
