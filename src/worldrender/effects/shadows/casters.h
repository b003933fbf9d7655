// The table of those who throw shadows and where their shadows fall. Needs no graphics. For the files of this folder.
#pragma once
#include "core/math/floatmath.h"
#include "render/lights/lights.h"
#include "worldrender/effects/shadows/shadows.h"
#include <span>
#include <vector>

inline constexpr int SHADOW_TARGETS = 12, SHADOW_GRIDS = 24;
inline constexpr int GRID_LEAST = 6, GRID_MOST = 20;   // metres along each side
inline constexpr int SHADOW_EXCLUDED = 0x40000000;     // a priority: throws none now

struct ShadowCaster {
    DCB* object = nullptr;   // null: gone
    bool vehicle = false, person = false, player = false;
    int baseSize = GRID_LEAST;   // of its grid under a high light
    int size = GRID_LEAST;

    FixedVec centre;        // of what throws the shadow
    FixedVec ground;        // where the middle of the shadow falls
    float radius = 1;       // of its model, metres
    Vec3 light{0, -1, 0};   // renderer axes, the way the light travels
    LightHandle lamp = 0;   // 0: the sun's
    int priority = SHADOW_EXCLUDED;

    int grid = -1, target = -1;   // places in the buffers and among the pictures
    bool newTarget = false;       // its picture was another one's
    int builtSize = 0;            // what its grid was made for; 0: make it anew
    FixedVec builtCorner;

    float HalfSize() const { return radius * 1.25f < radius + 0.75f ? radius * 1.25f : radius + 0.75f; }
};

struct ShadowTable {
    int level = 0;
    ShadowKind kind = SHADOW_PICTURES;
    std::vector<ShadowCaster> casters;
    bool gridTaken[SHADOW_GRIDS] = {};
    Vec3 light{0, -1, 0};   // of the sun, for all
};
extern ShadowTable shadowTable;

void shadow_UpdateLight();                        // from the environment
void shadow_UpdateCaster(ShadowCaster* caster);   // where it is now and which light falls on it
// Gives grids and pictures to the best. Those that have a grid afterwards, the best first.
std::span<ShadowCaster* const> shadow_RankCasters(const FixedPose& camera);
bool shadow_IsSeated(const DCB* person);   // drawn with what it sits in

// Where a shadow falls: along the light down to the ground, at most 20 m on.
FixedVec shadow_FindGround(FixedVec from, Vec3 light);
int shadow_GridSize(int baseSize, Vec3 light);
FixedVec shadow_GridCorner(FixedVec ground, int size);   // the corner of lowest x and highest y
