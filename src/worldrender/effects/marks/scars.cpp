// Marks on the triangles of buildings. All together they may take a megabyte; then the building that was hit longest
// ago loses its own.
#include "game/role.h"
#include "game/ticks.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "worldrender/effects/marks/parts.h"
#include <algorithm>
#include <bitset>
#include <cmath>
#include <list>

// Copies the triangles of a building's model round a hit, gives them texture coordinates centred
// on that hit, and draws the copies over the building later. scar_AddModelScar checks the hit,
// lets Marking collect triangles part by part, then makes room and files the result in the list
// that `all` holds. Each object points at its record in that list, and byte totals are kept both
// per record and overall, so adding and freeing must change all of these together. mark_DrawScars
// walks the records once the surfaces below are finished, and also drops those of dead objects.
static constexpr int SCAR_PARTS = 8;
static constexpr size_t MOST_BYTES = 1 << 20;
static constexpr int EVICTIONS = 4;

// Also serves as the batch in DrawTexture. Indices count from the start of this part's own
// vertices, so joining two of them means shifting the indices of the second.
struct ScarPart {
    std::vector<MarkVertex> vertices;   // in the part's space
    std::vector<uint16_t> indices;
};
struct Scar {
    int texture;
    FixedVec place;
    ScarPart parts[SCAR_PARTS];
    size_t Bytes() const {
        size_t sum = sizeof(Scar);
        for (const ScarPart& p : parts) sum += p.vertices.size() * sizeof(MarkVertex) + p.indices.size() * 2;
        return sum;
    }
};
// Objects keep the address of their record, so records live in a std::list, where adding or
// removing others does not move them.
struct ScarRecord {
    DCB* owner;
    std::vector<Scar> scars;
    size_t bytes = 0;
};

static struct {
    std::list<ScarRecord> records;
    size_t bytes = 0;
} all;

// --- Life

void scar_FreeObjectScars(DCB* object) {
    // Makes a second call harmless, which the drawing loop relies on: it goes on through the
    // remaining parts after a wreck has lost its record.
    if (!object->scars) return;
    // The record's bytes must be read before the next line destroys it.
    all.bytes -= object->scars->bytes;
    all.records.remove_if([object](const ScarRecord& r) { return &r == object->scars; });
    object->scars = nullptr;
}

void mark_FreeAllScars() {
    // The owners' pointers go first, as they would dangle once the list is emptied.
    for (ScarRecord& record : all.records) record.owner->scars = nullptr;
    all = {};
}

// Makes space by taking the scars of others, the longest unhurt first.
static bool MakeSpace(size_t bytes, const DCB* keep) {
    for (int i = 0; i < EVICTIONS && all.bytes + bytes > MOST_BYTES; ++i) {
        DCB* oldest = nullptr;
        for (const ScarRecord& r : all.records)
            if (r.owner != keep && (!oldest || r.owner->scar_tick < oldest->scar_tick)) oldest = r.owner;
        if (!oldest) break;
        scar_FreeObjectScars(oldest);
    }
    return all.bytes + bytes <= MOST_BYTES;
}

bool scar_HasScarAt(const DCB* object, FixedVec place) {
    return object->scars && std::any_of(object->scars->scars.begin(), object->scars->scars.end(),
                                        [place](const Scar& s) { return s.place == place; });
}

// --- Finding the triangles

namespace {

// Works on one scar. Distances are tested in the world, while normals and texture coordinates are
// worked out in the model's space, which is why the centre is kept in both.
struct Marking {
    static constexpr float FACING = 0.5f;   // a cosine: glass does not go round the corner of a window
    const RModel& mesh;
    Mat4 toWorld;
    Vec3 centre, centreInModel;   // of the mark
    Vec3 facing;                  // the way that the surface looks which was hit
    float half, listReach;        // how far triangles may be: of strips half, of lists the other
    Scar* scar;

    // Not when all corners lie beyond one side of the cube round the centre.
    bool Reaches(const MarkCorner (&c)[3], float reach) const {
        // A triangle that passes may still miss the cube, for instance by cutting past a corner.
        // That costs a few needless triangles but loses none that touch it.
        Vec3 p[3];
        for (int i = 0; i < 3; ++i) p[i] = math_TransformFloat(toWorld, c[i].position) - centre;
        auto outside = [reach](float a, float b, float d) {
            return (a > reach && b > reach && d > reach) || (a < -reach && b < -reach && d < -reach);
        };
        return !outside(p[0].x, p[1].x, p[2].x) && !outside(p[0].y, p[1].y, p[2].y) && !outside(p[0].z, p[1].z, p[2].z);
    }

    // Adds a whole triangle without clipping it, so its texture coordinates may run far outside 0
    // to 1.
    void Take(ScarPart* part, const MarkCorner (&c)[3], float reach) const {
        Vec3 mean = math_Normalize(c[0].normal + c[1].normal + c[2].normal);
        if (math_Dot(mean, facing) < FACING || !Reaches(c, reach)) return;
        Vec3 normal = math_Normalize(math_Cross(c[1].position - c[0].position, c[2].position - c[0].position));
        // A triangle without area has no plane to lay the picture on.
        if (normal == Vec3{}) return;
        // The centre is dropped straight onto the triangle's plane, so the picture stays centred
        // even where the hit lay before or behind the glass.
        Vec3 middle = centreInModel - normal * math_Dot(normal, centreInModel - c[0].position);
        float x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
        for (const MarkCorner& corner : c) {
            Vec3 d = (middle - corner.position) * (1 / half);
            // The picture is projected along the axis nearest to the normal, which stretches it
            // least. On a wall facing x, z and y give u and v. With `half` at 2, a corner 1 metre
            // below the middle gets v = 0.5 + 0.5 = 1.
            bool sideways = x >= y && x >= z, level = !sideways && y >= z;
            MarkVertex v{corner.position, 0, (sideways ? d.z : d.x) + 0.5f, (level ? d.z : d.y) + 0.5f};
            part->indices.push_back(Share(&part->vertices, v));
        }
    }

    // Neighbouring triangles meet in one vertex if the position is identical and the coordinates
    // differ by less than 0.1. Triangles projected along different axes usually differ more and
    // keep their own.
    static uint16_t Share(std::vector<MarkVertex>* vertices, const MarkVertex& v) {
        constexpr float SAME = 0.1f;
        auto near = [](float a, float b) { return std::abs(a - b) < SAME; };
        auto found = std::find_if(vertices->begin(), vertices->end(), [&](const MarkVertex& o) {
            return o.position == v.position && near(o.u, v.u) && near(o.v, v.v);
        });
        if (found == vertices->end()) found = vertices->insert(found, v);
        return static_cast<uint16_t>(found - vertices->begin());
    }

    void TakeAll() const {
        for (size_t i = 0; i < SCAR_PARTS; ++i)
            mark_ForTriangles(mesh, i, [this, part = &scar->parts[i]](const MarkCorner(&corners)[3], bool inStrip) {
                // A triangle adds at most three vertices, so this keeps each index within 16 bits.
                if (part->vertices.size() + 3 <= UINT16_MAX) Take(part, corners, inStrip ? half : listReach);
            });
    }
};

}   // namespace

bool scar_AddModelScar(DCB* object, const MarkHit& hit, FixedVec place, int type, bool wide) {
    // An exact match of the place counts as a repeat, so marking the same pane twice adds nothing.
    if (dcb_PoolOf(object) != POOL_STATIC || place.z <= envState.waterLevel || scar_HasScarAt(object, place))
        return false;
    const GpmModel* model = sim_GetShownModel(object);
    const CFace* face = mark_FindFace(model, hit);
    int texture = scar_GetDecalType(type);
    // ReadCorner takes six floats from each vertex, position and normal, hence the 24 bytes.
    if (!face || texture < 0 || model->skinned || model->levels.empty() || model->levels[0].stride < 24) return false;

    Scar scar{texture, place, {}};
    Mat4 matrix = math_FixedMatrixToFloat(sim_GetObjectMatrix(object));
    Vec3 centre = math_FixedToFloatVec(place);
    float half = math_ToFloat(scar_GetDecalSize(type));
    Marking{model->levels[0],
            matrix,
            centre,
            math_TransformFloat(math_InvertFloatMatrix(matrix), centre),
            math_FixedToFloatVec(mark_FaceNormal(*model, hit, *face)),
            half,
            wide ? half : 0.5f,
            &scar}
        .TakeAll();

    if (std::all_of(std::begin(scar.parts), std::end(scar.parts), [](const ScarPart& p) { return p.indices.empty(); }))
        return false;
    // Taken before the scar is moved into the record, which empties its vectors.
    size_t bytes = scar.Bytes();
    object->scar_tick = game_TickCount;
    if (!MakeSpace(bytes, object)) {
        // If even the evictions leave too little room, the object gives up its own scars as well,
        // so that later hits can find space.
        scar_FreeObjectScars(object);
        return false;
    }
    if (!object->scars) object->scars = &all.records.emplace_back(ScarRecord{object, {}, 0});
    object->scars->scars.push_back(std::move(scar));
    object->scars->bytes += bytes;
    all.bytes += bytes;
    return true;
}

// --- Drawing

// All scars of one texture on a part, in one draw for as many vertices as 16-bit indices reach.
static void DrawTexture(const ScarRecord& record, int part, int texture) {
    ScarPart batch;
    auto flush = [&] {
        if (batch.indices.empty()) return;
        // Daylight is filled in at the time of drawing, so old scars follow the changing light.
        for (MarkVertex& v : batch.vertices) v.colour = envState.OutDoor | 0xff000000;
        Ghw::SelectMaterial(scar_GetMaterial(texture), MODE_NO_LIGHTING | MODE_NO_DEPTH_WRITE | MODE_NO_CULL);
        Ghw::GetDevice()->DrawIndexedPrimitiveUP(PT_TRIANGLELIST, 0, static_cast<int>(batch.vertices.size()),
                                                 static_cast<int>(batch.indices.size()) / 3, batch.indices.data(),
                                                 batch.vertices.data(), sizeof(MarkVertex));
        batch = {};
    };
    for (const Scar& scar : record.scars) {
        const ScarPart& own = scar.parts[part];
        if (scar.texture != texture) continue;
        // With 40,000 vertices waiting and 30,000 to come, the sum passes 65,535: the first lot is
        // drawn and the next starts at index 0. A single scar always fits an empty batch.
        if (batch.vertices.size() + own.vertices.size() > UINT16_MAX) flush();
        // Must come before the vertices are appended, as the batch's present size is the shift.
        for (uint16_t index : own.indices)
            batch.indices.push_back(static_cast<uint16_t>(index + batch.vertices.size()));
        batch.vertices.insert(batch.vertices.end(), own.vertices.begin(), own.vertices.end());
    }
    flush();
}

void scar_DrawObjectScars(DCB* object, int part) {
    // Clears object->scars, so the test below then ends the call.
    if (object->flags & (DCB_DEAD | DCB_WRECK)) scar_FreeObjectScars(object);
    if (!object->scars || part < 0 || part >= SCAR_PARTS || !Ghw::GetDevice()) return;
    std::bitset<MARK_TEXTURES> used;
    for (const Scar& scar : object->scars->scars)
        if (!scar.parts[part].indices.empty() && scar_GetMaterial(scar.texture))
            used.set(static_cast<size_t>(scar.texture));
    if (used.none()) return;
    Ghw::SetFogMode(0);
    Ghw::GetDevice()->SetFVF(MARK_FORMAT);
    Ghw::GetDevice()->SetTransform(TS_WORLD, math_FixedMatrixToFloat(mark_PartMatrix(object, part, /*asDrawn=*/true)));
    for (int texture = 0; texture < MARK_TEXTURES; ++texture)
        if (used[static_cast<size_t>(texture)]) DrawTexture(*object->scars, part, texture);
}

// Not while their objects are drawn, which only queues them: scars need the finished surface below.
void mark_DrawScars() {
    for (auto next = all.records.begin(); next != all.records.end();) {
        // Steps on before drawing, because drawing may remove this very record from the list.
        DCB* owner = (next++)->owner;
        // Dead objects pass even when out of view, so that their scars are freed.
        if (!(owner->flags & (DCB_DEAD | DCB_WRECK)) && !mark_IsVisible(owner)) continue;
        for (int part = 0; part < SCAR_PARTS; ++part) scar_DrawObjectScars(owner, part);
    }
}
