// The picture of a scope that stands on the screen beside what the eye sees: a round window at the upper right, with a
// view of its own. Called by the frame after the world, inside its scene; the camera is built anew afterwards.
#pragma once

void render_DrawInsetScope(bool terrain, bool sky);
