// What is heard of a vehicle besides its loops. Latches in the AI record see to it that each sound is played once.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "audio/sources/engines.h"
#include "game/ticks.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/move/rotors.h"
#include "world/objects/items/itemdef.h"
#include <utility>

static void Play(const VehicleMove& m, ProfileSlot slot) {
    snd_Play3D(snd_GetObjectSound(m.vehicle, slot), m.vehicle->pose.position, m.vehicle);
}

// True: it has just begun.
static bool Latch(AiVehicleRecord* ai, SoundLatch bit, bool on) {
    // Read before the bit is written, so true comes only on the change from off to on. Switching
    // off clears the bit and lets the sound play again later.
    bool was = ai->sound_latch & bit;
    ai->sound_latch = static_cast<uint8_t>(on ? ai->sound_latch | bit : ai->sound_latch & ~bit);
    return on && !was;
}

void veh_PlayEngine(const VehicleMove& m, Fixed speed, bool longInAir, Fixed trackSpeed) {
    if (!veh_IsRunning(*m.vehicle) || m.ai->starter_ticks > 0) return;
    // Without a top speed the combat speed serves as the scale, then the ordered speed. If all are
    // zero there is nothing to compare with and the loops are not updated.
    Fixed top = m.top_speed ? m.top_speed : m.ai->combat_speed ? m.ai->combat_speed : m.ai->current_speed;
    if (top) snd_UpdateVehicleSounds(m.vehicle, speed, top, /*pitchOffset=*/0, top, longInAir, trackSpeed);
}

// The gears are heard both when it begins to reverse and when that ends.
void veh_PlayReverse(const VehicleMove& m) {
    if (!m.driver) return;
    bool was = m.ai->sound_latch & LATCH_REVERSE;
    // Starting needs both a reverse order and real backward motion, but ending needs a forward
    // order. So a vehicle that stops with an order of 0 stays latched, and the gears do not
    // chatter around zero.
    bool is = was ? m.ai->current_speed < 1 : m.ai->current_speed < 0 && m.vehicle->drive_speed < 0;
    Latch(m.ai, LATCH_REVERSE, is);
    if (is != was) Play(m, PROFILE_ENGINE_REVERSE);
}

void veh_PlayHighRevs(const VehicleMove& m, int32_t* ticks, bool longInAir) {
    static constexpr int APART = 124;
    // The counter belongs to the caller, which raises it every tick. It restarts only when the
    // sound plays, so two sounds lie more than 124 ticks apart.
    if (!m.driver || *ticks <= APART || !longInAir) return;
    *ticks = 0;
    Play(m, PROFILE_ENGINE_HIGH_REV);
}

bool veh_IsHeardSliding(const VehicleDcb& v) {
    return veh_IsSliding(v) && v.drive_speed != 0 && !(v.flags & DCB_AIRBORNE);
}

void veh_PlaySkid(const VehicleMove& m, bool skids) {
    const VehicleDcb* v = m.vehicle;
    if (!Latch(m.ai, LATCH_SQUEAL, skids)) return;
    // The vehicle's own sound comes first, and the common skid is only the fallback.
    if (SndTrigSet* own = snd_GetObjectSound(v, PROFILE_AUDIO_2))
        snd_Play3D(own, v->pose.position, m.vehicle);
    else
        snd_Play3DDelayed(snd_Named.tire_skid, v->pose.position, m.vehicle);
}

void veh_PlayHorn(const VehicleMove& m) {
    if (Latch(m.ai, LATCH_HORN, m.vehicle->flags & DCB_HORN)) Play(m, PROFILE_AUDIO_1);
}

void veh_PlayEngineStart(const VehicleMove& m) {
    static constexpr Fixed EXHAUST = 0x18000;
    static constexpr int STARTER_TICKS = TICKS_PER_SECOND / 2;
    if (!(m.item->attrib & ITEM_PLAYER_CONTROL)) return;
    // Counted down before it may be set below, so a new start gets its full half second. Meanwhile
    // veh_PlayEngine stays silent.
    if (m.ai->starter_ticks > 0) --m.ai->starter_ticks;
    bool first = !std::exchange(m.ai->has_moved, true);   // of its ticks: whoever drives then has not just got in
    // Needed for the stop below, since Latch overwrites the bit.
    bool was = m.ai->sound_latch & LATCH_ENGINE;
    // Latch must stand first in the condition: the bit has to follow the driver even on the first
    // tick or under water, where no start is played.
    if (Latch(m.ai, LATCH_ENGINE, m.driver != nullptr) && !first && !veh_AreEyesUnderWater(*m.driver)) {
        Play(m, PROFILE_ENGINE_START);
        m.ai->starter_ticks = STARTER_TICKS;
    }
    // Only the tick in which the driver has gone gets past this.
    if (!was || m.driver) return;
    snd_UpdateVehicleSounds(m.vehicle, 0, 0, 0, 0, /*idle=*/false, 0);
    // The stop is judged at a point above the vehicle's position, so shallow water does not
    // silence it.
    if (!veh_IsUnderWater(m.vehicle->pose.position.z + EXHAUST)) Play(m, PROFILE_ENGINE_STOP);
}

void veh_FinishDrive(const VehicleMove& m, bool engineHeard) {
    // Must come before the engine, because it sets the starter ticks that hold the engine back.
    veh_PlayEngineStart(m);
    if (engineHeard) {
        bool longInAir = m.vehicle->air_ticks > LONG_IN_AIR;
        veh_PlayEngine(m, m.vehicle->drive_speed, longInAir);
        veh_PlayReverse(m);
        veh_PlayHighRevs(m, &m.ai->highrev_ticks, longInAir);
    }
    veh_PlaySkid(m, veh_IsHeardSliding(*m.vehicle));
    veh_PlayHorn(m);
    veh_SpinGroundRotor(m.vehicle, m.ai);
    ++m.ai->highrev_ticks;
}
