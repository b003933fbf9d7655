#include "curve.h"
#include <cmath>

float Curve::At(float frame, float length, bool loop) const {
    std::vector<std::pair<float, float>> k(keys.begin(), keys.end());
    if (k.size() == 1) return k[0].second;
    if (loop) {
        auto first = k[0], last = k.back(), second = k[1], before = k[k.size() - 2];
        k.insert(k.begin(), {{before.first - length, before.second}, {last.first - length, last.second}});
        k.push_back({first.first + length, first.second});
        k.push_back({second.first + length, second.second});
    }
    if (frame <= k.front().first) return k.front().second;
    if (frame >= k.back().first) return k.back().second;
    size_t i = 0;
    while (k[i + 1].first <= frame) ++i;
    auto slope = [&](size_t a, size_t b) { return (k[b].second - k[a].second) / (k[b].first - k[a].first); };
    auto tangent = [&](size_t at) {
        if (at == 0 || at + 1 == k.size()) return 0.0f;
        float before = slope(at - 1, at), after = slope(at, at + 1);
        if (before * after <= 0) return 0.0f;
        return 2 * before * after / (before + after);
    };
    float width = k[i + 1].first - k[i].first, t = (frame - k[i].first) / width, u = 1 - t;
    return k[i].second * (1 + 2 * t) * u * u + tangent(i) * width * t * u * u + k[i + 1].second * t * t * (3 - 2 * t) -
           tangent(i + 1) * width * t * t * u;
}

// Keys that lie on the way between their neighbours are left out.
BoneTrack anim_Thin(const std::vector<Quat>& keys) {
    auto apart = [](const Quat& a, const Quat& b) {
        return 1 - std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
    };
    BoneTrack track;
    track.keys.push_back(keys[0]);
    for (size_t from = 0; from + 1 < keys.size();) {
        size_t to = from + 1;
        auto fits = [&](size_t end) {
            for (size_t i = from + 1; i < end; ++i) {
                float t = static_cast<float>(i - from) / static_cast<float>(end - from);
                if (apart(math_QuatSlerp(keys[from], keys[end], t), keys[i]) > 2e-6f)
                    return false;   // about 0.2 degrees
            }
            return true;
        };
        while (to + 1 < keys.size() && fits(to + 1)) ++to;
        track.lengths.push_back(static_cast<uint16_t>(to - from));
        track.keys.push_back(keys[to]);
        from = to;
    }
    return track;
}

void anim_AddKey(std::vector<Quat>* keys, Quat q) {
    if (!keys->empty()) {
        const Quat& before = keys->back();
        if (q.x * before.x + q.y * before.y + q.z * before.z + q.w * before.w < 0) q = {-q.x, -q.y, -q.z, -q.w};
    }
    keys->push_back(q);
}
