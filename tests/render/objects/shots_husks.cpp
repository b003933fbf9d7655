// The crate: its levels of detail, and how it goes to pieces.
#include "game/role.h"
#include "game/ticks.h"
#include "render/scene.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"

SHOT(crate_levels) {
    ModelScene scene(1024, 384);
    GpmModel* crate = modelgpm_GetModel("crate");
    scene.LookAt({0, 0.5f, 0}, 9, 0, 18, 34);
    return scene.Draw([&] {
        for (size_t level = 0; level < 3; ++level) {
            Mat4 place = math_FloatTranslation(1.7f * (static_cast<float>(level) - 1), 0, 0);
            ModelScene::Submit(crate, math_MulFloatMatrix(math_FloatRotationY(2.6f), place), level);
        }
    });
}

// Whole, then every 25 ticks from the moment it breaks.
SHOT(crate_husk_fade) {
    constexpr int WIDTH = 400, HEIGHT = 300;
    Picture sheet(4 * WIDTH, 2 * HEIGHT);
    GameSettings settings;
    settings.showgun = 0;
    PlayedGame game("island.bms", WIDTH, HEIGHT, false, settings);
    DCB* crate = game.ok ? dcb_FindBySsn(110) : nullptr;
    if (!crate) return sheet;
    game.SetHour(10);
    game.Place(-61.7f, -5.3f, 37, -31);
    for (int i = 0; i < 3; ++i) game.Draw(), game.Play(40);   // until the eye is used to the light
    for (int i = 0; i < 8; ++i) {
        if (i == 1) crate->flags |= DCB_WRECK, crate->husk_fade_start = game_TickCount;
        sheet_Put(&sheet, game.Draw(), i % 4 * WIDTH, i / 4 * HEIGHT);
        game.Play(25);
    }
    return sheet;
}
