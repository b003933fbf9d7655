/*
 * Cuts triangles, polygons and lines, and maps quad coordinates to points. A triangle passes the
 * four window edges in turn as a list of corner numbers and comes out as a fan, its new corners
 * appended to the caller's vertices. Lines are clipped to the window or, in quad coordinates, to
 * the source range. Window and quad map are shared state that must be set before the calls that
 * use them.
 */
#include "gfx/clip2d.h"
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

static struct {
    GhwRectF window{};
    // The quad that MapQuadPoint maps to: a corner and what s, t and s x t add to it.
    GhwPointF corner, alongS, alongT, alongBoth;
    GhwRectF source{0, 0, 65536, 65536};
} clip;

static constexpr float QUAD_SCALE = 1.0f / 65536;

struct ClipEdge {
    float GhwVertex2D::*axis;
    float at;
    bool keepAbove;
    bool Keeps(const GhwVertex2D& v) const { return keepAbove ? v.*axis >= at : v.*axis <= at; }
};

static float Mix(float a, float b, float t) { return (1 - t) * a + t * b; }

// Where the line from a to b meets the edge, textures in perspective, colours those of a.
static GhwVertex2D Cross(const GhwVertex2D& a, const GhwVertex2D& b, const ClipEdge& edge) {
    // Called only when one end is kept and the other is not, so for ordinary numbers the divisor
    // is not zero.
    float t = (edge.at - a.*edge.axis) / (b.*edge.axis - a.*edge.axis);
    GhwVertex2D v = a;
    v.x = Mix(a.x, b.x, t);
    v.y = Mix(a.y, b.y, t);
    v.z = Mix(a.z, b.z, t);
    v.rhw = Mix(a.rhw, b.rhw, t);
    // On the screen not u but u times rhw is linear, so the products are mixed and divided by the
    // new rhw. Halfway between u 0 at rhw 1 and u 1 at rhw 0.5 this gives 0.25 / 0.75, a third.
    for (auto coordinate : {&GhwVertex2D::u0, &GhwVertex2D::v0, &GhwVertex2D::u1, &GhwVertex2D::v1})
        v.*coordinate = Mix(a.*coordinate * a.rhw, b.*coordinate * b.rhw, t) / v.rhw;
    // Mixing may round to a hair outside; the exact value passes Keeps for this edge.
    v.*edge.axis = edge.at;
    return v;
}

// Walks the polygon's sides and hands over each corner that it has on the inner side of the edge: one of its own, by
// number, or a crossing of the side between two.
template <typename Vertex, typename Own, typename Crossing>
static void WalkSides(int count, const ClipEdge& edge, Vertex vertex, Own own, Crossing crossing) {
    for (int i = 0, previous = count - 1; i < count; previous = i++) {
        bool inside = edge.Keeps(vertex(i));
        // The crossing comes before the corner, which preserves the winding. With corners 0 and 1
        // inside and 2 outside the order is crossing 2-0, corner 0, corner 1, crossing 1-2.
        if (inside != edge.Keeps(vertex(previous))) crossing(previous, i);
        if (inside) own(i);
    }
}

void Ghw::SetClipRect(const GhwRectF& rect) { clip.window = rect; }
void Ghw::SetClipBounds(float left, float top, float right, float bottom) { clip.window = {left, top, right, bottom}; }

static std::array<ClipEdge, 4> WindowEdges() {
    return {{{&GhwVertex2D::x, clip.window.left, true},
             {&GhwVertex2D::x, clip.window.right, false},
             {&GhwVertex2D::y, clip.window.top, true},
             {&GhwVertex2D::y, clip.window.bottom, false}}};
}

// The polygon while it is cut: its corners by number, and the vertices that they name. A triangle has at most 7 corners
// after four edges; one whose places are no numbers can seem to have up to 13.
struct Cutting {
    std::array<GhwVertex2D, 32> vertices;
    std::array<uint16_t, 16> corners;
    int vertexCount = 0, cornerCount = 0;
    const GhwVertex2D& Corner(int i) const { return vertices[corners[static_cast<size_t>(i)]]; }
};

static void Cut(Cutting* polygon, const ClipEdge& edge) {
    std::array<uint16_t, 16> rest;
    size_t count = 0;
    WalkSides(
        polygon->cornerCount, edge, [&](int i) -> auto& { return polygon->Corner(i); },
        [&](int i) { rest[count++] = polygon->corners[static_cast<size_t>(i)]; },
        [&](int a, int b) {
            // Vertices are only appended, so numbers 0 to 2 go on meaning the triangle's own
            // corners, as ClipTriangle2D expects.
            auto made = static_cast<uint16_t>(polygon->vertexCount++);
            polygon->vertices[made] = Cross(polygon->Corner(a), polygon->Corner(b), edge);
            rest[count++] = made;
        });
    polygon->corners = rest;
    polygon->cornerCount = static_cast<int>(count);
}

// The same place and texture, bit for bit.
static bool SameCorner(const GhwVertex2D& a, const GhwVertex2D& b) {
    // Comparing bits keeps 0 and -0 apart and lets a NaN match itself. Fields left out, such as
    // rhw, do not hinder a match.
    for (auto field : {&GhwVertex2D::x, &GhwVertex2D::y, &GhwVertex2D::u0, &GhwVertex2D::v0, &GhwVertex2D::z})
        if (std::bit_cast<uint32_t>(a.*field) != std::bit_cast<uint32_t>(b.*field)) return false;
    return true;
}

// Returns the number of corners in out: 3 when the triangle lies inside, 0 when nothing is left, 7
// at most. The caller provides room for 7 indices and for as many new vertices behind
// *vertexCount.
int Ghw::ClipTriangle2D(GhwVertex2D* vertices, int* vertexCount, const uint16_t triangle[3], uint16_t* out,
                        int firstVertex) {
    auto edges = WindowEdges();
    bool inside = std::all_of(edges.begin(), edges.end(), [&](const ClipEdge& edge) {
        return std::all_of(triangle, triangle + 3, [&](uint16_t index) { return edge.Keeps(vertices[index]); });
    });
    if (inside) {
        std::copy_n(triangle, 3, out);
        return 3;
    }

    Cutting polygon;
    for (uint16_t i = 0; i < 3; ++i) {
        polygon.vertices[i] = vertices[triangle[i]];
        polygon.corners[i] = i;
    }
    polygon.vertexCount = polygon.cornerCount = 3;
    for (const ClipEdge& edge : edges) Cut(&polygon, edge);

    int count = std::min(polygon.cornerCount, 7);
    for (int i = 0; i < count; ++i) {
        uint16_t index = polygon.corners[static_cast<size_t>(i)];
        if (index < 3) {
            out[i] = triangle[index];
            continue;
        }
        const GhwVertex2D& corner = polygon.Corner(i);
        GhwVertex2D* end = vertices + *vertexCount;
        // A corner that was already appended since firstVertex is used again instead of being
        // stored twice.
        GhwVertex2D* same = std::find_if(vertices + firstVertex, end, [&](auto& v) { return SameCorner(v, corner); });
        if (same == end) vertices[(*vertexCount)++] = corner;
        out[i] = static_cast<uint16_t>(same - vertices);
    }
    return count;
}

// Five corners give 0-1-2, 0-2-3 and 0-3-4: nine indices are written, but the result counts
// triangles, 3. Fewer than three corners write nothing.
int Ghw::FanToTriangleList(const uint16_t* fan, uint16_t* out, int count) {
    for (int i = 1; i + 1 < count; ++i) {
        *out++ = fan[0];
        *out++ = fan[i];
        *out++ = fan[i + 1];
    }
    return std::max(count - 2, 0);
}

// Unlike in Cross, texture coordinates are mixed without rhw. The input is still read while the
// output is written, so the two must not overlap; a convex polygon can come out one corner longer.
static int ClipPolygonZ(int count, const GhwVertex2D* in, GhwVertex2D* out, const ClipEdge& plane) {
    GhwVertex2D* next = out;
    WalkSides(
        count, plane, [&](int i) -> const GhwVertex2D& { return in[i]; }, [&](int i) { *next++ = in[i]; },
        [&](int from, int to) {
            const GhwVertex2D &a = in[from], &b = in[to];
            float t = (plane.at - a.z) / (b.z - a.z);
            GhwVertex2D v = a;
            for (auto field : {&GhwVertex2D::x, &GhwVertex2D::y, &GhwVertex2D::rhw, &GhwVertex2D::u0, &GhwVertex2D::v0})
                v.*field = Mix(a.*field, b.*field, t);
            v.z = plane.at;
            *next++ = v;
        });
    return static_cast<int>(next - out);
}

int Ghw::ClipPolygonZMin(int count, const GhwVertex2D* in, GhwVertex2D* out, float plane) {
    return ClipPolygonZ(count, in, out, {&GhwVertex2D::z, plane, true});
}
int Ghw::ClipPolygonZMax(int count, const GhwVertex2D* in, GhwVertex2D* out, float plane) {
    return ClipPolygonZ(count, in, out, {&GhwVertex2D::z, plane, false});
}

// At the top edge the first point keeps its fraction of a pixel: its x moves by whole ones.
static int ClipLine(GhwPointF* a, GhwPointF* b, const GhwRectF& window) {
    struct {
        float GhwPointF::*axis;
        float GhwPointF::*other;
        float at;
        bool keepAbove, wholeSteps;
    } edges[] = {
        {&GhwPointF::x, &GhwPointF::y, window.left, true, false},
        {&GhwPointF::x, &GhwPointF::y, window.right, false, false},
        {&GhwPointF::y, &GhwPointF::x, window.top, true, true},
        {&GhwPointF::y, &GhwPointF::x, window.bottom, false, false},
    };
    // Later edges work on ends that earlier ones have moved. So a line passing outside a window
    // corner can still be rejected, with its ends already changed.
    for (const auto& edge : edges) {
        auto isOutside = [&](const GhwPointF& p) {
            return edge.keepAbove ? p.*edge.axis < edge.at : p.*edge.axis > edge.at;
        };
        bool outsideA = isOutside(*a), outsideB = isOutside(*b);
        if (outsideA && outsideB) return -1;
        if (!outsideA && !outsideB) continue;
        GhwPointF *moved = outsideA ? a : b, *kept = outsideA ? b : a;
        // Exactly one end is outside here. With the left edge at 0, a line from (-10, 50) to (10,
        // 70) steps 20 * 10 / 20 = 10, and its first point becomes (0, 60).
        float step = (kept->*edge.other - moved->*edge.other) * (edge.at - moved->*edge.axis) /
                     (kept->*edge.axis - moved->*edge.axis);
        moved->*edge.other += edge.wholeSteps && outsideA ? std::trunc(step) : step;
        moved->*edge.axis = edge.at;
    }
    return 0;
}

int Ghw::ClipLine2D(GhwPointF* a, GhwPointF* b) { return ClipLine(a, b, clip.window); }

void Ghw::SetQuadMap(GhwPointF topLeft, GhwPointF topRight, GhwPointF bottomRight, GhwPointF bottomLeft) {
    auto minus = [](GhwPointF a, GhwPointF b) { return GhwPointF{a.x - b.x, a.y - b.y}; };
    clip.corner = topLeft;
    clip.alongS = minus(topRight, topLeft);
    clip.alongT = minus(bottomLeft, topLeft);
    // What the two sides leave unexplained of the fourth corner; zero for a parallelogram. Corners
    // (0, 0), (10, 0), (12, 8), (0, 8) give (2, 0), so the far corner's x is 10 + 0 + 2 = 12.
    clip.alongBoth = minus(minus(bottomRight, bottomLeft), clip.alongS);
    // A new map opens the full range again, so SetQuadMapBounds has to come after it.
    clip.source = {0, 0, 65536, 65536};
}

void Ghw::SetQuadMapBounds(int left, int top, int right, int bottom) {
    clip.source = {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right),
                   static_cast<float>(bottom)};
}

// The source range does not limit this: coordinates beyond it are mapped as well.
GhwPointF Ghw::MapQuadPoint(float s, float t) {
    s *= QUAD_SCALE;
    t *= QUAD_SCALE;
    return {clip.corner.x + s * clip.alongS.x + t * clip.alongT.x + s * t * clip.alongBoth.x,
            clip.corner.y + s * clip.alongS.y + t * clip.alongT.y + s * t * clip.alongBoth.y};
}

GhwPoint Ghw::MapQuadPointInt(int s, int t) {
    GhwPointF p = MapQuadPoint(static_cast<float>(s), static_cast<float>(t));
    return {static_cast<int32_t>(p.x), static_cast<int32_t>(p.y)};
}

int Ghw::ClipQuadLine(float* s0, float* t0, float* s1, float* t1) {
    GhwPointF a{*s0, *t0}, b{*s1, *t1};
    int result = ClipLine(&a, &b, clip.source);
    *s0 = a.x, *t0 = a.y, *s1 = b.x, *t1 = b.y;
    // The ends are still in quad coordinates and have been written back even when the result is
    // -1.
    return result;
}

// Only the ends are mapped, so a slanting line stays straight where the quad's map would bend it.
// On -1 the outputs are untouched.
int Ghw::MapQuadLine(int s0, int t0, int s1, int t1, GhwPointF* a, GhwPointF* b) {
    GhwPointF from{static_cast<float>(s0), static_cast<float>(t0)}, to{static_cast<float>(s1), static_cast<float>(t1)};
    if (ClipLine(&from, &to, clip.source) != 0) return -1;
    *a = MapQuadPoint(from.x, from.y);
    *b = MapQuadPoint(to.x, to.y);
    return 0;
}
