// The optics' targets and materials, for the files of this folder.
#pragma once
#include "core/math/fixed.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/target.h"

struct GImage;
struct GTex2D;

inline constexpr int GLOW_WIDTH = 256;   // a glow is soft, however fine the picture is
inline constexpr int OPTICS_SLOT = 1;    // of the texture slots: what the materials read

struct OverlayPicture {
    GTex2D* texture = nullptr;
    GMaterial* material = nullptr;
};

struct OpticsState {
    GTexRT *picture = nullptr, *afterglow = nullptr, *rim = nullptr;
    int width = 512, height = 512;   // of the picture
    bool shaders = false;
    bool noDot3 = false;   // the simple form had to do without
    GMaterial *night = nullptr, *glow = nullptr, *add = nullptr, *ring = nullptr, *rimStrip = nullptr;
    OverlayPicture binoculars, binocularCross, goggles;
    GImage* scale = nullptr;   // a frame for each gain
    int GlowHeight() const { return GLOW_WIDTH * height / width; }
    float Aspect() const { return static_cast<float>(width) / static_cast<float>(height); }
};
extern OpticsState optics;

inline void optics_Select(GMaterial* material, GTexture* source, uint32_t flags) {
    Ghw::textureSlots[OPTICS_SLOT] = source;
    Ghw::SelectMaterial(material, flags);
}

// A strip of 64 parts round a point.
inline constexpr int RING_PARTS = 64;
constexpr Angle optics_RingAngle(int part) { return static_cast<Angle>(static_cast<uint32_t>(part) * 0x4000000u); }
inline float optics_Cos(Angle a) { return static_cast<float>(math_Cos(a)) / MATRIX_ONE; }
inline float optics_Sin(Angle a) { return static_cast<float>(math_Sin(a)) / MATRIX_ONE; }
template <class F> void optics_DrawRing(F&& vertex) {   // (angle, part, outer) -> GhwVertex2D
    GhwVertex2D v[2 * (RING_PARTS + 1)];
    for (int i = 0; i <= RING_PARTS; ++i)
        for (int outer = 0; outer < 2; ++outer) v[2 * i + outer] = vertex(optics_RingAngle(i), i, outer);
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, v, static_cast<int>(std::size(v)));
}
