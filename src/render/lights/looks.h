// Light passes and coronas, how dynamic lights look: the passes that add them to the ground, and the glow round each
// lamp near by.
// The pictures that both are made of load with a mission (light_ClearAll).
// The game itself does not call light_SelectFixedFunctionPass and light_DrawAllCoronas.
#pragma once
#include "render/lights/lights.h"

struct GTexture;

void light_CreateDeviceObjects();
void light_FreeDeviceObjects();

// What effects read as "TexSpot2D", "TexDepthGradWrite" and "TexDepthGradTest"; null while there are no lights.
struct LightPictures {
    GTexture *spot = nullptr, *depthWrite = nullptr, *depthTest = nullptr;
};
const LightPictures& light_GetPictures();

// One light on a surface that is drawn next: `first` replaces what is there, the others add. Who draws asks for lights
// that are lit, light terrain and pass the owner filter. The second form, the ground's, wants the surface's colours in
// slot 1, at its first coordinates, and its normals in slot 8, at its second.
void light_SelectFixedFunctionPass(LightHandle light, bool first);
void light_SelectShaderPass(LightHandle light, bool first);

// For a surface's own shader that adds lights in the same pass. `lamp` takes the way to the light, in the axes of the
// ground's normal maps and as long as 0.5 where the light ends, and the normal: N.L, times the bell curve of
// "texlight2d". Both are reckoned, not looked up: three lookups more would double the cost on a software renderer.
// `topped` bends what is brighter than 0.7 below 1, in its own colour: sand under a lamp would burn out to white when
// the eye has got used to the dark.
inline constexpr char LIGHT_FUNCTIONS[] = R"(
float lamp(vec3 way, vec3 normal) {
    float far2 = max(dot(way, way), 1e-8);
    return 2.0 * max(dot(way, normal), 0.0) * inversesqrt(far2) * max(exp2(-23.08 * far2) - 0.0183, 0.0);
}
vec3 topped(vec3 seen) {
    float over = max(max(max(seen.r, seen.g), seen.b) - 0.7, 0.0);
    return seen * (1.0 - over * over / ((over + 0.3) * (over + 0.7)));
}
)";
struct LightConstants {
    float place[4];   // in the renderer's axes, and what the way is multiplied with
    float color[4];
};
LightConstants light_GetConstants(LightHandle light);

// While it lives, draws touch only the part of the screen that the light can reach. Not in sight: no need to draw.
class LightWindow {
public:
    explicit LightWindow(LightHandle light);
    ~LightWindow();
    LightWindow(const LightWindow&) = delete;
    bool inSight = false;
    float share = 0;   // of the view
};

// After the world, inside its view. Lamps of rooms only while the room is seen.
void light_DrawCoronas(bool respectOwners);
inline void light_DrawAllCoronas() { light_DrawCoronas(/*respectOwners=*/false); }
