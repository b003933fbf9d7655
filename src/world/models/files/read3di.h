// Reads a ".3DI" model file into the records of gpm.h. Needs no graphics device: textures, effects and device
// buffers come later (models.h), so that a server reads the same models for their collision data.
#pragma once
#include "world/models/gpm.h"
#include <string_view>

inline constexpr uint32_t MODEL_VERSION = 0x103;   // the least; only the low 16 bits count

// False for a missing or unsound file, with a line in the log; `model` is then as before.
bool modelgpm_Read3DI(std::string_view fileName, GpmModel* model);
