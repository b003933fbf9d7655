// The graphics device, by the pixels that it draws.
#include "platform/desktop/window.h"
#include "platform/gpu/gl/shaders/gltext.h"
#include "platform/gpu/gl/window/glpresent.h"
#include "platform/gpu_canvas.h"
#include <SDL.h>
#include <cmath>
#include <gtest/gtest.h>

// Colours may be a step off where a driver rounds another way.
static ::testing::AssertionResult Near(uint32_t got, uint32_t wanted, int off = 1) {
    // Each byte is compared by itself. With off at 1, 80808080 passes against 81808080, though as
    // whole numbers they lie far apart.
    for (int shift : {0, 8, 16, 24})
        if (std::abs(static_cast<int>(got >> shift & 255) - static_cast<int>(wanted >> shift & 255)) > off)
            return ::testing::AssertionFailure() << std::hex << got << " instead of " << wanted;
    return ::testing::AssertionSuccess();
}

class GpuTest : public ::testing::Test {
protected:
    // A failed assertion in SetUp keeps the test body from running, so the bodies may use the
    // device without asking again. The fixture is built anew for each test, and no state carries
    // over.
    void SetUp() override { ASSERT_TRUE(c.device) << "no OpenGL here"; }
    GpuCanvas c;
};

// ---- Where pixels go ----

TEST_F(GpuTest, PretransformedVerticesCoverExactlyTheirPixels) {
    c.Stage(0, TOP_SELECTARG1, TA_DIFFUSE);
    // Corners on pixel centres: the left and top rows belong to the quad, the right and bottom ones do not.
    Vertex2D v[4] = {{4, 5}, {8, 5}, {4, 9}, {8, 9}};
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    // Rows lie pitch bytes apart, which need not be four times the width. The first byte of a
    // pixel is its blue, enough to tell white from black.
    GpuPixels p = c.Read(c.device->GetRenderTarget());
    // The whole target is walked, not just the quad, so that a stray row or column shows up as
    // well.
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x)
            EXPECT_EQ(p.bytes[static_cast<size_t>(y * p.pitch + x * 4)], x >= 4 && x < 8 && y >= 5 && y < 9 ? 255 : 0)
                << x << "," << y;
}

// From the first pixel up to, not including, the last: whichever way a line runs, in a list or a strip.
TEST_F(GpuTest, LinesCoverExactlyTheirPixels) {
    for (uint32_t type : {PT_LINELIST, PT_LINESTRIP})
        for (int dy : {-1, 0, 1})
            for (int dx : {-1, 0, 1}) {
                // Ends lie five steps from 7, at 2, 7 or 12, so the lines stay inside the 16 by 16
                // target in all nine directions.
                auto at = [](int way, int steps) { return 7 + way * steps; };
                Vertex2D v[2] = {{7, 7}, {static_cast<float>(at(dx, 5)), static_cast<float>(at(dy, 5))}};
                c.device->Clear(nullptr, CLEAR_TARGET, 0xff000000, 1, 0);
                c.Quad(0, 0, 1, 1);   // a shape in between changes nothing
                c.device->DrawPrimitiveUP(type, 1, v, sizeof v[0]);
                Picture seen = c.Shot(), wanted(seen.width, seen.height);
                std::fill(wanted.pixels.begin(), wanted.pixels.end(), 0xff000000);
                wanted.pixels[0] = 0xffffffff;
                // A line to the right lights x from 7 to 11 and leaves out 12. With dx and dy both
                // zero the line has no length and no pixel is expected.
                for (int i = 0; (dx || dy) && i < 5; ++i)
                    wanted.pixels[static_cast<size_t>(at(dy, i) * seen.width + at(dx, i))] = 0xffffffff;
                EXPECT_EQ(seen.pixels, wanted.pixels) << type << " by " << dx << "," << dy;
            }
}

TEST_F(GpuTest, LinearTextureIsSharpWhenTexelsLieOnPixels) {
    std::vector<uint32_t> checks;
    // Adding the row number shifts each second row by one: texel 0 is black, texel 1 white, and
    // texel 8, the first of the next row, white.
    for (uint32_t i = 0; i < 64; ++i) checks.push_back((i + i / 8) % 2 ? 0xffffffff : 0xff000000);
    c.device->SetTexture(0, c.Texture(8, 8, checks));
    c.device->SetSamplerState(0, SAMP_MINFILTER, TEXF_LINEAR);
    c.device->SetSamplerState(0, SAMP_MAGFILTER, TEXF_LINEAR);
    // Eight pixels for eight texels. If sampling were off by half a texel, the linear filter would
    // mix black and white neighbours into grey.
    c.Quad(3, 4, 11, 12);
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            EXPECT_TRUE(Near(c.Pixel(3 + x, 4 + y), checks[static_cast<size_t>(y * 8 + x)])) << x << "," << y;
}

TEST_F(GpuTest, AStageCanBendOrPremodulateTheNext) {
    auto set = [&](uint32_t state, float value) {
        // States are 32-bit integers, so a float travels as its bit pattern and not as a rounded
        // number.
        c.device->SetTextureStageState(0, state, std::bit_cast<uint32_t>(value));
    };
    auto drawn = [&] {
        c.Quad(0, 0, 16, 16, 0xff808080);
        return c.Pixel(2, 8);
    };
    c.device->SetTexture(0, c.Flat(0xffff8080));   // all the way along u, and half bright
    c.device->SetTexture(1, c.Texture(2, 1, {0xffff0000, 0xff00ff00}));
    // Stage 1 looks up with the same coordinates as stage 0. Pixel 2 of 16 lies at a u of about
    // 0.14, in the red texel.
    c.device->SetTextureStageState(1, TSS_TEXCOORDINDEX, 0);
    c.Stage(0, TOP_BUMPENVMAP, TA_TEXTURE);
    c.Stage(1, TOP_SELECTARG1, TA_TEXTURE);
    EXPECT_TRUE(Near(drawn(), 0xffff0000));
    set(TSS_BUMPENVMAT, 0.5f);
    // Red is 1 in the first texture, so u moves by 1 x 0.5 to about 0.64, into the green texel.
    // Before this the matrix was zero and moved nothing.
    EXPECT_TRUE(Near(drawn(), 0xff00ff00));
    c.Stage(0, TOP_BUMPENVMAPLUMINANCE, TA_TEXTURE);
    set(TSS_BUMPENVLSCALE, 1);
    set(TSS_BUMPENVLOFFSET, 0.25f);
    // The blue of the first texture, about 0.5, is the brightness: 0.5 x 1 + 0.25 = 0.75, which
    // makes C0 of the full green.
    EXPECT_TRUE(Near(drawn(), 0xff00c000));
    c.Stage(0, TOP_PREMODULATE, TA_DIFFUSE);
    c.Stage(1, TOP_SELECTARG1, TA_CURRENT);
    // Stage 0 passes on the diffuse 808080 multiplied by the texture of stage 1, red at this pixel
    // again as nothing bends the coordinates now.
    EXPECT_TRUE(Near(drawn(), 0xff800000));
}

TEST_F(GpuTest, AParameterThatOnlyTheFogReadsIsKept) {
    GpuProgramRef program;
    ASSERT_EQ(c.device->CreateProgram("uniform float Clear; void vertex() { oFog = Clear; }",
                                      "vec4 pixel() { return diffuse; }", &program, nullptr),
              GPU_OK);
    // A GLSL linker may drop a uniform that reaches no output. This one feeds oFog alone, and it
    // must still be listed so that a caller can set it.
    ASSERT_EQ(program->Parameters().size(), 1u);
    EXPECT_EQ(program->Parameters()[0].name, "Clear");
}

TEST_F(GpuTest, OnlyCodeThatRunsReadsTangents) {
    // The word tangent stands in both shaders, inside a function that the second one does not call
    // and again in its comment. A plain search of the text would report a read for both.
    for (auto [body, reads] : {std::pair("oDiffuse.rgb = Along();", true), {"/* tangent */", false}}) {
        GpuProgramRef program;
        std::string vertex = std::string("vec3 Along() { return tangent; } void vertex() { ") + body + " }", errors;
        ASSERT_EQ(c.device->CreateProgram(vertex, "vec4 pixel() { return diffuse; }", &program, &errors), GPU_OK);
        EXPECT_EQ(program->Reads(USE_TANGENT), reads) << body;
    }
}

// A 3D quad over the whole of clip space, at the given depth.
static void FillClipSpace(GpuCanvas& c, float z, uint32_t color) {
    struct {
        float x, y, z;
        uint32_t color;
    } v[4] = {{-1, 1, z, color}, {1, 1, z, color}, {-1, -1, z, color}, {1, -1, z, color}};
    // These vertices have no w and pass through the matrices and the viewport, unlike the 2D ones.
    // The 2D format is put back at the end because the tests go on drawing 2D shapes.
    c.device->SetFVF(FVF_XYZ | FVF_DIFFUSE);
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    c.device->SetFVF(FVF_2D);
}

TEST_F(GpuTest, ViewportPlacesAndRangesWhatIsTransformedOnly) {
    // Covers x from 3 to 8 and y from 2 to 9. Depth is squeezed into 0.5 to 0.75, so 0.4 is stored
    // as 0.5 + 0.4 x 0.25.
    c.device->SetViewport({3, 2, 6, 8, 0.5f, 0.75f});
    FillClipSpace(c, 0.4f, 0xff00ff00);   // stored depth 0.6
    for (auto [x, y, inside] :
         {std::tuple{3, 2, true}, {8, 9, true}, {2, 5, false}, {9, 5, false}, {5, 1, false}, {5, 10, false}})
        EXPECT_EQ(c.Pixel(x, y), inside ? 0xff00ff00 : 0xff000000) << x << "," << y;
    c.Quad(0, 0, 16, 16, 0xffff0000, 0.61f);   // its depth is final, so it lies behind
    EXPECT_EQ(c.Pixel(5, 5), 0xff00ff00);
    // If the viewport's depth range were applied here too, 0.59 would become 0.6475 and the quad
    // would stay hidden.
    c.Quad(0, 0, 16, 16, 0xffff0000, 0.59f);
    EXPECT_EQ(c.Pixel(5, 5), 0xffff0000);
    EXPECT_EQ(c.Pixel(2, 5), 0xff000000);   // the viewport holds for it too
}

TEST_F(GpuTest, CullingGoesByTheWindingOnScreen) {
    // Right along the top, then down to the left: clockwise with y pointing down. Where y points
    // up, as in OpenGL, the same corners run the other way round.
    Vertex2D clockwise[3] = {{1, 1}, {14, 1}, {1, 14}};
    struct {
        uint32_t mode;
        bool drawn;
    } cases[] = {{CULL_NONE, true}, {CULL_CW, false}, {CULL_CCW, true}};
    for (auto [mode, drawn] : cases) {
        // Clearing to zero, alpha included, makes a drawn pixel simply one that is not zero.
        c.device->Clear(nullptr, CLEAR_TARGET, 0, 1, 0);
        c.device->SetRenderState(RS_CULLMODE, mode);
        c.device->DrawPrimitiveUP(PT_TRIANGLELIST, 1, clockwise, sizeof clockwise[0]);
        EXPECT_EQ(c.Pixel(4, 4) != 0, drawn) << mode;
    }
}

// ---- Texture stages ----

TEST_F(GpuTest, EachStageOperation) {
    // texture 80:C0,40,20  diffuse 40:80,60,FF  factor C0:20,40,60 (alpha:red,green,blue)
    struct {
        uint32_t op, arg1, arg2, color;   // the alpha is the diffuse one, 40, but for DOTPRODUCT3
    } cases[] = {
        {TOP_SELECTARG1, TA_TEXTURE, TA_DIFFUSE, 0x40c04020},
        {TOP_SELECTARG2, TA_TEXTURE, TA_DIFFUSE, 0x408060ff},
        {TOP_MODULATE, TA_TEXTURE, TA_DIFFUSE, 0x40601820},
        {TOP_MODULATE2X, TA_TEXTURE, TA_DIFFUSE, 0x40c13040},
        {TOP_MODULATE4X, TA_TEXTURE, TA_DIFFUSE, 0x40ff6080},
        {TOP_ADD, TA_TEXTURE, TA_DIFFUSE, 0x40ffa0ff},
        {TOP_ADDSIGNED, TA_TEXTURE, TA_DIFFUSE, 0x40c121a0},
        {TOP_ADDSIGNED2X, TA_TEXTURE, TA_DIFFUSE, 0x40ff41ff},
        {TOP_SUBTRACT, TA_TEXTURE, TA_DIFFUSE, 0x40400000},
        {TOP_ADDSMOOTH, TA_TEXTURE, TA_DIFFUSE, 0x40e088ff},
        {TOP_BLENDDIFFUSEALPHA, TA_TEXTURE, TA_DIFFUSE, 0x409058c7},
        {TOP_BLENDTEXTUREALPHA, TA_TEXTURE, TA_DIFFUSE, 0x40a0508f},
        {TOP_BLENDFACTORALPHA, TA_TEXTURE, TA_DIFFUSE, 0x40b04857},
        {TOP_BLENDTEXTUREALPHAPM, TA_TEXTURE, TA_DIFFUSE, 0x40ff709f},
        {TOP_BLENDCURRENTALPHA, TA_TEXTURE, TA_DIFFUSE, 0x409058c7},   // current is diffuse in stage 0
        {TOP_MODULATEALPHA_ADDCOLOR, TA_TEXTURE, TA_DIFFUSE, 0x40ff70a0},
        {TOP_MODULATECOLOR_ADDALPHA, TA_TEXTURE, TA_DIFFUSE, 0x40e098a0},
        {TOP_MODULATEINVALPHA_ADDCOLOR, TA_TEXTURE, TA_DIFFUSE, 0x40ff709f},
        {TOP_MODULATEINVCOLOR_ADDALPHA, TA_TEXTURE, TA_DIFFUSE, 0x40a0c8ff},
        {TOP_DOTPRODUCT3, TA_TEXTURE, TA_TFACTOR, 0x0e0e0e0e},
        {TOP_MULTIPLYADD, TA_TEXTURE, TA_DIFFUSE, 0x40805880},
        {TOP_LERP, TA_TEXTURE, TA_DIFFUSE, 0x408858ab},
        {TOP_SELECTARG1, TA_TEXTURE | TA_COMPLEMENT, TA_DIFFUSE, 0x403fbfdf},
        {TOP_SELECTARG1, TA_TEXTURE | TA_ALPHAREPLICATE, TA_DIFFUSE, 0x40808080},
        {TOP_SELECTARG1, TA_TEXTURE | TA_ALPHAREPLICATE | TA_COMPLEMENT, TA_DIFFUSE, 0x407f7f7f},
    };
    c.device->SetTexture(0, c.Flat(0x80c04020));
    // DOTPRODUCT3 takes each channel as a number around zero, from -0.5 to 0.5, and multiplies the
    // sum of the products by four: (-0.095 + 0.062 + 0.046) x 4 is about 0.054, or 0E. It writes
    // that to the alpha too.
    c.device->SetRenderState(RS_TEXTUREFACTOR, 0xc0204060);
    // The third operand. MULTIPLYADD adds it to the product of the others, in red 20 + C0 x 80 =
    // 20 + 60 = 80. LERP takes it as the share of the first argument: 0.125 x C0 + 0.875 x 80 =
    // 88.
    c.device->SetTextureStageState(0, TSS_COLORARG0, TA_TFACTOR);
    for (const auto& t : cases) {
        // Colour and alpha have operations of their own; taking the alpha from the diffuse colour
        // keeps it at 40 whatever the colour operation does.
        c.Stage(0, t.op, t.arg1, t.arg2, TOP_SELECTARG1, TA_DIFFUSE);
        c.Quad(0, 0, 16, 16, 0x408060ff);
        EXPECT_TRUE(Near(c.Pixel(8, 8), t.color)) << "operation " << t.op << " of " << t.arg1;
    }
}

TEST_F(GpuTest, StagesChainClampAndEndAtTheFirstDisabledOne) {
    c.device->SetTexture(0, c.Flat(0xffc08040));
    c.device->SetTexture(1, c.Flat(0x80808080));
    // Each stage must clamp before the next one reads it. Red is C0 + C0, cut to FF and then
    // halved to 80; carried on uncut, it would end as C0.
    c.Stage(0, TOP_ADD, TA_TEXTURE, TA_TEXTURE);                                                // ff ff 80
    c.Stage(1, TOP_MODULATE, TA_CURRENT, TA_TEXTURE, TOP_MODULATE2X, TA_TEXTURE, TA_TEXTURE);   // 80 80 40, alpha 80
    c.Stage(2, TOP_DISABLE, TA_TEXTURE);
    // Set up as if it counted: had the chain gone on past the disabled stage, the texture factor
    // would replace the result.
    c.Stage(3, TOP_SELECTARG1, TA_TFACTOR);
    c.Quad(0, 0, 16, 16);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80808040));

    // A result kept aside leaves the current one alone.
    c.device->SetTextureStageState(0, TSS_RESULTARG, TA_TEMP);
    // With the result of stage 0 put aside, current is still the diffuse colour here. FFFF80 -
    // 204010 gives DFBF70.
    c.Stage(1, TOP_SUBTRACT, TA_TEMP, TA_CURRENT, TOP_SELECTARG1, TA_CURRENT);
    c.Quad(0, 0, 16, 16, 0xff204010);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xffdfbf70));
}

TEST_F(GpuTest, AStageWithoutTextureReadsWhite) {
    // OpenGL gives black for a unit without a usable texture, so the white has to be supplied for
    // the product to keep the diffuse colour.
    c.Quad(0, 0, 16, 16, 0xff123456);   // the stage multiplies texture and diffuse
    EXPECT_EQ(c.Pixel(8, 8), 0xff123456);
}

TEST_F(GpuTest, SpecularIsAddedLast) {
    c.device->SetTexture(0, c.Flat(0xff808080));
    c.device->SetRenderState(RS_SPECULARENABLE, 1);
    // The diffuse colour is black, so what shows is the specular colour alone. Added before the
    // grey texture is multiplied in, it would come out halved, as 081018.
    c.Quad(0, 0, 16, 16, 0xff000000, 0.5f, 0x00102030);
    EXPECT_EQ(c.Pixel(8, 8), 0xff102030);
}

// ---- Behind the stages ----

TEST_F(GpuTest, BlendFactors) {
    struct {
        uint32_t source, target, result;
    } cases[] = {
        {BLEND_ONE, BLEND_ZERO, 0x80c04020},      {BLEND_ZERO, BLEND_ONE, 0xff406080},
        {BLEND_ONE, BLEND_ONE, 0xffffa0a0},       {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 0xbf805050},
        {BLEND_SRCALPHA, BLEND_ONE, 0xffa08090},  {BLEND_ZERO, BLEND_INVSRCALPHA, 0x7f203040},
        {BLEND_ZERO, BLEND_SRCCOLOR, 0x80301810}, {BLEND_DESTCOLOR, BLEND_SRCCOLOR, 0xff603020},
        {BLEND_DESTCOLOR, BLEND_ONE, 0xff707890},
    };
    // The source is the plain vertex colour 80:C0,40,20, over FF:40,60,80 in the target. Blending
    // by source alpha gives a red of 0.5 x C0 + 0.5 x 40 = 80 and an alpha of 0.5 x 80 + 0.5 x FF
    // = BF.
    c.Stage(0, TOP_SELECTARG1, TA_DIFFUSE);
    c.device->SetRenderState(RS_ALPHABLENDENABLE, 1);
    for (const auto& b : cases) {
        // Blending reads the target, so each case needs the same known colour under it.
        c.device->Clear(nullptr, CLEAR_TARGET, 0xff406080, 1, 0);
        c.device->SetRenderState(RS_SRCBLEND, b.source);
        c.device->SetRenderState(RS_DESTBLEND, b.target);
        c.Quad(0, 0, 16, 16, 0x80c04020);
        EXPECT_TRUE(Near(c.Pixel(8, 8), b.result)) << b.source << " " << b.target;
    }
}

TEST_F(GpuTest, AlphaTestComparesWholeSteps) {
    struct {
        uint32_t compare, alpha;
        bool drawn;
    } cases[] = {{CMP_GREATER, 40, false},
                 {CMP_GREATER, 41, true},
                 {CMP_LESSEQUAL, 40, true},
                 {CMP_LESSEQUAL, 41, false},
                 {CMP_ALWAYS, 0, true}};
    c.device->SetRenderState(RS_ALPHATESTENABLE, 1);
    // Shaders see alpha as a fraction. It must be compared in steps of 1/255, or 40 could count as
    // greater than 40 through a rounding error.
    c.device->SetRenderState(RS_ALPHAREF, 40);
    // Alpha comes from the texture and the colour from the white vertices, so a fragment with
    // alpha 0 that passes the test still leaves a pixel that is not zero.
    c.Stage(0, TOP_SELECTARG1, TA_DIFFUSE, TA_CURRENT, TOP_SELECTARG1, TA_TEXTURE);
    for (const auto& t : cases) {
        c.device->Clear(nullptr, CLEAR_TARGET, 0, 1, 0);
        c.device->SetRenderState(RS_ALPHAFUNC, t.compare);
        c.device->SetTexture(0, c.Flat(t.alpha << 24));
        c.Quad(0, 0, 16, 16);
        EXPECT_EQ(c.Pixel(8, 8) != 0, t.drawn) << t.compare << " " << t.alpha;
    }
}

TEST_F(GpuTest, DepthTestAndItsWrites) {
    auto drawn = [&](float z) {   // does white at this depth show over what is there?
        // Clears the colour but not the depth: each call is tested against what the calls before
        // it left, so their order matters.
        c.device->Clear(nullptr, CLEAR_TARGET, 0, 1, 0);
        c.Quad(0, 0, 16, 16, 0xffffffff, z);
        return c.Pixel(8, 8) != 0;
    };
    EXPECT_TRUE(drawn(0.5f));
    // The same depth again passes, because the comparison includes equality.
    EXPECT_TRUE(drawn(0.5f));
    EXPECT_FALSE(drawn(0.6f));
    c.device->SetRenderState(RS_ZFUNC, CMP_ALWAYS);   // no test, but it writes
    EXPECT_TRUE(drawn(0.8f));
    c.device->SetRenderState(RS_ZFUNC, CMP_LESSEQUAL);
    // Passes because 0.8 was stored just before, without a test; against the 0.5 from the start it
    // would be hidden. It leaves 0.7 behind.
    EXPECT_TRUE(drawn(0.7f));
    c.device->SetRenderState(RS_ZWRITEENABLE, 0);
    EXPECT_TRUE(drawn(0.3f));
    // Shows because 0.3 was not written and 0.7 is still the stored depth.
    EXPECT_TRUE(drawn(0.6f));
    c.device->SetRenderState(RS_ZWRITEENABLE, 1);
    c.device->SetDepthStencilSurface({});   // none: nothing is tested
    EXPECT_TRUE(drawn(0.9f));
}

TEST_F(GpuTest, SightTestsFindWhatTheDepthBufferHides) {
    GpuSightTestRef test;
    ASSERT_EQ(c.device->CreateSightTest(&test), GPU_OK);
    auto seen = [&](float z) {
        // Starting from the wrong answer means that a Poll which reports success without setting
        // the result fails the test.
        bool result = z > 0.5f;   // the wrong answer
        test->Begin();
        c.Quad(0, 0, 16, 16, 0xffffffff, z);
        test->End();
        // Reading a pixel makes the device finish the quad first, so one Poll is enough and no
        // loop is needed.
        c.Pixel(8, 8);   // waits for the device
        EXPECT_EQ(test->Poll(&result), GPU_OK);
        return result;
    };
    c.Quad(0, 0, 16, 16, 0xffffffff, 0.5f);
    EXPECT_FALSE(seen(0.6f));
    EXPECT_TRUE(seen(0.4f));
}

TEST_F(GpuTest, StencilCountsAndMasks) {
    c.device->SetRenderState(RS_STENCILENABLE, 1);
    // The white quad raises the stencil from 0 to 1 where it is drawn, in the left half.
    c.device->SetRenderState(RS_STENCILPASS, STENCILOP_INCRSAT);
    c.Quad(0, 0, 8, 16);
    c.device->SetRenderState(RS_STENCILPASS, STENCILOP_KEEP);
    // The red quad passes where the stencil is not 1, which is the right half. Pixels 7 and 8 are
    // the two sides of that border.
    c.device->SetRenderState(RS_STENCILFUNC, CMP_NOTEQUAL);
    c.device->SetRenderState(RS_STENCILREF, 1);
    c.Quad(0, 0, 16, 16, 0xffff0000);
    EXPECT_EQ(c.Pixel(7, 8), 0xffffffff);
    EXPECT_EQ(c.Pixel(8, 8), 0xffff0000);
}

TEST_F(GpuTest, ClearIgnoresMasksButNotRectangleAndViewport) {
    // An OpenGL clear obeys the write masks and takes no notice of the viewport, the reverse of
    // what is expected here, so the device has to see to both.
    c.device->SetRenderState(RS_COLORWRITEENABLE, 0);
    c.device->SetRenderState(RS_ZWRITEENABLE, 0);
    c.device->SetViewport({2, 2, 8, 8});
    // Meets the viewport in x from 2 to 5 and y from 2 to 9. The points below lie just inside that
    // area and just outside it.
    GpuRect rect{0, 0, 6, 16};
    c.device->Clear(&rect, CLEAR_TARGET | CLEAR_ZBUFFER, 0xff112233, 0.2f, 0);
    for (auto [x, y, inside] : {std::tuple{2, 2, true}, {5, 9, true}, {1, 5, false}, {6, 5, false}, {4, 10, false}})
        EXPECT_EQ(c.Pixel(x, y), inside ? 0xff112233 : 0xff000000) << x << "," << y;
    c.device->SetViewport({0, 0, 16, 16});
    c.device->SetRenderState(RS_COLORWRITEENABLE, 15);
    // Lies behind the 0.2 that the clear wrote inside the area, but before the depth left outside
    // it.
    c.Quad(0, 0, 16, 16, 0xffffffff, 0.5f);
    EXPECT_EQ(c.Pixel(4, 4), 0xff112233);   // its depth was cleared as well
    EXPECT_EQ(c.Pixel(8, 4), 0xffffffff);
}

// ---- Fog ----

// Cameras look along z. Draws a white quad over the view at a depth and gives the grey that black fog leaves.
static int FogAt(GpuCanvas& c, float depth, float sideways = 0) {
    // For row vectors: x and y stay, and w becomes the depth in camera space. At depth d the view
    // therefore reaches from -d to d.
    Mat4 projection{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, -0.1f, 0}}};
    c.device->SetTransform(TS_PROJECTION, projection);
    c.device->SetTransform(TS_VIEW, math_FloatIdentity());
    c.device->SetTransform(TS_WORLD, math_FloatTranslation(0, 0, depth));
    // Twice the half width of the view, so the quad fills the target at any depth and the pixel in
    // the middle is covered.
    float e = depth * 2 + sideways;
    Vec3 v[4] = {{-e, e, 0}, {e, e, 0}, {-e, -e, 0}, {e, -e, 0}};
    c.device->SetFVF(FVF_XYZ);
    c.device->Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER, 0xff0000ff, 1, 0);
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    c.device->SetFVF(FVF_2D);
    return static_cast<int>(c.Pixel(8, 8) & 255);
}

TEST_F(GpuTest, FogByVertexAndByPixel) {
    c.device->SetRenderState(RS_FOGENABLE, 1);
    EXPECT_EQ(FogAt(c, 20), 255);   // no mode, no fog
    c.device->SetRenderStateF(RS_FOGSTART, 10);
    c.device->SetRenderStateF(RS_FOGEND, 30);
    c.device->SetRenderState(RS_FOGVERTEXMODE, FOG_LINEAR);
    // Linear fog leaves (30 - 15) / (30 - 10) = 0.75 of the white, or 191. The next two depths lie
    // before the start and behind the end, where the share is clamped to 1 and 0.
    EXPECT_NEAR(FogAt(c, 15), 191, 1);
    EXPECT_NEAR(FogAt(c, 8), 255, 1);
    EXPECT_NEAR(FogAt(c, 40), 0, 1);
    // By range, a corner 30 to the side, 30 up and 15 deep is 45 away. That is past the end of the
    // fog, while its depth alone would leave three quarters.
    c.device->SetRenderState(RS_RANGEFOGENABLE, 1);
    EXPECT_LT(FogAt(c, 15), 30);   // the corners are twice as far away
    c.device->SetRenderState(RS_FOGVERTEXMODE, FOG_EXP);
    c.device->SetRenderState(RS_RANGEFOGENABLE, 0);
    // Chosen so that e to the power of -density x 100 is 1/64, and 255 / 64 is about 4.
    c.device->SetRenderStateF(RS_FOGDENSITY, std::log(64.0f) / 100);
    EXPECT_NEAR(FogAt(c, 100), 4, 1);   // 1/64 at the end distance
    c.device->SetRenderState(RS_FOGTABLEMODE, FOG_EXP);
    // Half the distance leaves the square root of 1/64: 1/8 of 255 is 32.
    EXPECT_NEAR(FogAt(c, 50), 32, 1);
    EXPECT_NEAR(FogAt(c, 100), 4, 1);
}

TEST_F(GpuTest, FogOfPretransformedVertices) {
    c.device->SetRenderState(RS_FOGENABLE, 1);
    c.device->SetRenderState(RS_FOGCOLOR, 0xff0000);
    // Vertices that are already transformed carry their fog in the alpha of the specular colour:
    // 40 of FF keeps a quarter of the green, and the red fog fills the rest.
    c.Quad(0, 0, 16, 16, 0xff00ff00, 0.5f, 0x40000000);   // a quarter of it shows
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xffbf4000));
    c.device->SetRenderState(RS_FOGTABLEMODE, FOG_LINEAR);
    c.device->SetRenderStateF(RS_FOGSTART, 0);
    c.device->SetRenderStateF(RS_FOGEND, 4);
    // The fourth number is 1 / w, so 0.5 means a depth of 2, halfway to the end at 4. The table
    // mode works from that depth and mixes white and red half and half.
    Vertex2D v[4] = {{0, 0, 0, 0.5f}, {16, 0, 0, 0.5f}, {0, 16, 0, 0.5f}, {16, 16, 0, 0.5f}};   // 2 from the camera
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xffff8080));
}

// ---- Textures ----

TEST_F(GpuTest, EveryFormatReadsItsChannels) {
    struct {
        GpuFormat format;
        uint32_t argb;   // of texels written as 80:C0,40,20
    } cases[] = {
        {FMT_A8R8G8B8, 0x80c04020}, {FMT_X8R8G8B8, 0xffc04020},
        {FMT_R5G6B5, 0xffc54121},   {FMT_A8, 0x80000000},
        {FMT_L8, 0xff595959},       {FMT_A8L8, 0x80595959},
        {FMT_G16R16, 0xffc040ff},   {FMT_R16F, 0xffc0ffff},
        {FMT_R32F, 0xffc0ffff},     {FMT_A16B16G16R16F, 0x80c04020},
        {FMT_A4R4G4B4, 0x88bb4422}, {FMT_A1R5G5B5, 0xffc54221},
        {FMT_DXT1, 0xffc54121},     {FMT_DXT3, 0x88c54121},
        {FMT_DXT5, 0x80c54121},
    };
    // Alpha is taken from the texture as well, so the comparison covers all four channels.
    c.Stage(0, TOP_SELECTARG1, TA_TEXTURE, TA_TEXTURE, TOP_SELECTARG1, TA_TEXTURE);
    for (const auto& t : cases) {
        GpuTextureRef texture;
        ASSERT_EQ(c.device->CreateTexture({.width = 4, .height = 4, .format = t.format}, &texture), GPU_OK) << t.format;
        // The same texel is handed over as A8R8G8B8 each time and converted on writing. L8 keeps a
        // weighted grey, about 0.21 x C0 + 0.72 x 40 + 0.07 x 20 = 59. Colours that the R and G
        // formats lack read as FF, those of A8 as 0.
        std::vector<uint32_t> texels(16, 0x80c04020);
        ASSERT_EQ(c.device->WriteSurface({texture}, gpu_WrapPixels(FMT_A8R8G8B8, 4, 4, texels.data())), GPU_OK);
        c.device->SetTexture(0, texture);
        c.Quad(0, 0, 16, 16);
        EXPECT_TRUE(Near(c.Pixel(8, 8), t.argb, 8)) << t.format;
        // Reading the surface back must agree with what sampling showed, missing channels
        // included.
        EXPECT_TRUE(Near(c.Pixel({texture}, 1, 1), t.argb, 8)) << t.format;
    }
}

TEST_F(GpuTest, SamplersBelongToStages) {
    GpuTextureRef t = c.Texture(2, 1, {0xffff0000, 0xff0000ff});
    c.device->SetTexture(0, t);
    auto at = [&](float u) {
        Vertex2D v[4] = {{0, 0}, {16, 0}, {0, 16}, {16, 16}};
        // All corners get one coordinate, so the whole quad samples a single point and the texture
        // counts as magnified.
        for (Vertex2D& one : v) one.u0 = u, one.v0 = 0.5f;
        c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
        return c.Pixel(8, 8);
    };
    EXPECT_EQ(at(1.25f), 0xffff0000);   // wraps
    c.device->SetSamplerState(0, SAMP_ADDRESSU, ADDRESS_CLAMP);
    // Wrapping took 1.25 to 0.25, in the red texel. Clamping holds it at the right edge, in the
    // blue one.
    EXPECT_EQ(at(1.25f), 0xff0000ff);
    c.device->SetSamplerState(0, SAMP_MAGFILTER, TEXF_LINEAR);
    // 0.5 lies midway between the texel centres at 0.25 and 0.75, so both colours have an equal
    // share.
    EXPECT_TRUE(Near(at(0.5f), 0xff800080));
}

TEST_F(GpuTest, OnlyLevelsThatExistAreSampled) {
    GpuTextureRef t;
    // A full chain for 64 x 64 would have seven levels. OpenGL does not sample a mipmapped texture
    // with levels missing unless it is told where the chain ends.
    ASSERT_EQ(c.device->CreateTexture({.width = 64, .height = 64, .levels = 2}, &t), GPU_OK);
    for (int l = 0; l < 2; ++l) {
        std::vector<uint32_t> texels(64 * 64, l ? 0xff00ff00 : 0xffff0000);
        c.device->WriteSurface({t, 0, l}, gpu_WrapPixels(FMT_A8R8G8B8, 64 >> l, 64 >> l, texels.data()));
    }
    c.device->SetTexture(0, t);
    c.device->SetSamplerState(0, SAMP_MIPFILTER, TEXF_LINEAR);
    // 64 texels on 4 pixels are 16 to 1, and the logarithm of 16 to base two is 4. The lookup has
    // to stop at level 1, the green one.
    c.Quad(0, 0, 4, 4);   // wants level 4
    EXPECT_EQ(c.Pixel(2, 2), 0xff00ff00);
    c.device->SetSamplerState(0, SAMP_MIPFILTER, TEXF_NONE);
    c.Quad(0, 0, 4, 4);
    EXPECT_EQ(c.Pixel(2, 2), 0xffff0000);
    c.device->SetSamplerState(0, SAMP_MIPFILTER, TEXF_POINT);
    // This state names the largest level that may be used, so 1 shuts out level 0 even for a
    // magnified texture.
    c.device->SetSamplerState(0, SAMP_MAXMIPLEVEL, 1);
    Vertex2D v[4] = {{0, 0}, {16, 0}, {0, 16}, {16, 16}};   // one texel over all: wants level 0
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    EXPECT_EQ(c.Pixel(8, 8), 0xff00ff00);
}

TEST_F(GpuTest, LowerLevelsAreBoxFiltered) {
    for (GpuFormat format : {FMT_A8R8G8B8, FMT_L8}) {
        GpuTextureRef t;
        // Zero levels ask for the full chain: 4 x 2, 2 x 1 and 1 x 1.
        ASSERT_EQ(c.device->CreateTexture({.width = 4, .height = 2, .levels = 0, .format = format}, &t), GPU_OK);
        EXPECT_EQ(t->info.levels, 3);
        // Left block: (0 + 100 + 200 + 100) / 4 = 100, or 64 in hex. Right block: (10 + 20 + 30 +
        // 40) / 4 = 25, or 19. The last level is their mean, 62.5, and has been rounded twice,
        // hence its wider tolerance.
        std::vector<uint32_t> texels = {0xff000000, 0xff646464, 0xff0a0a0a, 0xff141414,
                                        0xffc8c8c8, 0xff646464, 0xff1e1e1e, 0xff282828};
        c.device->WriteSurface({t}, gpu_WrapPixels(FMT_A8R8G8B8, 4, 2, texels.data()));
        ASSERT_EQ(c.device->FilterLevels(t), GPU_OK);
        EXPECT_TRUE(Near(c.Pixel({t, 0, 1}, 0, 0), 0xff646464));
        EXPECT_TRUE(Near(c.Pixel({t, 0, 1}, 1, 0), 0xff191919));
        EXPECT_TRUE(Near(c.Pixel({t, 0, 2}, 0, 0), 0xff3e3e3e, 2));
    }
}

TEST_F(GpuTest, VolumesAndTheirLevels) {
    GpuTextureRef t;
    ASSERT_EQ(
        c.device->CreateTexture({.kind = GpuTextureKind::Volume, .width = 1, .height = 1, .depth = 4, .levels = 0}, &t),
        GPU_OK);
    GpuPixels p = gpu_NewPixels(FMT_A8R8G8B8, 1, 1, 4);
    // One slice is one pixel of four bytes, so slice z starts at z x 4. The blues are 0, 60, 120
    // and 180, with full alpha.
    for (size_t z = 0; z < 4; ++z) p.bytes[z * 4] = static_cast<uint8_t>(z * 60), p.bytes[z * 4 + 3] = 255;
    ASSERT_EQ(c.device->WriteSurface({t}, p), GPU_OK);
    ASSERT_EQ(c.device->FilterLevels(t), GPU_OK);
    GpuPixels half;
    ASSERT_EQ(c.device->ReadSurface({t, 0, 1}, &half), GPU_OK);
    // Depth halves along with the other sides, and each new slice is the mean of two: (0 + 60) / 2
    // = 30 and (120 + 180) / 2 = 150.
    EXPECT_EQ(half.depth, 2);
    EXPECT_NEAR(half.bytes[0], 30, 1);
    EXPECT_NEAR(half.bytes[4], 150, 1);

    struct {
        float x, y, z, w, u, v, s;
    } v[4] = {
        {0, 0, 0, 1, 0, 0, 0.6f}, {16, 0, 0, 1, 0, 0, 0.6f}, {0, 16, 0, 1, 0, 0, 0.6f}, {16, 16, 0, 1, 0, 0, 0.6f}};
    c.device->SetTexture(0, t);
    // Bit 16 says that the first coordinate set has three numbers, to match u, v and s in the
    // struct. The third one, 0.6 of 4 slices, falls at 2.4.
    c.device->SetFVF(FVF_XYZRHW | FVF_TEX1 | 1u << 16);
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    EXPECT_EQ(c.Pixel(8, 8), 0xff000078);   // slice 2
}

TEST_F(GpuTest, ImageFilesBecomeTextures) {
    uint32_t texels[4] = {0xff000000, 0xff646464, 0xffc8c8c8, 0xff646464};
    Bytes file = gpu_WritePicture(gpu_ConvertPixels(gpu_WrapPixels(FMT_A8R8G8B8, 2, 2, texels), FMT_L8), FILE_DDS);
    GpuTextureRef own, converted;
    GpuTextureInfo info;
    // Levels of -1 keep as many as the file holds, here one, and the format stays that of the
    // file.
    ASSERT_EQ(gpu_LoadTexture(*c.device, file, {.levels = -1}, &own, &info), GPU_OK);
    EXPECT_EQ(info.format, FMT_L8);
    EXPECT_EQ(own->info.levels, 1);
    // Without a wish about levels the chain is completed: level 1 is the mean of the four greys,
    // (0 + 100 + 200 + 100) / 4 = 100.
    ASSERT_EQ(gpu_LoadTexture(*c.device, file, {.format = FMT_A8R8G8B8}, &converted), GPU_OK);
    EXPECT_EQ(converted->info.format, FMT_A8R8G8B8);
    EXPECT_TRUE(Near(c.Pixel({converted, 0, 1}, 0, 0), 0xff646464));   // the level that the file lacks
    GpuImageFile back;
    ASSERT_EQ(gpu_ReadTexture(*c.device, own, &back), GPU_OK);
    // Loading and saving must give back the very same bytes, header included.
    EXPECT_EQ(gpu_WriteDds(back), file);
    file.pop_back();
    // With its last byte gone the file is too short for the picture that its header announces, and
    // it must be refused.
    EXPECT_NE(gpu_LoadTexture(*c.device, file, {}, &own), GPU_OK);
}

// ---- Coordinates and light ----

// A quad of 2 x 2 units, 5 before the camera, with a normal towards it and one coordinate pair.
static void DrawWorldQuad(GpuCanvas& c) {
    struct {
        Vec3 at, normal;
        float u, v;
    } v[4] = {{{-1, 1, 5}, {0, 0, -1}, 0, 0},
              {{1, 1, 5}, {0, 0, -1}, 1, 0},
              {{-1, -1, 5}, {0, 0, -1}, 0, 1},
              {{1, -1, 5}, {0, 0, -1}, 1, 1}};
    // Keeps w at 1, so nothing shrinks with distance and the quad from -1 to 1 covers the whole
    // target. Its depth becomes 5 x 0.1 = 0.5.
    c.device->SetTransform(
        TS_PROJECTION, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.1f, 0}, {0, 0, 0, 1}}});   // flat: x and y fill the view
    c.device->SetFVF(FVF_XYZ | FVF_NORMAL | FVF_TEX1);
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
}

TEST_F(GpuTest, CoordinatesAreMovedGeneratedAndProjected) {
    std::vector<uint32_t> texels;   // red tells the column, green the row, of 16 x 16
    // Column and row each go into the upper four bits of a channel, where the lambda below picks
    // them out again. A wrong lookup thus tells which texel was hit.
    for (uint32_t i = 0; i < 256; ++i) texels.push_back(0xff000000 | (i % 16) << 20 | (i / 16) << 12);
    c.device->SetTexture(0, c.Texture(16, 16, texels));
    auto texel = [&](int x, int y) {
        DrawWorldQuad(c);
        uint32_t p = c.Pixel(x, y);
        return std::pair{p >> 20 & 15, p >> 12 & 15};
    };
    using Texel = std::pair<uint32_t, uint32_t>;
    // Corners of the quad are pixel corners here, its texels lie half a pixel off: look between the seams.
    auto shifted = [&](float dx, float dy) {
        Mat4 m = math_FloatIdentity();
        // The shift stands in the third row because a pair of coordinates is extended by a 1 in
        // third place. The 1/32 is half a texel of 16 and leads to the middle of one.
        m.m[2][0] = dx + 1 / 32.0f, m.m[2][1] = dy + 1 / 32.0f;   // pairs are (u, v, 1, 0)
        return m;
    };
    c.device->SetTransform(TS_TEXTURE0, shifted(0.25f, 0.5f));
    c.device->SetTextureStageState(0, TSS_TEXTURETRANSFORMFLAGS, TTFF_COUNT2);
    EXPECT_EQ(texel(2, 3), Texel(6, 11));
    EXPECT_EQ(texel(14, 3), Texel(2, 11));   // wraps

    // Camera-space x and y of -1 to 1 become 0 to 1, downwards; then the same through a division by the third.
    Mat4 fromCamera{{{0.5f, 0, 0, 0}, {0, -0.5f, 0, 0}, {0, 0, 0, 0}, {0.5f + 1 / 32.0f, 0.5f + 1 / 32.0f, 0, 1}}};
    c.device->SetTransform(TS_TEXTURE0, fromCamera);
    c.device->SetTextureStageState(0, TSS_TEXCOORDINDEX, TCI_CAMERASPACEPOSITION);
    EXPECT_EQ(texel(2, 3), Texel(2, 3));
    // Both results become four times as large, and the third, 0.8 x 5 = 4, divides them again. The
    // same texels as before prove that the division takes place.
    for (auto& row : fromCamera.m) row[0] *= 4, row[1] *= 4;
    fromCamera.m[2][2] = 0.8f;   // z is 5: divide by 4
    c.device->SetTransform(TS_TEXTURE0, fromCamera);
    c.device->SetTextureStageState(0, TSS_TEXTURETRANSFORMFLAGS, TTFF_COUNT3 | TTFF_PROJECTED);
    EXPECT_EQ(texel(9, 12), Texel(9, 12));
}

TEST_F(GpuTest, CubeFacesAreDrawnAndFoundByDirection) {
    GpuTextureRef cube;
    ASSERT_EQ(c.device->CreateTexture(
                  {.kind = GpuTextureKind::Cube, .width = 8, .height = 8, .usage = USAGE_RENDERTARGET}, &cube),
              GPU_OK);
    // Kept so that drawing can return to it after the six faces have been targets.
    GpuSurface back = c.device->GetRenderTarget();
    for (int face = 0; face < 6; ++face) {   // each face's colour, with a white upper left quarter
        ASSERT_EQ(c.device->SetRenderTarget({cube, face}), GPU_OK);
        c.device->SetDepthStencilSurface({});
        // Face f gets the blue (f + 1) x 20, from 20 to C0, so a lookup that lands on the wrong
        // face can be named by its colour.
        c.device->Clear(nullptr, CLEAR_TARGET, 0xff000000u + static_cast<uint32_t>(face + 1) * 0x20, 1, 0);
        c.Quad(0, 0, 4, 4);
    }
    c.device->SetRenderTarget(back);
    c.device->SetTexture(0, cube);
    // The middle of each face, and a direction into its upper left quarter: left is opposite to up x forward.
    struct {
        Vec3 forward, up;
    } faces[6] = {{{1, 0, 0}, {0, 1, 0}},  {{-1, 0, 0}, {0, 1, 0}}, {{0, 1, 0}, {0, 0, -1}},
                  {{0, -1, 0}, {0, 0, 1}}, {{0, 0, 1}, {0, 1, 0}},  {{0, 0, -1}, {0, 1, 0}}};
    auto look = [&](Vec3 d) {
        struct {
            float x, y, z, w;
            Vec3 d;
        } v[4] = {{0, 0, 0, 1, d}, {16, 0, 0, 1, d}, {0, 16, 0, 1, d}, {16, 16, 0, 1, d}};
        c.device->SetFVF(FVF_XYZRHW | FVF_TEX1 | 1u << 16);
        c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
        return c.Pixel(8, 8);
    };
    for (uint32_t f = 0; f < 6; ++f) {
        // Up x forward gives right in a left-handed space. For the first face that is (0, 1, 0) x
        // (1, 0, 0) = (0, 0, -1).
        Vec3 right = math_Cross(faces[f].up, faces[f].forward);
        // Lower right and upper right must show the face's colour and upper left the white. A face
        // that is mirrored or upside down moves the white quarter and fails one of the three.
        EXPECT_EQ(look(faces[f].forward + faces[f].up * -0.5f + right * 0.5f), 0xff000000 + (f + 1) * 0x20) << f;
        EXPECT_EQ(look(faces[f].forward + faces[f].up * 0.5f + right * -0.5f), 0xffffffff) << f;
        EXPECT_EQ(look(faces[f].forward + faces[f].up * 0.5f + right * 0.5f), 0xff000000 + (f + 1) * 0x20) << f;
    }

    // The quad faces the camera, so its reflections go back along -z.
    c.device->SetTextureStageState(0, TSS_TEXCOORDINDEX, TCI_CAMERASPACEREFLECTION);
    DrawWorldQuad(c);
    // The sixth face looks along -z and has the blue 6 x 20 = C0. The pixel lies just below the
    // middle, clear of the white upper quarter.
    EXPECT_EQ(c.Pixel(9, 9) & 0xff, 6 * 0x20u);
}

TEST_F(GpuTest, LightsOfEachKind) {
    c.Stage(0, TOP_SELECTARG1, TA_DIFFUSE);
    c.device->SetRenderState(RS_LIGHTING, 1);
    c.device->SetRenderState(RS_AMBIENT, 0x202020);
    // The alpha of a lit vertex is that of the diffuse material, 0.5, which is the 80 at the front
    // of each expected colour below.
    c.device->SetMaterial({.diffuse = {1, 0.5f, 1, 0.5f}, .ambient = {0, 0, 1, 1}, .emissive = {0.25f, 0, 0, 0}});
    DrawWorldQuad(c);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80400020));   // emissive, and ambient light on ambient blue

    // The direction has length 5 and must be normalized: 4 / 5 = 0.8 against the normal. Red is
    // 0.5 x 0.8 = 0.4 on top of 0.25 emissive, or A6; green is 0.5 x 0.5 x 0.8 = 0.2, or 33.
    GpuLight sun{.diffuse = {0.5f, 0.5f, 0, 1}, .direction = {0, 3, 4}};   // 0.8 of it straight on
    // Light numbers are free names and not positions in a short list; 4101 and 7 are used alike.
    c.device->SetLight(4101, sun);
    c.device->LightEnable(4101, true);
    DrawWorldQuad(c);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80a63320));
    // Switched off again, so that the lamp below is measured without it.
    c.device->LightEnable(4101, false);

    GpuLight lamp{.type = LIGHT_POINT,
                  .diffuse = {0, 1, 0, 1},
                  .position = {0, 0, 1},
                  .range = 10,
                  .attenuation0 = 1,
                  .attenuation1 = 0.25f};
    c.device->SetLight(7, lamp);
    c.device->LightEnable(7, true);
    DrawWorldQuad(c);   // the corners are about 4.24 away and lit at cos 0.943: 0.5 x 0.943 / 2.06
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80403a20));
    lamp.range = 4;   // no vertex within reach
    // Light 7 stays enabled while its values change, so the next draw has to take up the new ones
    // without another LightEnable.
    c.device->SetLight(7, lamp);
    DrawWorldQuad(c);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80400020));

    // A spot whose outer cone, 60 degrees wide, holds the corners 19.5 degrees off its axis; halfway to the inner one.
    lamp = {.type = LIGHT_SPOT,
            .diffuse = {0, 1, 0, 1},
            .position = {0, 0, 1},
            .direction = {0, 0, 1},
            .range = 10,
            .falloff = 1,
            .attenuation0 = 1,
            .theta = 0.0f,
            .phi = 1.04719755f};
    c.device->SetLight(7, lamp);
    DrawWorldQuad(c);   // (0.943 - 0.866) / (1 - 0.866) x 0.943 x 0.5
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80404520, 2));
    // Half of 0.6 radians is 17.2 degrees, less than the 19.5 at which the corners lie.
    lamp.phi = 0.6f;   // they lie outside
    c.device->SetLight(7, lamp);
    DrawWorldQuad(c);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0x80400020));
}

// ---- Targets ----

TEST_F(GpuTest, PicturesDrawnIntoTexturesStandUpright) {
    GpuTextureRef t, depth;
    ASSERT_EQ(c.device->CreateTexture({.width = 4, .height = 4, .usage = USAGE_RENDERTARGET}, &t), GPU_OK);
    ASSERT_EQ(
        c.device->CreateTexture({.width = 4, .height = 4, .format = FMT_D16, .usage = USAGE_DEPTHSTENCIL}, &depth),
        GPU_OK);
    // Both surfaces are kept, because target and depth are exchanged together here and have to
    // come back together.
    GpuSurface back = c.device->GetRenderTarget(), backDepth = c.device->GetDepthStencilSurface();
    ASSERT_EQ(c.device->SetRenderTarget({t}), GPU_OK);
    ASSERT_EQ(c.device->SetDepthStencilSurface({depth}), GPU_OK);
    GpuViewport v;
    c.device->GetViewport(&v);
    // A new target sets the viewport to its whole size, without a call for it.
    EXPECT_EQ(v, (GpuViewport{0, 0, 4, 4, 0, 1}));
    c.device->Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER, 0xff0000ff, 1, 0);
    // Only the top row is red. OpenGL counts rows from the bottom, so a drawn texture that was not
    // turned over would show its red row last.
    c.Quad(0, 0, 4, 1, 0xffff0000);
    c.device->SetRenderTarget(back);
    c.device->SetDepthStencilSurface(backDepth);
    c.device->SetTexture(0, t);
    c.Quad(4, 4, 8, 8);
    EXPECT_EQ(c.Pixel(5, 4), 0xffff0000);
    EXPECT_EQ(c.Pixel(5, 5), 0xff0000ff);
    EXPECT_EQ(c.Pixel(5, 7), 0xff0000ff);

    // Stretched on the device, the right way up as well.
    GpuRect half{0, 8, 16, 16};
    ASSERT_EQ(c.device->StretchRect({t}, nullptr, back, &half, TEXF_POINT), GPU_OK);
    EXPECT_EQ(c.Pixel(1, 9), 0xffff0000);
    EXPECT_EQ(c.Pixel(1, 10), 0xff0000ff);
    // One column wider than the target. The copy is refused and not cut to fit.
    GpuRect outside{0, 8, 17, 16};
    EXPECT_NE(c.device->StretchRect({t}, nullptr, back, &outside, TEXF_POINT), GPU_OK);
}

TEST(Gpu, DrawsStayInTheScissorRectangle) {
    GpuCanvas c;
    ASSERT_TRUE(c.device);
    // Left, top, right and bottom, the last two not included: x from 2 to 5 and y from 3 to 4.
    GpuRect part{2, 3, 6, 5};
    c.device->SetScissorRect(&part);
    c.Quad(0, 0, 16, 16);
    EXPECT_EQ(c.Pixel(2, 3) & 0xFFFFFF, 0xFFFFFFu);
    EXPECT_EQ(c.Pixel(5, 4) & 0xFFFFFF, 0xFFFFFFu);
    for (auto [x, y] : {std::pair(1, 3), {6, 4}, {3, 2}, {3, 5}})
        EXPECT_EQ(c.Pixel(x, y) & 0xFFFFFF, 0u) << x << "," << y;
    c.device->Clear(nullptr, CLEAR_TARGET, 0xFF0000FF, 1, 0);
    EXPECT_EQ(c.Pixel(10, 10) & 0xFFFFFF, 0x0000FFu);   // clearing does not care
    // A null rectangle lifts the limit again.
    c.device->SetScissorRect(nullptr);
    c.Quad(0, 0, 16, 16);
    EXPECT_EQ(c.Pixel(10, 10) & 0xFFFFFF, 0xFFFFFFu);
}

TEST_F(GpuTest, AFailedResetCanBeTriedAgain) {
    // More than a million pixels wide is beyond what the device can make. The failure leaves it
    // without targets until a later Reset succeeds.
    EXPECT_NE(c.device->Reset({.width = 1 << 20, .height = 16}), GPU_OK);
    EXPECT_EQ(c.device->TestCooperativeLevel(), GPU_NOT_RESET);
    c.Quad(0, 0, 16, 16);   // draws nothing
    EXPECT_NE(c.device->Present(), GPU_OK);
    // The same device goes on with a new size; pixel (15, 9) lies in the last of its ten rows.
    EXPECT_EQ(c.device->Reset({.width = 20, .height = 10, .format = FMT_A8R8G8B8}), GPU_OK);
    EXPECT_EQ(c.device->TestCooperativeLevel(), GPU_OK);
    c.Quad(0, 0, 16, 16, 0xff00ff00);
    EXPECT_EQ(c.Pixel(15, 9), 0xff00ff00);
    EXPECT_EQ(c.device->Present(), GPU_OK);
}

TEST(Gpu, AntialiasedTargetsAreResolvedWhenRead) {
    GpuCanvas c(16, 16, 4);
    ASSERT_TRUE(c.device);
    // The long edge runs along x + y = 16, right through pixel (8, 8). Some of its samples are
    // covered and some are not, which gives a grey.
    Vertex2D v[3] = {{0, 0}, {16, 0}, {0, 16}};
    c.device->DrawPrimitiveUP(PT_TRIANGLELIST, 1, v, sizeof v[0]);
    uint32_t grey = c.Pixel(8, 8) & 255;   // on the slanted edge
    EXPECT_GT(grey, 30u);
    EXPECT_LT(grey, 225u);
    GpuTextureRef t;
    ASSERT_EQ(c.device->CreateTexture({.width = 8, .height = 8, .usage = USAGE_RENDERTARGET}, &t), GPU_OK);
    // Resolves the samples and halves the size in one call. Texel (1, 1) comes from pixels well
    // inside the triangle, so it must be pure white.
    ASSERT_EQ(c.device->StretchRect(c.device->GetBackBuffer(), nullptr, {t}, nullptr, TEXF_LINEAR), GPU_OK);
    EXPECT_EQ(c.Pixel({t}, 1, 1), 0xffffffff);
}

TEST_F(GpuTest, WindowShowsTheBackBufferThroughTheGammaRamp) {
    c.Quad(0, 0, 16, 4, 0xff402000);
    uint16_t ramp[3][256];
    // Doubles the brightness. Multiplying by 257 spreads 8 bits over 16, as 255 x 257 = 65535, and
    // the upper half is held at that limit.
    for (int i = 0; i < 256; ++i)
        ramp[0][i] = ramp[1][i] = ramp[2][i] = static_cast<uint16_t>(std::min(65535, i * 2 * 257));
    ASSERT_EQ(c.device->Present(), GPU_OK);
    GpuPixels window = gl_ReadWindow();
    // Must hold before the bytes are indexed, so it ends the test if it fails.
    ASSERT_EQ(window.width, 16);
    EXPECT_EQ(window.bytes[2], 0x40);   // the top row
    EXPECT_EQ(window.bytes[static_cast<size_t>(window.pitch * 4 + 2)], 0);
    // The ramp takes effect on the way to the window: 40 becomes 80 and 20 becomes 40 there.
    c.device->SetGammaRamp(ramp);
    c.device->Present();
    window = gl_ReadWindow();
    EXPECT_EQ(window.bytes[2], 0x80);
    EXPECT_EQ(window.bytes[1], 0x40);
    EXPECT_EQ(c.Pixel(0, 0), 0xff402000);   // the back buffer keeps its own
}

TEST(Gpu, ShowsInTheProgramsWindowThatCameLater) {
    GpuCanvas().device.reset();   // the context is made in the hidden window
    ASSERT_TRUE(win_Create("gpu", 64, 24, {}));
    win_SetMode(32, 24, false);
    SDL_SetWindowSize(win_Sdl(), 64, 24);   // wider than the picture, which keeps its shape
    std::shared_ptr<GpuDevice> device;
    // A picture of 4 to 3 in a window 64 wide and 24 high becomes 32 x 24. That leaves (64 - 32) /
    // 2 = 16 black columns on each side, and the picture fills columns 16 to 47.
    GpuPresentation presentation{.width = 16, .height = 12, .window = gpu_Window()};
    ASSERT_EQ(gpu_Open()->CreateDevice(0, false, presentation, &device), GPU_OK);
    device->Clear(nullptr, CLEAR_TARGET, 0xff336699, 1, 0);
    EXPECT_EQ(device->Present(nullptr, gpu_Window()), GPU_OK);
    GpuPixels window = gl_ReadWindow();
    EXPECT_EQ(window.width, 64);
    EXPECT_EQ(window.bytes[15 * 4 + 2], 0);   // black at the sides
    EXPECT_EQ(window.bytes[16 * 4 + 2], 0x33);
    EXPECT_EQ(window.bytes[47 * 4 + 2], 0x33);
    EXPECT_EQ(window.bytes[48 * 4 + 2], 0);
    EXPECT_EQ(device->Present(nullptr, reinterpret_cast<Window*>(&device)), GPU_FAILED);   // somebody else's
    // The device goes before the window that it presents to.
    device.reset();
    win_Destroy();
    GpuCanvas again;   // and back to the hidden one
    ASSERT_TRUE(again.device);
    again.Quad(0, 0, 16, 16);
    EXPECT_EQ(again.Pixel(8, 8), 0xffffffff);
}

TEST_F(GpuTest, WorkBetweenDrawsDisturbsNothing) {
    GpuTextureRef t = c.Texture(2, 2, {0xff00ff00, 0xff00ff00, 0xff00ff00, 0xff00ff00}, 2), other;
    c.device->SetTexture(0, t);
    c.device->SetViewport({0, 0, 8, 16});
    c.device->SetRenderState(RS_ALPHABLENDENABLE, 1);
    // Adding makes the draws count: each one raises the green by 40, so a draw that was lost or
    // done with changed states shows in the sum.
    c.device->SetRenderState(RS_DESTBLEND, BLEND_ONE);
    auto draw = [&] {
        c.Quad(0, 0, 16, 16, 0xff404040);
        return c.Pixel(4, 4) >> 8 & 255;
    };
    EXPECT_EQ(draw(), 0x40u);
    uint16_t ramp[3][256] = {};
    // The ramp is all zero and blackens the window. The back buffer must not notice, or the next
    // draw would not reach 80.
    c.device->SetGammaRamp(ramp);
    c.device->Present();
    EXPECT_EQ(draw(), 0x80u);
    // Making a texture, filtering levels and copying a surface need bindings and targets of their
    // own inside the device. The next draw must find the test's texture, blending and viewport
    // again.
    other = c.Flat(0xffffffff);
    c.device->FilterLevels(t);
    c.device->StretchRect(c.device->GetBackBuffer(), nullptr, c.device->GetBackBuffer(), nullptr, TEXF_POINT);
    EXPECT_EQ(draw(), 0xc0u);
    EXPECT_EQ(c.Pixel(9, 4), 0xff000000);
    c.device->Reset({.width = 16, .height = 16, .format = FMT_A8R8G8B8});
    // The sum starts again at 40 because the back buffer is new, while blending and texture are
    // still set.
    EXPECT_EQ(draw(), 0x40u);   // states and textures survive; targets and viewport are new
    EXPECT_EQ(c.Pixel(9, 4), 0xff004000);
    EXPECT_NE(c.device->Reset({.width = 1 << 20, .height = 16}), GPU_OK);   // nothing to draw into, but no harm
    c.Quad(0, 0, 16, 16);
    EXPECT_NE(c.device->Clear(nullptr, CLEAR_TARGET, 0, 1, 0), GPU_OK);
    EXPECT_EQ(c.device->Reset({.width = 16, .height = 16, .format = FMT_A8R8G8B8}), GPU_OK);
    EXPECT_EQ(draw(), 0x40u);
}

// ---- Buffers ----

TEST_F(GpuTest, LocksKeepWhatEarlierDrawsUse) {
    c.Stage(0, TOP_SELECTARG1, TA_DIFFUSE);
    GpuBufferRef vertices, indices;
    // Room for two sets of four vertices; the tests below write one set at a time.
    ASSERT_EQ(c.device->CreateVertexBuffer(8 * sizeof(Vertex2D), USAGE_DYNAMIC, &vertices), GPU_OK);
    ASSERT_EQ(c.device->CreateIndexBuffer(12, 0, &indices), GPU_OK);
    auto put = [&](int first, float x, uint32_t color, uint32_t flags) {   // a column four pixels wide
        void* data = nullptr;
        // The offset is in bytes, so the number of the first vertex is multiplied by the size of
        // one.
        ASSERT_EQ(vertices->Lock(first * static_cast<int>(sizeof(Vertex2D)), 4 * sizeof(Vertex2D), flags, &data),
                  GPU_OK);
        Vertex2D v[4] = {{x, 0, 0, 1, color}, {x + 4, 0, 0, 1, color}, {x, 16, 0, 1, color}, {x + 4, 16, 0, 1, color}};
        std::memcpy(data, v, sizeof v);
        ASSERT_EQ(vertices->Unlock(), GPU_OK);
    };
    void* data = nullptr;
    // A length of zero locks the whole buffer.
    ASSERT_EQ(indices->Lock(0, 0, 0, &data), GPU_OK);
    uint16_t order[6] = {0, 1, 2, 2, 1, 3};
    std::memcpy(data, order, sizeof order);
    indices->Unlock();
    c.device->SetStreamSource(vertices, 0, sizeof(Vertex2D));
    c.device->SetIndices(indices);

    // Discarding gives up the old contents, and the draws already issued must still get the
    // vertices they were given.
    put(0, 0, 0xffff0000, LOCK_DISCARD);
    c.device->DrawPrimitive(PT_TRIANGLESTRIP, 0, 2);
    // Promises not to touch what earlier draws use, which holds because it writes the second set.
    put(4, 4, 0xff00ff00, LOCK_NOOVERWRITE);
    // The 4 is added to each index, so the indices 0 to 3 reach the vertices 4 to 7.
    c.device->DrawIndexedPrimitive(PT_TRIANGLELIST, 4, 0, 4, 0, 2);
    put(0, 8, 0xff0000ff, LOCK_DISCARD);
    c.device->DrawIndexedPrimitive(PT_TRIANGLELIST, 0, 0, 4, 0, 2);
    put(0, 12, 0xffffffff, LOCK_PLAIN);
    put(4, 12, 0xff123456, LOCK_PLAIN);
    c.device->DrawPrimitive(PT_TRIANGLESTRIP, 0, 2);
    // Read only now, after all the locks, so that a draw which picked up later contents shows as a
    // missing or wrongly coloured column.
    EXPECT_EQ(c.Pixel(1, 8), 0xffff0000);
    EXPECT_EQ(c.Pixel(5, 8), 0xff00ff00);
    EXPECT_EQ(c.Pixel(9, 8), 0xff0000ff);
    EXPECT_EQ(c.Pixel(13, 8), 0xffffffff);   // the second plain lock left the other vertices alone

    // Nothing to draw is no error, and a negative count is treated the same way.
    EXPECT_EQ(c.device->DrawPrimitive(PT_TRIANGLESTRIP, 0, 0), GPU_OK);
    EXPECT_EQ(c.device->DrawPrimitive(PT_TRIANGLESTRIP, 0, -3), GPU_OK);
    // Two triangles of a strip need four vertices; from the fifth on that would reach a ninth, and
    // the buffer holds eight.
    EXPECT_NE(c.device->DrawPrimitive(PT_TRIANGLESTRIP, 5, 2), GPU_OK);   // past the end
}

// ---- Shaders ----

TEST_F(GpuTest, OwnShadersMixWithFixedFunction) {
    GpuShaderRef vertex, pixel;
    std::string errors;
    ASSERT_EQ(
        c.device->CreateShader(GpuShaderKind::Vertex,
                               "void vertex() {\n    oPosition = vec4(position.xy * c[5].x, 0.5, 1.0);\n"
                               "    oDiffuse = c[6];\n    oCoord[0] = vec4(0.75, 0.5, 0.0, 1.0);\n    oFog = 0.5;\n}",
                               &vertex, &errors),
        GPU_OK)
        << errors;
    ASSERT_EQ(c.device->CreateShader(GpuShaderKind::Pixel,
                                     "vec4 pixel() { return texture(s0, coord[0].xy) * diffuse + c[1]; }", &pixel,
                                     &errors),
              GPU_OK)
        << errors;
    GpuShaderRef none;
    EXPECT_NE(
        c.device->CreateShader(GpuShaderKind::Pixel, "vec4 pixel() {\n\n\n\n\n\n return nonsense; }", &none, &errors),
        GPU_OK);
    EXPECT_NE(errors.find("nonsense"), std::string::npos);
    EXPECT_TRUE(errors.starts_with("0:7(")) << errors;   // the line of the caller's own text

    float half[8] = {0.5f, 0, 0, 0, 0.5f, 1, 1, 1}, blue[4] = {0, 0, 0.25f, 0};
    // Two registers of four numbers from number 5 on: c[5] begins with the scale 0.5, and c[6] is
    // the colour (0.5, 1, 1, 1).
    c.device->SetVertexShaderConstantF(5, half, 2);
    c.device->SetPixelShaderConstantF(1, blue, 1);
    c.device->SetTexture(0, c.Texture(2, 1, {0xffffffff, 0xff808000}));
    c.device->SetVertexShader(vertex);
    FillClipSpace(c, 0, 0);   // the middle half of the view
    // The coordinate 0.75 finds the second texel, 808000, and the fixed stage multiplies it by the
    // shader's colour: 40, 80, 0.
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xff408000));
    EXPECT_EQ(c.Pixel(2, 8), 0xff000000);
    c.device->SetPixelShader(pixel);
    FillClipSpace(c, 0, 0);
    // Adds c[1] of the pixel shader, a blue of 0.25. The two kinds of shader have separate
    // registers.
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xff408040));
    c.device->SetRenderState(RS_FOGENABLE, 1);   // fog and alpha test hold for shaders too
    c.device->SetRenderState(RS_FOGCOLOR, 0xffffff);
    FillClipSpace(c, 0, 0);
    // oFog is 0.5, so each channel lies halfway to white: 40 becomes A0 and 80 becomes C0.
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xffa0c0a0));
    c.device->SetVertexShader(nullptr);
    c.device->SetRenderState(RS_FOGENABLE, 0);
    c.Quad(0, 0, 16, 16, 0xff0000ff);   // fixed vertices, own pixels
    // The left texel is white and gives the full blue, where adding more changes nothing. The
    // right texel has no blue, which leaves the 0.25 from c[1].
    EXPECT_EQ(c.Pixel(2, 8), 0xff0000ff);
    EXPECT_EQ(c.Pixel(12, 8), 0xff000040);
}

// A coordinate too many would have another program linked for each kind of vertices that brings it; one too few draws a
// wrong picture.
TEST_F(GpuTest, VariantsReadOnlyTheirOwnCoordinates) {
    const std::string text = "coord[0]\n"
                             "#ifdef GROUND   // a word about it\n"
                             "coord[1]\n"
                             "#ifndef LAMPS\n"
                             "coord[2]\n"
                             "#endif\n"
                             "#else\n"
                             "coord[3]\n"
                             "#endif\n"
                             "coord[4]\n";
    // Bit n stands for coord[n]. With neither name defined the #else branch counts: 0, 3 and 4.
    // The remark behind GROUND must not become part of the name.
    EXPECT_EQ(gl_CoordinatesRead(text), 0b11001u);
    EXPECT_EQ(gl_CoordinatesRead("#define GROUND\n" + text), 0b10111u);
    // LAMPS is defined inside GROUND, so the #ifndef drops coordinate 2, and the #else drops 3.
    EXPECT_EQ(gl_CoordinatesRead("#define GROUND\n#define LAMPS 2\n" + text), 0b10011u);
    EXPECT_EQ(gl_CoordinatesRead("#define LAMPS 2\n" + text), 0b11001u);
    // Expressions after #if are not worked out. One of them in the text is enough to count all the
    // coordinates, even those under a plain #ifdef.
    EXPECT_EQ(gl_CoordinatesRead(text + "#if LAMPS > 1\n#endif\n"), 0b11111u);   // any branch may be taken
}

TEST_F(GpuTest, ProgramsHaveNamedParameters) {
    GpuProgramRef program;
    std::string errors;
    ASSERT_EQ(c.device->CreateProgram(
                  "uniform mat4 World;\nuniform vec3 Colors[2];\n"
                  "void vertex() { oPosition = World * position; oDiffuse = vec4(Colors[0] + Colors[1], 1.0) + "
                  "tangent.xyzz; }",
                  "uniform sampler2D Picture, Mask;\nuniform float Gain;\nuniform bool Invert;\n"
                  "vec4 pixel() { vec4 p = texture(Picture, vec2(0.5)) * texture(Mask, vec2(0.5)) * diffuse * Gain;\n"
                  "    return Invert ? 1.0 - p : p; }",
                  &program, &errors),
              GPU_OK)
        << errors;
    EXPECT_EQ(program->Parameters().size(), 6u);
    // An unknown name gives -1, so a result of Find has to be known good before it is used as an
    // index.
    EXPECT_EQ(program->Find("Missing"), -1);
    EXPECT_TRUE(program->Reads(USE_TANGENT));
    EXPECT_FALSE(program->Reads(USE_NORMAL));
    const GpuParameter &picture = program->Parameters()[static_cast<size_t>(program->Find("Picture"))],
                       &mask = program->Parameters()[static_cast<size_t>(program->Find("Mask"))],
                       &colors = program->Parameters()[static_cast<size_t>(program->Find("Colors"))];
    // Each sampler gets a stage of its own, and the caller has to ask for it before setting the
    // texture.
    EXPECT_NE(picture.stage, mask.stage);
    EXPECT_EQ(colors.numbers, 3);
    EXPECT_EQ(colors.count, 2);
    c.device->SetTexture(picture.stage, c.Flat(0xffff8040));
    c.device->SetTexture(mask.stage, c.Flat(0xffffffff));

    // A row-vector matrix stored by rows has the same numbers in memory as a column-vector one
    // stored by columns, so the shader's World * position works without transposing.
    Mat4 right = math_FloatTranslation(1, 0, 0);   // a row-vector matrix as it is
    // The two colours add up to (1, 0.5, 1). A bool is handed over as a float too, with 1 for
    // true.
    float sum[6] = {0.5f, 0.5f, 0, 0.5f, 0, 1}, gain = 1, yes = 1;
    program->Set(program->Find("World"), right.Data());
    program->Set(program->Find("Colors"), sum, 2);
    program->Set(program->Find("Gain"), &gain);
    c.device->SetProgram(program);
    FillClipSpace(c, 0, 0);
    // Moved right by 1, the quad starts at pixel 8. The picture FF8040 times (1, 0.5, 1) gives
    // FF4040.
    EXPECT_TRUE(Near(c.Pixel(12, 8), 0xffff4040));
    EXPECT_EQ(c.Pixel(4, 8), 0xff000000);
    program->Set(program->Find("Invert"), &yes);
    FillClipSpace(c, 0, 0);
    // Inverting includes the alpha, hence the leading zeros. The other parameters keep the values
    // from before the first draw.
    EXPECT_TRUE(Near(c.Pixel(12, 8), 0x0000bfbf));
    c.device->SetProgram(nullptr);
    EXPECT_NE(c.device->CreateProgram("void vertex() {}", "vec4 pixel() { return Nothing; }", &program, &errors),
              GPU_OK);
    EXPECT_FALSE(errors.empty());
}

TEST_F(GpuTest, DeclaredVerticesReachShaders) {
    GpuVertexDeclarationRef declaration;
    ASSERT_EQ(
        c.device->CreateVertexDeclaration(
            {{0, DECL_FLOAT3, USE_POSITION}, {12, DECL_FLOAT3, USE_BLENDWEIGHT}, {24, DECL_COLOR, USE_BLENDINDICES}},
            &declaration),
        GPU_OK);
    GpuShaderRef shader;
    std::string errors;
    ASSERT_EQ(c.device->CreateShader(
                  GpuShaderKind::Vertex,
                  "void vertex() { oPosition = position; oDiffuse = vec4(blendWeight.xy, blendIndices.b, 1.0); }",
                  &shader, &errors),
              GPU_OK)
        << errors;
    // One triangle with corners beyond the view covers all of it. The byte 51 is read as 51 / 255
    // = 0.2, or 33, and the weights 1 and 0.5 give FF and 80.
    struct {
        Vec3 at, weight;
        uint8_t bones[4];   // the first byte is read as blue
    } v[3] = {{{-1, 3, 0}, {1, 0.5f, 0}, {51, 0, 0, 0}},
              {{3, -1, 0}, {1, 0.5f, 0}, {51, 0, 0, 0}},
              {{-1, -1, 0}, {1, 0.5f, 0}, {51, 0, 0, 0}}};
    c.device->SetVertexDeclaration(declaration);
    c.device->SetVertexShader(shader);
    c.device->DrawPrimitiveUP(PT_TRIANGLELIST, 1, v, sizeof v[0]);
    EXPECT_TRUE(Near(c.Pixel(8, 8), 0xffff8033));
}
