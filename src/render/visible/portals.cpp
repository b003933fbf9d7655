#include "render/visible/portals.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "render/visible/occluders.h"
#include "render/visible/sets.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <cmath>

PortalView render_Portals;

namespace {

constexpr int DEEPEST = 10;   // openings in a row
constexpr size_t SET_PLANES = 64;
constexpr size_t MOST_PENDING = 32;
constexpr float THICKEST_WALL = 0.35f;   // metres: from a room one looks through it to the portal
constexpr float JOIN_DISTANCE = 0.8f, JOIN_FACING = -0.9f, JOIN_GAP = 0.2f;

struct Portal {
    DCB* building;
    int index;            // among its model's occluders
    Vec3 point, normal;   // in the world
    bool joins;
};
// One side of two portals that touch. The model is shared by other buildings, so the mark is kept here.
struct Join {
    DCB* building;
    int portal;
    DCB* other;
    int otherRoom;
};
struct PendingRoom {
    DCB* building;
    int room;
};

struct {
    uint32_t masks[STATIC_MOST];
    std::vector<Join> joins;
    std::vector<PendingRoom> pending;   // rooms behind joined portals
} state;

const std::vector<Occluder>* OccludersOf(const DCB* building) {
    const GpmModel* model = sim_GetShownModel(building);
    return model && !model->occluders.empty() ? &model->occluders : nullptr;
}

// Null: it leads outside, also where a script has removed what stood behind it.
const Join* FindJoin(const DCB* building, int portal) {
    for (const Join& j : state.joins)
        if (j.building == building && j.portal == portal && j.other->item) return &j;
    return nullptr;
}

bool IsPortal(const Occluder& o) { return (o.kind == PORTAL_OUTSIDE || o.kind == PORTAL_ROOMS) && !o.faces.empty(); }

// Of length 1, whatever the building's scale: distances are measured along it.
Vec3 NormalOf(const Occluder& portal, const Mat4& world) {
    const OccluderPlane& p = portal.planes[portal.faces[0].plane];
    return math_Normalize(math_RotateFloat(world, {p.a, p.b, p.c}));
}

// --- The walk through the openings -------------------------------------------------------------------------

struct Walk {
    DCB* building;
    const std::vector<Occluder>& portals;
    Mat4 world;
    Vec3 eye;
    bool fromRoom;
    int startRoom;
    bool seeThrough;   // big openings: look on through the building and out again
    bool record;       // sight lines through it
    uint32_t visible = 0;
    int depth = 0;

    void Through(int room, std::span<const ViewPlane4> planes);

private:
    bool MakeSet(const Occluder& o, Vec3 point, Vec3 normal, std::span<const ViewPlane4> planes, uint64_t crossed,
                 std::vector<ViewPlane4>* set) const;
    // What is seen behind an opening that leads out of the building. True: the walk ends there.
    bool LeadsOut(const Occluder& o, int index, std::span<const ViewPlane4> set);
};

bool Walk::MakeSet(const Occluder& o, Vec3 point, Vec3 normal, std::span<const ViewPlane4> planes, uint64_t crossed,
                   std::vector<ViewPlane4>* set) const {
    std::vector<uint16_t> edges;
    for (const OccluderFace& face : o.faces)
        for (uint16_t code : face.edges) {
            auto same = std::find_if(edges.begin(), edges.end(), [code](uint16_t e) { return !((e ^ code) & 0x7FFF); });
            if (same == edges.end())
                edges.push_back(code);
            else
                edges.erase(same);
        }
    Vec3 centre = animmap_TransformPoint(world, o.center);
    auto inward = [&](Vec3 n, Vec3 through) {   // whichever way round the source lists an edge
        float d = -math_Dot(n, through);
        float side = math_Dot(n, centre) + d < 0 ? -1.0f : 1.0f;
        set->push_back({n.x * side, n.y * side, n.z * side, d * side});
    };
    for (uint16_t code : edges) {
        Vec3 a = animmap_TransformPoint(world, o.vertices[code & 0xFF]);
        Vec3 b = animmap_TransformPoint(world, o.vertices[code >> 8 & 0x7F]);
        inward(math_Normalize(math_Cross(b - a, eye - a)), a);
    }
    for (size_t i = 0; i < planes.size(); ++i)
        if (crossed >> i & 1) set->push_back(planes[i]);
    float away = math_Dot(normal, point - eye) < 0 ? -1.0f : 1.0f;
    set->push_back({normal.x * away, normal.y * away, normal.z * away, -math_Dot(normal, point) * away});
    if (set->size() <= SET_PLANES) return true;
    err_Log("render_VPT() : too many planes generated!");
    return false;
}

bool Walk::LeadsOut(const Occluder& o, int index, std::span<const ViewPlane4> set) {
    if (!fromRoom) {
        if (o.kind != PORTAL_OUTSIDE) return false;
        if (record && !FindJoin(building, index)) render_Portals.through.Add(set);
        return true;
    }
    if (const Join* join = FindJoin(building, index)) {
        if (state.pending.size() < MOST_PENDING) state.pending.push_back({join->other, join->otherRoom});
        return true;
    }
    if (o.kind != PORTAL_OUTSIDE) return false;
    render_Portals.outsideSeen = true;
    render_Portals.openings.Add(set);
    return !seeThrough;
}

void Walk::Through(int room, std::span<const ViewPlane4> planes) {
    if (depth > DEEPEST) return;
    for (size_t i = 0; i < portals.size(); ++i) {
        const Occluder& o = portals[i];
        if (!IsPortal(o)) continue;
        bool joined = FindJoin(building, static_cast<int>(i)) != nullptr;
        bool outside = o.kind == PORTAL_OUTSIDE;
        if (room == 0 ? !outside || joined : o.rooms[0] != room && o.rooms[1] != room) continue;

        Vec3 point = animmap_TransformPoint(world, o.vertices[o.faces[0].vertex]), normal = NormalOf(o, world);
        float facing = math_Dot(point - eye, normal);
        if (o.rooms[0] == room) facing = -facing;

        if (facing > 0) {
            if (!outside || joined || !fromRoom || room != startRoom) continue;
            // The camera has gone through this opening already: half a step outside still counts as in the room.
            visible |= 1;
            render_Portals.exitPortal = true;
            if (!seeThrough || depth > 0) continue;
            ++depth;
            Through(0, planes);
            --depth;
            continue;
        }
        // At the picture's edge one may see how thick the wall is, and nothing beyond.
        Vec3 frame = normal * (room == 0 ? 0 : o.rooms[0] == room ? -THICKEST_WALL : THICKEST_WALL);
        uint64_t crossed = 0;
        bool frameSeen = true, holeSeen = true;
        for (size_t k = 0; k < planes.size() && frameSeen; ++k) {
            const ViewPlane4& plane = planes[k];
            float nearest = -INFINITY;
            for (const Vec3& v : o.vertices) {
                float distance = plane_Distance(plane, animmap_TransformPoint(world, v));
                if (distance < 0) crossed |= uint64_t{1} << k;
                nearest = std::max(nearest, distance);
            }
            holeSeen = holeSeen && nearest >= 0;
            frameSeen = nearest + std::max(0.0f, math_Dot({plane.a, plane.b, plane.c}, frame)) >= 0;
        }
        if (!frameSeen) continue;
        int next = o.rooms[0] == room ? o.rooms[1] : o.rooms[0];
        visible |= 1u << (next & 31);
        if (!holeSeen) continue;

        std::vector<ViewPlane4> set;
        if (!MakeSet(o, point, normal, planes, crossed, &set)) continue;
        if (room != 0 && LeadsOut(o, static_cast<int>(i), set)) continue;
        ++depth;
        Through(next, set);
        --depth;
    }
}

std::vector<ViewPlane4> ViewPlanes(const CameraFrustum& camera) {
    std::vector<ViewPlane4> planes;
    Vec3 eye = math_FixedToFloatVec(camera.view.pose.position);
    auto add = [&](FixedVec outward) {
        FixedVec n;
        geo_RotatePoint(camera.toWorld, outward, &n);
        Vec3 v = math_Normalize(math_FixedToFloatVec(n)) * -1;
        planes.push_back({v.x, v.y, v.z, -math_Dot(v, eye)});
    };
    for (const ViewPlane& side : camera.sides) add({side.normal[0] >> 6, side.normal[1] >> 6, side.normal[2] >> 6});
    add({-FIXED_ONE, 0, 0});
    return planes;
}

Walk MakeWalk(DCB* building, const CameraFrustum& camera, bool fromRoom, int room, bool record) {
    static const std::vector<Occluder> none;
    const std::vector<Occluder>* list = OccludersOf(building);
    return {building,
            list ? *list : none,
            math_FixedMatrixToFloat(sim_GetObjectMatrix(building)),
            math_FixedToFloatVec(camera.view.pose.position),
            fromRoom,
            room,
            fromRoom && building->item->attrib & ITEM_CONCAVE,
            record};
}

uint32_t render_VPTFromOutside(DCB* building, const CameraFrustum& camera, bool record) {
    Walk walk = MakeWalk(building, camera, /*fromRoom=*/false, 0, record);
    walk.visible = 1;
    walk.Through(0, ViewPlanes(camera));
    return walk.visible | ROOMS_FROM_OUTSIDE;
}

uint32_t render_VPTFromRoom(DCB* building, int room, const CameraFrustum& camera) {
    Walk walk = MakeWalk(building, camera, /*fromRoom=*/true, room, /*record=*/false);
    walk.visible = 1u << (room & 31);
    walk.Through(room, ViewPlanes(camera));
    return walk.visible;
}

bool ReachesWater(const DCB* building) {
    Fixed centre = render_GetBoundsCentre(building).z, r = building->bounds_radius;
    return envState.waterLevel && envState.waterLevel > centre - r && envState.waterLevel < centre + r;
}

// Every building's own sight lines stand together, so that its occluders find them.
void LookThrough(DCB* building, const CameraFrustum& camera) {
    int first = render_Portals.through.Count();
    render_SetRoomMask(building,
                       render_GetRoomMask(building) | render_VPTFromOutside(building, camera, /*record=*/true));
    for (KeptOccluder& k : render_Occluders)
        if (k.building == building && k.occluder->kind == OCCLUDER_BUILDING) {
            k.throughFirst = first;
            k.throughLast = render_Portals.through.Count();
        }
}

void FromRooms(const RoomList& rooms, const CameraFrustum& camera) {
    PortalView& view = render_Portals;
    auto look = [&](DCB* building, int room) {
        uint32_t mask = render_GetRoomMask(building) | render_VPTFromRoom(building, room, camera);
        if (view.exitPortal) mask |= render_VPTFromOutside(building, camera, /*record=*/false) & ROOMS_ALL;
        render_SetRoomMask(building, mask);
        view.waterSeen = view.waterSeen || ReachesWater(building);
    };
    for (int i = 0; i < rooms.count; ++i) look(dcb_RoomBuilding(rooms.rooms[i]), dcb_RoomNumber(rooms.rooms[i]));
    for (size_t i = 0; i < state.pending.size(); ++i) look(state.pending[i].building, state.pending[i].room);

    for (VisibleEntry& entry : render_Visible.buildings) {
        if (!entry.object || render_GetRoomMask(entry.object) & ROOMS_ALL) continue;
        DCB* building = entry.object;
        if (render_TOC(&entry)) continue;
        if (entry.portals)
            LookThrough(building, camera);
        else
            render_SetRoomMask(building, ROOMS_ALL);
    }
}

void FromOutside(const CameraFrustum& camera) {
    render_Portals.outsideSeen = true;
    for (const KeptOccluder& k : render_Occluders)
        if (k.occluder->kind == OCCLUDER_BUILDING)
            render_SetRoomMask(k.building, render_GetRoomMask(k.building) | ROOMS_FROM_OUTSIDE);
    for (VisibleEntry& entry : render_Visible.buildings)
        if (entry.object && render_GetRoomMask(entry.object) & ROOMS_OCCLUDER) LookThrough(entry.object, camera);
    for (VisibleEntry& entry : render_Visible.buildings) {
        DCB* building = entry.object;
        if (!building || render_GetRoomMask(building) & ROOMS_OCCLUDER || render_TOC(&entry)) continue;
        if (entry.portals)
            render_SetRoomMask(building, render_GetRoomMask(building) |
                                             render_VPTFromOutside(building, camera, /*record=*/false));
        else
            render_SetRoomMask(building, ROOMS_ALL);
    }
}

}   // namespace

// --- Plane sets --------------------------------------------------------------------------------------------

bool PlaneSets::Add(std::span<const ViewPlane4> planes) {
    if (Count() >= mostSets_ || planes_.size() + planes.size() > static_cast<size_t>(mostPlanes_)) {
        err_Log(text_Format("render_VPT() : too many global viewthrus generated! [%d]", Count()));
        return false;
    }
    planes_.insert(planes_.end(), planes.begin(), planes.end());
    ends_.push_back(static_cast<int>(planes_.size()));
    return true;
}

void PlaneSets::Clear() {
    planes_.clear();
    ends_.clear();
}

std::span<const ViewPlane4> PlaneSets::operator[](int i) const {
    int begin = i ? ends_[static_cast<size_t>(i) - 1] : 0;
    return std::span(planes_).subspan(static_cast<size_t>(begin),
                                      static_cast<size_t>(ends_[static_cast<size_t>(i)] - begin));
}

bool PlaneSets::Touches(Vec3 centre, float radius, int first, int last) const {
    for (int i = first, n = last < 0 ? Count() : last; i < n; ++i) {
        auto set = (*this)[i];
        if (std::none_of(set.begin(), set.end(), [&](auto& p) { return plane_Distance(p, centre) < -radius; }))
            return true;
    }
    return false;
}

// --- Rooms -------------------------------------------------------------------------------------------------

uint32_t render_GetRoomMask(const DCB* building) {
    int index = dcb_GetIndex(POOL_STATIC, building);
    return index < 0 ? ROOMS_ALL : state.masks[index];
}

void render_SetRoomMask(const DCB* building, uint32_t mask) {
    ASSERT(dcb_GetIndex(POOL_STATIC, building) >= 0);
    int index = dcb_GetIndex(POOL_STATIC, building);
    if (index >= 0) state.masks[index] = mask;
}

bool render_IsRoomVisible(const DCB* building, int room) {   // parts of what is no building always are
    return dcb_GetIndex(POOL_STATIC, building) < 0 || render_GetRoomMask(building) >> (room & 31) & 1;
}

void render_UpdatePortalVisibility(const CameraFrustum& camera) {
    std::fill(std::begin(state.masks), std::end(state.masks), 0);
    for (const KeptOccluder& k : render_Occluders)
        if (k.occluder->kind == OCCLUDER_BUILDING) render_SetRoomMask(k.building, ROOMS_OCCLUDER);
    RoomList rooms = sim_FindRoomsAt(camera.view.pose.position);
    PortalView& view = render_Portals;
    view.openings.Clear();
    view.through.Clear();
    state.pending.clear();
    view.outsideSeen = view.exitPortal = view.waterSeen = false;
    view.inRoom = rooms.count > 0;
    if (view.inRoom)
        FromRooms(rooms, camera);
    else
        FromOutside(camera);
    view.waterSeen = view.waterSeen || view.outsideSeen || view.exitPortal;
}

static void JoinPortals(const std::vector<Portal>& portals) {
    for (size_t i = 0; i < portals.size(); ++i)
        for (size_t k = i + 1; k < portals.size(); ++k) {
            const Portal &a = portals[i], &b = portals[k];
            if (a.building == b.building || !(a.joins || b.joins) || FindJoin(a.building, a.index) ||
                FindJoin(b.building, b.index))
                continue;
            Vec3 gap = b.point - a.point;
            if (math_Length(gap) > JOIN_DISTANCE || math_Dot(a.normal, b.normal) > JOIN_FACING ||
                std::abs(math_Dot(gap, a.normal)) > JOIN_GAP)
                continue;
            auto room = [](const Portal& p) {   // the one that is not the outside
                const Occluder& o = (*OccludersOf(p.building))[static_cast<size_t>(p.index)];
                return o.rooms[0] ? o.rooms[0] : o.rooms[1];
            };
            state.joins.push_back({a.building, a.index, b.building, room(b)});
            state.joins.push_back({b.building, b.index, a.building, room(a)});
        }
}

void render_SetupPortals(bool buildTables) {
    if (buildTables) {
        state.joins.clear();
        std::vector<Portal> portals;
        for (int i = 0; i < sim_Near.fixed.buildings; ++i) {
            DCB* building = sim_Near.fixed.objects[static_cast<size_t>(i)];
            const std::vector<Occluder>* list = OccludersOf(building);
            if (!list) continue;
            Mat4 world = math_FixedMatrixToFloat(sim_GetObjectMatrix(building));
            for (size_t k = 0; k < list->size(); ++k) {
                const Occluder& o = (*list)[k];
                if (o.kind != PORTAL_OUTSIDE || o.faces.empty()) continue;
                portals.push_back({building, static_cast<int>(k),
                                   animmap_TransformPoint(world, o.vertices[o.faces[0].vertex]), NormalOf(o, world),
                                   (building->item->attrib2 & ITEM2_TUNNEL_PIECE) != 0});
            }
        }
        JoinPortals(portals);
    }
    for (int i = 0; i < sim_Near.fixed.buildings; ++i) {
        DCB* building = sim_Near.fixed.objects[static_cast<size_t>(i)];
        building->occluder_kinds = 0;
        if (const std::vector<Occluder>* list = OccludersOf(building))
            for (size_t k = 0; k < list->size(); ++k) {
                uint8_t kind = (*list)[k].kind;
                bool joined = FindJoin(building, static_cast<int>(k)) != nullptr;
                building->occluder_kinds |= joined ? 4 : kind == OCCLUDER_BUILDING ? 1 : kind == PORTAL_OUTSIDE ? 2 : 0;
            }
    }
}
