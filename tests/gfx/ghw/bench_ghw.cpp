// How fast the hardware layer changes states and fills the screen.
#include "gfx/ghw/ghw_scenes.h"
#include <benchmark/benchmark.h>

// Small quads, each with another material than the one before.
static void GhwDrawCallsWithChangingStates(benchmark::State& state) {
    RealGhw layer;
    GTex2D* disc = Ghw::CreateTexture("disc", HueDisc(64).data(), 1, 64, 64, TEX_CLAMP | TEX_MIPPED);
    GTex2D* checkers = Ghw::CreateTexture("checkers", Checkers(64, ~0u, 0xff202020, 4).data(), 1, 64, 64, 0);
    GMaterial* materials[] = {Ghw::CreateMaterialTC(disc, 0x700651), Ghw::CreateMaterialTC(checkers, 0x700600),
                              Ghw::CreateMaterialTC(disc, 0x740652),
                              Ghw::CreateMaterial2TC(checkers, disc, 0x700651, 2),
                              Ghw::GetDefaultMaterial(MATERIAL_BLENDED)};
    constexpr int CALLS = 2000;
    for (auto _ : state) {
        Ghw::BeginScene();
        for (int i = 0; i < CALLS; ++i) {
            Ghw::SelectMaterial(materials[i % 5], 0);
            float x = static_cast<float>(i % 80) * 8, y = static_cast<float>(i / 80) * 8;
            Ghw::DrawQuad({0, 0, 1, 1}, {x, y, x + 8, y + 8});
        }
        Ghw::EndScene();
        Ghw::Present();
    }
    state.SetItemsProcessed(state.iterations() * CALLS);
}
BENCHMARK(GhwDrawCallsWithChangingStates)->Unit(benchmark::kMillisecond)->UseRealTime();

static void GhwThreeFullScreenLayersOfTwoTextures(benchmark::State& state) {
    RealGhw layer(1024, 768);
    GTex2D* disc = Ghw::CreateTexture("disc", HueDisc(256).data(), 1, 256, 256, TEX_CLAMP);
    GTex2D* checkers = Ghw::CreateTexture("checkers", Checkers(256, ~0u, 0xff808080, 16).data(), 1, 256, 256, 0);
    GMaterial* material = Ghw::CreateMaterial2TC(checkers, disc, 0x700651, 2);
    Ghw::SetColor(0xff808080);
    for (auto _ : state) {
        Ghw::BeginScene();
        Ghw::SelectMaterial(material, 0);
        for (int i = 0; i < 3; ++i) Ghw::DrawQuad({0, 0, 1, 1}, {0, 0, 1024, 768});
        Ghw::EndScene();
        Ghw::Present();
    }
    state.SetItemsProcessed(state.iterations());   // frames
}
BENCHMARK(GhwThreeFullScreenLayersOfTwoTextures)->Unit(benchmark::kMillisecond)->UseRealTime();
