#include "worldrender/terrain/draw/map.h"
#include "gfx/clip2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "world/env/environment.h"
#include "world/terrain/locate.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include <algorithm>
#include <cmath>

static struct {
    FixedVec centre;
    int screenX = 0, screenY = 0;
    float scale = 1, sine = 0, cosine = 1;
} map;

Vec3 polytrn_MapPointFromWorld(const FixedVec& world, float cosine, float sine) {
    float dx = polytrn_MapDistance(world.x - map.centre.x), dy = -polytrn_MapDistance(world.y - map.centre.y);
    return {dx * cosine - dy * sine + static_cast<float>(map.screenX),
            dy * cosine + dx * sine + static_cast<float>(map.screenY), polytrn_MapDistance(world.z)};
}
Vec3 polytrn_MapPoint(const FixedVec& world) { return polytrn_MapPointFromWorld(world, map.cosine, map.sine); }
float polytrn_MapDistance(Fixed distance) { return math_ToFloat(distance) / map.scale; }

static void DrawClipped(const GhwVertex2D (&corners)[4], GMaterial* material, uint32_t flags) {
    if (!material) return;
    Ghw::SelectMaterial(material, flags);
    static constexpr uint16_t TRIANGLES[2][3] = {{0, 1, 2}, {2, 1, 3}};
    for (const auto& triangle : TRIANGLES) {
        GhwVertex2D vertices[4 + 7];
        uint16_t fan[7], list[15];
        int count = 4;
        std::copy(corners, corners + 4, vertices);
        int left = Ghw::ClipTriangle2D(vertices, &count, triangle, fan, 0);
        if (left)
            Ghw::DrawIndexedPrimitive(PT_TRIANGLELIST, vertices, count, list,
                                      3 * Ghw::FanToTriangleList(fan, list, left));
    }
}

static void DrawSector(int column, int row, const MapTerrain& m, uint32_t flags) {
    int block = ground_BlockAt(column, row);
    GhwVertex2D corners[4];
    for (int i = 0; i < 4; ++i) {
        float u = static_cast<float>(i & 1), v = static_cast<float>(i >> 1);
        Vec3 p = polytrn_MapPoint({(column + (i & 1)) * SECTOR_SIZE, -(row + (i >> 1)) * SECTOR_SIZE, 0});
        if (!block) u = v = 0;   // open sea looks like the corner of the first block
        corners[i] = {p.x, p.y, 0.99f, 1, 0xff000000 | m.colour, 0, u, v, u, v};
    }
    DrawClipped(corners, polytrn_Textures.maps[std::max(block - 1, 0)], flags);

    int level = std::min(envState.waterLevel >> 16, 254);
    if (!m.water || level <= 0) return;
    for (GhwVertex2D& c : corners) {   // one picture of depths serves all blocks, with a texel between them
        c.u0 = c.u0 * 0.49609375f + (block > 2 ? 0.5078125f : 0);
        c.v0 = c.v0 * 0.49609375f + (block == 2 || block == 4 ? 0.5078125f : 0);
        c.diffuse = static_cast<uint32_t>(level + 1) << 24 | 0x003f7f;
    }
    DrawClipped(corners, polytrn_Textures.mapDepths, flags);
}

void polytrn_DrawMapTerrain(const MapTerrain& m) {
    float width = m.screen.right - m.screen.left, height = m.screen.bottom - m.screen.top;
    float angle = static_cast<float>((m.heading - 0x40000000) >> 16) * (6.2831853f / 65536);
    map = {m.centre,
           static_cast<int>(m.screen.left + width / 2),
           static_cast<int>(m.screen.top + height / 2),
           m.scale,
           std::sin(angle),
           std::cos(angle)};
    if (!polytrn_Textures.Ready()) return;

    Ghw::SetClipRect(m.screen);
    uint32_t flags =
        MODE_NO_LIGHTING | (m.hud ? MODE_NO_CULL | MODE_NO_DEPTH_WRITE : MODE_NO_CULL | MODE_NO_DEPTH_TEST);
    int64_t reach = static_cast<int64_t>(0.8 * m.scale * std::hypot(width, height) * 65536);
    auto sector = [](int64_t place) { return static_cast<int>(std::clamp<int64_t>(place >> 25, -64, 63)); };
    for (int row = sector(-int64_t{m.centre.y} - reach); row <= sector(-int64_t{m.centre.y} + reach); ++row)
        for (int column = sector(m.centre.x - reach); column <= sector(m.centre.x + reach); ++column)
            DrawSector(column, row, m, flags);
}
