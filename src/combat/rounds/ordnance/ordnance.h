// Ordnance: rounds that move by the motion of their item, and the charges that some of them become.
//
//     "nade"                  a grenade: bounces, and explodes when its life is over
//     "schl", "clym", "vmne"  a satchel and two mines: they stay where they land, as objects of the class of that name
//     "aflr", "gflr"          flares, of aircraft and from the ground: decoys
//     "rckt"                  flies and hits as a bullet does, and turns to what its seeker finds
//
// The ammunition of all but the last needs the flag "useownmove".
#pragma once

struct DCB;

// Motions. Their object is a Round; for any other they do nothing.
void obj_GrenadeMotion(DCB* round);
void obj_ChargeMotion(DCB* round);
void obj_FlareMotion(DCB* round);
void obj_GuidedMotion(DCB* round);
bool rounds_IsFlare(const DCB* object);

// Event functions of placed charges. Each explodes once its health is below 1, the mines also by their sensors.
void obj_SatchelEvent(DCB* charge, int code, int argument);
void obj_ClaymoreEvent(DCB* charge, int code, int argument);
void obj_VehicleMineEvent(DCB* charge, int code, int argument);
