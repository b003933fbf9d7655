// Impact effects: the sound, particles, mark and light that an ammunition has for a surface.
#pragma once
#include "core/math/fixed.h"

struct AmmoDef;
struct DCB;
struct HitSegment;
struct Round;

enum ImpactFlag : uint32_t {
    IMPACT_SOUND = 0x80000000,
    IMPACT_PARTICLES = 0x40000000,   // and the light
    IMPACT_ALL = IMPACT_SOUND | IMPACT_PARTICLES,
};

struct Impact {
    FixedVec position;
    uint32_t flags = IMPACT_ALL;
    DCB* owner = nullptr;
    const Round* round = nullptr;
    const HitSegment* segment = nullptr;   // with the object that was hit, if one was
};

void ammo_ImpactEffect(const AmmoDef* ammo, int tag, const Impact& impact);   // an EffectTag
void ammo_Scorch(const AmmoDef& ammo, FixedVec at);   // where it struck or went off; nothing high above the ground
