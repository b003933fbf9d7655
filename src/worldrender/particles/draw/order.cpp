#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/quads.h"
#include "worldrender/particles/systems/system.h"
#include <bit>
#include <cmath>
#include <limits>
#include <tuple>
#include <utility>

// --- What the systems give

void _ParticleSystem::CullAndQueue(ParticleOrder* order) {
    if (HasParticlesInView()) order->Queue(this);
}

// A number that grows as the distance shrinks, for any float.
static uint32_t DepthKey(float distance) {
    auto bits = std::bit_cast<uint32_t>(distance);
    return bits >> 31 ? bits : bits ^ 0x7FFFFFFF;
}

void _ParticleSystem::WriteDepthKeys(const QuadPass& pass, uint16_t entry, std::vector<ParticleKey>* keys) const {
    size_t first = keys->size();
    keys->resize(first + particles_.size());
    ParticleKey* key = keys->data() + first;
    for (size_t i = 0; i < particles_.size(); ++i)
        key[i] = {DepthKey(math_Dot(particles_[i].position - pass.eye, pass.camera.z)), entry,
                  static_cast<uint16_t>(i)};
}

// --- Groups

// The sphere round its particles, on the screen (where 2 is the whole width) and as 1 less its depth.
void ParticleOrder::Project(Entry* entry, const QuadPass& pass, const Mat4& projection) {
    const ParticleBounds& bounds = entry->system->Bounds();
    Vec3 centre = pass.camera.ToLocal(bounds.Centre() - pass.eye);
    float radius = bounds.Radius();
    // What reaches behind the eye has no place on the screen, and may overlap anything.
    bool projects = centre.z > radius && std::isfinite(centre.x + centre.y + centre.z);
    if (!projects) {
        constexpr float ENDLESS = std::numeric_limits<float>::infinity();
        std::ranges::fill(entry->extents, Extent{-ENDLESS, ENDLESS});
        return;
    }
    auto nearness = [&](float z) { return 1 - projection.m[2][2] - projection.m[3][2] / z; };
    entry->extents[DEPTH] = {nearness(centre.z + radius), nearness(centre.z - radius)};
    auto onScreen = [&](float at, float scale) {
        return Extent{(at - radius) * scale / centre.z, (at + radius) * scale / centre.z};
    };
    entry->extents[SCREEN_X] = onScreen(centre.x, projection.m[0][0]);
    entry->extents[SCREEN_Y] = onScreen(-centre.y, projection.m[1][1]);
}

void ParticleOrder::Draw(QuadPass& pass, const Mat4& projection) {
    for (Entry& entry : queue_) Project(&entry, pass, projection);
    if (!queue_.empty()) Group(pass, queue_, DEPTH, /*axesTried=*/0);
    queue_.clear();
}

// Cuts the entries into runs that overlap along the axis, and tries each run on the next one. A run that no axis can
// cut is a group.
void ParticleOrder::Group(QuadPass& pass, std::span<Entry> entries, int axis, int axesTried) {
    if (entries.size() == 1 || axesTried == AXES) return DrawGroup(pass, entries);
    std::ranges::stable_sort(entries, {}, [axis](const Entry& entry) { return entry.extents[axis].low; });
    for (size_t first = 0, end = 0; first < entries.size(); first = end) {
        float reach = entries[first].extents[axis].high;
        for (end = first + 1; end < entries.size() && entries[end].extents[axis].low < reach; ++end)
            reach = std::max(reach, entries[end].extents[axis].high);
        bool whole = end - first == entries.size();
        Group(pass, entries.subspan(first, end - first), (axis + 1) % AXES, whole ? axesTried + 1 : 1);
    }
}

void ParticleOrder::DrawGroup(QuadPass& pass, std::span<const Entry> entries) {
    keys_.clear();
    for (size_t i = 0; i < entries.size(); ++i)
        entries[i].system->WriteDepthKeys(pass, static_cast<uint16_t>(i), &keys_);
    SortKeys();
    for (size_t first = 0, end = 0; first < keys_.size(); first = end) {
        uint16_t entry = keys_[first].entry;
        while (end < keys_.size() && keys_[end].entry == entry) ++end;
        entries[entry].system->BuildGeometry(pass, std::span(keys_).subspan(first, end - first));
    }
}

// Equal depths keep their order. Many keys are sorted by their digits, which is several times as fast.
void ParticleOrder::SortKeys() {
    constexpr size_t FEW = 256;
    constexpr int DIGIT_BITS = 11, DIGIT_VALUES = 1 << DIGIT_BITS;
    if (keys_.size() <= FEW) {
        std::ranges::sort(keys_, {}, [](ParticleKey key) { return std::tuple(key.depth, key.entry, key.index); });
        return;
    }
    spare_keys_.resize(keys_.size());
    for (int shift = 0; shift < 32; shift += DIGIT_BITS) {
        uint32_t places[DIGIT_VALUES] = {}, before = 0;
        for (ParticleKey key : keys_) ++places[(key.depth >> shift) % DIGIT_VALUES];
        for (uint32_t& place : places) before += std::exchange(place, before);
        for (ParticleKey key : keys_) spare_keys_[places[(key.depth >> shift) % DIGIT_VALUES]++] = key;
        keys_.swap(spare_keys_);
    }
}
