// How particles move and age. This is where the time of a tick goes.
#include "worldrender/particles/manager.h"
#include "worldrender/particles/systems/system.h"

static constexpr float GRAVITY_PER_CENT = -0.0981f;   // m/s², so that a positive "gravity" pulls down, or inwards

Vec3 _ParticleSystem::PullToOrigin(Vec3 position) const {
    Vec3 away = math_Normalize(position - origin_), mask = params_.gravity_mask;
    if (mask == Vec3{1, 1, 1}) return away;
    Vec3 local = frame_.ToLocal(away);
    return frame_.ToWorld({local.x * mask.x, local.y * mask.y, local.z * mask.z});
}

// NORMAL or GRAVITATE; with neither, particles stand still and do not age. Returns the box round them.
ParticleBounds _ParticleSystem::Advance(float dt) {
    ParticleBounds bounds;
    float pull = params_.gravity * GRAVITY_PER_CENT * dt, drag = params_.drag * 0.01f * dt;
    float ageing = Has(PTL_NEVERAGE) ? 0 : dt;
    auto advance = [&](auto accelerate) {
        for (Particle& p : particles_) {
            p.position = p.position + p.velocity * dt;
            Vec3 velocity = accelerate(p);
            p.velocity = velocity - velocity * drag;
            p.drawn = false;
            p.angle += p.spin * dt;
            p.life_left -= ageing;
            p.life_position += p.life_rate * dt;
            bounds.Add(p.position);
        }
    };
    if (params_.move & PTL_MOVE_NORMAL)
        advance([&](const Particle& p) { return Vec3{p.velocity.x, p.velocity.y + pull, p.velocity.z}; });
    else if (params_.move & PTL_MOVE_GRAVITATE)
        advance([&](const Particle& p) { return p.velocity + PullToOrigin(p.position) * pull; });
    else
        for (const Particle& p : particles_) bounds.Add(p.position);
    return bounds;
}

void _ParticleSystem::MoveParticles(float dt) {
    bounds_ = Advance(dt);
    KillBeyondWater();
}

void _ParticleSystem::KillBeyondWater() {
    if (!has_water_ || !Has(PTL_BELOWH20 | PTL_ABOVEH20)) return;
    bool livesBelow = Has(PTL_BELOWH20);
    for (size_t i = 0; i < particles_.size(); ++i) {
        bool above = particles_[i].position.y > manager_.water_level;
        if (above == livesBelow) Kill(i);
    }
}

// It stays until the next update, which first lets it emit the children of its death.
void _ParticleSystem::Kill(size_t index) {
    particles_[index].life_left = 0;
    if (child_ && Has(PTL_ONMYDEATH)) children_[index].countdown = 0;
}
