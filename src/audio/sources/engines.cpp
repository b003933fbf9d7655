#include "audio/sources/engines.h"
#include "audio/game/loops.h"
#include "audio/game/profiles.h"
#include "game/role.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

namespace {

enum LoopKey {
    KEY_IDLE = 0,
    KEY_STRAIN = 1,
    KEY_DRIVE = 10,
    KEY_MEDIUM = 11,
    KEY_REVERSE = 20,
    KEY_CRUISE = 21,
    KEY_TRACKS = 40
};
constexpr int GROUND_HOLD_TICKS = 30, ROTOR_HOLD_TICKS = 15;
constexpr Fixed STANDING_BELOW = 256;   // a tick

// Where a vehicle's loops come from.
struct Engine {
    DCB* vehicle;
    FixedVec position;
    FixedVec velocity;
    int hold;

    void Request(int slot, int key, int64_t pitch, int64_t volume) const {
        snd_LoopObjectSound(vehicle, vehicle->item->loops[slot], position, key, hold, static_cast<uint32_t>(pitch),
                            static_cast<int>(std::clamp<int64_t>(volume, 0, LOOP_VOLUME_FULL)), &velocity,
                            /*divisor=*/0);
    }
};

FixedVec Velocity(const DCB& vehicle) { return vehicle.pose.position - vehicle.previous.position; }

bool IsDriverUnderWater(const DCB* vehicle) {
    const VehicleDcb* moving = dcb_AsVehicle(vehicle);
    const PersonDcb* driver = moving ? dcb_AsPerson(moving->driver) : nullptr;
    if (!driver || !(driver->flags & DCB_PLAYER) || envState.waterLevel == 0) return false;
    return driver->pose.position.z + driver->eye_offset.z <= envState.waterLevel;
}

void StopDriving(const DCB* vehicle) {
    snd_StopObjectLoop(vehicle, KEY_REVERSE);
    snd_StopObjectLoop(vehicle, KEY_DRIVE);
}

int64_t Between(int64_t low, int64_t high, int64_t part, int64_t whole) {
    return low + (((high - low) * (part * FIXED_ONE / whole) + 0x8000) >> 16);
}

// The pitch climbs through each gear, and every gear lies a little lower than the one before.
int64_t DrivePitch(const SoundProfile* profile, int slot, int64_t speed, int64_t top, int gears, Fixed offset) {
    int64_t low = profile ? profile->first[slot] : 0;
    int64_t high = profile && profile->second[slot] ? profile->second[slot] : FIXED_ONE;
    int64_t span = gears > 1 ? top / gears : 0;
    if (span == 0) return Between(low, high, std::min<int64_t>(speed, 65535), top) + offset;
    if (speed == top) return high;
    int64_t gear = speed / span, quarters = int64_t{4} * gears;
    low -= low / quarters * gear;
    high -= low / quarters * gear;
    return Between(low, high, speed - gear * span, span) + offset;
}

}   // namespace

void snd_UpdateVehicleSounds(DCB* vehicle, Fixed speed, Fixed topSpeed, Fixed pitchOffset, Fixed fadeSpeed, bool idle,
                             Fixed trackSpeed) {
    bool off = !speed && !topSpeed && !pitchOffset && !fadeSpeed;
    if (off || !vehicle->item || (vehicle->flags & DCB_DEAD) || IsDriverUnderWater(vehicle)) {
        snd_StopObjectLoop(vehicle, KEY_IDLE);
        return StopDriving(vehicle);
    }
    Engine engine{vehicle, math_PointAhead(vehicle->pose, vehicle->size / 2), Velocity(*vehicle), GROUND_HOLD_TICKS};

    int64_t now = speed ? std::abs(int64_t{speed}) : math_Length(engine.velocity);
    if (now < STANDING_BELOW) now = 0;
    int64_t top = topSpeed ? std::abs(int64_t{topSpeed}) : now;
    if (now >> 16 > top) now = (top - 1) * FIXED_ONE;

    if (!idle && top && now) {
        const SoundProfile* profile = vehicle->item->sounds ? vehicle->item->profile : nullptr;
        int slot = speed < 0 ? PROFILE_LOOP_3 : PROFILE_LOOP_2;
        int gears = speed >= 0 && fadeSpeed > 0 && profile ? profile->number[slot] : 1;
        int64_t fadedIn = fadeSpeed / 16;
        engine.Request(slot, speed < 0 ? KEY_REVERSE : KEY_DRIVE,
                       DrivePitch(profile, slot, now, top, gears, pitchOffset),
                       now < fadedIn ? now * FIXED_ONE / fadedIn : LOOP_VOLUME_FULL);
    }
    if (fadeSpeed == 0) return;

    if (idle) StopDriving(vehicle);
    if (!idle && now >= fadeSpeed) return;
    engine.Request(PROFILE_LOOP_1, KEY_IDLE, LOOP_PITCH_UNCHANGED,
                   idle ? LOOP_VOLUME_FULL : FIXED_ONE - now * FIXED_ONE / fadeSpeed);
    if (trackSpeed) engine.Request(PROFILE_LOOP_4, KEY_TRACKS, LOOP_PITCH_UNCHANGED, trackSpeed);
}

static int32_t MediumVolume(const EngineCurve& curve, Fixed share) {
    int32_t volume = 0;
    if (share <= curve.medium_fade_in_end)
        snd_Ramp(&volume, share, curve.medium_fade_in_start, curve.medium_fade_in_end, 0, LOOP_VOLUME_FULL);
    else if (share <= curve.medium_fade_out_start)
        volume = LOOP_VOLUME_FULL;
    else if (share <= curve.medium_fade_out_end)
        snd_Ramp(&volume, share, curve.medium_fade_out_start, curve.medium_fade_out_end, LOOP_VOLUME_FULL, 0);
    return volume;
}

void snd_UpdateEngine(DCB* vehicle, int32_t rotorSpeed, int32_t fullRotorSpeed, Fixed climb) {
    if ((vehicle->flags & DCB_DEAD) || !vehicle->item || !vehicle->item->profile || fullRotorSpeed == 0) return;
    const EngineCurve& curve = vehicle->item->profile->curve;
    auto share =
        static_cast<Fixed>(std::clamp<int64_t>(int64_t{rotorSpeed} * FIXED_ONE / fullRotorSpeed, 0, FIXED_ONE));
    // Heard from a small climb on, and in full at two fifths of the fastest.
    int64_t strain = share ? std::max<int64_t>(((int64_t{climb} * 167772 + 0x8000) >> 16) - 2048, 0) : 0;

    int32_t medium = MediumVolume(curve, share), cruise = medium, mediumPitch = 0, cruisePitch = 0;
    snd_Ramp(&mediumPitch, share, curve.medium_pitch_start, curve.medium_pitch_end, curve.medium_pitch_at_start,
             curve.medium_pitch_at_end);
    snd_Ramp(&cruise, share, curve.cruise_fade_in_start, curve.cruise_fade_in_end, 0, LOOP_VOLUME_FULL);
    snd_Ramp(&cruisePitch, share, curve.cruise_fade_in_start, curve.cruise_fade_in_end, curve.cruise_pitch_at_start,
             curve.cruise_pitch_at_end);
    if (!cruise && !medium && !strain) return;

    Engine engine{vehicle, vehicle->pose.position, vehicle == player_Local ? FixedVec{} : Velocity(*vehicle),
                  ROTOR_HOLD_TICKS};
    engine.Request(PROFILE_LOOP_3, KEY_CRUISE, cruisePitch, cruise);
    engine.Request(PROFILE_LOOP_2, KEY_MEDIUM, mediumPitch, medium);
    engine.Request(PROFILE_LOOP_1, KEY_STRAIN, share, strain);
}

void snd_Ramp(int32_t* output, int32_t x, int32_t x0, int32_t x1, int32_t y0, int32_t y1) {
    if (x0 >= x1) return;
    double along = static_cast<double>(std::clamp(x, x0, x1)) - x0;
    *output = static_cast<int32_t>(y0 + along * (static_cast<double>(y1) - y0) / (static_cast<double>(x1) - x0));
}
