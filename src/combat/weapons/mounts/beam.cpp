#include "combat/weapons/mounts/beam.h"
#include "combat/weapons/defs/weapondef.h"
#include "world/models/models.h"
#include "world/models/pose/person.h"
#include <algorithm>

bool player_GetBeamRay(FixedVec* origin, FixedVec* direction, const PersonDcb& person, const WeaponDef& weapon) {
    const GpmUserpoint* muzzle = modelgpm_GetUserpoint(weapon.gfx3, weapon.launch_userpoint);
    if (!muzzle || !person.model || person.model->levels.empty()) return false;
    const RModel& body = person.model->levels[0];
    auto hand = std::ranges::find(person.model->userpoints, "HAND", &GpmUserpoint::name);
    if (hand == person.model->userpoints.end() || static_cast<size_t>(hand->subObject) >= body.subObjects.size())
        return false;

    // The weapon's origin lies in the hand's point, and its axes are those of the hand's part.
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseSubObjects(person, body, posed);
    Mat4 toWorld = math_MulFloatMatrix(posed[hand->subObject], person_GetPlace(person));
    *origin =
        math_FloatToFixedVec(math_TransformFloat(toWorld, math_FixedToFloatVec(hand->position + muzzle->position)));
    *direction =
        math_FloatToFixedVec(math_Normalize(math_RotateFloat(toWorld, math_FixedToFloatVec(muzzle->orientation))));
    return true;
}
