// Dynamic lights: muzzle flashes, lamps of models, fires. One table holds them all; whoever makes one keeps its handle,
// moves it and relights it. A handle is 0x8000 with the slot's number; 0 is no light, and every operation ignores it.
// A freed slot goes to the next light, so a handle must not outlive its light.
//
// light_ClearAll when a mission's graphics load, light_Tick once a tick, light_BeginFrame for every view of the world,
// light_EndFrame after the main one. The render queue and the ground ask which lights touch what they draw.
// Safe without a device.
// The game itself does not call light_CreateProjected, light_EnableFilteredLights and light_DisableEnabledLights.
#pragma once
#include "core/math/floatmath.h"
#include <span>

struct ColorSource;
struct DCB;
struct GpuLight;

using LightHandle = uint16_t;
inline constexpr int MAX_LIGHTS = 4096;
inline constexpr int FIRST_HARDWARE_LIGHT = 6;   // the device's number of slot 0; those below belong to others

enum LightMode {
    LIGHT_STEADY = 1,       // until it is freed, or its ticks run out
    LIGHT_FADING = 2,       // fades over its ticks, then is gone
    LIGHT_EACH_FRAME = 3,   // dark after each frame until it is lit again
    LIGHT_FLASH = 4,        // full until the frame's end, then as the next
    LIGHT_FADE_AND_KEEP = 5,
};
enum LightFlag : uint32_t {
    LIGHT_IN_USE = 0x1,
    LIGHT_DARK = 0x2,
    LIGHT_LOW_CORONA = 0x100,
    LIGHT_NO_CORONA = 0x200,
    LIGHT_NOT_ON_TERRAIN = 0x400,
    LIGHT_NOT_ON_MODELS = 0x800,
    LIGHT_PROJECTED = 0x10000,
};

struct DynLight {
    uint32_t flags = 0;             // LightFlag; the low half is 0 in a free slot
    FixedVec position, low, high;   // of its box
    Fixed radius = 0;
    Vec3 color;   // 0 to 1
    float intensity = 1;
    int mode = 0, ticksLeft = 0, duration = 0;
    const ColorSource* source = nullptr;   // multiplies the colour
    DCB* owner = nullptr;
    int ownerPart = 0;   // a building's room, or a part of an object
    Mat4 projection{};   // of projected lights
    Vec3 direction;
    float near = 0, far = 0;
    int target = -1;
    bool Lit() const { return flags & 0xffff && !(flags & LIGHT_DARK); }
};
const DynLight* light_Get(LightHandle light);   // null for none and for a free slot
int light_UsedCount();                          // slots from here on are free

// Colours 0x00RRGGBB. 0: the table is full, or a machine without lights.
LightHandle light_Create(FixedVec position, Fixed radius, uint32_t color, int mode, int ticks);
LightHandle light_CreateProjected(FixedVec position, Fixed near, Fixed radius, const Mat4& projection, Vec3 direction,
                                  uint32_t color, int mode, int ticks);
void light_Free(LightHandle light);
void light_ClearAll();
void light_Reset();   // the table only, for a new ground
void light_Release();

void light_SetPosition(LightHandle light, FixedVec position);
void light_SetFlags(LightHandle light, uint32_t value, uint32_t mask);
void light_SetIntensity(LightHandle light, float intensity);
void light_SetLifetime(LightHandle light, int mode, int ticks);
void light_SetOwner(LightHandle light, DCB* owner, int part);
void light_SetColorSource(LightHandle light, const ColorSource* source);
bool light_LightsTerrain(LightHandle light);
bool light_LightsShaderObjects(LightHandle light);
bool light_IsProjected(LightHandle light);

void light_Tick();
void light_BeginFrame();
void light_EndFrame();

// Lights of rooms and parts shine only there: set before asking about one object's lights, null afterwards.
void light_SetOwnerFilter(const DCB* object, int part);
void light_SetOwnerPart(int part);   // of the same object: the next room
void light_SetSecondaryOwnerFilter(const DCB* object, int part);
bool light_PassesOwnerFilter(LightHandle light);

// The lit lights that touch a box, the nearest to its middle first. Good until the next query.
std::span<const LightHandle> light_FindInBox(FixedVec low, FixedVec high, int most);
std::span<const LightHandle> light_GetCandidates();   // all that the last query found

struct LightShaderParams {
    float position[4];   // and 1 / radius
    float color[4];
    float attenuation[4];   // by distance: constant, linear, squared, 1
};
// False: free, dark, or black as a lantern by day, which is not worth a pass.
bool light_GetShaderParams(LightHandle light, LightShaderParams* out);
bool light_GetProjectedParams(LightHandle light, LightShaderParams* out, Mat4* texture, float plane[4], int* target);

// Lights for the device's own lighting: at most four are on for what is drawn next.
void light_ChooseHardwareLights(FixedVec low, FixedVec high);
bool light_FillHardwareLight(int slot, GpuLight* out);
void light_SetHardwareLights();
int light_EnableHardwareLight(LightHandle light);   // its place among those that are on
int light_EnableFilteredLights();
void light_DisableEnabledLights();
void light_DisableAllHardwareLights();

void light_SetFlickerRegister(FixedVec position);   // before a colour source there is evaluated
Vec3 light_GetEnvironmentColor();                   // what the ground multiplies with
void light_SetColorScale(uint32_t color);           // 0x404040 changes nothing
void light_SetDisabled(bool off);
bool light_IsDisabled();
int light_GetFrame();

// The mission's four switches, 0 or 0x10000; saves keep them.
void light_SetSwitch(int index, bool on);
void light_GetSwitches(int32_t out[4]);
void light_SetSwitches(const int32_t values[4]);
