// Insertion points: the spawn points of the mission among which players choose, in the order of their numbers.
// Built at mission start, once the objects are set up.
#pragma once

struct DCB;
struct FixedVec;

void dcb_BuildInsertionPoints();
bool dcb_HasInsertionPoints();
int dcb_GetInsertionCount();
DCB* dcb_GetInsertionPoint(int n);               // counts from 1; null outside; an empty record once it is removed
int dcb_FindInsertionPoint(const DCB* object);   // counts from 0; -1: it is none
void dcb_GetInsertionDefaults(FixedVec* low, FixedVec* high);   // the box round them, zero without any
