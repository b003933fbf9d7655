// A window of each class.
#include "gfx/ghw/ghw_scenes.h"
#include "support/menu.h"

// One window of each class, in plain colours.
SHOT(menu_window_classes) {
    struct MenuPage : Page {
        void Draw() override { mnu_Menu->Draw(); }
    };
    RealGhw device(1024, 768);
    TestMenu menu(1024, 768);
    menu.Open("S", test_EveryWindow(100));
    menu.Click(100, 270);
    return MenuPage().Show();
}
