// The real device without its drawing: everything is made, set and filled, but nothing is drawn, cleared, copied or
// shown. For measuring what the program itself does in a frame. While a MutedGpu lives, gpu_Open gives its adapters.
#pragma once
#include "platform/gpu/gpu.h"

class MutedGpu {
public:
    MutedGpu();
    ~MutedGpu();
    MutedGpu(const MutedGpu&) = delete;

    int framesLate = -1;   // from 0 on there are sight tests, which see nothing and tell so after as many frames
    int shown = 0;         // frames
    int targets = 0;       // how often another one was drawn into
};
