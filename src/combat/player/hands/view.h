// The weapon as its owner sees it, and what others ask about the view: the renderer, the HUD, the camera.
#pragma once
#include "core/math/fixed.h"
#include <string>

struct DCB;
struct WeaponSlot;

// Questions about the weapon in hand; all false or 0 without one.
bool player_GetScopedZoom();          // one looks through a scope now
bool player_GetSightedZoom();         // ... over sights
bool player_IsViewThroughOptics();    // either
bool player_IsNoCardSwitchWeapon();   // the gun stays in view while the player aims
bool player_IsThermalWeapon();
bool player_IsMonitorWeapon();
bool player_IsInsetWeapon();
bool player_IsReloadingCardWeapon();
int player_GetScopeMag();                          // 1 without a scope
bool player_ShouldDrawWeapon(const DCB* object);   // as others see it

// Where a shot begins and where it goes.
void wpn_GetFireOrigin(FixedPose* out, DCB* object, const WeaponSlot* slot);
Angle player_GetElevationRange(const WeaponSlot* slot);   // of a weapon with AbsorbPitch, from its lowest pitch

struct FirstPersonWeapon {
    FixedMatrix matrix = {};   // of the model; its place is relative to the eyes
    FixedVec muzzle;           // in the world
    float aspect = 0.5625f;    // the picture's height by its width, as it was drawn last
};
extern FirstPersonWeapon player_Muzzle;
void player_HoldWeapon();              // once a tick, when all that moves the weapon has moved
void player_UpdateMuzzleTransform();   // for a frame
// For authors who look for a weapon's "pos" and "tpos".
std::string player_GunPoseText();
