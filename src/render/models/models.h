// The list of loaded models. A model is loaded once, at its first request, and lives until a mission's models are
// freed; items, weapons and the terrain keep pointers to it.
// Needs no graphics device: a server loads the same models for what can be hit and stood on.
#pragma once
#include "render/models/gpm.h"
#include <string_view>

// Any extension, or none, means ".3DI". Null: missing or damaged, and the list is as before.
GpmModel* modelgpm_GetModel(std::string_view name, bool* newlyLoaded = nullptr);
GpmModel* modelgpm_FindModel(std::string_view fileName);
void modelgpm_UnloadModel(std::string_view name);
void modelgpm_FreeAll();

// For the next load only; `clear` are the bits that the model loses.
uint32_t modelgpm_SetLoadFlags(uint32_t flags, uint32_t clear);

const GpmUserpoint* modelgpm_FindUserpointByName(const GpmModel* model, std::string_view name);

// Fills world_Services with what the world asks of models.
void modelgpm_Introduce();
