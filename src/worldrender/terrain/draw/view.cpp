#include "worldrender/terrain/draw/view.h"
#include "gfx/ghw/resource/target.h"
#include "world/terrain/locate.h"
#include "worldrender/terrain/draw/lodcache.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include <algorithm>
#include <cmath>
#include <limits>

TerrainView polytrn_View;

static constexpr size_t DRAW_MOST = 224, REQUESTS_MOST = 32, CELLS_MOST = 128;
static constexpr int DEPTHS = 7, TILE = 64, CELL = 16;
static constexpr int SECTORS_AROUND = 5;
static constexpr float NEAR_CELLS = 42;   // metres

struct Plane {
    float a, b, c;
    float At(Vec3 p) const { return a * p.x + b * p.y + c * p.z; }
};

enum WalkMode { WALK_DRAW, WALK_DETAIL, WALK_BOUNDS };

static struct {
    std::vector<TerrainNode> nodes;   // 0 is the root; its children are blocks 1 to 4
    float globalDetail = 1;
    float farDistance = 2000;

    TerrainViewParams view;   // of the walk in progress
    float detail;
    Plane sides[4];
    std::vector<uint32_t> requests[DEPTHS];
    int budget;             // of tiles to load ahead
    int sectorU, sectorV;   // indices
    uint32_t filler;

    Mat4 lastView = math_FloatIdentity();
    Vec3 lastCamera;
} tree;

// --- The tree

Vec3 TerrainNode::Centre() const {
    constexpr int IN_BLOCK = SECTOR_METRES - 1;
    float half = static_cast<float>(size) / 2;
    return {static_cast<float>(u & IN_BLOCK) + half, (low + high) / 2, static_cast<float>(v & IN_BLOCK) + half};
}

float TerrainNode::Radius() const {
    float half = static_cast<float>(size) / 2;
    return math_Length(Vec3{half, (high - low) / 2, half});
}

static void FillNode(int index, int depth, int u, int v, int size) {
    int level = 0;
    while (2 << level < size) ++level;   // cells as large as the node
    HeightRange range = polytrn.ranges[level][u / size * (GROUND_SIDE / size) + v / size];
    tree.nodes[index] = {depth, u, v, size, range.low / 2.0f, range.high / 2.0f, size <= TILE, 0};
    if (size == CELL) return;
    int first = static_cast<int>(tree.nodes.size()), half = size / 2;
    tree.nodes[index].children = first;
    tree.nodes.resize(tree.nodes.size() + 4);
    for (int i = 0; i < 4; ++i) FillNode(first + i, depth + 1, u + half * (i & 1), v + half * (i >> 1), half);
}

void polytrn_BuildQuadTree() {
    polytrn_FreeQuadTree();
    if (polytrn.ranges[0].empty()) return;
    tree.nodes.resize(1);
    FillNode(0, 0, 0, 0, GROUND_SIDE);
}

void polytrn_FreeQuadTree() {
    tree.nodes = {};
    polytrn_View = {};   // it points into the tree
}

void polytrn_SetGlobalDetail(float scale) { tree.globalDetail = scale; }

// --- The walk

static void SetFrustumAngle(float degrees) {
    float across = degrees * 0.5f * 3.14159265f / 180, up = across * 0.8333333f;
    tree.sides[0] = {std::cos(across), 0, std::sin(across)};
    tree.sides[1] = {-std::cos(across), 0, std::sin(across)};
    tree.sides[2] = {0, std::cos(up), std::sin(up)};
    tree.sides[3] = {0, -std::cos(up), std::sin(up)};
}

static Vec3 SectorStart() {
    return {static_cast<float>(tree.sectorU * SECTOR_METRES), 0, static_cast<float>(tree.sectorV * SECTOR_METRES)};
}

static bool IsOutside(const TerrainNode& node, const Plane& plane) {
    Vec3 centre = node.Centre() + SectorStart();
    float half = static_cast<float>(node.size) / 2;
    for (int i = 0; i < 8; ++i) {
        float height = tree.filler ? 0 : i & 1 ? node.high : node.low;
        Vec3 corner{centre.x + (i & 2 ? half : -half), height, centre.z + (i & 4 ? half : -half)};
        if (plane.At(math_TransformFloat(tree.view.view, corner)) > 0) return false;
    }
    return true;
}

static float DistanceTo(const TerrainNode& node) {
    Vec3 centre = node.Centre() + SectorStart(), camera = tree.view.camera;
    float half = static_cast<float>(node.size) / 2;
    return math_Length(Vec3{std::max(0.0f, std::abs(camera.x - centre.x) - half),
                            (tree.filler ? 0 : centre.y) - camera.y,
                            std::max(0.0f, std::abs(camera.z - centre.z) - half)});
}

// Plants stand a little over the edge of their cell.
static bool IsCellInView(const TerrainNode& cell) {
    Vec3 seen = math_TransformFloat(tree.view.view, cell.Centre() + SectorStart());
    float radius = cell.Radius() + 2;
    return seen.z > -radius && std::all_of(std::begin(tree.sides), std::end(tree.sides),
                                           [&](const Plane& side) { return side.At(seen) > -radius; });
}

static void CollectNearCells(const TerrainNode& node) {
    if (node.children) {
        for (int i = 0; i < 4; ++i) CollectNearCells(tree.nodes[node.children + i]);
        return;
    }
    float distance = DistanceTo(node);
    if (distance > NEAR_CELLS || polytrn_View.nearCells.size() == CELLS_MOST || !IsCellInView(node)) return;
    auto part = [](int local, int sector) { return static_cast<uint32_t>(local + sector * GROUND_SIDE) & 0x7fff; };
    polytrn_View.nearCells.push_back({part(node.v, tree.sectorV) << 16 | tree.filler | part(node.u, tree.sectorU),
                                      node.depth, tree.sectorU * SECTOR_METRES, tree.sectorV * SECTOR_METRES, distance,
                                      &node});
}

static void Emit(const TerrainNode& node, float distance, float beyond, WalkMode mode) {
    float step = 0.7f * static_cast<float>(node.size);
    // The far children of a tile that is split would all take the simplest mesh, and it is coarser than what the tile
    // itself has just shown: hills fell flat as one came nearer. It is for small pictures.
    constexpr int SIMPLEST = 14;
    int away = std::clamp(static_cast<int>((beyond - step) / step * 16), 0, SIMPLEST - 1);
    int band = std::min(away + tree.view.coarser, COARSEST);
    uint32_t key = (static_cast<uint32_t>(node.v) << 16 | static_cast<uint32_t>(node.u)) + tree.filler;
    int sectorU = tree.sectorU * SECTOR_METRES, sectorV = tree.sectorV * SECTOR_METRES;
    TerrainDrawEntry entry{key, node.depth, band, sectorU, sectorV, &node, distance};
    auto& requests = tree.requests[node.depth];
    if (mode == WALK_DETAIL) {
        if (tree.budget > 0 && requests.size() < REQUESTS_MOST &&
            std::find(requests.begin(), requests.end(), key) == requests.end()) {
            requests.push_back(key);
            --tree.budget;
        }
        if (polytrn_View.detail.size() < DRAW_MOST) polytrn_View.detail.push_back(entry);
        return;
    }
    if (polytrn_View.draw.size() < DRAW_MOST) polytrn_View.draw.push_back(entry);
    if (requests.size() < REQUESTS_MOST) requests.push_back(key);
    if (tree.view.nearDetail && node.depth >= 3 && distance - 16 <= NEAR_CELLS) CollectNearCells(node);
}

static void Collect(const TerrainNode& node, WalkMode mode) {
    if ((tree.filler ? 0 : node.high) < tree.view.floor) return;
    Vec3 centre = node.Centre() + SectorStart();
    if (tree.filler) centre.y = 0;
    float radius = node.Radius();
    Vec3 seen = math_TransformFloat(tree.view.view, centre);
    if (seen.z - radius > tree.farDistance || seen.z + radius < 0) return;
    bool split = node.depth == 1 && seen.z - tree.farDistance > radius * 0.25f;
    for (const Plane& side : tree.sides) {
        float inside = side.At(seen);
        if (inside < -radius) return;
        if (inside < -0.33f * radius) {   // the ball touches it, the box may not
            if (IsOutside(node, side)) return;
            if (node.depth < 3) split = true;
        }
    }
    float distance = DistanceTo(node);
    float beyond = std::max(0.0f, distance - 16 * tree.detail);
    bool near = beyond < 0.7f * tree.detail * static_cast<float>(node.size);
    if (!node.terminal && node.depth < tree.view.depthLimit && (near || split || mode == WALK_BOUNDS)) {
        for (int i = 0; i < 4; ++i) Collect(tree.nodes[node.children + i], mode);
    } else if (mode == WALK_BOUNDS) {
        polytrn_View.low = std::min(polytrn_View.low, tree.filler ? 0 : node.low);
        polytrn_View.high = std::max(polytrn_View.high, tree.filler ? 0 : node.high);
    } else
        Emit(node, distance, beyond, mode);
}

static void WalkSectors(WalkMode mode) {
    int u = static_cast<int>(std::floor(tree.view.camera.x)) >> 9,
        v = static_cast<int>(std::floor(tree.view.camera.z)) >> 9;
    for (tree.sectorU = u - SECTORS_AROUND; tree.sectorU <= u + SECTORS_AROUND; ++tree.sectorU)
        for (tree.sectorV = v - SECTORS_AROUND; tree.sectorV <= v + SECTORS_AROUND; ++tree.sectorV) {
            int block = ground_BlockAt(tree.sectorV, tree.sectorU);
            tree.filler = block ? 0 : FILLER;
            Collect(tree.nodes[tree.nodes[0].children + (block ? block - 1 : 0)], mode);
        }
}

static void TakeView(const TerrainViewParams& params) {
    tree.view = params;
    tree.detail = params.detailFactor * tree.globalDetail;
    if (params.farDistance > 0) tree.farDistance = params.farDistance;
}

static void ClearRequests() {
    for (auto& requests : tree.requests) requests.clear();
}

// Tiles loaded for the requests of every depth; stops after the first depth that had one when `one` is set.
static int LoadRequests(bool one) {
    int loaded = 0;
    for (int depth = 0; depth < DEPTHS; ++depth) {
        if (tree.requests[depth].empty()) continue;
        loaded += lod_FillLevel(depth, tree.requests[depth], one ? 1 : 999);
        if (one && loaded) break;
    }
    return loaded;
}

// --- Preparing

static Mat4 WithoutPosition(Mat4 m) {
    m.m[3][0] = m.m[3][1] = m.m[3][2] = 0;
    return m;
}

static Mat4 WithPosition(Mat4 m, Vec3 p) {
    m.m[3][0] = p.x, m.m[3][1] = p.y, m.m[3][2] = p.z;
    return m;
}

// Goes on as the camera has moved since the last view, and loads one tile that will be needed.
static void LookAhead() {
    TerrainViewParams now = tree.view;
    Mat4 camera = math_InvertFloatMatrix(now.view), before = math_InvertFloatMatrix(tree.lastView);
    Vec3 place = math_GetMatrixPosition(camera), step = place - math_GetMatrixPosition(before);
    Vec3 moved = now.camera - tree.lastCamera;
    tree.budget = 999;
    if (std::max({std::abs(moved.x), std::abs(moved.y), std::abs(moved.z)}) >= 2) return;   // a jump foretells nothing
    Mat4 turn = math_MulFloatMatrix(WithoutPosition(camera), math_InvertFloatMatrix(WithoutPosition(before)));
    Mat4 facing = WithoutPosition(camera);
    for (int k = 1; k <= 7; ++k) {
        facing = math_MulFloatMatrix(facing, turn);
        float frames = static_cast<float>(k);
        tree.view.view = math_InvertFloatMatrix(WithPosition(facing, place + step * frames));
        tree.view.camera = now.camera + moved * frames;
        WalkSectors(WALK_DETAIL);
        if (LoadRequests(true)) break;
    }
    tree.view = now;
}

void polytrn_PrepareView(const TerrainViewParams& params) {
    if (tree.nodes.empty()) return;
    detail_NextFrame();
    SetFrustumAngle(params.angle);
    TakeView(params);
    ClearRequests();
    polytrn_View.draw.clear();
    polytrn_View.detail.clear();
    polytrn_View.nearCells.clear();
    WalkSectors(WALK_DRAW);
    std::ranges::stable_sort(polytrn_View.draw, {}, &TerrainDrawEntry::distance);
    if (LoadRequests(false) == 0 && !params.noLookAhead) LookAhead();

    Ghw::SaveRenderTarget();
    auto compose = [] {
        int composed = 0;
        for (const TerrainDrawEntry& e : polytrn_View.draw)
            composed += polytrn_ComposeDetailTile(e.depth, e.key, e.sectorU, e.sectorV);
        return composed;
    };
    if (compose() == 0) {   // a quiet frame: renew one tile whose sunlight is out of date
        polytrn_EvictStaleDetailTile();
        compose();
    }
    Ghw::RestoreRenderTarget();
    tree.lastView = params.view;
    tree.lastCamera = params.camera;
}

void polytrn_PrepareViewCounted(const TerrainViewParams& params) {
    polytrn_View.tiles = polytrn_View.triangles = 0;
    polytrn_PrepareView(params);
}

void polytrn_PrepareDetailView(const TerrainViewParams& params) {
    if (tree.nodes.empty()) return;
    TakeView(params);
    ClearRequests();
    polytrn_View.draw.clear();
    polytrn_View.detail.clear();
    WalkSectors(WALK_DETAIL);
    LoadRequests(true);
    Ghw::SaveRenderTarget();
    for (const TerrainDrawEntry& e : polytrn_View.detail)
        polytrn_ComposeDetailTile(e.depth, e.key, e.sectorU, e.sectorV);
    Ghw::RestoreRenderTarget();
}

void polytrn_ComputeVisibleBounds(const TerrainViewParams& params) {
    polytrn_View.low = std::numeric_limits<float>::max();
    polytrn_View.high = -polytrn_View.low;
    if (tree.nodes.empty()) return;
    TakeView(params);
    WalkSectors(WALK_BOUNDS);
}
