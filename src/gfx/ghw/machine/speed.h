// How fast the adapter draws, measured once: a first start chooses by it.
#pragma once
#include "gfx/ghw/resource/target.h"

struct GMaterial;

namespace Ghw {

// Surfaces as the game's ground is, off-screen: four textures, combined and blended.
class SpeedTest {
public:
    static constexpr int SIDE = 1024;   // pixels
    SpeedTest();
    ~SpeedTest();
    SpeedTest(const SpeedTest&) = delete;
    bool Draw(int quads, int milliseconds);   // and wait until they are done; false: they are not

private:
    GTexture* texture_ = nullptr;
    GMaterial* material_ = nullptr;
    GTexRT* target_ = nullptr;
};

// In pixels a second, within 0.2 s. 0: the device draws nothing, or is slower than any card.
double MeasureSpeed();

}   // namespace Ghw
