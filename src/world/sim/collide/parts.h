// Collision parts: where the parts of an object's collision model are in the world. Houses and crates stand as
// modelled, doors turn with their faders, broken parts are gone. Drawing poses the same parts through sim_GetPartPose,
// so that what is seen is what is hit.
#pragma once
#include "world/models/gpm.h"
#include "world/objects/dcb/dcb.h"

// The model that the object shows now: its husk once it is a wreck. Null: nothing to touch.
const GpmModel* sim_GetShownModel(const DCB* object);

// The object's stored world matrix, made when it is not current.
const FixedMatrix& sim_GetObjectMatrix(DCB* object);

// The part's own movement within the model (an open door's turn); false when it does not move.
bool sim_GetPartPose(const DCB* object, const CModel& model, int part, FixedMatrix* pose);

// Where a userpoint of the object's model is, found by its name or, without one, by its number from 1.
bool sim_GetUserpointWorld(DCB* object, const char* name, int number, FixedVec* out);

// Does a point in the plane of a face lie on the face? All in the frame of the part that has it.
bool geo_PointInPolygon(FixedVec point, const CFace& face, const std::vector<CVertex>& vertices, const CObject& part);

FixedBox sim_BoxOf(FixedVec a, FixedVec b);   // the smallest that holds both
