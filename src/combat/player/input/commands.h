// Player commands: what keys and buttons do to the soldier or the vehicle. The input modes "troop" and "tank" call
// these functions; the numbers of the commands stand in game/actions/actions.h.
// The game itself does not call player_RunAction.
#pragma once

struct ActionDef;
struct DCB;
struct WeaponSlot;

// Not 0: it was one of the player's commands, whatever came of it. `negate` asks for the other way.
int player_HandleCommand(int command, int value, int b, int c, int negate);

bool player_MayChooseWeapons();   // with the use key: at an armory, and anywhere before a match begins

bool player_HandleWeaponCommand(int command, int value, int b, int negate);   // the part about weapons and views

// Runs an action's own function once, outside the weapon's state machine. Without a slot: the generic one.
void player_RunAction(DCB* object, WeaponSlot* slot, ActionDef* action);

// What the fire button does while it is held; automatic weapons call it for each shot after the first.
void player_PullTrigger();

// The dead see themselves fall; then the page comes on which they choose where to return. Whoever is still firing until
// it has been up for a second has chosen nothing.
inline constexpr int FALL_VIEW_TICKS = 240;
bool player_HasJustDied();

void player_TickThrow();   // once a tick: a throw that was begun too early begins once the grenade is up

// 25 to 255, as the speed scale of the round. A tap throws with all their strength.
int player_GetThrowPower(int heldTicks);
