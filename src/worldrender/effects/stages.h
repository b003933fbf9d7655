// Texture stages in few words, and what else the materials of particles, trails and wakes have in common.
#pragma once
#include "gfx/ghw/material/stages.h"

struct StageFormula {
    int32_t op, first, second;   // GpuTextureOp, GpuArgument
};

inline constexpr StageFormula STAGE_DIFFUSE{TOP_SELECTARG1, TA_DIFFUSE, TA_DIFFUSE};
inline constexpr StageFormula STAGE_TEXTURE{TOP_SELECTARG1, TA_TEXTURE, TA_DIFFUSE};
inline constexpr StageFormula STAGE_TEXTURED{TOP_MODULATE, TA_TEXTURE, TA_DIFFUSE};
inline constexpr StageFormula STAGE_KEEP{TOP_SELECTARG1, TA_CURRENT, TA_DIFFUSE};

constexpr GhwStage stage_Make(StageFormula color, StageFormula alpha) {
    return {.alphaOp = alpha.op,
            .alphaArg1 = alpha.first,
            .alphaArg2 = alpha.second,
            .colorOp = color.op,
            .colorArg1 = color.first,
            .colorArg2 = color.second};
}

// For Ghw::SetFogMode: what the distance fades a colour to.
enum FogTint { FOG_TO_SCENE = 0, FOG_TO_GREY = 1, FOG_TO_BLACK = 2, FOG_TO_WHITE = 3 };

// Where the heat effect leaves its copy of the scene, and the texture matrix from view space to that copy.
inline constexpr int SCENE_COPY_SLOT = 2, SCENE_COPY_MATRIX = 8;
