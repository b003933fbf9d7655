// Explosions: blasts, knife thrusts and a medic's touch wait in a queue of 64, and are applied together after the
// rounds of the tick have flown. The ammunition's kill zone says whom an event reaches and what it does there.
#pragma once
#include "combat/weapons/ammo/ammodef.h"
#include <span>
#include <vector>

struct DCB;
struct GpmModel;
struct PersonDcb;

inline constexpr int EXPLOSIONS_MOST = 64;

struct ExplosionEvent {
    FixedPose pose;   // its heading is the middle of the pie slice
    KillZone kz_type = KZ_NONE;
    const AmmoDef* ammo = nullptr;
    DCB* owner = nullptr;    // may be null
    DCB* target = nullptr;   // what the round hit that queued it
    uint16_t weapon_stat = 0;
    float radius = 0;   // metres; 0: the ammunition's
};

// Null: the queue is full, and the event is dropped.
ExplosionEvent* rounds_QueueExplosion(const AmmoDef* ammo, const FixedPose& pose, DCB* owner, DCB* target,
                                      uint16_t weaponStat, FixedVec offset = {});
// For things that explode; null also on a client.
ExplosionEvent* rounds_QueueExplosionHost(const AmmoDef* ammo, FixedVec position, DCB* owner, uint16_t weaponStat,
                                          float radius);
// One blast of 5 m at each point of this name in the model; without such a point one of the object's own size.
void rounds_ExplodeAtPoints(const AmmoDef* ammo, DCB* object, const GpmModel* model, std::string_view point,
                            uint16_t weaponStat);
ExplosionEvent* rounds_AllocExplosion();
std::span<ExplosionEvent> rounds_GetExplosions();   // those that wait
void rounds_ResetExplosions();

void rounds_UpdateExplosions();   // once per world tick; also applies what is queued meanwhile
std::vector<PersonDcb*> rounds_FindTouched(const ExplosionEvent& event);   // by a medic's hand, if he reached out now

// What an event does to one object, `distance` from its sphere or box. They stand in areahits.cpp.
using AreaHit = void (*)(DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius);
void rounds_BlastHit(DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius);
void rounds_KnifeHit(DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius);
void rounds_MedicHit(DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius);
void rounds_NoAreaEffect(DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius);

int rounds_AreaDamageOf(const AmmoDef& ammo);   // 0 on a client
// Who answers for an event: its owner, or whoever destroyed the barrel or truck that owns it.
DCB* rounds_ResolveAttacker(DCB* owner);
