// The particle systems that can do more than the plain one, at more cost: wind, rotor wash, orbits, following the
// emitter and quads that are turned in the world; and on top of these, quads that point along their motion.
// The game itself does not call Extras.
#pragma once
#include "worldrender/particles/systems/system.h"

struct ParticleExtras {
    float yaw = 0, yaw_speed = 0, pitch = 0, pitch_speed = 0;   // degrees, and degrees a second
    float orbital_speed = 0;                                    // radians a second
};

class _ParticleSuperSystem : public _ParticleSystem {
public:
    using _ParticleSystem::_ParticleSystem;
    void Init(const SystemStart& start, ParticleEffect* effect) override;
    bool SpawnParticle(const ParticleBirth& birth) override;
    void BuildGeometry(QuadPass& pass, std::span<const ParticleKey> run) override;

    std::span<const ParticleExtras> Extras() const { return extras_; }

protected:
    int GetParticleSize() const override;
    void MoveParticles(float dt) override;
    void RemoveParticle(size_t index) override;

    std::vector<ParticleExtras> extras_;   // one for each particle

private:
    void Shift(Vec3 by);
    void BlowByRotors();
    void Orbit(float dt);
    ParticleFrame orbit_frame_;   // its y is the orbit's axis
};

class _ParticleRotHeadSystem final : public _ParticleSuperSystem {
public:
    using _ParticleSuperSystem::_ParticleSuperSystem;
    void BuildGeometry(QuadPass& pass, std::span<const ParticleKey> run) override;
};
