// Lanes: eight 16-bit values side by side, one for each speaker, and the packed arithmetic that the mixer does on them.
#pragma once
#include <algorithm>
#include <cstdint>
#ifdef __SSE2__
#include <emmintrin.h>
#endif

inline constexpr int LANES = 8;
enum Lane { LANE_FRONT_LEFT, LANE_FRONT_RIGHT, LANE_CENTRE, LANE_LOW, LANE_4, LANE_5, LANE_6, LANE_7 };

struct alignas(16) Lanes {
    int16_t lane[LANES] = {};
    int16_t& operator[](int i) { return lane[i]; }
    int16_t operator[](int i) const { return lane[i]; }
};

constexpr int16_t mix_Saturate(int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

inline Lanes lanes_All(int16_t v) { return {{v, v, v, v, v, v, v, v}}; }

// Sums and differences saturate; a product is its upper half.
#ifdef __SSE2__
inline __m128i lanes_Load(const Lanes& a) { return _mm_load_si128(reinterpret_cast<const __m128i*>(a.lane)); }
inline Lanes lanes_Store(__m128i packed) {
    Lanes result;
    _mm_store_si128(reinterpret_cast<__m128i*>(result.lane), packed);
    return result;
}
inline Lanes operator+(const Lanes& a, const Lanes& b) {
    return lanes_Store(_mm_adds_epi16(lanes_Load(a), lanes_Load(b)));
}
inline Lanes operator-(const Lanes& a, const Lanes& b) {
    return lanes_Store(_mm_subs_epi16(lanes_Load(a), lanes_Load(b)));
}
inline Lanes operator*(const Lanes& a, const Lanes& b) {
    return lanes_Store(_mm_mulhi_epi16(lanes_Load(a), lanes_Load(b)));
}
#else
inline Lanes operator+(Lanes a, const Lanes& b) {
    for (int i = 0; i < LANES; ++i) a[i] = mix_Saturate(a[i] + b[i]);
    return a;
}
inline Lanes operator-(Lanes a, const Lanes& b) {
    for (int i = 0; i < LANES; ++i) a[i] = mix_Saturate(a[i] - b[i]);
    return a;
}
inline Lanes operator*(Lanes a, const Lanes& b) {
    for (int i = 0; i < LANES; ++i) a[i] = static_cast<int16_t>(a[i] * b[i] >> 16);
    return a;
}
#endif
