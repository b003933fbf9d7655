// The plain model's contacts and springs.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "game/role.h"
#include "game/ticks.h"
#include "server/senders.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/move/plain/plain.h"
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/emitters.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int WHEELS = 4, SPHERES = 7;

// The hull in its own frame. Wheels are numbered front-left, front-right, rear-left, rear-right here.
struct Hull : VehicleBox {
    Fixed wheel;   // radius
    Fixed body;    // radius of the three spheres above them

    explicit Hull(const VehicleDcb& v)
        : VehicleBox(veh_GetBox(&v)), wheel(Width() >> 2),
          body(std::max(std::min(Width() / 2 - 4096, Height() / 2 - 0x4000), 8192)) {}
    Fixed LeftWheel() const { return wheel_left - wheel; }
    Fixed RightWheel() const { return wheel_right + wheel; }
    Fixed FrontWheel() const { return wheel_front - wheel; }
    Fixed RearWheel() const { return wheel_rear + wheel; }
};

void PlaceSpheres(const VehicleDcb& v, const Hull& h, ContactProbeSet* set) {
    Fixed low = h.bottom + h.wheel, high = h.top - h.body, length = h.front - h.rear;
    Fixed middle = h.right + (h.left - h.right) / 2;
    const FixedVec places[SPHERES] = {
        {h.FrontWheel(), h.LeftWheel(), low}, {h.FrontWheel(), h.RightWheel(), low},
        {h.RearWheel(), h.LeftWheel(), low},  {h.RearWheel(), h.RightWheel(), low},
        {h.rear + length / 4, middle, high},  {h.rear + length / 4 * 3, middle, high},
        {h.rear + length / 2, middle, high},
    };
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, v.pose);
    set->count = SPHERES;
    for (int i = 0; i < SPHERES; ++i) {
        ContactProbe& probe = set->probes[i];
        math_TransformFixed(matrix, places[i], &probe.centre);
        probe.radius = i < WHEELS ? h.wheel : h.body;
        if (i < WHEELS) probe.centre.z += v.susp_comp[i];
    }
    veh_AddBumpers(set, h, matrix, h.wheel);
}

// --- Running into things

// What is much heavier or larger gives nothing and takes nothing.
bool Yields(const VehicleDcb& v, const DCB* hit) {
    return hit && hit->item && hit->item->attrib & ITEM_PLAYER_CONTROL && hit->item->mass < int64_t{v.item->mass} * 2 &&
           hit->size < int64_t{v.size} * 2;
}

Fixed ShareOf(int64_t value, int64_t part, int64_t other) {
    return part + other == 0 ? 0 : static_cast<Fixed>(value * part / (part + other));
}

void Destroy(VehicleDcb* v) {
    v->health = 0;
    v->last_attacker = nullptr;
}

void DamageByCrash(VehicleDcb* v, Fixed impact) {
    static constexpr Fixed HARD = 29300;
    if (!game_Role.host || v->flags & DCB_INDESTRUCTIBLE || v->health <= 0) return;
    if (v->item->unit_type == UNIT_HELICOPTER) {
        if (impact > HARD && math_Length(v->pose.position - v->previous.position) > HARD) Destroy(v);
        return;
    }
    double damage = std::abs(double(v->drive_speed)) * v->item->mass * 0.000025f;
    if (damage > v->health) return Destroy(v);
    v->health = static_cast<int16_t>(v->health - static_cast<int>(std::max(damage, 0.0)));
}

void PlayCrash(VehicleDcb* v, Fixed impact) {
    static constexpr Fixed HEARD = 2344;
    if (v->vehicle_ai->sound_latch & LATCH_CRASH || impact <= HEARD) return;
    v->vehicle_ai->sound_latch |= LATCH_CRASH;
    if (SndTrigSet* own = snd_GetObjectSound(v, PROFILE_AUDIO_3))
        snd_Play3D(own, v->pose.position, v);
    else
        snd_Play3DDelayed(snd_Named.imp_debmed_land, v->pose.position, v);
}

void Shove(const VehicleDcb& v, DCB* hit) {
    auto push = [&](Fixed ours, Fixed* theirs, Fixed* place) {
        Fixed d = ShareOf(int64_t{ours} - *theirs, v.item->mass, hit->item->mass);
        *theirs += static_cast<Fixed>(int64_t{d} * 3 >> 2);
        *place += d >> 2;
    };
    push(v.velocity.x, &hit->velocity.x, &hit->pose.position.x);
    push(v.velocity.y, &hit->velocity.y, &hit->pose.position.y);
    push(v.velocity.z, &hit->velocity.z, &hit->pose.position.z);
    hit->flags |= DCB_MOVED;
}

// The sphere that is pushed farthest takes the hull round with it.
void TurnAway(VehicleDcb* v, const ContactProbeSet& set, const DCB* hit) {
    const ContactProbe* most = std::max_element(set.probes, set.probes + set.count, [](const auto& a, const auto& b) {
        return math_Length2D(a.push.x, a.push.y) < math_Length2D(b.push.x, b.push.y);
    });
    FixedVec arm = most->centre - v->pose.position;
    if (math_Length2D(arm.x, arm.y) <= 0x8000) return;
    Angle turn = math_FixedAtan2(arm.y + most->push.y, arm.x + most->push.x) - math_FixedAtan2(arm.y, arm.x);
    if (hit) turn = ShareOf(turn, hit->item->mass, v->item->mass);
    v->spin_rate.yaw += turn >> 2;
}

void Crash(VehicleDcb* v, const ContactProbeSet& set, DCB* hit) {
    v->drive_speed -= v->drive_speed >> (std::clamp(v->item->torque, 0, 28) + 2);
    Fixed impact = math_Length(v->velocity);
    DamageByCrash(v, impact);
    PlayCrash(v, impact);
    if (hit) Shove(*v, hit);
    TurnAway(v, set, hit);
}

// Moves the vehicle out of what it touches, and leaves the vertical pushes of the spheres.
int Collide(VehicleDcb* v, ContactProbeSet* set, Fixed lift[SPHERES]) {
    ContactGrade grade = veh_ProbeContacts(v, set);
    for (int i = 0; i < SPHERES; ++i) lift[i] = set->probes[i].push.z;
    int torque = std::clamp(v->item->torque, 0, 28);
    if (grade == CONTACT_SLIPS) v->drive_speed -= v->drive_speed >> (torque + 2);
    if (grade == CONTACT_SLOWS) v->drive_speed -= v->drive_speed >> (torque + 1);
    if (grade <= CONTACT_SLIPS) v->vehicle_ai->sound_latch &= static_cast<uint8_t>(~LATCH_CRASH);
    DCB* hit = Yields(*v, set->hit) ? set->hit : nullptr;
    if (grade == CONTACT_STOPS) Crash(v, *set, hit);

    auto sum = [&](Fixed FixedVec::*axis) {
        int64_t total = 0;
        for (int i = 0; i < set->count; ++i) total += set->probes[i].push.*axis;
        return total;
    };
    int64_t x = sum(&FixedVec::x), y = sum(&FixedVec::y);
    if (grade != CONTACT_GROUND) {
        for (int i = 0; i < set->count; ++i)
            set->probes[i].centre = set->probes[i].centre + FixedVec{static_cast<Fixed>(x), static_cast<Fixed>(y), 0};
        grade = veh_ProbeContacts(v, set);
        if (grade != CONTACT_GROUND) {
            x += sum(&FixedVec::x) >> 1;
            y += sum(&FixedVec::y) >> 1;
            for (int i = 0; i < SPHERES; ++i) lift[i] += (lift[i] + set->probes[i].push.z) >> 1;
        }
    }
    if (hit) {
        x = ShareOf(x, hit->item->mass, v->item->mass);
        y = ShareOf(y, hit->item->mass, v->item->mass);
        for (int i = 0; i < SPHERES; ++i) lift[i] = ShareOf(lift[i], hit->item->mass, v->item->mass);
    }
    v->pose.position.x += static_cast<Fixed>(x);
    v->pose.position.y += static_cast<Fixed>(y);
    return grade;
}

// --- Water

void Splash(VehicleDcb* v, FixedVec lowest) {
    bool falls = v->flags & DCB_AIRBORNE;
    FixedVec down{0, 0, -0x8000}, surface{lowest.x, lowest.y, envState.waterLevel};
    if (falls)
        ptl_SpawnStockEffect(v, &down, surface, ptl_Stock.SmlSplash);
    else
        veh_FoamUp(v, surface);
    if (game_Role.host) server_SendSoundEvent(falls ? snd_Named.bodywater1 : snd_Named.surface_wtr, v->pose.position);
    veh_UpdateEmitter(v, EMITTER_2, 0);
}

void StopWake(VehicleDcb* v) {
    const ItemEffect& wake = v->item->emitters[EMITTER_3];
    if (v->effects_suppressed || !wake.number) return;
    for (size_t i = 0; i < std::size(v->emitter_effects); ++i)
        if (wake.mask >> i & 1) {
            ptl_StopEffect(v->emitter_effects[i]);
            v->emitter_effects[i] = {};
        }
}

void MeetWater(VehicleDcb* v, const Hull& hull, const ContactProbeSet& set) {
    const ContactProbe* lowest = std::min_element(set.probes, set.probes + WHEELS,
                                                  [](const auto& a, const auto& b) { return a.centre.z < b.centre.z; });
    int64_t mean = 0;
    for (int i = 0; i < WHEELS; ++i) mean += set.probes[i].centre.z;
    mean = (mean >> 2) - (hull.bottom + hull.wheel);
    if (v->flags & DCB_IN_WATER) mean -= hull.wheel / 2;   // or it would splash on every wave
    bool wet = envState.waterLevel != 0 && mean < envState.waterLevel;
    if (wet && !(v->flags & DCB_IN_WATER)) Splash(v, lowest->centre);
    if (!wet && v->flags & DCB_IN_WATER) StopWake(v);
    v->flags = wet ? v->flags | DCB_IN_WATER : v->flags & ~DCB_IN_WATER;
}

// --- Springs

void RelaxSprings(VehicleDcb* v) {
    int shock = std::clamp(v->item->shock, 0, 7);   // from 8 on the rebound would never end
    for (int i = 0; i < WHEELS; ++i) {
        int32_t& rebound = v->wheel_air[i];
        rebound = shock * std::max(rebound, v->susp_comp[i]) >> 3;
        v->susp_comp[i] = std::max(v->susp_comp[i] - rebound, 0);
    }
}

void Absorb(VehicleDcb* v, const Hull& hull, Fixed lift[SPHERES]) {
    Fixed travel = hull.wheel >> 2;
    if (travel <= 0) return;
    for (int i = 0; i < WHEELS; ++i) {
        if (lift[i] <= travel >> 6) continue;
        int64_t part = std::min<int64_t>(lift[i], int64_t{travel} - v->susp_comp[i]);
        int64_t taken = std::clamp(v->item->spring, 0, 10) * part >> 3;
        taken = (256 - ((taken + v->susp_comp[i]) * 64) / travel) * taken >> 8;
        lift[i] -= static_cast<Fixed>(taken);
        v->susp_comp[i] += static_cast<Fixed>(taken);
    }
}

// What the springs of the wheels give back that stand on the ground.
Fixed GetRebound(const VehicleDcb& v, const Fixed c[SPHERES]) {
    bool one = c[2] && c[1], other = c[3] && c[0];
    const bool counts[WHEELS] = {(one && c[0]) || other, one || (other && c[1]), (one || other) && c[2],
                                 (one || other) && c[3]};
    int64_t sum = 0;
    for (int i = 0; i < WHEELS; ++i)
        if (counts[i]) sum += v.wheel_air[i];
    return v.item->spring ? static_cast<Fixed>(sum >> 4) : 0;
}

// --- Levelling

struct Level {
    Angle step = 0;   // turns the body towards the ground below its wheels
    Fixed height = 0;
};

// `near` and `far` are where the two sides stand: one ahead of or left of the origin, the other behind or right.
Level LevelSides(Fixed nearPush, Fixed farPush, Fixed near, Fixed far, Fixed common) {
    int64_t span = int64_t{near} - far, difference = std::abs(int64_t{nearPush} - farPush);
    bool nearIsHigher = nearPush > farPush;
    Fixed arm = nearIsHigher ? near : -far;
    auto apart = static_cast<Fixed>(difference);
    Angle step = nearIsHigher ? math_FixedAtan2(apart, arm) : math_FixedAtan2(-apart, arm);
    int64_t share = span > 0 ? difference * std::abs(int64_t{arm}) / span : 0;
    return {step, static_cast<Fixed>(std::min(nearPush, farPush) + share + common)};
}

Level LevelAxis(Angle* rate, Angle angle, Level level) {
    if (std::abs(int64_t{angle}) < 80 * ANGLE_DEGREE) {
        *rate = *rate - ((*rate + 8) >> 4) - (*rate >> 31);
        return level;
    }
    if (std::abs(int64_t{*rate}) < 90 * DEGREE_PER_SECOND) *rate -= (angle + 16) >> 5;
    return {};
}

void Stand(VehicleDcb* v, const Hull& hull, Fixed c[SPHERES]) {
    if ((c[2] && c[1]) || (c[3] && c[0])) {
        v->spin_rate.roll >>= 1;
        v->spin_rate.pitch >>= 1;
        if (v->velocity.z < 0) v->velocity.z -= v->velocity.z >> 2;
    }
    Absorb(v, hull, c);
    Fixed rebound = GetRebound(*v, c);
    Fixed common = std::min(*std::min_element(c, c + WHEELS), 0xA0000);
    for (int i = 0; i < WHEELS; ++i) c[i] = c[i] - common < 50 ? 0 : c[i] - common;

    Level roll = LevelAxis(
        &v->spin_rate.roll, v->pose.roll,
        LevelSides((c[2] + c[0] + 1) >> 1, (c[3] + c[1] + 1) >> 1, hull.LeftWheel(), hull.RightWheel(), common));
    Level pitch = LevelAxis(
        &v->spin_rate.pitch, v->pose.pitch,
        LevelSides((c[1] + c[0] + 1) >> 1, (c[3] + c[2] + 1) >> 1, hull.FrontWheel(), hull.RearWheel(), common));
    double both = std::sqrt(double(roll.height) * roll.height + double(pitch.height) * pitch.height);
    Fixed lift = std::max({static_cast<Fixed>(std::min(both, 2147418112.0)), c[4], c[5], c[6]});
    (roll.height > pitch.height ? pitch : roll).step /= 2;
    v->spin_rate.roll += roll.step / 2;
    v->pose.roll += roll.step / 2;
    v->spin_rate.pitch += pitch.step / 2;
    v->pose.pitch += pitch.step / 2;
    v->velocity.z += std::max(rebound, 0);
    v->pose.position.z += lift;
}

bool Rests(const VehicleDcb& v) {
    bool still = v.velocity.x == 0 && v.velocity.y == 0 && v.drive_speed == 0 && v.spin_rate == SpinRate{};
    bool isNew = !v.physics_init && !v.driver;   // it begins level, on a slope too; a driver will move it
    return still && !isNew && !(v.flags & (DCB_AIRBORNE | DCB_MOVED)) && v.velocity.z >= -499 && v.velocity.z <= -1;
}

}   // namespace

int veh_LegacyIntegrate(VehicleDcb* v, bool float_on_water) {
    if (!v->model) return 0;
    if (Rests(*v)) {
        v->pose.position.z -= v->velocity.z;
        v->velocity.z >>= 1;
        v->matrix.t.z = v->pose.position.z;
        return 0;
    }
    v->flags &= ~DCB_MOVED;
    v->physics_init = true;
    Hull hull(*v);
    ContactProbeSet set;
    veh_SetSlopes(&set, *v->item);
    PlaceSpheres(*v, hull, &set);
    Fixed lift[SPHERES];
    int grade = Collide(v, &set, lift);
    if (float_on_water && envState.waterLevel)
        for (int i = 0; i < WHEELS; ++i)
            lift[i] = std::max(lift[i], envState.waterLevel - set.probes[i].centre.z + hull.bottom + hull.wheel);
    MeetWater(v, hull, set);
    RelaxSprings(v);
    if (std::all_of(lift, lift + WHEELS, [](Fixed push) { return push == 0; })) {
        v->flags |= DCB_AIRBORNE;
        ++v->air_ticks;
        return grade;
    }
    v->flags &= ~DCB_AIRBORNE;
    v->air_ticks = 0;
    Stand(v, hull, lift);
    return grade;
}
