// The polygon data file: packed heights, and one grid mesh for each level of detail. The file's layout stands in
// src/world/terrain/data/polydata.cpp.
#include "island.h"
#include "world/terrain/data/polydata.h"
#include <bit>

namespace {

class BitWriter {
public:
    void Bits(uint32_t value, int count) {
        for (int i = 0; i < count; ++i, ++bit_) {
            if (bit_ % 8 == 0) data_.push_back(0);
            data_.back() |= (value >> i & 1) << (bit_ % 8);
        }
    }
    void Align(size_t bytes) {
        bit_ = (bit_ + 8 * bytes - 1) / (8 * bytes) * (8 * bytes);
        data_.resize(bit_ / 8);
    }
    void Tag(const char* text) {
        Align(4);
        for (int i = 0; i < 4; ++i) Bits(text[i], 8);
    }
    Bytes Release() { return std::move(data_); }

private:
    Bytes data_;
    size_t bit_ = 0;
};

// A square tile. Its edge has a vertex every 2 m on every level, so that neighbours of any level meet without cracks;
// the inside is a grid whose step depends on level and distance. Where the ground is bent, its cells are cut once more:
// ridges keep their outline, and what stands on them does not hang in the air.
constexpr int EDGE_STEP = 2;
constexpr float BENT = 0.1f;   // of a cell's side: how far the ground lies from one that is flat

struct Point {
    int x, y;
};

struct Mesh {
    int size;
    const Grid& height;
    Point corner;   // the tile's, in the grid
    std::vector<Point> points;
    std::vector<int> number;   // of the vertex at a place, or -1
    std::vector<int> lists[LOD_LISTS];

    Mesh(int tileSize, const Grid& heights, Point at)
        : size(tileSize), height(heights), corner(at), number((tileSize + 1) * (tileSize + 1), -1) {}
    float At(int x, int y) const { return height.At((corner.x + x) % SIDE, (corner.y + y) % SIDE); }
    bool IsBent(Point cell, int step) const {
        float a = At(cell.x, cell.y), b = At(cell.x + step, cell.y), c = At(cell.x, cell.y + step),
              d = At(cell.x + step, cell.y + step);
        for (int y = 0; y <= step; y += step / 4)
            for (int x = 0; x <= step; x += step / 4) {
                float u = static_cast<float>(x) / step, v = static_cast<float>(y) / step;
                float flat = (a + (b - a) * u) * (1 - v) + (c + (d - c) * u) * v;
                if (std::abs(At(cell.x + x, cell.y + y) - flat) > BENT * step) return true;
            }
        return false;
    }
    int Vertex(int x, int y) {
        int& n = number[y * (size + 1) + x];
        if (n < 0) {
            n = static_cast<int>(points.size());
            points.push_back({x, y});
        }
        return n;
    }
};

void AddTriangle(Mesh* mesh, std::vector<int>* list, Point a, Point b, Point c) {
    if ((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x) > 0) std::swap(b, c);   // the side towards the sky shows
    for (Point p : {a, b, c}) list->push_back(mesh->Vertex(p.x, p.y));
}

// The cell's corners one after the other, and the middles of those sides that it or its neighbour cuts.
std::vector<Point> RimOf(Point cell, int step, const std::vector<bool>& bent, int cells) {
    static constexpr Point AROUND[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}}, CORNERS[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    std::vector<Point> rim;
    int x = cell.x / step, y = cell.y / step;
    for (int side = 0; side < 4; ++side) {
        Point from = CORNERS[side], to = CORNERS[(side + 1) % 4];
        rim.push_back({cell.x + from.x * step, cell.y + from.y * step});
        int besideX = x + AROUND[side].x, besideY = y + AROUND[side].y;
        bool atEdge = std::min(besideX, besideY) < 1 || std::max(besideX, besideY) > cells - 2;
        if (!atEdge && (bent[y * cells + x] || bent[besideY * cells + besideX]))
            rim.push_back({cell.x + (from.x + to.x) * step / 2, cell.y + (from.y + to.y) * step / 2});
    }
    return rim;
}

constexpr int SMALLEST_CUT = 8;   // metres

void FillList(Mesh* mesh, std::vector<int>* list, int step) {
    int size = mesh->size, last = size - step, cells = size / step;
    std::vector<bool> bent(cells * cells);
    if (step >= SMALLEST_CUT)
        for (int i = 0; i < cells * cells; ++i) bent[i] = mesh->IsBent({i % cells * step, i / cells * step}, step);
    for (int y = step; y < last; y += step)
        for (int x = step; x < last; x += step) {
            Point a{x, y}, b{x + step, y}, c{x, y + step}, d{x + step, y + step};
            std::vector<Point> rim = RimOf(a, step, bent, cells);
            if (rim.size() > 4) {
                for (size_t i = 0; i < rim.size(); ++i)
                    AddTriangle(mesh, list, rim[i], rim[(i + 1) % rim.size()], {x + step / 2, y + step / 2});
                continue;
            }
            bool turn = (x + y) / step & 1;
            AddTriangle(mesh, list, a, b, turn ? d : c);
            AddTriangle(mesh, list, turn ? a : b, d, c);
        }
    for (int side = 0; side < 4; ++side) {   // joined to the edge, always stepping on where it is behind
        auto at = [&](int along, int in) {
            int across = side & 1 ? size - in : in;
            return side & 2 ? Point{across, along} : Point{along, across};
        };
        for (int edge = 0, inner = step; edge < size || inner < last;) {
            if (inner == last || (edge < size && edge + EDGE_STEP <= inner + step)) {
                AddTriangle(mesh, list, at(edge, 0), at(edge + EDGE_STEP, 0), at(inner, step));
                edge += EDGE_STEP;
            } else {
                AddTriangle(mesh, list, at(edge, 0), at(inner + step, step), at(inner, step));
                inner += step;
            }
        }
    }
}

void WriteIndices(BitWriter* out, const std::vector<int>& indices, int run) {
    for (size_t i = 0; i < indices.size(); i += run) {
        size_t end = std::min(indices.size(), i + run);
        auto [low, high] = std::minmax_element(indices.begin() + i, indices.begin() + end);
        int base = std::min(*low, 4095), width = std::bit_width(static_cast<unsigned>(*high - base));
        out->Bits(width, 4);
        out->Bits(base, 12);
        for (size_t k = i; k < end; ++k) out->Bits(indices[k] - base, width);
    }
}

void WriteTile(BitWriter* out, Mesh mesh, int finest, bool servesAll) {
    constexpr int RUN = 24;
    const int size = mesh.size;
    // Towards its far end as coarse as the next level at its near one. Only the last list is simpler: the last eighth
    // of the way and small pictures take it, and all of them together cost frames.
    for (int i = 0; i < LOD_LISTS; ++i) FillList(&mesh, &mesh.lists[i], std::min(finest << ((i + 1) / 4), size / 4));
    int width = std::bit_width(static_cast<unsigned>(size));
    out->Align(4);
    out->Bits(0, 20);
    out->Bits(static_cast<uint32_t>(mesh.points.size()), 16);
    out->Bits(width, 4);
    out->Bits(LOD_LISTS, 7);
    out->Bits(servesAll, 1);
    out->Bits(RUN, 8);
    for (Point p : mesh.points) out->Bits(p.x, width), out->Bits(p.y, width);
    out->Align(4);
    for (const auto& list : mesh.lists) {
        out->Align(1);
        out->Bits(static_cast<uint32_t>(list.size()), 16);
        out->Bits(static_cast<uint32_t>(mesh.points.size()), 15);
        out->Bits(0, 1);   // single triangles
        WriteIndices(out, list, RUN);
    }
}

void WriteHeights(BitWriter* out, const std::vector<uint16_t>& samples) {
    constexpr int GROUP = 32;   // short groups span little height, even on cliffs
    out->Tag("CDEP");
    out->Bits(static_cast<uint32_t>(samples.size() / GROUP), 16);
    out->Bits(GROUP, 16);
    for (size_t i = 0; i < samples.size(); i += GROUP) {
        auto [low, high] = std::minmax_element(&samples[i], &samples[i] + GROUP);
        int width =
            std::min<int>(std::bit_width(static_cast<unsigned>(*high - *low)), 15);   // higher cliffs are cut off
        out->Bits(width, 4);
        out->Bits(*low, 16);
        for (int k = 0; k < GROUP; ++k) out->Bits(std::min(samples[i + k] - *low, 0x7fff), width);
    }
}

// Those that the game would work out itself (ComputeNormals) know only the heights.
void WriteNormals(BitWriter* out, const std::vector<Slope>& faces) {
    out->Tag("NMAP");
    for (Slope s : faces) {
        float length = std::sqrt(s.x * s.x + s.y * s.y + 1);
        auto byte = [length](float n) { return static_cast<uint32_t>((n / length + 1) * 127.5f); };
        out->Bits(byte(1), 8), out->Bits(byte(-s.y), 8), out->Bits(byte(-s.x), 8), out->Bits(0x80, 8);
    }
}

}   // namespace

Bytes island_PolyData(const IslandPlan& plan, const Island& island, const std::vector<Slope>& faces) {
    std::vector<uint16_t> samples;
    for (float h : island.height.cells)
        samples.push_back(static_cast<uint16_t>(std::lround((h + plan.seaDepth) * 256)));
    BitWriter out;
    out.Bits(0, 24), out.Bits(0, 24);
    out.Bits(LOD_LEVELS, 16);
    for (int i = 0; i < 38; ++i) out.Bits(0, 32);
    WriteHeights(&out, samples);
    WriteNormals(&out, faces);
    out.Tag("POLY");
    // The step inside a tile of each level; the vertices of twelve tiles of 512 m fit one buffer, and so on.
    static constexpr int FINEST[LOD_LEVELS] = {64, 16, 8, 4, 2};
    for (int level = 0; level < LOD_LEVELS; ++level) {
        const int size = SIDE >> level;
        const bool servesAll = 2 * FINEST[level] < SMALLEST_CUT;   // no cell is cut, so all its tiles have one mesh
        for (int y = 0; y < (servesAll ? size : SIDE); y += size)
            for (int x = 0; x < (servesAll ? size : SIDE); x += size)
                WriteTile(&out, Mesh(size, island.height, {x, y}), FINEST[level], servesAll);
    }
    out.Bits(0, 32);
    return out.Release();
}
