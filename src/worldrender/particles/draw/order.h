// The order in which particles are drawn: from the back to the front. Systems that do not meet on the screen or in
// depth are sorted each for itself, which keeps their quads on one page together; those that do are sorted as one.
#pragma once
#include "core/math/floatmath.h"
#include <span>
#include <vector>

class _ParticleSystem;
struct QuadPass;

struct ParticleKey {
    uint32_t depth;   // grows towards the camera
    uint16_t entry;   // which system of the group
    uint16_t index;   // which of its particles; the budget allows no more than these bits hold
};

class ParticleOrder {
public:
    void Queue(_ParticleSystem* system) { queue_.push_back({system}); }
    bool IsEmpty() const { return queue_.empty(); }
    void Draw(QuadPass& pass, const Mat4& projection);   // and empties the queue

private:
    enum Axis { DEPTH, SCREEN_X, SCREEN_Y, AXES };
    struct Extent {
        float low, high;
    };
    struct Entry {
        _ParticleSystem* system;
        Extent extents[AXES];
    };

    static void Project(Entry* entry, const QuadPass& pass, const Mat4& projection);
    void Group(QuadPass& pass, std::span<Entry> entries, int axis, int axesTried);
    void DrawGroup(QuadPass& pass, std::span<const Entry> entries);
    void SortKeys();

    std::vector<Entry> queue_;
    std::vector<ParticleKey> keys_, spare_keys_;
};
