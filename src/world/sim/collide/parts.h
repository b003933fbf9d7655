// Where the parts of an object's collision model are in the world. Houses and crates stand as modelled, doors turn
// with their faders, broken parts are gone. Drawing poses the same parts through sim_GetPartPose, so that what is
// seen is what is hit.
#pragma once
#include "render/models/gpm.h"
#include "world/objects/dcb/dcb.h"

// What a collision volume is for. All kinds but rooms are solid.
enum VolumeKind : uint32_t {
    VOLUME_SOLID = 0,
    VOLUME_FOOTPRINT = 1,   // solid, and part of what the model covers of the ground
    VOLUME_ROOM = 7,        // the air inside the room whose number is its collision object's
};

// The model that the object shows now: its husk once it is a wreck. Null: nothing to touch.
const GpmModel* sim_GetShownModel(const DCB* object);

// The object's stored world matrix, made when it is not current.
const FixedMatrix& sim_GetObjectMatrix(DCB* object);

// The part's own movement within the model (an open door's turn); false when it does not move.
bool sim_GetPartPose(const DCB* object, const CModel& model, int part, FixedMatrix* pose);
