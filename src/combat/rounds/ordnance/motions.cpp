// The motions of grenades, charges, flares and guided rounds.
#include "audio/game/sound.h"
#include "combat/rounds/flight/flight.h"
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/rounds/traces/sensors.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/ammo/impact.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/mounts/launch.h"
#include "game/role.h"
#include "game/ticks.h"
#include "hud/markers.h"
#include "server/life/notices.h"
#include "server/senders.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include <algorithm>
#include <optional>
#include <utility>

static constexpr Fixed CLEARANCE = FIXED_ONE / 20;   // that a thrown thing keeps from what it strikes
static constexpr Fixed LOUD_BOUNCE = 2000;           // a tick: 2 m/s
static constexpr int FUSE_END = 2;                   // of its life: it is still alive at the next update

static Round* AsRound(DCB* object) { return rounds_GetByIndex(rounds_GetIndex(object)); }

// --- Thrown things

struct Contact {
    FixedVec normal;
    DCB* object = nullptr;   // null: the ground
    HitSegment segment;      // has the object's polygon
};

static FixedVec GroundNormal(FixedVec at) {
    int32_t east = 0, south = 0;
    polytrn_GetSlope(at.x, at.y, &east, &south);
    return math_Normalized({-east, south, SLOPE_BASE});
}

static void Splash(Round* round, HitSegment segment) {
    if (rounds_WaterCrossing(&segment) == TEST_CLEAR || segment.direction.z >= 0) return;
    ammo_ImpactEffect(ammo_GetDef(round->ammo), TAG_WATER,
                      {segment.At(segment.hit_distance), IMPACT_ALL, round->carrier, round});
}

// A thrown thing goes through a window. False: the hit is something else.
static bool BreaksWindow(const Round* round, const HitSegment& segment) {
    if (segment.hit_material != TSD_GLASS || segment.hit_dcb->item->kind != KIND_BUILDING) return false;
    if (round->ghost) return true;
    FixedVec point = segment.At(segment.hit_distance);
    ammo_ImpactEffect(ammo_GetDef(0), ammo_TagOf(TSD_GLASS), {point, IMPACT_ALL, round->carrier, round, &segment});
    dcb_BreakPart(segment.hit_dcb, segment.hit_subowner, segment.direction, point);
    return true;
}

// One tick of a free fall, up to what is in the way.
static std::optional<Contact> Fall(Round* round) {
    round->previous = round->pose;
    if (!(round->round_flags & AMMO_NO_GRAVITY)) round->velocity.z -= ROUND_GRAVITY;
    rounds_FlightStep(round, NO_TUMBLE, 0);
    FixedVec from = round->pose.position, to = from + round->velocity;
    HitSegment segment;
    if (rounds_HitSegmentSetup(&segment, from, to + math_Scale(math_Normalized(round->velocity), CLEARANCE))) return {};
    segment.flags = round->round_flags;
    segment.ignored[0] = round->ignored;
    segment.ignored[1] = round->carrier ? round->carrier->mounted_on : nullptr;

    std::optional<Contact> contact;
    HitSegment ground = segment;
    if (rounds_HitTestThings(&segment, FRONT_SIDES) == TEST_HIT && !BreaksWindow(round, segment))
        contact = {rounds_GetHitNormal(segment), segment.hit_dcb, segment};
    bool grounded = !(round->round_flags & AMMO_NO_COLLIDE) && rounds_HitTestTerrain(&ground) == TEST_HIT;
    if (grounded && (!contact || ground.hit_distance < segment.hit_distance)) {
        segment.hit_distance = std::min(ground.hit_distance, segment.length);
        contact = {GroundNormal(segment.At(segment.hit_distance))};
    }
    if (contact) to = segment.At(std::max(segment.hit_distance - CLEARANCE, 0));
    if (segment.Set(from, to)) Splash(round, segment);
    round->pose.position = to;
    return contact;
}

static void Bounce(Round* round, const Contact& contact) {
    if (!round->ghost && -math_Dot(round->velocity, contact.normal) > LOUD_BOUNCE)
        snd_Play3D(ammo_GetDirtSound(round->ammo), round->pose.position, /*owner=*/nullptr);
    FixedVec normal;
    if (contact.object)
        rounds_BounceOrdnance(round, contact.segment, contact.object, &normal);
    else
        rounds_BounceOffNormal(round, contact.normal);
}

// End over end, the faster it flies.
static void Spin(Round* round) {
    constexpr Angle TURN_PER_SPEED = 6000;
    round->pose.pitch -= math_Length2D(round->velocity.x, round->velocity.y) * TURN_PER_SPEED;
    round->flags &= ~DCB_MATRIX_SET;
}

static void BurnFuse(Round* round) {
    if (round->ghost || round->life > FUSE_END) return;
    round->round_flags |= ROUND_EXPLODE_NOW;
    ammo_Scorch(*ammo_GetDef(round->ammo), round->pose.position);
}

void obj_GrenadeMotion(DCB* object) {
    if (dcb_IsObject(object)) return;
    auto* round = static_cast<Round*>(object);   // of the pool, or a ghost
    if (std::optional<Contact> contact = Fall(round)) {
        if (round->move == obj_GrenadeMotion)
            Bounce(round, *contact);
        else
            round->life = 0;   // the ghost of something that does not bounce
    }
    Spin(round);
    BurnFuse(round);
}

// --- Charges

// At an armory they may take new ones for ever. All of a player's go off at once, and everybody is told of each: above
// a few hundred that would end the connections.
static void MakeRoomFor(const Round& round) {
    static constexpr int OF_ONE_OWNER = 20, OF_ALL = 400;   // of one kind; of every kind
    server_MakeRoom(OF_ONE_OWNER, [&round](const VehicleDcb& object) {
        return object.carrier == round.carrier && object.ammo == round.ammo;
    });
    server_MakeRoom(OF_ALL, wpn_IsPlacedCharge);
}

static void Place(Round* round, DCB* on) {
    MakeRoomFor(*round);
    DCB* charge = dcb_AllocObject(POOL_MOVING, 0);
    if (!charge) return rounds_Free(round);
    round->parent = on && obj_IsVehicle(on) ? on : nullptr;
    wpn_PlaceThrownObject(charge, round);
    charge->moved_tick = game_WorldTicks;
    server_SendOrdnancePlaced(charge);
}

// On a client it lies and waits for the host's word where it is to be.
void obj_ChargeMotion(DCB* object) {
    constexpr Fixed STEEPEST_REST = FIXED_ONE / 2;   // of the normal's upward part: 60 degrees
    Round* round = AsRound(object);
    if (!round || round->life <= 1 || !round->item) return;   // it is placed already
    round->pose.pitch = 0;
    std::optional<Contact> contact = Fall(round);
    if (!contact) return;
    bool rests = contact->normal.z > STEEPEST_REST;
    Bounce(round, *contact);
    if (!rests) return;
    round->velocity = {};
    if (game_Role.host) Place(round, contact->object);
}

// --- Flares

void obj_FlareMotion(DCB* object) {
    constexpr int DECOY_TICKS = 10;
    constexpr int64_t COOLING = 4055;   // of 4096, a tick
    Round* round = AsRound(object);
    if (!round) return;
    if (Fall(round)) round->velocity = {};
    if (!round->decoy_value) round->decoy_value = std::min<int>(round->heat, INT16_MAX) * FIXED_ONE;
    round->decoy_value = std::max(static_cast<int32_t>(round->decoy_value * COOLING / 4096), 1);
    round->heat = static_cast<uint16_t>(round->decoy_value >> 16);
    round->decoy = rounds_MarkDecoy(round, static_cast<DecoyMark*>(round->decoy), DECOY_TICKS);
}

bool rounds_IsFlare(const DCB* object) { return object->move == obj_FlareMotion; }

// --- Guided rounds

static DCB* Seek(Round* round, const AmmoDef& ammo) {
    if (ammo.heat_det_range) return wpn_FindHeatSeekTarget(round);
    if (!ammo.radar_det_range) return nullptr;
    SensorQuery query{.pose = round->pose,
                      .object = round,
                      .flags = SENSE_RADAR | SENSE_MOVING | SENSE_NOT_CARRIER,
                      .kind = PREFER_ON_AXIS,
                      .radar_range = std::min(ammo.radar_det_range, INT16_MAX) * FIXED_ONE,
                      .radar_cone = ammo.boresight_maxang,
                      .team = round->team};
    return trace_BlastQuery(&query, /*found=*/nullptr, 0);
}

static void TurnTowards(Angle* angle, Angle wanted, Angle rate) {
    if (rate > 0) *angle += std::clamp(wanted - *angle, -rate, rate);
}

void obj_GuidedMotion(DCB* object) {
    constexpr int SEEK_TICKS = 4;   // between two looks, at each of which a flare may win
    Round* round = AsRound(object);
    if (!round) return;
    const AmmoDef& ammo = *ammo_GetDef(round->ammo);
    int age = round->max_age - round->life;
    if (age % SEEK_TICKS == 0) {
        const DCB* before = std::exchange(round->homing, Seek(round, ammo));
        bool isNew = round->homing && round->homing != before;
        if (isNew && game_Role.host && ai_IsMissileAmmo(round->ammo)) ai_Post(round->homing, AI_MESSAGE_MISSILE);
    }

    FixedPose wanted = round->pose;
    if (const DCB* target = round->homing) {
        FixedVec aim;
        dcb_GetAimPoint(&aim, target);
        PointBearing bearing = wpn_AimAnglesToTarget(round->pose, aim);
        wanted.yaw = bearing.yaw;
        wanted.pitch = bearing.pitch;
        if (player_Local && (target == player_Local || target == player_Local->mounted_on)) {
            hud_TrackObject(round);
            snd_LockWarningTicks = LOCK_WARNING_TICKS;
        }
    }
    if (age < ammo.climb_time) wanted.pitch = ammo.climb_angle;
    TurnTowards(&round->pose.yaw, wanted.yaw, ammo.turnrate_maxyaw);
    TurnTowards(&round->pose.pitch, wanted.pitch, ammo.turnrate_maxpit);
    round->velocity = math_PointAhead({{}, round->pose.yaw, round->pose.pitch, 0}, math_Length(round->velocity));
}
