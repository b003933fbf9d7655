// Figures of what was heard, for changes that nobody can judge by ear: ./check sounds prints a line of them for each
// scene.
#pragma once
#include "support/sound.h"
#include <string>

// Where a recording comes back to something that it has played before.
struct SoundReturn {
    double seconds = 0;    // the shortest time after which a passage is heard again; 0: it is too short to tell
    double likeness = 0;   // 1: the very same
};

double sound_Loudness(const Recording& heard);   // LUFS: as loud as people find it, without the pauses
double sound_Swing(const Recording& heard);      // dB that its loudness goes up and down within three seconds
double sound_Tail(const Recording& heard);       // seconds from its loudest moment until it stays 40 dB below
SoundReturn sound_FindReturn(const Recording& heard);

std::string sound_MeterHead();
// `understood` is the share of its words that were understood; below 0: nobody listened for words.
std::string sound_MeterLine(const std::string& name, const Recording& heard, double understood = -1);
