// Dynamic lights in the device's own lighting, for what is drawn without shaders of ours.
#include "gfx/ghw/device/device.h"
#include "render/lights/table.h"
#include <algorithm>

static constexpr size_t MOST_LIT = 4;

static void Switch(LightHandle light, bool on) {
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->LightEnable(FIRST_HARDWARE_LIGHT + (light & 0x7fff), on);
}

bool light_FillHardwareLight(int slot, GpuLight* out) {
    const DynLight* l = slot >= 0 && slot < MAX_LIGHTS ? &lightTable.slots[static_cast<size_t>(slot)] : nullptr;
    if (!l || !l->Lit()) return false;
    Vec3 c = light_ColorNow(*l) * 1.5f;
    *out = {};
    out->type = LIGHT_POINT;
    out->diffuse = {c.x, c.y, c.z, 0};
    out->position = math_FixedToFloatVec(l->position);
    out->attenuation0 = 1;
    out->attenuation2 = light_Falloff(*l, &out->range);
    return true;
}

void light_SetHardwareLights() {
    GpuDevice* gpu = Ghw::GetDevice();
    GpuLight filled;
    for (int i = 0; gpu && i < lightTable.used; ++i)
        if (light_FillHardwareLight(i, &filled)) gpu->SetLight(FIRST_HARDWARE_LIGHT + i, filled);
}

int light_EnableHardwareLight(LightHandle light) {
    Switch(light, /*on=*/true);
    auto& on = lightTable.enabled;
    auto at = std::find(on.begin(), on.end(), light);
    if (at == on.end()) at = on.insert(at, light);
    return static_cast<int>(at - on.begin());
}

void light_DisableEnabledLights() {
    for (LightHandle light : lightTable.enabled) Switch(light, /*on=*/false);
    lightTable.enabled.clear();
    lightTable.candidates.clear();
}

void light_DisableAllHardwareLights() {
    for (LightHandle light : lightTable.enabled) Switch(light, /*on=*/false);
    lightTable.enabled.clear();
}

// Only lights that this module switched on can be on, so only those are switched off.
void light_ChooseHardwareLights(FixedVec low, FixedVec high) {
    lightTable.candidates.clear();
    if (lightTable.off) return;
    light_DisableAllHardwareLights();
    light_Gather(low, high, 63);
    size_t count = std::min(lightTable.candidates.size(), MOST_LIT);
    for (size_t i = 0; i < count; ++i) light_EnableHardwareLight(lightTable.candidates[i]);
}

int light_EnableFilteredLights() {
    size_t lit = 0;
    for (LightHandle light : lightTable.candidates) {
        if (lit < MOST_LIT && light_PassesOwnerFilter(light)) {
            light_EnableHardwareLight(light);
            ++lit;
            continue;
        }
        Switch(light, /*on=*/false);
        std::erase(lightTable.enabled, light);
    }
    return 1;
}
