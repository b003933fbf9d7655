// Weapons that leave the local player's hands for the ground, and come back from there. The host makes the object.
#pragma once

struct DCB;

// As they die. False: no request went out.
bool player_DropWeapon(DCB* player);
bool player_DropWeaponNow(DCB* player);
void player_CompleteDrop(int tag, int dropId);   // the host's answer: the weapon lies there, and leaves its slot

// They are given the item's weapon. One that is handed to them they take in hand, one that they walk over only when
// their hands are empty: nobody loses their rifle in the middle of a fight.
void player_SelectPickedUp(DCB* player, DCB* item);
void player_WalkOver(DCB* player, DCB* item);
