// Marks of bullets and blasts on what was hit: each object has a ring of the latest.
#include "core/math/random.h"
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/gsys.h"
#include "render/visible/portals.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/effects/marks/parts.h"
#include "worldrender/effects/nearer.h"
#include <algorithm>
#include <cstdlib>

static constexpr int RING = 256;
static constexpr size_t OBJECT_RINGS = 128;

struct Decal {
    DCB* owner = nullptr;         // null: the place is free
    FixedVec place, across, up;   // of an object's ring in the space of its part, else in the world
    Fixed half = 0;
    int texture = 0, part = 0;
};
struct DecalRing {
    DCB* owner = nullptr;   // null: the world's, or free
    std::vector<Decal> decals = std::vector<Decal>(RING);
    int next = 0;
};

static struct {
    DecalRing world;
    std::vector<DecalRing> objects;
    std::vector<MarkVertex> lists[MARK_TEXTURES];   // of the view that is drawn
} marks;

// --- Where

const CFace* mark_FindFace(const GpmModel* model, const MarkHit& hit) {
    if (!model || hit.part < 0 || static_cast<size_t>(hit.part) >= model->collision.objects.size()) return nullptr;
    const CObject& part = model->collision.objects[static_cast<size_t>(hit.part)];
    if (hit.face < 0 || hit.face >= part.faceCount) return nullptr;
    const CFace& face = model->collision.faces[static_cast<size_t>(part.firstFace + hit.face)];
    return face.flags & CFACE_NO_SCARS || face.normal >= part.normalCount ? nullptr : &face;
}

FixedVec mark_FaceNormal(const GpmModel& model, const MarkHit& hit, const CFace& face) {
    const CObject& part = model.collision.objects[static_cast<size_t>(hit.part)];
    const CVertex& n = model.collision.normals[static_cast<size_t>(part.firstNormal + face.normal)];
    return {n.x * 4, n.y * 4, n.z * 4};
}

FixedMatrix mark_PartMatrix(DCB* object, int part, bool asDrawn) {
    FixedMatrix matrix = sim_GetObjectMatrix(object), pose;
    if (asDrawn && dcb_PoolOf(object) == POOL_MOVING && !object->parent) {
        Fixed scale = dcb_GetScale(object);
        math_AnglesToMatrixScaled(&matrix, sim_GetDrawPose(object), scale ? scale : FIXED_ONE);
    }
    const GpmModel* model = sim_GetShownModel(object);
    if (model && part >= 0 && static_cast<size_t>(part) < model->collision.objects.size() &&
        sim_GetPartPose(object, model->collision, part, &pose))
        math_MulFixedMatrix(matrix, pose, &matrix);
    return matrix;
}

bool mark_IsVisible(const DCB* object) {
    if (object->flags & DCB_HIDDEN) return false;
    if (object->item->kind == KIND_BUILDING) return render_GetRoomMask(object) != 0;
    bool indoors = false;
    for (RoomRef room : object->rooms) {
        if (!room) continue;
        indoors = true;
        const DCB* building = dcb_RoomBuilding(room);
        if (building && render_IsRoomVisible(building, dcb_RoomNumber(room))) return true;
    }
    return !indoors;
}

// --- Adding

// Any direction that lies in the surface.
static FixedVec TangentOf(FixedVec n) {
    Fixed x = std::abs(n.x), y = std::abs(n.y), z = std::abs(n.z);
    FixedVec t;
    if (x > y && x > z)
        t = z < y ? FixedVec{n.y, -n.x, 0} : FixedVec{n.z, 0, -n.x};
    else if (y > x && y > z)
        t = z < x ? FixedVec{-n.y, n.x, 0} : FixedVec{0, n.z, -n.y};
    else
        t = y < x ? FixedVec{-n.z, 0, n.x} : FixedVec{0, -n.z, n.y};
    math_NormalizeFixed(t.x, t.y, t.z);
    return t;
}

static void Turn(Decal* d, Angle angle) {
    int64_t s = math_Sin(angle), c = math_Cos(angle);
    auto mix = [](FixedVec a, int64_t fa, FixedVec b, int64_t fb) {
        auto axis = [&](Fixed p, Fixed q) { return static_cast<Fixed>((p * fa + q * fb) >> 22); };
        return FixedVec{axis(a.x, b.x), axis(a.y, b.y), axis(a.z, b.z)};
    };
    FixedVec across = mix(d->across, c, d->up, -s);
    d->up = mix(d->up, c, d->across, s);
    d->across = across;
}

static DecalRing* RingOf(DCB* object) {
    for (DecalRing& ring : marks.objects)
        if (ring.owner == object) return &ring;
    auto free = std::find_if(marks.objects.begin(), marks.objects.end(), [](const DecalRing& r) { return !r.owner; });
    if (free == marks.objects.end()) {
        if (marks.objects.size() >= OBJECT_RINGS) return nullptr;
        free = marks.objects.emplace(marks.objects.end());
    }
    *free = {};
    free->owner = object;
    return &*free;
}

// A program without a picture needs no marks.
static bool LayOnSurface(const GpmModel& model, size_t part, Fixed half, FixedVec* place, FixedVec* normal) {
    constexpr float PICTURE = 0.33f;   // of a square's half, which the mark fills
    if (!Ghw::GetDevice()) return false;
    MarkSpot spot{math_FixedToFloatVec(*place), math_Normalize(math_FixedToFloatVec(*normal))};
    if (!mark_LayOnSurface(model, part, math_ToFloat(half) * PICTURE, &spot)) return false;
    *place = math_FloatToFixedVec(spot.place);
    *normal = math_FloatToFixedVec(spot.normal);
    return true;
}

void scar_AddDecal(DCB* object, const MarkHit& hit, FixedVec place, int type, bool turned) {
    if (type == 0 || !object || !object->item || place.z <= envState.waterLevel || object->flags & DCB_WRECK) return;
    const GpmModel* model = sim_GetShownModel(object);
    const CFace* face = mark_FindFace(model, hit);
    int texture = scar_GetDecalType(type);
    if (!face || texture < 0) return;
    bool moves = dcb_PoolOf(object) == POOL_MOVING || object->item->attrib & ITEM_DOOR;
    DecalRing* ring = moves ? RingOf(object) : &marks.world;
    if (!ring) return;

    FixedMatrix matrix = mark_PartMatrix(object, hit.part, /*asDrawn=*/false), inverse;
    Fixed scale = dcb_GetScale(object);
    math_InvertFixedScaled(matrix, scale ? scale : FIXED_ONE, &inverse);
    Decal d{object};
    d.half = scar_GetDecalSize(type);
    geo_TransformPoint(inverse, place, &d.place);
    FixedVec normal = mark_FaceNormal(*model, hit, *face);
    bool lies = LayOnSurface(*model, static_cast<size_t>(hit.part), d.half, &d.place, &normal);
    if (!moves) {
        math_TransformFixed(matrix, d.place, &d.place);
        geo_RotatePoint(matrix, normal, &normal);
        math_NormalizeFixed(normal.x, normal.y, normal.z);
    }
    FixedVec tangent = TangentOf(normal);
    math_CrossFixed(&d.up, normal, tangent);
    d.across = -tangent;
    if (turned)
        Turn(&d, static_cast<Angle>(math_Random() << 16));   // the world's dice: also for a mark that is left out
    d.texture = texture;
    d.part = hit.part;
    if (!lies) return;
    ring->decals[static_cast<size_t>(ring->next)] = d;   // over the oldest
    ring->next = (ring->next + 1) % RING;
}

// --- Drawing

// Seen from behind there is none: most surfaces are not drawn there, and it would hang in the air before who sits in a
// cockpit.
static void AddSquare(const Decal& d, const FixedMatrix* matrix, FixedVec eye, uint32_t colour) {
    float half = math_ToFloat(d.half);
    FixedVec at = d.place, across = d.across, up = d.up;
    if (matrix) {
        math_TransformFixed(*matrix, d.place, &at);
        geo_RotatePoint(*matrix, d.across, &across);
        geo_RotatePoint(*matrix, d.up, &up);
    }
    FixedVec normal;
    math_CrossFixed(&normal, up, across);
    if (math_Dot(normal, eye - at) <= 0) return;
    Vec3 p = math_FixedToFloatVec(at), a = math_FixedToFloatVec(across) * half, b = math_FixedToFloatVec(up) * half;
    const MarkVertex corners[4] = {
        {p - a - b, colour, 0, 0}, {p + a - b, colour, 1, 0}, {p - a + b, colour, 0, 1}, {p + a + b, colour, 1, 1}};
    for (int i : {0, 1, 2, 2, 1, 3}) marks.lists[d.texture].push_back(corners[i]);
}

// As a pane that the same round broke.
static bool IsBrokenOff(const DCB* object, int part) { return part < 32 && object->hidden_parts >> part & 1; }

static void Gather(const DecalRing& ring, CameraFrustum* camera) {
    Fixed range = envState.FogDist.current;
    int part = -1;
    FixedMatrix matrix;
    for (const Decal& d : ring.decals) {
        if (!d.owner || IsBrokenOff(d.owner, d.part) || !mark_IsVisible(d.owner)) continue;
        if (ring.owner && part != d.part) matrix = mark_PartMatrix(ring.owner, part = d.part, /*asDrawn=*/true);
        FixedVec at = d.place;
        if (ring.owner) math_TransformFixed(matrix, d.place, &at);
        int64_t reach = int64_t{range} + d.half;
        FixedVec eye = camera->view.pose.position;
        if (std::abs(int64_t{at.x} - eye.x) > reach || std::abs(int64_t{at.y} - eye.y) > reach) continue;
        FixedVec seen = geo_ToView(*camera, at);
        if (geo_FrustumTest(camera, &seen, d.half) == FRUSTUM_OUTSIDE) continue;
        AddSquare(d, ring.owner ? &matrix : nullptr, eye, envState.OutDoor | 0xff000000);
    }
}

void scar_BuildDecalLists(CameraFrustum* camera) {
    for (auto& list : marks.lists) list.clear();
    if (!Ghw::GetDevice()) return;
    Gather(marks.world, camera);
    for (const DecalRing& ring : marks.objects)
        if (ring.owner) Gather(ring, camera);
}

void scar_DrawDecals() {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu) return;
    DrawNearer nearer(0.002f);
    Ghw::SetFogMode(0);
    gpu->SetVertexShader(nullptr);
    gpu->SetTransform(TS_WORLD, math_FloatIdentity());
    gpu->SetFVF(MARK_FORMAT);
    for (int i = 0; i < MARK_TEXTURES; ++i) {
        const std::vector<MarkVertex>& list = marks.lists[i];
        if (list.empty() || !scar_GetMaterial(i)) continue;
        Ghw::SelectMaterial(scar_GetMaterial(i), MODE_NO_LIGHTING | MODE_NO_CULL);
        Ghw::SetAlphaTest(128);
        gpu->DrawPrimitiveUP(PT_TRIANGLELIST, static_cast<int>(list.size()) / 3, list.data(), sizeof(MarkVertex));
    }
    mark_DrawScars();
    gpu->SetTransform(TS_WORLD, math_FloatIdentity());
    Ghw::ResetStateCache();
}

// --- Life

void scar_ForgetObject(DCB* object) {
    for (Decal& d : marks.world.decals)
        if (d.owner == object) d = {};
    for (DecalRing& ring : marks.objects)
        if (ring.owner == object) ring = {};
    scar_FreeObjectScars(object);
}

void scar_StartMission() { scar_EndMission(); }
void scar_EndMission() {
    marks = {};
    mark_FreeAllScars();
}
