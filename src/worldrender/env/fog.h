// Fog for what is drawn next. Called before every pass of the world: after the sky, after the reflection, and when a
// view begins. The colours themselves move with the tick (daytime.h).
#pragma once

// Under water: the water's own colour and murk. Grey: as heat-sensitive optics see it.
void env_ApplyFog(bool underwater, bool grey);
