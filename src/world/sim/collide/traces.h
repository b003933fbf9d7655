// Traces, what the world answers about points and segments: what lies below, what stands in the way, which room this
// is.
// Called by soldiers, vehicles, the camera and rounds, at any time after the proximity lists are built.
// Terrain and objects together; the terrain alone is asked through ground.h.
#pragma once
#include "core/math/fixed.h"
#include "world/objects/dcb/dcb.h"
#include <cstdint>

// The height of the highest surface below a point, among static objects, vehicles and, unless the flag is set, the
// terrain. The point's own height when nothing is below it. `hit`, when given, is the object or null.
Fixed sim_TraceSegment(FixedVec point, const DCB* ignore, DCB** hit, bool noTerrain);
// The same among an object's nearby list only: what a soldier asks every tick.
Fixed sim_GroundBelow(const DCB* object, FixedVec point, DCB** hit);

// Moves `to` back to where the segment first meets the terrain or one of the object's nearby objects; that object.
DCB* geo_ClipSegmentToWorld(const DCB* object, FixedVec from, FixedVec* to);
DCB* geo_ClipSegmentToAll(const DCB* object, FixedVec from, FixedVec* to);   // where no list of what is nearby reaches

// A ray down from the object's position plus an offset. The height where it stops; the first form also records
// what it found as the object's support.
Fixed geo_RayCastFromObject(DCB* object, Fixed dx, Fixed dy, Fixed dz, Fixed length);
Fixed geo_RayCastNoSupport(DCB* object, Fixed dx, Fixed dy, Fixed dz, Fixed length);

// The mean ground height under a wreck or a piece of debris, less most of its lower half, and how it should lie.
Fixed sim_GroundUnderFourPoints(const DCB* object, Angle* pitch, Angle* roll);

// Which of the volumes that stop only vehicles a trace meets: bit n stands for VolumeKind n.
enum TraceKind : uint32_t {
    TRACE_PERSON = 0,
    TRACE_VEHICLE = 0x8,
    TRACE_VEHICLE_VK = 0x18,   // a vehicle whose item has "UseVK"
};
inline constexpr uint32_t TOUCHED_CONTACT = 0x800;   // a VOLUME_CONTACT: see DCB2_PART_CONTACT

// 1: the sphere touches a part of the object, and `push` moves it out. `flags` has a bit for each kind that it touched.
int sim_TraceModelParts(DCB* mover, FixedVec center, Fixed radius, DCB* object, FixedVec* push, uint32_t* flags,
                        TraceKind kind = TRACE_PERSON);

// Can a person at one point see another point? Buildings, vehicles and the terrain block.
int sim_TraceLineOfSight(const DCB* from, FixedVec eye, const DCB* target, FixedVec point);

// Rooms that hold a point.
struct RoomList {
    RoomRef rooms[4] = {};
    int count = 0;
};
RoomList sim_FindRoomsAt(FixedVec point);
void sim_AddRoomsAt(FixedVec point, Fixed radius, DCB* building, RoomList* list);

// Finds what an object stands on and settles it there. It looks down from `headroom` above the object.
void sim_UpdateSupport(DCB* object, Fixed headroom = FIXED_ONE);
