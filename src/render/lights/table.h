// The table of dynamic lights, for the files of this folder.
#pragma once
#include "render/lights/lights.h"
#include <vector>

struct LightTable {
    std::vector<DynLight> slots = std::vector<DynLight>(MAX_LIGHTS);
    int used = 0;   // one past the last slot in use
    bool off = false;
    int frame = 0;
    Vec3 environment{1, 1, 1}, colorScale{1, 1, 1};
    int32_t switches[4] = {FIXED_ONE, FIXED_ONE, FIXED_ONE, FIXED_ONE};
    int night = -1;   // what the lanterns were last switched for
    struct Filter {
        const DCB* object = nullptr;
        int part = 0;
    } primary, secondary;
    std::vector<LightHandle> candidates;   // of the last query
    std::vector<LightHandle> enabled;      // on in the device
};
extern LightTable lightTable;

DynLight* light_Slot(LightHandle light);                       // null for a wrong handle
void light_Gather(FixedVec low, FixedVec high, size_t most);   // fills the candidates
Vec3 light_ColorNow(const DynLight& light);
float light_Falloff(const DynLight& light, float* range);
