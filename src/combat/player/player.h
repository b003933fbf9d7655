// The person that is played on this machine, as far as it is more than a person: what the keys ask for, which weapon
// is in hand and how it is held. The object itself is player_Local.
//
// player_initPlayer once at mission start, when all objects are set up. Then every tick, after the commands of the
// tick: player_UpdateFrame, then player_ApplyInputBits (controls.h).
#pragma once
#include "world/objects/rules.h"

struct DCB;
struct FixedPose;

// Finds the player's object, makes it player_Local and gives it its name, class and weapons. False, with a line in
// the log: the mission has no object for this client, and cannot be played.
bool player_initPlayer(bool keepNetSlots);
PersonDcb* player_FindLocalObject();

void player_UpdateFrame();

// Where somebody's eyes are and what they look at: the view of the input modes "null" and "troop".
void player_EyeOrigin(const DCB* object, FixedPose* out);
