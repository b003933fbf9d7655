// What an object's category adds to its record in a saved game, and does when it comes back. The table of their names
// stands in world/objects/classes/classes.cpp.
#pragma once

struct DCB;
struct SaveObjectRecord;

int save_Powerup(DCB* object, SaveObjectRecord* record, int mode);
int save_Helicopter(DCB* object, SaveObjectRecord* record, int mode);
int save_Gun(DCB* object, SaveObjectRecord* record, int mode);
int save_Explosive(DCB* object, SaveObjectRecord* record, int mode);
int save_Marker(DCB* object, SaveObjectRecord* record, int mode);
