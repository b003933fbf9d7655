#include "vehicles/move/rotors.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "audio/sources/engines.h"
#include "core/math/random.h"
#include "game/role.h"
#include "vehicles/ai/record.h"
#include "vehicles/move/frame/frame.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdlib>

// A tick, each tick: 1152 ticks to full speed with a pilot.
static constexpr Angle SPIN_UP = 186413, SPIN_UP_SLOWER = 163110, SPIN_UP_SLOWEST = 139809;
static constexpr Angle AIR_DRAG = 46603;

static Angle ChooseSpinUp(const VehicleDcb& v) {
    if (v.item->attrib & ITEM_PLAYER_CONTROL) return SPIN_UP;
    uint32_t drawn = math_Random() % 100;   // a row of them does not start in step
    return drawn <= 33 ? SPIN_UP : drawn <= 66 ? SPIN_UP_SLOWER : SPIN_UP_SLOWEST;
}

static void StartEngine(VehicleDcb* v, AiVehicleRecord* ai) {
    PersonDcb* pilot = dcb_AsPerson(v->driver);
    bool cold = v->rotor_speed <= ROTOR_FULL_SPEED / 20 && !(ai->sound_latch & LATCH_ENGINE);
    if (pilot && cold && !veh_AreEyesUnderWater(*pilot)) {
        ai->sound_latch |= LATCH_ENGINE;
        snd_Play3D(snd_GetObjectSound(v, PROFILE_ENGINE_START), pilot->pose.position, v);
    }
    if (!ptl_IsEffectLive(v->effect)) dcb_StartDefParticles(v);
    v->rotor_accel = ChooseSpinUp(*v);
}

static void Spin(VehicleDcb* v, Angle drag) {
    if (veh_IsRunning(*v))
        v->rotor_speed = std::min(v->rotor_speed + v->rotor_accel, ROTOR_FULL_SPEED);
    else {
        v->rotor_speed = std::max(v->rotor_speed - drag, 0);
        v->rotor_accel = 0;
    }
    v->rotor_angle += v->rotor_speed;
}

static void MoveWash(VehicleDcb* v, AiVehicleRecord* ai) {
    static constexpr Fixed RADIUS = 12 * FIXED_ONE, OUTER = 15 * FIXED_ONE, REACH = 30 * FIXED_ONE;
    DcbHandle owner = dcb_HandleOf(v);
    auto strength = static_cast<Fixed>(int64_t{v->rotor_speed} * FIXED_ONE / ROTOR_FULL_SPEED);
    if (!ai->rotor_wash && !(v->flags & DCB_WRECK))
        ai->rotor_wash = rotorwash_Create(owner, RADIUS, OUTER, std::max(strength, 1));   // 0 would be a full one
    if (!ai->rotor_wash) return;
    Fixed top = v->item->player_speed ? v->item->player_speed : ai->combat_speed;
    Fixed speed = std::min(math_Length2D(v->velocity.x, v->velocity.y), top);
    FixedMatrix pose;
    dcb_BuildMatrix(&pose, v);
    rotorwash_Move(ai->rotor_wash, owner, pose, REACH, strength,
                   top > 0 ? static_cast<Fixed>(int64_t{speed} * FIXED_ONE / top) : FIXED_ONE);
}

static Fixed GetClimb(const VehicleDcb& v) {
    static constexpr Fixed HOVERS = 334;
    int64_t climb = std::abs(int64_t{v.velocity.z});
    if (climb < HOVERS || v.item->climb_speed <= 0) return 0;
    return static_cast<Fixed>(std::min<int64_t>(climb * FIXED_ONE / v.item->climb_speed, INT32_MAX));
}

bool veh_UpdateRotor(VehicleDcb* v, AiVehicleRecord* ai, bool wash) {
    if (!ai->flies) return true;
    if (veh_GetRotorAccel(v) == 0 && veh_IsRunning(*v)) StartEngine(v, ai);
    Spin(v, AIR_DRAG);
    if (!veh_IsRunning(*v)) ai->sound_latch &= static_cast<uint8_t>(~LATCH_ENGINE);
    if (v->rotor_speed == 0) ptl_DetachObjectEffect(v);   // the exhaust
    if (wash) MoveWash(v, ai);
    snd_UpdateEngine(v, v->rotor_speed, ROTOR_FULL_SPEED, GetClimb(*v));
    return !game_Role.host || v->rotor_speed >= ROTOR_FULL_SPEED;
}

void veh_SpinGroundRotor(VehicleDcb* v, AiVehicleRecord* ai) {
    if (ai->flies) return;
    if (veh_GetRotorAccel(v) == 0 && veh_IsRunning(*v)) v->rotor_accel = ChooseSpinUp(*v);
    Spin(v, SPIN_UP);
}

void veh_SetRotorSpeed(VehicleDcb* vehicle, Angle speed) {
    vehicle->rotor_speed = std::clamp(speed, 0, ROTOR_FULL_SPEED);
}
Angle veh_GetRotorAccel(const VehicleDcb* vehicle) { return vehicle->rotor_accel; }
void veh_StartRotor(VehicleDcb* vehicle) {
    vehicle->rotor_accel = SPIN_UP;
    vehicle->rotor_speed = ROTOR_FULL_SPEED;
}

int veh_GetMuzzlePart(const DCB* object, int* entry) {
    const AiVehicleRecord* ai = object ? object->vehicle_ai : nullptr;
    if (!ai || object->flags & DCB_DEAD || !(ai->muzzle_flags & MUZZLE_USED)) return -1;
    bool primary = ai->muzzle_flags & MUZZLE_PRIMARY_SHOT;
    int index = ai->muzzle_flags & MUZZLE_INDEX;
    if (index >= (primary ? ai->primary_muzzle_count : ai->secondary_muzzle_count)) return -1;
    const GpmUserpoint* muzzle = (primary ? ai->primary_muzzles : ai->secondary_muzzles)[index];
    if (entry) *entry = index;
    return muzzle ? muzzle->subObject : -1;
}

// --- Whoever joins a game finds the rotors as they are

static constexpr uint8_t ROTOR_RUNS = 0x80, ENGINE_LATCHES = LATCH_ENGINE | LATCH_REVERSE;

uint8_t veh_DescribeEngine(const VehicleDcb& v) {
    int latches = v.vehicle_ai ? v.vehicle_ai->sound_latch & ENGINE_LATCHES : 0;
    return static_cast<uint8_t>(latches | (v.rotor_speed >= ROTOR_FULL_SPEED ? ROTOR_RUNS : 0));
}

// Its gun is set up with the object.
void veh_SetupGunAndRotor(VehicleDcb* v, AiVehicleRecord* ai) {
    if (game_Role.host || !game_Role.network_game || !ai) return;
    ai->sound_latch = v->state_byte & ENGINE_LATCHES;
    if (v->state_byte & ROTOR_RUNS) veh_StartRotor(v);
}
