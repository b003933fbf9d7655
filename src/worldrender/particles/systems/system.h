// A particle system: one emitter of a live effect. It emits, moves, ages and removes the particles of one definition,
// in an array of fixed capacity. Its effect updates it every tick and deletes it when it is dead.
//     system.cpp         its life, and when it emits
//     spawn.cpp          a new particle
//     motion.cpp         how particles move
//     draw/geometry.cpp  their quads
// The game itself does not call Params.
#pragma once
#include "worldrender/particles/systems/particle.h"
#include <span>
#include <vector>

class _ParticleDef;
class _ParticleManager;
class _ParticleSystem;
class ParticleOrder;
struct ParticleEffect;
struct ParticleKey;
struct QuadPass;

struct SystemStart {
    Vec3 position, direction;
    bool automatic = true;        // else it emits only when asked, and lives until it is stopped
    int pool_multiplier = 1;      // of a child system: its parent's capacity
    bool manual_exempt = false;   // a child system: the effect's "stop" and "emit once" pass it over
};

struct ParticleBirth {
    Vec3 position, axis;
    float overdue = 0;      // seconds: one that would have died by now is not born
    float age_offset = 0;   // seconds that it has lived already
    float haste = 1;        // of its emitter, which emits so many times as often
    const _ParticleSystem* parent = nullptr;
    size_t parent_index = 0;
    bool distribute = false;   // evenly round the axis, after the one before it
};

// Three axes at right angles.
struct ParticleFrame {
    Vec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    Vec3 ToWorld(Vec3 v) const { return x * v.x + y * v.y + z * v.z; }
    Vec3 ToLocal(Vec3 v) const { return {math_Dot(v, x), math_Dot(v, y), math_Dot(v, z)}; }
};

struct ParticleBounds {
    Vec3 low{1e15f, 1e15f, 1e15f}, high{-1e15f, -1e15f, -1e15f};   // empty
    void Add(Vec3 p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    Vec3 Centre() const { return (low + high) * 0.5f; }
    float Radius() const { return math_Length(high - low) / 2; }
};

struct ParticleCounts {
    int live;
    int remaining;   // to emit; for tests
    int peak;        // the most that lived at a time
};

inline constexpr int PTL_UNLIMITED = 0x7FFFFFF;   // particles still to emit

class _ParticleSystem {
public:
    _ParticleSystem(_ParticleDef& def, _ParticleManager& manager);
    virtual ~_ParticleSystem();
    _ParticleSystem(const _ParticleSystem&) = delete;

    virtual void Init(const SystemStart& start, ParticleEffect* effect);   // may add a child system to the effect
    void SetPosition(Vec3 position);
    void SetDirection(Vec3 direction, const ParticleFrame& frame);
    void PickEmission(float share);   // 0 to 1, between the ends of the definition's ranges
    void PickLife(float share);

    bool Update(float dt);   // false: dead
    virtual bool SpawnParticle(const ParticleBirth& birth);
    void StopEmitting() { remaining_ = 0; }
    bool IsAlive() const;
    ParticleCounts GetCounts() const;

    bool HasParticlesInView() const { return !particles_.empty() && IsInView(); }
    void CullAndQueue(ParticleOrder* order);
    void WriteDepthKeys(const QuadPass& pass, uint16_t entry, std::vector<ParticleKey>* keys) const;
    virtual void BuildGeometry(QuadPass& pass, std::span<const ParticleKey> run);
    // For a class with buffers of its own. The three that exist draw through the shared ones.
    virtual void InvalidateGfx() {}
    virtual void RestoreGfx() {}

    const ParticleParams& Params() const { return params_; }
    std::span<const Particle> Particles() const { return particles_; }
    const ParticleBounds& Bounds() const { return bounds_; }
    bool IsInitialised() const { return effect_ != nullptr; }
    bool IsManualExempt() const { return manual_exempt_; }
    bool EndsByItself() const { return automatic_ && !Has(PTL_FOREVEREMIT); }
    bool Distorts() const { return params_.graphics[0].blend == PTL_DISTORT; }
    bool IsUnderWater() const;   // its origin

protected:
    virtual int GetParticleSize() const;   // what one counts against the manager's budget, in bytes
    virtual void MoveParticles(float dt);
    virtual void RemoveParticle(size_t index);   // the last one takes its place

    bool Has(uint32_t flags) const { return (params_.flags & flags) != 0; }
    float RandomSign();   // 1 with SIGNEDROTATIONS
    ParticleBounds Advance(float dt);
    void KillBeyondWater();
    void Kill(size_t index);
    // `orient` gives the axes of a particle's quad, from its index.
    template <typename Orient> void WriteQuads(QuadPass& pass, std::span<const ParticleKey> run, Orient orient);

    _ParticleDef& def_;
    ParticleParams& params_;
    _ParticleManager& manager_;
    std::vector<Particle> particles_;
    int capacity_ = 0;
    Vec3 origin_, previous_origin_;
    ParticleBounds bounds_;   // of the particles' centres
    bool emits_along_way_ = false;

private:
    void SetEmission(float rate, float duration);
    int ComputeCapacity(int multiplier) const;
    void CreateChild(const SystemStart& start);
    void AllocateParticles();
    bool IsInView() const;
    bool RestsUnseen();
    void Step(float dt);
    void RemoveDead(float dt);
    float HasteOver(float metres, float dt) const;
    void AccumulateEmission(float dt);
    void EmitChildren(size_t index, float dt, int* allowed);
    void SpawnBurst(ParticleBirth birth, int* allowed);

    Vec3 StartOffset(Vec3 axis);
    Vec3 BoxOffset();
    Vec3 RandomConeDirection(Vec3 axis, float spread, float skip);
    Vec3 EvenConeDirection(Vec3 axis, float spread, float skip);
    void Inherit(Particle* p, const ParticleBirth& birth) const;
    ChildEmission PlanChildren(const Particle& p);
    Vec3 PullToOrigin(Vec3 position) const;

    ParticleEffect* effect_ = nullptr;
    _ParticleSystem* child_ = nullptr;      // the effect owns it; it lives at least as long as this one
    std::vector<ChildEmission> children_;   // one for each particle, with a child system
    size_t budget_bytes_ = 0;
    bool automatic_ = true, manual_exempt_ = false;
    bool has_water_;   // as the manager had when this was made

    Vec3 axis_{0, 1, 0};
    ParticleFrame frame_;
    float last_azimuth_ = 0;   // radians
    uint32_t light_ = PTL_NEUTRAL_LIGHT;
    float life_ = 0, life_spread_ = 0;
    float largest_size_ = 0;   // that any of its particles has had or will have

    float life_position_ = 0, life_rate_ = 0;                    // the emitter's own, as a particle's
    float interval_ = 0, next_emission_ = 0, accumulator_ = 0;   // seconds
    int remaining_ = 0;
    int peak_ = 0;
    uint8_t serial_ = 0;
};
