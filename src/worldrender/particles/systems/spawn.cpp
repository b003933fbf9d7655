// The birth of a particle: its looks, its place in the emitter's shape, its direction in the emitter's cone.
#include "worldrender/particles/manager.h"
#include "worldrender/particles/systems/system.h"
#include <cmath>
#include <numbers>

static constexpr float FULL_TURN = 2 * std::numbers::pi_v<float>;

float _ParticleSystem::RandomSign() { return Has(PTL_SIGNEDROTATIONS) ? 1 : manager_.chance.Sign(); }

// `polar` radians off the axis, `azimuth` round it. An axis of no length is the vertical.
static Vec3 ConeDirection(Vec3 axis, float polar, float azimuth) {
    float across = std::sin(polar);
    Vec3 direction{across * std::sin(azimuth), std::cos(polar), across * std::cos(azimuth)};
    if (axis.x == 0 && axis.z == 0 && axis.y >= 0) return direction;
    ParticleFrame frame;
    frame.y = math_Normalize(axis);
    if (math_Dot(frame.y, frame.y) < 0.99f) return direction;
    frame.x = math_Normalize(math_Cross(frame.y, std::abs(frame.y.z) < 0.9f ? Vec3{0, 0, 1} : Vec3{1, 0, 0}));
    frame.z = math_Cross(frame.x, frame.y);
    return frame.ToWorld(direction);
}

Vec3 _ParticleSystem::RandomConeDirection(Vec3 axis, float spread, float skip) {
    float polar = manager_.chance.Between(skip, spread) * PTL_RADIANS_PER_DEGREE;
    last_azimuth_ = manager_.chance.Share() * FULL_TURN;
    return ConeDirection(axis, polar, last_azimuth_);
}

Vec3 _ParticleSystem::EvenConeDirection(Vec3 axis, float spread, float skip) {
    float polar = manager_.chance.Between(skip, spread) * PTL_RADIANS_PER_DEGREE;
    last_azimuth_ += FULL_TURN / static_cast<float>(params_.emit_burst);
    return ConeDirection(axis, polar, last_azimuth_);
}

// In one of the walls between the inner box and the outer one.
Vec3 _ParticleSystem::BoxOffset() {
    static constexpr float Vec3::*AXES[] = {&Vec3::x, &Vec3::y, &Vec3::z};
    const Vec3 &size = params_.emit_shape_size, &skip = params_.emit_shape_size_skip;
    ParticleChance& chance = manager_.chance;
    Vec3 offset{0, params_.y_offset, 0};
    auto wall = AXES[chance.Below(3)];
    offset.*wall += RandomSign() * skip.*wall / 2;
    for (auto axis : AXES) {
        if (axis == wall) {
            float depth = chance.Share() * (size.*axis - skip.*axis) / 2;
            offset.*axis += offset.*axis > 0 ? depth : -depth;
        } else {
            offset.*axis += chance.Around(0, size.*axis / 2);
        }
    }
    return offset;
}

Vec3 _ParticleSystem::StartOffset(Vec3 axis) {
    int shape = params_.emit_shape;
    if (shape == EMIT_BOX) return BoxOffset();
    if (shape != EMIT_ELLIPSOID && shape != EMIT_RING) return {0, params_.y_offset, 0};

    Vec3 way = shape == EMIT_RING ? RandomConeDirection(axis, 90, 90) : RandomConeDirection(axis, 360, 0);
    if (shape == EMIT_RING) way.y = RandomSign();
    const Vec3 &size = params_.emit_shape_size, &skip = params_.emit_shape_size_skip;
    ParticleChance& chance = manager_.chance;
    return {way.x * chance.Between(skip.x, size.x), way.y * chance.Between(skip.y, size.y) + params_.y_offset,
            way.z * chance.Between(skip.z, size.z)};
}

void _ParticleSystem::Inherit(Particle* p, const ParticleBirth& birth) const {
    constexpr uint32_t ALPHA = 0xFF000000;
    const Particle& parent = birth.parent->particles_[birth.parent_index];
    ParticleAppearance now = ptl_GetAppearance(parent, birth.parent->params_.graphics[parent.graphic], light_);
    if (Has(PTL_USEPARENTSCALE)) p->size = now.size;
    if (Has(PTL_USEPARENTALPHA)) p->color = (p->color & ~ALPHA) | (now.color & ALPHA);
    if (Has(PTL_USEPARENTCOLOR)) p->color = (p->color & ALPHA) | (now.color & ~ALPHA);
    if (Has(PTL_USEPARENTROTATIONS)) p->angle = parent.angle;
}

ChildEmission _ParticleSystem::PlanChildren(const Particle& p) {
    const ParticleParams& child = child_->params_;
    float rate = std::max(0.0f, manager_.chance.Around(child.emit_rate, child.emit_rate_adj));
    float duration = manager_.chance.Around(child.emit_dur, child.emit_dur_adj);
    if (Has(PTL_ONMYDEATH)) return {p.life_left, 1 / rate, child.emit_burst};
    return {child.emit_delay, 1 / rate, ptl_ToInt(duration * rate)};
}

bool _ParticleSystem::SpawnParticle(const ParticleBirth& birth) {
    if (particles_.size() >= static_cast<size_t>(capacity_)) return false;
    ParticleChance& chance = manager_.chance;
    Particle p;
    p.graphic = static_cast<uint8_t>(chance.Below(params_.graphic_count));
    const ParticleGraphic& graphic = params_.graphics[p.graphic];
    p.size = chance.Around(graphic.scale, graphic.scale_adj);
    p.color = static_cast<uint32_t>(ptl_ToInt(graphic.alpha * 255)) << 24 | graphic.colors[chance.Below(4)];

    float life = chance.Around(life_, life_spread_) / std::sqrt(birth.haste);
    p.life_rate = life > 0 ? CURVE_ENTRIES / life : 0;
    p.life_left = life - birth.age_offset;
    p.life_position = birth.age_offset * p.life_rate;
    p.angle = params_.orientation.z + chance.Share() * params_.orientationadj.z;
    p.spin = chance.Around(params_.roll_rot * RandomSign(), params_.roll_rot_adj);

    p.position = birth.position + StartOffset(birth.axis);
    Vec3 direction = birth.distribute ? EvenConeDirection(birth.axis, params_.spread, params_.spread_skip)
                                      : RandomConeDirection(birth.axis, params_.spread, params_.spread_skip);
    p.velocity = direction * chance.Around(params_.speed, params_.speed_adj);
    p.serial = serial_++;
    if (birth.parent) Inherit(&p, birth);

    if (p.life_left >= 0 && p.life_left <= birth.overdue) return false;
    particles_.push_back(p);
    if (child_) children_.push_back(PlanChildren(p));
    bounds_.Add(p.position);
    largest_size_ = std::max(largest_size_, std::abs(p.size) * graphic.scale_func.peak / CURVE_UNIT);
    return true;
}
