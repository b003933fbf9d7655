#include "render/queue/queue.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "platform/system/timer.h"
#include "render/queue/entry.h"
#include "world/models/pose/subobjects.h"
#include "world/objects/classes/ctrlreg.h"
#include <algorithm>
#include <bit>
#include <cstring>

QueueState renderQueue;
uint32_t (*render_Clock)() = time_TickMs;

DrawState& render_CurrentState() { return renderQueue.states[renderQueue.state]; }
DrawState& render_PushState() {
    ASSERT(renderQueue.state + 1 < DRAW_STATES);
    int next = std::min(renderQueue.state + 1, DRAW_STATES - 1);
    renderQueue.states[next] = render_CurrentState();
    renderQueue.state = next;
    return render_CurrentState();
}
void render_PopState() {
    ASSERT(renderQueue.state > 0);
    renderQueue.state = std::max(renderQueue.state - 1, 0);
}

// ---- Submitting ----

namespace {

// Opaque things by alpha test, coarse depth and effect, so that neighbours share states.
uint32_t OpaqueKey(const GpmMaterial& m, float depth) {
    auto d = static_cast<uint32_t>(std::clamp(depth, 0.0f, 1023.0f));
    uint32_t effect = static_cast<uint32_t>(m.effect->index), test = m.flags & MATERIAL_ALPHA_TEST;
    return ((((d >> 8) << 6 & 0xff) | (effect & 0x3f) | (test << 8 & 0x1ff)) << 6) | (d >> 4 & 0x3f);
}
// Far before near.
uint32_t TranslucentKey(float depth) { return ~std::bit_cast<uint32_t>(std::max(depth, 0.0f)); }

EffectType TypeOf(uint32_t submit, bool skinned) {
    uint32_t state = render_CurrentState().flags;
    if (state & STATE_CLIPPED || (submit & SUBMIT_CLIPPED && !skinned)) return TYPE_CLIPPED;
    if (state & STATE_SUN_SHADOW) return TYPE_SUN_SHADOW;
    if (state & STATE_LIGHT_SHADOW || submit & SUBMIT_LIGHT_SHADOW) return TYPE_LIGHT_SHADOW;
    if (submit & SUBMIT_SUN_SHADOW) return TYPE_SUN_SHADOW;
    return submit & SUBMIT_ON_GROUND ? TYPE_ON_GROUND : TYPE_NORMAL;
}

// The first lights that may shine on the object that is being submitted.
void ChooseLights(DrawEntry* entry) {
    entry->lightCount = 0;
    for (LightHandle light : light_GetCandidates()) {
        if (entry->lightCount == ENTRY_LIGHTS) return;
        if (light_PassesOwnerFilter(light) && light_LightsShaderObjects(light))
            entry->lights[entry->lightCount++] = light;
    }
}

void Add(int list, DrawEntry entry, uint32_t key) {
    entry.key = key;
    renderQueue.lists[list].Add(entry);
}

struct Submission {
    RModel& level;
    uint32_t flags;
    DrawEntry common;   // what all its entries share
    int firstTransform;

    void Take(const RModelStrip& strip, int transform, float depth, bool translucent, bool indoors) {
        const GpmMaterial& material = level.owner->materials[static_cast<size_t>(strip.material)];
        if (!material.effect) return;
        DrawEntry entry = common;
        entry.strip = &strip;
        entry.material = &material;
        entry.transform = transform;
        entry.indoors = indoors;
        for (int i = 0; i < material.registerCount; ++i)
            entry.registers[i] = ctrlreg_Values[material.registers[i]].value;
        if (!translucent) {
            Vec3 centre = math_TransformFloat(renderQueue.transforms[transform], level.skinned ? Vec3{} : strip.center);
            entry.distance = math_Length(centre - gsys_CameraPosition());
            Add(0, entry, OpaqueKey(material, depth));
        } else {
            bool below = flags & SUBMIT_UNDERWATER;
            if (!level.skinned) {
                Vec3 centre = math_TransformFloat(renderQueue.transforms[transform], strip.center);
                below = centre.y < renderQueue.waterHeight;
                depth = gsys_ViewDepth(centre);
            }
            Add(below ? 2 : 1, entry, TranslucentKey(depth));
        }
        if (level.skinned || flags & SUBMIT_NO_GLOW || !renderQueue.collectGlow || !(material.effect->flags & FX_GLOWS))
            return;
        if (material.effect->techniques[TYPE_GLOW].technique) entry.type = TYPE_GLOW;
        Add(3, entry, TranslucentKey(depth));
    }

    void TakeGroup(size_t subObject, bool translucent) {
        const RModelSubObj& o = level.subObjects[subObject];
        int transform = firstTransform + (level.skinned ? 0 : static_cast<int>(subObject));
        const Mat4& place = renderQueue.transforms[transform];
        if (!level.skinned && place.m[3][3] == 0) return;
        float depth = gsys_ViewDepth(math_GetMatrixPosition(place));
        bool indoors = flags & SUBMIT_INDOORS || (flags & SUBMIT_ROOMS && subObject > 0 && !level.skinned);
        int first = translucent ? o.firstStrip2 : o.firstStrip, count = translucent ? o.stripCount2 : o.stripCount;
        for (int i = first; i < first + count; ++i)
            Take(level.strips[static_cast<size_t>(i)], transform, depth, translucent, indoors);
    }
};

}   // namespace

void render_QueueModel(RModel* level, const Mat4* parts, const Mat4* world, uint32_t submitFlags,
                       const uint16_t* value) {
    QueueState& q = renderQueue;
    uint32_t now = render_Clock();
    modelgpm_SetTime(now);
    gsys_Camera.timeStamp = now;
    LevelGraphics* graphics = modelgpm_UploadLod(level);
    if (!graphics || !(level->skinned ? q.skinnedPath : q.segmentedPath) || level->subObjects.empty()) return;
    const DrawState& state = render_CurrentState();
    if (level->skinned && (state.flags & STATE_CLIPPED || submitFlags & SUBMIT_CLIPPED)) return;

    // Hidden parts keep their place in the list, so that a part's number finds its matrix.
    int first = q.transforms.count, count = static_cast<int>(level->subObjects.size());
    const Mat4* final = gsys_EvaluateSubObjects(*level, parts, world);
    if (q.transforms.capacity - first < count &&
        q.transforms.Reserve(std::max(first + count, q.transforms.capacity * 2)) != 0) {
        for (auto& list : q.lists) list.Clear();   // their entries name matrices that are gone
        return;
    }
    q.transforms.Append(final, count);

    DrawEntry common{};
    common.graphics = graphics;
    common.type = TypeOf(submitFlags, level->skinned);
    common.skinned = level->skinned;
    common.firstPassOnly = submitFlags & SUBMIT_FIRST_PASS;
    common.noDepthTest = submitFlags & SUBMIT_NO_DEPTH_TEST;
    common.value = value ? *value : uint16_t{0};
    common.lightFactor = state.lightFactor;
    common.lightTransfer = state.lightTransfer;
    common.replacement = state.replacement;
    common.normals = state.normals;
    ChooseLights(&common);
    Submission s{*level, submitFlags, common, first};
    bool all = level->skinned || !(submitFlags & SUBMIT_LIGHT_SHADOW);
    for (bool translucent : {false, true}) {
        if (translucent && !all) break;
        for (size_t i = 0; i < (level->skinned ? 1 : level->subObjects.size()); ++i) {
            if (submitFlags & SUBMIT_ROOMS) {   // a room's lamps shine on its own walls
                light_SetOwnerPart(static_cast<int>(i));
                ChooseLights(&s.common);
            }
            s.TakeGroup(i, translucent);
        }
    }
}

// ---- The frame ----

void RenderQueue::ReserveLists() {
    renderQueue.transforms.Reserve(8192);
    static constexpr int ENTRIES[4] = {1024, 256, 256, 256};
    for (int i = 0; i < 4; ++i) renderQueue.lists[i].Reserve(ENTRIES[i]);
}
void RenderQueue::FreeLists() {
    renderQueue.transforms.Free();
    for (auto& list : renderQueue.lists) list.Free();
}

void RenderQueue::Reset() {
    for (auto& list : renderQueue.lists) list.Clear();
    renderQueue.transforms.Clear();
    renderQueue.state = 0;
    renderQueue.states[0] = {};
    renderQueue.lightingDirty = true;
    renderQueue.now = {};
}

void RenderQueue::EndFrame() {
    ASSERT(renderQueue.state == 0);
    renderQueue.last = renderQueue.now;
    Ghw::ResetStateCache();
}

static void FlushList(int index, const QueueMark& since) {
    DynList<DrawEntry>& list = renderQueue.lists[index];
    int kept = std::min(since.entries[index], list.count);
    std::span<DrawEntry> entries(list.begin() + kept, list.end());
    std::ranges::sort(entries, {}, [](const DrawEntry& e) { return std::pair(e.key, e.distance); });
    if (!entries.empty() && Ghw::GetDevice()) queue_DrawList(entries, /*opaque=*/index == 0);
    list.count = kept;
}

QueueMark RenderQueue::Mark() {
    QueueMark mark;
    for (int i = 0; i < 4; ++i) mark.entries[i] = renderQueue.lists[i].count;
    return mark;
}

void RenderQueue::Flush(int list, const QueueMark& since) {
    renderQueue.lightingDirty = true;
    if (list == QUEUE_ALL) {
        for (int i : {0, 2, 1}) FlushList(i, since);
    } else if (list >= QUEUE_OPAQUE && list <= QUEUE_GLOW) {
        FlushList(list - 1, since);
    }
    Ghw::ResetStateCache();
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetRenderState(RS_BLENDOP, BLENDOP_ADD);
    ++renderQueue.now.flushes;
}

int RenderQueue::GetStat(int index) {
    const QueueStats& s = renderQueue.last;
    const int stats[6] = {s.vertices, s.primitives, s.draws, s.entries, s.effects, s.flushes};
    return index >= 0 && index < 6 ? stats[index] : 0;
}

// ---- The view ----

void RenderQueue::SetLighting(const SceneLighting* lighting) {
    SceneLighting& l = renderQueue.lighting;
    l = lighting ? *lighting : SceneLighting{};
    if (!lighting) return;
    for (int i = 0; i < 4; ++i) {
        l.indoors[i] = (l.floor[i] + l.ceiling[i]) / 2;
        l.outdoors[i] = (l.sky[i] + l.ambient[i]) / 2;
        if (!l.on) l.sun[i] = 0;
    }
}
void RenderQueue::SetDepthMaskPlane(const float plane[4]) { std::copy_n(plane, 4, renderQueue.depthMaskPlane); }
void RenderQueue::SetWaterHeight(float metres) { renderQueue.waterHeight = metres; }
void RenderQueue::SetWaterMatrix(const Mat4& matrix) { renderQueue.waterMatrix = matrix; }
void RenderQueue::SetMirrored(bool mirrored) { renderQueue.mirrored = mirrored; }
void RenderQueue::SetCollectGlow(bool on) { renderQueue.collectGlow = on; }
void RenderQueue::StepPaths() {
    QueueState& q = renderQueue;
    bool all = q.skinnedPath && q.segmentedPath, onlySkinned = !q.segmentedPath;
    q.skinnedPath = !all;
    q.segmentedPath = all || onlySkinned;
}
