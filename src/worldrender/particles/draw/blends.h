// What the eight blend modes of particles mean to the device: stage setups and fog.
#pragma once

struct ParticleTexturePage;

void ptl_CreateMaterials(ParticleTexturePage* page);                  // after the shaders
void ptl_SelectPage(const ParticleTexturePage* page, bool thermal);   // null: plain colours
void ptl_FreeMaterials(ParticleTexturePage* page);
