#include "worldrender/particles/particles.h"

// PENDING: the particle definitions and the table of stock effects
bool ptl_IsReady() { return false; }
int ptl_FindStockEffect(std::string_view) { return 0; }

// PENDING: the particle manager and its effects
// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] ParticleEffect* ptl_SpawnEffect(const ParticleSpawnRequest&, const FixedVec*) { return nullptr; }
void ptl_StopEffectIfAny(ParticleEffect*) {}
