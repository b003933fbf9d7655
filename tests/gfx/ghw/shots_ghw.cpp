// What the hardware layer draws.
#include "gfx/ghw/ghw_scenes.h"

// Starts a real hardware layer before building the page and returns what the page shows, or a 1 by
// 1 picture when the layer isn't ok.
template <class P> static Picture Draw() {
    RealGhw layer;
    if (!layer.ok) return Picture(1, 1);
    P page;
    return page.Show();
}

SHOT(ghw_2d) { return Draw<Page2D>(); }
SHOT(ghw_blends) { return Draw<PageBlends>(); }
SHOT(ghw_formats) { return Draw<PageFormats>(); }
SHOT(ghw_picture_in_picture) { return Draw<PageInPage>(); }
SHOT(ghw_cube) { return Draw<PageCube>(); }
