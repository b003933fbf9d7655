// Every 3D model is drawn through this queue. Drawing code submits a model level with the places of its parts; the
// queue sorts what it was given and draws it with the materials' effects when a pass of the frame flushes a list.
//
//     RenderQueue::Reset();                          once a frame
//     RenderQueue::SetLighting(&light);              for each view
//     render_QueueModel(level, parts, nullptr, 0);   ... many
//     RenderQueue::Flush(QUEUE_OPAQUE);              ... in each pass
//     RenderQueue::EndFrame();
//
// What one object differs in (how much sun reaches it, a texture of its own) is in the draw state: push one, change
// it, submit, pop.
// Safe without a device.
// The game itself does not call SetMirrored.
#pragma once
#include "world/models/gpm.h"

// Submit flags.
enum SubmitFlag : uint32_t {
    SUBMIT_CLIPPED = 0x1,      // only what lies above the water; no skinned models
    SUBMIT_SUN_SHADOW = 0x2,   // as a shadow caster
    SUBMIT_LIGHT_SHADOW = 0x4,
    SUBMIT_FIRST_PASS = 0x8,
    SUBMIT_NO_DEPTH_TEST = 0x10,
    SUBMIT_UNDERWATER = 0x20,   // skinned: its translucent parts are drawn with what lies below the water
    SUBMIT_ROOMS = 0x40,        // all sub-objects but the first lie indoors
    SUBMIT_INDOORS = 0x80,
    SUBMIT_NO_GLOW = 0x100,
    SUBMIT_ON_GROUND = 0x200,   // takes on the ground's colour
};

enum QueueList {     // what Flush takes
    QUEUE_ALL = 0,   // opaque, below the water, above it
    QUEUE_OPAQUE = 1,
    QUEUE_ABOVE_WATER = 2,   // translucent
    QUEUE_BELOW_WATER = 3,
    QUEUE_GLOW = 4,
};

// How much each list holds at some moment.
struct QueueMark {
    int entries[4] = {};
};

// A view's light. Colours red, green, blue, alpha, half range: 0.5 is full daylight.
struct SceneLighting {
    bool on = false;
    float sun[4] = {};
    Vec3 direction;                            // the way the light travels; 0: none
    float sky[4] = {}, ambient[4] = {};        // outdoors, from above and from below
    float floor[4] = {}, ceiling[4] = {};      // in rooms, from below and from above
    float indoors[4] = {}, outdoors[4] = {};   // averages, worked out by SetLighting
};

enum DrawStateFlag : uint32_t { STATE_CLIPPED = 1, STATE_SUN_SHADOW = 2, STATE_LIGHT_SHADOW = 4 };
struct DrawState {
    float lightFactor = 1;     // how much of the sun reaches the object
    float lightTransfer = 0;   // how much daylight reaches a building's rooms
    uint32_t flags = 0;        // DrawStateFlag
    // For layers that are marked replaceable: what is seen, and the normal map.
    GTexture *replacement = nullptr, *normals = nullptr;
};
inline constexpr int DRAW_STATES = 32;
DrawState& render_PushState();   // a copy of the current one
void render_PopState();
DrawState& render_CurrentState();

// `parts`: one matrix a sub-object, element 15 being 0 where it is hidden. `world`: applied to them all, or null.
void render_QueueModel(RModel* level, const Mat4* parts, const Mat4* world, uint32_t submitFlags,
                       const uint16_t* value = nullptr);

extern uint32_t (*render_Clock)();   // milliseconds that animated materials and parts go by

struct QueueStats {
    int draws = 0, entries = 0, primitives = 0, vertices = 0, effects = 0, flushes = 0;
};

namespace RenderQueue {

void ReserveLists();   // with the device objects
void FreeLists();

void Reset();
void EndFrame();
QueueMark Mark();
void Flush(int list, const QueueMark& since = {});   // what was submitted before the mark goes on waiting
int GetStat(int index);   // of the last frame: 0 vertices, primitives, draws, entries, effects, 5 flushes

void SetLighting(const SceneLighting* lighting);   // null: darkness
void SetDepthMaskPlane(const float plane[4]);      // shadow targets: 0 to 1 from the near to the far side

// Of the view that is drawn.
void SetWaterHeight(float metres);         // sorts translucent parts into the two lists
void SetWaterMatrix(const Mat4& matrix);   // heights to a coordinate that is 0.5 at the water
void SetMirrored(bool mirrored);           // its triangles wind the other way
void SetCollectGlow(bool on);              // off in views that have no glow pass

void StepPaths();   // debugging: all models, all but the skinned ones, only the skinned ones

}   // namespace RenderQueue
