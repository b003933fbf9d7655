// Particle effects as the rest of the game sees them: found by name, spawned, stopped.
// An effect that was not created is null, and every call accepts null.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct ParticleEffect;

enum ParticleSpawnFlag : uint32_t { SPAWN_HAS_DIRECTION = 0x2 };

struct ParticleSpawnRequest {
    uint32_t flags = 0;     // ParticleSpawnFlag
    int stock_number = 0;   // from 1; below that the name is used
    const char* name = nullptr;
    DCB* owner = nullptr;
    FixedVec position, direction;
};

bool ptl_IsReady();                               // false: no definitions are loaded, so no name can be found
int ptl_FindStockEffect(std::string_view name);   // its stock number, from 1; 0: none

// A `direction` that is given replaces the request's.
ParticleEffect* ptl_SpawnEffect(const ParticleSpawnRequest& request, const FixedVec* direction = nullptr);
void ptl_StopEffectIfAny(ParticleEffect* effect);   // it emits no more; its particles live to their end
