// One weapon of an AI vehicle: what its profile says of it, and the fields that the record has for it.
#pragma once
#include "vehicles/ai/combat/combat.h"
#include <span>

struct AiWeaponView {
    const AiWeapon& profile;
    int32_t& rounds;
    uint16_t& reload;
    FixedPose& offset;
    std::span<const GpmUserpoint* const> muzzles;

    bool IsReady() const { return rounds != 0 && reload >= profile.rate; }
    bool IsTurret() const { return profile.flags & WEAPON_TURRET; }
};

inline AiWeaponView ai_GetWeapon(AiVehicleRecord* r, int weapon) {
    auto muzzles = [](const GpmUserpoint* const* list, int count) {
        return std::span<const GpmUserpoint* const>(list, static_cast<size_t>(count));
    };
    if (weapon == WEAPON_SECONDARY)
        return {r->profile->secondary, r->secondary_rounds, r->secondary_reload, r->secondary_offset,
                muzzles(r->secondary_muzzles, r->secondary_muzzle_count)};
    return {r->profile->primary, r->primary_rounds, r->primary_reload, r->primary_offset,
            muzzles(r->primary_muzzles, r->primary_muzzle_count)};
}
