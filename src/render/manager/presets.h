// Hardware rating and video presets: what this machine is worth, in thirteen answers, and the video options that follow
// from them.
#pragma once
#include "game/settings/settings.h"
#include "platform/desktop/window.h"

struct HardwareClass {
    bool cpuFast, cpuSlow, cpuMid;   // above 2980 MHz, or modern beside a card; below 1980; neither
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

// What a first start takes.
struct FirstChoice {
    int preset;         // VideoPreset
    DisplayMode mode;   // of the desktop's shape
};
// Speed: the card's, from Ghw::MeasureSpeed. Most: the pixels that there is space for, as in a window; the desktop's at
// most. A software renderer takes about as many pixels as 1280 x 720, and a card never less.
FirstChoice gfxmgr_ChooseFirst(const HardwareClass& hardware, double speed, DisplayMode desktop, double most);
