// Shadows that people, vehicles and other things that move throw on the ground.
//
// Whoever throws one is a caster. In each frame the casters are ranked by how near and how central they are. The best
// 24 get a grid that lies on the ground below their shadow; the best 12 of them are drawn into a picture as the light
// sees them, and the grid darkens the ground where the picture is dark. The others show their item's blob, if it has
// one. The light is the sun's (or the moon's), or that of a lamp which outshines it near by.
//
//     shadow_StartMission    before the objects are set up, which registers them
//     shadow_RenderCasters   in each frame before the scene begins; the camera must be set anew after it
//     shadow_DrawReceivers   in every view of the world, after the ground
//
// The player's shadow setting decides: 0 no shadows, 1 to 4 larger pictures that are drawn more often.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>

struct DCB;

inline constexpr int SHADOW_CASTERS = 256;   // at once

enum ShadowKind {
    SHADOW_PICTURES,
    SHADOW_BLOBS,   // for everyone, straight below: what a machine without a graphics card has time for
};
void shadow_StartMission(int level, ShadowKind kind = SHADOW_PICTURES);
uint16_t shadow_AddCaster(DCB* object);   // a handle; 0: no shadows, or no slot is left
void shadow_ForgetCaster(const DCB* object);

void shadow_RenderCasters(const FixedPose& camera, bool enabled);
void shadow_DrawReceivers();

// Hooks of the graphics modules. Nothing is made at level 0.
void shadow_CreateTargets();
void shadow_DestroyTargets();
void shadow_CreateBuffers();
void shadow_ReleaseBuffers();
void shadow_RefillIndices();   // after a device reset: all buffers and pictures are empty
void shadow_LoadTextures();    // after the mission's models
void shadow_UnloadTextures();
