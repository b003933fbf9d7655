#include "worldrender/env/water/water.h"
#include "core/math/random.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/target.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/frame/world.h"
#include "render/post/framefx.h"
#include "render/visible/sets.h"
#include "world/env/daytime.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/wakes/wakes.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/env/water/water_rows.h"
#include "worldrender/particles/services.h"
#include "worldrender/terrain/draw/view.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

static constexpr int WAVES = 128, TEXELS = WAVES * WAVES;   // the wave maps repeat after so many texels

// How the four ways to draw the surface combine and blend. Shaders read the waves' slopes in stage 0, the reflection
// in stage 2 and the waves' light in stage 3; stage 1 only carries coordinates.
enum Look { ABOVE, BELOW, GLITTER_ABOVE, GLITTER_BELOW, LOOKS };

static struct {
    uint8_t noise[TEXELS], sine[256], height[TEXELS];
    uint32_t light[TEXELS], slope[TEXELS];
    GTex2D* lightMap = nullptr;
    GTex2D* slopeMap = nullptr;
    GTexRT* reflection = nullptr;
    GMaterial* looks[LOOKS] = {};
    bool shaded = false;   // else the fixed function of water quality 1
    uint32_t phase = 0;
    uint32_t painted = UINT32_MAX;   // when the maps were, in pairs of ticks
} water;

GTexture* water_GetColourTexture() { return water.lightMap; }

// --- The waves: every texel swings with a speed and a start of its own.

static void MakeNoise() {
    int32_t values[TEXELS];
    for (int32_t& v : values) v = static_cast<int32_t>(2 * math_Random()) - 0x10000;
    auto [low, high] = std::minmax_element(std::begin(values), std::end(values));
    int32_t a = *low, b = *high;
    for (int i = 0; i < TEXELS; ++i)
        water.noise[i] = static_cast<uint8_t>((int64_t{values[i]} - a) * 256 / (b + ((b - a) >> 8) - a));
    for (int i = 0; i < 256; ++i)
        water.sine[i] =
            static_cast<uint8_t>(static_cast<int>(64 * std::sin(static_cast<float>(i) * 0.024543693f)) - 128);
}

static void UpdateMaps() {
    auto tick = static_cast<uint32_t>(game_WorldTicks);
    water.phase = tick * 0x3000000u;
    // Thirty times a second is as good as sixty to the eye.
    if (std::exchange(water.painted, tick / 2) == tick / 2) return;
    for (int i = 0; i < TEXELS; ++i)
        water.height[i] = water.sine[(water.noise[i] + (tick << (water.noise[i] & 1))) & 0xff];
    auto at = [](int row, int column) { return (row & (WAVES - 1)) * WAVES + (column & (WAVES - 1)); };
    for (int row = 0; row < WAVES; ++row)
        for (int column = 0; column < WAVES; ++column) {
            auto h = [&](int r, int c) { return int{water.height[at(row + r, column + c)]}; };
            int diagonal = h(-1, -1) + h(-1, 1) + h(1, -1) + h(1, 1),
                direct = h(0, 0) + h(-1, 0) + h(1, 0) + h(0, -1) + h(0, 1);
            int smooth = (diagonal * 3 + direct * 4) >> 5;
            auto light = static_cast<uint32_t>(std::max(0, 128 - std::abs(smooth - 128)));
            water.light[at(row, column)] = (255 - ((light * light >> 9) & 0xff)) << 24 | light * 0x10101;
        }
    Ghw::UpdateTexture(water.lightMap, water.light);
    if (!water.shaded) return;   // only the shader bends what it mirrors
    for (int row = 0; row < WAVES; ++row)
        for (int column = 0; column < WAVES; ++column) {
            auto l = [&](int r, int c) {
                return static_cast<int8_t>((water.light[at(row + r, column + c)] & 0xff) - 128);
            };
            auto slope = [](int difference) {
                int doubled = std::clamp(2 * std::clamp(difference, -128, 127), -128, 127);
                return static_cast<uint32_t>(doubled + 0x80) & 0xff;
            };
            water.slope[at(row, column)] = slope(l(0, 0) - l(0, -1)) << 16 | slope(l(0, 0) - l(-1, 0)) << 8 | 0xff;
        }
    Ghw::UpdateTexture(water.slopeMap, water.slope);
}

// --- Was the surface seen? Hills and walls hide it more often than not, and its mirror costs a view of the world.

struct SightFrame {
    GpuSightTestRef tests[4];   // of its views
    size_t used = 0;
    CameraFrustum camera{};
};
static struct {
    SightFrame frames[4];   // in turns: a slow device answers some frames late
    size_t now = 0;
} sight;

// A camera that jumps, turns fast or zooms may see what that frame did not.
static bool IsSameView(const CameraFrustum& a, const CameraFrustum& b) {
    constexpr float STEP = 1, TURN = 0.995f;   // metres; the cosine of six degrees
    Vec3 moved = math_FixedToFloatVec(a.view.pose.position) - math_FixedToFloatVec(b.view.pose.position);
    auto ahead = [](const CameraFrustum& c) { return math_GetMatrixForward(math_InvertFloatMatrix(c.viewMatrix)); };
    return math_Length(moved) < STEP && math_Dot(ahead(a), ahead(b)) > TURN && a.view.fov == b.view.fov;
}

// Nothing while the device is still drawing the frame.
static std::optional<bool> WasSeenIn(const SightFrame& frame) {
    if (frame.used == 0 || frame.used > std::size(frame.tests)) return true;
    for (size_t i = 0; i < frame.used; ++i) {
        bool seen = true;
        if (frame.tests[i] && frame.tests[i]->Poll(&seen) != GPU_OK) return {};
        if (seen) return true;
    }
    return false;
}

// By the newest frame that is finished. Begins the next.
static bool WasHidden(const CameraFrustum& camera) {
    constexpr size_t FRAMES = std::size(sight.frames);
    std::optional<bool> seen;
    bool sameView = false;
    for (size_t back = 0; back < FRAMES && !seen; ++back) {
        const SightFrame& frame = sight.frames[(sight.now + FRAMES - back) % FRAMES];
        seen = WasSeenIn(frame);
        sameView = IsSameView(camera, frame.camera);
    }
    sight.now = (sight.now + 1) % FRAMES;
    sight.frames[sight.now].used = 0;
    sight.frames[sight.now].camera = camera;
    return sameView && !seen.value_or(true);
}

static GpuSightTest* NextSightTest() {
    SightFrame& frame = sight.frames[sight.now];
    if (frame.used++ >= std::size(frame.tests)) return nullptr;
    GpuSightTestRef& test = frame.tests[frame.used - 1];
    if (!test) Ghw::GetDevice()->CreateSightTest(&test);
    return test.get();
}

// --- The mirror's age: without a card it serves two frames, and the second looks up where the first saw a place.
// Nobody sees waves mirror the world sixty times a second, but its picture takes a tenth of the frame.

static struct {
    CameraFrustum camera{};   // that it was painted for
    Mat4 frameView{};         // of the frame's camera
    bool fresh = false;
} mirror;

static bool IsUnderWater(const CameraFrustum& c) { return c.view.pose.position.z <= envState.waterLevel; }

static bool ServesAgain(const CameraFrustum& camera) {
    mirror.frameView = camera.viewMatrix;
    mirror.fresh = !(mirror.fresh && Ghw::IsSoftware() && IsSameView(camera, mirror.camera) &&
                     IsUnderWater(camera) == IsUnderWater(mirror.camera));
    if (mirror.fresh) mirror.camera = camera;
    return !mirror.fresh;
}

// Where the mirror shows what a place on the water reflects; 0 to 1, from the left and from below.
static std::array<float, 2> PlaceInMirror(const WaterView& view, Vec3 place) {
    Vec3 p = math_TransformFloat(view.view == mirror.frameView ? mirror.camera.viewMatrix : view.view, place);
    constexpr float NEAREST = 0.05f;   // metres: the camera may have passed it by now
    float scale = 0.5f / std::max(p.z, NEAREST);
    return {0.5f + scale * p.x * view.projection.m[0][0], 0.5f + scale * p.y * view.projection.m[1][1]};
}

// --- Resources

void water_CreateTargets() {
    water_FreeTargets();
    if (!Ghw::GetDevice()) return;
    int size = game_Video.water_quality > 2 ? 512 : 256;
    water.reflection = Ghw::CreateTarget(size, size);
    water.reflection->SetFlags(TEX_CLAMP);
}

void water_FreeTargets() {
    sight = {};
    mirror = {};
    if (!water.reflection) return;
    for (GMaterial* material : water.looks)
        if (material)
            std::replace(std::begin(material->texture), std::end(material->texture),
                         static_cast<GTexture*>(water.reflection), static_cast<GTexture*>(nullptr));
    Ghw::FreeTarget(water.reflection);
    water.reflection = nullptr;
}

// The second and third coordinates are a matrix's rows: how a wave's slope moves what is mirrored.
static constexpr const char* SURFACE_TEXT = R"(
vec4 pixel() {
    vec3 slope = bx2(texture(s0, coord[0].xy)).xyz;
    vec4 mirrored = texture(s2, vec2(dot(coord[1].xyz, slope), dot(coord[2].xyz, slope)));
    vec4 wave = texture(s3, coord[3].xy);
    vec4 seen = vec4(mirrored.rgb * diffuse.rgb * 2.0 * wave.rgb * 4.0 + specular.rgb, wave.a * diffuse.a * 2.0);
#ifdef GLITTER   // only what is bright remains
    float bright = dot(seen.rgb, vec3(0.25, 0.6, 0.15));
    seen.rgb *= clamp(bright * bright - 0.15, 0.0, 1.0);
#endif
    return seen;
}
)";

// What shines through from below the surface stands in its alpha: clear water near by, none far away.
static constexpr GhwBlend BLENDS[LOOKS] = {
    {BLEND_ONE, BLEND_SRCALPHA, 1}, {BLEND_ONE, BLEND_ZERO, 0}, {BLEND_ONE, BLEND_ONE, 1}, {BLEND_ONE, BLEND_ONE, 1}};

static GMaterial* CreateShaded(Look look) {
    GhwStageSetup setup{};
    setup.count = 4;
    setup.blend = BLENDS[look];
    bool glitter = look == GLITTER_ABOVE || look == GLITTER_BELOW;
    std::string text = std::string(glitter ? "#define GLITTER\n" : "") + SURFACE_TEXT;
    if (!Ghw::CreateShader(GpuShaderKind::Pixel, text, &setup.pixelShader, "water shader")) return nullptr;
    return Ghw::CreateCustomMaterial4(water.slopeMap, /*texture1=*/nullptr, water.reflection, water.lightMap, &setup,
                                      MODE_FOG);
}

static GMaterial* CreateFixed(Look look) {
    GhwStageSetup setup{};
    setup.count = 2;
    setup.blend = BLENDS[look];
    setup.stage[0] = {TOP_SELECTARG1, 0, TA_DIFFUSE, TA_CURRENT, TOP_MODULATE2X, 0, TA_TEXTURE, TA_DIFFUSE, 0};
    setup.stage[1] = {TOP_MODULATE2X, 0, TA_TEXTURE, TA_CURRENT, TOP_MODULATE2X, 0, TA_TEXTURE, TA_CURRENT, 0};
    return Ghw::CreateCustomMaterial2(water.reflection, water.lightMap, &setup, MODE_FOG | MODE_SPECULAR | MODE_CLAMP0);
}

void water_Load() {
    water_Free();
    if (!Ghw::GetDevice()) return;
    if (!water.reflection) water_CreateTargets();
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    water.shaded = game_Video.water_quality > 1 && caps.flags & CAPS_PIXEL_SHADERS;
    MakeNoise();
    constexpr uint32_t FLAGS = TEX_MIPPED;
    water.lightMap = Ghw::CreateTexture("w2a", water.light, PIXELS_A8R8G8B8, WAVES, WAVES, FLAGS);
    water.slopeMap = Ghw::CreateTexture("w2b", water.light, PIXELS_A8R8G8B8, WAVES, WAVES, FLAGS);
    for (int look = 0; look < (water.shaded ? LOOKS : GLITTER_ABOVE); ++look)
        water.looks[look] = water.shaded ? CreateShaded(static_cast<Look>(look)) : CreateFixed(static_cast<Look>(look));
}

void water_Free() {
    for (GMaterial*& material : water.looks) Ghw::FreeMaterial(material), material = nullptr;
    Ghw::FreeTexture(water.lightMap);
    Ghw::FreeTexture(water.slopeMap);
    water.lightMap = water.slopeMap = nullptr;
    water.painted = UINT32_MAX;
}

// --- The surface

struct WaterColours {
    uint32_t diffuse, specular;
};

static uint32_t Grey(int alpha, int grey) {
    return static_cast<uint32_t>(std::clamp(alpha, 0, 255)) << 24 |
           static_cast<uint32_t>(std::clamp(grey, 0, 255)) * 0x10101;
}

// Murky water shows its own colour, clear water its ground; both give way to the mirrored sky towards the horizon.
static WaterColours RowColours(const WaterRow& row, bool fromBelow, bool highlights, float fogDistance) {
    float clear = highlights ? 0.1f : fromBelow ? 1 : 1 - envState.waterMurk;
    float bright = 0.8f * clear + 0.2f, murk = 1 - clear, aside = 1 - row.facing;
    // A mission may give a fog distance of 0.
    int fog = static_cast<int>(255 * std::clamp(row.depth / std::max(fogDistance, 1.0f), 0.0f, 1.0f));
    int fade = 255 - fog * fog / 255;
    if (fromBelow && water.shaded) return {0xffffffff, static_cast<uint32_t>(255 - fog) << 24};
    if (!water.shaded) {   // its fog grows evenly, and from above never quite covers it
        int evenFog =
            static_cast<int>((fromBelow ? 255 : 229.5f) * row.depth) / std::max(static_cast<int>(fogDistance), 1);
        fade = std::clamp(255 - evenFog, 0, 255);
    }

    float dark = water.shaded ? 38.4f : 19.2f, light = water.shaded ? 192.0f : 96.0f;
    int grey = static_cast<int>(dark * bright + (light - dark) * bright * aside);
    // Fog lies before what shines through: without `fade` it would count twice, as a white band at the horizon.
    int through = static_cast<int>((water.shaded ? 229.5f : 255) * clear * row.facing) * fade / 255;
    auto own = static_cast<uint32_t>(128 * murk + 127 * murk * aside);
    uint32_t specular = static_cast<uint32_t>(fade) << 24;
    if (!highlights)
        for (int shift : {0, 8, 16}) specular |= ((envState.underwaterColour >> shift & 255) * own / 256) << shift;
    return {Grey(through, grey), specular};
}

// Vertex of the shaded surface: three sets of coordinates carry the lookup of the mirrored picture.
struct WaterVertex {
    float x, y, z, rhw;
    uint32_t diffuse, specular;
    float wave[2], across[3], down[3], light[2];
};
static_assert(sizeof(WaterVertex) == 64);
static constexpr uint32_t WATER_FORMAT = FVF_XYZRHW | FVF_DIFFUSE | FVF_SPECULAR | FVF_TEX4 | 1 << 18 | 1 << 20;

static WaterView CurrentView(GpuViewport* viewport) {
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.GetViewport(viewport);
    auto f = [](int v) { return static_cast<float>(v); };
    return {
        gpu.GetTransform(TS_VIEW), gpu.GetTransform(TS_PROJECTION),  f(viewport->x), f(viewport->y), f(viewport->width),
        f(viewport->height),       math_ToFloat(envState.waterLevel)};
}

// Neighbouring rows joined by triangles.
static void DrawRows(const void* vertices, int stride, int rows) {
    std::vector<uint16_t> indices;
    for (int row = 0; row + 1 < rows; ++row)
        for (int i : {0, 1, 3, 1, 4, 3, 1, 2, 4, 2, 5, 4}) indices.push_back(static_cast<uint16_t>(3 * row + i));
    Ghw::GetDevice()->DrawIndexedPrimitiveUP(PT_TRIANGLELIST, 0, 3 * rows, 4 * (rows - 1), indices.data(), vertices,
                                             stride);
}

// Does the ground stand out of the water all along a row? Sees every cell of 16 m that it crosses.
static bool IsDry(const WaterRow& row, float level) {
    constexpr float STEP = 8, MARGIN = 1;   // metres
    Vec3 way = row.point[2] - row.point[0];
    int steps = 1 + static_cast<int>(math_Length(way) / STEP);
    for (int i = 0; i <= steps; ++i) {
        Vec3 p = row.point[0] + way * (static_cast<float>(i) / static_cast<float>(steps));
        if (math_ToFloat(polytrn_GetLowestGround(math_ToFixed(p.z), math_ToFixed(-p.x))) < level + MARGIN) return false;
    }
    return true;
}

// The rows before the camera's feet cover half the picture, and mostly it stands on land.
static void DropDryRows(std::vector<WaterRow>* rows, float level) {
    constexpr float GAP = 8;   // metres: nothing fits between two rows unseen
    if (rows->empty() || !IsDry(rows->back(), level)) return;
    auto isNextDry = [&] {
        const WaterRow &last = rows->back(), &before = (*rows)[rows->size() - 2];
        return before.depth - last.depth < GAP && IsDry(before, level);
    };
    while (rows->size() >= 2 && isNextDry()) rows->pop_back();
}

static void DrawSurface(bool fromBelow, bool highlights) {
    GpuViewport viewport;
    WaterView view = CurrentView(&viewport);
    std::vector<WaterRow> rows = water_GetRows(view);
    if (!fromBelow && !(render_Flags & RENDER_NO_TERRAIN)) DropDryRows(&rows, view.level);
    if (rows.size() < 2) return;
    Mat4 camera = math_InvertFloatMatrix(view.view);
    Vec3 right{camera.m[0][0], camera.m[0][1], camera.m[0][2]}, forward = math_GetMatrixForward(camera);
    float fogDistance = math_ToFloat(env_GetFogDistance(fromBelow));
    uint32_t phase = water.phase + 0x200000;

    std::vector<WaterVertex> shaded;
    std::vector<GhwVertex2D> fixed;
    for (const WaterRow& row : rows) {
        WaterColours colours = RowColours(row, fromBelow, highlights, fogDistance);
        float depth = row.depth, z = (depth * view.projection.m[2][2] + view.projection.m[3][2]) / depth;
        z = std::clamp(viewport.minZ + z * (viewport.maxZ - viewport.minZ), 4e-05f, viewport.maxZ);
        float near = std::min(300 / depth + 0.15f, 2.0f) / 128, slant = std::min(1 / depth, 0.05f);
        phase += 0x55555555;
        float sine = math_ToFloat(math_Sin(static_cast<Angle>(phase)) >> 6),
              cosine = math_ToFloat(math_Cos(static_cast<Angle>(phase)) >> 6);
        for (int i = 0; i < 3; ++i) {
            Vec3 p = row.point[i];
            auto [u, v] = PlaceInMirror(view, p);
            if (water.shaded) {
                v += sine * near * 0.25f;
                if (fromBelow) v = 1 - v;
                shaded.push_back({row.x[i],
                                  row.y[i],
                                  z,
                                  1 / depth,
                                  colours.diffuse,
                                  colours.specular,
                                  {p.x * 0.03125f, p.z * 0.03125f},
                                  {right.x * -0.5f * slant, right.z * -0.5f * slant, u},
                                  {forward.x * -5 * slant, forward.z * -5 * slant, v},
                                  {p.x * 0.03125f, p.z * 0.03125f}});
            } else {
                u += cosine * near * 0.5f, v += sine * near;
                fixed.push_back({row.x[i], row.y[i], z, 1 / depth, colours.diffuse, colours.specular, u,
                                 fromBelow ? 1 - v : v, p.x * 0.015625f, p.z * 0.015625f});
            }
        }
    }
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(water.shaded ? WATER_FORMAT : VERTEX2D_FORMAT);
    if (water.shaded)
        DrawRows(shaded.data(), sizeof(WaterVertex), static_cast<int>(rows.size()));
    else
        DrawRows(fixed.data(), sizeof(GhwVertex2D), static_cast<int>(rows.size()));
}

static void DrawPass(bool fromBelow, bool highlights, bool small) {
    if (!Ghw::GetDevice() || !water.lightMap || envState.waterLevel == 0 || (highlights && !water.shaded)) return;
    Vec3 eye = math_GetMatrixPosition(math_InvertFloatMatrix(Ghw::GetDevice()->GetTransform(TS_VIEW)));
    float above = eye.y - math_ToFloat(envState.waterLevel);
    if (fromBelow ? above >= 0 : above <= 0) return;

    Ghw::ResetStateCache();
    Ghw::SelectMaterial(water.looks[(fromBelow ? BELOW : ABOVE) + (highlights ? 2 : 0)],
                        MODE_NO_CULL | MODE_NO_LIGHTING);
    Ghw::SetFogMode(-1);
    Ghw::SetFogMode(highlights ? 2 : 0);
    GpuSightTest* test = highlights || small ? nullptr : NextSightTest();
    if (test) test->Begin();
    DrawSurface(fromBelow, highlights);
    if (test) test->End();
    if (!fromBelow && !highlights && !small) wake_DrawAll();
    Ghw::ResetStateCache();
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}

void water_DrawPass(bool fromBelow, bool highlights) { DrawPass(fromBelow, highlights, /*small=*/false); }
void water_DrawSmall() {
    for (bool fromBelow : {false, true}) DrawPass(fromBelow, /*highlights=*/false, /*small=*/true);
}

// --- The reflection: the world seen from as far below the water as the camera is above it.

static CameraFrustum Mirrored(const CameraFrustum& camera) {
    ViewRecord view = camera.view;
    if (!IsUnderWater(camera)) {
        view.pose.position.z = 2 * envState.waterLevel - view.pose.position.z;
        view.pose.pitch = -view.pose.pitch;
        view.pose.roll = -view.pose.roll;
    }
    CameraFrustum mirrored;
    geo_BuildFrustum(&mirrored, view);
    return mirrored;
}

static void Darken(int size) {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_MULTIPLIED), MODE_OVER_ALL | MODE_NO_LIGHTING);
    Ghw::SetColor(0xff404040);
    Ghw::SetDrawDepth(0.1f);
    Ghw::DrawQuad({0, 0, 1, 1}, {0, 0, static_cast<float>(size), static_cast<float>(size)});
}

void water_RenderReflection(const CameraFrustum& camera) {
    if (!Ghw::GetDevice() || !water.reflection || envState.waterLevel == 0) return;
    bool hidden = WasHidden(camera);
    if (hidden && !IsUnderWater(camera)) return;   // the ground under water shows the waves, too
    UpdateMaps();   // before anything is drawn: a software renderer finishes all it has begun to take a new picture
    if (hidden || ServesAgain(camera)) return;
    CameraFrustum mirrored = Mirrored(camera);
    TerrainViewParams ground{};
    ground.view = mirrored.viewMatrix;
    ground.camera = math_FixedToFloatVec(mirrored.view.pose.position);
    ground.angle = math_ToFloat(mirrored.view.fov);
    ground.farDistance = math_ToFloat(env_GetFogDistance(false));
    ground.nearDetail = false;
    ground.noLookAhead = true;
    ground.coarser = water.reflection->width < 512 ? 6 : 3;
    if (camera.view.pose.position.z > envState.waterLevel) ground.floor = math_ToFloat(envState.waterLevel);
    bool outdoors = !(render_Flags & RENDER_NO_TERRAIN);   // a cellar's water mirrors neither ground nor sky
    if (outdoors) polytrn_PrepareView(ground);

    uint32_t background = outdoors ? envState.SkyFog.current : 0;
    Ghw::SaveRenderTarget();
    if (Ghw::SelectTarget(water.reflection, background, FAR_DEPTH) == 0) {
        bool opened = Ghw::BeginScene() == 0;
        const ViewRecord& v = camera.view;   // the whole view, squeezed into the target's square
        int size = water.reflection->width;
        gsys_SetViewport(0, 0, size, size);
        gsys_SetCamera(ground.view, ground.angle, 1, static_cast<float>(v.height) / static_cast<float>(v.width));
        gsys_ResetRenderState();
        env_ApplyFog(/*underwater=*/false, /*grey=*/false);
        Ghw::SetFogColor(background);   // far ground fades into the mirrored horizon
        if (outdoors) sky_Draw(/*grey=*/false, /*depthTest=*/false);
        if (outdoors) polytrn_DrawTerrain(ground);
        render_BuildReflectionSets(&mirrored, game_Video.water_quality >= 2);
        ptl_SetViewFrustum(&mirrored);
        render_DrawReflectedWorld(camera.view.pose.position.z < envState.waterLevel);
        ptl_SetViewFrustum(nullptr);
        if (water.shaded) Darken(size);   // the shader has space for what glitters
        if (framefx_HasAltBuffer()) {     // the sun itself stays bright, for its glow
            gsys_SetViewportFar(0, 0, size, size);
            celestial_DrawSunMoon(false);
            celestial_DrawGlare(/*tested=*/false, /*additive=*/false);
        }
        if (opened) Ghw::EndScene();
        Ghw::DeselectTarget(water.reflection);
    }
    Ghw::RestoreRenderTarget();
}
