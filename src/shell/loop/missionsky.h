// What a mission's header says about water, fog, sun and clock, laid over the environment's files.
// Called by the mission's start and end.
#pragma once

void main_ApplyMissionEnvironment();   // after the environment's files are read, before the terrain starts

// With "mptodcontinuity" the time of day goes on over a restart, and from a host's mission to their next.
void main_KeepMissionClock();    // at a mission's end, while game_ExitReason says why
void main_StartMissionClock();   // the one that was kept, else the mission's
