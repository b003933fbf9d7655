// Writes music banks in both formats; src/audio/music/stream.cpp draws them.
#pragma once
#include "audio/music/stream.h"
#include "samplefile.h"

struct PlannedSegment {
    std::string name;
    Pcm left, right;   // equally long, at 22,050 Hz
};

Bytes make_MusicBank(const std::vector<PlannedSegment>& segments, MusicFormat format);
