// The panels of the game over a picture.
#include "core/memory.h"
#include "gfx/framedbox.h"
#include "gfx/ghw/ghw_scenes.h"
#include "support/support.h"

// Draws framed panels over a striped background and takes a picture of the page. The constructor
// starts the graphics layer and then builds the boxes' textures, Draw finds the boxes by name, and
// Show runs the page.
struct BoxPage : Page {
    BoxPage() : layer(1024, 768) {
        test_UseContent();
        box_BuildTextures(box_Create("stdbox"), "border.tga", "boxtile.tga", "monogram.tga", false);
        box_BuildTextures(box_Create("MrClippy"), "border3.tga", "", "", true);
        FramedBox* plain = box_Create("plain");
        box_BuildTextures(plain, "border.tga", "", "", false);
    }
    // This body runs before the member `layer` is destroyed, so the textures are released while
    // the graphics layer still exists.
    ~BoxPage() override { box_FreeAll(); }
    void Draw() override {
        for (int i = 0; i < 32; ++i) {
            uint32_t green = 0x50 + static_cast<uint32_t>(i % 2) * 0x30;
            // The fixed colour already has 0x40 in green, so ORing gives 0x50 for even stripes and
            // 0xC0 for odd ones.
            Ghw::SetColor(0xff000000 | green << 8 | 0x304050);
            Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL);
            Ghw::DrawQuad({0, 0, 1, 1}, {static_cast<float>(i * 32), 0, static_cast<float>(i * 32 + 32), 768});
        }
        box_Draw(box_Find("StdBox"), {40, 40, 520, 400}, 120, 1, 255);
        box_Draw(box_Find("stdbox"), {560, 40, 980, 240}, 0, 0.64f, 255);
        box_Draw(box_Find("stdbox"), {560, 260, 980, 400}, 0, 0.64f, 128);
        box_Draw(box_Find("MrClippy"), {40, 440, 520, 560}, 0, 1, 255);
        box_Draw(box_Find("MrClippy"), {40, 580, 300, 700}, 0, 0.64f, 255);
        box_Draw(box_Find("plain"), {560, 440, 980, 720}, 60, 2, 255);
    }
    RealGhw layer;
};

SHOT(boxes) {
    // The page's constructor allocates, so the memory system comes first.
    mem_Init();
    return BoxPage().Show();
}
