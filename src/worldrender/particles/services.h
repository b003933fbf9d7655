// What the particle systems ask of the game: what is seen, and sounds. Without a device everything counts as seen.
// The game itself does not call ptl_CollideQuery and ptl_PlaySoundAt.
#pragma once
#include "core/math/floatmath.h"
#include <string_view>

struct CameraFrustum;
struct ParticleEffect;

FixedVec ptl_ToWorld(Vec3 v);   // saturates: a definition can throw its particles beyond all that 16.16 holds

bool ptl_EffectCellsVisible(const ParticleEffect& effect);   // in the last view that was drawn
bool ptl_SphereInView(Vec3 centre, float radius);
// The frustum that the test above uses while another view than the frame's is drawn; null: the frame's again.
void ptl_SetViewFrustum(CameraFrustum* frustum);

// Particles never meet the world, which is why the COLLIDE flags and the collision sounds have no effect.
constexpr bool ptl_CollideQuery() { return false; }

// A sound's number, as definitions outlive the banks of a mission. 0: no bank has it.
int ptl_FindSound(std::string_view name);
// Finds it by its name when the number is 0, and returns the number for the caller to keep.
int ptl_PlaySoundAt(std::string_view name, int id, Vec3 position);
