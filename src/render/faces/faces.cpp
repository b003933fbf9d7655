#include "render/faces/faces.h"
#include "audio/voices/radio.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/slots.h"
#include "core/files/files.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/target.h"
#include "gfx/system/gsys.h"
#include "platform/system/timer.h"
#include "render/faces/grm.h"
#include "render/frame/frame.h"
#include "render/queue/queue.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/soldier/person.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <cstdlib>

static constexpr float BLEND_STEP = 0.125f;   // a tick
static constexpr uint32_t LOOK_FRAMES = 64;   // the eyes turn elsewhere
static constexpr Fixed OUT_OF_SIGHT = 0x40000000;
static constexpr Fixed CLOSE = 0x14000;   // drawn anew in every frame, others in one of four
static constexpr Fixed FINE = 8 << 16;    // from further off nobody sees that creases move: the model's own serve

FaceTextures face_Textures;

static struct {
    FaceInstance instances[MAX_FACES];
    int instanceCount = 0;
    struct {
        std::string file;
        GrmMesh mesh;
    } meshes[MAX_FACE_MESHES];
    int meshCount = 0;
    bool hasMedia = false;   // a mesh that comes later loads its pictures at once
    FaceTextures targets[FACE_TARGETS];
    uint32_t frames = 0, renders = 0;
} faces;

static constexpr struct {
    const char *name, *tag;   // nothing reads the tag: files and scripts have the name
} EXPRESSIONS[FACE_EXPRESSIONS] = {
    {"NORMAL", "FACEANIM_NORMAL"},   {"HAPPY", "FACEANIM_HAPPY"}, {"SAD", "FACEANIM_SAD"},
    {"SMIRK", "FACEANIM_SMIRK"},     {"ANGRY", "FACEANIM_ANGRY"}, {"SURPRISE", "FACEANIM_SURPRISE"},
    {"DISGUST", "FACEANIM_DISGUST"}, {"FEAR", "FACEANIM_FEAR"},   {"AGGRESSIVE", "FACEANIM_AGGRESSIVE"}};

int face_FindExpression(std::string_view name) {
    for (int i = 0; i < FACE_EXPRESSIONS; ++i)
        if (name_Same(EXPRESSIONS[i].name, name)) return i;
    return -1;
}
const char* face_GetExpressionName(int i) { return i >= 0 && i < FACE_EXPRESSIONS ? EXPRESSIONS[i].name : nullptr; }

// ---- Meshes ----

int face_FindMesh(std::string_view path) {
    std::string file = file_SetExtension(file_BareName(path), "GRM");
    for (int i = faces.meshCount; i-- > 0;)
        if (name_Same(faces.meshes[i].file, file)) return i;
    if (faces.meshCount == MAX_FACE_MESHES) {
        log_Problem("%s: there are %d kinds of faces already", text_Printable(file).c_str(), MAX_FACE_MESHES);
        return -1;
    }
    auto& slot = faces.meshes[faces.meshCount];
    if (grm_Load(&slot.mesh, file) != 0) return -1;
    slot.file = file;
    if (faces.hasMedia) grm_LoadMedia(&slot.mesh);
    return faces.meshCount++;
}

template <class F> static void ForEachMesh(F&& f) {
    for (int i = 0; i < faces.meshCount; ++i) f(&faces.meshes[i].mesh);
}
void face_LoadMedia() {
    ForEachMesh(grm_LoadMedia);
    faces.hasMedia = true;
}
void face_FreeMedia() {
    ForEachMesh(grm_FreeMedia);
    faces.hasMedia = false;
}
void face_DestroyMeshes() { ForEachMesh(grm_Free); }

// ---- Instances ----

void face_ResetInstanceCount() {
    std::fill(std::begin(faces.instances), std::end(faces.instances), FaceInstance{});
    faces.instanceCount = 0;
}

void face_ResetInstances() {
    face_ResetInstanceCount();
    face_DestroyMeshes();
    faces.meshCount = 0;
}

FaceInstance* face_Get(uint16_t handle) {
    int slot = handle & 0x7FFF;
    return handle & 0x8000 && slot < faces.instanceCount ? &faces.instances[slot] : nullptr;
}

// The next slot; those that became free serve again when there is no other.
static FaceInstance* TakeSlot() {
    if (faces.instanceCount < MAX_FACES) return &faces.instances[faces.instanceCount++];
    for (FaceInstance& face : faces.instances)
        if (!face.owner) return &face;
    return nullptr;
}

uint16_t face_AttachToObject(DCB* object, std::string_view meshFile) {
    if (!Ghw::GetDevice()) return 0;
    int mesh = meshFile.empty() ? -1 : face_FindMesh(meshFile);
    FaceInstance* face = mesh < 0 ? nullptr : TakeSlot();
    if (!face) return 0;
    *face = {};
    face->owner = object;
    face->mesh = &faces.meshes[mesh].mesh;
    return static_cast<uint16_t>(0x8000 | (face - faces.instances));
}

void face_DetachObject(DCB* object) {
    if (FaceInstance* face = face_Get(object->face)) *face = {};
    object->face = 0;
}

bool face_Force(uint16_t handle, int expression, int changes) {
    FaceInstance* face = face_Get(handle);
    if (!face || expression < 0 || expression >= FACE_EXPRESSIONS) return false;
    face->forced = expression;
    face->forcedCount = changes;
    return true;
}

void face_SetPosition(uint16_t handle, const DCB* object) {
    FaceInstance* face = face_Get(handle);
    if (!face) return;
    face->x = object->pose.position.x;
    face->y = object->pose.position.y;
}

// ---- The tick ----

static int NextExpression(FaceInstance& face) {
    if (face.owner->flags & DCB_DEAD) return FACE_SURPRISE;
    if (face.forced >= 0) {
        int forced = face.forced;
        if (--face.forcedCount < 0) face.forced = -1;
        return forced;
    }
    if (face.defaultExpression >= 0) return face.defaultExpression;
    return static_cast<int>(time_TickMs() / 1024 % FACE_EXPRESSIONS);
}

static void MoveEyes(FaceInstance& face) {
    auto move = [&](float x, float y, float share) {
        face.eyeX += (x - face.eyeX) * share;
        face.eyeY += (y - face.eyeY) * share;
    };
    if (face.owner->flags & DCB_DEAD)
        move(0, -2.2f, 0.05f);
    else if (face.eyeOverrideTicks > 0)
        --face.eyeOverrideTicks, move(face.eyeOverrideX, face.eyeOverrideY, 0.25f);
    else
        move(face.eyeTargetX, face.eyeTargetY, 0.25f);
}

static void face_Tick(FaceInstance& face) {
    face.blend += BLEND_STEP;
    if (faces.frames % LOOK_FRAMES == 0) {
        auto anywhere = [] { return (static_cast<float>(math_RandomC() & 0x7FFF) - 16384) / 16384; };
        face.eyeTargetX = anywhere();
        face.eyeTargetY = anywhere();
    }
    if (face.blend >= 1) {
        face.blend = 0;
        face.previous = face.current;
        face.current = NextExpression(face);
    }
    MoveEyes(face);
    if (face.previous == face.current) face.blend = 1;
}

// Who has nothing to fight with runs and kneels for fear.
static int ExpressionOf(const PersonDcb& person) {
    if (person.attack_animation) return FACE_AGGRESSIVE;
    bool hides = person_GetStance(person) != STANCE_STAND || person_IsRunning(person);
    bool onFoot = !person.mounted_on;   // in a seat the bits of the stance mean other things
    return hides && onFoot && !wpn_InHand(&person) && !(person.flags & DCB_PLAYER) ? FACE_FEAR : FACE_NORMAL;
}

// What people do, and what is done to them, shows in their faces. Firing is serious work.
static void FollowOwner(FaceInstance& face) {
    constexpr int PAIN = 50;   // changes: nearly a second. Others did not notice a shorter one
    const PersonDcb* person = dcb_AsPerson(face.owner);
    if (!person) return;
    face.defaultExpression = ExpressionOf(*person);
    if (person->health < face.health) face_Force(person->face, FACE_DISGUST, PAIN);
    face.health = person->health;
    if (!person->weapon || person->weapon->state != WS_FIRE) return;
    face_Force(person->face, FACE_ANGRY, /*changes=*/15);
    face.eyeOverrideX = face.eyeOverrideY = 0, face.eyeOverrideTicks = 15;
}

void face_TickAll() {
    for (int i = 0; i < faces.instanceCount; ++i)
        if (FaceInstance& face = faces.instances[i]; face.owner) {
            face_SetPosition(face.owner->face, face.owner);
            FollowOwner(face);
            face_Tick(face);
        }
}

// ---- Drawing ----

void face_CreateTargets() {
    face_ReleaseTargets();
    int size = 256;
    for (FaceTextures& target : faces.targets) {
        target = {Ghw::CreateTargetEx(size, size, /*withDepth=*/false),
                  Ghw::CreateTargetEx(size, size, /*withDepth=*/false)};
        size /= 2;
    }
}

void face_ReleaseTargets() {
    face_UnbindTextures();
    for (FaceTextures& target : faces.targets) {
        for (GTexRT* texture : {target.base, target.detail})
            if (texture) Ghw::FreeTarget(texture);
        target = {};
    }
}

void face_OnDeviceReset() {
    for (FaceInstance& face : faces.instances) {
        face.active = false;   // the water's mirror draws people before the next frame assigns targets
        face.targetSlot = -1;
    }
}

static Fixed DistanceOf(const FaceInstance& face) {
    if (!face.owner || face.owner->flags & DCB_HIDDEN) return OUT_OF_SIGHT;
    if (face.owner == player_Local && cam_View.mode == CAMERA_EYES) return OUT_OF_SIGHT;
    FixedVec camera = render_Camera.view.pose.position;
    Fixed dx = std::abs(face.x - camera.x), dy = std::abs(face.y - camera.y);
    return std::max(dx, dy) + (std::min(dx, dy) >> 1);
}

static void AssignTargets() {
    FaceInstance* order[MAX_FACES];
    for (int i = 0; i < faces.instanceCount; ++i) {
        order[i] = &faces.instances[i];
        order[i]->distance = DistanceOf(*order[i]);
    }
    std::stable_sort(order, order + faces.instanceCount, [](auto* a, auto* b) { return a->distance < b->distance; });
    for (int i = 0; i < faces.instanceCount; ++i) {
        FaceInstance& face = *order[i];
        int slot = i < FACE_TARGETS && face.distance < OUT_OF_SIGHT ? i : -1;
        bool fine = face.distance < FINE;
        face.active = slot >= 0;
        face.slotChanged = face.active && (slot != face.targetSlot || fine != face.fine);
        face.fine = fine;
        face.targetSlot = slot;
    }
}

static void DrawInto(GTexRT* target, const GrmMesh& mesh, float blend, bool detail) {
    if (!target || Ghw::SelectTarget(target, 0x808080, FAR_DEPTH) != 0) return;
    if (Ghw::BeginScene() == 0) {
        grm_SetDrawTarget(0, 0, target->width, target->height);
        grm_DrawFace(mesh, blend, detail);
        Ghw::EndScene();
    }
    Ghw::DeselectTarget(target);
}

static void RenderFace(const FaceInstance& face) {
    auto number = static_cast<uint32_t>(&face - faces.instances);
    bool turn = ((number ^ faces.renders) & 3) == 0;
    if (!turn && face.owner != player_Local && !face.slotChanged && face.distance > CLOSE) return;
    // Whoever is heard opens their mouth, with whatever face they do it.
    float speech = radio_GetLoudness(face.owner);
    const char *previous = EXPRESSIONS[face.previous].name, *current = EXPRESSIONS[face.current].name;
    grm_SelectGestures(face.mesh, speech > 0 ? current : previous, speech > 0 ? "TALK" : current);
    float blend = speech > 0 ? speech : face.blend;
    grm_SetEyeOffset(face.mesh, face.eyeX * 0.02f, face.eyeY * 0.01f);
    const FaceTextures& target = faces.targets[face.targetSlot];
    if (face.fine) DrawInto(target.detail, *face.mesh, blend, /*detail=*/true);
    DrawInto(target.base, *face.mesh, blend, /*detail=*/false);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}

void face_RenderAll() {
    ++faces.frames;
    ++faces.renders;
    AssignTargets();
    for (int i = 0; i < faces.instanceCount; ++i)
        if (const FaceInstance& face = faces.instances[i]; face.active && face.owner) RenderFace(face);
}

void face_BindTextures(uint16_t handle) {
    const FaceInstance* face = face_Get(handle);
    ASSERT(!face || !face->active || (face->targetSlot >= 0 && face->targetSlot < FACE_TARGETS));
    face_Textures = face && face->active ? faces.targets[face->targetSlot] : FaceTextures{};
    if (face && !face->fine) face_Textures.detail = nullptr;
    render_CurrentState().replacement = face_Textures.base;
    render_CurrentState().normals = face_Textures.detail;
}

void face_UnbindTextures() {
    face_Textures = {};
    render_CurrentState().replacement = render_CurrentState().normals = nullptr;
}
