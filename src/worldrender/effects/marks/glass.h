// Panes of buildings, and the marks that rounds leave. A building's model names the middle of each pane as a point;
// which names count, how large a break is and how it looks stands in a table of models (glass.cpp).
// Called by rounds for every hit on a thing, and by explosions for the buildings in their reach.
// Safe without a device.
#pragma once
#include "worldrender/effects/marks/marks.h"
#include <string_view>

// `type` is the mark that the ammunition leaves; 0: none, and no glass breaks either.
void glass_OnRoundHit(DCB* object, const MarkHit& hit, FixedVec place, int type);
int glass_HitSection(std::string_view section, DCB* object, const MarkHit& hit, FixedVec place,
                     int type);   // panes hit
void glass_OnBlast(DCB* object, FixedVec centre, Fixed radius, std::string_view section);
// What is left in the frames of panes that are gone, where no round has left it: they broke on another machine, or
// before somebody came or loaded. The panes of the part `breaks` are seen and heard to break now; 0: none.
void glass_MarkBroken(DCB* house, int breaks);

bool glass_RollEffect(std::string_view effect, bool blast);   // does chance want it?
