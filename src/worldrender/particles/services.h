// What the particle systems ask of the game: what is seen. Without a device everything counts as seen.
#pragma once
#include "core/math/floatmath.h"

struct CameraFrustum;
struct ParticleEffect;

FixedVec ptl_ToWorld(Vec3 v);   // saturates: a definition can throw its particles beyond all that 16.16 holds

bool ptl_EffectCellsVisible(const ParticleEffect& effect);   // in the last view that was drawn
bool ptl_SphereInView(Vec3 centre, float radius);
// The frustum that the test above uses while another view than the frame's is drawn; null: the frame's again.
void ptl_SetViewFrustum(CameraFrustum* frustum);
