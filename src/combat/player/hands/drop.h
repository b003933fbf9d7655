// Weapons that leave the local player's hands for the ground, and come back from there. The host makes the object.
#pragma once

struct DCB;

// As he dies. False: no request went out.
bool player_DropWeapon(DCB* player);
bool player_DropWeaponNow(DCB* player);
void player_CompleteDrop(int tag, int dropId);   // the host's answer: the weapon lies there, and leaves its slot

// He is given the item's weapon. One that is handed to him he takes in hand, one that he walks over only when his hands
// are empty: nobody loses his rifle in the middle of a fight.
void player_SelectPickedUp(DCB* player, DCB* item);
void player_WalkOver(DCB* player, DCB* item);
