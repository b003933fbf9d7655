// How particles become quads, and the pages of their pictures.
#include "fixture.h"
#include "world/objects/dcb/vehicledcb.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/pages.h"
#include "worldrender/particles/draw/quads.h"

// Seen from 20 m, along z. Without a device the last batch stays in the pass.
class ParticleQuads : public ParticleTest {
protected:
    void Draw(float detail = 1) {
        ParticleOrder order;
        pass.Begin(math_FloatTranslation(0, 0, 20), detail, /*thermalView=*/false);
        for (const ParticleEffect* effect : ptl_Manager->LiveEffects())
            for (const auto& system : effect->systems) system->CullAndQueue(&order);
        order.Draw(pass, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, -0.2f, 0}}});
    }
    const ParticleVertex& Corner(int quad, int corner) { return pass.vertices[static_cast<size_t>(4 * quad + corner)]; }
    Vec3 At(int corner) { return {Corner(0, corner).x, Corner(0, corner).y, Corner(0, corner).z}; }
    QuadPass pass;
};

TEST_F(ParticleQuads, CloudsThatMeetAreSortedAsOneAndOthersEachForItself) {
    for (int burst : {40, 900}) {   // either way of sorting
        ptl_Shutdown();
        std::string cloud =
            ONCE + "emit_shape = 2;|emit_shape_size = 2, 2, 2;|emit_burst = " + std::to_string(burst) + ";";
        FixedVec places[] = {test_Metres(0, 0, 0), test_Metres(1, 1, 0), test_Metres(0, -30, 0), test_Metres(40, 0, 0)};
        for (FixedVec place : places) ptl_MoveEffect(Start(cloud), &place);
        test_TickParticles(1);
        Draw();
        ASSERT_EQ(pass.quads, 4 * burst);
        EXPECT_GT(Corner(0, 0).z, 30) << "the far one first";
        std::vector<int> restarts;
        for (int i = 1; i < pass.quads; ++i)
            if (Corner(i, 0).z > Corner(i - 1, 0).z) restarts.push_back(i);
        EXPECT_EQ(restarts, std::vector{3 * burst}) << "only the one to the side begins from the back again";
    }
}

TEST_F(ParticleQuads, DensityThinsAndALongRunIsDrawnInPieces) {
    Start(ONCE + "emit_burst = 25000;|emit_maxoverride = 25000;");
    test_TickParticles(1);
    Draw();
    pass.Flush();
    EXPECT_EQ(pass.quads_drawn, 25000);
    EXPECT_EQ(pass.draw_calls, 3);
    Draw(0.25f);
    EXPECT_EQ(pass.quads, 6250);
}

TEST_F(ParticleQuads, AQuadShowsItsCurvesLightAndFrame) {
    test_AddParticles(Table("up", [](int i) { return i; }));
    Start(ONCE + "age = 1;|scale = 2;|z_offset = 1;|scale_func = up;|alpha_func = up reverse;|red_func = up;|"
                 "graphic1 = a.tga, blend;|g1_flip_frames = 5;");
    Def("p0").params.graphics[0].textures[3]->u1 = 0.75f;
    ptl_Manager->ambient_light = 0xFF80FF40;
    test_TickParticles(17);   // 0.256 s: position 65.5, and frame 8 of 5
    Draw();
    EXPECT_EQ(Corner(0, 0).diffuse, 0xBD40FF7Fu);
    EXPECT_LT(math_Length(At(2) - Vec3{0.512f, 0.512f, -1}), 0.001f);
    EXPECT_EQ(Corner(0, 1).u, 0.75f);
}

// So that smoke does not end in a line where the ground cuts through it.
TEST_F(ParticleQuads, AQuadThatStandsInTheGroundComesForwardAndLooksTheSame) {
    for (bool ground : {false, true}) {
        ptl_Shutdown();
        polytrn.heights.assign(ground, 0);
        FixedVec place = test_Metres(0, 0, 0.25);
        ptl_MoveEffect(Start(ONCE), &place);
        test_TickParticles(1);
        Draw();
        Vec3 corner = At(2);
        EXPECT_NEAR(corner.z, ground ? -2 : 0, 0.01f) << "twice its size";
        EXPECT_NEAR(corner.x / (corner.z + 20), 0.5f / 20, 0.001f);
        EXPECT_NEAR(corner.y / (corner.z + 20), 0.75f / 20, 0.001f);
    }
    polytrn.heights.clear();
}

TEST_F(ParticleQuads, AGreatGlowIsDarkWhereItEntersTheGround) {
    polytrn.heights.assign(1, 0);
    FixedVec place = test_Metres(0, 0, 0.25);
    ptl_MoveEffect(Start(ONCE + "scale = 20;|graphic1 = a.tga, additive;"), &place);
    test_TickParticles(1);
    Draw();
    ASSERT_EQ(pass.quads, 2);
    EXPECT_NEAR(Corner(0, 0).y, 0, 0.01f);
    EXPECT_EQ(Corner(0, 0).diffuse, 0xFF000000u);
    EXPECT_EQ(Corner(0, 2).diffuse, Corner(1, 0).diffuse) << "its two parts meet";
    EXPECT_NE(Corner(0, 2).diffuse, 0xFF000000u);
    polytrn.heights.clear();
}

// A tick's way may be a metre.
TEST_F(ParticleQuads, AFlashStaysAtTheMuzzleOfAGunThatIsDrawnBetweenTwoTicks) {
    VehicleDcb gun;
    gun.previous.position = test_Metres(-1, 0, 0);
    sim_FrameFraction = FIXED_ONE / 2;
    for (bool carried : {false, true}) {
        ptl_Shutdown();
        EffectHandle flash = Start(ONCE + (carried ? "flags = POSITIONRELATIVE;" : ""));
        ptl_Manager->Find(flash)->owner = &gun;
        test_TickParticles(1);
        Draw();
        EXPECT_NEAR((At(0) + At(2)).z / 2, carried ? -0.5f : 0, 0.01f);
    }
    sim_FrameFraction = FIXED_ONE;
}

TEST_F(ParticleQuads, TheClassesTurnTheirQuads) {
    const std::pair<const char*, Vec3> cases[] = {
        {"orientation = 0, 0, 90;", {-1, 0, 0}},
        {"flags = YAWANDPITCH;|orientation = 90, 90, 0;", {1, 0, 0}},
        {"flags = TOPALIGN EMITVECTOR;|speed = 1;|spread = 0;", {0.6f, -0.8f, 0}},
    };
    for (const auto& [keys, up] : cases) {
        ptl_Shutdown();
        FixedVec way = math_FloatToFixedVec({3, -4, 9});
        ptl_MoveEffect(Start(ONCE + keys), nullptr, &way);
        test_TickParticles(1);
        Draw();
        EXPECT_LT(math_Length(At(3) - At(0) - up), 0.001f) << keys;
    }
}

TEST_F(ParticleQuads, AOneFrameParticleWaitsForItsFrame) {
    EffectHandle effect = Start(ONCE + "flags = ONEFRAME;");
    test_TickParticles(5);
    Draw();
    EXPECT_EQ(pass.quads, 1);
    test_TickParticles(1);
    EXPECT_FALSE(ptl_IsEffectLive(effect));
}

TEST(ParticlePages, PicturesTakeTheLowestPlaceOfTheirFamily) {
    ParticleTexturePage page = ptl_MakeEmptyPage(PTL_ADDITIVE);
    auto pack = [&](ParticleBlend blend, int width, int height) {
        PagePlace place = ptl_PackOnPage(&page, blend, width, height).value_or(PagePlace{-1, -1});
        return std::pair(place.x, place.y);
    };
    EXPECT_EQ(pack(PTL_ADDITIVE, 1024, 8), std::pair(-1, -1));
    EXPECT_EQ(pack(PTL_BLEND, 8, 8), std::pair(-1, -1));
    EXPECT_EQ(pack(PTL_ADDITIVE, 512, 600), std::pair(0, 0));
    EXPECT_EQ(pack(PTL_PREMULT, 256, 100), std::pair(512, 0));
    EXPECT_EQ(pack(PTL_PREMULT, 256, 100), std::pair(512, 100)) << "the last column stays free";
    EXPECT_EQ(pack(PTL_PREMULT, 600, 500), std::pair(-1, -1));
}

TEST(ParticlePages, ANormalMapLeansAwayFromWhatIsHigh) {
    std::vector<uint32_t> pixels(16, 0x80000000);
    pixels[5] |= 16;
    ptl_MakeNormalMap(&pixels, 4, 0.125f, /*fullBlue=*/false);
    EXPECT_EQ(pixels[4], 0x80257FD9u);
    EXPECT_EQ(pixels[1], 0x807FD9D9u);
    EXPECT_EQ(pixels[15], 0x807F7FFFu);
}
