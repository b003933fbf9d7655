// Draws one sorted list of the queue.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/lights/looks.h"
#include "render/lights/projectors.h"
#include "render/queue/entry.h"
#include "world/objects/classes/ctrlreg.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include <cmath>
#include <cstring>

namespace {

struct Drawing {
    GpuDevice& gpu = *Ghw::GetDevice();
    FxEffect* effect = nullptr;   // open, with a technique and a pass
    const FxEffect::Technique* technique = nullptr;
    int pass = -1;

    const DrawEntry* entry = nullptr;
    const EffectRecord* record = nullptr;
    const EffectTechnique* descriptor = nullptr;
    const LevelBinding* binding = nullptr;
    int projected = 0;                       // how many of the entry's lights are
    int plain = 0;                           // ... are not, and shine
    LightShaderParams lamps[ENTRY_LIGHTS];   // those

    // Lamps shine on what is seen: their passes come when nothing opaque can hide a surface any more.
    enum Part { PART_ALL, PART_UNLIT, PART_LAMPS };
    void Draw(const DrawEntry& e, Part part);

private:
    void SendVector(int param, const float* v, int count = 4) {
        if (FxValue* value = record->params[param]) value->Set(v, count);
    }
    void SetStates(const EffectPass& p);
    void SendLighting();
    void SendHardwareLights(const float sun[4], const float ground[4], const float sky[4], const float average[4]);
    void EnableLamps();
    void SendBones();
    void SendBoneLights();
    void SendLightArrays();
    void SendGround();
    void Open(int number);
    void DrawStrip();
    void DrawPass(int number);
};

const Mat4& TransformOf(const DrawEntry& e) { return renderQueue.transforms[e.transform]; }

void Drawing::SetStates(const EffectPass& p) {
    const GpmMaterial& m = *entry->material;
    uint32_t back = renderQueue.mirrored ? CULL_CW : CULL_CCW;
    gpu.SetRenderState(RS_CULLMODE, m.flags & MATERIAL_TWO_SIDED ? uint32_t{CULL_NONE} : back);
    Ghw::SetFogMode(p.fogMode);
    gpu.SetRenderState(RS_ZWRITEENABLE, !(p.flags & PASS_NO_DEPTH_WRITE));
    gpu.SetRenderState(RS_ZFUNC, entry->noDepthTest || p.flags & PASS_NO_DEPTH_TEST ? CMP_ALWAYS : CMP_LESSEQUAL);
    bool forced = p.flags & (PASS_ALPHA_HALF | PASS_ALPHA_ANY), test = forced || m.flags & MATERIAL_ALPHA_TEST;
    gpu.SetRenderState(RS_ALPHATESTENABLE, test);
    if (!test) return;
    int reference = m.flags & MATERIAL_ALPHA_NEGATED ? -m.alphaReference : m.alphaReference;
    Ghw::SetAlphaTest(p.flags & PASS_ALPHA_HALF ? 128 : forced ? 0 : reference);
}

// ---- Light ----

void Drawing::SendHardwareLights(const float sun[4], const float ground[4], const float sky[4],
                                 const float average[4]) {
    constexpr float FAR = 100000;
    Vec3 way = renderQueue.lighting.direction;
    if (way == Vec3{}) way = {0, -1, 0};
    auto light = [&](int number, Vec3 direction, float r, float g, float b) {
        gpu.SetLight(number, {.diffuse = {r, g, b, 0}, .direction = direction, .range = FAR});
        gpu.LightEnable(number, /*on=*/true);
    };
    light(0, way, sun[0], sun[1], sun[2]);
    light(2, {0, -1, 0}, sky[0] - average[0], sky[1] - average[1], sky[2] - average[2]);
    light(3, {0, 1, 0}, ground[0] - average[0], ground[1] - average[1], ground[2] - average[2]);
}

void Drawing::SendLighting() {
    QueueState& q = renderQueue;
    const SceneLighting& l = q.lighting;
    bool fresh = q.lightingDirty;
    if (fresh) {
        if (record->params[PARAM_MAT_CLIP_PLANE])
            record->params[PARAM_MAT_CLIP_PLANE]->SetMatrix(
                math_MulFloatMatrix4(gsys_Camera.viewInverse, q.waterMatrix));
        if (FxValue* ticks = record->params[PARAM_TICKS])
            ticks->SetFloat(static_cast<float>(gsys_Camera.timeStamp % 1024000) * 0.001f);
        SendVector(PARAM_DEPTH_MASK_PLANE, q.depthMaskPlane);
        const float toLight[4] = {-l.direction.x, -l.direction.y, -l.direction.z, 0.8f};
        SendVector(PARAM_DIR_LIGHT_VECTOR, toLight);
        q.lightingDirty = false;
    }
    if (FxValue* plane = record->params[PARAM_VEC_CLIP_PLANE]) {
        Mat4 m = math_MulFloatMatrix4(TransformOf(*entry), q.waterMatrix);
        plane->SetVector(m.m[0][0], m.m[1][0], m.m[2][0], m.m[3][0]);
    }
    if (FxValue* test = record->params[PARAM_ALPHA_TEST]) test->SetFloat(entry->material->flags & MATERIAL_ALPHA_TEST);

    // Rooms have light of their own, and as much of the day as their building lets in.
    float t = entry->lightTransfer, sun[4], ground[4], sky[4], average[4];
    for (int i = 0; i < 4; ++i) {
        sun[i] = l.sun[i] * entry->lightFactor * (entry->indoors ? t : 1);
        ground[i] = entry->indoors ? l.floor[i] + t * (l.ambient[i] - l.floor[i]) : l.ambient[i];
        sky[i] = entry->indoors ? l.ceiling[i] + t * (l.sky[i] - l.ceiling[i]) : l.sky[i];
        average[i] = entry->indoors ? l.indoors[i] + t * (l.outdoors[i] - l.indoors[i]) : l.outdoors[i];
    }
    SendVector(PARAM_DIR_LIGHT_COLOR, sun);
    SendVector(PARAM_HEMI_GROUND, ground);
    SendVector(PARAM_HEMI_SKY, sky);
    SendVector(PARAM_AMBIENT, average);
    if (fresh || descriptor->hardwareLights) SendHardwareLights(sun, ground, sky, average);
}

// The device's lights that are on now were chosen for the last object submitted, not for this one.
void Drawing::EnableLamps() {
    light_DisableAllHardwareLights();
    for (int i = 0; i < entry->lightCount; ++i)
        if (!light_IsProjected(entry->lights[i])) light_EnableHardwareLight(entry->lights[i]);
}

void Drawing::SendLightArrays() {
    float coords[ENTRY_LIGHTS][4], colors[ENTRY_LIGHTS][4], attenuations[ENTRY_LIGHTS][4];
    for (int i = 0; i < plain; ++i) {
        std::memcpy(coords[i], lamps[i].position, sizeof lamps[i].position);
        std::memcpy(colors[i], lamps[i].color, sizeof lamps[i].color);
        std::memcpy(attenuations[i], lamps[i].attenuation, sizeof lamps[i].attenuation);
    }
    if (FxValue* value = record->params[PARAM_LIGHT_COUNT]) value->SetFloat(static_cast<float>(plain));
    if (plain == 0) return;
    SendVector(PARAM_LIGHT_COORDS, coords[0], plain * 4);
    SendVector(PARAM_LIGHT_COLORS, colors[0], plain * 4);
    SendVector(PARAM_LIGHT_ATTENS, attenuations[0], plain * 4);
}

// ---- Skins ----

int BoneOf(const DrawEntry& e, size_t i) {
    return std::min(e.transform + e.strip->palette[i], renderQueue.transforms.count - 1);
}

void Drawing::SendBones() {
    FxValue* worlds = record->params[PARAM_SKIN_WORLDS];
    if (!entry->skinned || !worlds) return;
    Mat4 palette[16];
    for (size_t i = 0; i < 16; ++i) palette[i] = renderQueue.transforms[BoneOf(*entry, i)];
    for (Mat4& m : palette) m.m[3][3] = 1;
    worlds->Set(palette[0].Data(), 16 * 16);
}

void Drawing::SendBoneLights() {
    FxValue* lights = record->params[PARAM_SKIN_LIGHTS];
    if (!entry->skinned || !lights) return;
    float vectors[16][4];
    for (size_t i = 0; i < 16; ++i) {
        Mat4 inverse = math_InvertFloatMatrix(renderQueue.transforms[BoneOf(*entry, i)]);
        Vec3 v = math_Normalize(math_RotateFloat(inverse, renderQueue.lighting.direction)) * -1;
        const float with[4] = {v.x, v.y, v.z, 1};
        std::memcpy(vectors[i], with, sizeof with);
    }
    lights->Set(vectors[0], 16 * 4);
}

// ---- Drawing ----

void Drawing::SendGround() {
    FxValue* picture = record->params[PARAM_TEX_CUR_PROJ];
    if (!picture) return;
    const Mat4& at = TransformOf(*entry);
    Mat4 matrix = math_FloatIdentity();
    GTexture* tile = polytrn_GetDetailTileTransform(static_cast<int>(std::floor(at.m[3][0])),
                                                    static_cast<int>(std::floor(at.m[3][2])), &matrix);
    if (!tile) tile = gsys_State.grayTexture;
    picture->SetTexture(tile ? tile->texture : nullptr);
    if (FxValue* value = record->params[PARAM_TEX_PROJ1]) value->SetMatrix(matrix);
}

void Drawing::Open(int number) {
    if (effect == record->effect.get() && technique == descriptor->technique && pass == number) return;
    if (effect != record->effect.get() || technique != descriptor->technique) ++renderQueue.now.effects;
    effect = record->effect.get(), technique = descriptor->technique, pass = number;
    effect->Begin(technique);
    effect->BeginPass(number);
}

void Drawing::DrawStrip() {
    const RModelStrip& s = *entry->strip;
    int count = static_cast<int>(s.indexCount), primitives = s.isStrip ? count - 2 : count / 3;
    effect->Commit();
    gpu.DrawIndexedPrimitive(s.isStrip ? PT_TRIANGLESTRIP : PT_TRIANGLELIST, binding->baseVertex + s.firstVertex, 0,
                             s.vertexCount, binding->startIndex + static_cast<int>(s.firstIndex), primitives);
    ++renderQueue.now.draws;
    renderQueue.now.primitives += primitives;
    renderQueue.now.vertices += s.vertexCount;
}

void Drawing::DrawPass(int number) {
    const EffectPass& p = descriptor->passes[number];
    uint32_t f = p.flags;
    if ((f & PASS_UNPROJECTED_ONLY && projected) || (f & PASS_PROJECTED_ONLY && !projected) ||
        (f & PASS_PER_LIGHT && !plain) || (f & PASS_PER_PROJECTED && !projected) || (p.lamps >= 0 && p.lamps != plain))
        return;
    Open(number);
    SetStates(p);
    SendLighting();
    gsys_BindEffectParams(*record, entry->material, &TransformOf(*entry), entry->replacement, entry->normals);
    if (f & PASS_LIGHT_DIRECTIONS) SendBoneLights();
    if (descriptor->hardwareLights) EnableLamps();
    if (f & PASS_LIGHT_ARRAYS) SendLightArrays();
    if (entry->type == TYPE_ON_GROUND) SendGround();
    if (!(f & (PASS_PER_LIGHT | PASS_PER_PROJECTED))) return DrawStrip();

    for (int i = 0; i < entry->lightCount; ++i) {
        bool throws = light_IsProjected(entry->lights[i]);
        LightShaderParams light;
        if (throws != !(f & PASS_PER_LIGHT)) continue;
        if (throws) {
            Mat4 texture;
            int target;
            if (!light_GetProjectedParams(entry->lights[i], &light, &texture, renderQueue.depthMaskPlane, &target))
                continue;
            if (FxValue* value = record->params[PARAM_SPOT_PROJ]) value->SetMatrix(texture);
            GTexture* picture = light_GetProjectedPicture(target);
            if (FxValue* value = record->params[PARAM_TEX_COOKIE]; value && picture)
                value->SetTexture(picture->texture);
            SendVector(PARAM_DEPTH_MASK_PLANE, renderQueue.depthMaskPlane);
        } else if (!light_GetShaderParams(entry->lights[i], &light)) {
            continue;
        }
        SendVector(PARAM_LIGHT_COORD, light.position);
        SendVector(PARAM_LIGHT_COLOR, light.color);
        SendVector(PARAM_LIGHT_ATTEN, light.attenuation);
        if (FxValue* value = record->params[PARAM_LIGHT_RANGE_RECIP]) value->SetFloat(light.position[3]);
        LightWindow window(entry->lights[i]);
        if (window.inSight) DrawStrip();
    }
}

void Drawing::Draw(const DrawEntry& e, Part part) {
    constexpr int MOST_PASSES = 4;
    entry = &e;
    record = e.material->effect;
    descriptor = &record->techniques[e.type];
    binding = &e.graphics->bindings[descriptor->vertexShader];
    if (!descriptor->technique || !binding->vertices || !binding->indices) return;   // evicted since it was submitted
    gpu.SetStreamSource(binding->vertices, 0, binding->stride);
    gpu.SetIndices(binding->indices);
    gpu.SetVertexDeclaration(binding->declaration);
    SendBones();
    for (int i = 0; i < e.material->registerCount; ++i) ctrlreg_Values[e.material->registers[i]].value = e.registers[i];
    projected = plain = 0;
    for (int i = 0; i < e.lightCount && !e.firstPassOnly; ++i)
        if (light_IsProjected(e.lights[i]))
            ++projected;
        else if (light_GetShaderParams(e.lights[i], &lamps[plain]))
            ++plain;
    int passes = e.firstPassOnly ? 1 : std::min(descriptor->passCount, MOST_PASSES);
    int added = 0;   // the first pass that a lamp adds
    while (added < passes && !(descriptor->passes[added].flags & (PASS_PER_LIGHT | PASS_PER_PROJECTED))) ++added;
    int first = part == PART_LAMPS ? added : 0, end = part == PART_UNLIT ? added : passes;
    for (int i = first; i < end; ++i) DrawPass(i);
}

}   // namespace

void queue_DrawList(std::span<const DrawEntry> list, bool opaque) {
    Drawing drawing;
    for (const DrawEntry& entry : list) drawing.Draw(entry, opaque ? Drawing::PART_UNLIT : Drawing::PART_ALL);
    for (const DrawEntry& entry : list)
        if (opaque && entry.lightCount > 0) drawing.Draw(entry, Drawing::PART_LAMPS);
    renderQueue.now.entries += static_cast<int>(list.size());
    fx_Finish();
}
