/*
 * Holds the tables that turn a selector into a list of candidate blend or texture stage formulas,
 * and writes a chosen candidate into a stage. A caller fetches the list for a selector, tries its
 * entries from the front, and passes the one it wants to the write functions, which replace the
 * placeholder argument by the real source. The lists are constant and live as long as the program,
 * so the returned spans stay valid.
 */
#include "gfx/ghw/material/formulas.h"

namespace {

constexpr int32_t DIFFUSE = TA_DIFFUSE, CURRENT = TA_CURRENT, TEXTURE = TA_TEXTURE, FACTOR = TA_TFACTOR;
// ARG_OWN is a placeholder bit that Resolve replaces; other bits, such as the one that spreads
// alpha over the colour, survive it.
constexpr int32_t OWN = ARG_OWN, OWN_ALPHA = ARG_OWN | TA_ALPHAREPLICATE;

// The entries are source factor, destination factor and a number that is 0 only here, where the
// source simply replaces the destination.
constexpr GhwBlend BLEND_0[] = {{BLEND_ONE, BLEND_ZERO, 0}};
constexpr GhwBlend BLEND_1[] = {{BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1}};
// The first candidate is a plain sum. The second scales the source by its alpha, and the third
// also fades the destination, so the picture drifts further from a sum with each step down the
// list.
constexpr GhwBlend BLEND_2[] = {
    {BLEND_ONE, BLEND_ONE, 1}, {BLEND_SRCALPHA, BLEND_ONE, 1}, {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1}};
constexpr GhwBlend BLEND_3[] = {{BLEND_ZERO, BLEND_INVSRCALPHA, 1}};
// Source x destination + destination: a black source leaves the picture as it is, a white one
// doubles it.
constexpr GhwBlend BLEND_4[] = {{BLEND_DESTCOLOR, BLEND_ONE, 1}};
constexpr GhwBlend BLEND_5[] = {{BLEND_SRCALPHA, BLEND_ZERO, 1}};
constexpr GhwBlend BLEND_6[] = {{BLEND_ZERO, BLEND_SRCCOLOR, 1}};
constexpr GhwBlend BLEND_7[] = {{BLEND_ZERO, BLEND_ONE, 1}};
// Leaves the destination's colour unchanged, whatever the source is.
constexpr GhwBlend BLEND_8[] = {{BLEND_DESTCOLOR, BLEND_SRCCOLOR, 1}};
constexpr GhwBlend BLEND_9[] = {{BLEND_SRCCOLOR, BLEND_ZERO, 1}};
constexpr GhwBlend BLEND_10[] = {{BLEND_SRCCOLOR, BLEND_ONE, 1}};
constexpr GhwBlend BLEND_11[] = {{BLEND_ONE, BLEND_SRCALPHA, 1}};
// Unlike BLEND_1, the source is not scaled by its alpha here, so its colour must already contain
// that factor to give the same result.
constexpr GhwBlend BLEND_12[] = {{BLEND_ONE, BLEND_INVSRCALPHA, 1}};
constexpr GhwBlend BLEND_13[] = {{BLEND_SRCALPHA, BLEND_SRCCOLOR, 1}};
constexpr std::span<const GhwBlend> BLENDS[16] = {BLEND_0,  BLEND_1,  BLEND_2, BLEND_3, BLEND_4,  BLEND_5,
                                                  BLEND_6,  BLEND_7,  BLEND_8, BLEND_9, BLEND_10, BLEND_11,
                                                  BLEND_12, BLEND_13, {},      {}};

// Prefers the alpha of the texture factor, then falls back to that of the vertex and at last to
// the stage's own. TOP_SELECTARG1 and TOP_SELECTARG2 ignore the other argument, so entries that
// differ only there give the same picture.
constexpr GhwFormula ALPHA_0[] = {{TOP_SELECTARG2, DIFFUSE, FACTOR},
                                  {TOP_SELECTARG2, DIFFUSE, DIFFUSE},
                                  {TOP_SELECTARG1, DIFFUSE, DIFFUSE},
                                  {TOP_SELECTARG1, OWN, DIFFUSE}};
constexpr GhwFormula ALPHA_1[] = {
    {TOP_SELECTARG2, DIFFUSE, FACTOR}, {TOP_SELECTARG2, DIFFUSE, DIFFUSE}, {TOP_SELECTARG1, DIFFUSE, DIFFUSE}};
constexpr GhwFormula ALPHA_2[] = {
    {TOP_SELECTARG2, OWN, DIFFUSE}, {TOP_SELECTARG2, DIFFUSE, DIFFUSE}, {TOP_SELECTARG1, DIFFUSE, DIFFUSE}};
constexpr GhwFormula ALPHA_3[] = {{TOP_SELECTARG1, OWN, CURRENT},
                                  {TOP_SELECTARG2, CURRENT, OWN},
                                  {TOP_SELECTARG2, DIFFUSE, OWN},
                                  {TOP_SELECTARG1, OWN, DIFFUSE}};
constexpr GhwFormula ALPHA_4[] = {{TOP_MODULATE, OWN, FACTOR},
                                  {TOP_MODULATE, FACTOR, OWN},
                                  {TOP_MODULATE, DIFFUSE, OWN},
                                  {TOP_MODULATE, OWN, DIFFUSE}};
// The last two candidates drop the vertex alpha, which matches the product only where that alpha
// is 1.
constexpr GhwFormula ALPHA_5[] = {{TOP_MODULATE, OWN, DIFFUSE},
                                  {TOP_MODULATE, DIFFUSE, OWN},
                                  {TOP_SELECTARG2, DIFFUSE, OWN},
                                  {TOP_SELECTARG1, OWN, DIFFUSE}};
// Like ALPHA_3, but bound to the stage's texture itself, so it reads the texture even where
// ARG_OWN means the current value.
constexpr GhwFormula ALPHA_6[] = {{TOP_SELECTARG1, TEXTURE, CURRENT},
                                  {TOP_SELECTARG2, CURRENT, TEXTURE},
                                  {TOP_SELECTARG2, DIFFUSE, TEXTURE},
                                  {TOP_SELECTARG1, TEXTURE, DIFFUSE}};
constexpr GhwFormula ALPHA_13[] = {{TOP_ADD, DIFFUSE, TEXTURE}, {TOP_ADD, TEXTURE, DIFFUSE}};
// Has no swapped twin as the sums and products do, since exchanging the arguments of a subtraction
// changes its result.
constexpr GhwFormula ALPHA_14[] = {{TOP_SUBTRACT, CURRENT, TEXTURE}};
constexpr GhwFormula ALPHA_15[] = {{TOP_MODULATE, CURRENT, TEXTURE}, {TOP_MODULATE, TEXTURE, CURRENT}};
// Hands the current value on unchanged; it serves both colour and alpha.
constexpr GhwFormula KEEP[] = {{TOP_SELECTARG1, CURRENT, DIFFUSE}, {TOP_SELECTARG2, DIFFUSE, CURRENT}};
constexpr std::span<const GhwFormula> ALPHAS[16] = {ALPHA_0, ALPHA_1,  ALPHA_2,  ALPHA_3, ALPHA_4, ALPHA_5,
                                                    ALPHA_6, {},       {},       {},      {},      {},
                                                    {},      ALPHA_13, ALPHA_14, ALPHA_15};

constexpr GhwFormula COLOR_1[] = {{TOP_SELECTARG1, FACTOR, DIFFUSE}, {TOP_SELECTARG2, DIFFUSE, FACTOR}};
// The first four yield exactly the vertex colour. The products after them are approximations: a
// vertex colour of 0.5 times itself gives 0.25, and the others are right only where the factor or
// texture is white.
constexpr GhwFormula COLOR_2[] = {
    {TOP_SELECTARG2, FACTOR, DIFFUSE},  {TOP_SELECTARG1, DIFFUSE, FACTOR}, {TOP_SELECTARG1, DIFFUSE, DIFFUSE},
    {TOP_SELECTARG2, DIFFUSE, DIFFUSE}, {TOP_MODULATE, DIFFUSE, DIFFUSE},  {TOP_MODULATE, DIFFUSE, FACTOR},
    {TOP_MODULATE, FACTOR, DIFFUSE},    {TOP_MODULATE, DIFFUSE, TEXTURE},  {TOP_MODULATE, TEXTURE, DIFFUSE}};
constexpr GhwFormula COLOR_3[] = {{TOP_MODULATE2X, DIFFUSE, FACTOR}, {TOP_MODULATE2X, FACTOR, DIFFUSE}};
constexpr GhwFormula COLOR_4[] = {{TOP_SELECTARG1, OWN, CURRENT}, {TOP_SELECTARG2, CURRENT, OWN},
                                  {TOP_SELECTARG1, OWN, DIFFUSE}, {TOP_SELECTARG2, DIFFUSE, OWN},
                                  {TOP_MODULATE, FACTOR, OWN},    {TOP_MODULATE, OWN, FACTOR},
                                  {TOP_MODULATE, DIFFUSE, OWN},   {TOP_MODULATE, OWN, DIFFUSE}};
// Doubling makes 0.5 the neutral factor: 2 x 0.8 x 0.5 gives 0.8 again, and larger factors
// brighten.
constexpr GhwFormula COLOR_5[] = {{TOP_MODULATE2X, OWN, FACTOR}, {TOP_MODULATE2X, FACTOR, OWN}};
constexpr GhwFormula COLOR_6[] = {{TOP_MODULATE2X, OWN, DIFFUSE}, {TOP_MODULATE2X, DIFFUSE, OWN}};
constexpr GhwFormula COLOR_7[] = {{TOP_MODULATE, OWN_ALPHA, DIFFUSE}, {TOP_MODULATE, DIFFUSE, OWN_ALPHA}};
constexpr GhwFormula COLOR_8[] = {{TOP_DOTPRODUCT3, OWN, FACTOR}, {TOP_DOTPRODUCT3, FACTOR, OWN}};
constexpr GhwFormula COLOR_9[] = {{TOP_DOTPRODUCT3, OWN, DIFFUSE}, {TOP_DOTPRODUCT3, DIFFUSE, OWN}};
constexpr GhwFormula COLOR_10[] = {{TOP_ADD, DIFFUSE, DIFFUSE}};
constexpr GhwFormula COLOR_15[] = {{TOP_MODULATE2X, CURRENT, TEXTURE}, {TOP_MODULATE2X, TEXTURE, CURRENT}};
constexpr GhwFormula COLOR_16[] = {{TOP_MODULATE, CURRENT, CURRENT}};
// Selector 32 lies beyond the COLORS table, so formula_Color picks this list by name.
constexpr GhwFormula COLOR_32[] = {{TOP_MODULATE2X, OWN, OWN_ALPHA}};
constexpr GhwFormula TEXTURE_TIMES_ALPHA[] = {{TOP_MODULATE, TEXTURE, TEXTURE | TA_ALPHAREPLICATE}};
// The position in the table is the selector. 13 and 14 share the alpha lists, as adding and
// subtracting need the same arguments for colour.
constexpr std::span<const GhwFormula> COLORS[17] = {{},      COLOR_1,  COLOR_2,  COLOR_3,  COLOR_4,  COLOR_5,
                                                    COLOR_6, COLOR_7,  COLOR_8,  COLOR_9,  COLOR_10, {},
                                                    {},      ALPHA_13, ALPHA_14, COLOR_15, COLOR_16};

// With TA_TEXTURE as own, OWN_ALPHA becomes TA_TEXTURE | TA_ALPHAREPLICATE; arguments without the
// placeholder pass through.
int32_t Resolve(int32_t argument, int32_t own) { return argument & ARG_OWN ? (argument & ~ARG_OWN) | own : argument; }

}   // namespace

// Only the low four bits count, so a whole mode word may be passed; 14 and 15 give an empty list.
std::span<const GhwBlend> formula_Blend(int mode) { return BLENDS[mode & 15]; }

std::span<const GhwFormula> formula_Alpha(int selector) {
    if (selector == ALPHA_KEEP) return KEEP;
    // Unlike formula_Blend this does not mask: a selector outside the table gives an empty list
    // instead of wrapping to another entry.
    return selector >= 0 && selector < 16 ? ALPHAS[selector] : std::span<const GhwFormula>{};
}

std::span<const GhwFormula> formula_Color(int selector) {
    switch (selector) {
    case COLOR_KEEP:
        return KEEP;
    case COLOR_TIMES_ALPHA:
        return COLOR_32;
    case COLOR_TEXTURE_TIMES_ALPHA:
        return TEXTURE_TIMES_ALPHA;
    }
    return selector >= 0 && selector < 17 ? COLORS[selector] : std::span<const GhwFormula>{};
}

// Writes only the alpha operation and its two arguments; the rest of the stage keeps what the
// caller put there.
void formula_WriteAlpha(GhwStage* stage, const GhwFormula& formula, int32_t own) {
    stage->alphaOp = formula.op;
    stage->alphaArg1 = Resolve(formula.arg1, own);
    stage->alphaArg2 = Resolve(formula.arg2, own);
}

void formula_WriteColor(GhwStage* stage, const GhwFormula& formula, int32_t own) {
    stage->colorOp = formula.op;
    stage->colorArg1 = Resolve(formula.arg1, own);
    stage->colorArg2 = Resolve(formula.arg2, own);
}
