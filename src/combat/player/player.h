// The person that is played on this machine, as far as it is more than a person: the weapons it carries, which one is
// in hand and how it is held. The object itself is player_Local, its current slot player_Local->weapon.
//
// player_initPlayer once at mission start, when all objects are set up. Then every tick, after the commands of the
// tick: player_UpdateFrame, then player_ApplyInputBits (input/controls.h).
#pragma once
#include "combat/player/hands/carry.h"
#include "combat/weapons/slots/slots.h"
#include "game/role.h"
#include "world/objects/dcb/persondcb.h"

struct FixedPose;

inline constexpr int FIRST_WEAPON_SLOT = wpn_SlotNumber(3, 0);   // they begin with their rifle in hand

struct LocalPlayer {
    WeaponSlot* slots = nullptr;   // 780: a server's, or our own
    std::array<WeaponSlot, WEAPON_SLOTS> own_slots;
    LoadoutList loadout = {};

    // --- which weapon. What is in hand now is player_Slot; these say what was asked for.
    int selected = 0;                // slot number: comes to hand again after a death, or with new weapons
    WeaponSlot* asked = nullptr;     // comes up once the one in hand is down
    WeaponSlot* special = nullptr;   // the first with "QuickSwitch": the key for it takes it up
    WeaponSlot* saved = nullptr;     // ... in place of this one
    bool trigger_again = false;      // pulled while a shot was under way

    // --- how it is held
    WeaponSlot* animated = nullptr;   // whose pose the zoom moves; null: it has neither scope nor sights
    PoseTransition zoom, raise;
    GunPose offset;         // from the hip, as the zoom has it
    GunPose shown_offset;   // follows it within a few ticks, so that no gun jumps
    Carriage carriage;
    GunPose held, held_before;                // as the last two ticks left it, for the frames between them
    const WeaponDef* held_weapon = nullptr;   // whose poses they are: a new weapon does not glide from the old one's
    bool at_hip = true;
    bool zoomed = false, zoom_pending = false;   // the second becomes the first when the move ends
    bool zoomed_before_reload = false, zoomed_before_jump = false;
    bool zoomed_before_moving = false;   // a class with "AutoScope" raises the scope again when it stands still
    Angle elevation = 0;                 // of a weapon that takes the pitch upon itself
    int sights_dot = 1;                  // 0 to 2

    // --- other optics
    bool binoculars_asked = false, binoculars = false, binoculars_before = false;
    bool night_vision = false, zoom_dropped_for_night_vision = false;
    int night_vision_gain = 0;   // 0 to 4
    FixedVec sway;               // 2.22

    int flash = 0, hurt = 0, fade = 0;   // what wounds and messages do to the picture: 0 to 255, going by themselves

    const DCB* attacker = nullptr;        // who has hit them last, if anybody
    FixedVec hit_from;                    // ... and from where
    int hit_ticks = 0, wound_ticks = 0;   // for which a hit and a wound still belong together

    int throw_start = 0;        // tick, 0 = none
    bool throw_asked = false;   // the button is down, but the grenade is not up yet
    int drop_id = 0;            // of the last request to drop a weapon

    // For mission scripts; bit n stands for the weapons of category n, up to 9.
    uint32_t fired_categories = 0, blocked_categories = 0;
};
extern LocalPlayer player_State;

// Finds the player's object, makes it player_Local and gives it its name, class and weapons. False, with a line in
// the log: the mission has no object for this client, and cannot be played.
bool player_initPlayer(bool keepNetSlots);
PersonDcb* player_FindLocalObject();

// Weapons that are kept from one mission to the next: saved at its end, given back by player_initPlayer.
void player_SaveSlots();

void player_UpdateFrame();
// Whatever hurts player_Local tells them who it was, if anybody, and from where it came. A guest sees what meets them,
// and feels it only once the host says that it hurt: that may come before or after it.
void player_OnHitFeedback(const DCB* attacker, FixedVec source);
void player_FeelWound();   // blood and darkness before their eyes; a host's player by the above

// Where somebody's eyes are and what they look at: the view of the input modes "null" and "troop".
void player_EyeOrigin(const DCB* object, FixedPose* out);

// In hand; null: nothing, or nobody.
inline WeaponSlot* player_Slot() { return player_Local ? player_Local->weapon : nullptr; }
inline WeaponDef* player_Weapon() { return wpn_InHand(player_Local); }
