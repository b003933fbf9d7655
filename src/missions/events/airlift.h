// The airlift: mission events call it to fetch somebody. Two soldiers come for him, on foot or in a helicopter, and all
// leave the mission together. Up to eight pick-ups run at once.
#pragma once
#include <cstddef>

class ByteReader;
class ByteWriter;
struct DCB;

void airlift_Reset();         // at mission start
void airlift_EnableTypes();   // the items of escorts and helicopter, when the mission's events use them
// Who is fetched, and the effect marker by whose key the place is known. Without one of them, or with eight pick-ups
// running, nothing happens.
void airlift_CallEscorts(int unitSsn, int markerKey);
void airlift_CallHelicopter(int unitSsn, int markerKey);
void airlift_Tick();   // once per world tick
bool airlift_IsActive();
void airlift_ForgetObject(const DCB* gone);   // it is being removed

inline constexpr size_t AIRLIFT_STATE_SIZE = 416;   // in a saved game
void airlift_Save(ByteWriter* file);
void airlift_Restore(ByteReader* file);   // once the objects are there
