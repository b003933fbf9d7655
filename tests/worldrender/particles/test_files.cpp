// Particle definitions: their files, their layout, and damaged copies.
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/memory.h"
#include "fixture.h"
#include "game/game.h"
#include "gfx/image/image.h"
#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/pages.h"
#include "worldrender/particles/draw/quads.h"
#include "worldrender/particles/stock.h"
#include "worldrender/particles/systems/classes.h"
#include <filesystem>

class ParticleFiles : public ParticleTest {
protected:
    void TearDown() override {
        ParticleTest::TearDown();
        pff_Close(0);
        for (const char* folder : {"ptl", "tga"}) std::filesystem::remove_all(folder);
        game_Facts.scrambled_particles = false;
    }
    static void LoadStarterContent() {
        mem_Init();
        test_UseContent();
        ptl_LoadAll(KEY_DEFINITIONS);
        ptl_CheckEffectNames();
    }
    static std::string WriteAll() {
        EXPECT_TRUE(ptl_WriteDefinitions("written.ptl"));
        Bytes written;
        file_ReadDiskAll("written.ptl", &written);
        return {written.begin(), written.end()};
    }
    static const ParticleParams& Read(const std::string& keys) {
        ptl_Shutdown();
        test_AddParticles(test_Emitter("p", keys));
        return Def("p").params;
    }
};

TEST_F(ParticleFiles, TheStarterContentIsWholeAndReadsBackAsItWasWritten) {
    LoadStarterContent();
    EXPECT_EQ(log.Lines(), std::vector<std::string>{}) << "no effect is missing, or stands in for another";
    EXPECT_EQ(ptl_Stock.AirExp, 1);
    EXPECT_EQ(ptl_Stock.surfaceRings, 78);
    for (const auto& def : ptl_Manager->library.particles) EXPECT_TRUE(def->IsResolved()) << def->GetId();
    for (const auto& texture : ptl_Manager->library.textures)
        EXPECT_TRUE(file_ExistsAny(texture->file)) << texture->file;

    std::string written = WriteAll();
    size_t effects = ptl_Manager->library.effects.size();
    ptl_Shutdown();
    test_AddParticles(written);
    EXPECT_EQ(ptl_Manager->library.effects.size(), effects);
    EXPECT_TRUE(WriteAll() == written);
}

TEST_F(ParticleFiles, TheWriterKeepsItsLayout) {
    test_AddParticles(Table("t", [](int i) { return i; }) +
                      test_Emitter("p", "child_id = c;|flags = NEVERAGE TOPALIGN;|color2 = 1, 2, 259;|"
                                        "red_func = t reverse invert;|graphic1 = a.tga, mod2x;|g1_alpha = 0.5;|"
                                        "collide_sound3 = PING;"));
    std::string text = WriteAll();
    for (const char* part :
         {"\n[particledef]\n{\nid\t= p;\nchild_id\t= c;\nflags\t=  NEVERAGE TOPALIGN ;\nmove\t=  NORMAL ;\nlod\t= "
          "0.000;\n\n",
          "\temit_maxoverride\t= 0;\n\temit_dur\t= 10.000;\n", "\tcolor2\t= 1, 2, 3;\n",
          "\tg1_red_func\t= t invert reverse;\n", "\tgraphic1 =\ta.tga, mod2x;\n\tg1_alpha\t= 0.500;\n",
          "collide_sound3\t= PING;\n\n}\n", "\ttl2 = 8, 9, 10, 11, 12, 13, 14, 15;\n",
          "\n[effectdef]\n{\n\tid = p;\n\tpdefs = p;\n\n}\n"})
        EXPECT_NE(text.find(part), text.npos) << part;
}

TEST_F(ParticleFiles, ValuesAreReadWithTheFormatsQuirks) {
    EXPECT_EQ(Read("flags = NEVERAGE foo HAZE;").flags, PTL_NEVERAGE);
    EXPECT_EQ(Read("flags = neverage ONEFRAME;").flags, PTL_ONEFRAME);
    EXPECT_EQ(Read("flags = FOCALWINDFORCEAGING;").flags, PTL_FOCALWINDFORCEAGING | PTL_FOCALWIND);
    EXPECT_EQ(Read("AGE =4.5abc; // old").age, 4.5f);
    EXPECT_EQ(Read("age= 5;").age, 3) << "the key is not known";
    EXPECT_EQ(Read("age =").age, 0);
    EXPECT_EQ(Read("gravity_mask = 2, 3;").gravity_mask, (Vec3{2, 3, 1}));
    EXPECT_EQ(Read("color1 = 1, 2, 3;|color2 = 9;").colors[1], 0x090203u);
    EXPECT_EQ(Read("emit_burst = -4;").emit_burst, 1);
    EXPECT_EQ(Read("child_id = smoke; // old").child_id, "smoke // old");
    EXPECT_EQ(Read("red_func = t INVERSE;|red_func = t reverse;").red_func.modifiers, CURVE_INVERT | CURVE_REVERSE);
    EXPECT_EQ(Read("red_func = t invert;|red_func = \"t reverse\";").red_func.modifiers, CURVE_REVERSE);
}

TEST_F(ParticleFiles, AGraphicTakesWhatStandsAboveItAndItsNumberDoesNotCount) {
    const ParticleParams p = Read("scale = 2;|graphic1 = Fire.TGA, bumpadd;|g3_flip_frames = 12;|scale = 5;|"
                                  "graphic4 = b.tga;|g1_alpha = 0.5;");
    ASSERT_EQ(p.graphic_count, 2);
    EXPECT_EQ(p.graphics[0].blend, PTL_BUMPADD);
    EXPECT_EQ(p.graphics[0].scale, 2);
    EXPECT_EQ(p.graphics[0].textures[8]->file, "fire_09.tga");
    EXPECT_EQ(p.graphics[0].textures[11]->file, "fire_12.tga");
    EXPECT_EQ(p.graphics[1].blend, PTL_BLEND);
    EXPECT_EQ(p.graphics[1].scale, 5);
    EXPECT_EQ(p.graphics[1].alpha, 0.5f);
    EXPECT_EQ(ptl_Manager->library.GetTexture("B.tga", PTL_BLEND), p.graphics[1].textures[0]);
    EXPECT_NE(ptl_Manager->library.GetTexture("b.tga", PTL_MOD), p.graphics[1].textures[0]);
}

TEST_F(ParticleFiles, VariantsClonesAndClasses) {
    test_AddParticles(Table("t", [](int i) { return i / 2; }) + test_Emitter("p", "red_func = t invert reverse;"));
    const uint8_t* entries = Def("p").params.red_func.entries;
    EXPECT_EQ(entries[0], 255 - 127);
    EXPECT_EQ(entries[255], 255);
    _ParticleDef* copy = Def("p").Clone("q");
    EXPECT_FALSE(copy->IsResolved());
    ptl_Manager->library.ResolveAll();
    EXPECT_EQ(Def("Q").params.red_func.entries, entries);

    EXPECT_STREQ(ptl_ChooseSystemClass(PTL_EMITVECTOR, PTL_MOVE_GRAVITATE)->name, "_ParticleSystem");
    EXPECT_STREQ(ptl_ChooseSystemClass(0, PTL_MOVE_ORBIT)->name, "_ParticleSuperSystem");
    EXPECT_STREQ(ptl_ChooseSystemClass(PTL_TOPALIGN, PTL_MOVE_NORMAL)->name, "_ParticleRotHeadSystem");
}

TEST_F(ParticleFiles, AFaultGivesOneLineAndTheRestLoads) {
    std::string longTable = Table("t", [](int) { return 1; });
    longTable.insert(longTable.size() - 2, "id = t;|tl = 1;|");
    const std::pair<std::string, const char*> cases[] = {
        {"[tabledef]|tl1 = 1, 2;|tl2 = 3;|", "test.ptl:2: a table's line stands outside a block"},
        {longTable, "test.ptl:37: a table has more than 256 values"},
        {"[particledef]|{|age = 1;|}|", "test.ptl:4: a particle definition has no id"},
        {test_Emitter("a", "graphic1 = a.tga;|g1_flip_frames = 0;"), "test.ptl:6: flip_frames must lie between"},
        {test_Emitter("a", "emit_maxoverride = -5;"), "test.ptl:5: emit_maxoverride is negative"},
        {test_Emitter("a", "emit_rate = -5;"), "test.ptl:5: emit_rate is negative"},
        {test_Emitter("a", "move = WANDER;"), "test.ptl:6: no particle system supports"},
        {test_Emitter("a", "red_func = nix;"), "test.ptl:3: UNRESOLVED: missing TBLDEF nix"},
        {test_Emitter("a", "child_id = nix;"), "test.ptl:3: UNRESOLVED: PARDEF a missing child nix"},
        {test_Emitter("a", "child_id = b;") + test_Emitter("b", "child_id = a;"), "b is its own descendant"},
        {"[effectdef]|{|id = a;|pdefs = nix;|}|", "test.ptl:4: UNRESOLVED: EFFDEF a missing PARDEF nix"},
    };
    for (const auto& [text, fault] : cases) {
        ptl_Shutdown();
        size_t before = log.Lines().size();
        test_AddParticles(text + test_Emitter("sound", ONCE));
        ptl_Manager->library.ResolveAll();
        ASSERT_EQ(log.Lines().size(), before + 1) << fault;
        EXPECT_NE(log.Lines().back().find(fault), std::string::npos) << log.Lines().back();
        EffectHandle sound = test_Spawn("sound");
        if (ptl_Manager->library.FindEffect("a")) test_Spawn("a");
        test_TickParticles(3);
        EXPECT_EQ(Live(sound), 1) << fault;
    }
}

TEST_F(ParticleFiles, TheFolderComesBeforeTheArchivesAndAnUnknownNameGetsTheStandIn) {
    auto put = [](const char* path, const std::string& id, const char* member, uint32_t key) {
        std::string text = "[effectdef]\n{\nid = " + id + ";\npdefs = " + member + ";\n}\n";
        if (key) asc_Scramble(text.data(), text.size(), key), text.insert(0, SCRAMBLED_MARK);
        ASSERT_TRUE(file_Replace(path, text));
    };
    std::filesystem::create_directory("ptl");
    put("ptl/b.ptl", "Effect_AirExp", "oil", 0);
    put("ptl/a.ptl", "Effect_AirExp", "foam", KEY_DEFINITIONS);
    put("ptl/c.ptu", "plain", "foam", KEY_PARTICLES);
    put("ptl/c.ptg", "marked", "foam", KEY_PARTICLES);
    game_Facts.scrambled_particles = true;
    LoadStarterContent();
    ParticleLibrary& library = ptl_Manager->library;
    EXPECT_EQ(library.FindEffect("effect_airexp")->GetMemberName(0), "foam");
    EXPECT_TRUE(library.FindEffect("marked"));
    EXPECT_FALSE(library.FindEffect("plain"));

    int number = ptl_FindStockEffect("Effect_Typo");
    EXPECT_EQ(number, 79);
    EXPECT_EQ(ptl_FindStockEffect("EFFECT_TYPO"), number);
    EXPECT_EQ(log.Lines().size(), 1u);
    EXPECT_EQ(test_System(ptl_SpawnStockEffect(nullptr, nullptr, {}, number)).Params().id, "puff_grey");
    for (int fromAPeer : {-1, 0, 80, 65535}) EXPECT_FALSE(ptl_SpawnStockEffect(nullptr, nullptr, {}, fromAPeer));
}

TEST_F(ParticleFiles, APictureOfTheFolderWinsAndOnlyBareNamesAreTaken) {
    LoadStarterContent();
    Bytes greys = {0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 2, 0, 8, 0, 0x11, 0x22};   // 1 x 2
    std::filesystem::create_directory("tga");
    file_Replace("tga/pspark.tga", greys);
    file_Replace("tga/cut.tga", std::span(greys).first(19));
    GImageRecord image;
    EXPECT_TRUE(ptl_ReadImage(&image, "pglow.tga", /*headerOnly=*/false));
    EXPECT_FALSE(ptl_ReadImage(&image, "../tga/pspark.tga", /*headerOnly=*/false));
    EXPECT_TRUE(ptl_ReadImage(&image, "cut.tga", /*headerOnly=*/true));
    EXPECT_FALSE(ptl_ReadImage(&image, "cut.tga", /*headerOnly=*/false));
    ASSERT_TRUE(ptl_ReadImage(&image, "PSpark.tga", /*headerOnly=*/false));
    EXPECT_EQ(image.pixels[0], 0xFF222222) << "the file's last row is the top";
}

static void SpawnTickAndDrawAll() {
    for (const auto& def : ptl_Manager->library.effects) ptl_Manager->Spawn(*def, {}, {1, 0, 0}, /*automatic=*/true);
    test_TickParticles(8);
    ParticleOrder order;
    QuadPass pass;
    pass.Begin(math_FloatTranslation(0, 0, 20), 1, false);
    for (const ParticleEffect* effect : ptl_Manager->LiveEffects())
        for (const auto& system : effect->systems) system->CullAndQueue(&order);
    order.Draw(pass, math_FloatIdentity());
    EXPECT_LE(ptl_Manager->budget_used, PTL_BUDGET_BYTES);
    ptl_Shutdown();
}

static const std::string RICH =
    test_Emitter("a", "child_id = b;|flags = TOPALIGN FOCALWIND GFXFLIPRAND;|move = NORMAL ORBIT;|emit_rate = 90;|"
                      "emit_burst = 2;|age = 0.5;|emit_shape = 1;|emit_rate_func = t;|scale_func = t;|"
                      "graphic1 = a.tga, bump;|g1_flip_frames = 4;|@") +
    test_Emitter("b", "flags = YAWANDPITCH CONTROLEDALLIGNMENT USEPARENTSCALE;|emit_rate = 70;|age = 0.1;|@");

TEST_F(ParticleFiles, DamagedCopiesLoadSpawnAndTick) {
    std::string good = RICH + Table("t", [](int i) { return 255 - i; });
    test_DamagedCopies(Bytes(good.begin(), good.end()), 100, 400, [](const Bytes& copy) {
        test_AddParticles({copy.begin(), copy.end()});
        SpawnTickAndDrawAll();
    });
}

TEST_F(ParticleFiles, NoNumberHangsATick) {
    for (const char* key : {"emit_rate", "emit_rate_adj", "emit_dur", "emit_delay", "emit_burst", "emit_maxoverride",
                            "age", "age_adj", "speed", "drag", "scale", "g1_flip_rate", "orbitalspeed"})
        for (const char* value : {"0", "-1", "2000000000", "3e38", "-3e38", "nan"}) {
            std::string text = RICH + Table("t", [](int i) { return 255 - i; });
            for (size_t at; (at = text.find('@')) != text.npos;)
                text.replace(at, 1, std::string(key) + " = " + value + ";");
            test_AddParticles(text);
            SpawnTickAndDrawAll();
        }
}
