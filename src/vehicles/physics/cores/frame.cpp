#include "vehicles/physics/cores/frame.h"
#include "audio/game/named.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "game/ticks.h"
#include "server/senders.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/emitters.h"
#include "vehicles/physics/suspension.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/rules.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

static constexpr Fixed FAST_IMPACT = 29300;   // 100 km/h
static constexpr int ROTOR_CRAFT = 3;         // unit_type
static constexpr Fixed SPRING_STEP = susp_travel >> 4;

static int Shift(int32_t torque, int more) { return std::clamp(torque, 0, 28) + more; }

// --- Rest

void core_StopSmoke(VehicleDcb* vehicle) {
    if (vehicle->health > vehicle->item->criticaldrain || !vehicle->smoke_effect) return;
    ptl_StopEffect(vehicle->smoke_effect);
    vehicle->smoke_effect = {};
}

bool core_IsStill(const VehicleDcb* vehicle, Fixed fall) {
    const FixedVec& v = vehicle->velocity;
    return vehicle->physics_init && !v.x && !v.y && v.z < 0 && v.z > -fall && !vehicle->drive_speed &&
           vehicle->spin_rate == SpinRate{} && !(vehicle->flags & (DCB_AIRBORNE | DCB_MOVED)) &&
           vehicle->hold_count <= 0;
}

bool core_HasWheelAir(const VehicleDcb* vehicle, int wheels) {
    return std::any_of(vehicle->wheel_air, vehicle->wheel_air + wheels, [](int32_t air) { return air != 0; });
}

bool core_IsParked(const VehicleDcb* vehicle) {
    constexpr Fixed GRAVITY = 350;
    bool burns = vehicle->wrecked && vehicle->health > vehicle->item->criticaldrain;
    return core_IsStill(vehicle, GRAVITY) && veh_SamePose(vehicle->pose, vehicle->previous) &&
           !vehicle->bounce_energy && !vehicle->driver && !core_HasWheelAir(vehicle) && !burns;
}

void core_ClearWheelAir(VehicleDcb* vehicle, int wheels) {
    std::fill(vehicle->wheel_air, vehicle->wheel_air + wheels, 0);
}

void core_Rest(VehicleDcb* vehicle) {
    vehicle->pose.position.z -= vehicle->velocity.z;
    vehicle->velocity.z >>= 1;
}

void core_ForgetPush(VehicleDcb* vehicle) {
    constexpr int AWAKE = 200;
    if (!(vehicle->flags & DCB_MOVED) || game_WorldTicks - vehicle->moved_tick <= AWAKE) return;
    vehicle->flags &= ~DCB_MOVED;
    vehicle->moved_tick = 0;
}

void core_KeepOverturned(VehicleDcb* vehicle, bool keep) {
    if (!game_Rules.host) return;
    vehicle->flags &= ~DCB_KEEP_OVERTURNED;
    if (keep) vehicle->flags |= DCB_KEEP_OVERTURNED;
}

// Nothing has to be worked out but which way up it is.
void core_Park(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    core_SetAxes(tick);
    core_Rest(vehicle);
    vehicle->traction = tick->up.z > DRIVABLE && !vehicle->overturned;
    if (tick->Has(DCB_KEEP_OVERTURNED))
        vehicle->wrecked |= tick->up.z > 0;
    else if (tick->up.z < 0)
        core_Right(tick);
}

// --- Contact

void core_ClampSprings(ItemDef* item) {
    item->spring = std::clamp(item->spring, 0, 10);
    item->spring_comp = std::clamp(item->spring_comp, 0, 100);
}

void core_SetAxes(CoreTick* tick) {
    math_AnglesToMatrix(&tick->body, tick->vehicle->pose);
    tick->forward = math_GetFixedAxisX(tick->body);
    tick->left = math_GetFixedAxisY(tick->body);
    tick->up = math_GetFixedAxisZ(tick->body);
}

void core_Start(CoreTick* tick) {
    core_SetAxes(tick);
    VehicleBox box = tick->box = veh_GetBox(tick->vehicle);
    tick->wheel_r = box.Width() >> 2;
    tick->track = box.wheel_left - box.wheel_right - 2 * tick->wheel_r;
    tick->base = box.wheel_front - box.wheel_rear - 2 * tick->wheel_r;
    veh_SetSlopes(&tick->probes, *tick->item);
}

void core_AddProbe(CoreTick* tick, FixedVec point, Fixed radius) {
    ContactProbe& probe = tick->probes.probes[tick->probes.count++];
    math_TransformFixed(tick->body, point, &probe.centre);
    probe.radius = radius;
}

void core_AddWheelProbes(CoreTick* tick) {
    const VehicleBox& box = tick->box;
    Fixed r = tick->wheel_r, front = box.wheel_front - r, rear = box.wheel_rear + r;
    Fixed left = box.wheel_left - r, right = box.wheel_right + r, low = box.bottom + r;
    const Fixed* compressed = tick->vehicle->susp_comp;
    core_AddProbe(tick, {front, left, low + compressed[0]}, r);
    core_AddProbe(tick, {front, right, low + compressed[1]}, r);
    core_AddProbe(tick, {rear, right, low + compressed[2]}, r);
    core_AddProbe(tick, {rear, left, low + compressed[3]}, r);
}

void core_AddRoofProbes(CoreTick* tick) {
    const VehicleBox& box = tick->box;
    Fixed r = std::max(std::min((box.Height() >> 1) - 0x4000, (box.Width() >> 1) - 0x1000), 0x2000);
    Fixed middle = box.right + (box.Width() >> 1), quarter = box.Length() >> 2;
    for (int quarters : {1, 3, 2}) core_AddProbe(tick, {box.rear + quarters * quarter, middle, box.top - r}, r);
}

static ContactGrade Probe(CoreTick* tick, bool wheelsAlways) {
    return wheelsAlways ? veh_ProbeContactSet(tick->vehicle, &tick->probes)
                        : veh_ProbeContacts(tick->vehicle, &tick->probes);
}

void core_Probe(CoreTick* tick, bool wheelsAlways) {
    tick->grade = Probe(tick, wheelsAlways);
    tick->hit = tick->probes.hit;
    for (int i = 0; i < tick->probes.count; ++i) tick->touching[i] = tick->rise[i] = tick->probes.probes[i].push.z;
}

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
    bool again = Probe(tick, wheelsAlways) != CONTACT_GROUND;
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

bool core_CanBeHurt(const CoreTick* tick) { return game_Rules.host && !tick->Has(DCB_INDESTRUCTIBLE); }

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

static bool MovedFast(const VehicleDcb* vehicle) {
    return math_Length(vehicle->pose.position - vehicle->previous.position) > FAST_IMPACT;
}

void core_HurtByCrash(CoreTick* tick, Fixed impact) {
    if (impact < 0 || !core_CanBeHurt(tick)) return;
    if (tick->item->unit_type != ROTOR_CRAFT)
        core_Hurt(tick->vehicle, core_CrashDamage(tick));
    else if (impact > FAST_IMPACT && MovedFast(tick->vehicle))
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
    return game_Rules.host && speed > HURTS ? speed : 0;
}

double core_LandingDamage(const CoreTick* tick, Fixed speed) {
    int mass = tick->item->mass;
    double damage = double{1} * speed * mass * double{mass <= 3 ? 0.005f : 0.025f};
    return tick->up.z > 0 ? damage / 2 : damage;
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
        ptl_SpawnStockEffect(vehicle, nullptr, at, falls ? ptl_Stock.SmlSplash : ptl_Stock.sboatwake);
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

bool core_HasTraction(const CoreTick* tick) {
    const VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned || vehicle->wrecked || vehicle->on_side || tick->up.z <= DRIVABLE) return false;
    bool front = tick->Touches(0) || tick->Touches(1), rear = tick->Touches(2) || tick->Touches(3);
    constexpr Fixed STEEP = 0x5FFF;
    return (front && rear) || ((front || rear) && tick->forward.z <= STEEP && tick->item->mass <= 10);
}

// --- Corners and wrecks

Corners core_GetCorners(const CoreTick* tick) {
    return veh_GetFootprintCorners(tick->track, tick->base, tick->left, tick->forward, tick->vehicle->pose.position);
}

void core_Right(CoreTick* tick) {
    veh_SetUpright(tick->vehicle, &tick->body);
    core_SetAxes(tick);
}

void core_TurnOver(CoreTick* tick) {
    veh_Capsize(tick->vehicle, &tick->body);
    core_SetAxes(tick);
}

void core_RestOnBody(CoreTick* tick) {
    tick->vehicle->body_contact = tick->vehicle->overturned = true;
    tick->vehicle->velocity.z = 0;
    veh_ResetPhysicsState(tick->vehicle);
}

void core_Burn(CoreTick* tick, FixedVec at, int fire, int fireBelow) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->health > tick->item->criticaldrain) {
        if (!vehicle->smoke_effect) {
            vehicle->smoke_effect = ptl_SpawnStockEffect(vehicle, nullptr, at, veh_Effects.smoke);
            veh_KillAttachedEffects(vehicle);
        }
        if (vehicle->health <= fireBelow && !vehicle->fire_effect)
            vehicle->fire_effect = ptl_SpawnStockEffect(vehicle, nullptr, at, fire);
        return;
    }
    ptl_StopEffectIfAny(vehicle->smoke_effect);
    ptl_StopEffectIfAny(vehicle->fire_effect);
    vehicle->smoke_effect = vehicle->fire_effect = {};
}

void core_BurnDown(CoreTick* tick) {
    constexpr int STEP = 5;
    VehicleDcb* vehicle = tick->vehicle;
    if (!core_CanBeHurt(tick) || vehicle->health <= tick->item->criticaldrain) return;
    vehicle->health = static_cast<int16_t>(std::max(vehicle->health - STEP, 0));
    vehicle->last_attacker = nullptr;
}

// --- Between air and ground

void core_TakeOff(CoreTick* tick) {
    tick->vehicle->flags |= DCB_AIRBORNE;
    tick->vehicle->body_contact = false;
    if (AiVehicleRecord* ai = tick->vehicle->vehicle_ai)
        ai->sound_latch &= static_cast<uint8_t>(~(LATCH_TUMBLE_HARD | LATCH_TUMBLE));
}

// A vehicle that comes down on its roof bounces until it is slow.
bool core_BounceOff(CoreTick* tick, Fixed most) {
    constexpr Fixed SOFT = 4097;
    VehicleDcb* vehicle = tick->vehicle;
    Fixed speed = std::abs(vehicle->velocity.z);
    bool bounces = speed >= SOFT && !vehicle->wrecked;
    vehicle->velocity.z = bounces ? std::min(speed >> 1, most) : 0;
    return bounces;
}

// The host says that it has tipped over: the client tips it from its lowest corner.
void core_FollowTumble(CoreTick* tick, const Corners& corners, TumbleStart start) {
    bool follows = !game_Rules.host && !tick->Has(DCB_AIRBORNE) && tick->Has(DCB_KEEP_OVERTURNED);
    if (!follows || tick->vehicle->overturned) return;
    auto lowest = std::min_element(corners.begin(), corners.end(), [](auto& a, auto& b) { return a.z < b.z; });
    bool touches[4] = {};
    touches[lowest - corners.begin()] = true;
    start(tick->vehicle, touches, tick->body);
}

// A client that has not heard of an overturn waits before its wheels hold again.
void core_WaitForHost(CoreTick* tick) {
    constexpr int TICKS = 10;
    VehicleDcb* vehicle = tick->vehicle;
    if (game_Rules.host || vehicle->wheels_planted || vehicle->overturned) return;
    int now = game_WorldTicks;
    if (tick->Has(DCB_AIRBORNE) && !vehicle->air_start_tick) vehicle->air_start_tick = now;
    vehicle->wheels_off = now - vehicle->air_start_tick < TICKS;
    if (vehicle->wheels_off) return;
    vehicle->air_start_tick = 0;
    vehicle->wheels_planted = true;
}

void core_Land(CoreTick* tick, const Corners& corners, Fixed mostBounce, TumbleStart start) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned) {
        if (tick->Has(DCB_AIRBORNE) && core_BounceOff(tick, mostBounce)) {
            bool touches[4];
            for (int i = 0; i < 4; ++i) touches[i] = tick->Touches(i);
            start(vehicle, touches, tick->body);
            veh_ApplyImpulses(vehicle, corners);
        } else {
            core_RestOnBody(tick);
        }
    }
    vehicle->flags &= ~DCB_AIRBORNE;
}

// --- Springs

// How far the wheel's energy presses its spring in this tick; what is too weak for that is lost.
static Fixed StepOf(const ItemDef& item, WheelBounce* bounce) {
    int32_t step = item.spring > 0 ? veh_ToInt(std::sqrt(double{1} * bounce->energy / item.spring)) : 0;
    if (step < 1) bounce->energy = 0;
    return std::min(step, SPRING_STEP);
}

void core_ReleaseSpring(CoreTick* tick, int wheel) {
    WheelBounce& bounce = tick->vehicle->bounce[wheel];
    if (bounce.energy > 0)
        veh_SpringCompress(tick->vehicle, wheel, StepOf(*tick->item, &bounce));
    else if (bounce.amplitude)
        veh_SpringSwing(tick->vehicle, wheel);
}

// Landing and rough ground load a spring.
static void LoadSpring(CoreTick* tick, int i, Fixed lowest) {
    constexpr int32_t FULL = 0x1000000;
    VehicleDcb* vehicle = tick->vehicle;
    WheelBounce& bounce = vehicle->bounce[i];
    double air = vehicle->wheel_air[i], energy = 0;
    if (air > (tick->item->spring_comp >= 11 ? LONG_AIR : 1000) && tick->Touches(i)) {
        energy = bounce.energy + std::trunc(air * air * tick->item->mass * 0.5);
        bounce.energy = energy > INT32_MAX || energy < 0 ? FULL : static_cast<int32_t>(energy);
        vehicle->bounce_energy = veh_ToInt(vehicle->bounce_energy + std::trunc(bounce.energy * 1.25));
    } else if (vehicle->bounce_energy <= 0) {
        int64_t uneven = int64_t{tick->rise[i]} - lowest - vehicle->bounce[0].amplitude;
        double step = static_cast<double>(std::min<int64_t>(uneven, SPRING_STEP));
        if (uneven > 0) bounce.energy = veh_ToInt(bounce.energy + tick->item->spring * step * step);
    }
}

void core_MarkDrop(CoreTick* tick, int32_t drop) {
    bool sideHolds = (tick->Touches(0) && tick->Touches(3)) || (tick->Touches(1) && tick->Touches(2));
    if (sideHolds)
        tick->vehicle->long_drop = false;
    else if (drop > LONG_AIR && tick->vehicle->velocity.z < 0)
        tick->vehicle->long_drop = true;
}

void core_RunSprings(CoreTick* tick, Corners* corners, const SpringRules& rules) {
    VehicleDcb* vehicle = tick->vehicle;
    Fixed* rise = tick->rise;
    Fixed lowest = std::min(*std::min_element(rise, rise + rules.wheels), 100000);
    Fixed highest = core_Deepest(tick, 0, rules.wheels);
    bool swings =
        std::all_of(vehicle->wheel_air, vehicle->wheel_air + rules.wheels, [](int32_t a) { return a < 2000; });
    for (int i = 0; i < rules.wheels; ++i) {
        FixedVec& corner = (*corners)[static_cast<size_t>(i)];
        if (!tick->item->spring) {
            corner.z += rise[i];
            continue;
        }
        if (!tick->Touches(i) && rules.drops) {
            int32_t drop = std::max(vehicle->wheel_air[i] - rules.air_step, 0);
            if (vehicle->carry_count <= 0) corner.z -= drop;
            if (rules.wheels == 4) core_MarkDrop(tick, drop);
        }
        if (!tick->Touches(i) && vehicle->overturned) continue;
        if (!vehicle->overturned) LoadSpring(tick, i, lowest);
        WheelBounce& bounce = vehicle->bounce[i];
        if (bounce.energy > 0)
            rise[i] -= veh_SpringCompress(vehicle, i, StepOf(*tick->item, &bounce));
        else if (bounce.amplitude && swings)
            rise[i] -= veh_SpringSwing(vehicle, i);
        if (vehicle->carry_count > 0) rise[i] = highest;
        corner.z += rise[i];
    }
}

// --- Ends

void core_StandOnWheels(CoreTick* tick, const Corners& corners, Fixed lift) {
    VehicleDcb* vehicle = tick->vehicle;
    Depths depths = core_GetDepths(tick);
    Attitude attitude = {&tick->body, vehicle->pose.position.z};
    veh_AttitudeStandard(vehicle, corners, &depths, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
    if (!vehicle->overturned && tick->up.z > 0) {
        if (!vehicle->wrecked) vehicle->velocity.z = std::min(vehicle->velocity.z, 0);
        vehicle->pose.position.z = attitude.height;
    } else {
        vehicle->pose.position.z += lift;
    }
    for (int i = 0; i < 4; ++i)
        if (tick->Touches(i)) vehicle->wheel_air[i] = 0;
    if (tick->DiagonalTouches() && tick->up.z > 0 && !vehicle->overturned) {
        vehicle->long_drop = vehicle->body_contact = false;
        core_ClearWheelAir(vehicle);
    }
}

void core_SettleSprings(CoreTick* tick, int wheels) {
    VehicleDcb* vehicle = tick->vehicle;
    Fixed still = veh_ToInt(veh_GetSuspRest(*tick->item) * double{0.01f});
    auto rests = [still](const WheelBounce& bounce) { return bounce.amplitude <= still; };
    if (std::all_of(vehicle->bounce, vehicle->bounce + wheels, rests)) vehicle->bounce_energy = 0;
    vehicle->physics_init = true;
}

void core_HoldBrake(CoreTick* tick, bool grips) {
    VehicleDcb* vehicle = tick->vehicle;
    if (!grips || !vehicle->hand_brake_on) return;
    bool driven = vehicle->vehicle_ai && vehicle->vehicle_ai->current_speed != 0;
    if (driven || (vehicle->drive_speed && vehicle->brake_axis == FixedVec{}))
        vehicle->brake_axis = math_Normalized({tick->forward.x, tick->forward.y, std::min(tick->forward.z, 0)});
}

void core_TipBrakeAxis(VehicleDcb* vehicle) {
    FixedVec& axis = vehicle->brake_axis;
    if (axis == FixedVec{} || vehicle->pose.position.z >= vehicle->previous.position.z) return;
    axis = math_Normalized({axis.x, axis.y, -FALLS_HARD});
}

void core_StoreAngles(CoreTick* tick, bool yaw) {
    FixedPose& pose = tick->vehicle->pose;
    FixedPose angles;
    math_MatrixToAngles(&angles, tick->body);
    pose.pitch = angles.pitch;
    pose.roll = angles.roll;
    if (yaw) pose.yaw = angles.yaw;
}

void core_CountAir(CoreTick* tick) {
    tick->vehicle->air_ticks = tick->Has(DCB_AIRBORNE) ? tick->vehicle->air_ticks + 1 : 0;
}

Fixed core_Deepest(const CoreTick* tick, int first, int count) {
    return std::max(*std::max_element(tick->rise + first, tick->rise + first + count), -1);
}

Depths core_GetDepths(const CoreTick* tick) {
    const Fixed* t = tick->touching;   // the roof's probes are in the order of core_AddRoofProbes
    return {t[0], t[1], t[2], t[3], t[5], t[6], t[4]};
}

bool core_LiesStill(const CoreTick* tick) {
    constexpr Fixed FLAT = 0x2000, ON_EDGE = 0xF000;
    Depths touching = core_GetDepths(tick);
    Fixed tilt = std::abs(tick->left.z);
    bool onRoof = touching[ROOF_FRONT] > 0 && touching[ROOF_REAR] > 0 && tilt < FLAT;
    bool onSide = tilt > ON_EDGE && ((tick->Touches(0) && tick->Touches(3)) || (tick->Touches(1) && tick->Touches(2)));
    return onRoof || onSide || tick->DiagonalTouches();
}

void core_PlaySound(const VehicleDcb* vehicle, int slot, SndTrigSet* otherwise) {
    FixedVec at = vehicle->pose.position;
    auto* owner = const_cast<VehicleDcb*>(vehicle);
    if (SndTrigSet* own = snd_GetObjectSound(vehicle, slot))
        snd_Play3D(own, at, owner);
    else
        snd_Play3DDelayed(otherwise, at, owner);
}
