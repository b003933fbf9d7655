// What the actions of events and of scripts do to objects: kill, remove, move, send along a route, let follow. On the
// host. Null and free records are allowed: then nothing happens, and the answer is false. Group 0 has no members.
#pragma once

struct DCB;
struct MarkerDcb;

inline constexpr int ROUTE_POINT_NEAREST = -1;   // to whoever takes the route

bool order_Kill(DCB* object);                              // as if hit, but by nobody
bool order_Remove(DCB* object);                            // on all machines; never a player
bool order_MoveTo(DCB* object, const MarkerDcb* marker);   // and turns him as the marker is
bool order_TakeRoute(DCB* object, int route, int point);   // false: it has no AI record
bool order_Follow(DCB* object, DCB* leader);               // out of his seat, and behind him until told otherwise
bool order_Release(DCB* object);                           // out of his seat, and free of orders; false: he had none

void order_KillGroup(int group);
void order_RemoveGroup(int group);
void order_MoveGroup(int group, int markerKey);
void order_GroupTakeRoute(int group, int route, int point);
void order_GroupDoors(int group, bool open);

MarkerDcb* order_FindMarker(int key);   // the first effect marker with this key; null: none
void order_StartEffects(int key);       // of all that have it
void order_StartEffect(MarkerDcb* marker);
