/*
 * Turns lists of points into ribbons in world space and draws them at once, keeping no vertices
 * between frames. Both passes and the free point lists go through DrawRibbon, which selects a
 * material, makes a row across the ribbon at each point but the newest, and joins the rows to
 * triangles. A row is two vertices wide for plain trails and four for smoke. trail_LoadGfx must
 * have run before smoke or shimmer can show, as without their materials these ribbons are skipped;
 * plain ones use a default material.
 */
#include "worldrender/effects/trails/ribbons.h"
#include "game/ticks.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "gfx/variants/variants.h"
#include "world/env/environment.h"
#include "worldrender/effects/stages.h"
#include "worldrender/effects/trails/presets.h"
#include <algorithm>
#include <cmath>

static constexpr int SMOKE_SLOT = 1;         // of Ghw::textureSlots
static constexpr size_t FEWEST_POINTS = 3;   // the newest only gives a direction, and one row is no ribbon

enum RibbonPass { REGULAR_PASS, SECOND_PASS };

static struct {
    GTexture* texture;   // white; the smoke is in its alpha
    GMaterial *smoke, *added_smoke, *shimmer;
} looks;

// --- Materials

// The texture twice, at two scales that drift against each other.
static GMaterial* CreateSmoke(int32_t dest, StageFormula color, int32_t thickening) {
    // The first stage makes the colour, which the second keeps. The alphas of both texture layers
    // are multiplied, which would leave the smoke too thin, so `thickening` scales the result:
    // with 0.5 in both layers, 0.25 becomes 0.5 at MODULATE2X.
    GhwStageSetup setup{
        2,
        {BLEND_SRCALPHA, dest, /*on=*/1},
        {stage_Make(color, STAGE_TEXTURED), stage_Make(STAGE_KEEP, {thickening, TA_TEXTURE, TA_CURRENT})}};
    return Ghw::CreateCustomMaterial2(looks.texture, looks.texture, &setup, MODE_FOG);
}

void trail_LoadGfx() {
    trail_UnloadGfx();
    if (!Ghw::GetDevice()) return;
    looks.texture = gsys_LoadTextureMask("smoktest.pcx", /*variant=*/0, TEX_MIPPED);
    // Ordinary smoke covers what is behind it and is tinted by the texture factor, the outdoor
    // light. Added smoke ignores that light and only brightens; its fourfold colour turns a
    // channel of 0x20 into 0x80.
    looks.smoke = CreateSmoke(BLEND_INVSRCALPHA, {TOP_MODULATE2X, TA_DIFFUSE, TA_TFACTOR}, TOP_MODULATE2X);
    looks.added_smoke = CreateSmoke(BLEND_ONE, {TOP_MODULATE4X, TA_DIFFUSE, TA_TEXTURE}, TOP_MODULATE4X);

    // Only the alpha of the vertices counts here: the second stage replaces their colour with the
    // scene's copy, looked up at the vertex's projected position.
    GhwStageSetup setup{2,
                        {BLEND_SRCALPHA, BLEND_INVSRCALPHA, /*on=*/1},
                        {stage_Make(STAGE_DIFFUSE, STAGE_TEXTURED), stage_Make(STAGE_TEXTURE, STAGE_KEEP)}};
    looks.shimmer = Ghw::CreateCustomSlotMaterial(SMOKE_SLOT, SCENE_COPY_SLOT, 0, 0, &setup, /*mode=*/0);
    looks.shimmer->SetTexCoordGen(1, Ghw::COORDS_POSITION_PROJECTED, SCENE_COPY_MATRIX);
}

void trail_UnloadGfx() {
    for (GMaterial* material : {looks.smoke, looks.added_smoke, looks.shimmer}) Ghw::FreeMaterial(material);
    Ghw::FreeTexture(looks.texture);
    // Cleared, so that drawing after an unload finds no smoke materials, and a second unload has
    // nothing left to free.
    looks = {};
}

// False: there is none.
static bool SelectMaterial(const TrailPreset& preset, RibbonPass pass) {
    GMaterial* material = Ghw::GetDefaultMaterial(MATERIAL_ADDED);
    if (preset.material == TRAIL_SMOKY) material = looks.smoke;
    if (preset.material == TRAIL_SMOKY_ADDED) material = looks.added_smoke;
    // Comes last because the second pass overrides whatever material the preset names.
    if (pass == SECOND_PASS) material = looks.shimmer;
    if (!material) return false;
    Ghw::textureSlots[SMOKE_SLOT] = looks.texture;
    Ghw::SetTextureFactor(envState.OutDoor);   // or smoke would shine at night
    // Added light has to fade to black with distance; fading to the fog's colour would add that
    // colour to the picture.
    Ghw::SetFogMode(pass == REGULAR_PASS && preset.fogs_to_black ? FOG_TO_BLACK : FOG_TO_SCENE);
    uint32_t fog = pass == REGULAR_PASS ? uint32_t{MODE_FOG} : 0;   // the scene's copy is fogged already
    Ghw::SelectMaterial(material, MODE_NO_DEPTH_WRITE | MODE_NO_CULL | MODE_NO_LIGHTING | fog);
    // The vertices are in world space already.
    gsys_SetWorldMatrix(math_FloatIdentity());
    return true;
}

// --- Ribbons

struct RibbonRow {
    Vec3 centre, side;   // `side` has the length 1
    float width;         // to each side
    // The point's own factor, without the minimum that MakeRow sets for far ribbons, so texture
    // coordinates made from it don't change with the distance.
    float width_factor;
    float head_on;   // 1 when it flies at the camera, -1 away from it
    uint32_t color;
};

// Raises low alphas most and keeps the colour: 16 becomes 47, 128 becomes 224, 255 stays. Even 0
// becomes 2.
static uint32_t Thickened(uint32_t color) {
    uint32_t clear = 255 - (color >> 24);
    return (255 - (clear * clear * clear >> 16)) << 24 | (color & 0xFFFFFF);
}

// Needs a point after `i`, which gives the direction of flight.
static RibbonRow MakeRow(std::span<const TrailPoint> points, size_t i, int age, const TrailPreset& preset,
                         RibbonPass pass) {
    constexpr float LEAST_WIDTH = 0.0012f;   // of half the picture's width: a far tracer stays about a pixel wide
    constexpr float SHIMMER_WIDENING = 1.2f;
    RibbonRow row{.centre = math_FixedToFloatVec(points[i].position), .width_factor = points[i].width_factor};
    Vec3 fromEye = row.centre - gsys_CameraPosition(), forward = math_GetMatrixForward(gsys_Camera.viewInverse);
    Vec3 sight = math_Normalize(fromEye),
         along = math_Normalize(math_FixedToFloatVec(points[i + 1].position) - row.centre);
    Vec3 side = math_Cross(along, sight);
    // Takes out the part along the camera's forward axis, so that the row lies parallel to the
    // picture.
    row.side = math_Normalize(side - forward * math_Dot(side, forward));
    row.head_on = -math_Dot(along, sight);

    // Age counts back from the newest point. With 5 points and an age of 2, row 0 is 6 ticks old
    // and row 3, the last, is 3. Ages beyond a list take its last entry.
    size_t rowAge = points.size() - 1 - i + static_cast<size_t>(age);
    // Half the picture spans distance / m[0][0] at that distance, so the minimum grows as the
    // ribbon recedes. With m[0][0] = 1, a tracer 0.02 wide is widened from about 17 metres on.
    row.width = std::max(preset.widths[std::min(rowAge, preset.widths.size() - 1)] * row.width_factor,
                         math_Length(fromEye) * LEAST_WIDTH / gsys_Camera.projection.m[0][0]);
    row.color = i == 0 ? preset.end_color : preset.colors[std::min(rowAge, preset.colors.size() - 1)];
    if (pass == SECOND_PASS) {
        row.width *= SHIMMER_WIDENING;
        row.color = Thickened(row.color);
    }
    return row;
}

static C4fxVertex VertexAcross(const RibbonRow& row, float across, uint32_t color) {
    Vec3 at = row.centre + row.side * (row.width * across);
    return {at.x, at.y, at.z, color};
}

static void AddSmokeRow(std::vector<C4fxVertex>* vertices, const RibbonRow& row, float number,
                        const TrailPreset& preset) {
    constexpr float CORE = 0.4f;   // of the width; beyond it the colour runs out
    constexpr double SCROLL_PER_SECOND = 0.4;
    double seconds = game_StepTicks / TICKS_PER_REAL_SECOND;   // stands still in a pause
    // Wrapping at 1 is a shift by one whole texture, so no jump shows, and the float stays precise
    // in a long mission. At scroll 1 the texture moves 0.4 of its length per second, for the laser
    // 0.04.
    auto scroll = static_cast<float>(std::fmod(seconds * SCROLL_PER_SECOND * preset.scroll, 1));
    float u0 = preset.scale_u * 0.3f * number + row.width_factor * 0.1f + scroll;
    float u1 = preset.scale_u * 0.11f * number + scroll;
    // The even power loses the sign, which copysign puts back. It matters only near the ends: 0.1
    // at a head_on of 1, but 0.006 at 0.5.
    float bulge = std::copysign(0.1f * std::pow(row.head_on, 4.0f), row.head_on);   // seen from an end, it looks round
    for (float across : {1.0f, CORE, -CORE, -1.0f}) {
        // The exact comparison holds because `across` comes from the same constant.
        bool core = std::abs(across) == CORE;
        C4fxVertex vertex = VertexAcross(row, across, core ? row.color : preset.end_color);
        vertex.u0 = core ? u0 + bulge : u0;
        // The first layer follows the real width, so its grain keeps its size as the smoke
        // spreads. The second follows the factor alone and is stretched with it, which makes the
        // layers differ.
        vertex.v0 = -across * row.width * 0.2f * preset.scale_v;
        vertex.u1 = u1;
        vertex.v1 = -across * row.width_factor * 0.2f * preset.scale_v;
        vertices->push_back(vertex);
    }
}

static void DrawSmoke(const std::vector<C4fxVertex>& vertices) {
    // Three quads, each of two triangles, between the four vertices of one row and those of the
    // next. The last row only closes the one before: 3 rows give 12 vertices and 36 indices.
    static constexpr size_t BETWEEN_ROWS[] = {0, 1, 4, 1, 5, 4, 1, 2, 5, 2, 6, 5, 2, 3, 6, 3, 7, 6};
    std::vector<uint16_t> indices;
    for (size_t first = 0; first + 4 < vertices.size(); first += 4)
        for (size_t corner : BETWEEN_ROWS) indices.push_back(static_cast<uint16_t>(first + corner));
    c4fx_DrawIndexed(PT_TRIANGLELIST, vertices.data(), static_cast<int>(vertices.size()), indices.data(),
                     static_cast<int>(indices.size()));
}

static void DrawRibbon(std::span<const TrailPoint> points, int age, const TrailPreset& preset, RibbonPass pass) {
    // SelectMaterial stands last because it changes the render state, which a ribbon that is too
    // short must leave alone.
    if (points.size() < FEWEST_POINTS || !Ghw::GetDevice() || !SelectMaterial(preset, pass)) return;
    std::vector<C4fxVertex> vertices;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        RibbonRow row = MakeRow(points, i, age, preset, pass);
        if (preset.smoke)
            AddSmokeRow(&vertices, row, static_cast<float>(i), preset);
        else
            vertices.insert(vertices.end(), {VertexAcross(row, 1, row.color), VertexAcross(row, -1, row.color)});
    }
    if (preset.smoke)
        DrawSmoke(vertices);
    else
        c4fx_DrawPrimitive(PT_TRIANGLESTRIP, vertices.data(), static_cast<int>(vertices.size()));
    // Other drawing expects the scene's fog, which a ribbon that fades to black has replaced.
    Ghw::SetFogMode(FOG_TO_SCENE);
}

// --- Passes

void trail_DrawPass(bool cameraBelow, WorldHalf half) {
    if (render_IsHalfUnderWater(cameraBelow, half)) return;
    for (const Trail& trail : trail_All())
        if (trail.in_use) DrawRibbon(trail.points, trail.age, *trail.preset, REGULAR_PASS);
}

void trail_DrawPoints(std::span<const TrailPoint> points, int type) {
    const TrailPreset& preset = trail_GetPreset(type);
    // Keeps the first points, so those at the new end are cut off.
    points = points.first(std::min(points.size(), preset.colors.size()));
    // The age is shifted so that the first point is as old as the type allows, however few there
    // are. For a type of 32 points, 10 points get an age of 22, and row 0 comes to 9 + 22 = 31.
    DrawRibbon(points, preset.Points() - static_cast<int>(points.size()), preset, REGULAR_PASS);
}

// `in_use` is tested first, since a free trail may have no preset.
static bool Shimmers(const Trail& trail) { return trail.in_use && trail.preset->distorts; }

// True also for a trail that is still too short, for which the pass then draws nothing.
bool trail_AnySecondPass() { return std::ranges::any_of(trail_All(), Shimmers); }

void trail_DrawSecondPass() {
    for (const Trail& trail : trail_All())
        if (Shimmers(trail)) DrawRibbon(trail.points, trail.age, *trail.preset, SECOND_PASS);
}
