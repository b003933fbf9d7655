// Effect files: shaders, their variants and parameters.
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "gfx/effects/effects.h"
#include "gfx/ghw/ghw_scenes.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

// Loads effects from the content and from small files written on the spot, then looks at the
// records found by their tags. Effects, shader limits and the preference for files on disk are
// global, so each test sets them up in the constructor and clears up in the destructor.
// Hand-written effects go through Write, which scrambles them as the loader expects, and then
// through fx_Compile or fx_LoadAll. The parser is also tested by itself, with texts in memory and
// no device layer.
struct EffectTest : testing::Test {
    RealGhw layer;
    EffectTest() {
        test_UseContent();
        file_SetPreferDisk(true);
        // The second limit is for pixel shaders. Tests that set it to 0 need not restore it,
        // because the next constructor sets both again.
        Ghw::SetShaderLimits(0x101, 0x104);
    }
    // The body runs before the member layer is destroyed, so the effects are released while their
    // device layer still exists.
    ~EffectTest() override {
        fx_ReleaseAll();
        file_SetPreferDisk(false);
        pff_CloseAll();
    }
};

// The text is taken by value because it is scrambled in place. The mark goes in front afterwards
// and so stays readable itself.
static void Write(const std::string& path, std::string text) {
    asc_Scramble(text.data(), text.size(), KEY_EFFECTS);
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    file_Replace(path, std::string(SCRAMBLED_MARK) + text);
}

TEST_F(EffectTest, PlainEffectsComeInAllVariants) {
    ProblemLog problems;
    fx_LoadAll(".", "");
    EXPECT_TRUE(problems.Lines().empty()) << problems.Lines()[0];
    EXPECT_EQ(fx_Get(0)->tag, "FF_ST_OP");   // what an unknown tag gets
    EXPECT_GE(fx_Count(), 25);
    // The first tag is in small letters on purpose: the lookup ignores case.
    for (const char* tag : {"ff_st_op", "FF_MT_AB", "FF_ST_AD_LUM", "FF_MT_OP#UV", "FF_MT_AD_LUM#UV", "skin"}) {
        EffectRecord* record = fx_Get(fx_FindByTag(tag));
        ASSERT_TRUE(record) << tag;
        EXPECT_TRUE(record->techniques[TYPE_NORMAL].technique) << tag;
        EXPECT_TRUE(record->techniques[TYPE_CLIPPED].technique) << tag;
        // Only the tags with LUM in them have a technique for the glow.
        EXPECT_EQ(record->techniques[TYPE_GLOW].technique != nullptr,
                  std::string(tag).find("LUM") != std::string::npos);
    }
    EffectRecord* blended = fx_Get(fx_FindByTag("FF_ST_AB"));
    EXPECT_EQ(blended->flags, uint32_t{FX_DIFFUSE1 | FX_BLENDS | 0x2});
    EXPECT_EQ(blended->techniques[TYPE_NORMAL].passes[0].flags, uint32_t{PASS_NO_DEPTH_WRITE | PASS_LIGHT_ARRAYS});
    EXPECT_TRUE(fx_Get(fx_FindByTag("skin"))->flags & FX_SKINNED);
    EXPECT_TRUE(blended->params[PARAM_ALPHA_GEN]);
    EXPECT_FALSE(blended->params[PARAM_REFLECT_COLOR]);

    // A second load must give each tag its old index, so that an index kept from before still
    // leads to the same effect.
    std::vector<std::string> order;
    for (int i = 0; i < fx_Count(); ++i) order.push_back(fx_Get(i)->tag);
    fx_LoadAll(".", "");
    for (int i = 0; i < fx_Count(); ++i) EXPECT_EQ(fx_Get(i)->tag, order[static_cast<size_t>(i)]);
}

static const std::string SHADERS = "vertex V { void vertex() {} } pixel P { vec4 pixel() { return vec4(1.0); } }\n";
// The pass refers to V and P, so SHADERS has to stand in the same text. The annotations go between
// the angle brackets of the technique and of its pass.
static std::string Technique(const char* annotations, const char* pass = "") {
    return std::string("technique T < ") + annotations + " > { pass < " + pass + " > { vertex = V; pixel = P; } }\n";
}

TEST_F(EffectTest, RecordsFollowTheFile) {
    fx_LoadAll("", "none");   // only the plain ones
    // Every call overwrites the same file, but the records of earlier calls stay. Tags therefore
    // pile up through the test, and the order of the calls matters.
    auto compile = [](const std::string& text) {
        Write("fx/one.fx", text);
        return fx_Compile("fx/one.fx", {}, false);
    };
    // Opens the quote of the tag but leaves closing it to the caller, who can then add further
    // annotations behind the tag.
    auto info = [](std::string rest) { return "EffectInfo < EffectTag = \"" + rest + " >;"; };

    EffectRecord* r =
        compile(info("full\"; EffectName = \"Full\"; EffectSpecial = true;") + SHADERS +
                Technique("ttype = 0; blending = true;", "passrules = 3; amode = 2; zmode = 1; fogmode = 7;") +
                Technique("ttype = 4;", "light_opp = true; light_opp = false; passsetup = 1;"));
    ASSERT_TRUE(r);
    EXPECT_EQ(r->name, "Full");
    EXPECT_EQ(r->sortKey, 0x18001u);
    EXPECT_EQ(r->techniques[TYPE_NORMAL].passes[0].flags, 0x246u);
    EXPECT_EQ(r->techniques[TYPE_NORMAL].passes[0].fogMode, 7);
    EXPECT_EQ(r->techniques[TYPE_GLOW].passes[0].flags, 1u);
    // A file without a clipped technique uses its normal one for that type. The sun shadow has no
    // such substitute and stays empty.
    EXPECT_EQ(r->techniques[TYPE_CLIPPED].technique, r->techniques[TYPE_NORMAL].technique);
    EXPECT_FALSE(r->techniques[TYPE_SUN_SHADOW].technique);

    EXPECT_FALSE(compile(info("FULL\";") + SHADERS + Technique("ttype = 0;")));   // the tag is taken
    // 257 is refused and 256 accepted, which pins the limit from both sides.
    EXPECT_FALSE(compile(info("new\"; MinToolVersion = 257;") + SHADERS + Technique("ttype = 0;")));
    EXPECT_TRUE(compile(info("old\"; MinToolVersion = 256;") + SHADERS + Technique("ttype = 0;")));
    EXPECT_FALSE(compile(info("odd\";") + SHADERS + Technique("ttype = 2;")));   // stays, and draws nothing
    // A null result does not mean that nothing was recorded: the tag is still found, so it counts
    // as taken.
    EXPECT_GE(fx_FindByTag("odd"), 0);
    EXPECT_TRUE(compile(SHADERS + Technique("ttype = 0;")));
    EXPECT_FALSE(compile(SHADERS + Technique("ttype = 0;")));   // the empty tag is taken too
    file_Replace("fx/one.fx", "EffectInfo < >;");
    EXPECT_FALSE(fx_Compile("fx/one.fx", {}, false));   // not scrambled

    // Without pixel shaders those who need them have nothing to draw with.
    Ghw::SetShaderLimits(0x101, 0);
    // The effects are loaded again after the limit has changed, so that the fallback at index 0 is
    // built under it as well.
    fx_LoadAll("", "none");
    EXPECT_FALSE(compile(info("pixels\";") + SHADERS + Technique("ttype = 0; useps = true;")));
    EXPECT_TRUE(fx_Get(0)->techniques[TYPE_NORMAL].technique);
}

TEST_F(EffectTest, OverrideFolderReplacesTheOtherFiles) {
    Write("over/a.fx", "EffectInfo < EffectTag = \"a\"; EffectAlt_UV = true; >;" + SHADERS + Technique("ttype = 0;"));
    // The leading underscore keeps this file from being loaded as an effect, so its tag must not
    // be found below.
    Write("over/_b.fx", "EffectInfo < EffectTag = \"b\"; >;" + SHADERS + Technique("ttype = 0;"));
    fx_LoadAll(".", "over");
    EXPECT_GE(fx_FindByTag("a"), 0);
    // EffectAlt_UV makes a second record out of the same file, with #UV behind the tag.
    EXPECT_GE(fx_FindByTag("a#UV"), 0);
    EXPECT_EQ(fx_FindByTag("b"), -1);
    EXPECT_EQ(fx_FindByTag("skin"), -1);

    // An effect that this machine cannot draw never becomes the one for unknown tags.
    Write("over/a.fx", "EffectInfo < EffectTag = \"a\"; >;" + SHADERS + Technique("ttype = 0; useps = true;"));
    Ghw::SetShaderLimits(0x101, 0);
    fx_LoadAll(".", "over");
    EXPECT_GE(fx_FindByTag("a"), 0);
    EXPECT_EQ(fx_Get(0)->tag, "FF_ST_OP");
}

// Errors name the file's own line, whatever was included before it.
TEST(EffectSource, ErrorsSayWhere) {
    FxInclude include = [](std::string_view name, std::string* text) {
        *text = name == "loop" ? "#include \"loop\"\n" : "float A;\nfloat B;\n";
        return name != "missing";
    };
    static constexpr struct {
        const char *text, *error;
    } CASES[] = {
        {"#include \"two\"\nfloat C\nfloat D;", "3: \";\" is missing before \"float\""},
        {"\n#include \"missing\"", "2: cannot include missing"},
        {"#include \"loop\"", "1: cannot include loop"},
        {"#define TYPE float // why\nTYPE A;", ""},
        {"#if 0\nnonsense\n#elif defined(NO) || !NO && 1\ndouble A;\n#else\nmore\n#endif", "4: unknown: double"},
        {"#if A > 1\n#endif", "1: #if does not understand \">\""},
        {"#ifdef A\n", "1: #endif is missing"},
        {"#endif", "1: #endif without #ifdef"},
        {"vertex V {\n{ }\n", "3: a shader has no end"},
        {"double A;", "1: unknown: double"},
        {"technique T { pass { blend = much; } }", "1: blend = much is unknown"},
        {"EffectInfo < A = \"x\n\"; >", "1: a text has no end"},
        {"#ifdef NO\nnonsense !\n#else\nfloat A;\n#endif\nsampler2D T { address = clamp; }; // end", ""}};
    for (const auto& c : CASES) {
        FxSource source;
        std::string error;
        EXPECT_EQ(fx_ParseSource(c.text, {}, include, &source, &error), !*c.error) << c.text;
        EXPECT_EQ(error, c.error);
    }
}

TEST(EffectSource, DamagedFilesAreRefusedOrRead) {
    Bytes good = test_ReadSource("effects/_model.fx");
    ASSERT_GT(good.size(), 1000u);
    test_DamagedCopies(good, 400, 4000, [](const Bytes& text) {
        FxSource source;
        std::string error;
        // The result is ignored, since a damaged text may still be valid. What counts is that
        // parsing comes to an end.
        fx_ParseSource({reinterpret_cast<const char*>(text.data()), text.size()}, {"BLEND_NONE"}, nullptr, &source,
                       &error);
        // This also runs on whatever a failed parse has left behind, so the shader that a pass
        // refers to must be usable even then.
        for (const FxTechniqueSource& t : source.techniques)
            for (const FxPassSource& p : t.passes) fx_ShaderText(source, false, p.vertex);
    });
}
