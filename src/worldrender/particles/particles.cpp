#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"

StockEffects ptl_Stock;

// PENDING: the particle definitions and the table of stock effects
bool ptl_IsReady() { return false; }
int ptl_FindStockEffect(std::string_view) { return 0; }

// PENDING: the particle manager and its effects
// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] EffectHandle ptl_SpawnEffect(const ParticleSpawnRequest&, const FixedVec*) { return {}; }
EffectHandle ptl_SpawnStockEffect(DCB*, const FixedVec*, FixedVec, int) { return {}; }
EffectHandle ptl_SpawnStockEffectAt(DCB*, const FixedVec*, Fixed, Fixed, Fixed, int) { return {}; }
int ptl_SpawnAtUserpoints(DCB*, const GpmModel*, uint16_t, int, std::span<EffectHandle>) { return 0; }
void ptl_ClearHandle(EffectHandle, void*) {}
bool ptl_IsEffectLive(EffectHandle) { return false; }
void ptl_MoveEffect(EffectHandle, const FixedVec*, const FixedVec*, Fixed, Fixed) {}
void ptl_EmitAt(EffectHandle, FixedVec) {}
void ptl_SetEffectCallback(EffectHandle, EffectCallback, void*) {}
void ptl_StopEffect(EffectHandle) {}
void ptl_KillEffect(EffectHandle) {}
void ptl_UpdateObjectEffect(DCB*) {}
void ptl_DetachObjectEffect(DCB*) {}
void ptl_StopStockEffect(const DCB*, int) {}
void ptl_ForgetObject(const DCB*) {}
