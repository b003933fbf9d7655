// Object creation: from a mission's records to a populated world. Both loaders end here.
#pragma once
#include "missions/load/records.h"

struct DCB;

// Fills the object from the record. False: this game has no such object, and the object stays free. With `texts` it
// takes its name from the mission's string table, which must be loaded before.
bool mission_CreateObject(DCB* object, const MissionObjectRecord& record, bool texts);
// The same for one that a server describes: it gets only what comes with its type, and stays free like that.
bool mission_TakeType(DCB* object, int type);
// What it still needs once its fields are filled, while the mission runs: models, bounds, animations, a weapon.
void mission_FinishObject(DCB* object);
// An object that joins the running mission, ready in every way: armed, moving, thinking. Null: this game has no such
// object, or its pool is full. The caller lets sim_BuildNearbyLists take it in, or waits for the next ticks.
DCB* mission_SpawnObject(const MissionObjectRecord& record);
// The same in a record of the caller's choice, and without what comes with the type.
bool mission_SpawnInto(DCB* object, const MissionObjectRecord& record);
// After a load: a line for each type that no item has, and one for objects in groups that do not exist.
void mission_ReportFaults(std::string_view fileName);

// What comes with an object of its type: guns on a truck, a crate on a shelf. With `running` they are set up at once,
// else with all others at mission start.
void mission_SpawnAttachments(DCB* object, bool running);
void mission_SpawnAllAttachments();   // at the end of a load

// Mission start, after the load and before mission_SetupAllObjects: loads the models of all types that are there and
// gives them to their objects.
void mission_LoadModels();
