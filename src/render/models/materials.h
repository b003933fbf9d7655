// Model materials with a picture: the textures of their layers and the effect that draws them. Loaded with the model
// when there is a graphics device, and again after effects or texture settings have changed.
// Safe without a device.
#pragma once
#include "world/models/gpm.h"

void modelgpm_LoadMaterials(GpmModel* model);
void modelgpm_BindEffects();   // only that: after the effects were compiled anew
// Textures and effects of every model; `progress` is called after each.
void modelgpm_ReloadAllMaterials(void (*progress)());
void modelgpm_SetTextureQuality(int level);   // 0 quarter size to 3 full; for what is loaded next

GTexture* modelgpm_LoadLayerTexture(const MaterialLayer& layer);
// Squares of four texels, for what is missing.
GTexture* modelgpm_MakeCheckerTexture(int width, int height, int number);

// Which of the frame layers shows now.
int modelgpm_CurrentFrame(const GpmMaterial& material, uint32_t milliseconds);
