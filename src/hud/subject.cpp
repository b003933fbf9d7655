#include "hud/subject.h"
#include "combat/player/aim/aim.h"
#include "combat/player/aim/goals.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/rounds/traces/traces.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/states.h"
#include "game/game.h"
#include "game/role.h"
#include "hud/toolkit/draw.h"
#include "net/client/client.h"
#include "render/frame/frame.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"
#include "world/objects/sides.h"
#include "world/sim/soldier/person.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/ground.h"
#include <algorithm>

HudSubjectState hud_Subject;

VehicleFamily hud_FamilyOf(const ItemDef* item) {
    if (!item) return FAMILY_WHEELED;
    if (itm_IsAircraft(*item)) return FAMILY_AIRCRAFT;
    if (itm_IsBoat(*item)) return FAMILY_BOAT;
    return item->unit_type == UNIT_TANK ? FAMILY_TANK : item->unit_type == UNIT_BIKE ? FAMILY_BIKE : FAMILY_WHEELED;
}

bool hud_IsSpectating() { return client_State.spectator; }
bool hud_IsFriend(const DCB* person) { return AreComrades(person, hud_Subject.person); }
bool hud_IsNamed(const DCB* person) {
    return hud_IsFriend(person) || hud_IsSpectating() || (game_Role.network_game && game_Match.enemy_tags);
}

int hud_MetresBetween(FixedVec a, FixedVec b) { return math_Length2D(a.x - b.x, a.y - b.y) / FIXED_ONE; }

bool hud_AimsAtFriend() {
    const HudSubjectState& s = hud_Subject;
    if (!s.target || !s.target->item || s.target->item->kind != KIND_PERSON || s.Drives()) return false;
    if (game_Match.mpattrib & RULE_NO_FRIENDLY_FIRE_WARNING) return false;
    return !AreEnemies(s.target, s.person);
}

// By polygons, not by hulls, so that a range is that of the wall.
AimTrace hud_TraceAim(const DCB* shooter, const FixedPose& from) {
    AimTrace aim{math_PointAhead(from, AIM_REACH)};
    auto stopAt = [&aim](FixedVec point, DCB* object) { aim = {point, object, /*hit=*/true}; };
    if (FixedVec ground; polytrn_SegmentHitExt(from.position, aim.point, &ground) == 0) stopAt(ground, nullptr);
    if (FixedVec water; env_IntersectWaterLevel(from.position, aim.point, &water)) stopAt(water, nullptr);

    TraceSegment segment;
    if (trace_SetupSegment(&segment, from.position, aim.point, /*inflation=*/0)) return aim;
    const DCB* mount = shooter->mounted_on;
    segment.ignored[0] = shooter;
    segment.ignored[1] = mount;
    segment.ignored[2] = mount ? mount->parent : nullptr;
    for (int pool : {POOL_STATIC, POOL_MOVING, POOL_PEOPLE})   // each hit shortens the segment
        if (geo_TracePoolModelsEx(&segment, pool) == TEST_HIT) stopAt(segment.end, segment.hit_dcb);
    return aim;
}

static StanceIcon StanceOf(const PersonDcb& person) {
    if (person.mounted_on) return STANCE_ICON_SEATED;
    if (person.flags & DCB_IN_WATER) return STANCE_ICON_SWIMMING;
    if (person.flags & DCB_AIRBORNE && person.flags2 & DCB2_PARACHUTE) return STANCE_ICON_IN_AIR;
    Stance stance = person_GetStance(person);
    return stance == STANCE_PRONE    ? STANCE_ICON_PRONE
           : stance == STANCE_CROUCH ? STANCE_ICON_CROUCH
                                     : STANCE_ICON_STAND;
}

// A weapon that holds one round shows all that there are as one number.
static void FillWeapon(HudSubjectState* s) {
    s->slot = s->person->weapon;
    s->weapon = s->slot ? s->slot->weapon : nullptr;
    if (!s->weapon) return;
    s->heat = std::min(wpn_GetHeatLevel(s->slot), FIXED_ONE - 1);
    if (s->weapon->clipsize < 0) return;
    wpn_GetRounds(s->slot, s->person, &s->reserve, &s->loaded);
    if (s->weapon->clipsize <= 1 && s->reserve != UNLIMITED) s->reserve += s->loaded;
}

static void FillVehicle(HudSubjectState* s) {
    s->vehicle = s->person->mounted_on;
    if (!s->vehicle) return;
    s->seat_kind = s->person->mount_kind;
    uint32_t control = s->Drives() ? s->person->control : 0;
    s->gear = control & CONTROL_PRONE ? GEAR_LOW : control & CONTROL_CROUCH ? GEAR_MEDIUM : GEAR_HIGH;

    const DCB* craft = obj_IsVehicle(s->vehicle->parent) ? s->vehicle->parent : s->vehicle;
    s->flies = hud_FamilyOf(craft->item) == FAMILY_AIRCRAFT;
    FixedVec at = craft->pose.position;
    if (s->flies) s->height = std::max(at.z - polytrn_GetGroundHeight(at.x, at.y), 0);
}

// From their own eyes the picture's middle counts: a scope looks below the barrel, and binoculars sway.
static void FillTarget(HudSubjectState* s) {
    FixedPose from = render_Camera.view.pose;
    bool ownEyes = s->person == player_Local && cam_View.mode == CAMERA_EYES;
    if (!ownEyes) wpn_GetFireOrigin(&from, s->person, s->slot);
    AimTrace aim = hud_TraceAim(s->person, from);
    s->range = aim.hit ? std::min(math_Length(aim.point - from.position), AIM_REACH) : AIM_REACH + 1;

    DCB* locked = s->person == player_Local ? player_Aim.lock_target : nullptr;
    s->target = locked ? locked : aim.object;
    s->target_shown = s->target_locked = locked != nullptr;
}

void sim_FillHudSubjectState(HudSubjectState* state, PersonDcb* person) {
    *state = {.person = person,
              .pose = sim_GetDrawPose(person),
              .team = person->team,
              .health = hud_HealthFraction(person),
              .stance = StanceOf(*person)};
    FillWeapon(state);
    FillVehicle(state);
    FillTarget(state);
    if (person != player_Local) return;
    state->waypoint = player_Goals.selected;
    state->impact_point = player_Aim.impact_point;
    state->impact_distance = player_Aim.impact_distance / FIXED_ONE;
}
