// Sends an effect its parameters: textures, colours, material, camera, fog and the matrices of what is drawn.
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "render/lights/looks.h"
#include "render/models/materials.h"
#include "render/queue/entry.h"
#include "world/env/daytime.h"

static void SendTexture(const EffectRecord& effect, int param, GTexture* texture) {
    FxValue* value = effect.params[param];
    if (!value) return;
    if (texture && texture->kind == KIND_TEXTURE) texture->Touch();
    value->SetTexture(texture ? texture->texture : nullptr);
}

static void SendColor(const EffectRecord& effect, int slot, Vec3 c) {
    if (FxValue* value = slot ? effect.params[PARAM_REFLECT_COLOR - 1 + slot] : nullptr)
        value->SetVector(c.x, c.y, c.z, 1);
}

static void SendMaterial(const EffectRecord& effect, const GpmMaterial& m, GTexture* replacement, GTexture* normals) {
    int frame = modelgpm_CurrentFrame(m, gsys_Camera.timeStamp);
    for (const MaterialLayer& layer : m.layers) {
        if (layer.slot == SLOT_NONE || (layer.flags & LAYER_FRAME && layer.frame != frame)) continue;
        GTexture* own = layer.slot == SLOT_NORMAL1 ? normals : replacement;
        SendTexture(effect, layer.slot, layer.flags & LAYER_REPLACEABLE && own ? own : layer.texture);
    }
    for (int i = 0; i < 2; ++i) {
        uint32_t c = m.constantColor[i];
        auto channel = [c](int shift) { return static_cast<float>(c >> shift & 255) * 0.003921568859f; };
        SendColor(effect, m.constantSlot[i], {channel(16), channel(8), channel(0)});
    }
    if (FxValue* alpha = effect.params[PARAM_ALPHA_GEN]) alpha->SetFloat(modelgpm_EvalFraction(m.alpha));
    for (int i = 0; i < 2; ++i)
        if (m.animatedSlot[i] && effect.params[PARAM_REFLECT_COLOR - 1 + m.animatedSlot[i]])
            SendColor(effect, m.animatedSlot[i], modelgpm_EvalColor(m.animatedColor[i]));
    if (FxValue* matrix = effect.params[PARAM_TEX_COORD1])
        matrix->SetMatrix(modelgpm_BuildTextureMatrix(modelgpm_GetTime(), m.u, m.v));
}

static void SendGlobals(const EffectRecord& effect) {
    const LightPictures& lights = light_GetPictures();
    const struct {
        int param;
        GTexture* texture;
    } GLOBALS[] = {{PARAM_CUBE_NORMALIZE, gsys_Cubes.normalizer}, {PARAM_CUBE_ENVIRONMENT, gsys_Cubes.environment},
                   {PARAM_CUBE_SPECULAR, gsys_Cubes.specular},    {PARAM_TEX_PHONG, gsys_State.phongTexture},
                   {PARAM_TEX_CLIP, gsys_State.clipTexture},      {PARAM_TEX_SPOT, lights.spot},
                   {PARAM_TEX_DEPTH_WRITE, lights.depthWrite},    {PARAM_TEX_DEPTH_TEST, lights.depthTest}};
    for (const auto& g : GLOBALS) SendTexture(effect, g.param, g.texture);
}

static void SendCamera(const EffectRecord& effect) {
    const GsysCamera& camera = gsys_Camera;
    auto matrix = [&effect](int param, const Mat4& m) {
        if (effect.params[param]) effect.params[param]->SetMatrix(m);
    };
    matrix(PARAM_VIEW_PROJ, camera.viewProjection);
    matrix(PARAM_CAM_TO_WORLD_ROT, gsys_RotationOf(camera.viewInverse));
    if (effect.params[PARAM_ROT_SPECULAR])
        matrix(PARAM_ROT_SPECULAR,
               gsys_RotationOf(math_MulFloatMatrix(camera.viewInverse, gsys_LookAlong(env_GetLightDirection()))));
    Vec3 at = gsys_CameraPosition();
    if (FxValue* position = effect.params[PARAM_CAMERA_POS]) position->SetVector(at.x, at.y, at.z, 1);
    // Fog is worked out in the picture's depth. Equal distances switch it off.
    float scale = camera.projection.m[2][2], offset = camera.projection.m[3][2];
    float start = scale * gsys_State.fogStart + offset, end = scale * gsys_State.fogEnd + offset;
    if (effect.params[PARAM_FOG_START]) effect.params[PARAM_FOG_START]->SetFloat(start);
    if (effect.params[PARAM_FOG_RANGE_RECIP])
        effect.params[PARAM_FOG_RANGE_RECIP]->SetFloat(end != start ? 1 / (end - start) : 0);
}

static void SendWorld(const EffectRecord& effect, const Mat4& world) {
    if (FxValue* v = effect.params[PARAM_WORLD]) v->SetMatrix(world);
    if (FxValue* v = effect.params[PARAM_WORLD_VIEW]) v->SetMatrix(math_MulFloatMatrix4(world, gsys_Camera.view));
    if (FxValue* v = effect.params[PARAM_WORLD_VIEW_PROJ])
        v->SetMatrix(math_MulFloatMatrix4(world, gsys_Camera.viewProjection));
    if (FxValue* v = effect.params[PARAM_WORLD_INV_TRANS]) {
        Mat4 inverse = math_InvertFloatMatrix(world), out;
        for (int r = 0; r < 4; ++r)
            for (int c = 0; c < 4; ++c) out.m[r][c] = inverse.m[c][r];
        v->SetMatrix(out);
    }
}

// Camera and global textures go to the first effect after a change; the others share their values.
void gsys_BindEffectParams(const EffectRecord& effect, const GpmMaterial* material, const Mat4* world,
                           GTexture* replacement, GTexture* normals) {
    if (material) SendMaterial(effect, *material, replacement, normals);
    if (gsys_State.globalsDirty) gsys_State.globalsDirty = false, SendGlobals(effect);
    const float* gain = gsys_State.colorScale;
    if (FxValue* v = effect.params[PARAM_GLOBAL_GAIN]) v->SetVector(gain[0], gain[1], gain[2], gain[3]);
    if (GTexture* all = gsys_State.textureOverride)
        for (int param : {PARAM_TEX_DIFFUSE1, PARAM_TEX_DIFFUSE2}) SendTexture(effect, param, all);
    if (gsys_State.cameraDirty) gsys_State.cameraDirty = false, SendCamera(effect);
    if (world) SendWorld(effect, *world);
    if (FxValue* relay = fx_TestRelay()) relay->SetFloat(static_cast<float>(gsys_Camera.timeStamp >> 10 & 1));
}
