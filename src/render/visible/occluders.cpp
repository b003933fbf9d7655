#include "render/visible/occluders.h"
#include "core/log/log.h"
#include "render/visible/sets.h"
#include "world/models/animmap.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <utility>

std::vector<KeptOccluder> render_Occluders;

static constexpr float LEAST_COVERAGE = 0.01f;
static constexpr float KEY_UNIT = 1 << 24;

void occl_Clear() { render_Occluders.clear(); }

// --- Outlines ----------------------------------------------------------------------------------------------

bool modelgpm_BuildOccluderPlanes(const Occluder& o, const Mat4& world, Vec3 eye, std::vector<ViewPlane4>* outline,
                                  std::vector<ViewPlane4>* faces) {
    auto vertex = [&](int i) { return animmap_TransformPoint(world, o.vertices[static_cast<size_t>(i)]); };
    auto normal = [&](int i) {
        const OccluderPlane& p = o.planes[static_cast<size_t>(i)];
        return math_RotateFloat(world, {p.a, p.b, p.c});
    };
    outline->clear();
    faces->clear();
    // An edge that two faces towards the camera share lies within the outline and cancels out.
    std::vector<uint16_t> edges;
    std::vector<uint8_t> farPlanes;
    for (const OccluderFace& face : o.faces) {
        Vec3 w = vertex(face.vertex), n = normal(face.plane);
        if (math_Dot(n, w - eye) <= 0) {
            for (uint16_t code : face.edges) {
                auto same =
                    std::find_if(edges.begin(), edges.end(), [code](uint16_t e) { return !((e ^ code) & 0x7FFF); });
                if (same == edges.end())
                    edges.push_back(code);
                else {
                    *same = edges.back();
                    edges.pop_back();
                }
            }
        } else if (std::find(farPlanes.begin(), farPlanes.end(), face.plane) == farPlanes.end()) {
            farPlanes.push_back(face.plane);
            faces->push_back({n.x, n.y, n.z, -math_Dot(n, w)});
        }
    }
    for (uint16_t code : edges) {
        Vec3 a = vertex(code & 0xFF), b = vertex(code >> 8 & 0x7F);
        Vec3 n = code & 0x8000 ? math_Cross(b - a, eye - a) : math_Cross(eye - a, b - a);
        n = math_Normalize(n);
        outline->push_back({n.x, n.y, n.z, -math_Dot(n, a)});
    }
    return outline->size() <= OCCLUDER_PLANES && faces->size() <= OCCLUDER_PLANES;
}

// --- Choosing ----------------------------------------------------------------------------------------------

void occl_Gather(DCB* building, CameraFrustum* camera) {
    const GpmModel* model = sim_GetShownModel(building);
    if (!model) return;
    Mat4 world = math_FixedMatrixToFloat(sim_GetObjectMatrix(building));
    Vec3 eye = math_FixedToFloatVec(camera->view.pose.position);
    for (const Occluder& o : model->occluders) {
        if (o.kind > OCCLUDER_BUILDING || static_cast<int>(render_Occluders.size()) >= OCCLUDERS_GATHERED) continue;
        Vec3 centre = animmap_TransformPoint(world, o.center);
        float radius = math_Length(math_RotateFloat(world, {o.radius, 0, 0}));   // at the building's scale
        FixedVec point = geo_ToView(*camera, math_FloatToFixedVec(centre));
        if (geo_FrustumTest(camera, &point, math_ToFixed(radius)) == FRUSTUM_OUTSIDE) continue;
        float away = std::max(math_Dot(centre - eye, centre - eye), 0.01f);
        float coverage = radius * radius / away;
        if (coverage <= LEAST_COVERAGE) continue;
        // Close to a wall the coverage nears infinity, which an integer cannot hold.
        auto key = static_cast<int32_t>(std::clamp(coverage * o.weight * KEY_UNIT, -2e9f, 2e9f));
        render_Occluders.push_back({building, &o, key, {}, {}});
    }
}

void occl_Choose(Vec3 eye) {
    std::stable_sort(render_Occluders.begin(), render_Occluders.end(), [](auto& a, auto& b) { return a.key > b.key; });
    if (render_Occluders.size() > OCCLUDERS_KEPT) render_Occluders.resize(OCCLUDERS_KEPT);
    std::erase_if(render_Occluders, [eye](KeptOccluder& k) {
        Mat4 world = math_FixedMatrixToFloat(sim_GetObjectMatrix(k.building));
        if (modelgpm_BuildOccluderPlanes(*k.occluder, world, eye, &k.outline, &k.faces)) return false;
        static bool told = false;
        if (!std::exchange(told, true))
            log_Problem("render_TOC() : too many planes generated! (%s) %zu %zu", k.building->item->name,
                        k.outline.size(), k.faces.size());
        return true;
    });
}

// --- Hiding ------------------------------------------------------------------------------------------------

static bool CornersAreHidden(const DCB* object, const std::vector<ViewPlane4>& outline) {
    const GpmModel* model = sim_GetShownModel(object);
    if (!model) return false;
    const FixedBox& box = model->collision.bounds;
    const FixedMatrix& matrix = sim_GetObjectMatrix(const_cast<DCB*>(object));
    for (int corner = 0; corner < 8; ++corner) {
        FixedVec p{corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                   corner & 4 ? box.max.z : box.min.z};
        math_TransformFixed(matrix, p, &p);
        Vec3 v = math_FixedToFloatVec(p);
        if (std::any_of(outline.begin(), outline.end(), [v](auto& plane) { return plane_Distance(plane, v) > 0; }))
            return false;
    }
    return true;
}

static bool HiddenBy(const KeptOccluder& k, const DCB* object, Vec3 centre, float radius) {
    // Only what lies behind one of the far faces can hide.
    if (std::none_of(k.faces.begin(), k.faces.end(), [&](auto& f) { return plane_Distance(f, centre) > 0; }))
        return false;
    bool inside = false;   // of the outline so far, at least with the centre
    for (const ViewPlane4& plane : k.outline) {
        float d = plane_Distance(plane, centre);
        inside = inside || d < 0;
        if (d <= -radius) continue;
        return inside && CornersAreHidden(object, k.outline);
    }
    return true;
}

bool occl_Hides(const DCB* object, Vec3 centre, float radius) {
    for (const KeptOccluder& k : render_Occluders) {
        if (k.building == object) continue;
        if (k.occluder->kind == OCCLUDER_BUILDING && !(render_GetRoomMask(k.building) & ROOMS_FROM_OUTSIDE)) continue;
        if (!HiddenBy(k, object, centre, radius)) continue;
        bool shows = k.throughLast > k.throughFirst &&
                     render_Portals.through.Touches(centre, radius, k.throughFirst, k.throughLast);
        if (!shows) return true;
    }
    return false;
}
