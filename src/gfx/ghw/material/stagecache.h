// The texture stage cache: what the device's texture stages were last told. Only materials and their stages use it.
#pragma once
#include "gfx/ghw/material/stages.h"

struct GhwStageCache {
    GhwBlend blend{};
    GhwStage stage[TEXTURE_STAGES] = {};
    int count = 0;               // stages in use
    bool force = false;          // send all next time
    uint8_t coordMode[8] = {};   // 0: unknown
    uint8_t overrideMode[TEXTURE_STAGES] = {}, overrideMatrix[TEXTURE_STAGES] = {};
};
extern GhwStageCache ghwStageCache;
