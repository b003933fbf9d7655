// How the kinds of objects are posed and drawn. Items name a kind with render_function, model levels carry one too:
// "bone" people, "bldg" houses, "door", "tree", "gnrc" things that stand as modelled, "chel", "cveh", "cpln" vehicles.
// Each kind is a row of transformtable.cpp.
#pragma once
#include "world/models/gpm.h"

struct DCB;

inline constexpr uint32_t DRAW_WITH_WEAPON = 0x10000000;   // a submit flag of people: what they hold is drawn too

// Buildings: bit k set hides sub-object k. Set by the list drawing for each building.
extern uint32_t render_HiddenRooms;

// Where an object is drawn: between its last two ticks, unless something keeps its matrix.
Mat4 render_GetPlace(const DCB* object);

// One matrix a sub-object: the same for all, the broken-off ones hidden, doors turned as they are hit. Callers hide
// more or move single parts, then queue them. Good until the next call.
Mat4* render_StandParts(const RModel& level, const DCB* object);
inline void render_HidePart(Mat4* parts, int part) { parts[part].m[3][3] = 0; }

int render_DrawStanding(RModel* level, uint32_t flags, DCB* object, int levelIndex);
int render_DrawTree(RModel* level, uint32_t flags, DCB* object, int levelIndex);   // it leans below a helicopter
int render_DrawTracer(RModel* level, uint32_t flags, DCB* object, int lod);
int render_DrawBuilding(RModel* level, uint32_t flags, DCB* object, int levelIndex);
int render_DrawPerson(RModel* level, uint32_t flags, DCB* object, int levelIndex);
