// The loading screen, caught while the starter mission loads.
#include "gfx/ghw/frame/scene.h"
#include "gfx/manager/manager.h"
#include "support/game.h"

static struct {
    void (*bar)(int shown, int asked);
    Picture picture{1, 1};
} caught;

SHOT(loading_screen) {
    PlayedGame game;
    caught.bar = gfx_Modules.drawLoadingBar;
    gfx_Modules.drawLoadingBar = [](int shown, int asked) {
        caught.bar(shown, asked);
        GpuRect all{0, 0, gfx_Manager.width, gfx_Manager.height};
        caught.picture = Picture(all.right, all.bottom);
        Ghw::ReadBackBuffer(&all, caught.picture.pixels.data(), static_cast<int>(caught.picture.pixels.size()), 1);
    };
    game.Restart();
    return caught.picture;
}
