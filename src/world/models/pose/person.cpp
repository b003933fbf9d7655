#include "world/models/pose/person.h"
#include "audio/voices/radio.h"
#include "core/log/assert.h"
#include "vehicles/move/seats.h"
#include "world/models/animmap.h"
#include "world/objects/avatars.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <numbers>

static constexpr int WAIST = 1;
static constexpr float LEAN_ANGLE = 0.3f;   // radians, wholly to one side
static constexpr float ANGLE_UNIT = std::numbers::pi_v<float> / 2147483648.0f;

static uint64_t PartsAboveWaist(const PosedPart* parts, int count) {
    uint64_t above = uint64_t{1} << WAIST;
    for (int i = WAIST + 1; i < count; ++i)
        if (parts[i].parent < i && above >> parts[i].parent & 1) above |= uint64_t{1} << i;
    return above;
}

static PoseLayer UpperBody(const PersonDcb& person, const PosedPart* parts, int count) {
    PoseLayer layer;
    const AnimChannel* upper = person.upper_channel;
    if (count <= WAIST || !upper || (upper->look_weight <= 0 && upper->hands_weight <= 0)) return layer;
    layer.parts = PartsAboveWaist(parts, count);
    layer.weight = upper->hands_weight;
    if (layer.weight > 0) layer.player = &upper->player;
    // Renderer axes: to the left is a negative turn about y, and looking up one about x.
    // Who lies on a slope is tilted already, so the back bends by the rest: never down into the ground, nor farther up
    // than backs do.
    constexpr Angle BENDS = 30 * ANGLE_DEGREE;
    Angle look = person.pose.pitch, slope = person_GetBodyPose(person, person.pose.position).pitch;
    Angle up = std::clamp(look - slope, std::min(look, 0), std::max(look, BENDS));
    if (person.mount_kind == MOUNT_GUNNER) up /= -2;   // the grips sink as the muzzle rises
    float yaw = -static_cast<float>(person.pose.yaw - person.body_yaw) * ANGLE_UNIT * upper->look_weight,
          pitch = -static_cast<float>(up) * ANGLE_UNIT * upper->look_weight,
          lean = -math_ToFloat(person.lean) * LEAN_ANGLE * upper->look_weight;
    layer.turn = math_MulFloatMatrix(math_MulFloatMatrix(math_FloatRotationX(pitch), math_FloatRotationZ(lean)),
                                     math_FloatRotationY(yaw));
    return layer;
}

template <class Pose>
static bool PoseBody(const PersonDcb& person, const PosedPart* parts, int count, Mat4* out, Pose pose) {
    if (!person.body_channel) {
        std::fill_n(out, count, math_FloatIdentity());
        return false;
    }
    PoseLayer layer = UpperBody(person, parts, count);
    pose(person.body_channel->player, parts, count, out, &layer);
    return true;
}

// Whoever speaks over the radio nods to what they say.
static void Nod(const PersonDcb& person, const RModel& level, Mat4* posed) {
    constexpr float DEEPEST = 0.12f;   // radians
    float loudness = radio_GetLoudness(&person);
    if (loudness <= 0 || level.subObjects.size() <= PART_HEAD) return;
    Vec3 neck = level.subObjects[PART_HEAD].pivot;
    Mat4 nod = math_FloatRotationX(DEEPEST * loudness);
    nod = math_MulFloatMatrix(math_FloatTranslation(-neck.x, -neck.y, -neck.z), nod);
    nod = math_MulFloatMatrix(nod, math_FloatTranslation(neck.x, neck.y, neck.z));
    posed[PART_HEAD] = math_MulFloatMatrix(nod, posed[PART_HEAD]);
}

bool person_PoseSubObjects(const PersonDcb& person, const RModel& level, Mat4* out) {
    PosedPart parts[MODEL_SUB_OBJECTS];
    int count = 0;
    for (const RModelSubObj& o : level.subObjects) parts[count++] = {o.pivot, o.bone};
    bool posed = PoseBody(person, parts, count, out, bone_PoseSubObjects);
    Nod(person, level, out);
    return posed;
}

bool person_PoseCollision(const PersonDcb& person, const CModel& model, Mat4* out) {
    PosedPart parts[MODEL_SUB_OBJECTS];
    int count = 0;
    for (const CObject& o : model.objects) parts[count++] = {math_FixedToFloatVec(o.pivot), o.parent};
    return PoseBody(person, parts, count, out, bone_PoseCollisionObjects);
}

const CObject& person_GetPart(const PersonDcb& person, int number) {
    ASSERT(number >= 0 && number < std::ssize(person.model->collision.objects));
    auto at = static_cast<size_t>(number);
    const GpmModel* head = person.combo ? person.combo->head : nullptr;
    const CObject& part = person.model->collision.objects[at];
    bool ofHead = !part.radius && head && at < head->collision.objects.size();
    return ofHead ? head->collision.objects[at] : part;
}

FixedVec person_GetPartCentre(const PersonDcb& person, const Mat4* posedCollision, int part) {
    Vec3 centre = math_FixedToFloatVec(person_GetPart(person, part).center);
    FixedVec place = math_FloatToFixedVec(math_TransformFloat(posedCollision[part], centre));
    math_TransformFixed(person.matrix, place, &place);
    return place;
}

static Angle Share(Angle angle, float part) { return static_cast<Angle>(static_cast<float>(angle) * part); }

FixedPose person_GetBodyPose(const PersonDcb& person, FixedVec at) {
    FixedPose pose{at, person.body_yaw, 0, 0};
    float lies = person.body_channel ? person.body_channel->lying_weight : 0;
    if (lies <= 0) return pose;
    int32_t east = 0, south = 0, s = math_Sin(pose.yaw), c = math_Cos(pose.yaw);
    polytrn_GetSlope(at.x, at.y, &east, &south);
    int32_t ahead = math_Mul22(east, c) - math_Mul22(south, s), left = -math_Mul22(east, s) - math_Mul22(south, c);
    pose.pitch = Share(math_FixedAtan2(ahead, SLOPE_BASE), lies);
    pose.roll = Share(math_FixedAtan2(left, math_Length2D(SLOPE_BASE, ahead)), lies);
    return pose;
}

Mat4 person_GetPlace(const PersonDcb& person) {
    FixedPose pose;
    if (veh_IsSeated(person)) {   // they move with what is drawn of their vehicle, and not between their own two ticks
        veh_GetSeatPose(person, sim_GetDrawPose(person.mounted_on), &pose);
        return math_ObjectToFloatMatrix(pose);
    }
    FixedVec at = sim_GetDrawPose(&person).position;
    at.z += person.previous_step + math_Mul(person.step - person.previous_step, sim_FrameFraction);
    return math_ObjectToFloatMatrix(person_GetBodyPose(person, at));
}
