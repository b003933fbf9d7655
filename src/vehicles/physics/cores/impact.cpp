#include "vehicles/physics/cores/impact.h"
#include "audio/game/named.h"
#include "audio/game/profiles.h"
#include "game/role.h"
#include "server/senders.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/cores/footing.h"
#include "vehicles/physics/emitters.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

static int Shift(int32_t torque, int more) { return std::clamp(torque, 0, 28) + more; }

Fixed core_SlowDown(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    if (tick->grade == CONTACT_GROUND || tick->grade == CONTACT_SLIPS)
        if (vehicle->vehicle_ai) vehicle->vehicle_ai->sound_latch &= static_cast<uint8_t>(~LATCH_CRASH);
    if (tick->grade != CONTACT_GROUND)
        vehicle->drive_speed -= vehicle->drive_speed >> Shift(tick->item->torque, tick->grade == CONTACT_SLOWS ? 1 : 2);
    return tick->grade == CONTACT_STOPS ? math_Length(vehicle->velocity) : -1;
}

// It moves what it runs into, and is moved less itself.
static VehicleDcb* Rammed(const CoreTick* tick) {
    VehicleDcb* other = dcb_AsVehicle(tick->hit);
    if (!other || !other->item || !(other->item->attrib & ITEM_PLAYER_CONTROL)) return nullptr;
    bool light = other->item->mass < 2 * int64_t{tick->item->mass};
    return light && other->size < 2 * int64_t{tick->vehicle->size} ? other : nullptr;
}

static Fixed Share(int64_t value, int64_t part, int64_t whole) {
    return whole ? static_cast<Fixed>(std::clamp<int64_t>(value * part / whole, INT32_MIN, INT32_MAX)) : 0;
}

void core_Crash(CoreTick* tick, Fixed impact, int points) {
    constexpr Fixed HEARD = 2344;   // 8 km/h
    VehicleDcb* vehicle = tick->vehicle;
    AiVehicleRecord* ai = vehicle->vehicle_ai;
    if (impact > HEARD && !(ai && ai->sound_latch & LATCH_CRASH)) {
        core_PlaySound(vehicle, PROFILE_AUDIO_3, snd_Named.imp_debmed_land);
        if (ai) ai->sound_latch |= LATCH_CRASH;
    }
    if (VehicleDcb* other = Rammed(tick)) {
        int64_t masses = int64_t{tick->item->mass} + other->item->mass;
        auto pass = [&](Fixed ours, Fixed& theirs, Fixed& place) {
            int64_t gain = Share(int64_t{ours} - theirs, tick->item->mass, masses);
            theirs += static_cast<Fixed>(3 * gain >> 2);
            place += static_cast<Fixed>(gain >> 2);
        };
        pass(vehicle->velocity.x, other->velocity.x, other->pose.position.x);
        pass(vehicle->velocity.y, other->velocity.y, other->pose.position.y);
        pass(vehicle->velocity.z, other->velocity.z, other->pose.position.z);
    }
    // A push far from the middle stops it, for it cannot turn away.
    const ContactProbe* strongest = &tick->probes.probes[0];
    auto strength = [](const ContactProbe& probe) { return math_Length2D(probe.push.x, probe.push.y); };
    for (int i = 1; i < points; ++i)
        if (strength(tick->probes.probes[i]) > strength(*strongest)) strongest = &tick->probes.probes[i];
    FixedVec from = strongest->centre - vehicle->pose.position;
    if (!tick->hit && math_Length2D(from.x, from.y) > 0x8000) vehicle->drive_speed /= 4;
}

// How far the vehicle goes to be clear. Slopes push each sphere on its own; but spheres that touch the same wall share
// one way out, for the vehicle would else jump back from it.
static void AddPushes(const CoreTick* tick, int points, int64_t* x, int64_t* y) {
    int64_t low[2] = {}, high[2] = {}, sum[2] = {};
    for (int i = 0; i < points; ++i) {
        const FixedVec& push = tick->probes.probes[i].push;
        for (int axis : {0, 1}) {
            int64_t value = axis ? push.y : push.x;
            low[axis] = std::min(low[axis], value);
            high[axis] = std::max(high[axis], value);
            sum[axis] += value;
        }
    }
    *x += tick->hit ? low[0] + high[0] : sum[0];
    *y += tick->hit ? low[1] + high[1] : sum[1];
}

void core_PushOut(CoreTick* tick, int points, bool wheelsAlways) {
    if (tick->grade == CONTACT_GROUND) return;
    ContactProbeSet& set = tick->probes;
    int64_t x = 0, y = 0;
    AddPushes(tick, points, &x, &y);
    for (int i = 0; i < set.count; ++i) {
        set.probes[i].centre.x += static_cast<Fixed>(x);
        set.probes[i].centre.y += static_cast<Fixed>(y);
    }
    bool again = core_ProbeAgain(tick, wheelsAlways) != CONTACT_GROUND;
    if (again) {
        AddPushes(tick, points, &x, &y);
        if (!tick->hit) {
            x >>= 1;
            y >>= 1;
        }
    }
    for (int i = 0; i < set.count; ++i) {
        tick->rise[i] = set.probes[i].push.z;
        if (again) tick->touching[i] = static_cast<Fixed>((int64_t{tick->touching[i]} + tick->rise[i]) >> 1);
    }
    if (const VehicleDcb* other = Rammed(tick)) {
        int64_t mass = other->item->mass, masses = mass + tick->item->mass;
        x = Share(x, mass, masses);
        y = Share(y, mass, masses);
        for (int i = 0; i < set.count; ++i) tick->touching[i] = Share(tick->touching[i], mass, masses);
    }
    tick->vehicle->pose.position.x += static_cast<Fixed>(x);
    tick->vehicle->pose.position.y += static_cast<Fixed>(y);
}

// --- Damage

bool core_CanBeHurt(const CoreTick* tick) { return game_Role.host && !tick->Has(DCB_INDESTRUCTIBLE); }

void core_Destroy(VehicleDcb* vehicle) {
    vehicle->health = 0;
    vehicle->last_attacker = nullptr;
}

void core_Hurt(VehicleDcb* vehicle, double damage) {
    if (vehicle->health <= 0 || damage <= 0) return;   // an item's mass may be negative
    if (vehicle->health < damage) return core_Destroy(vehicle);
    vehicle->health = static_cast<int16_t>(vehicle->health - static_cast<int>(damage));
}

double core_CrashDamage(const CoreTick* tick) {
    int mass = tick->item->mass;
    return std::abs(double{1} * tick->vehicle->drive_speed) * mass * double{mass <= 3 ? 1.25e-5f : 2.5e-5f};
}

bool core_HitsFast(const CoreTick* tick, Fixed impact) {
    constexpr Fixed FAST = 29300;   // 100 km/h
    const VehicleDcb* vehicle = tick->vehicle;
    return impact > FAST && math_Length(vehicle->pose.position - vehicle->previous.position) > FAST;
}

void core_HurtByCrash(CoreTick* tick, Fixed impact) {
    if (!core_CanBeHurt(tick)) return;
    if (tick->item->unit_type != UNIT_HELICOPTER)
        core_Hurt(tick->vehicle, core_CrashDamage(tick));
    else if (core_HitsFast(tick, impact))
        core_Destroy(tick->vehicle);
}

Fixed core_LandHard(CoreTick* tick, int points, int wheels) {
    constexpr Fixed HEARD = 3000, HURTS = 15000;
    const VehicleDcb* vehicle = tick->vehicle;
    bool lands = std::any_of(tick->touching, tick->touching + points, [](Fixed depth) { return depth > 0; });
    bool dropped = std::all_of(vehicle->wheel_air, vehicle->wheel_air + wheels, [](int32_t a) { return a > LONG_AIR; });
    if (!lands || !dropped || tick->Has(DCB_INDESTRUCTIBLE)) return 0;
    Fixed speed = std::abs(vehicle->velocity.z);
    if (speed > HEARD) core_PlaySound(vehicle, PROFILE_AUDIO_3, snd_Named.imp_debmed_land);
    return game_Role.host && speed > HURTS ? speed : 0;
}

double core_LandingDamage(const CoreTick* tick, Fixed speed) {
    int mass = tick->item->mass;
    double damage = double{1} * speed * mass * double{mass <= 3 ? 0.005f : 0.025f};
    return tick->up.z > 0 ? damage / 2 : damage;
}

void core_LandOnRoof(CoreTick* tick, int roof, int wheels) {
    constexpr int32_t LONG = 7000;
    constexpr Fixed DEADLY = -100000;
    const VehicleDcb* vehicle = tick->vehicle;
    bool lands = std::any_of(tick->touching + roof, tick->touching + roof + 3, [](Fixed depth) { return depth > 0; });
    bool dropped = std::all_of(vehicle->wheel_air, vehicle->wheel_air + wheels, [](int32_t a) { return a > LONG; });
    if (lands && dropped && tick->up.z < 0 && vehicle->velocity.z < DEADLY && core_CanBeHurt(tick))
        core_Destroy(tick->vehicle);
}

// --- Water

void core_MeetWater(CoreTick* tick, Fixed mean, int points, bool hasSpray) {
    VehicleDcb* vehicle = tick->vehicle;
    Fixed level = envState.waterLevel;
    bool was = tick->Has(DCB_IN_WATER), is = level && mean < level;
    if (is && !was) {
        bool falls = tick->Has(DCB_AIRBORNE);
        const ContactProbe* first = tick->probes.probes;
        const ContactProbe* lowest = std::min_element(
            first, first + points, [](const auto& a, const auto& b) { return a.centre.z < b.centre.z; });
        FixedVec at = {lowest->centre.x, lowest->centre.y, level};
        if (falls)
            ptl_SpawnStockEffect(vehicle, /*direction=*/nullptr, at, ptl_Stock.SmlSplash);
        else
            veh_FoamUp(vehicle, at);
        server_SendSoundEvent(falls ? snd_Named.bodywater1 : snd_Named.surface_wtr, at);
    }
    if (is != was && hasSpray)
        for (EmitterSet set : is ? std::array{EMITTER_1, EMITTER_2} : std::array{EMITTER_3, EMITTER_4})
            veh_UpdateEmitter(vehicle, set, 0);
    vehicle->flags = is ? vehicle->flags | DCB_IN_WATER : vehicle->flags & ~DCB_IN_WATER;
}

void core_MeetWaterOnWheels(CoreTick* tick, MoveKind kind, bool hasSpray) {
    const ContactProbe* wheels = tick->probes.probes;
    Fixed lift = tick->box.bottom + tick->wheel_r + tick->vehicle->susp_comp[0];   // a wheel's middle over the origin
    if (kind != MOVE_LAND && envState.waterLevel)
        for (int i = 0; i < 4; ++i)
            tick->touching[i] = std::max(tick->touching[i], envState.waterLevel - wheels[i].centre.z + lift);
    int64_t sum = 0;
    for (int i = 0; i < 4; ++i) sum += wheels[i].centre.z;
    Fixed lower = tick->Has(DCB_IN_WATER) ? tick->wheel_r / 2 : 0;
    core_MeetWater(tick, static_cast<Fixed>(sum >> 2) - lower - lift, 4, hasSpray);
}

// --- Wrecks

void core_StopSmoke(VehicleDcb* vehicle) {
    if (vehicle->health > vehicle->item->criticaldrain || !vehicle->smoke_effect) return;
    ptl_StopEffect(vehicle->smoke_effect);
    vehicle->smoke_effect = {};
}

void core_Ignite(CoreTick* tick, FixedVec at, int fire, int fireBelow) {
    VehicleDcb* vehicle = tick->vehicle;
    veh_KillAttachedEffects(vehicle);
    if (!vehicle->smoke_effect)
        vehicle->smoke_effect = ptl_SpawnStockEffect(vehicle, /*direction=*/nullptr, at, veh_Effects.smoke);
    if (vehicle->health <= fireBelow && !vehicle->fire_effect)
        vehicle->fire_effect = ptl_SpawnStockEffect(vehicle, /*direction=*/nullptr, at, fire);
}

void core_Burn(CoreTick* tick, FixedVec at, int fire, int fireBelow) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->health > tick->item->criticaldrain) return core_Ignite(tick, at, fire, fireBelow);
    veh_KillAttachedEffects(vehicle);
    ptl_StopEffectIfAny(vehicle->smoke_effect);
    ptl_StopEffectIfAny(vehicle->fire_effect);
    vehicle->smoke_effect = vehicle->fire_effect = {};
}

void core_BurnDown(CoreTick* tick) {
    constexpr int STEP = 5;
    VehicleDcb* vehicle = tick->vehicle;
    int least = std::max<int>(tick->item->criticaldrain, 0);
    if (!core_CanBeHurt(tick) || vehicle->health <= least) return;
    vehicle->health = static_cast<int16_t>(std::max(vehicle->health - STEP, least));
    vehicle->last_attacker = nullptr;
}

void core_BurnWreck(CoreTick* tick, int fire, int fireBelow) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->health <= 0 || !vehicle->wrecked) return;
    core_BurnDown(tick);
    core_Burn(tick, vehicle->pose.position, fire, fireBelow);
    core_KeepOverturned(vehicle, /*keep=*/true);
    if (!tick->Has(DCB_KEEP_OVERTURNED)) core_Right(tick);   // the host knows better
}
