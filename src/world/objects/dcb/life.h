// The life of an object: from its item or a template, through set-up, to removal.
// The game itself does not call obj_CreatePersonFromTemplate, obj_CreateVehicleFromTemplate and dcb_FindParentOfClass.
#pragma once
#include "world/objects/dcb/dcb.h"

struct PersonDcb;
struct VehicleDcb;

// Takes over what the item of item_index gives (definition, models, motion and event functions) and runs the
// class's initialiser. The two-argument form sets the item index first.
void itm_BindObject(DCB* object);
void itm_BindObject(DCB* object, int itemIndex);

// Copies the template into a free record of the pool that its item's kind belongs to; null when that is full.
// What follows is the caller's: mission_SetupObject and, for most, the class's initialiser.
DCB* dcb_SpawnFromTemplate(const DCB& from);
PersonDcb* obj_CreatePersonFromTemplate(const PersonDcb& from);
VehicleDcb* obj_CreateVehicleFromTemplate(const VehicleDcb& from);

// Whatever an object needs once it has its item and place: bounds, matrix, start values, shadow, face.
void mission_SetupObject(DCB* object);
void dcb_SetBounds(DCB* object);   // of these only its middle and its radii, from its models
void mission_SetupAllObjects();    // at mission start
void dcb_TakeFace(DCB* person);    // the one of their looks; again whenever these change

// Removes an object: out of its group, its seats and hands emptied, its effects and AI records released.
void dcb_KillObject(DCB* object);
void dcb_DetachRiders(DCB* object);          // people who stand on it, or on its guns, do so no longer
void dcb_ForgetRenderEffects(DCB* object);   // scars and shadows
void dcb_SetHidden(DCB* object, bool hidden);

int dcb_GetMaxHealth(const DCB* object);   // the local player's is doubled or halved by the difficulty
void dcb_TopUpHealth(DCB* object);         // raises it to the maximum
void dcb_SetFullHealth(DCB* object);       // the maximum, and its item's armour

// The first ancestor whose item belongs to the class, at most 19 steps up. Starts at the object itself when
// `first` is set.
DCB* dcb_FindParentOfClass(DCB* object, const char* classTag, bool first);

void dcb_BreakPart(DCB* object, int part, FixedVec direction, FixedVec point);

// Carrying.
void dcb_AttachCarried(DCB* carrier, DCB* object);
void dcb_DropCarried(DCB* carrier);
void dcb_ResetToSpawnPosition(DCB* object);

// A mission event's setting for one object's AI: an AiSetting as mission files have it, with its two values.
void dcb_ApplyAiSetting(int setting, int b, int c, DCB* object);

// Hits and ends.
enum HitKind { HIT_ROUND = 0, HIT_BLAST = 1, HIT_KNIFE = 2, HIT_DROWNED = 5 };
enum BlastFall { FALL_THROWN = 2, FALL_COLLAPSES = 3, FALL_SLASHED = 4 };
// The animation state in which a person dies. A round: `index` is the bone, `variant` the quarter that it came from
// (person_GetHitQuarter). A blast or a knife: `index` is the quarter, and a blast's `variant` a BlastFall.
int dcb_PickAnimation(const DCB* object, int kind, int index, int variant);
// A round's push on a vehicle; other objects stay where they are.
void dcb_PushAt(DCB* object, FixedVec direction, FixedVec point, Fixed massFactor);
void dcb_StartDefParticles(DCB* object);   // its item's own effect, at the points the item names

// The event function of the class "tree". Blasts know trees by it, and leave their place in `blast_from`.
void obj_TreeEvent(DCB* tree, int code, int argument);
