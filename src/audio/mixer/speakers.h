// Speaker layouts and the pan table: how much of a sound from each direction goes to each lane.
// Built at every restart, while the device is closed.
#pragma once
#include "audio/mixer/lanes.h"

inline constexpr int DIRECTIONS = 256;

struct PanTable {
    int outputs = 0;          // of the mixer; 0: the speaker mode is unknown
    Lanes rows[DIRECTIONS];   // a third of the gains: the mixer adds three rows
    Lanes omni;               // for sound from no direction
    Lanes music_left, music_right;
};
extern PanTable aud_PanTable;

// Modes 2 and 3 are stereo; 4 to 8 have so many speakers. Any other sets the outputs to 0 and leaves the rest.
void aud_BuildPanTable(int speakerMode);
