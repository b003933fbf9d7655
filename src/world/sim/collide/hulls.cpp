#include "world/sim/collide/hulls.h"
#include "world/objects/dcb/poses.h"
#include <algorithm>
#include <cstdlib>
#include <span>

namespace {

// Takes world points into the frame of one part and back.
struct PartFrame {
    FixedMatrix inverse;
    FixedMatrix toWorld;
    Fixed scale;

    Fixed ToLocal(Fixed length) const { return scale == FIXED_ONE ? length : math_Div(length, scale); }
};

PartFrame FrameOf(DCB* object, const CModel& model, int part) {
    PartFrame frame;
    frame.toWorld = sim_GetObjectMatrix(object);
    FixedMatrix pose;
    if (sim_GetPartPose(object, model, part, &pose)) math_MulFixedMatrix(frame.toWorld, pose, &frame.toWorld);
    Fixed scale = dcb_GetScale(object);
    frame.scale = scale ? scale : FIXED_ONE;
    math_InvertFixedScaled(frame.toWorld, frame.scale, &frame.inverse);
    return frame;
}

uint32_t KindBit(const CVolume& volume) { return volume.kind < 32 ? 1u << volume.kind : 0; }

bool IsSolid(const CVolume& volume, TraceKind trace) {
    uint32_t passed = (1u << VOLUME_ROOM | TRACE_VEHICLE_VK) & ~uint32_t{trace};
    return !(KindBit(volume) & passed);
}

// Distance of a point from a plane, positive outside the hull.
Fixed Distance(const CPlane& plane, FixedVec p) {
    int64_t sum = int64_t{plane.normal[0]} * p.x + int64_t{plane.normal[1]} * p.y + int64_t{plane.normal[2]} * p.z;
    return static_cast<Fixed>(sum >> 14) + plane.distance;
}

bool BoxTouches(const FixedBox& box, FixedVec low, FixedVec high) {
    return low.x <= box.max.x && high.x >= box.min.x && low.y <= box.max.y && high.y >= box.min.y &&
           low.z <= box.max.z && high.z >= box.min.z;
}

// Calls `test` for every solid hull of the object's parts that are still there.
template <typename Prepare, typename Test> void ForHulls(DCB* object, Prepare prepare, Test test) {
    const GpmModel* shown = sim_GetShownModel(object);
    if (!shown) return;
    const CModel& model = shown->collision;
    PartFrame frame{};
    bool ready = false;   // the frame is the object's own, not that of a part that moved
    for (size_t i = 0; i < model.objects.size(); ++i) {
        const CObject& part = model.objects[i];
        if (!part.volumeCount || (i < 32 && object->hidden_parts >> i & 1)) continue;
        FixedMatrix pose;
        bool moves = sim_GetPartPose(object, model, static_cast<int>(i), &pose);
        if (!ready || moves) {
            frame = FrameOf(object, model, static_cast<int>(i));
            ready = !moves;
            prepare(frame);
        }
        for (int v = part.firstVolume; v < part.firstVolume + part.volumeCount; ++v)
            test(model, static_cast<int>(i), model.volumes[static_cast<size_t>(v)], frame);
    }
}

}   // namespace

bool hull_TraceSegment(DCB* object, FixedVec from, FixedVec to, HullHit* hit) {
    FixedVec a, b, low, high;
    bool found = false;
    hit->distance = FIXED_ONE;
    ForHulls(
        object,
        [&](const PartFrame& frame) {
            geo_TransformPoint(frame.inverse, from, &a);
            geo_TransformPoint(frame.inverse, to, &b);
            low = {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
            high = {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
        },
        [&](const CModel& model, int part, const CVolume& volume, const PartFrame&) {
            if (!IsSolid(volume, TRACE_PERSON) || !BoxTouches(volume.bounds, low, high)) return;
            Fixed enter = -1, leave = FIXED_ONE;
            for (int i = volume.firstPlane; i < volume.firstPlane + volume.planeCount; ++i) {
                const CPlane& plane = model.planes[static_cast<size_t>(i)];
                int64_t da = Distance(plane, a), db = Distance(plane, b);
                if (da > 0 && db > 0) return;
                if (da <= 0 && db <= 0) continue;
                auto t = static_cast<Fixed>((da << 16) / (da - db));
                if (da > 0)
                    enter = std::max(enter, t);
                else
                    leave = std::min(leave, t);
            }
            if (enter < 0 || enter > leave || enter >= hit->distance) return;
            found = true;
            *hit = {part, enter};
        });
    return found;
}

// Cuts off what lies outside each plane; true when something is left.
static bool Clip(const CModel& model, const CVolume& volume, FixedVec a, FixedVec b, Fixed inflation) {
    for (int i = volume.firstPlane; i < volume.firstPlane + volume.planeCount; ++i) {
        const CPlane& plane = model.planes[static_cast<size_t>(i)];
        int64_t da = Distance(plane, a) - inflation, db = Distance(plane, b) - inflation;
        if (da > 0 && db > 0) return false;
        if (da <= 0 && db <= 0) continue;
        auto share = [&](int64_t whole) { return static_cast<Fixed>(whole * da / (da - db)); };
        FixedVec crossing = a + FixedVec{share(b.x - a.x), share(b.y - a.y), share(b.z - a.z)};
        (da > 0 ? a : b) = crossing;
    }
    return true;
}

bool hull_TouchesSegment(DCB* object, FixedVec from, FixedVec to, Fixed inflation) {
    FixedVec a, b, grow;
    FixedBox box;
    bool touches = false;
    ForHulls(
        object,
        [&](const PartFrame& frame) {
            geo_TransformPoint(frame.inverse, from, &a);
            geo_TransformPoint(frame.inverse, to, &b);
            box = sim_BoxOf(a, b);
            grow.x = grow.y = grow.z = frame.ToLocal(inflation);
        },
        [&](const CModel& model, int, const CVolume& volume, const PartFrame&) {
            if (touches || !IsSolid(volume, TRACE_PERSON) || !BoxTouches(volume.bounds, box.min - grow, box.max + grow))
                return;
            touches = Clip(model, volume, a, b, grow.x);
        });
    return touches;
}

static FixedVec Along(const CPlane& plane, Fixed distance) {
    auto part = [distance](int16_t n) { return static_cast<Fixed>(int64_t{n} * distance >> 14); };
    return {part(plane.normal[0]), part(plane.normal[1]), part(plane.normal[2])};
}

// How a sphere leaves a hull. Beside an edge it is the distance from the edge that counts: a wall that is made of
// several hulls is as smooth as one.
static bool PushOut(const CModel& model, const CVolume& volume, FixedVec center, Fixed radius, FixedVec* out) {
    auto planes =
        std::span(model.planes).subspan(static_cast<size_t>(volume.firstPlane), static_cast<size_t>(volume.planeCount));
    const CPlane* nearest = nullptr;
    Fixed most = INT32_MIN;
    for (const CPlane& plane : planes) {
        Fixed d = Distance(plane, center);
        if (d >= radius) return false;
        if (d > most) {
            most = d;
            nearest = &plane;
        }
    }
    if (most <= 0) {   // its centre is inside: out through the nearest face
        *out = Along(*nearest, radius - most);
        return true;
    }
    FixedVec closest = center;
    for (int pass = 0; pass < 2; ++pass)
        for (const CPlane& plane : planes)
            if (Fixed d = Distance(plane, closest); d > 0) closest = closest - Along(plane, d);
    FixedVec away = center - closest;
    Fixed distance = math_Length(away);
    if (distance >= radius) return false;
    if (distance < 16) {
        *out = Along(*nearest, radius - most);
        return true;
    }
    auto part = [&](Fixed v) { return static_cast<Fixed>(int64_t{v} * (radius - distance) / distance); };
    *out = {part(away.x), part(away.y), part(away.z)};
    return true;
}

void hull_PushSpheres(DCB* object, std::span<PushedSphere> spheres, TraceKind trace) {
    struct Local {
        FixedVec at, low, high;
    };
    static std::vector<Local> local;
    local.resize(spheres.size());
    FixedVec low, high;   // round all of them
    auto enter = [&](const PartFrame& frame, size_t i) {
        Local& l = local[i];
        geo_TransformPoint(frame.inverse, spheres[i].center + spheres[i].push, &l.at);
        Fixed reach = frame.ToLocal(spheres[i].radius);
        l.low = l.at - FixedVec{reach, reach, reach};
        l.high = l.at + FixedVec{reach, reach, reach};
        low = {std::min(low.x, l.low.x), std::min(low.y, l.low.y), std::min(low.z, l.low.z)};
        high = {std::max(high.x, l.high.x), std::max(high.y, l.high.y), std::max(high.z, l.high.z)};
    };
    ForHulls(
        object,
        [&](const PartFrame& frame) {
            low = {INT32_MAX, INT32_MAX, INT32_MAX};
            high = {INT32_MIN, INT32_MIN, INT32_MIN};
            for (size_t i = 0; i < spheres.size(); ++i) enter(frame, i);
        },
        [&](const CModel& model, int, const CVolume& volume, const PartFrame& frame) {
            if (!BoxTouches(volume.bounds, low, high) || !volume.planeCount || !IsSolid(volume, trace)) return;
            for (size_t i = 0; i < spheres.size(); ++i) {
                FixedVec out;
                if (!BoxTouches(volume.bounds, local[i].low, local[i].high)) continue;
                if (!PushOut(model, volume, local[i].at, frame.ToLocal(spheres[i].radius), &out)) continue;
                geo_RotatePoint(frame.toWorld, out, &out);
                spheres[i].push = spheres[i].push + out;
                spheres[i].touches = true;
                spheres[i].kinds |= KindBit(volume);
                enter(frame, i);
            }
        });
}

uint32_t hull_FindRooms(DCB* object, FixedVec point, Fixed radius) {
    FixedVec local;
    uint32_t rooms = 0;
    ForHulls(
        object, [&](const PartFrame& frame) { geo_TransformPoint(frame.inverse, point, &local); },
        [&](const CModel& model, int part, const CVolume& volume, const PartFrame& frame) {
            if (volume.kind != VOLUME_ROOM || part > 31) return;
            for (int i = volume.firstPlane; i < volume.firstPlane + volume.planeCount; ++i)
                if (Distance(model.planes[static_cast<size_t>(i)], local) > frame.ToLocal(radius)) return;
            rooms |= 1u << part;
        });
    return rooms;
}
