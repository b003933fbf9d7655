// The hardware layer's materials, on devices that can do less and less.
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/ghw/material/permutation.h"

namespace {

// Adds to the shared fixture a log of the blends a search goes through, and short ways to read the
// stage states last set and the setup a material ended up with.
struct GhwMaterials : GhwTest {
    // Repeats in a row are stored once, so the size tells how many blends the search has reached,
    // not how many attempts it made.
    std::vector<GhwBlend> blendsTried;
    std::array<uint32_t, TSS_COUNT>& Stage(size_t i) { return gpu.states.stage[i]; }

    // Installs a validator that notes the current blend before asking accept. The predicate can
    // therefore rely on blendsTried already including the blend under trial.
    void AcceptOnly(std::function<bool()> accept) {
        gpu.validate = [this, accept] {
            auto& s = gpu.states.render;
            // The last member is a constant, not read from the device. It matches the 1 in the
            // lists that the tests compare with.
            GhwBlend blend{static_cast<int>(s[RS_SRCBLEND]), static_cast<int>(s[RS_DESTBLEND]), 1};
            if (blendsTried.empty() || blendsTried.back() != blend) blendsTried.push_back(blend);
            return accept();
        };
    }
    static GhwStage Words(const GMaterial* material, int stage) { return material->permutation->setup.stage[stage]; }
};

TEST_F(GhwMaterials, FirstFormulationWhenTheDeviceTakesEverything) {
    ASSERT_EQ(Start(), 0);
    GMaterial* material = Ghw::CreateMaterial(nullptr, 0x600);
    // TOP_SELECTARG2 passes on the second argument, so the colour comes from the texture factor
    // alone, while alpha is texture times diffuse, doubled.
    EXPECT_EQ(Words(material, 0),
              (GhwStage{TOP_SELECTARG2, 0, TA_DIFFUSE, TA_TFACTOR, TOP_MODULATE2X, 0, TA_TEXTURE, TA_DIFFUSE, 0}));
    EXPECT_EQ(material->permutation->setup.blend.on, 0);
    EXPECT_EQ(gpu.Count("ValidateDevice"), 1);
    EXPECT_EQ(Ghw::CreateMaterial(nullptr, 0x80600)->permutation, material->permutation);   // other flags, same setup
    EXPECT_EQ(gpu.Count("ValidateDevice"), 1);

    material = Ghw::CreateMaterial2(nullptr, nullptr, 0x651, 2);
    EXPECT_EQ(Words(material, 1),
              (GhwStage{TOP_MODULATE, 0, TA_CURRENT, TA_TEXTURE, TOP_MODULATE2X, 0, TA_CURRENT, TA_TEXTURE, 0}));
    EXPECT_EQ(material->permutation->setup.count, 2);
}

TEST_F(GhwMaterials, SearchOrderFastestFromTheColourOut) {
    ASSERT_EQ(Start(), 0);
    // Empties the cache of setups, so that the search below starts from nothing.
    Ghw::FreeAllMaterials();
    // Refuses everything until the third blend is reached and stage 0 modulates its colour.
    AcceptOnly([&] { return blendsTried.size() == 3 && Stage(0)[TSS_COLOROP] == TOP_MODULATE; });
    GMaterial* material = Ghw::CreateMaterial(nullptr, 0x222);
    EXPECT_EQ(blendsTried,
              (std::vector<GhwBlend>{
                  {BLEND_ONE, BLEND_ONE, 1}, {BLEND_SRCALPHA, BLEND_ONE, 1}, {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1}}));
    EXPECT_EQ(material->permutation->setup.choice, 0x204);
    // Two refused blends cost 3 * 9 = 27 attempts each, 54 in all, and the third blend passes on
    // its fifth, which makes 59. The choice 0x204 agrees: 2 is the blend and 4 the innermost step,
    // both counted from zero.
    EXPECT_EQ(gpu.Count("ValidateDevice"), 2 * 3 * 9 + 5);
}

TEST_F(GhwMaterials, NothingValidatesYetSomethingIsDrawn) {
    ASSERT_EQ(Start(), 0);
    // Set after Start, so it affects the materials created below. They must still get a usable
    // setup, and the subtracting form shrinks from two stages to one.
    gpu.validate = [] { return false; };
    EXPECT_EQ(Words(Ghw::CreateMaterial(nullptr, 0x601), 0).colorOp, TOP_MODULATE2X);
    EXPECT_EQ(Words(Ghw::CreateMaterial2(nullptr, nullptr, 0x601, 2), 1).colorOp, TOP_MODULATE2X);
    GMaterial* subtracting = Ghw::CreateMaterial2(nullptr, nullptr, 0x631, 6);
    EXPECT_EQ(subtracting->permutation->setup.count, 1);
}

TEST_F(GhwMaterials, TwoTextureForms) {
    ASSERT_EQ(Start(), 0);
    // Forgets the calls made by Start, so the zero below shows that this form is set up without
    // asking the device at all.
    gpu.Forget();
    GMaterial* squared = Ghw::CreateMaterial2(nullptr, nullptr, 0x1050, 2);
    EXPECT_EQ(gpu.Count("ValidateDevice"), 0);
    // The second stage takes the result so far as an argument, which is how the texture gets
    // multiplied by itself.
    EXPECT_EQ(Words(squared, 1).colorArg2, TA_CURRENT);

    GMaterial* timesAlpha = Ghw::CreateMaterial2(nullptr, nullptr, 0x2650, 2);
    // One stage more than usual: the first reads the texture's alpha as a colour, and the last
    // multiplies by the alpha accumulated so far. TA_ALPHAREPLICATE copies alpha into the colour
    // channels.
    EXPECT_EQ(timesAlpha->permutation->setup.count, 3);
    EXPECT_EQ(Words(timesAlpha, 0).colorArg2, TA_TEXTURE | TA_ALPHAREPLICATE);
    EXPECT_EQ(Words(timesAlpha, 2).colorArg2, TA_CURRENT | TA_ALPHAREPLICATE);

    // The second texture's alpha, the first one's, both.
    EXPECT_EQ(Words(Ghw::CreateMaterial2(nullptr, nullptr, 0x630, 7), 1).alphaArg1, TA_TEXTURE);
    EXPECT_EQ(Words(Ghw::CreateMaterial2(nullptr, nullptr, 0x630, 8), 1).alphaOp, TOP_SELECTARG1);
    EXPECT_EQ(Words(Ghw::CreateMaterial2(nullptr, nullptr, 0x630, 0), 1).alphaOp, TOP_MODULATE);
    EXPECT_EQ(Words(Ghw::CreateMaterial2(nullptr, nullptr, 0x630, 6), 1).colorOp, TOP_SUBTRACT);
}

TEST_F(GhwMaterials, ThreeStagesMustDrawInOnePass) {
    ASSERT_EQ(Start(), 0);
    // Accepts a setup only if its third stage is in use, which drives the search past the
    // two-stage forms.
    gpu.validate = [&] { return Stage(2)[TSS_COLOROP] != TOP_DISABLE; };
    EXPECT_EQ(Ghw::CreateMaterial2(nullptr, nullptr, 0x601, 2)->permutation->setup.count, 3);
    // The validator still accepts three stages but now reports two passes, which counts as a
    // refusal, so the material falls back to two stages. The flags differ from those above, so the
    // cached setup isn't reused.
    gpu.passes = 2;
    EXPECT_EQ(Ghw::CreateMaterial2(nullptr, nullptr, 0x651, 2)->permutation->setup.count, 2);
}

TEST_F(GhwMaterials, OldAdaptersGetTheirKnownSetups) {
    gpu.adapters[0].vendorId = 0x1002;
    gpu.adapters[0].deviceId = 0x4742;
    ASSERT_EQ(Start(), 0);
    NewLog();
    GMaterial* two = Ghw::CreateMaterial2(nullptr, nullptr, 0x600, 0);
    EXPECT_EQ(NewLog(), "Forced Permutation Match DS\n");
    // A forced setup is taken as it stands, without asking the device.
    EXPECT_EQ(gpu.Count("ValidateDevice"), 0);
    EXPECT_EQ(Words(two, 0),
              (GhwStage{TOP_SELECTARG1, 0, TA_TEXTURE, TA_DIFFUSE, TOP_MODULATE2X, 0, TA_TEXTURE, TA_DIFFUSE, 0}));
    EXPECT_EQ(Words(two, 1),
              (GhwStage{TOP_MODULATE, 0, TA_TEXTURE, TA_CURRENT, TOP_MODULATE2X, 0, TA_TEXTURE, TA_CURRENT, 0}));
    // Form 8 gets the same second stage as form 0 here. On an ordinary adapter it selects a single
    // alpha argument instead.
    EXPECT_EQ(Words(Ghw::CreateMaterial2(nullptr, nullptr, 0x600, 8), 1), Words(two, 1));
    // The adapter is looked at during Start, so the device has to go before another one can be
    // played.
    Ghw::Shutdown();

    gpu.adapters[0].vendorId = 0x121A;
    gpu.adapters[0].deviceId = 5;
    ASSERT_EQ(Start(), 0);
    EXPECT_EQ(Words(Ghw::CreateMaterial(nullptr, 0x631), 0).alphaOp, TOP_SELECTARG1);
    EXPECT_EQ(Words(Ghw::CreateMaterial(nullptr, 0x631), 0).alphaArg2, TA_DIFFUSE);
    GMaterial* three = Ghw::CreateMaterial2(nullptr, nullptr, 0x651, 0);
    EXPECT_EQ(three->permutation->setup.count, 3);   // tried first, and never with "current" in front
    EXPECT_EQ(Words(three, 1).colorArg1, TA_TEXTURE);
}

TEST_F(GhwMaterials, ExplicitSetupsAreSharedAndTheCacheHasAnEnd) {
    ASSERT_EQ(Start(), 0);
    // The loop below counts on an empty cache, so the default materials' setups have to go first.
    Ghw::FreeAllMaterials();
    GhwStageSetup setup{1, {BLEND_ONE, BLEND_ZERO, 0}, {}, 0, nullptr, nullptr};
    GMaterial* first = Ghw::CreateCustomMaterial1(nullptr, &setup, 0);
    // Setups are shared by content: a texture material and a slot material with equal setups point
    // to one permutation.
    EXPECT_EQ(Ghw::CreateCustomSlotMaterial(1, 2, 0, 0, &setup, 0)->permutation, first->permutation);
    // Changing choice is enough to make a setup new. The one with choice 0 is already stored, so
    // values 1 to MAX_PERMUTATIONS - 1 fill the cache exactly, and the next value finds no room.
    for (setup.choice = 1; setup.choice < MAX_PERMUTATIONS; ++setup.choice)
        ASSERT_TRUE(Ghw::FindCustomPermutation(&setup));
    EXPECT_EQ(Ghw::FindCustomPermutation(&setup), nullptr);
    EXPECT_EQ(Ghw::SelectMaterial(Ghw::CreateMaterial(nullptr, 0x601), 0), 0);   // without a setup of its own
    Ghw::FreeAllMaterials();
    EXPECT_NE(Ghw::FindCustomPermutation(&setup), nullptr);
}

TEST_F(GhwMaterials, FreedTexturesAndMaterialsLeaveNothingBehind) {
    ASSERT_EQ(Start(), 0);
    // Start already made some materials, so the count at the end is compared with this one rather
    // than with zero.
    int defaults = Ghw::CountObjects(KIND_MATERIAL);
    uint32_t pixel[16] = {};
    GTex2D* texture = Ghw::CreateTexture("t", pixel, 1, 4, 4, 0);
    GMaterial* material = Ghw::CreateMaterial(texture, 0x601);
    GMaterial* slotMaterial = Ghw::CreateSlotMaterial(1, 0x601);
    // A slot material holds no texture of its own. It uses whatever its slot contains when it is
    // selected.
    Ghw::textureSlots[1] = texture;
    Ghw::SelectMaterial(slotMaterial, 0);
    EXPECT_EQ(gpu.states.textures[0], texture->texture);
    EXPECT_EQ(Ghw::FreeTexture(texture), 0);
    EXPECT_EQ(Ghw::FreeTexture(texture), GHW_BAD_OBJECT);
    // Selects another material in between, so that the slot material is applied anew. A pointer to
    // the freed texture left in the slot would show up on the device.
    Ghw::SelectMaterial(material, 0);
    Ghw::SelectMaterial(slotMaterial, 0);
    EXPECT_EQ(gpu.states.textures[0], nullptr);

    EXPECT_EQ(Ghw::FreeMaterial(slotMaterial), 0);
    EXPECT_EQ(Ghw::FreeMaterial(slotMaterial), GHW_BAD_OBJECT);   // at once: a new one might get its address

    // Makes the doomed material current, so that destroying the objects has to clear this pointer
    // too. The default materials survive.
    Ghw::state.material = material;
    Ghw::DestroyAllObjects();
    EXPECT_EQ(Ghw::state.material, nullptr);
    EXPECT_EQ(Ghw::CountObjects(KIND_MATERIAL), defaults);
    EXPECT_NE(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), nullptr);
    EXPECT_EQ(Ghw::GetDefaultMaterial(9), nullptr);
    EXPECT_EQ(Ghw::SelectMaterial(nullptr, 0), GHW_BAD_OBJECT);
}

TEST_F(GhwMaterials, CoordinatesLightingAndOverrides) {
    ASSERT_EQ(Start(), 0);
    GMaterial* material = Ghw::CreateMaterialTC(nullptr, 0x601);
    material->SetTexCoordGen(0, Ghw::COORDS_REFLECTION3, 2);
    material->SetLighting(1, MCS_COLOR1, MCS_MATERIAL, MCS_COLOR2);
    Ghw::textureMatrices[2] = math_FloatScale(2, 2, 2);
    Ghw::SelectMaterial(material, 0);
    EXPECT_EQ(Stage(0)[TSS_TEXCOORDINDEX], TCI_CAMERASPACEREFLECTION);
    EXPECT_EQ(Stage(0)[TSS_TEXTURETRANSFORMFLAGS], TTFF_COUNT3);
    // The matrix is chosen by the index given to SetTexCoordGen, here 2, but goes to the transform
    // of the stage, here 0.
    EXPECT_EQ(Ghw::GetDevice()->GetTransform(TS_TEXTURE0), Ghw::textureMatrices[2]);
    EXPECT_EQ(gpu.states.render[RS_LIGHTING], 1u);
    EXPECT_EQ(gpu.states.render[RS_AMBIENTMATERIALSOURCE], MCS_COLOR2);
    // The mode switches lighting off for this selection, although the material itself still asks
    // for it.
    Ghw::SelectMaterial(material, MODE_NO_LIGHTING);
    EXPECT_EQ(gpu.states.render[RS_LIGHTING], 0u);

    Ghw::SetStageTexCoordOverride(0, Ghw::COORDS_SET1, 0);
    Ghw::SetStateOverride(OVERRIDE_BLEND, 6);
    Ghw::SetStateOverride(OVERRIDE_STENCIL, 1);
    // Overrides reach the device at the next selection, so choosing the same material again must
    // not be skipped. They win over the material's own coordinates and blend.
    Ghw::SelectMaterial(material, 0);
    EXPECT_EQ(Stage(0)[TSS_TEXCOORDINDEX], 1u);
    EXPECT_EQ(gpu.states.render[RS_DESTBLEND], BLEND_SRCCOLOR);
    EXPECT_EQ(gpu.states.render[RS_STENCILPASS], STENCILOP_REPLACE);
    EXPECT_EQ(Ghw::SetStateOverride(3, 1), GHW_FAILED);
    // A value of -1 lifts the override, and the following selection brings back the material's own
    // blend.
    Ghw::SetStateOverride(OVERRIDE_BLEND, -1);
    Ghw::SelectMaterial(material, 0);
    EXPECT_EQ(gpu.states.render[RS_DESTBLEND], BLEND_INVSRCALPHA);
}

}   // namespace
