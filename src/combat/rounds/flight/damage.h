// Damage of a round's hit: how much, to whom none, and the record of the hit that event functions read.
#pragma once
#include "core/math/fixed.h"

struct AmmoDef;
struct DCB;
struct HitSegment;
struct Round;

// The hit that is being applied.
struct DamageInfo {
    FixedVec velocity;   // of the round
    int32_t damage = 0;
    int32_t part = 0;   // model part or bone; with EVENT_KILLED from the host, the event's value
    DCB* owner = nullptr;
    DCB* target = nullptr;
};
DamageInfo* rounds_GetDamageInfo();
void rounds_FillDamageInfo(const Round* round, DamageInfo* info);   // all but damage, part and target
void rounds_ClearDamageInfo(DamageInfo* info);

enum DamageZone { ZONE_OTHER, ZONE_TORSO, ZONE_UPPER_LIMB, ZONE_LOWER_LIMB, ZONE_HEAD };
DamageZone rounds_GetDamageZone(int bone);

bool rounds_ApplyHitDamage(Round* round, DCB* target, const HitSegment& segment);   // true: the round stops
// 0 on a client. Marks a head shot, and slows the round by the body and its armour.
int rounds_ComputeHitDamage(Round* round, const AmmoDef& ammo, const DCB* owner, DCB* target,
                            const HitSegment& segment);
void rounds_ArmourSlowdown(Round* round, int density);

bool rounds_IsProtectedHit(const DCB* target, const DCB* attacker);   // friendly fire that must not hurt
void rounds_VehicleDamageShare(const DCB* vehicle, int* damage);      // a crew takes some off
