// Hardware rating and video presets: what this machine is worth, in thirteen answers, and the video options that follow
// from them.
#pragma once
#include "game/settings/settings.h"
#include "platform/desktop/window.h"

struct HardwareClass {
    bool cpuFast, cpuSlow, cpuMid;   // above 2980 MHz, below 1980, neither
    bool vramLarge, vramSmall;       // above 120 MB, below 60
    bool ramSmall;                   // below 255 MB
    bool tnl;                        // transform and lighting in hardware
    bool shaders, shaders2;          // vertex and pixel shaders; pixel shaders 2.0 too
    bool fixedOnly;                  // none of the three
    bool ps11, ps14, ps20;
    bool software = false;   // no graphics card: the processor draws every pixel
};
HardwareClass gfxmgr_ClassifyHardware();
VideoOptions gfxmgr_PresetFor(const HardwareClass& hardware, int preset);   // VideoPreset
VideoOptions gfxmgr_RecommendedFor(const HardwareClass& hardware, int physicalMB);

// The picture of a first start has the desktop's shape. Modest, for a software renderer or a window: about as many
// pixels as 1280 x 720 at most.
DisplayMode gfxmgr_FirstMode(DisplayMode desktop, bool modest);
