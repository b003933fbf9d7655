// The small picture that lies beside a saved game: what the player sees at that moment, without HUD and menus.
// Called by the saving between two frames, when the save file is written.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

struct GTexRT;

void render_WriteSnapshotPCX(std::string_view fileName);   // whatever its extension, it becomes ".pcx"

// What a camera sees, without the player's weapon, into a target that is shown stretched to this height by width.
// Between two scenes; the frame's camera has to be built anew afterwards.
void render_DrawSmallView(GTexRT* target, const FixedPose& pose, Fixed fov, float aspect);
