#include "render/objects/transforms.h"
#include "combat/player/hands/view.h"
#include "combat/rounds/tracers.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/slots/slots.h"
#include "game/role.h"
#include "game/ticks.h"
#include "render/objects/draw.h"
#include "render/queue/queue.h"
#include "world/models/pose/person.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include <algorithm>
#include <cmath>

uint32_t render_HiddenRooms;
static Mat4 parts[MODEL_SUB_OBJECTS];

// What has moved in the last tick is drawn on its way.
static bool IsMoving(const DCB* object) {
    return object->pose != object->previous && dcb_PoolOf(object) == POOL_MOVING;
}

Mat4 render_GetPlace(const DCB* object) {
    const Round* round = rounds_GetByIndex(rounds_GetIndex(object));
    if (!round && object->flags & DCB_MATRIX_SET && !IsMoving(object)) return math_FixedMatrixToFloat(object->matrix);
    FixedPose pose = sim_GetDrawPose(object);
    if (round) pose.position = pose.position + rounds_GetWayFromHand(*round);
    Mat4 place = math_ObjectToFloatMatrix(pose);
    Fixed scale = dcb_GetScale(object);
    if (!scale || scale == FIXED_ONE) return place;
    float s = math_ToFloat(scale);
    return math_MulFloatMatrix(math_FloatScale(s, s, s), place);
}

Mat4* render_StandParts(const RModel& level, const DCB* object) {
    Mat4 place = render_GetPlace(object);
    const CModel& collision = level.owner->collision;
    for (size_t i = 0; i < level.subObjects.size(); ++i) {
        parts[i] = place;
        FixedMatrix moved;
        if (i < collision.objects.size() && sim_GetPartPose(object, collision, static_cast<int>(i), &moved))
            parts[i] = math_MulFloatMatrix(math_FixedMatrixToFloat(moved), place);
        if (i < 32 && object->hidden_parts >> i & 1) render_HidePart(parts, static_cast<int>(i));
    }
    return parts;
}

int render_DrawStanding(RModel* level, uint32_t flags, DCB* object, int) {
    ctrlreg_SetVehicleRegisters(object);
    wpn_SetGunRegisters(object, sim_FrameFraction);
    render_QueueModel(level, render_StandParts(*level, object), /*world=*/nullptr, flags);
    return 0;
}

int render_DrawTree(RModel* level, uint32_t flags, DCB* object, int) {
    ctrlreg_SetVehicleRegisters(object);
    Mat4* tree = render_StandParts(*level, object);
    Vec3 foot = math_FixedToFloatVec(object->pose.position);
    Vec3 bend = math_FixedToFloatVec(rotorwash_GetBend(object->pose.position));
    if (bend != Vec3{}) {
        constexpr float LEAN = 0.2f;   // of its height
        auto time = static_cast<float>(game_StepTicks % 0x10000) * 0.13f;
        float gust = 1 + 0.4f * std::sin(time + foot.x) + 0.3f * std::sin(time * 2.3f + foot.z);
        bend = bend * (LEAN * gust);
        for (size_t i = 0; i < level->subObjects.size(); ++i)
            for (int row = 0; row < 4; ++row) {
                float height = tree[i].m[row][1] - (row == 3 ? foot.y : 0);
                tree[i].m[row][0] += height * bend.x;
                tree[i].m[row][2] += height * bend.z;
            }
    }
    render_QueueModel(level, tree, /*world=*/nullptr, flags);
    return 0;
}

int render_DrawTracer(RModel* level, uint32_t flags, DCB* object, int lod) {
    rounds_SetTracerRegisters(object);
    return render_DrawStanding(level, flags, object, lod);
}

// ---- Buildings ----

int render_DrawBuilding(RModel* level, uint32_t flags, DCB* object, int) {
    ctrlreg_SetVehicleRegisters(object);
    Mat4* rooms = render_StandParts(*level, object);
    for (size_t i = 0; i < level->subObjects.size() && i < 32; ++i)
        if (render_HiddenRooms >> i & 1) render_HidePart(rooms, static_cast<int>(i));
    render_QueueModel(level, rooms, /*world=*/nullptr, flags | SUBMIT_ROOMS);
    return 0;
}

// ---- People ----

// Where its grip lies in the palm that carries the userpoint "HAND".
static void DrawWeapon(const PersonDcb& person, const RModel& body, const Mat4* posed, const Mat4& place,
                       uint32_t flags, int lod) {
    WeaponDef* weapon = wpn_InHand(&person);
    if (!weapon || !weapon->gfx3 || !player_ShouldDrawWeapon(&person)) return;
    for (const GpmUserpoint& point : body.owner->userpoints) {
        if (point.name != "HAND" || static_cast<size_t>(point.subObject) >= body.subObjects.size()) continue;
        Vec3 at = math_FixedToFloatVec(point.position);
        Mat4 grip = math_MulFloatMatrix(math_FloatTranslation(at.x, at.y, at.z), posed[point.subObject]);
        RModel& level = weapon->gfx3->levels[std::min(static_cast<size_t>(lod), weapon->gfx3->levels.size() - 1)];
        std::fill_n(parts, level.subObjects.size(), math_MulFloatMatrix(grip, place));
        render_QueueModel(&level, parts, /*world=*/nullptr, flags);
        return;
    }
}

int render_DrawPerson(RModel* level, uint32_t flags, DCB* object, int lod) {
    const PersonDcb* person = dcb_AsPerson(object);
    if (!person) return render_DrawStanding(level, flags, object, lod);
    // Through their own eyes the player does not see their body, except in mirrors and as a shadow. Who wades does not
    // see it mirrored either: their arms would sweep before their eyes.
    bool mirrored = render_CurrentState().flags && !render_IsCutByWater(object);
    bool shows = mirrored || flags & (SUBMIT_SUN_SHADOW | SUBMIT_LIGHT_SHADOW);
    if (person == player_Local && cam_View.target == object && cam_View.mode == CAMERA_EYES && !shows) return 0;
    Mat4 posed[MODEL_SUB_OBJECTS], place = person_GetPlace(*person);
    person_PoseSubObjects(*person, *level, posed);
    for (size_t i = 0; i < level->subObjects.size() && i < 32; ++i)
        if (person->hidden_parts >> i & 1) render_HidePart(posed, static_cast<int>(i));
    uint32_t submit = flags & ~DRAW_WITH_WEAPON;
    render_QueueModel(level, posed, &place, submit);
    if (flags & DRAW_WITH_WEAPON) DrawWeapon(*person, *level, posed, place, submit, lod);
    return 0;
}
