#include "worldrender/particles/systems/system.h"
#include "core/text/format.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/services.h"

// What a particle counts against the budget. Authors have sized their effects by these, so they are not sizeof.
static constexpr int PARTICLE_BYTES = 72, CHILD_EMISSION_BYTES = 12;

static int Saturate(int64_t value) { return static_cast<int>(std::clamp<int64_t>(value, INT_MIN, INT_MAX)); }

_ParticleSystem::_ParticleSystem(_ParticleDef& def, _ParticleManager& manager)
    : def_(def), params_(def.params), manager_(manager), has_water_(manager.has_water) {}

_ParticleSystem::~_ParticleSystem() { manager_.budget_used -= budget_bytes_; }

int _ParticleSystem::GetParticleSize() const { return PARTICLE_BYTES + (child_ ? CHILD_EMISSION_BYTES : 0); }

// --- Start

void _ParticleSystem::Init(const SystemStart& start, ParticleEffect* effect) {
    for (int i = 0; i < params_.graphic_count; ++i)
        if (params_.graphics[i].blend == PTL_BLEND) params_.flags |= PTL_AMBIENTCOLOR;
    effect_ = effect;
    automatic_ = start.automatic;
    manual_exempt_ = start.manual_exempt;
    origin_ = previous_origin_ = start.position;
    bounds_ = {origin_, origin_};
    if (Has(PTL_EMITVECTOR)) axis_ = start.direction;

    float duration = manager_.chance.Around(params_.emit_dur, params_.emit_dur_adj);
    SetEmission(manager_.chance.Around(params_.emit_rate, params_.emit_rate_adj), duration);
    next_emission_ = params_.emit_delay;
    life_ = params_.age;
    life_spread_ = params_.age_adj;
    life_rate_ = CURVE_ENTRIES / (params_.emit_delay + duration);
    life_position_ = -(params_.emit_delay / life_rate_);

    capacity_ = ComputeCapacity(start.pool_multiplier);
    CreateChild(start);
    AllocateParticles();
    manager_.Raise(PTL_EVENT_SYSTEM_CREATED, this);
}

// A rate of 0 gives an infinite interval.
void _ParticleSystem::SetEmission(float rate, float duration) {
    rate = rate > 0 ? rate : 0;
    remaining_ = EndsByItself() ? Saturate(int64_t{ptl_ToInt(rate * duration)} * params_.emit_burst) : PTL_UNLIMITED;
    const uint8_t* curve = params_.emit_rate_func.entries;
    interval_ = 1 / (curve ? rate * curve[0] / CURVE_UNIT : rate);
}

int _ParticleSystem::ComputeCapacity(int multiplier) const {
    const ParticleParams& p = params_;
    if (p.emit_maxoverride) return p.emit_maxoverride;
    float rate = (p.emit_rate + p.emit_rate_adj) * (p.emit_rate_func.entries ? 2.0f : 1.0f);
    float atOnce = rate * (p.age + p.age_adj) + 1, inAll = rate * (p.emit_dur + p.emit_dur_adj) + 1;
    int bursts = ptl_ToInt(std::min(atOnce, inAll) * static_cast<float>(multiplier));
    return std::max(Saturate(int64_t{bursts} * p.emit_burst), 0);
}

void _ParticleSystem::CreateChild(const SystemStart& start) {
    child_ = def_.child ? manager_.AddSystem(effect_, *def_.child) : nullptr;
    if (!child_) return;
    SystemStart childStart = start;
    childStart.automatic = false;
    childStart.pool_multiplier = capacity_;
    childStart.manual_exempt = true;
    child_->Init(childStart, effect_);
}

void _ParticleSystem::AllocateParticles() {
    size_t bytes = static_cast<size_t>(capacity_) * static_cast<size_t>(GetParticleSize());
    if (bytes > PTL_BUDGET_BYTES - manager_.budget_used) {
        def_.ReportFault(text_Format("SYSTEM: %s could not alloc mem for %d particles", params_.id.c_str(), capacity_));
        capacity_ = 0;
        return;
    }
    budget_bytes_ = bytes;
    manager_.budget_used += bytes;
    particles_.reserve(static_cast<size_t>(capacity_));
    if (child_) children_.reserve(static_cast<size_t>(capacity_));
    if (manager_.event_hook)
        manager_.Message(text_Format("SYSTEM: %s Alloced mem for %d particles", params_.id.c_str(), capacity_));
}

// --- What its effect tells it

void _ParticleSystem::SetPosition(Vec3 position) {
    Vec3 moved = position - origin_;
    bounds_ = {bounds_.low + moved, bounds_.high + moved};
    origin_ = position;
}

void _ParticleSystem::SetDirection(Vec3 direction, const ParticleFrame& frame) {
    if (!Has(PTL_EMITVECTOR)) return;
    axis_ = direction;
    frame_ = frame;
}

void _ParticleSystem::PickEmission(float share) {
    bool orphan = manual_exempt_ && remaining_ == 0;   // nobody would ever stop it again
    if (orphan) return;
    float side = 2 * share - 1;
    SetEmission(params_.emit_rate + side * params_.emit_rate_adj, params_.emit_dur + side * params_.emit_dur_adj);
}

void _ParticleSystem::PickLife(float share) {
    if (params_.age_adj < 0) return;
    life_ = params_.age + (2 * share - 1) * params_.age_adj;
    life_spread_ = 0;
}

// --- Questions

bool _ParticleSystem::IsAlive() const {
    bool emitting = remaining_ > 0 && (life_position_ < CURVE_ENTRIES || !automatic_);
    return emitting || !particles_.empty();
}

ParticleCounts _ParticleSystem::GetCounts() const {
    return {static_cast<int>(particles_.size()), automatic_ ? remaining_ : 0, peak_};
}

bool _ParticleSystem::IsUnderWater() const { return origin_.y < (has_water_ ? manager_.water_level : 0); }

// The box holds only the centres: without the size, a large cloud would vanish while its edge is in view.
bool _ParticleSystem::IsInView() const {
    constexpr float POINT_RADIUS = 0.01f;
    float radius = bounds_.Radius();
    return ptl_SphereInView(bounds_.Centre(), (radius == 0 ? POINT_RADIUS : radius) + largest_size_ / 2);
}

// --- Each tick

bool _ParticleSystem::Update(float dt) {
    if (!RestsUnseen()) Step(dt);
    bool alive = IsAlive();
    if (!alive && child_) child_->StopEmitting();
    return alive;
}

bool _ParticleSystem::RestsUnseen() {
    if (!Has(PTL_NOVISNOUPDATE)) return false;
    if (particles_.empty()) bounds_ = {origin_, origin_};
    return remaining_ > 0 && !(effect_->visible && IsInView());
}

void _ParticleSystem::Step(float dt) {
    light_ = Has(PTL_AMBIENTCOLOR) ? manager_.ambient_light : manager_.direct_light;
    if (child_) {
        int allowed = child_->capacity_;
        for (size_t i = 0; i < children_.size(); ++i) EmitChildren(i, dt, &allowed);
    }
    peak_ = std::max(peak_, static_cast<int>(particles_.size()));
    RemoveDead(dt);
    MoveParticles(dt);
    if (automatic_) AccumulateEmission(dt);
    previous_origin_ = origin_;
    life_position_ += dt * life_rate_;
}

void _ParticleSystem::RemoveDead(float dt) {
    bool clips = Has(PTL_INITIALYCLIP);
    for (size_t i = 0; i < particles_.size();) {
        const Particle& p = particles_[i];
        bool lives = p.life_left >= dt && !(clips && origin_.y > p.position.y);
        if (lives)
            ++i;
        else
            RemoveParticle(i);
    }
}

void _ParticleSystem::RemoveParticle(size_t index) {
    particles_[index] = particles_.back();
    particles_.pop_back();
    if (!child_) return;
    children_[index] = children_.back();
    children_.pop_back();
}

// --- Emission. `allowed` counts down from the capacity in each tick, so that no rate or burst can hold the tick up.

// An entry of 0 gives an infinite time.
static float IntervalAt(float interval, const ParticleFunc& rateCurve, float lifePosition) {
    return rateCurve.entries ? interval * CURVE_UNIT / rateCurve.entries[ptl_CurveIndex(lifePosition)] : interval;
}

void _ParticleSystem::SpawnBurst(ParticleBirth birth, int* allowed) {
    int count = std::min(params_.emit_burst, *allowed);
    *allowed -= count;
    for (int i = 0; i < count; ++i) {
        birth.distribute = i > 0 && Has(PTL_BURSTDISTRIBUTE);
        SpawnParticle(birth);
    }
}

// What burns and falls would leave separate beads of fire. So a fast emitter closes up its particles; and each lives
// shorter, or there would be too many at a time. One that holds just what it needs at rest would be full, and pause.
float _ParticleSystem::HasteOver(float metres, float dt) const {
    constexpr float MOST = 8, CLOSE = 0.25f;   // of its size: the lowest density draws every fourth
    float gap = metres / dt * interval_, wanted = CLOSE * params_.graphics[0].scale;
    float longest = static_cast<float>(capacity_ / params_.emit_burst - 1) * interval_;   // life that it can hold
    float room = std::max(1.0f, (longest - life_spread_) / life_);                        // 1: none to spare
    return gap > wanted && wanted > 0 ? std::min({gap / wanted, room * room, MOST}) : 1;
}

void _ParticleSystem::AccumulateEmission(float dt) {
    constexpr float JUMPED = 8;   // metres in a tick: it was put somewhere else
    Vec3 way = emits_along_way_ ? origin_ - previous_origin_ : Vec3{};
    if (math_Length(way) > JUMPED) way = {};
    float haste = HasteOver(math_Length(way), dt);
    dt *= haste;
    accumulator_ += dt;
    auto countBursts = [this](int bursts) {
        if (!Has(PTL_FOREVEREMIT)) remaining_ = Saturate(remaining_ - int64_t{bursts} * params_.emit_burst);
    };
    int allowed = capacity_;
    float offset = 0;
    while (remaining_ > 0 && accumulator_ > next_emission_) {
        accumulator_ -= next_emission_;
        SpawnBurst({.position = origin_ - way * std::min(accumulator_ / dt, 1.0f),
                    .axis = axis_,
                    .overdue = accumulator_ / haste,
                    .age_offset = offset / haste,
                    .haste = haste},
                   &allowed);
        countBursts(1);
        next_emission_ = IntervalAt(interval_, params_.emit_rate_func, life_position_);
        offset += next_emission_;
        if (allowed == 0 && accumulator_ > next_emission_) {   // the rest of this tick's are lost
            countBursts(ptl_ToInt(accumulator_ / next_emission_));
            accumulator_ = 0;
            return;
        }
    }
}

void _ParticleSystem::EmitChildren(size_t index, float dt, int* allowed) {
    ChildEmission& emission = children_[index];
    if (emission.count <= 0) return;
    if (dt <= emission.countdown) {
        emission.countdown -= dt;
        return;
    }
    const Particle& p = particles_[index];
    const ParticleParams& child = child_->params_;
    ParticleBirth birth{
        .position = p.position, .axis = p.velocity, .overdue = dt, .parent = this, .parent_index = index};
    do {
        birth.overdue -= emission.countdown;
        emission.countdown = IntervalAt(emission.interval, child.emit_rate_func, p.life_position);
        child_->SpawnBurst(birth, allowed);
        emission.count = Saturate(int64_t{emission.count} - child.emit_burst);
        birth.age_offset += emission.interval;
    } while (birth.overdue > emission.countdown && *allowed > 0);
}
