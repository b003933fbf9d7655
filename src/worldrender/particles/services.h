// What the particle systems ask of the game: what is seen, and sounds. Without a device everything counts as seen.
// The game itself does not call ptl_CollideQuery and ptl_PlaySoundAt.
#pragma once
#include "core/math/floatmath.h"
#include <string_view>

struct CameraFrustum;
struct ParticleEffect;
struct SndTrigSet;

FixedVec ptl_ToWorld(Vec3 v);   // saturates: a definition can throw its particles beyond all that 16.16 holds

bool ptl_EffectCellsVisible(const ParticleEffect& effect);   // in the last view that was drawn
bool ptl_SphereInView(Vec3 centre, float radius);
// The frustum that the test above uses while another view than the frame's is drawn; null: the frame's again.
void ptl_SetViewFrustum(CameraFrustum* frustum);

// Particles never meet the world, which is why the COLLIDE flags and the collision sounds have no effect.
constexpr bool ptl_CollideQuery() { return false; }

SndTrigSet* ptl_FindSound(std::string_view name);
// Finds the set by its name when there is none yet, and returns it for the caller to keep.
SndTrigSet* ptl_PlaySoundAt(std::string_view name, SndTrigSet* set, Vec3 position);
