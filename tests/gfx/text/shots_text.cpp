// Texts in every font.
#include "gfx/text/text_scenes.h"

// Each shot opens a layer of the page's size and returns what its scene shows there.
SHOT(text_briefing) {
    RealGhw ghw(TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT);
    // The cap has to be set before the page makes its textures.
    Ghw::device.quirks.textureSizeCap = 256;   // 4 x 3 tiles
    return BriefingPage().Show();
}

SHOT(text_fonts) {
    RealGhw ghw(TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT);
    return FontSheet().Show(0xFF202830);
}
