// Light passes and coronas, how dynamic lights look: the passes that add them to the ground, and the glow round each
// lamp near by.
// The pictures that both are made of load with a mission (light_ClearAll).
#pragma once
#include "render/lights/lights.h"

void light_CreateDeviceObjects();
void light_ForgetDeviceObjects();   // at a mission's end, which destroys them with all other objects

// One light on a surface that is drawn next: `first` replaces what is there, the others add. Who draws asks for lights
// that are lit, light terrain and pass the owner filter. The second form, the ground's, wants the surface's colours in
// slot 1, at its first coordinates, and its normals in slot 8, at its second.
void light_SelectFixedFunctionPass(LightHandle light, bool first);
void light_SelectShaderPass(LightHandle light, bool first);

// While it lives, draws touch only the part of the screen that the light can reach. Not in sight: no need to draw.
class LightWindow {
public:
    explicit LightWindow(LightHandle light);
    ~LightWindow();
    LightWindow(const LightWindow&) = delete;
    bool inSight = false;
};

// After the world, inside its view. Lamps of rooms only while the room is seen.
void light_DrawCoronas(bool respectOwners);
