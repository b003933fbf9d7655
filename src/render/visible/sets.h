// Visibility sets: what one view can see. Gathered before a view is drawn: the buildings, the other things (with the
// rounds in flight), the people, and the few largest occluders. Which rooms of which buildings show through their
// portals is worked out here too (portals.h); the drawing of the lists is in render/objects.
//     render_BuildVisibleSets      the main view, an inset scope, a snapshot
//     render_BuildReflectionSets   what the water mirrors
#pragma once
#include "core/math/fixed.h"
#include <cstdint>
#include <vector>

struct CameraFrustum;
struct DCB;

struct VisibleEntry {
    DCB* object;          // null once render_TOC has culled it
    Fixed screenRadius;   // pixels
    int screenX, screenY;
    Fixed depth;    // metres
    bool portals;   // a building with rooms that show through openings
};

inline constexpr Fixed TOO_SMALL = 0xC000;   // pixels of radius: up to here nothing is drawn

enum CullReason {
    CULLED_RANGE,
    CULLED_VIEW,
    CULLED_GROUND,
    CULLED_ROOM,
    CULLED_HIDDEN,
    CULLED_WALLS,   // by render_TOC
    CULLED_SMALL,
    CULLED_MIRROR,
    CULLED_OFF,
    CULLED_NO_MODEL,
    CULL_REASONS
};

struct VisibleSets {
    std::vector<VisibleEntry> buildings, objects, people;
};
extern VisibleSets render_Visible;

void render_BuildVisibleSets(CameraFrustum* camera);
void render_BuildReflectionSets(CameraFrustum* camera, bool all);

// True: the object hides behind an occluder, or lies outside every opening that shows the outside. The entry's object
// is then null. Not for what stands in a room.
bool render_TOC(VisibleEntry* entry);

// The bounding sphere in the object's own frame, from its model and scale.
void render_UpdateObjectBounds(DCB* object);
FixedVec render_GetBoundsCentre(const DCB* object);   // in the world

// Once a second for each view in "_render.txt": what it drew, and what it left out and why. On when a file of that name
// lies in the program's folder as a mission starts.
void render_OpenSetLog();
void render_LogSets(const char* view);
