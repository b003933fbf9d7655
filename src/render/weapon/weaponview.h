// The weapon before the player's own eyes, and what its scope lays over the picture. Where the gun is held, and
// whether one looks through its scope, combat/player/hands decides.
// The frame draws it first, nearer than all of the world, so that no wall cuts through it. Its fire comes after the
// world, which shines through.
#pragma once

void player_DrawWeaponView();                // nothing for the dead; whether one sees a gun at all, the frame decides
void player_DrawWeaponFire();                // after the world
void player_DrawWeaponModel(float scaleY);   // without these questions, for other views: as render_SendCamera
bool player_DrawAmmoHud();                   // the scope's own pictures; false: the weapon has none
void player_FreeAmmoHud();                   // with the mission's graphics
