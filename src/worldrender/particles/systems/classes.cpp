#include "worldrender/particles/systems/classes.h"
#include "worldrender/particles/systems/super.h"

template <typename System>
static std::unique_ptr<_ParticleSystem> Create(_ParticleDef& def, _ParticleManager& manager) {
    return std::make_unique<System>(def, manager);
}

static constexpr uint32_t PLAIN_FLAGS = PTL_NOVISNOUPDATE | PTL_INITIALYCLIP | PTL_NEVERAGE | PTL_ONMYDEATH |
                                        PTL_USEPARENTSCALE | PTL_USEPARENTCOLOR | PTL_USEPARENTALPHA | PTL_EMITVECTOR |
                                        PTL_POSITIONINTERPOLATE | PTL_FOREVEREMIT | PTL_USEPARENTROTATIONS |
                                        PTL_GFXFLIPRAND | PTL_SIGNEDROTATIONS | PTL_ONEFRAME | PTL_BURSTDISTRIBUTE |
                                        PTL_AMBIENTCOLOR | PTL_BELOWH20 | PTL_ABOVEH20;
static constexpr uint32_t SUPER_FLAGS = PLAIN_FLAGS | PTL_YAWANDPITCH | PTL_GLOBALWIND | PTL_FOCALWIND |
                                        PTL_COLLIDEBOUNCE | PTL_COLLIDESLIDE | PTL_COLLIDEKILL | PTL_POSITIONRELATIVE |
                                        PTL_CONTROLEDALLIGNMENT;
static_assert(PLAIN_FLAGS == 0x1FB700F7 && SUPER_FLAGS == 0x1FFFEDF7);
static constexpr uint32_t PLAIN_MOVES = PTL_MOVE_NORMAL | PTL_MOVE_GRAVITATE,
                          SUPER_MOVES = PLAIN_MOVES | PTL_MOVE_ORBIT;

// The one that supports least comes first.
static constexpr ParticleSystemClass CLASSES[] = {
    {"_ParticleSystem", Create<_ParticleSystem>, PLAIN_FLAGS, PLAIN_MOVES, 0},
    {"_ParticleSuperSystem", Create<_ParticleSuperSystem>, SUPER_FLAGS, SUPER_MOVES, 0},
    {"_ParticleRotHeadSystem", Create<_ParticleRotHeadSystem>, SUPER_FLAGS | PTL_TOPALIGN, SUPER_MOVES, PTL_TOPALIGN},
};

const ParticleSystemClass* ptl_ChooseSystemClass(uint32_t flags, uint32_t moves) {
    for (const ParticleSystemClass& row : CLASSES) {
        bool supports = !(flags & ~row.flags) && !(moves & ~row.moves);
        if (supports && (flags & row.needed_flags) == row.needed_flags) return &row;
    }
    return nullptr;
}
