// The list of loaded models. A model is loaded once, at its first request, and lives until a mission's models are
// freed; items, weapons and the terrain keep pointers to it.
// Needs no graphics device: a server loads the same models for what can be hit and stood on.
#pragma once
#include "world/models/gpm.h"
#include <functional>
#include <string_view>

// Any extension, or none, means ".3DI". Null: missing or damaged, and the list is as before.
GpmModel* modelgpm_GetModel(std::string_view name, bool* newlyLoaded = nullptr);
GpmModel* modelgpm_FindModel(std::string_view fileName);
void modelgpm_UnloadModel(std::string_view name);
void modelgpm_FreeAll();

// For the next load only; `clear` are the bits that the model loses.
uint32_t modelgpm_SetLoadFlags(uint32_t flags, uint32_t clear);

void modelgpm_ForEach(const std::function<void(GpmModel&)>& f);   // the newest first

// Userpoints are numbered from 1. Null or 0: there is no such point, or no model.
const GpmUserpoint* modelgpm_GetUserpoint(const GpmModel* model, int number);
const GpmUserpoint* modelgpm_FindUserpointByName(const GpmModel* model, std::string_view name);
int modelgpm_FindUserpointNumber(const GpmModel* model, std::string_view name);

// One number for each model that counts, the newest first: servers compare them with their clients'.
void modelgpm_BuildChecksumList();
void modelgpm_GetChecksumList(const int32_t** list, int* count);   // either may be null
void modelgpm_FreeChecksumList();
GpmModel* modelgpm_ExcludeFromChecksums(GpmModel* model);   // what only decorates the ground
