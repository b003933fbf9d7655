#include "worldrender/particles/systems/super.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/services.h"
#include <cmath>

static constexpr int EXTRAS_BYTES = 20;
static constexpr int WASH_LOOKUP_TICKS = 16;   // so seldom a particle looks for the volume that it is in

int _ParticleSuperSystem::GetParticleSize() const { return _ParticleSystem::GetParticleSize() + EXTRAS_BYTES; }

void _ParticleSuperSystem::Init(const SystemStart& start, ParticleEffect* effect) {
    _ParticleSystem::Init(start, effect);
    extras_.reserve(static_cast<size_t>(capacity_));
    // Others may name the flag, too. What is to end would run out early.
    emits_along_way_ = Has(PTL_POSITIONINTERPOLATE) && Has(PTL_FOREVEREMIT) && Has(PTL_GLOBALWIND | PTL_FOCALWIND);
    Vec3 axis = math_Normalize(params_.orbital_axis);
    if (axis == Vec3{}) axis = {0, 1, 0};
    Vec3 reference = std::abs(axis.z) > 0.95f ? Vec3{0, 1, 0} : Vec3{0, 0, 1};
    Vec3 side = math_Normalize(math_Cross(axis, reference));
    orbit_frame_ = {side, axis, math_Normalize(math_Cross(side, axis))};
}

static uint16_t FindWash(Vec3 position) { return static_cast<uint16_t>(rotorwash_FindVolume(ptl_ToWorld(position))); }

bool _ParticleSuperSystem::SpawnParticle(const ParticleBirth& birth) {
    if (!_ParticleSystem::SpawnParticle(birth)) return false;
    Particle& p = particles_.back();
    ParticleChance& chance = manager_.chance;
    const ParticleParams& def = params_;
    ParticleExtras& extras = extras_.emplace_back();
    extras.yaw = def.orientation.x + chance.Share() * def.orientationadj.x;
    extras.yaw_speed = chance.Around(def.yaw_rot * RandomSign(), def.yaw_rot_adj);
    extras.pitch = def.orientation.y + chance.Share() * def.orientationadj.y;
    extras.pitch_speed = chance.Around(def.pitch_rot * RandomSign(), def.pitch_rot_adj);
    extras.orbital_speed =
        chance.Around(def.orbitalspeed * RandomSign(), def.orbitalspeed_adj) * PTL_RADIANS_PER_DEGREE;
    if (Has(PTL_FOCALWIND)) p.wash = FindWash(p.position);

    if (birth.parent && Has(PTL_CONTROLEDALLIGNMENT) && Has(PTL_YAWANDPITCH)) {
        p.angle = birth.parent->Particles()[birth.parent_index].angle;
        if (auto* parent = dynamic_cast<const _ParticleSuperSystem*>(birth.parent)) {   // a plain one has no extras
            extras.yaw = parent->extras_[birth.parent_index].yaw;
            extras.pitch = parent->extras_[birth.parent_index].pitch;
        }
    }
    if (def.move & PTL_MOVE_ORBIT) {
        p.position = origin_ + orbit_frame_.ToWorld(p.position - origin_);
        bounds_.Add(p.position);
    }
    return true;
}

void _ParticleSuperSystem::RemoveParticle(size_t index) {
    _ParticleSystem::RemoveParticle(index);
    extras_[index] = extras_.back();
    extras_.pop_back();
}

// Each step is a loop of its own, so that a system pays only for its flags.
void _ParticleSuperSystem::MoveParticles(float dt) {
    bounds_ = Advance(dt);
    if (Has(PTL_GLOBALWIND)) Shift(manager_.wind * dt);
    if (Has(PTL_FOCALWIND | PTL_FOCALWINDFORCEAGING)) BlowByRotors();
    for (ParticleExtras& extras : extras_) {
        extras.yaw += extras.yaw_speed * dt;
        extras.pitch += extras.pitch_speed * dt;
    }
    if (params_.move & PTL_MOVE_ORBIT) Orbit(dt);
    if (Has(PTL_POSITIONRELATIVE)) Shift(origin_ - previous_origin_);
    KillBeyondWater();
}

void _ParticleSuperSystem::Shift(Vec3 by) {
    for (Particle& p : particles_) p.position = p.position + by;
    bounds_ = {bounds_.low + by, bounds_.high + by};
}

// Only the velocity is taken from a push.
void _ParticleSuperSystem::BlowByRotors() {
    auto turn = static_cast<size_t>(manager_.chance.Below(WASH_LOOKUP_TICKS));
    for (Particle& p : particles_) {
        if (++turn % WASH_LOOKUP_TICKS == 0) p.wash = FindWash(p.position);
        if (!p.wash) continue;
        FixedVec position = ptl_ToWorld(p.position), velocity = ptl_ToWorld(p.velocity);
        if (Has(PTL_FOCALWINDFORCEAGING))
            rotorwash_PushDirect(p.wash, &position, &velocity);
        else
            rotorwash_Push(p.wash, &position, &velocity);
        p.velocity = math_FixedToFloatVec(velocity);
    }
}

void _ParticleSuperSystem::Orbit(float dt) {
    Vec3 axis = orbit_frame_.y;
    bounds_ = {};
    for (size_t i = 0; i < particles_.size(); ++i) {
        float angle = extras_[i].orbital_speed * dt, sine = std::sin(angle), cosine = std::cos(angle);
        auto turned = [&](Vec3 v) {
            return v * cosine + math_Cross(axis, v) * sine + axis * (math_Dot(axis, v) * (1 - cosine));
        };
        Particle& p = particles_[i];
        p.position = origin_ + turned(p.position - origin_);
        p.velocity = turned(p.velocity);
        bounds_.Add(p.position);
    }
}
