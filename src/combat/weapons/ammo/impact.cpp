#include "combat/weapons/ammo/impact.h"
#include "audio/game/sound.h"
#include "combat/rounds/rounds.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/weapons/ammo/ammodef.h"
#include "render/lights/lights.h"
#include "world/env/environment.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/particles/particles.h"
#include <algorithm>

static bool ShowsNothing(const Round* round) {
    if (!round) return false;
    bool drowned = std::max(round->pose.position.z, round->previous.position.z) <= envState.waterLevel;
    return round->ghost || (round->round_flags & AMMO_CLIP_WATER_EFFECT && drowned);
}

static void Flash(const AmmoDef& ammo, FixedVec position) {
    position.z += ammo.impact_light_radius / 2;
    LightHandle light =
        light_Create(position, ammo.impact_light_radius, static_cast<uint32_t>(ammo.impact_light_colour), LIGHT_FADING,
                     ammo.impact_light_ticks);
    light_SetFlags(light, LIGHT_LOW_CORONA, LIGHT_LOW_CORONA);
}

// Away from the surface, on the side that the round came from. Upwards from ground and water.
static FixedVec SprayDirection(const HitSegment* segment) {
    FixedVec normal = segment ? rounds_GetHitNormal(*segment) : FixedVec{};
    if (normal == FixedVec{}) return {0, 0, FIXED_ONE};
    return math_Dot(normal, segment->direction) > 0 ? -normal : normal;
}

void ammo_ImpactEffect(const AmmoDef* ammo, int tag, const Impact& impact) {
    if (!ammo || ShowsNothing(impact.round)) return;
    AmmoEffect effect = ammo_GetEffect(*ammo, tag >= EFFECT_TAGS ? TAG_OBJECT : tag);
    const HitSegment* hit = impact.segment;
    if (impact.flags & IMPACT_SOUND) snd_Play3DDelayed(effect.sound, impact.position, /*owner=*/nullptr);
    if (effect.particle && impact.flags & IMPACT_PARTICLES) {
        FixedVec direction = SprayDirection(hit);
        ptl_SpawnEffect({.stock_number = effect.particle, .owner = impact.owner, .position = impact.position},
                        &direction);
        if (ammo->impact_light_radius) Flash(*ammo, impact.position);
    }
    if (hit && hit->hit_dcb)
        glass_OnRoundHit(hit->hit_dcb, {hit->hit_subowner, hit->hit_ssubowner, hit->hit_material},
                         hit->At(hit->hit_distance), ammo->scar_type);
}

void ammo_Scorch(const AmmoDef& ammo, FixedVec at) {
    constexpr Fixed BURNS_BELOW = FIXED_ONE, GRENADE_SCORCH = 5 * FIXED_ONE / 2;
    if (at.z - polytrn_GetGroundHeight(at.x, at.y) >= BURNS_BELOW) return;
    // The kind's usual mark, half a metre wide, would be lost in the grass.
    bool grenade = ammo.scorch_id == SCORCH_CHARGE && ammo.kz_type != KZ_NONE;
    if (grenade)
        polytrn_AddScorchSized(at.x, at.y, ammo.scorch_id, GRENADE_SCORCH);
    else
        polytrn_AddScorchStub(at.x, at.y, ammo.scorch_id);
}
