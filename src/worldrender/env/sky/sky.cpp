#include "worldrender/env/sky/sky.h"
#include "combat/player/player.h"
#include "core/log/log.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/variants/variants.h"
#include "world/env/daytime.h"
#include "world/sim/view/camera.h"
#include "worldrender/env/sky/celestial.h"
#include <cmath>

static constexpr int RINGS = 21, AROUND = 21;   // the last of a ring repeats its first
static constexpr int VERTICES = RINGS * AROUND, TRIANGLES = 800;
static constexpr int CLOUDS_1 = 8, CLOUDS_2 = 9;   // of Ghw::textureMatrices: how far the layers have moved

struct SkyVertex {
    Vec3 position, normal;
    float u0, v0, u1, v1;
};

static struct {
    GStaticVB vertices;
    GStaticIB indices;
    GTexture* textures[2] = {};
    GMaterial* dome = nullptr;
    GMaterial* clouds = nullptr;   // with advanced clouds only
    GMaterial* both = nullptr;     // the dome and its clouds in one
    GpuShaderRef domeShader, cloudShader;
    float height = 500;
} sky;

// --- The dome: the cap of a sphere of 3072 m, 1024 m wide, scaled to its height.

static void BuildMesh() {
    void* data = nullptr;
    if (!sky.vertices.created || sky.vertices.Lock(0, VERTICES * sizeof(SkyVertex), &data) != 0) return;
    constexpr float RIM = 2896.3093757400986599f, CAP = 175.69062425990134013f;
    float scale = sky.height / CAP;
    auto* v = static_cast<SkyVertex*>(data);
    for (int i = 0; i < RINGS; ++i)
        for (int j = 0; j < AROUND; ++j, ++v) {
            float r = 51.2f * static_cast<float>(i), angle = static_cast<float>(j) * 0.31415927f;
            float x = r * std::sin(angle), z = r * std::cos(angle), up = scale * (std::sqrt(9437184.0f - r * r) - RIM);
            v->position = {x, up, z};
            v->normal = math_Normalize({x, up / (scale * scale), z});
            v->u0 = x * 0.003125f, v->v0 = z * 0.003125f;
            v->u1 = x * 0.00146484375f, v->v1 = z * 0.00146484375f;
        }
    sky.vertices.Unlock();
    if (sky.indices.Lock(0, TRIANGLES * 6, &data) != 0) return;
    auto* index = static_cast<uint16_t*>(data);
    for (int ring = 0; ring < RINGS - 1; ++ring)
        for (int quad = 0; quad < AROUND - 1; ++quad)
            for (int offset : {0, 22, 21, 0, 1, 22}) *index++ = static_cast<uint16_t>(AROUND * ring + quad + offset);
    sky.indices.Unlock();
}

void sky_CreateBuffers() {
    sky.indices.Init(TRIANGLES * 6, /*inSystemMemory=*/false);
    sky.vertices.Init(VERTICES * sizeof(SkyVertex), /*inSystemMemory=*/false);
    BuildMesh();
}

void sky_ReleaseBuffers() {
    sky.indices.Release();
    sky.vertices.Release();
}

void sky_SetHeight(float metres) {
    sky.height = metres >= 1 ? metres : 200;   // old missions leave it at a few millimetres
    BuildMesh();
}

// --- Shaders of the advanced sky

static constexpr char PLACE[] = R"(
// From SendConstants. c[0] to c[3]: to clip space; c[4] to c[6]: to the world.
#define CAMERA           c[8].xyz
#define SIGHT            c[9].x       // metres
#define SKY_BASE         c[11].rgb
#define SKY_BRIGHT       c[12].rgb    // what is added to it towards the light
#define TO_LIGHT         c[13].xyz
#define TO_LIGHT_CLIP    c[14].xyz    // the same in clip space
#define SKY_HIGHLIGHT    c[15].rgb
#define TO_SUN           c[16].xyz
#define TO_SUN_CLIP      c[17].xyz
#define CLOUDS_1_MOVED   c[18].xy
#define CLOUDS_2_MOVED   c[22].xy
#define CLOUD_BASE       c[24].rgb
#define CLOUD_EDGE       c[26].rgb
#define CLOUD_HIGHLIGHT  c[27].rgb

void place() {
    oPosition = transformed(position, 0);
    oFog = 1.0 - distance(transformed(position, 4).xyz, CAMERA) / SIGHT;
    oPosition.z = oPosition.w * 0.99999;   // never beyond the far plane, which haze and rain bring near
}

// The sky's colour, but for the glow.
vec3 plainSky(vec3 toLight) {
    vec3 outwards = vec3(dot(normal, c[4].xyz), dot(normal, c[5].xyz), dot(normal, c[6].xyz));
    return SKY_BASE + SKY_BRIGHT * (dot(outwards, toLight) * 0.5 + 0.5);
}

// Round the light: 1 in its middle.
float glowOf(vec3 toLightClip) {
    float glow = max(dot(normalize(transformed(position, 0).xyz), toLightClip), 0.0);
    glow *= glow;
    return glow * glow;
}

vec3 dome(vec3 toLight, vec3 toLightClip) {
    float glow = glowOf(toLightClip);
    return mix(plainSky(toLight), SKY_HIGHLIGHT, glow * glow);
}
)";

static constexpr char DOME_VERTEX[] = R"(
void vertex() {
    place();
    oDiffuse = vec4(dome(TO_LIGHT, TO_LIGHT_CLIP), 1.0);
}
)";

static constexpr char CLOUD_VERTEX[] = R"(
void vertex() {
    place();
    float glow = glowOf(TO_LIGHT_CLIP);
    oSpecular = vec4(mix(plainSky(TO_LIGHT), CLOUD_EDGE, glow), 1.0);
    oDiffuse = vec4(mix(mix(CLOUD_BASE, CLOUD_EDGE, glow), CLOUD_HIGHLIGHT, glow * glow), 1.0);
    oCoord[0] = vec4(coord[0].xy + CLOUDS_1_MOVED, 0.0, 1.0);
    oCoord[1] = vec4(coord[1].xy + CLOUDS_2_MOVED, 0.0, 1.0);
    // The dome behind them, which has its light from the sun even by night.
    oCoord[2] = vec4(clamp(dome(TO_SUN, TO_SUN_CLIP), 0.0, 1.0), 1.0);
}
)";

// The first layer says where clouds are, the second frays them. Thin clouds show the colour of the sky.
static constexpr char CLOUDS[] = R"(
vec4 clouds() {
    float cloud = texture(s0, coord[0].xy).a * 2.0 - 1.0;
    float fray = texture(s1, coord[1].xy).a * 2.0 - 1.0;
    float density = clamp(cloud + fray * 0.9, 0.0, 1.0);
    return vec4(mix(specular.rgb, diffuse.rgb, density), density * (2.0 - density));
}
)";

static constexpr char CLOUD_PIXEL[] = R"(
vec4 pixel() { return clouds(); }
)";

// Over the dome, in one layer.
static constexpr char BOTH_PIXEL[] = R"(
vec4 pixel() {
    vec4 seen = clouds();
    return vec4(mix(coord[2].rgb, seen.rgb, seen.a), 1.0);
}
)";

float sky_GoggleGain() {
    bool worn = player_State.night_vision && cam_View.mode == CAMERA_EYES;
    return worn ? static_cast<float>(player_State.night_vision_gain + 1) * 0.2f : 0;
}

// Half-range colours, doubled.
static Vec3 ColourToFloat(uint32_t colour, bool grey) {
    if (grey) return {1, 1, 1};
    auto channel = [colour](int shift) { return static_cast<float>(colour >> shift & 255) * 0.007843138f; };
    Vec3 plain{channel(16), channel(8), channel(0)};
    float gain = sky_GoggleGain(), glow = gain * 0.0015625f;
    return gain > 0 ? plain * (gain / 4) + Vec3{glow, glow, glow} : plain;
}

struct Camera {
    Mat4 viewProjection;
    Vec3 position;
};

static Camera DeviceCamera() {
    GpuDevice& gpu = *Ghw::GetDevice();
    Mat4 view = gpu.GetTransform(TS_VIEW);
    return {math_MulFloatMatrix4(view, gpu.GetTransform(TS_PROJECTION)),
            math_GetMatrixPosition(math_InvertFloatMatrix(view))};
}

// How far one sees into the sky. Rain and a mission's own haze lie low: they shorten the sight along the ground, and
// leave the clouds. Only in thick fog, where the horizon takes its colour, these fade away, too.
static float SkySight() {
    float fog = math_ToFloat(envState.FogDist.current), clear = std::max(math_ToFloat(envState.fogLimit), fog);
    float thin = std::clamp(4 * fog / clear - 1, 0.0f, 1.0f);   // from a quarter of the limit to half of it
    return 0.9f * std::lerp(fog, clear, thin);
}

static void SendConstants(const Camera& camera, const Mat4& world, Vec3 light, bool grey) {
    const EnvState& s = envState;
    float c[28][4] = {};
    auto set = [&c](int i, Vec3 v, float w) { c[i][0] = v.x, c[i][1] = v.y, c[i][2] = v.z, c[i][3] = w; };
    auto colour = [grey](const EnvColour& e) { return ColourToFloat(e.current, grey); };
    Mat4 all = math_MulFloatMatrix4(world, camera.viewProjection);
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 4; ++i) c[i][row] = all.m[row][i], c[4 + i][row] = world.m[row][i];
    set(8, camera.position, 1);
    c[9][0] = SkySight();
    set(11, colour(s.SkyBase), 1);
    set(12, colour(s.SkyBright) - colour(s.SkyBase), 0);
    auto setLight = [&](int i, Vec3 direction) {   // in the scene, and in the picture
        const Mat4& m = camera.viewProjection;
        Vec3 far = camera.position + direction * 2000;
        auto clip = [&](int k) { return far.x * m.m[0][k] + far.y * m.m[1][k] + far.z * m.m[2][k] + m.m[3][k]; };
        set(i, direction, 0);
        set(i + 1, math_Normalize(Vec3{clip(0), clip(1), clip(2)} * (1 / std::max(std::abs(clip(3)), 1e-3f))), 0);
    };
    setLight(13, light);
    setLight(16, env_GetSunDirection());
    set(15, colour(s.SkyHighlight), 1);
    for (int layer : {0, 1}) {
        const Mat4& moved = Ghw::textureMatrices[CLOUDS_1 + layer];
        c[18 + 4 * layer][0] = moved.m[2][0], c[18 + 4 * layer][1] = moved.m[2][1];
    }
    set(24, colour(s.CloudBase), 1);
    set(26, colour(s.CloudEdge), 1);
    set(27, colour(s.CloudHighlight), 1);
    Ghw::GetDevice()->SetVertexShaderConstantF(0, c[0], 28);
}

// --- Loading

// A cloud picture's brightness is also its alpha.
static GTexture* LoadClouds(const char* name) {
    GTexture* texture = gsys_LoadTextureWithAlpha(name, name, 0, TEX_MIPPED);
    if (!texture) log_Problem("%s: missing or not a PCX", name);
    return texture;
}

static bool CreateShader(GpuShaderKind kind, const std::string& text, GpuShaderRef* shader) {
    return Ghw::CreateShader(kind, text, shader, "sky shader");
}

static void LoadAdvanced() {
    GhwStageSetup setup{};
    setup.count = 2;
    setup.blend = {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1};
    if (!CreateShader(GpuShaderKind::Vertex, std::string(PLACE) + DOME_VERTEX, &sky.domeShader) ||
        !CreateShader(GpuShaderKind::Vertex, std::string(PLACE) + CLOUD_VERTEX, &sky.cloudShader) ||
        !CreateShader(GpuShaderKind::Pixel, std::string(CLOUDS) + CLOUD_PIXEL, &setup.pixelShader))
        return;
    sky.dome = Ghw::CreateMaterial(/*texture=*/nullptr, MODE_COLOR_VERTEX | MODE_FOG);
    sky.dome->SetLightingPacked(nullptr);
    if (!sky.textures[0] || !sky.textures[1]) return;
    sky.clouds = Ghw::CreateCustomMaterial2(sky.textures[0], sky.textures[1], &setup, MODE_FOG);
    sky.clouds->SetLightingPacked(nullptr);
    setup.blend = {BLEND_ONE, BLEND_ZERO, 0};
    if (!CreateShader(GpuShaderKind::Pixel, std::string(CLOUDS) + BOTH_PIXEL, &setup.pixelShader)) return;
    sky.both = Ghw::CreateCustomMaterial2(sky.textures[0], sky.textures[1], &setup, MODE_FOG);
    sky.both->SetLightingPacked(nullptr);
}

void sky_Load() {
    sky_Free();
    if (!Ghw::GetDevice()) return;
    sky.textures[0] = LoadClouds(envState.skyMap1);
    sky.textures[1] = LoadClouds(envState.skyMap2);
    if (envState.advancedClouds) return LoadAdvanced();
    if (!sky.textures[0]) return;
    sky.dome = sky.textures[1] ? Ghw::CreateMaterial2TC(sky.textures[0], sky.textures[1], MODE_COLOR_PRODUCT | MODE_FOG,
                                                        COMBINE_PRODUCT)
                               : Ghw::CreateMaterialTC(sky.textures[0], MODE_COLOR_PRODUCT | MODE_FOG);
    sky.dome->SetLighting(1, MCS_MATERIAL, MCS_MATERIAL, MCS_MATERIAL);
    sky.dome->SetTexCoordGen(0, Ghw::COORDS_OWN_MATRIX, CLOUDS_1);
    sky.dome->SetTexCoordGen(1, Ghw::COORDS_OWN_MATRIX, CLOUDS_2);
}

void sky_Free() {
    Ghw::FreeMaterial(sky.dome);
    Ghw::FreeMaterial(sky.clouds);
    Ghw::FreeMaterial(sky.both);
    for (GTexture*& texture : sky.textures) Ghw::FreeTexture(texture), texture = nullptr;
    sky.dome = sky.clouds = sky.both = nullptr;
    sky.domeShader = sky.cloudShader = nullptr;
}

// --- Drawing

// The clouds stand over the world, not over the camera. Sums wrap, as the scroll offsets do.
static void MoveClouds(Vec3 camera) {
    FixedVec at = math_FloatToFixedVec(camera);
    const uint32_t* scroll = envState.cloudScroll;
    auto moved = [](Fixed place, uint32_t offset) { return static_cast<float>(static_cast<uint32_t>(place) + offset); };
    for (int layer : {0, 1}) {
        float unit = layer == 0 ? 0x1p-28f : 0x1p-29f;
        Mat4& matrix = Ghw::textureMatrices[CLOUDS_1 + layer];
        matrix = math_FloatIdentity();
        matrix.m[2][0] = -moved(at.y, scroll[2 * layer + 1]) * unit;
        matrix.m[2][1] = moved(at.x, scroll[2 * layer]) * unit;
    }
}

static void DrawMesh() { Ghw::GetDevice()->DrawIndexedPrimitive(PT_TRIANGLELIST, 0, 0, VERTICES, 0, TRIANGLES); }

static void SetMesh(const Mat4& world) {
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.SetTransform(TS_WORLD, world);
    gpu.SetFVF(FVF_XYZ | FVF_NORMAL | FVF_TEX2);
    gpu.SetStreamSource(sky.vertices.buffer, 0, sizeof(SkyVertex));
    gpu.SetIndices(sky.indices.buffer);
    gpu.SetRenderState(RS_AMBIENT, 0xffffffff);
}

// Sun and moon stand between the dome and its clouds. When neither can be seen, one draw paints both: the sky is half
// of many pictures, and a software renderer pays for every layer.
static bool IsOneLayer() {
    GpuDevice& gpu = *Ghw::GetDevice();
    Mat4 view = gpu.GetTransform(TS_VIEW), projection = gpu.GetTransform(TS_PROJECTION);
    auto outside = [&](Vec3 direction) {
        constexpr float DISC = 0.16f;   // the sine of its radius, with glow and corners
        Vec3 at = math_RotateFloat(view, direction);
        auto beyond = [&](float aside, float scale) {
            return std::abs(aside) * scale - at.z > DISC * std::sqrt(1 + scale * scale);
        };
        return beyond(at.x, projection.m[0][0]) || beyond(at.y, projection.m[1][1]);
    };
    return sky.both && outside(env_GetSunDirection()) && outside(env_GetMoonDirection());
}

static void DrawDome(bool grey, bool depthTest) {
    GpuDevice& gpu = *Ghw::GetDevice();
    Camera camera = DeviceCamera();
    Mat4 world = math_FloatTranslation(camera.position.x, camera.position.y / 2, camera.position.z);
    uint32_t flags = MODE_NO_DEPTH_WRITE | MODE_NO_CULL | (depthTest ? 0u : uint32_t{MODE_NO_DEPTH_TEST});
    MoveClouds(camera.position);
    if (!sky.domeShader) {
        SetMesh(world);
        Vec3 cloud = ColourToFloat(envState.Cloud.current, /*grey=*/false) * 0.5f;
        gpu.SetMaterial(
            {.diffuse = {0, 0, 0, 1}, .ambient = {cloud.x, cloud.y, cloud.z, 1}, .specular = {}, .emissive = {}});
        Ghw::SelectMaterial(sky.dome, flags);
        Ghw::SetFogMode(0);
        DrawMesh();
        celestial_DrawSunMoon(false);
    } else {
        auto drawLayer = [&](GMaterial* material, const GpuShaderRef& shader, Vec3 light) {
            SetMesh(world);
            SendConstants(camera, world, light, grey);
            Ghw::SelectMaterial(material, flags);
            Ghw::SetFogMode(8);
            gpu.SetVertexShader(shader);
            DrawMesh();
            gpu.SetVertexShader(nullptr);
        };
        if (IsOneLayer()) {
            drawLayer(sky.both, sky.cloudShader, env_GetLightDirection());
        } else {
            drawLayer(sky.dome, sky.domeShader, env_GetSunDirection());
            celestial_DrawSunMoon(false);
            if (sky.clouds) drawLayer(sky.clouds, sky.cloudShader, env_GetLightDirection());
        }
        Ghw::SetFogMode(0);
    }
    gpu.SetTransform(TS_WORLD, math_FloatIdentity());
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}

void sky_Draw(bool grey, bool depthTest) {
    if (!sky.dome || !sky.vertices.created) return;
    uint32_t worldFog = Ghw::state.fogColor;   // the world pass goes on after the sky: grey, or under water
    Ghw::SetFogColor(grey ? 0x808080 : envState.SkyFog.current);
    DrawDome(grey, depthTest);
    Ghw::SetFogColor(worldFog);
    Ghw::ResetStateCache();
}
