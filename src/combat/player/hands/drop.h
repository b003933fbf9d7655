// Weapons that leave the local player's hands for the ground, and come back from there. The host makes the object.
#pragma once

struct DCB;

// As he dies. False: no request went out.
bool player_DropWeapon(DCB* player);
bool player_DropWeaponNow(DCB* player);
void player_CompleteDrop(int tag, int dropId);   // the host's answer: the weapon lies there, and leaves its slot

void player_SelectPickedUp(DCB* player, DCB* item);   // he is given its weapon, and takes it in hand
