// Every full-screen effect on the same picture, side by side.
#include "game/game.h"
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/system/gsys.h"
#include "render/post/framefx.h"

static Picture PostSheet(int pixelShaders) {
    constexpr int WIDTH = 400, HEIGHT = 300, ACROSS = 3;
    struct {
        int kind;
        float strength;
    } const cells[] = {{-1, 0},           {POST_DAMAGE, 0.3f}, {POST_DAMAGE, 2},  {POST_DEATH, 1.5f}, {POST_DEATH, 13},
                       {POST_STREAKS, 0}, {POST_EDGES, 1},     {POST_THERMAL, 0}, {POST_MONITOR, 0}};
    RealGhw layer(WIDTH, HEIGHT);
    Ghw::SetShaderLimits(0x101, pixelShaders);
    game_Video.fbeffects_level = 2;
    gsys_Init(100);
    framefx_Init();
    framefx_CreateTargets();
    framefx_RestoreVertexBuffer();
    framefx_LoadShaders();
    Picture sheet(WIDTH * ACROSS, HEIGHT * 3);
    {
        World world;
        for (size_t i = 0; i < std::size(cells); ++i) {
            Ghw::SetClearColor(0xff8fb8e0);
            Ghw::BeginScene();
            gsys_SetViewport(0, 0, WIDTH, HEIGHT);
            Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
            world.Draw(LookAt({-6, 3, -11}, {0, 2.5f, 0}), Perspective(1.2f, 0.9f, 0.5f, 100));
            if (cells[i].kind >= POST_THERMAL)
                framefx_ApplyLate(cells[i].kind, 0);
            else if (cells[i].kind >= 0)
                framefx_Apply(cells[i].kind, cells[i].strength);
            Ghw::EndScene();
            Picture cell = TakePicture();
            size_t left = i % ACROSS * WIDTH, top = i / ACROSS * HEIGHT;
            for (size_t y = 0; y < HEIGHT; ++y)
                std::copy_n(cell.pixels.begin() + static_cast<std::ptrdiff_t>(y * WIDTH), WIDTH,
                            sheet.pixels.begin() + static_cast<std::ptrdiff_t>((top + y) * WIDTH * ACROSS + left));
        }
    }
    framefx_UnloadShaders();
    framefx_ReleaseVertexBuffer();
    framefx_DestroyTargets();
    Ghw::SetShaderLimits(0x200, 0x200);
    return sheet;
}

SHOT(post_effects) { return PostSheet(0x104); }
SHOT(post_without_shaders) { return PostSheet(0); }
