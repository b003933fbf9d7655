/*
 * Finds a concrete stage setup for a mode word and caches it, beside explicit setups that are
 * stored unsearched. Selectors cuts the word into blend, alpha and colour; these pick lists of
 * formula variants, which a Family combines under one choice word. Search walks the combinations
 * until one is accepted, mostly by Validate, which puts the candidate on the device to ask about
 * it. Keep stores the answer, and a later lookup only sends it again through the stage cache.
 */
#include "gfx/ghw/material/permutation.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/device/records.h"
#include "gfx/ghw/material/formulas.h"
#include <vector>

// A fixed array, since materials keep pointers to entries: these must not move as the cache grows.
static struct {
    GhwPermutation entry[MAX_PERMUTATIONS];
    int count = 0;
} cache;

namespace {

// One part of a stage with the ways to write it.
struct Part {
    int stage;
    bool alpha;
    std::span<const GhwFormula> variants;
    int32_t own;   // what ARG_OWN means

    // An empty list counts as one variant, so the part keeps its digit in the choice word and Next
    // passes it after a single value.
    int Count() const { return variants.empty() ? 1 : static_cast<int>(variants.size()); }
};

Part Alpha(int stage, int selector, int32_t own) { return {stage, true, formula_Alpha(selector), own}; }
Part Alpha(int stage, int selector) { return Alpha(stage, selector, stage == 0 ? TA_TEXTURE : TA_CURRENT); }
Part Color(int stage, int selector) {
    return {stage, false, formula_Color(selector), stage == 0 ? int32_t{TA_TEXTURE} : int32_t{TA_CURRENT}};
}

// A family of setups: a blend mode and the parts of some stages, outermost loop first.
struct Family {
    int blendMode;
    int stages;
    // The order is part of the choice word's meaning. Forced matches bring ready-made words, so
    // moving a part would make them name other variants.
    std::vector<Part> parts;

    // The member that a choice word names: four bits for each part, the last part in the lowest, blend on top.
    GhwStageSetup Member(uint32_t choice) const {
        GhwStageSetup setup{};
        setup.count = stages;
        setup.choice = static_cast<int32_t>(choice);
        // With two parts, 0x121 gives the last part variant 1, the first part variant 2 and the
        // blend variant 1. A part without variants still uses up its four bits, because `continue`
        // runs the shift too.
        for (size_t i = parts.size(); i-- > 0; choice >>= 4) {
            const Part& part = parts[i];
            if (part.variants.empty()) continue;
            const GhwFormula& formula = part.variants[std::min<size_t>(choice & 15, part.variants.size() - 1)];
            (part.alpha ? formula_WriteAlpha : formula_WriteColor)(&setup.stage[part.stage], formula, part.own);
        }
        auto blends = formula_Blend(blendMode);
        if (!blends.empty()) setup.blend = blends[std::min<size_t>(choice & 15, blends.size() - 1)];
        return setup;
    }

    // The choice after this one, the last part changing fastest; false after the last.
    bool Next(uint32_t* choice) const {
        // Counts like an odometer: with 2 variants in the first part and 3 in the last, 0x00,
        // 0x01, 0x02, 0x10, 0x11, 0x12, then 0x100 for the next blend. A digit at its end is
        // cleared and the carry goes to the part before.
        for (size_t i = parts.size(); i-- > 0;) {
            int shift = static_cast<int>(parts.size() - 1 - i) * 4;
            if (static_cast<int>(*choice >> shift & 15) + 1 < parts[i].Count()) {
                *choice += 1u << shift;
                return true;
            }
            *choice &= ~(15u << shift);
        }
        int shift = static_cast<int>(parts.size()) * 4;
        if ((*choice >> shift) + 1 >= formula_Blend(blendMode).size()) return false;
        *choice += 1u << shift;
        return true;
    }
};

// How many passes the device needs for a setup; 0 when it cannot draw it.
int Validate(const GhwStageSetup& setup) {
    // The device judges its current state, so the candidate has to be sent first. An accepted one
    // is thereby already in place when the search stops.
    Ghw::ApplyStageStates(setup);
    Ghw::device.device->SetVertexShader(nullptr);
    Ghw::device.device->SetFVF(FVF_XYZ | FVF_NORMAL | FVF_TEX1);
    int passes = 1;
    return Ghw::device.device->ValidateDevice(&passes) == GPU_OK ? std::max(1, passes) : 0;
}

// After false, `found` holds the last refused member, so callers must not take it for an answer.
template <class Accept> bool Search(const Family& family, GhwStageSetup* found, Accept accept) {
    uint32_t choice = 0;
    do {
        *found = family.Member(choice);
        if (accept(*found)) return true;
    } while (family.Next(&choice));
    return false;
}

GhwStageSetup Send(GhwStageSetup setup) {
    Ghw::ApplyStageStates(setup);
    return setup;
}

// Compares the whole mode, so it must already be cut down to MODE_PERMUTATION, as the Find
// functions do. The first matching row wins.
const GhwForcedMatch* ForcedMatch(int mode, bool twoTextures) {
    for (const GhwForcedMatch& row : Ghw::device.quirks.forced)
        if ((row.twoTextures != 0) == twoTextures && row.mode == mode) return &row;
    return nullptr;
}

// MODE_PICTURE is 0x651: blend 1, alpha 5, colour 6.
struct Selectors {
    int blend, alpha, color;
    explicit Selectors(int mode) : blend(mode & 15), alpha(mode >> 4 & 15), color(mode >> 8 & 63) {}
};

Family OneStage(Selectors s) { return {s.blend, 1, {Alpha(0, s.alpha), Color(0, s.color)}}; }

// The second texture is taken from the first.
GhwStageSetup BuildSubtraction(Selectors s) {
    GhwStageSetup found;
    if (!Ghw::device.quirks.threeStageFirst) {
        bool textured = s.color & 4;
        Family two{s.blend,
                   2,
                   {Alpha(0, ALPHA_ADD), Color(0, textured ? s.color : COLOR_TEXTURE), Alpha(1, ALPHA_SUBTRACT),
                    Color(1, textured ? COLOR_SUBTRACT : s.color)}};
        if (Search(two, &found, Validate)) return found;
    }
    // Subtracts first, and leaves the mode's own alpha and colour to a third stage that works on
    // the result.
    Family three{s.blend,
                 3,
                 {Alpha(0, ALPHA_TEXTURE), Color(0, COLOR_TEXTURE), Alpha(1, ALPHA_SUBTRACT), Color(1, COLOR_SUBTRACT),
                  Alpha(2, s.alpha), Color(2, s.color)}};
    auto accept = [](const GhwStageSetup& setup) {
        Ghw::device.forceResend = true;
        return Validate(setup);
    };
    if (Search(three, &found, accept)) return found;
    return Send(OneStage(s).Member(0));   // without the second texture
}

Family TwoStages(Selectors s, int code) {
    // Stage 1 normally works on the current result. For the second alpha its own argument becomes
    // its texture instead; for the first alpha, and for vertex alpha, stage 0 has the value
    // already and it is only kept.
    Part alpha = code == COMBINE_SECOND_ALPHA  ? Alpha(1, s.alpha, TA_TEXTURE)
                 : code == COMBINE_FIRST_ALPHA ? Alpha(1, ALPHA_KEEP)
                 : s.alpha == ALPHA_VERTEX     ? Alpha(1, ALPHA_KEEP)
                 : s.alpha == ALPHA_TEXTURE    ? Alpha(1, ALPHA_TEXTURE)
                                               : Alpha(1, ALPHA_MODULATE);
    bool timesAlpha = s.color & COLOR_TIMES_ALPHA, square = s.color & COLOR_SQUARE;
    Family family{s.blend, 2, {Alpha(0, s.alpha), Color(0, timesAlpha ? int{COLOR_TIMES_ALPHA} : s.color), alpha}};
    family.parts.push_back(Color(1, square && !timesAlpha ? COLOR_SQUARE : COLOR_MODULATE2X));
    if (timesAlpha) {
        family.stages = 3;
        family.parts.push_back(Color(2, COLOR_TIMES_ALPHA));
        family.parts.push_back(Alpha(2, ALPHA_KEEP));
    }
    return family;
}

Family ThreeStages(Selectors s) {
    return {s.blend,
            3,
            {Alpha(0, ALPHA_TEXTURE), Color(0, s.color & COLOR_TIMES_ALPHA ? COLOR_TEXTURE_TIMES_ALPHA : COLOR_TEXTURE),
             Alpha(1, ALPHA_MODULATE), Color(1, COLOR_MODULATE2X), Alpha(2, s.alpha), Color(2, s.color)}};
}

const GhwPermutation* Keep(int mode, int code, const GhwStageSetup& setup) {
    GhwPermutation& entry = cache.entry[cache.count++];
    entry = {mode, code, setup};
    return &entry;
}

}   // namespace

GhwStageSetup Ghw::BuildPermutation(int mode) {
    Family family = OneStage(Selectors(mode));
    if (const GhwForcedMatch* forced = ForcedMatch(mode, /*twoTextures=*/false)) {
        Log("Forced Permutation Match S\n");
        return Send(family.Member(static_cast<uint32_t>(forced->choice)));
    }
    GhwStageSetup found;
    // When the device refuses every member, the first is used anyway, so the mode still gets a
    // setup.
    return Search(family, &found, Validate) ? found : Send(family.Member(0));
}

GhwStageSetup Ghw::BuildPermutation2(int mode, int code) {
    Selectors s(mode);
    if (code == COMBINE_DIFFERENCE) return BuildSubtraction(s);

    Family two = TwoStages(s, code), three = ThreeStages(s);
    if (const GhwForcedMatch* forced = ForcedMatch(mode, /*twoTextures=*/true)) {
        Log(forced->threeStages ? "Forced Permutation Match DC\n" : "Forced Permutation Match DS\n");
        Family known = forced->threeStages ? three : TwoStages(s, 0);   // whatever the code asks of the second alpha
        return Send(known.Member(static_cast<uint32_t>(forced->choice)));
    }

    bool timesAlpha = s.color & COLOR_TIMES_ALPHA;
    auto acceptTwo = [&](const GhwStageSetup& setup) {
        if (s.color & COLOR_SQUARE && !timesAlpha) return true;   // taken as it is
        if (!Validate(setup)) return false;
        // On devices with this quirk, TA_CURRENT as a first argument of stage 1 rules a member
        // out; as a second argument it passes.
        return timesAlpha || !device.quirks.noCurrentArgument ||
               (setup.stage[1].colorArg1 != TA_CURRENT && setup.stage[1].alphaArg1 != TA_CURRENT);
    };
    auto acceptThree = [&](const GhwStageSetup& setup) {
        device.forceResend = true;
        // Three stages must do in one pass, while two may take several.
        return Validate(setup) == 1 && !(device.quirks.noCurrentArgument && setup.stage[1].colorArg1 == TA_CURRENT);
    };
    GhwStageSetup found;
    // The quirk only changes the order: three stages are tried at most once, before or after two.
    if (device.quirks.threeStageFirst && Search(three, &found, acceptThree)) return found;
    if (Search(two, &found, acceptTwo)) return found;
    if (!device.quirks.threeStageFirst && Search(three, &found, acceptThree)) return found;
    return Send(two.Member(0));
}

const GhwPermutation* Ghw::FindPermutation(int mode) {
    mode &= MODE_PERMUTATION;
    for (int i = 0; i < cache.count; ++i) {
        const GhwPermutation& entry = cache.entry[i];
        if (entry.mode != mode || entry.setup.count != 1) continue;
        ApplyStageStates(entry.setup);
        return &entry;
    }
    return cache.count < MAX_PERMUTATIONS ? Keep(mode, 0, BuildPermutation(mode)) : nullptr;
}

const GhwPermutation* Ghw::FindPermutation2(int mode, int code) {
    mode &= MODE_PERMUTATION;
    for (int i = 0; i < cache.count; ++i) {
        const GhwPermutation& entry = cache.entry[i];
        // The code belongs to the key: under another code the same mode can have another second
        // alpha, or a subtraction.
        if (entry.mode != mode || entry.setup.count < 2 || entry.combineCode != code) continue;
        ApplyStageStates(entry.setup);
        return &entry;
    }
    return cache.count < MAX_PERMUTATIONS ? Keep(mode, code, BuildPermutation2(mode, code)) : nullptr;
}

const GhwPermutation* Ghw::FindCustomPermutation(const GhwStageSetup* setup) {
    if (!setup) return nullptr;
    for (int i = 0; i < cache.count; ++i) {
        const GhwPermutation& entry = cache.entry[i];
        // A masked mode cannot be -1, so searched and explicit setups never mix. Equality covers
        // the whole record, shaders and `choice` included.
        if (entry.mode != -1 || !(entry.setup == *setup)) continue;
        ApplyStageStates(entry.setup);
        return &entry;
    }
    return cache.count < MAX_PERMUTATIONS ? Keep(-1, -1, *setup) : nullptr;
}

// A material that still held a pointer would see a blank entry, later filled for another mode, so
// its pointer must not be used after this.
void Ghw::FreeAllPermutations() {
    while (cache.count > 0) cache.entry[--cache.count] = {};   // shaders go with them
}
