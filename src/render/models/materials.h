// Model materials with a picture: the textures of their layers and the effect that draws them. Loaded with the model
// when there is a graphics device, and again after effects or texture settings have changed.
// Safe without a device.
#pragma once
#include "world/models/gpm.h"

void modelgpm_ReloadMaterials(GpmModel* model);
void modelgpm_BindEffects();   // only that: after the effects were compiled anew
// Textures and effects of every model; `progress` is called after each.
void modelgpm_ReloadAllMaterials(void (*progress)());
// For what is loaded next. `level`: 0 quarter size to 3 full. At the two low ones `compression` says which colour
// layers are compressed as well: 0 both, 1 the second, 2 none.
void modelgpm_SetTextureQuality(int level, int compression);

GTexture* modelgpm_LoadLayerTexture(const MaterialLayer& layer);
// Squares of four texels, for what is missing.
GTexture* modelgpm_MakeCheckerTexture(int width, int height, int number);

// Which of the frame layers shows now.
int modelgpm_CurrentFrame(const GpmMaterial& material, uint32_t milliseconds);
