#include "worldrender/effects/marks/glass.h"
#include "audio/game/sound.h"
#include "core/math/random.h"
#include "core/text/names.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/terrain/surfaces.h"
#include "worldrender/effects/marks/parts.h"
#include "worldrender/particles/particles.h"
#include <cmath>
#include <cstdlib>

namespace {

struct GlassSection {
    const char *section, *point, *model;
    int mark;       // kind of scar
    Fixed radius;   // a hit so near to the point breaks the pane
};
constexpr GlassSection SECTIONS[] = {
    {"GLASS1", "GLASS", "eurhr2", 3, 0x20000},      {"GLASS1", "GLASS", "eurhr2a", 3, 0x20000},
    {"GLASS1", "GLASS", "eurhr2b", 3, 0x20000},     {"GLASS2", "GLASS02", "eurhr1", 4, 0x20000},
    {"GLASS2", "GLASS02", "eurhr1b", 4, 0x20000},   {"GLASS2", "GLASS02", "eurhr1c", 4, 0x20000},
    {"GLASS2", "GLASS02", "eurhr3", 4, 0x20000},    {"GLASS2", "GLASS02", "eurhr3b", 4, 0x20000},
    {"GLASS2", "GLASS02", "eurhr3c", 4, 0x20000},   {"GLASS1", "GLASS1", "atrm2a", 9, 0x8000},
    {"GLASS2", "GLASS2", "atrm2a", 14, 0x10000},    {"GLASS3", "GLASS3", "atrm2a", 16, 0x40000},
    {"GLASS1", "GLASS1", "atrm2b", 9, 0x8000},      {"GLASS2", "GLASS2", "atrm2b", 14, 0x10000},
    {"GLASS3", "GLASS3", "atrm2b", 15, 0x40000},    {"GLASS1", "GLASS1", "atrm2c", 9, 0x8000},
    {"GLASS2", "GLASS2", "atrm2c", 14, 0x10000},    {"GLASS3", "GLASS3", "atrm2c", 15, 0x40000},
    {"GLASS1", "GLASS1", "ctrblda", 7, 0x20000},    {"GLASS2", "GLASS2", "ctrblda", 8, 0x10000},
    {"GLASS1", "GLASS1", "ctrbldb", 7, 0x20000},    {"GLASS2", "GLASS2", "ctrbldb", 8, 0x10000},
    {"GLASS1", "GLASS01", "airtowr1", 13, 0x20000}, {"GLASS1", "GLASS1", "atrm1a", 9, 0x8000},
    {"GLASS2", "GLASS2", "atrm1a", 10, 0x10000},    {"GLASS3", "GLASS3", "atrm1a", 11, 0x80000},
    {"GLASS4", "GLASS4", "atrm1a", 12, 0x20000},    {"GLASS1", "GLASS1", "atrm1b", 9, 0x8000},
    {"GLASS2", "GLASS2", "atrm1b", 10, 0x10000},    {"GLASS3", "GLASS3", "atrm1b", 11, 0x80000},
    {"GLASS4", "GLASS4", "atrm1b", 12, 0x20000},    {"GLASS1", "GLASS1", "atrm1c", 9, 0x8000},
    {"GLASS2", "GLASS2", "atrm1c", 10, 0x10000},    {"GLASS3", "GLASS3", "atrm1c", 11, 0x80000},
    {"GLASS4", "GLASS4", "atrm1c", 12, 0x20000},
};

struct PaneEffect {
    const char* name;
    float hitChance, blastChance;
};
constexpr PaneEffect EFFECTS[] = {{"Effect_BldGlassExp", 1.0f, 0.33f},
                                  {"Effect_BldPaperExp", 0.1f, 0.05f},
                                  {"Effect_BldFireExp", 0.2f, 0.05f},
                                  {"Effect_BldDustExp", 0.33f, 0.1f}};

const GlassSection* FindSection(const GpmModel* model, std::string_view section) {
    for (const GlassSection& row : SECTIONS)
        if (model && name_Same(row.model, model->name) && name_Same(row.section, section)) return &row;
    return nullptr;
}

constexpr const char* SECTION_NAMES[] = {"GLASS1", "GLASS2", "GLASS3", "GLASS4"};

struct Pane {
    FixedVec place, direction;   // it looks outwards
    int part;
};
// Calls `f` for the middle of each pane of the section.
template <class F> void ForPanes(DCB* object, const GpmModel& model, const GlassSection& section, F&& f) {
    const FixedMatrix& matrix = sim_GetObjectMatrix(object);
    for (const GpmUserpoint& point : model.userpoints) {
        if (!name_Same(point.name, section.point)) continue;
        Pane pane{.part = point.subObject};
        math_TransformFixed(matrix, point.position, &pane.place);
        geo_RotatePoint(matrix, point.orientation, &pane.direction);
        f(pane);
    }
}

void SpawnEffects(DCB* object, const Pane& pane, bool blast) {
    for (const PaneEffect& effect : EFFECTS)
        if (glass_RollEffect(effect.name, blast))
            ptl_SpawnEffect({.name = effect.name, .owner = object, .position = pane.place}, &pane.direction);
}

// --- What a blast meets: the face at the pane, on the line from the blast

Vec3 VertexOf(const CModel& model, const CObject& part, uint16_t index) {
    const CVertex& v = model.vertices[static_cast<size_t>(part.firstVertex + index)];
    return Vec3{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)} * (1 / 256.0f);
}

MarkHit FindPaneFace(DCB* object, const GpmModel& shown, FixedVec from, FixedVec pane) {
    constexpr float REACH = 0.5f;   // metres between the point that names a pane and its faces
    const CModel& model = shown.collision;
    MarkHit hit;
    float nearest = REACH;
    for (size_t i = 0; i < model.objects.size(); ++i) {
        const CObject& part = model.objects[i];
        FixedMatrix inverse;
        math_InvertFixedScaled(mark_PartMatrix(object, static_cast<int>(i), /*asDrawn=*/false), dcb_GetScale(object),
                               &inverse);
        auto local = [&inverse](FixedVec p) {
            geo_TransformPoint(inverse, p, &p);
            return Vec3{math_ToFloat(p.x), math_ToFloat(p.y), math_ToFloat(p.z)};
        };
        Vec3 start = local(from), way = local(pane) - start;
        float length = math_Length(way);
        for (int f = 0; f < part.faceCount; ++f) {
            const CFace& face = model.faces[static_cast<size_t>(part.firstFace + f)];
            const MarkTriangle corners{VertexOf(model, part, face.vertex[0]), VertexOf(model, part, face.vertex[1]),
                                       VertexOf(model, part, face.vertex[2])};
            float along = mark_Cross(corners, start, way), away = std::abs(along - 1) * length;
            if (along < 0 || away >= nearest || face.flags & CFACE_NO_SCARS) continue;
            nearest = away;
            hit = {static_cast<int>(i), f, face.surface};
        }
    }
    return hit;
}

}   // namespace

bool glass_RollEffect(std::string_view effect, bool blast) {
    if (effect.empty()) return false;
    for (const PaneEffect& row : EFFECTS)
        if (name_Same(row.name, effect)) {
            float chance = blast ? row.blastChance : row.hitChance;
            return static_cast<uint32_t>(chance * 100) >= math_Random() % 100;
        }
    return true;
}

int glass_HitSection(std::string_view section, DCB* object, const MarkHit& hit, FixedVec place, int type) {
    const GpmModel* model = sim_GetShownModel(object);
    const GlassSection* row = FindSection(model, section);
    if (!row || object->item->attrib & ITEM_NO_SCAR || scar_GetDecalType(type) < 0) return 0;
    int panes = 0;
    ForPanes(object, *model, *row, [&](const Pane& pane) {
        auto near = [row](Fixed a, Fixed b) { return std::abs(int64_t{a} - b) <= row->radius; };
        if (!near(place.x, pane.place.x) || !near(place.y, pane.place.y) || !near(place.z, pane.place.z)) return;
        ++panes;
        if (scar_AddModelScar(object, hit, pane.place, row->mark, /*wide=*/false))
            SpawnEffects(object, pane, /*blast=*/false);
    });
    return panes;
}

void glass_OnRoundHit(DCB* object, const MarkHit& hit, FixedVec place, int type) {
    if (type == 0 || !object || !object->item || object->flags & DCB_HIDDEN) return;
    for (const char* section : SECTION_NAMES)
        if (glass_HitSection(section, object, hit, place, type)) return;
    if (type != 2)
        scar_AddDecal(object, hit, place, hit.surface == TSD_GLASS ? MARK_BULLET_HOLE : MARK_SCORCH, /*turned=*/true);
}

void glass_OnBlast(DCB* object, FixedVec centre, Fixed radius, std::string_view section) {
    if (!object || !object->item || object->item->kind != KIND_BUILDING) return;
    const GpmModel* model = sim_GetShownModel(object);
    const GlassSection* row = FindSection(model, section);
    if (!row) return;
    bool smashed = false;
    ForPanes(object, *model, *row, [&](const Pane& pane) {
        if (scar_HasScarAt(object, pane.place) || math_Length(pane.place - centre) > radius) return;
        MarkHit hit = FindPaneFace(object, *model, centre, pane.place);
        if (!scar_AddModelScar(object, hit, pane.place, row->mark, /*wide=*/false)) return;
        if (hit.surface == TSD_GLASS) dcb_BreakPart(object, hit.part, pane.direction, pane.place);
        if (!smashed) snd_Play3DDelayed(snd_Named.glass_smash, pane.place, object);   // all at once: one is enough
        smashed = true;
        SpawnEffects(object, pane, /*blast=*/true);
    });
}

void glass_MarkBroken(DCB* house, int breaks) {
    const GpmModel* model = house->item ? sim_GetShownModel(house) : nullptr;
    bool stands = house->hidden_parts && !(house->flags & DCB_DEAD);
    if (!model || !stands || house->item->kind != KIND_BUILDING) return;
    for (const char* section : SECTION_NAMES)
        if (const GlassSection* row = FindSection(model, section))
            ForPanes(house, *model, *row, [&](const Pane& pane) {
                bool isGone = pane.part < 32 && house->hidden_parts >> pane.part & 1;
                if (!isGone || scar_HasScarAt(house, pane.place)) return;
                MarkHit outside = FindPaneFace(house, *model, pane.place + math_Normalized(pane.direction), pane.place);
                bool marked = scar_AddModelScar(house, outside, pane.place, row->mark, /*wide=*/false);
                if (!marked || pane.part != breaks) return;
                snd_Play3DDelayed(snd_Named.glass_smash, pane.place, house);
                SpawnEffects(house, pane, /*blast=*/false);
            });
}
