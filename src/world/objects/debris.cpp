#include "world/objects/debris.h"
#include "core/math/random.h"
#include "core/text/names.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <iterator>

Debris dcb_Debris[DEBRIS_MOST];
static int lastDebris = DEBRIS_MOST - 1;

// Speeds in metres a tick. The stock effects and sounds are looked up by name when a piece needs them.
static constexpr DebrisType TYPES[] = {
    {"HULL", 0.10f, 0.3f, 0.5f, 2.0f, 1.0f, 3, 0.25f, "Effect_DebrisSmokes", "Effect_DustBounce", "DEBRIS_METAL",
     "Effect_SmlSplash", "IMP_DEBSM_WATER", nullptr, "DEBRIS_METAL", DEBRIS_STAYS},
    {"WHEEL", 0.22f, 0.4f, 2.0f, 9.0f, 0.8f, 8, 0.55f, nullptr, "Effect_DustBounce", "DEBRIS_TIRE", "Effect_SmlSplash",
     "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_STAYS | DEBRIS_NO_SCORCH},
    {"CHUNK_S", 0.30f, 0.8f, 3.0f, 14.0f, 0.9f, 5, 0.35f, "Effect_DebrisSmokes", "Effect_DustBounce", "DEBRIS_METAL",
     "Effect_SmlSplash", "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_STAYS},
    {"CHUNK_M", 0.22f, 0.6f, 2.0f, 9.0f, 0.9f, 4, 0.30f, "Effect_DebrisSmokes", "Effect_DustBounce", "DEBRIS_METAL",
     "Effect_SmlSplash", "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_STAYS},
    {"CHUNK_L", 0.15f, 0.4f, 1.0f, 5.0f, 0.9f, 3, 0.25f, "Effect_DebrisSmokes", "Effect_DustBounce", "DEBRIS_METAL",
     "Effect_MedSplash", "IMP_DEBLRG_WATER", nullptr, "DEBRIS_METAL", DEBRIS_STAYS},
    {"ROCK_S", 0.25f, 0.3f, 3.0f, 12.0f, 0.9f, 5, 0.30f, nullptr, "Effect_DustBounce", "DEBRIS_ROCK",
     "Effect_SmlSplash", "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_NO_SCORCH},
    {"ROCK_M", 0.18f, 0.2f, 2.0f, 8.0f, 0.9f, 4, 0.25f, nullptr, "Effect_DustBounce", "DEBRIS_ROCK", "Effect_SmlSplash",
     "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_NO_SCORCH},
    {"ROCK_L", 0.12f, 0.1f, 1.0f, 4.0f, 0.9f, 3, 0.20f, nullptr, "Effect_DustBounce", "DEBRIS_ROCK", "Effect_MedSplash",
     "IMP_DEBLRG_WATER", nullptr, nullptr, DEBRIS_NO_SCORCH},
    {"CHUNKNP_S", 0.30f, 0.8f, 3.0f, 14.0f, 0.9f, 5, 0.35f, nullptr, nullptr, "DEBRIS_METAL", nullptr,
     "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_NO_SCORCH},
    {"CHUNKNP_M", 0.22f, 0.6f, 2.0f, 9.0f, 0.9f, 4, 0.30f, nullptr, nullptr, "DEBRIS_METAL", nullptr, "IMP_DEBSM_WATER",
     nullptr, nullptr, DEBRIS_NO_SCORCH},
    {"CHUNKNP_L", 0.15f, 0.4f, 1.0f, 5.0f, 0.9f, 3, 0.25f, nullptr, nullptr, "DEBRIS_METAL", nullptr,
     "IMP_DEBLRG_WATER", nullptr, nullptr, DEBRIS_NO_SCORCH},
    {"CACTUS_", 0.12f, 0.5f, 2.0f, 6.0f, 1.0f, 2, 0.15f, nullptr, "Effect_DustBounce", nullptr, "Effect_SmlSplash",
     "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_STAYS | DEBRIS_NO_SCORCH},
    {"CHUNKSF_M", 0.22f, 0.6f, 2.0f, 9.0f, 0.9f, 4, 0.30f, "Effect_DebrisFlamem", "Effect_DustBounce", "DEBRIS_METAL",
     "Effect_SmlSplash", "IMP_DEBSM_WATER", nullptr, nullptr, DEBRIS_STAYS},
};

const DebrisType* dcb_GetDebrisType(int number) {
    return number >= 0 && number < static_cast<int>(std::size(TYPES)) ? &TYPES[number] : nullptr;
}

int dcb_FindDebrisType(std::string_view name) {
    for (int i = 0; const DebrisType* type = dcb_GetDebrisType(i); ++i)
        if (name_Same(type->name, name)) return i;
    return -1;
}

void dcb_ResetDebris() {
    for (Debris& piece : dcb_Debris) piece = {};
    lastDebris = DEBRIS_MOST - 1;
}

Debris* dcb_AllocDebris() {
    lastDebris = (lastDebris + 1) % DEBRIS_MOST;
    Debris* piece = &dcb_Debris[lastDebris];
    ptl_StopEffectIfAny(piece->trail);
    *piece = {};
    return piece;
}

void dcb_TickDebris() {
    for (Debris& piece : dcb_Debris)
        if (piece.tick) piece.tick(&piece);
}

Angle dcb_RandomSpin(float lowDegrees, float highDegrees) {
    float drawn = static_cast<float>(math_Random() % 100) * 0.01f * highDegrees;
    return static_cast<Angle>(std::max(lowDegrees, drawn) * 11930464.0f);
}
