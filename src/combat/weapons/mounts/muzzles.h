// Muzzles: where on a gun, a vehicle or a weapon in somebody's hand a shot and its effects come out.
// Safe without a device.
#pragma once
#include "world/objects/dcb/vehicledcb.h"
#include <string_view>

// A MuzzleTable has three userpoints for each of four barrels, and one more.
enum MuzzleKind { MUZZLE_AT_REST, MUZZLE_FIRING, MUZZLE_RECOIL, MUZZLE_KINDS };
inline constexpr int MUZZLE_OVERHEAT = 12;

int wpn_FindUserpointIndex(const GpmModel* model, std::string_view name);   // from 1; 0: none
void wpn_CompleteMuzzleTable(MuzzleTable table);                            // missing barrels repeat the first ones
int wpn_GetMuzzleIndex(const DCB* object, int barrel, int kind);            // 0 for what carries no gun
int wpn_GetMuzzleAt(const DCB* object, int entry);

// The registers that turn a gun's model and let its barrel glow: before it is drawn, or a point of it is asked for.
void wpn_SetGunRegisters(DCB* gun, Fixed partOfTick = FIXED_ONE);   // frames show it on its way

// A point of a model that stands where the object does. The angles are those of the part that carries it; `direction`,
// which may be null, gets the point's own. False: there is no such point, and nothing is written.
bool wpn_GetUserpointPose(FixedPose* out, FixedVec* direction, DCB* object, const GpmModel* model, int userpoint);

// The muzzle of an object's own weapon state, and of its second one. A null state is that one of the object; a
// userpoint of 0 is the one that the state has come to. Without a muzzle: the object's own pose.
void wpn_GetMuzzlePosition(FixedPose* out, FixedVec* direction, DCB* object, WeaponSlot* state, int userpoint = 0);
void wpn_GetMountMuzzlePosition(FixedPose* out, FixedVec* direction, DCB* object, WeaponSlot* state, int userpoint = 0);

// For effects: a userpoint of the weapon that somebody holds, or of the gun that they operate. In first person it is
// one of the model before the player's eyes.
struct MuzzlePlace {
    FixedVec position, direction;
};
MuzzlePlace sim_GetMuzzleTransform(DCB* owner, WeaponSlot* slot, int userpoint, bool firstPerson);
