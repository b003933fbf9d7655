// Draws the objects that a view shows (render/visible) into the render queue: buildings room by room, other things,
// people. For each it chooses the model (whole, husk), the level of detail, the light, and the way its parts are posed.
// Called by the world pass (render/frame), which flushes the queue.
#pragma once
#include "world/models/gpm.h"

struct DCB;

void render_DrawBuildingList();
void render_DrawObjectList();
// People on one side of the water plane. The crouched and lying ones may have a pass of their own first, in which the
// ground tints them; it must be flushed before the pass for everybody.
void render_DrawPersonList(bool farSide, bool crawlers);
// In the water's mirror nothing shows that lies below the surface.
bool render_IsCutByWater(const DCB* object);

// One object. Submit flags: render/queue/queue.h. `model` null: its own, or its husk.
void render_DrawObject(DCB* object, Fixed screenRadius, uint32_t flags, GpmModel* model);
int render_SelectLod(const GpmModel& model, Fixed screenRadius);   // 0 is the finest

// A destroyed object that fades into its next husk sets the registers that its models fade by. 1: all over.
float render_UpdateHuskFade(DCB* object);
