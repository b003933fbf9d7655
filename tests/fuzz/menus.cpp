// The menus' rows: what is read is also clicked, typed into and drawn.
#include "fuzz/readers.h"
#include "fuzz/seeds.h"
#include "menu/videos/ivf.h"
#include "platform/video/vp8.h"
#include "support/menu.h"

static void Use(TestMenu& menu) {
    menu->ActivateScreen(ONLINE_SCREEN, PUSH_HISTORY);
    for (int y = 25; y < MENU_GRID_HEIGHT; y += 40) {
        for (int x : {30, 230, 500}) menu.Click(x, y);
        menu.Type("g1");
    }
    menu->Draw();
}

bool fuzz_MenuPage(const FuzzInput& input) {
    TestMenu menu;
    bool loaded = menu->LoadScreenFile(input.file) == MENU_OK;
    Use(menu);
    return loaded;
}

Bytes fuzz_MenuPageSeed() { return seed_Text(test_Screen(ONLINE_SCREEN, test_EveryWindow(2))); }

bool fuzz_MenuStyle(const FuzzInput& input) {
    MenuStyle style;
    std::string page(input.Text());
    return style.Parse(input.Text()) == 0 && style.Substitute(&page, TEMPLATE_MOST_BYTES);
}

bool fuzz_MenuTemplate(const FuzzInput& input) {
    TestMenu menu;
    menu.Open(ONLINE_SCREEN, test_Window("PLAIN", "MAIN", {0, 0, MENU_GRID_WIDTH, MENU_GRID_HEIGHT}));
    const PageBlocks page{.substitutions = {{"Item", "@WL3_FORM_1@"}}, .forms = {{1, {{"ID", "7"}}}}};
    bool applied = menu->ApplyPageBlocks("template", input.Text(), page, PAGE_DOWNLOADED) == MENU_OK;
    Use(menu);
    return applied;
}

Bytes fuzz_MenuTemplateSeed() {
    return seed_Text("{ACTION: REPLACE TYPE: WINDOW SCREEN: QZ_MULTI_PLAYER NAME: LEFT PARENT: MAIN ACTIVATE: ONE\n" +
                     test_EveryWindow(0) + "}");
}

bool fuzz_Video(const FuzzInput& input) {
    constexpr size_t MOST_FRAMES = 5;
    std::optional<IvfVideo> video = ivf_Read(input.bytes);
    VideoDecoder decoder;
    VideoPicture picture;
    for (size_t i = 0; video && i < std::min(video->frames.size(), MOST_FRAMES); ++i)
        if (decoder.Decode(video->BytesOf(video->frames[i]), VIDEO_MOST_WIDTH, VIDEO_MOST_HEIGHT))
            decoder.GetPicture(&picture);
    return video && !picture.pixels.empty();
}
