#include "hud/map/batch.h"
#include "gfx/image/tiledimage.h"
#include "worldrender/terrain/draw/map.h"
#include <utility>

MapCanvas hud_Map;

static constexpr float DEPTH = 0.5f;   // behind the mask, before the disc
static constexpr size_t BATCH_VERTICES = 512;

struct Batch {
    std::vector<GhwVertex2D> vertices;
    std::vector<uint16_t> indices;   // of triangles; lines have none
    GMaterial* material = nullptr;   // null: plain colours

    void Flush() {
        if (vertices.empty()) return;
        uint32_t mode = hud_Map.masked ? MODE_NO_CULL | MODE_NO_DEPTH_WRITE : HUD_OVER_ALL;
        Ghw::SelectMaterial(material ? material : Ghw::GetDefaultMaterial(MATERIAL_BLENDED), mode);
        int count = static_cast<int>(vertices.size());
        if (indices.empty())
            Ghw::DrawPrimitive(PT_LINELIST, vertices.data(), count);
        else
            Ghw::DrawIndexedPrimitive(PT_TRIANGLELIST, vertices.data(), count, indices.data(),
                                      static_cast<int>(indices.size()));
        vertices.clear();
        indices.clear();
    }
    void FlushIfFull() {
        if (vertices.size() >= BATCH_VERTICES) Flush();
    }
    void Add(GhwPointF at, uint32_t colour, float u = 0, float v = 0) {
        vertices.push_back(hud_Vertex(at.x, at.y, colour, DEPTH, u, v));
    }
};
static Batch triangles, lines, icons;

GhwPointF hud_MapPoint(FixedVec world) {
    Vec3 p = polytrn_MapPoint(world);
    return {p.x, p.y};
}

bool hud_IsOnMap(GhwPointF p, float margin) {
    const GhwRectF& box = hud_Map.box;
    return p.x >= box.left - margin && p.x <= box.right + margin && p.y >= box.top - margin &&
           p.y <= box.bottom + margin;
}

void hud_AddMapIcon(GhwPointF middle, float halfWidth, float halfDepth, Angle turn, uint32_t colour, int frame) {
    const GImage* strip = hud_Textures.map_icons;
    if (!strip || strip->tilesAcross != 1 || frame < 0 || (frame + 1) * strip->frameHeight > strip->height) return;
    int first = frame * strip->frameHeight, tileHeight = strip->tiles[0].height;
    const GImageTile& tile = strip->tiles[first / tileHeight];
    if (icons.material != tile.material) icons.Flush();
    icons.material = tile.material;

    float right = static_cast<float>(tile.usedWidth) / static_cast<float>(tile.width);
    float top = static_cast<float>(first % tileHeight) / static_cast<float>(tileHeight);
    float bottom = top + static_cast<float>(strip->frameHeight) / static_cast<float>(tileHeight);
    float c = static_cast<float>(math_Cos(turn)) / MATRIX_ONE, s = static_cast<float>(math_Sin(turn)) / MATRIX_ONE;
    for (int corner : {0, 1, 2, 2, 1, 3})
        icons.indices.push_back(static_cast<uint16_t>(static_cast<int>(icons.vertices.size()) + corner));
    for (bool lower : {false, true})
        for (bool atRight : {false, true}) {
            float x = atRight ? halfWidth : -halfWidth, y = lower ? halfDepth : -halfDepth;
            icons.Add({middle.x + x * c - y * s, middle.y + x * s + y * c}, colour, atRight ? right : 0,
                      lower ? bottom : top);
        }
    icons.FlushIfFull();
}

void hud_AddMapLine(GhwPointF from, GhwPointF to, uint32_t colour) {
    lines.Add(from, colour);
    lines.Add(to, colour);
    if (lines.vertices.size() < BATCH_VERTICES) return;
    triangles.Flush();   // outlines lie on their roofs
    lines.Flush();
}

void hud_AddMapTriangles(std::span<const GhwPointF> corners, uint32_t colour) {
    for (GhwPointF corner : corners) {
        triangles.indices.push_back(static_cast<uint16_t>(triangles.vertices.size()));
        triangles.Add(corner, colour);
        if (triangles.indices.size() % 3 == 0) triangles.FlushIfFull();
    }
}

void hud_AddMapRing(GhwPointF middle, float radius, uint32_t colour, uint32_t fill) {
    scr_AddRing({middle.x, middle.y, DEPTH, radius, /*width=*/1, fill, colour}, &triangles.vertices,
                &triangles.indices);
    triangles.FlushIfFull();
}

void hud_FlushMapBatch() {
    triangles.Flush();
    lines.Flush();
    icons.Flush();
}

void hud_DrawMapText(GhwPointF top, const std::string& text, uint32_t colour, const FontHandle& font) {
    if (text.empty() || !hud_IsOnMap(top, 0)) return;
    hud_FlushMapBatch();
    font_SetDepth(DEPTH);
    font_DrawTextCentredAlpha(font, static_cast<int>(top.x), static_cast<int>(top.y), text.c_str(), colour,
                              hud_Map.masked ? uint32_t{FONT_DEPTH} : 0);
}

void hud_DrawMapName(GhwPointF top, const std::string& text, uint32_t colour, const FontHandle& font) {
    constexpr int MOST_LINES = 8;   // farther away nobody would know whose it is
    if (text.empty() || !hud_IsOnMap(top, 0)) return;
    int x = static_cast<int>(top.x), y = static_cast<int>(top.y);
    int half = font_TextWidth(text.c_str(), font) / 2, height = font_CharHeight('A', font);
    ScreenRect place = {x - half, y, x + half, y + height};
    hud_MakeRoom(&place, LABEL_MOVES_DOWN, &hud_Map.names);
    if (place.top - y < MOST_LINES * height)
        hud_DrawMapText({top.x, static_cast<float>(place.top)}, text, colour, font);
}

void hud_DrawMapSquare(GhwPointF middle, float halfSize, float turns, uint32_t colour, int frame) {
    bool masked = std::exchange(hud_Map.masked, false);
    auto turn = static_cast<Angle>(static_cast<int64_t>(turns * 0x1p32f));
    hud_AddMapIcon(middle, halfSize, halfSize, turn, hud_Opaque(colour), frame);
    icons.Flush();
    hud_Map.masked = masked;
}
