// Menus on the real device: what is drawn where, what comes back after a flush, and damaged files.
#include "core/input/keyboard.h"
#include "gfx/ghw/ghw_scenes.h"
#include "heard.h"
#include "menu/cache/caches.h"
#include "menu/cache/formats.h"
#include "platform/gpu/gpu_pixels.h"
#include <fstream>

// Draws menus on a real device, reads the finished picture back and compares single pixels, then
// feeds the same menu code damaged pages, templates and image files. MenuPage lets the global menu
// be shown as a page, and At reads one pixel of the result. Tests that draw create the device
// before the menu that uses it; the last test creates no device.
struct MenuPage : Page {
    void Draw() override { mnu_Menu->Draw(); }
};

static uint32_t At(const Picture& picture, int x, int y) {
    // The mask drops alpha and the two lowest bits of red, green and blue, so colours that differ
    // only there compare equal: 0xFF026202 becomes 0x006000.
    return picture.pixels[static_cast<size_t>(y * picture.width + x)] & 0xFCFCFC;
}

TEST(MenuPictures, EverythingIsDrawnInPlaceAndComesBackAfterAFlush) {
    RealGhw device(400, 300);
    ASSERT_TRUE(device.ok);
    TestMenu menu(400, 300);
    test_WritePng("strip.png", 8, 16, [](int, int y) { return y < 8 ? 0xFF620202 : 0xFF026202; });
    // With HEIGHT=8 the 16 rows of strip.png make two frames, and state 1 picks the lower, green
    // one. Without a height the last window shows both halves, red above green.
    menu.Open("S", test_EveryWindow(5) +
                       test_Window("PLAIN", "", {300, 20, 380, 100},
                                   "<APPEARANCE STATE=DEFAULT TYPE=IMAGE HEIGHT=8 MAP_STATE=1>strip.png</APPEARANCE>") +
                       test_Window("PLAIN", "", {300, 110, 380, 190},
                                   "<APPEARANCE STATE=DEFAULT TYPE=IMAGE>strip.png</APPEARANCE>"));
    menu->Update();
    const Picture before = MenuPage().Show();
    EXPECT_EQ(At(before, 170, 30), 0x006000u);   // the second frame, as bright as in its file
    EXPECT_EQ(At(before, 170, 60), 0x600000u);   // the same file as one picture
    EXPECT_EQ(At(before, 170, 90), 0x006000u);
    EXPECT_EQ(At(before, 12, 67), 0x283038u);        // the button
    EXPECT_NEAR(At(before, 117, 50), 0x80, 4);       // the frame's fill
    EXPECT_NEAR(At(before, 9, 30) >> 16, 0x80, 4);   // its border, in the brush's colour
    EXPECT_EQ(At(before, 9, 30) & 0xFF, 0u);

    const int textures = Ghw::CountObjects(KIND_TEXTURE);
    for (int round = 0; round < 3; ++round) {
        mnu_FlushCaches();
        EXPECT_EQ(Ghw::CountObjects(KIND_TEXTURE) + Ghw::CountObjects(KIND_IMAGE) + Ghw::CountObjects(KIND_FONT), 0);
        // With the caches empty and the device's remaining objects destroyed, the next drawing has
        // to make what it needs anew. A texture count above the first one would mean that rounds
        // leave some behind.
        Ghw::DestroyAllObjects();
        EXPECT_TRUE(MenuPage().Show().pixels == before.pixels);
        EXPECT_LE(Ghw::CountObjects(KIND_TEXTURE), textures);
    }
    EXPECT_EQ(menu.problems.Lines(), std::vector<std::string>{});
}

// Behind the caret stays room for one more letter, however wide those before it are.
TEST(MenuPictures, TheEndOfALongLineStaysInItsBox) {
    RealGhw device(800, 600);
    TestMenu menu;
    const std::string line = std::string(60, 'i') + std::string(40, 'W');
    menu.Open("S", test_Window("EDIT", "BOX", {20, 20, 220, 50},
                               "<FONT><NAME>Arial22</NAME></FONT><STRING>" + line + "</STRING>"));
    menu.Click(100, 30);
    for (int key : {KEY_HOME, KEY_END}) menu.Key(key);
    menu->Update();
    const Picture page = MenuPage().Show();
    // Ink is a pixel that differs from the one at 10, 10, which lies outside the box. The column
    // at right is not looked at, so 217 to 220 tests three columns.
    auto isInk = [&](int left, int right) {
        for (int x = left; x < right; ++x)
            for (int y = 20; y < 50; ++y)
                if (At(page, x, y) != At(page, 10, 10)) return true;
        return false;
    };
    EXPECT_TRUE(isInk(180, 210));
    EXPECT_FALSE(isInk(217, 220));
}

TEST(MenuPictures, DamagedPagesAndTemplatesDoNoHarm) {
    RealGhw device(160, 120);
    const std::string page = test_Screen("S", test_EveryWindow(3));
    const std::string block = "{ACTION: REPLACE TYPE: WINDOW SCREEN: S NAME: X PARENT: TOP ACTIVATE: GO\n";
    const std::string blocks = block + test_EveryWindow(0) + "}";
    for (const std::string& good : {page, blocks}) {
        TestMenu menu(160, 120);
        int usable = 0, number = 0;
        test_DamagedCopies(Bytes(good.begin(), good.end()), 40, 160, [&](const Bytes& bytes) {
            const std::string text(bytes.begin(), bytes.end());
            // TOP is the parent that the blocks name, and its right edge grows with each copy, so
            // no page opened here equals the one before.
            menu.Open("S", test_Window("PLAIN", "TOP", {0, 0, ++number, 0}));
            if (good == page) menu->LoadScreenFile(text, "S", PAGE_TEXT);
            if (good != page) menu->ApplyPageBlocks("damaged", text, {}, PAGE_LOCAL);
            menu->ActivateScreen("S", WITHOUT_HISTORY);
            for (int y = 5; y < 120; y += 10) menu.Click(number % 160, y);
            menu.Type("g<");
            MenuPage().Show();
            usable += menu.Get("LIST") != nullptr;
        });
        EXPECT_GT(usable, 50);
    }
}

TEST(MenuPictures, DamagedPicturesAreRefusedOrWhole) {
    TestMenu menu;
    MenuImage good;
    ASSERT_EQ(mnu_LoadImage(&good, "test_cells.png"), 0);
    const GpuPixels pixels = gpu_WrapPixels(FMT_A8R8G8B8, good.width, good.height, good.pixels.get());
    const std::pair<const char*, Bytes> files[] = {{"damaged.png", gpu_WritePicture(pixels, FILE_PNG)},
                                                   {"damaged.tga", gpu_WritePicture(pixels, FILE_TGA)},
                                                   {"damaged.pcx", EncodePCX32(good)}};
    for (const auto& [name, file] : files) {
        int refused = 0;
        test_DamagedCopies(file, 60, 200, [&, path = name](const Bytes& bytes) {
            std::remove(path);
            std::ofstream(path, std::ios::binary) << std::string(bytes.begin(), bytes.end());
            // The copies share one path, so without this the cache could answer with the picture
            // of an earlier copy.
            mnu_DestroyCaches();
            const int image = ImageCache_Load(path, IMAGE_FROM_FILE, DRAW_STANDARD);
            refused += image == 0;
            // Handle 0 means refused and must have no area; any other handle must have an area
            // above zero.
            EXPECT_EQ(image != 0, ImageCache_Width(image) * ImageCache_Height(image) > 0);
        });
        EXPECT_GT(refused, 30) << name;
    }
}
