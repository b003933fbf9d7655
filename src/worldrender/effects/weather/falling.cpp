// Draws rain and snow: a small triangle for each drop, that of rain stretched along the way it seems to go.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/gsys.h"
#include "gfx/variants/variants.h"
#include "world/env/environment.h"
#include "world/sim/view/frustum.h"
#include "worldrender/effects/weather/drops.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <utility>

static constexpr int BATCH_VERTICES = 768;

struct DropLook {
    GTexture* texture = nullptr;
    GMaterial* material = nullptr;
};
static DropLook rain, snow;

static DropLook Load(const char* file) {
    GTexture* texture = gsys_LoadTexture(file, /*variant=*/0, TEX_CLAMP);
    if (!texture) return {};
    GMaterial* material = Ghw::CreateMaterialTC(texture, MODE_PICTURE | MODE_NO_DEPTH_WRITE | MODE_NO_CULL);
    material->SetLightingPacked(nullptr);
    return {texture, material};
}

void weather_LoadGfx() {
    weather_UnloadGfx();
    if (!Ghw::GetDevice()) return;
    rain = Load("eraindrp.tga");
    snow = Load("jsnwflk.tga");
}

void weather_UnloadGfx() {
    for (DropLook* look : {&rain, &snow}) {
        Ghw::FreeMaterial(look->material);
        Ghw::FreeTexture(look->texture);
        *look = {};
    }
}

// From a drop's place to the corners of its triangle; far rain grows, or it would be too thin to see.
struct DropShape {
    Vec3 to_tip, to_side;
    float lengthening = 0, widening = 0;   // for each metre of distance
};

static Vec3 Limited(Vec3 v, float longest) {
    float length = math_Length(v);
    return length > longest ? v * (longest / length) : v;
}

// Also starts the next frame's count of motion and fall.
static DropShape TakeShape(const CameraFrustum& camera, int cameraMode) {
    Weather& w = weather_State;
    FixedVec position = camera.view.pose.position;
    Vec3 moved = cameraMode == w.camera_mode ? math_FixedToFloatVec(position - w.camera) : Vec3{};
    if (w.fallen != 0) w.shown_fall = std::exchange(w.fallen, 0);
    Vec3 fallen = math_FixedToFloatVec({0, 0, w.shown_fall});
    w.camera = position;
    w.camera_mode = cameraMode;

    const Mat4& view = camera.viewMatrix;
    Vec3 right{view.m[0][0], view.m[1][0], view.m[2][0]}, up{view.m[0][1], view.m[1][1], view.m[2][1]};
    if (w.kind == WEATHER_SNOW) return {up * 0.05f, right * 0.025f};
    return {Limited(moved, 0.2f) - Limited(fallen, 0.1f) + Vec3{0, 0.1f, 0}, right * 0.01f, 0.05f, 0.1f};
}

void weather_Draw(const CameraFrustum& camera, int cameraMode) {
    GMaterial* material = (weather_State.kind == WEATHER_SNOW ? snow : rain).material;
    if (!material) return;
    std::span<const WeatherDrop> drops = weather_Wrap(camera.view.pose.position);
    if (drops.empty()) return;
    DropShape shape = TakeShape(camera, cameraMode);
    Ghw::ResetStateCache();
    gsys_SetWorldMatrix(math_FloatIdentity());
    Ghw::SelectMaterial(material, 0);

    C4fxVertex vertices[BATCH_VERTICES];
    int count = 0;
    auto corner = [&](Vec3 at, float u, float v) {
        vertices[count++] = {at.x, at.y, at.z, envState.OutDoor | 0xFF000000, 0xFF000000, u, v};
    };
    // The few right before the eye would be as wide as an arm: they look no larger than they do from here.
    constexpr float NEAR = 2;   // metres
    Vec3 eye = math_FixedToFloatVec(camera.view.pose.position);
    for (const WeatherDrop& drop : drops) {
        if (drop.position.z < drop.stop) continue;
        Vec3 at = math_FixedToFloatVec(drop.position);
        float distance = math_Length(at - eye);
        float nearness = std::min(distance / NEAR, 1.0f);
        Vec3 side = shape.to_side * ((1 + distance * shape.widening) * nearness);
        corner(at + shape.to_tip * ((1 + distance * shape.lengthening) * nearness), 0.5f, 0);
        corner(at - side, 0, 1);
        corner(at + side, 1, 1);
        if (count == BATCH_VERTICES) c4fx_DrawPrimitive(PT_TRIANGLELIST, vertices, std::exchange(count, 0));
    }
    c4fx_DrawPrimitive(PT_TRIANGLELIST, vertices, count);
}
