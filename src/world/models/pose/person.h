// Skeleton poses, how a person holds its body now: the legs by what it does, the upper body by what it does with its
// hands, turned to where it looks. The picture and the hits use the same pose, but for the nodding of who speaks over
// the radio. Needs no graphics device.
//
// Part 1 of a body is its waist: it and all that hangs on it are the upper body.
#pragma once
#include "world/models/gpm.h"
#include "world/objects/dcb/persondcb.h"

// Of a body's parts, those that are asked for one by one.
enum BodyPart { PART_CHEST = 2, PART_HEAD = 14 };

// In model space, where the person stands with its feet in the origin and faces forward. Space for MODEL_SUB_OBJECTS.
// False: it has no animation, and the parts lie as modelled.
bool person_PoseSubObjects(const PersonDcb& person, const RModel& level, Mat4* out);
bool person_PoseCollision(const PersonDcb& person, const CModel& model, Mat4* out);

// Players wear a body and a head of their own, each with all the parts: what the other one has is without size.
const CObject& person_GetPart(const PersonDcb& person, int part);
FixedVec person_GetPartCentre(const PersonDcb& person, const Mat4* posedCollision, int part);   // in the world

// How the body stands at this place: upright, but who lies or has fallen on a slope lies along it.
FixedPose person_GetBodyPose(const PersonDcb& person, FixedVec at);

// Where it stands, at the moment of the frame.
Mat4 person_GetPlace(const PersonDcb& person);
