#include "render/lights/looks.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/lights/table.h"
#include "render/visible/portals.h"
#include <algorithm>
#include <cmath>

namespace {

enum Slot { SLOT_SURFACE = 1, SLOT_NORMALS = 8, SLOT_SPOT = 22, SLOT_FALLOFF = 23 };
enum Matrix { MATRIX_TO_LIGHT = 16, MATRIX_ACROSS = 17, MATRIX_HEIGHT = 18 };

struct {
    GTexture *falloff = nullptr, *ramp = nullptr;
    LightPictures pictures;                      // for effects
    GMaterial *fixed[2] = {}, *shaded[2] = {};   // the first light of a surface, and the others
    GMaterial* corona = nullptr;
} looks;

// --- Pictures

template <class F> GTexture* Paint(const char* name, int width, int height, uint32_t flags, F&& texel) {
    std::vector<uint32_t> pixels;
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column) pixels.push_back(texel(row, column));
    return Ghw::CreateTexture(name, pixels.data(), PIXELS_A8R8G8B8, width, height, flags);
}

constexpr int SIZE = 64, CORONA_SIZE = 128;
bool IsBorder(int row, int column, int size) {
    return row == 0 || column == 0 || row == size - 1 || column == size - 1;
}
uint32_t Grey(float value) { return static_cast<uint32_t>(std::clamp(static_cast<int>(value), 0, 255)) * 0x010101; }
float FromMiddle(int i) { return static_cast<float>(2 * (i - 1) + 1) / (SIZE - 2) - 1; }   // -1 to 1 within the border

void PaintAll() {
    constexpr uint32_t CLAMPED = TEX_ONE_LEVEL | TEX_CLAMP, KEPT = CLAMPED | TEX_TRUE_COLOR;
    looks.falloff = Paint("texlight2d", SIZE, SIZE, CLAMPED, [](int row, int column) {
        float u = FromMiddle(column), v = FromMiddle(row);
        return 0xFF000000 | (IsBorder(row, column, SIZE) ? 0 : Grey(255 * std::exp(-4 * (u * u + v * v))));
    });
    looks.pictures.spot = Paint("texlightspot2d", SIZE, SIZE, KEPT, [](int row, int column) {
        float u = FromMiddle(column), v = FromMiddle(row);
        uint32_t grey = IsBorder(row, column, SIZE) ? 0 : Grey(255 * (1 - (u * u + v * v)));
        return grey << 24 | grey;
    });
    looks.ramp = Paint("texlightspot1d", SIZE, 8, CLAMPED, [](int row, int column) {
        bool end = column == 0 || column == SIZE - 1;
        return end ? 0xFFFFFFFF : 0xFF000000 | static_cast<uint32_t>((row + 1) * column >> 1) * 0x010101;
    });
    auto depth = [](int column) { return static_cast<uint32_t>(4 * column) << 24; };
    looks.pictures.depthWrite = Paint("texdepthgradw", SIZE, 8, KEPT, [&](int, int column) { return depth(column); });
    looks.pictures.depthTest = Paint("texdepthgradt", SIZE, 8, KEPT, [&](int, int column) {
        bool end = column == 0 || column == SIZE - 1;
        return depth(column) | (end ? 0 : Grey(255 * (1 - static_cast<float>(column) * 0.015873017f)));
    });
}

GTexture* PaintCorona() {
    return Paint("texlightcrn", CORONA_SIZE, CORONA_SIZE, TEX_CLAMP, [](int row, int column) {
        constexpr int HALF = CORONA_SIZE / 2;
        float away = std::hypot(static_cast<float>(row - HALF), static_cast<float>(column - HALF)) / HALF;
        return 0xFF000000 | (IsBorder(row, column, CORONA_SIZE) ? 0 : Grey(255 * (0.4f - 0.45f * away)));
    });
}

// --- Materials

GMaterial* CreateFixed(int mode) {
    GMaterial* material = Ghw::CreateSlotMaterial2TC(SLOT_FALLOFF, SLOT_FALLOFF, mode, 0);
    material->SetLighting(1, 0, 0, 0);
    material->SetTexCoordGen(0, Ghw::COORDS_POSITION, MATRIX_ACROSS);
    material->SetTexCoordGen(1, Ghw::COORDS_POSITION, MATRIX_HEIGHT);
    return material;
}

// Textures are read before the discard: after it a graphics card does not know how fine to read them.
constexpr char SHADER[] = R"(
vec4 pixel() {
    vec3 way = coord[0].xyz;
    vec3 normal = bx2(texture(s1, coord[1].xy)).xyz;
    vec3 surface = texture(s2, coord[2].xy).rgb;
#ifdef ADDED
    if (dot(way, way) > 0.25) discard;
#endif
    return vec4(topped(lamp(way, normal) * c[0].rgb * surface), 1.0);
}
)";

GMaterial* CreateShaded(bool added) {
    GhwStageSetup setup{.count = 3};
    setup.blend = added ? GhwBlend{BLEND_ONE, BLEND_ONE, 1} : GhwBlend{BLEND_ONE, BLEND_ZERO, 0};
    std::string text = std::string(added ? "#define ADDED\n" : "") + LIGHT_FUNCTIONS + SHADER;
    if (!Ghw::CreateShader(GpuShaderKind::Pixel, text, &setup.pixelShader, "light shader")) return nullptr;
    GMaterial* material = Ghw::CreateCustomSlotMaterial(0, SLOT_NORMALS, SLOT_SURFACE, 0, &setup, MODE_FOG);
    material->SetLightingPacked(nullptr);
    material->SetTexCoordGen(0, Ghw::COORDS_POSITION3, MATRIX_TO_LIGHT);
    material->SetTexCoordGen(1, Ghw::COORDS_SET1, 0);
    material->SetTexCoordGen(2, Ghw::COORDS_SET0, 0);
    return material;
}

void BindLookups() {
    Ghw::textureSlots[SLOT_SPOT] = looks.ramp;
    Ghw::textureSlots[SLOT_FALLOFF] = looks.falloff;
}

// --- Passes

// Texture matrices from the camera's space to places round the light. The product of two lookups of a bell curve, one
// by the place on the map and one by the height, makes a ball of light.
void SetMatrices(const DynLight& light, float scale) {
    const Mat4& c = gsys_Camera.viewInverse;
    Vec3 p = math_FixedToFloatVec(light.position);
    Mat4 &across = Ghw::textureMatrices[MATRIX_ACROSS], &height = Ghw::textureMatrices[MATRIX_HEIGHT];
    across = height = {};
    for (int row = 0; row < 4; ++row) {
        across.m[row][0] = c.m[row][0] * scale, across.m[row][1] = c.m[row][2] * scale;
        height.m[row][0] = c.m[row][1] * scale;
    }
    across.m[3][0] += 0.5f - p.x * scale, across.m[3][1] += 0.5f - p.z * scale;
    height.m[3][0] += 0.5f - p.y * scale, height.m[3][1] = 0.5f;
    across.m[3][3] = height.m[3][3] = 1;
}

Vec3 WithEnvironment(const DynLight& light, float scale) {
    Vec3 c = light_ColorNow(light), e = light_GetEnvironmentColor();
    return {c.x * e.x * scale, c.y * e.y * scale, c.z * e.z * scale};
}

}   // namespace

// The pictures stay: the next mission finds them by name.
void light_FreeDeviceObjects() {
    for (GMaterial* material : {looks.fixed[0], looks.fixed[1], looks.shaded[0], looks.shaded[1], looks.corona})
        Ghw::FreeMaterial(material);
    looks = {};
}
const LightPictures& light_GetPictures() { return looks.pictures; }

void light_CreateDeviceObjects() {
    light_FreeDeviceObjects();
    if (!Ghw::GetDevice()) return;
    PaintAll();
    looks.fixed[0] = CreateFixed(MODE_COLOR_PRODUCT);
    looks.fixed[1] = CreateFixed(MODE_COLOR_PRODUCT | MODE_ADDED);
    looks.corona = Ghw::CreateMaterialTC(PaintCorona(), MODE_COLOR_PRODUCT | MODE_ADDED | MODE_FOG);
    if (looks.corona) looks.corona->SetLightingPacked(nullptr);
    for (bool added : {false, true}) looks.shaded[added] = CreateShaded(added);   // at every level, as the ground's own
    BindLookups();
}

void light_SelectFixedFunctionPass(LightHandle handle, bool first) {
    const DynLight* light = light_Get(handle);
    if (!light || !Ghw::GetDevice()) return;
    SetMatrices(*light, 0.5f / std::max(math_ToFloat(light->radius), 0.001f));
    Vec3 c = WithEnvironment(*light, 0.33f);
    Ghw::GetDevice()->SetMaterial({.diffuse = {0, 0, 0, 1}, .ambient = {c.x, c.y, c.z, 1}});
    BindLookups();
    Ghw::SelectMaterial(looks.fixed[!first], 0);
}

LightConstants light_GetConstants(LightHandle handle) {
    const DynLight* light = light_Get(handle);
    if (!light) return {};
    Vec3 p = math_FixedToFloatVec(light->position), color = WithEnvironment(*light, 1);
    float scale = 0.4f / std::max(math_ToFloat(light->radius), 0.001f);   // as far as the device's own lights reach
    return {{p.x, p.y, p.z, scale}, {color.x, color.y, color.z, 1}};
}

void light_SelectShaderPass(LightHandle handle, bool first) {
    const DynLight* light = light_Get(handle);
    if (!light || !Ghw::GetDevice()) return;
    const LightConstants constants = light_GetConstants(handle);
    float scale = constants.place[3];
    // Towards the light, in the axes of the ground's normal maps.
    const Mat4& c = gsys_Camera.viewInverse;
    Vec3 p = math_FixedToFloatVec(light->position);
    Mat4& toLight = Ghw::textureMatrices[MATRIX_TO_LIGHT] = {};
    for (int row = 0; row < 4; ++row) {
        Vec3 from = row == 3 ? p : Vec3{};
        toLight.m[row][0] = (from.z - c.m[row][2]) * scale;
        toLight.m[row][1] = (from.x - c.m[row][0]) * scale;
        toLight.m[row][2] = (from.y - c.m[row][1]) * scale;
    }
    toLight.m[3][3] = 1;
    Ghw::GetDevice()->SetPixelShaderConstantF(0, constants.color, 1);
    Ghw::SelectMaterial(looks.shaded[!first], MODE_NO_LIGHTING);
}

// What the part of the light's box that lies before the camera covers of the screen.
LightWindow::LightWindow(LightHandle handle) {
    const DynLight* light = light_Get(handle);
    if (!light || !Ghw::GetDevice()) return;
    const GpuViewport& v = gsys_State.viewport;
    float reach = math_ToFloat(light->radius) * 1.25f, left = 1, top = 1, right = -1, bottom = -1;
    Vec3 centre = math_FixedToFloatVec(light->position);
    Vec3 corners[8];   // x and y of clip space, and the depth
    for (int i = 0; i < 8; ++i) {
        Vec3 p = centre + Vec3{i & 1 ? reach : -reach, i & 2 ? reach : -reach, i & 4 ? reach : -reach};
        const Mat4& m = gsys_Camera.viewProjection;
        auto row = [&](int k) { return p.x * m.m[0][k] + p.y * m.m[1][k] + p.z * m.m[2][k] + m.m[3][k]; };
        corners[i] = {row(0), row(1), row(3)};
    }
    auto take = [&](Vec3 c) {
        left = std::min(left, c.x / c.z), right = std::max(right, c.x / c.z);
        top = std::min(top, -c.y / c.z), bottom = std::max(bottom, -c.y / c.z);
    };
    constexpr float NEAREST = 0.01f;   // metres
    for (int i = 0; i < 8; ++i) {
        if (corners[i].z < NEAREST) continue;
        take(corners[i]);
        for (int axis : {1, 2, 4})   // where its edges pass the camera
            if (Vec3 other = corners[i ^ axis]; other.z < NEAREST)
                take(corners[i] + (other - corners[i]) * ((corners[i].z - NEAREST) / (corners[i].z - other.z)));
    }
    auto pixel = [](float at, int first, int size) {
        return first + static_cast<int>((std::clamp(at, -1.0f, 1.0f) + 1) / 2 * static_cast<float>(size));
    };
    GpuRect part{pixel(left, v.x, v.width), pixel(top, v.y, v.height), pixel(right, v.x, v.width) + 1,
                 pixel(bottom, v.y, v.height) + 1};
    inSight = left < 1 && top < 1 && right > -1 && bottom > -1;
    if (!inSight) return;
    share = static_cast<float>((part.right - part.left) * (part.bottom - part.top)) /
            static_cast<float>(std::max(1, v.width * v.height));
    Ghw::GetDevice()->SetScissorRect(&part);
}
LightWindow::~LightWindow() {
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetScissorRect(nullptr);
}

// --- Coronas: three squares one before the other, each smaller than the last

namespace {

constexpr Fixed CORONA_RANGE = 100 << 16;
constexpr size_t BATCH = 192;   // vertices

struct CoronaBatch {
    std::vector<C4fxVertex> vertices;
    void Send() {
        if (!vertices.empty()) c4fx_DrawPrimitive(PT_TRIANGLELIST, vertices.data(), static_cast<int>(vertices.size()));
        vertices.clear();
    }
    void Square(Vec3 p, Vec3 right, Vec3 up, uint32_t color) {
        for (int corner : {0, 1, 2, 1, 3, 2}) {
            float u = corner & 1 ? 1.0f : -1.0f, v = corner & 2 ? -1.0f : 1.0f;
            Vec3 at = p + right * u + up * v;
            vertices.push_back(
                {at.x, at.y, at.z, color, 0, corner & 1 ? 1.0f : 0.0f, corner & 2 ? 1.0f : 0.0f, 0.5f, 0.5f});
        }
        if (vertices.size() >= BATCH) Send();
    }
};

uint32_t Pack(Vec3 c) {
    auto part = [](float v) { return static_cast<uint32_t>(std::clamp(v * 255, 0.0f, 255.0f)); };
    return part(c.x) << 16 | part(c.y) << 8 | part(c.z);
}

// It trembles a little, as bright things do.
FixedVec CentreOf(const DynLight& light) {
    FixedVec p = light.position;
    if (light.flags & LIGHT_LOW_CORONA) p.z -= light.radius >> 1;
    int frame = light_GetFrame();
    (frame & 2 ? p.y : p.x) += frame & 1 ? -512 : 512;
    return p;
}

void DrawCorona(const DynLight& light, CoronaBatch* batch) {
    Vec3 p = math_FixedToFloatVec(CentreOf(light));
    if (math_Length(p - gsys_CameraPosition()) > math_ToFloat(CORONA_RANGE)) return;
    if (gsys_ViewDepth(p) <= gsys_State.nearPlane) return;
    float size = math_ToFloat(light.radius), half = size / 2;
    if (half <= 0) return;
    const Mat4& c = gsys_Camera.viewInverse;
    Vec3 right = Vec3{c.m[0][0], c.m[0][1], c.m[0][2]} * half, up = Vec3{c.m[1][0], c.m[1][1], c.m[1][2]} * half;
    Vec3 step = math_Normalize(gsys_CameraPosition() - p) * (size * 0.1f), color = light_ColorNow(light) * 0.0625f;
    if (Pack(color) == 0) return;
    for (int layer = 0; layer < 3; ++layer) {
        p = p + step;
        batch->Square(p, right, up, Pack(color * std::clamp(gsys_ViewDepth(p) / half, 0.0f, 1.0f)));
        right = right * 0.66f, up = up * 0.66f;
    }
}

}   // namespace

void light_DrawCoronas(bool respectOwners) {
    if (light_IsDisabled() || !looks.corona) return;
    gsys_SetWorldMatrix(math_FloatIdentity());
    Ghw::SetFogMode(2);   // towards black: it is added
    Ghw::SelectMaterial(looks.corona, MODE_NO_DEPTH_WRITE | MODE_NO_CULL);
    CoronaBatch batch;
    for (int i = 0; i < light_UsedCount(); ++i) {
        const DynLight& light = lightTable.slots[static_cast<size_t>(i)];
        if (!light.Lit() || light.flags & LIGHT_NO_CORONA) continue;
        if (respectOwners && light.owner && !render_IsRoomVisible(light.owner, light.ownerPart)) continue;
        DrawCorona(light, &batch);
    }
    batch.Send();
}
