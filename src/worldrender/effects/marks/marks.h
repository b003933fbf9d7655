// Decals and scars: what hits leave on things.
//
// Decals are small squares on the surface that was hit: bullet marks, scorched spots. They lie on what one sees, which
// is finer than the shape that rounds hit; where it is smaller or more bent than a mark, there is none. The world has a
// ring of 256 of them, and so has each of up to 128 things that move or have moving parts: their marks go with the
// part. Scars lie on the very triangles of a building's model round the place of the hit: what remains of a broken
// pane. What breaks panes and chooses the marks of rounds is in glass.h.
//
//     scar_BuildDecalLists   with the other visible things of a view (render/visible)
//     scar_DrawDecals        in the view, after its solid things
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct CameraFrustum;
struct DCB;
struct GMaterial;

struct MarkHit {
    int part = -1;     // collision object of the model
    int face = -1;     // one of the part's
    int surface = 0;   // SurfaceType
};

// Kinds of marks by number, as ammunition and glass name them.
inline constexpr int MARK_SCORCH = 1, MARK_BULLET_HOLE = 18;
inline constexpr int MARK_TEXTURES = 28;
int scar_GetDecalType(int type);            // one of its textures, by chance; -1: there is no such kind
Fixed scar_GetDecalSize(int type);          // half the length of a side
GMaterial* scar_GetMaterial(int texture);   // null: the content has no such picture

void scar_AddDecal(DCB* object, const MarkHit& hit, FixedVec place, int type, bool turned);
// Wide: more of the triangles near by are marked. False: nothing could be marked there.
bool scar_AddModelScar(DCB* object, const MarkHit& hit, FixedVec place, int type, bool wide);
bool scar_HasScarAt(const DCB* object, FixedVec place);

void scar_BuildDecalLists(CameraFrustum* camera);
void scar_DrawDecals();                             // and the scars of what is visible
void scar_DrawObjectScars(DCB* object, int part);   // a wreck loses them instead

void scar_ForgetObject(DCB* object);
void scar_FreeObjectScars(DCB* object);
void scar_StartMission();
void scar_EndMission();
void scar_CreateTextures();   // with the mission's graphics
void scar_FreeTextures();
