#include "rays.h"
#include <algorithm>
#include <cmath>

static Vec3 Least(Vec3 a, Vec3 b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}; }
static Vec3 Most(Vec3 a, Vec3 b) { return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}; }

Blockers::Blockers(std::vector<Blocker> blockers) : blockers_(std::move(blockers)) {
    if (blockers_.empty()) return;
    boxes_.push_back(Around(0, static_cast<int>(blockers_.size())));
    for (size_t i = 0; i < boxes_.size(); ++i) {
        Box box = boxes_[i];
        if (!Part(&box)) continue;
        int half = (box.first + box.end) / 2;
        box.inner = static_cast<int>(boxes_.size());
        boxes_[i] = box;
        boxes_.push_back(Around(box.first, half));
        boxes_.push_back(Around(half, box.end));
    }
}

Blockers::Box Blockers::Around(int first, int end) const {
    Box box{{1e9f, 1e9f, 1e9f}, {-1e9f, -1e9f, -1e9f}, first, end};
    for (int i = first; i < end; ++i) {
        const Blocker& b = blockers_[static_cast<size_t>(i)];
        for (Vec3 p : {b.corner, b.corner + b.side, b.corner + b.otherSide}) {
            box.low = Least(box.low, p);
            box.high = Most(box.high, p);
        }
    }
    return box;
}

// Brings the blockers of each half together. False: they are few.
bool Blockers::Part(Box* box) {
    constexpr int FEW = 4;
    if (box->end - box->first <= FEW) return false;
    Vec3 size = box->high - box->low;
    float Vec3::*axis = size.x >= size.y && size.x >= size.z ? &Vec3::x : size.y >= size.z ? &Vec3::y : &Vec3::z;
    auto middle = [axis](const Blocker& b) { return 3 * b.corner.*axis + b.side.*axis + b.otherSide.*axis; };
    auto at = [this](int i) { return blockers_.begin() + i; };
    std::nth_element(at(box->first), at((box->first + box->end) / 2), at(box->end),
                     [&](const Blocker& a, const Blocker& b) { return middle(a) < middle(b); });
    return true;
}

// Along the ray; negative: it misses.
static float Distance(const Blocker& b, Vec3 from, Vec3 way) {
    Vec3 p = math_Cross(way, b.otherSide);
    float det = math_Dot(b.side, p);
    if (std::abs(det) < 1e-9f) return -1;
    Vec3 s = from - b.corner;
    float u = math_Dot(s, p) / det;
    if (u < 0 || u > 1) return -1;
    Vec3 q = math_Cross(s, b.side);
    float v = math_Dot(way, q) / det;
    return v < 0 || u + v > 1 ? -1 : math_Dot(b.otherSide, q) / det;
}

// `inverse`: one by each part of the ray's direction.
static bool Meets(Vec3 low, Vec3 high, Vec3 from, Vec3 inverse, float reach) {
    auto scaled = [inverse](Vec3 v) { return Vec3{v.x * inverse.x, v.y * inverse.y, v.z * inverse.z}; };
    Vec3 a = scaled(low - from), b = scaled(high - from), in = Least(a, b), out = Most(a, b);
    return std::max({in.x, in.y, in.z, 0.0f}) <= std::min({out.x, out.y, out.z, reach});
}

float Blockers::LightAt(Vec3 place, Vec3 way, float reach) const {
    constexpr float DARK = 0.02f;
    auto inverse = [](float v) { return 1 / (std::abs(v) < 1e-6f ? 1e-6f : v); };
    Vec3 inverses{inverse(way.x), inverse(way.y), inverse(way.z)};
    int waiting[64], count = 0;   // boxes; each depth leaves one
    float light = 1;
    if (!boxes_.empty()) waiting[count++] = 0;
    while (count > 0 && light > DARK) {
        const Box& box = boxes_[static_cast<size_t>(waiting[--count])];
        if (!Meets(box.low, box.high, place, inverses, reach)) continue;
        if (box.inner) {
            waiting[count++] = box.inner;
            waiting[count++] = box.inner + 1;
            continue;
        }
        for (int i = box.first; i < box.end; ++i) {
            const Blocker& b = blockers_[static_cast<size_t>(i)];
            float far = Distance(b, place, way);
            if (far > 0 && far < reach) light *= 1 - b.density * (1 - std::sqrt(far / reach));
        }
    }
    return light;
}
