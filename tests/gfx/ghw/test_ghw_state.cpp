// The hardware layer's states: only what changes goes to the device.
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/ghw_fixture.h"
#include <cmath>

namespace {

// Checks which calls and state values the hardware layer sends to the fixture's gpu, which records
// calls and draws and keeps the current states. A test begins with Start; Forget then drops the
// recorded calls and draws but not the states, so a count covers only the steps after it. Entries
// in gpu.results and a replaced gpu.deviceFormat make the device refuse things. The pixels here
// are all zero and serve only as content for 8 by 8 textures.
const uint32_t WHITE[64] = {};

TEST_F(GhwTest, TheSameMaterialAgainSendsNoState) {
    ASSERT_EQ(Start(), 0);
    GTex2D* texture = Ghw::CreateTexture("t", WHITE, 1, 8, 8, TEX_MIPPED);
    GMaterial* a = Ghw::CreateMaterialTC(texture, 0x600);
    GMaterial* b = Ghw::CreateMaterialTC(texture, 0x40601);
    // The first selection may send anything; Forget drops it, so that only the repeated selection
    // is counted.
    Ghw::SelectMaterial(a, 0);
    gpu.Forget();
    Ghw::SelectMaterial(a, 0);
    // Counts all three kinds of state call since the last Forget. No Forget is needed before b is
    // selected, as the count has just been shown to be 0.
    auto states = [&] {
        return gpu.Count("SetRenderState") + gpu.Count("SetSamplerState") + gpu.Count("SetTextureStageState");
    };
    EXPECT_EQ(states(), 0);
    Ghw::SelectMaterial(b, 0);
    EXPECT_EQ(states(), 2);   // blending on, alpha test; the factors are there since its creation
    gpu.Forget();
    Ghw::SelectMaterial(a, 0);
    EXPECT_EQ(states(), 2);   // blending off, alpha test
    EXPECT_EQ(gpu.Count("SetRenderState", {RS_ALPHABLENDENABLE, 0}), 1);
}

// Other code speaks to the device itself; afterwards materials must set everything right.
TEST_F(GhwTest, StatesChangedBehindTheCache) {
    ASSERT_EQ(Start(), 0);
    GMaterial* material = Ghw::CreateMaterialTC(nullptr, 0x400221);
    Ghw::SelectMaterial(material, 0);
    // This is a copy, so the writes below do not change it. Whole state tables are compared at the
    // end, which also catches states that this test does not name.
    GpuStates before = gpu.states;
    GpuDevice& device = *Ghw::GetDevice();
    // These writes go past the layer, whose cache still holds the old values. Without
    // ResetStateCache the next selection would take them for current and leave the wrong ones in
    // place.
    for (uint32_t s :
         {RS_ZFUNC, RS_SRCBLEND, RS_DESTBLEND, RS_ALPHABLENDENABLE, RS_CULLMODE, RS_FOGENABLE, RS_TEXTUREFACTOR})
        device.SetRenderState(s, 7);
    for (uint32_t s : {TSS_COLOROP, TSS_COLORARG1, TSS_TEXCOORDINDEX, TSS_RESULTARG})
        device.SetTextureStageState(0, s, 3);
    // A later stage is switched on as well; selecting the material has to switch it off again, not
    // just repair stage 0.
    device.SetTextureStageState(2, TSS_COLOROP, TOP_ADD);
    Ghw::ResetStateCache();
    Ghw::SelectMaterial(material, 0);
    EXPECT_EQ(gpu.states.render, before.render);
    EXPECT_EQ(gpu.states.stage[0], before.stage[0]);
    EXPECT_EQ(gpu.states.stage[2][TSS_COLOROP], TOP_DISABLE);
}

TEST_F(GhwTest, FogModesAndRanges) {
    ASSERT_EQ(Start(), 0);
    Ghw::SetFogColor(0xff123456);
    Ghw::SetFogRange(10, 100, true);
    Ghw::SetFogMode(4);
    // With a range of 10 to 100, mode 4 gives an end of 300, three times the far value. The device
    // takes floats as their bit pattern, hence the bit_cast.
    EXPECT_EQ(gpu.states.render[RS_FOGEND], std::bit_cast<uint32_t>(300.0f));
    EXPECT_EQ(gpu.states.render[RS_FOGCOLOR], 0xff123456);
    gpu.Forget();
    Ghw::SetFogMode(5);
    EXPECT_EQ(gpu.calls.size(), 1u);   // the colour alone
    EXPECT_EQ(gpu.states.render[RS_FOGCOLOR], 0xff7f7f7f);
    // Mode -1 leaves the colour register as mode 5 set it; the colour given to SetFogColor does
    // not come back.
    Ghw::SetFogMode(-1);
    EXPECT_EQ(gpu.states.render[RS_FOGCOLOR], 0xff7f7f7f);
    // An empty range would make linear fog divide by zero. Mode 5 is expected to use 1000 and 1001
    // instead, so the end stays beyond the start.
    Ghw::SetFogRange(50, 50, false);
    gpu.Forget();
    Ghw::SetFogMode(5);
    EXPECT_EQ(gpu.Count("SetRenderState", {RS_FOGVERTEXMODE, FOG_LINEAR}), 1);
    EXPECT_EQ(gpu.states.render[RS_FOGSTART], std::bit_cast<uint32_t>(1000.0f));
    EXPECT_EQ(gpu.states.render[RS_FOGEND], std::bit_cast<uint32_t>(1001.0f));
    Ghw::SetFogRange(0, 200, false);
    Ghw::SetFogMode(0);
    EXPECT_EQ(gpu.states.render[RS_FOGTABLEMODE], FOG_EXP);
    // The density is chosen so that 1/64 of the light is left at the far end: ln 64 / 200 is about
    // 0.0208, and exp(-200 * 0.0208) is about 1/64.
    EXPECT_NEAR(std::exp(-200 * std::bit_cast<float>(gpu.states.render[RS_FOGDENSITY])), 1 / 64.0, 1e-5);
    Ghw::SetFogMode(8);
    EXPECT_EQ(gpu.states.render[RS_FOGTABLEMODE], FOG_NONE);
}

TEST_F(GhwTest, AlphaReferenceChoosesTheComparison) {
    ASSERT_EQ(Start(), 0);
    // The sign picks the comparison and the magnitude is the reference: -40 passes alpha up to 40,
    // while 0 further down goes back to "greater".
    Ghw::SetAlphaTest(-40);
    EXPECT_EQ(gpu.states.render[RS_ALPHAFUNC], CMP_LESSEQUAL);
    EXPECT_EQ(gpu.states.render[RS_ALPHAREF], 40u);
    gpu.states.render[RS_ALPHAREF] = 0;   // a reset device knows nothing of it
    // The layer sends the test chosen earlier, not a neutral default: the 40 comes from its own
    // memory, as the register has just been wiped.
    Ghw::SendDefaultStates(/*afterReset=*/true);
    EXPECT_EQ(gpu.states.render[RS_ALPHAFUNC], CMP_LESSEQUAL);
    EXPECT_EQ(gpu.states.render[RS_ALPHAREF], 40u);
    Ghw::SetAlphaTest(0);
    EXPECT_EQ(gpu.states.render[RS_ALPHAFUNC], CMP_GREATER);
}

TEST_F(GhwTest, ClearTakesTheStencilAlongWhenThereIsOne) {
    ASSERT_EQ(Start(), 0);
    Ghw::SetClearColor(0xff0000ff);
    EXPECT_EQ(Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER), 0);
    // The caller asked for colour and depth only; Clear adds the stencil flag itself. Count
    // compares the leading arguments, so a shorter list matches as well.
    EXPECT_EQ(gpu.Count("Clear", {CLEAR_TARGET | CLEAR_ZBUFFER | CLEAR_STENCIL, 0xff0000ff, 0}), 1);
    Ghw::Shutdown();
    // Formats without a usage are still accepted, but with one only D16 is, which has no stencil
    // bits. The change is made between Shutdown and Start, so the second start has to settle for
    // it.
    gpu.deviceFormat = [](uint32_t, uint32_t usage, uint32_t format) { return !usage || format == FMT_D16; };
    ASSERT_EQ(Start(), 0);
    Ghw::Clear(nullptr, CLEAR_ZBUFFER);
    EXPECT_EQ(gpu.Count("Clear", {CLEAR_ZBUFFER}), 1);
}

TEST_F(GhwTest, FilterQualityOfMippedStages) {
    ASSERT_EQ(Start(), 0);
    GTex2D* texture = Ghw::CreateTexture("t", WHITE, 1, 8, 8, TEX_MIPPED);
    GMaterial* material = Ghw::CreateMaterial(texture, 0x600);
    struct {
        int quality;
        uint32_t min, mip;
        int anisotropy;
    } cases[] = {{1, TEXF_LINEAR, TEXF_POINT, 0},
                 {2, TEXF_LINEAR, TEXF_LINEAR, 0},
                 {3, TEXF_ANISOTROPIC, TEXF_LINEAR, 2},
                 {4, TEXF_ANISOTROPIC, TEXF_LINEAR, 16}};
    for (auto& c : cases) {
        Ghw::SetFilterQuality(c.quality);
        // Forget comes after SetFilterQuality, so the count below proves that the new filters go
        // out with the next selection, even of the same material.
        gpu.Forget();
        Ghw::SelectMaterial(material, 0);
        EXPECT_EQ(gpu.states.sampler[0][SAMP_MINFILTER], c.min) << c.quality;
        EXPECT_EQ(gpu.states.sampler[0][SAMP_MIPFILTER], c.mip) << c.quality;
        // Qualities 1 and 2 must not send a maximum anisotropy at all; for them the value check on
        // the next line passes by itself.
        EXPECT_EQ(gpu.Count("SetSamplerState", {0, SAMP_MAXANISOTROPY}), c.anisotropy != 0);
        EXPECT_TRUE(!c.anisotropy || gpu.states.sampler[0][SAMP_MAXANISOTROPY] == static_cast<uint32_t>(c.anisotropy));
    }
}

TEST_F(GhwTest, ScenesDoNotNestAndStartFreshBuffers) {
    ASSERT_EQ(Start(), 0);
    EXPECT_EQ(Ghw::BeginScene(), 0);
    // The refused second call leaves the first scene open, so the single EndScene below still
    // succeeds.
    EXPECT_EQ(Ghw::BeginScene(), GHW_IN_SCENE);
    Ghw::LineToXY(10, 10);
    // A line is two vertices, 80 bytes together. The first lock discards the old content and
    // starts at 0; the second starts at 80 and promises not to overwrite, because the device may
    // still be reading the first line.
    EXPECT_EQ(gpu.Count("Lock", {0, 80, LOCK_DISCARD | LOCK_NOSYSLOCK}), 1);
    Ghw::LineToXY(20, 10);
    EXPECT_EQ(gpu.Count("Lock", {80, 80, LOCK_NOOVERWRITE | LOCK_NOSYSLOCK}), 1);
    EXPECT_EQ(Ghw::EndScene(), 0);
    EXPECT_EQ(Ghw::Present(), 0);
    gpu.results["Present"] = GPU_LOST;
    EXPECT_EQ(Ghw::Present(), GHW_FAILED);
}

TEST_F(GhwTest, GammaRampAndTheSnapshotsThatObeyIt) {
    ASSERT_EQ(Start(), 0);
    Ghw::SetGamma(2);
    EXPECT_EQ(gpu.gamma[1][0], 0);
    // The ramp is 65535 * (i / 255)^2. For 128 the product is 1073725440, which still fits an int,
    // and the result is 16512.
    EXPECT_EQ(gpu.gamma[1][128], 65535 * 128 * 128 / (255 * 255));
    EXPECT_EQ(gpu.gamma[2][255], 65535);

    GpuPixels picture = gpu_NewPixels(FMT_A8R8G8B8, 640, 480);
    picture.bytes[0] = 255, picture.bytes[1] = 128;   // the first pixel: 0x0080ff
    Ghw::GetDevice()->WriteSurface(Ghw::GetDevice()->GetBackBuffer(), picture);
    uint32_t pixels[5] = {9, 9, 9, 9, 9};
    GpuRect corner{-1, 0, 1, 2};   // half of it lies outside
    EXPECT_EQ(Ghw::ReadBackBuffer(&corner, pixels, 4, 1), 0);
    // The rectangle covers columns -1 and 0 of two rows. Column -1 gives 0, then comes the first
    // pixel with gamma applied: green 128 becomes 128 * 128 / 255 = 64, or 0x40. The fifth element
    // was 9 before and shows that nothing is written past the four.
    EXPECT_EQ(std::vector<uint32_t>(pixels, pixels + 5), (std::vector<uint32_t>{0, 0x0040ff, 0, 0, 9}));
    EXPECT_EQ(Ghw::ReadBackBuffer(nullptr, nullptr, 4, 1), GHW_FAILED);
}

TEST_F(GhwTest, LinesAndQuadsAndArrays) {
    ASSERT_EQ(Start(), 0);
    Ghw::MoveTo(1, 2);
    Ghw::LineToXY(30, 2);
    EXPECT_EQ(gpu.states.render[RS_ZFUNC], CMP_ALWAYS);   // no current material: over everything
    // No MoveTo here: each line leaves the position at its end, so this one must start at (30, 2).
    Ghw::LineToXY(30, 9);
    ASSERT_EQ(gpu.draws.size(), 2u);
    GhwVertex2D v[2];
    std::copy_n(gpu.draws[1].vertices.begin(), sizeof v, reinterpret_cast<uint8_t*>(v));
    EXPECT_EQ(v[0].x, 30);
    EXPECT_EQ(v[0].y, 2);
    EXPECT_EQ(v[1].y, 9);

    GhwVertex2D fan[5] = {};
    uint16_t indices[4] = {0, 2, 3, 4};
    EXPECT_EQ(Ghw::DrawPrimitive(PT_TRIANGLEFAN, fan, 5), 0);
    // A fan of n vertices makes n - 2 triangles, so five give three.
    EXPECT_EQ(gpu.draws.back().count, 3);
    Ghw::DrawIndexedPrimitive(PT_TRIANGLEFAN, fan, 5, indices, 4);
    EXPECT_EQ(gpu.draws.back().indices, (std::vector<uint16_t>{0, 2, 3, 4}));

    // More than the shared buffer holds, or no buffer at all: arrays are drawn from memory, the rest not.
    std::vector<GhwVertex2D> many(3000);
    gpu.Forget();
    Ghw::DrawPrimitive(PT_TRIANGLELIST, many.data(), 3000);
    EXPECT_EQ(gpu.Count("DrawPrimitiveUP", {PT_TRIANGLELIST, 1000}), 1);
    Ghw::ReleaseMainBuffers();
    gpu.Forget();
    Ghw::DrawQuad({0, 0, 1, 1}, {0, 0, 9, 9});
    EXPECT_EQ(gpu.draws.size(), 0u);
    Ghw::DrawIndexedPrimitive(PT_TRIANGLEFAN, fan, 5, indices, 4);
    EXPECT_EQ(gpu.draws.size(), 1u);
}

}   // namespace
