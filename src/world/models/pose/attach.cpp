#include "world/models/pose/attach.h"
#include "gfx/system/camera.h"
#include "render/lights/lights.h"
#include "world/models/animmap.h"
#include "world/models/pose/person.h"
#include "world/models/pose/subobjects.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include <cmath>
#include <unordered_map>

// The part that carries the point, where the object stands.
static Mat4 PartOf(const DCB* object, const FixedMatrix& matrix, const GpmUserpoint& point, const GpmModel& model) {
    const RModel& level = model.levels[0];
    size_t part =
        static_cast<size_t>(point.subObject) < level.subObjects.size() ? static_cast<size_t>(point.subObject) : 0;
    Mat4 place = math_FixedMatrixToFloat(matrix), parts[MODEL_SUB_OBJECTS];
    const PersonDcb* person = dcb_AsPerson(object);
    if (person && person->body_channel && object->model == &model) {
        person_PoseSubObjects(*person, level, parts);
        return gsys_EvaluateSubObjects(level, parts, &place)[part];
    }
    return gsys_EvaluateSubObjects(level, gsys_SameMatrix(level, place), /*world=*/nullptr)[part];
}

void attach_GetUserpointWorld(FixedPose* out, const FixedMatrix& matrix, FixedVec* direction, const DCB* object,
                              const GpmUserpoint& point, const GpmModel& model) {
    if (!object->item) {
        *out = object->pose;
        return;
    }
    constexpr double UNIT = 683565275.5764316;   // binary angles a radian
    FixedMatrix part = math_FloatMatrixToFixed(PartOf(object, matrix, point, model));
    FixedVec position;
    math_TransformFixed(part, point.position, &position);
    if (direction) {
        FixedVec o = point.orientation;
        geo_RotatePoint(part, o, direction);
        double flat = std::min(std::hypot(o.x, o.y), 2147418112.0);
        math_EulerToFixedMatrix(&part, static_cast<Angle>(static_cast<int64_t>(std::atan2(o.y, o.x) * UNIT)),
                                static_cast<Angle>(static_cast<int64_t>(std::atan2(o.z, flat) * UNIT)), 0);
    }
    math_MatrixToAngles(out, part);
    out->position = position;
}

void attach_GetUserpointMatrix(FixedMatrix* out, const FixedMatrix& matrix, DCB* object, const GpmUserpoint& point,
                               GpmModel& model) {
    if (!object->item) {
        *out = object->matrix;
        return;
    }
    if (object->item->pose) object->item->pose(&model, object);
    Mat4 part = PartOf(object, matrix, point, model);
    FixedVec o = point.orientation;
    // The first component is not negated as it is in positions: effects were made for it.
    Vec3 direction = Vec3{static_cast<float>(o.y), static_cast<float>(o.z), static_cast<float>(o.x)} * (1.0f / 65536);
    Mat4 m = math_MulFloatMatrix(gsys_LookAlong(direction), part);
    Vec3 at = animmap_TransformPoint(part, math_FixedToFloatVec(point.position));
    m.m[3][0] = at.x, m.m[3][1] = at.y, m.m[3][2] = at.z;
    *out = math_FloatMatrixToFixed(m);
}

// ---- Lights ----

// The object's own handle holds its last model light, or its flash when the model has none.
struct ObjectLights {
    struct Lamp {
        LightHandle light;
        Vec3 place;       // in the model
        bool fillsRoom;   // it shines in the room where the object is, and no further
    };
    std::vector<Lamp> model;
    LightHandle flash = 0;
};
static std::unordered_map<const DCB*, ObjectLights> lights;

void attach_ForgetLights() { lights.clear(); }

void attach_FreeLights(DCB* object) {
    auto found = lights.find(object);
    if (found == lights.end()) return;
    for (const ObjectLights::Lamp& lamp : found->second.model) light_Free(lamp.light);
    light_Free(found->second.flash);
    lights.erase(found);
    object->light = 0;
}

static void PlaceLamp(const ObjectLights::Lamp& lamp, const Mat4& object, RoomRef room) {
    light_SetPosition(lamp.light, math_FloatToFixedVec(math_TransformFloat(object, lamp.place)));
    if (lamp.fillsRoom) light_SetOwner(lamp.light, room ? dcb_RoomBuilding(room) : nullptr, dcb_RoomNumber(room));
}

void attach_MoveLights(const DCB* object) {
    auto found = lights.find(object);
    if (found == lights.end() || found->second.model.empty()) return;
    Mat4 place = math_ObjectToFloatMatrix(object->pose);
    for (const ObjectLights::Lamp& lamp : found->second.model) PlaceLamp(lamp, place, object->rooms[0]);
}

void attach_CreateObjectLights(DCB* object) {
    if (!object->model || object->model->lights.empty()) return;
    attach_FreeLights(object);
    RoomList rooms;
    if (!object->item || object->item->kind != KIND_BUILDING) rooms = sim_FindRoomsAt(object->pose.position);
    Mat4 place = math_ObjectToFloatMatrix(object->pose);
    for (const ModelLight& l : object->model->lights) {
        LightHandle light = light_Create(/*position=*/{}, static_cast<Fixed>(l.radius * 65536), 0xffffff, LIGHT_STEADY,
                                         /*ticks=*/-1);
        if (!light) continue;
        if (l.color.kind) light_SetColorSource(light, &l.color);
        if (l.attachment) light_SetOwner(light, object, l.attachment);
        constexpr uint32_t FLAGS[] = {LIGHT_NO_CORONA, LIGHT_NOT_ON_TERRAIN, LIGHT_NOT_ON_MODELS};
        for (int i = 0; i < 3; ++i)
            if (l.flags >> i & 1) light_SetFlags(light, FLAGS[i], FLAGS[i]);
        object->light = light;
        lights[object].model.push_back({light, l.position, /*fillsRoom=*/!l.attachment});
        PlaceLamp(lights[object].model.back(), place, rooms.rooms[0]);
    }
}

void attach_CreateLight(DCB* object, FixedVec position) {
    ObjectLights& own = lights[object];
    if (!own.flash) own.flash = light_Create(position, 0x18000, 0xFFE0A0, LIGHT_EACH_FRAME, -1);
    if (own.model.empty()) object->light = own.flash;
    light_SetLifetime(own.flash, LIGHT_FLASH, 5);
    light_SetOwner(own.flash, object, 0);
    light_SetPosition(own.flash, position);
    light_SetIntensity(own.flash, 1);
}
