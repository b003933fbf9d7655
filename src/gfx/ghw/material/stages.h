// Stage setups: how up to six texture stages combine, and how the result is blended into the target.
// Sent through a cache, so that only what changed reaches the device.
// The game itself does not call SetStageTexCoordOverride.
#pragma once
#include "platform/gpu/gpu.h"

inline constexpr int TEXTURE_STAGES = 6;

// Model files and effects carry this record too, as 32-bit words in this order. GpuTextureOp and GpuArgument.
struct GhwStage {
    int32_t alphaOp, alphaArg0, alphaArg1, alphaArg2;
    int32_t colorOp, colorArg0, colorArg1, colorArg2;
    int32_t toTemp;   // the result goes to the temporary register
    bool operator==(const GhwStage&) const = default;
};

struct GhwBlend {
    int32_t source, dest;   // GpuBlend
    int32_t on;
    bool operator==(const GhwBlend&) const = default;
};

struct GhwStageSetup {
    int32_t count;   // stages in use
    GhwBlend blend;
    GhwStage stage[TEXTURE_STAGES];
    int32_t choice;   // which variants the search took, four bits each; for diagnosis
    GpuShaderRef pixelShader, vertexShader;
    bool operator==(const GhwStageSetup&) const = default;
};

namespace Ghw {

int ApplyStageStates(const GhwStageSetup& setup);   // the stage count
void ApplyBlendStates(const GhwStageSetup& setup);

// Where a stage takes its texture coordinates from.
enum GhwTexCoordMode {
    COORDS_KEEP = 0,   // materials leave the stage alone
    COORDS_OWN = 1,    // the stage's own set
    COORDS_SET0 = 2,
    COORDS_SET1 = 3,
    COORDS_SET2 = 4,
    COORDS_SET3 = 5,
    COORDS_SET0_MATRIX = 6,
    COORDS_SET1_MATRIX = 7,
    COORDS_OWN_MATRIX = 8,
    COORDS_OWN_MATRIX3 = 9,
    COORDS_POSITION = 12,
    COORDS_POSITION3 = 13,
    COORDS_POSITION_PROJECTED = 14,   // in camera space
    COORDS_REFLECTION = 16,
    COORDS_REFLECTION3 = 17,
    COORDS_REFLECTION_PROJECTED = 18,
};
void SetTexCoordGen(int stage, int mode, const Mat4* matrix);

// Takes the place of what materials say for a stage, until ClearTextureSlots. Mode 0: no longer.
void SetStageTexCoordOverride(int stage, int mode, int matrix);

// Matrices that materials name by number (0: none). Camera, light, water and sky write theirs.
extern Mat4 textureMatrices[24];

}   // namespace Ghw
