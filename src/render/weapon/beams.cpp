/*
 * Draws the laser beams of other people's weapons while the player looks through night vision. It
 * walks the people in render_Visible, so that view's sets must be built first. For each one the
 * weapon gives a ray, a hit test shortens it, and the points along it go to the trail drawing as a
 * ribbon.
 */
#include "render/weapon/beams.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/mounts/beam.h"
#include "game/role.h"
#include "render/visible/sets.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "worldrender/effects/trails/trails.h"

static constexpr Fixed BEAM_LENGTH = 8 * FIXED_ONE, BEAM_STEP = FIXED_ONE / 4;

// Null stands for no beam: no weapon in hand, one without a laser, a dead bearer, a weapon not
// shown, or the local player.
static const WeaponDef* WeaponWithBeam(const PersonDcb& person) {
    const WeaponDef* weapon = wpn_InHand(&person);
    bool beamOff = (person.flags & DCB_DEAD) || !player_ShouldDrawWeapon(&person);
    return weapon && (weapon->flags1 & WF_LASER_BEAM) && !beamOff && &person != player_Local ? weapon : nullptr;
}

std::vector<TrailPoint> render_GetLaserBeam(const PersonDcb& person) {
    const WeaponDef* weapon = WeaponWithBeam(person);
    FixedVec origin, direction;
    if (!weapon || !player_GetBeamRay(&origin, &direction, person, *weapon)) return {};
    auto at = [&](Fixed distance) {
        return origin + FixedVec{math_Mul(direction.x, distance), math_Mul(direction.y, distance),
                                 math_Mul(direction.z, distance)};
    };
    HitSegment segment;
    if (rounds_HitSegmentSetup(&segment, origin, at(BEAM_LENGTH))) return {};   // the model's muzzle has no direction
    // Without this the beam of a crew member could end at their own vehicle.
    segment.ignored[0] = person.mounted_on;
    Fixed length = rounds_HitTestThings(&segment, FRONT_SIDES) == TEST_HIT ? segment.hit_distance : BEAM_LENGTH;

    std::vector<TrailPoint> points;
    // A hit at 0.6 m gives points at 0, 0.25 and 0.5, then 0.6 twice. With nothing in the way
    // there are 32 points, from 0 to 7.75 m.
    for (Fixed distance = 0; distance < BEAM_LENGTH; distance += BEAM_STEP) {
        if (distance >= length) {
            points.insert(points.end(), 2, {at(length)});   // a ribbon leaves out its last point
            break;
        }
        points.push_back({at(distance)});
    }
    return points;
}

void render_DrawLaserBeams() {
    if (!player_State.night_vision || cam_View.mode != CAMERA_EYES) return;
    // render_TOC leaves null objects in the list, hence the check before the cast.
    for (const VisibleEntry& entry : render_Visible.people)
        if (const PersonDcb* person = entry.object ? dcb_AsPerson(entry.object) : nullptr)
            trail_DrawPoints(render_GetLaserBeam(*person), TRAIL_LASER);
}
