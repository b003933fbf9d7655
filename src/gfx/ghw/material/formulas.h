// Blend formulas: what the selectors of a mode word mean: for each, the formulations that give (nearly) the same
// picture, in the order in which they are tried. Old adapters could draw some of them and not others.
#pragma once
#include "gfx/ghw/material/stages.h"
#include <span>

// Stands for the stage's own texture in stage 0, and as a rule for the current value in later stages.
inline constexpr int32_t ARG_OWN = 0x100;

struct GhwFormula {
    int32_t op, arg1, arg2;
};

// Selectors that only the searches use, beside those of mode words.
enum GhwAlphaSelector {
    ALPHA_VERTEX = 2,
    ALPHA_TEXTURE = 6,
    ALPHA_ADD = 13,
    ALPHA_SUBTRACT = 14,
    ALPHA_MODULATE = 15,
    ALPHA_KEEP = 100,
};
enum GhwColorSelector {
    COLOR_TEXTURE = 4,
    COLOR_SUBTRACT = 14,
    COLOR_MODULATE2X = 15,
    COLOR_SQUARE = 16,
    COLOR_TIMES_ALPHA = 32,
    COLOR_KEEP = 100,
    COLOR_TEXTURE_TIMES_ALPHA = 101,
};

// Empty: the selector writes nothing.
std::span<const GhwBlend> formula_Blend(int mode);
std::span<const GhwFormula> formula_Alpha(int selector);
std::span<const GhwFormula> formula_Color(int selector);

// `own` is what ARG_OWN means here: TA_TEXTURE or TA_CURRENT.
void formula_WriteAlpha(GhwStage* stage, const GhwFormula& formula, int32_t own);
void formula_WriteColor(GhwStage* stage, const GhwFormula& formula, int32_t own);
