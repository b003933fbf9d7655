// Display formats: which colour and depth formats go together, which of them the adapter takes, and how it smooths.
#pragma once
#include "gfx/ghw/device/records.h"

struct GhwCombination {
    GpuFormat display, backBuffer, depth;
    int stencilBits;
    bool windowed;   // also usable in a window
};

struct GhwModeRequest {
    int adapter, width, height;
    bool windowed;
    int depthClass;   // GhwDepthClass; a window takes the desktop's
    int aa;           // 0 off, else the number of a mode found
    bool vsync;
};

namespace Ghw {

const char* ClassName(int depthClass);
std::vector<GhwCombination> CombinationsOf(int depthClass);   // in trying order; empty for an unknown class
bool TestCombination(int adapter, const GhwCombination& combination, bool windowed);

// Fills the anti-aliasing tables; the number of modes.
int CheckAAModes(int adapter, uint32_t format, bool windowed);

// Finds what the adapter takes and describes the device to make. 0, or a failure of this layer.
int ChooseMode(const GhwModeRequest& request, GpuPresentation* presentation, GhwCombination* found);

}   // namespace Ghw
