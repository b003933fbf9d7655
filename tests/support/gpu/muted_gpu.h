// The real device without its drawing: everything is made, set and filled, but nothing is drawn, cleared, copied or
// shown. For measuring what the program itself does in a frame. While a MutedGpu lives, gpu_Open gives its adapters.
#pragma once
#include "platform/gpu/gpu.h"

class MutedGpu {
public:
    MutedGpu();
    ~MutedGpu();
    MutedGpu(const MutedGpu&) = delete;
};
