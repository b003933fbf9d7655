// What the eight blend modes of particles mean to the device: stage setups, fog, and the shaders that distort.
#pragma once
#include "core/math/floatmath.h"

struct ParticleTexturePage;

void ptl_CreateShaders();   // where the device has any
void ptl_CreateMaterials(ParticleTexturePage* page);
void ptl_SetDistortionConstants(const Mat4& viewToScene);
void ptl_SelectPage(const ParticleTexturePage* page, bool thermal);   // null: plain colours
void ptl_FreeMaterials(ParticleTexturePage* page);
void ptl_ReleaseShaders();
