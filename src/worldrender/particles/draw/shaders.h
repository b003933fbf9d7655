// The particles' shaders and their constants. They live as long as the texture pages.
#pragma once
#include "core/math/floatmath.h"
#include "platform/gpu/gpu_shaders.h"

// All are null on a device without shaders.
struct ParticleShaders {
    GpuShaderRef plain_vertex;   // does what the fixed function does, so no page binds it at present
    // The scene's copy, looked up a little to the side that the page's normal map says.
    GpuShaderRef distort_vertex, distort_pixel;
};
extern ParticleShaders ptl_Shaders;

void ptl_CreateShaders();
void ptl_SetViewConstants();   // from the device's camera and fog
void ptl_SetDistortionConstants(const Mat4& viewToScene);
void ptl_ReleaseShaders();
