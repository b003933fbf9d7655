// Palms: trees of the class "palm" can be shot through at two places. What breaks off is an object of the class "psec"
// with the same model, which tumbles to the ground. The host counts the damage and tells the clients.
#pragma once
#include "core/math/fixed.h"

struct DCB;

inline constexpr int PALM_SECTION_ITEM = 900;

// Of DCB::break_state: a tree's states, then the kinds of pieces. Saves and peers carry the numbers.
enum PalmState {
    PALM_WHOLE = 0,
    PALM_STUMP = 1,
    PALM_TOPLESS = 2,
    PALM_PIECE_WHOLE = 16,   // trunk and crown
    PALM_PIECE_CROWN = 17,
    PALM_PIECE_TRUNK = 32,
};

void palm_EnableSections();   // at mission load
void palm_Initialise(DCB* tree);
void palm_OnEvent(DCB* tree, int code, int argument);
void palm_Break(DCB* tree, int part);
DCB* palm_SpawnSection(DCB* tree, int variant);   // null: no such item, or no space
FixedVec palm_HardpointPosition(DCB* tree, int index);

void psec_Move(DCB* piece);
// The matrix of all its model's parts, for a tree or a piece at this pose. Also hides the parts that it lacks.
FixedMatrix psec_Pose(DCB* object, const FixedPose& pose);
