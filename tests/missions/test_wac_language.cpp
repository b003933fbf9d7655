// The script language: what a program computes and how its oddities stay, without a mission.
#include "core/files/files.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "support/support.h"
#include "world/objects/dcb/pools.h"
#include <filesystem>
#include <gtest/gtest.h>

// Compiles a text as a mission's script and runs it.
class Script : public testing::Test {
protected:
    void SetUp() override {
        dcb_CreatePools();
        dcb_ResetPools();
        wac_InitGroups();
        wac_State = {.random = 0x12333333};
    }
    void TearDown() override { wac_Reset(); }

    static void Load(std::string_view source) {
        wac_ResetProgram();
        wac_Compile("test.wac", source);
        wac_Program.words.push_back(PROGRAM_END);
    }
    static void Run(int times = 1) {
        for (int i = 0; i < times; ++i) {
            wac_Run(0);
            ++wac_State.ticks;
        }
    }
    static int32_t V(int number) { return *wac_GetVariable(number); }
};

TEST_F(Script, Expressions) {
    static constexpr struct {
        const char* source;
        int32_t v1;
    } CASES[] = {
        {"V1 = 12  V2 = V1*2  V1 = V2", 24},
        {"V2 = 1 V3 = 5  V1 = V2+V3*4", 21},
        {"V2 = 1  IF V2 < 1 THEN END V1 = 20 - 2*3 + 4", 10},   // 20 - (2*3 + 4)
        {"V1 = 20/3%4^2", 6},                                   // (20/3) % (4^2)
        {"V3 = 4 IF 5 < V3+2 THEN V1 = 1 END", 1},
        {"V3 = 2 IF 5 < V3+2 THEN V1 = 1 END", 0},
        {"V2 = 5 V3 = 5 IF V2<12 AND V3<12 THEN V1 = 1 END", 1},
        {"V2 = 5 V3 = 15 IF V2<12 AND V3<12 THEN V1 = 1 END", 0},
        {"V2 = 5 V3 = 15 IF (V2<12 AND V3<12) OR (V2 == 5) THEN V1 = 1 END", 1},
        {"IF NOT (0 OR 0) THEN V1 = 1 END", 1},
        {"IF 1 AND NOT 0 == 0 THEN V1 = 1 ELSE V1 = 2 END", 2},   // NOT takes all of "0 == 0"
        {"V1 = 5 V1 = -5", -5 + 5},                               // "-" here is the operator, and 5 was left
        {"V1 = 3*-5", -15},
        {"V1 = (1+2)*(3+4)", 21},
        {"V2 = 7 IF V2 <> 7 THEN V1 = 1 ELSEIF V2 ~= 8 THEN V1 = 2 ELSE V1 = 3 END", 2},
        {"V1 = 7/0 V1 = 1", 1},
        {"V2 = 0-2147483647-1 V1 = V2/-1 V1 = V2%-1 V1 = 2^40 V1 = 0^-1 V1 = 4", 4},
        {"add V1 5 inc V1 sub(V1, 2) dec V1", 3},
        {"set V1 eq(3, 3)", 0},   // an argument is one value; "eq" here is no such
        {"V1 = 3 ; a comment = 4\n// another\nV1 = V1 + 1 // done", 4},
    };
    for (const auto& test : CASES) {
        Load(test.source);
        wac_State.v = {};
        Run();
        EXPECT_EQ(V(1), test.v1) << test.source << ": " << wac_GetError();
    }
}

// --- Conditions and blocks

TEST_F(Script, ConditionsFireOnceAtTheirEdges) {
    Load("IF V1 THEN inc V2 END  IF V1 ENTER inc V3 END  IF V1 LEAVE inc V4 END  IF never AND V1 THEN inc V5 END");
    auto& v = wac_State.v;
    for (int32_t holds : {1, 1, 0, 0, 1}) {
        v[1] = holds;
        Run();
    }
    EXPECT_EQ(v[2], 3);
    EXPECT_EQ(v[3], 2);   // also in the very first run
    EXPECT_EQ(v[4], 1);
    EXPECT_EQ(v[5], 1);
}

TEST_F(Script, TimingCountsRuns) {
    Load("IF elapse 10 THEN inc V1 END  IF chain 5 THEN inc V2 END  IF V9 THEN IF 1 THEN END END IF chain 0 THEN inc "
         "V3 END");
    Run(5);
    EXPECT_EQ(V(1), 1);
    EXPECT_EQ(V(2), 0);
    Run(15);
    EXPECT_EQ(V(1), 2);
    EXPECT_EQ(V(2), 2);   // once after each
    EXPECT_EQ(V(3), 0);   // the IF before it, on its own level, never fires
}

TEST_F(Script, ResetClearsTheIfAndThoseInside) {
    Load("IF [outer] never THEN inc V1 IF never THEN inc V2 END END  IF never THEN inc V3 END  IF V9 THEN reset outer "
         "END");
    Run(3);
    wac_State.v[9] = 1;
    Run();
    wac_State.v[9] = 0;
    Run(3);
    EXPECT_EQ(V(1), 2);
    EXPECT_EQ(V(2), 2);
    EXPECT_EQ(V(3), 1);
}

TEST_F(Script, BranchesTakeTurnsOrChance) {
    Load("DOSEQ V1 = V1*10+1 NEXT V1 = V1*10+2 NEXT V1 = V1*10+3 END");
    Run(5);
    EXPECT_EQ(V(1), 12312);
    Load("DORND inc V2 NEXT inc V3 END");
    Run(4000);
    EXPECT_NEAR(V(2), 1000, 150);   // of two branches: a quarter, a half, and in a quarter of the runs neither
    EXPECT_NEAR(V(3), 2000, 150);
}

TEST_F(Script, SquadEventsAreSeenForAFewRuns) {
    Load("IF squadevent 5 THEN V1 = V1*10+SquadWho END  IF V9 THEN squadclear END");
    for (int who = 1; who <= 5; ++who) wac_RecordSquadEvent(5, DCB_NONE, who, /*life=*/who == 1 ? 1 : 4);
    Run(2);
    EXPECT_EQ(V(1), 55);   // the fifth took the place of the first, which had the shortest life
    wac_State.v[9] = 1;
    Run(2);
    EXPECT_EQ(V(1), 5552);
    Run(4);
    EXPECT_EQ(V(1), 5552);
}

TEST_F(Script, DrawsComeFromTheSeed) {
    std::vector<uint32_t> drawn;
    for (int i = 0; i < 3; ++i) drawn.push_back(wac_Random());
    EXPECT_EQ(drawn, (std::vector<uint32_t>{26148, 981, 26274}));
}

TEST_F(Script, LoopsVisitMembersFromTheLast) {
    wac_AddGroup("crew", std::vector<uint16_t>{3, 2, 1});
    Load("GLOOP G_crew V1 = V1*10+Item END V2 = Item  GLOOP emptygroup inc V3 END  GLOOP nobody inc V3 END");
    Run();
    EXPECT_EQ(V(1), 123);
    EXPECT_EQ(V(2), DCB_NONE);   // nobody plays here
    EXPECT_EQ(V(3), 0);
    EXPECT_EQ(wac_GetError(), "test.wac (1) Unknown Group");
}

// --- Faults

TEST_F(Script, TheFirstErrorIsKeptAndTheRestRuns) {
    static constexpr struct {
        const char* source;
        const char* error;
    } CASES[] = {
        {"V1 = 1\n\r\nfoo", "(3) Unknown 'FOO'"},
        {"; a comment ends with its line\nfoo\rbar", "(2) Unknown 'FOO'"},
        {"V1 = (2", "(1) Open Paren"},
        {"V1 = 2)", "(1) Unexpected )"},
        {"V1 = 2 * / 3", "(1) Unexpected /"},
        {"IF 1 <= <> 3 THEN END", "(1) Unexpected <>"},
        {"IF NOT NOT 1 THEN END", "(1) Unexpected NOT"},
        {"IF NOT THEN END", "(1) THEN after NOT"},
        {"V1 = V2 = 3", "(1) Variable not set"},
        {"V1 = 2 + V2 = 3", "(1) Unexpected ="},
        {"V1 =", "(1) Variable not set"},
        {"5 = 3", "(1) Unknown '5'"},
        {"IF 1 IF", "(1) Unexpected IF"},
        {"IF 1 END", "(1) END inside IF"},
        {"END", "(1) Unexpected END"},
        {"THEN", "(1) THEN without IF"},
        {"ELSEIF", "(1) ELSEIF without THEN/ENTER/LEAVE"},
        {"DOSEQ ELSE END", "(1) ELSE without THEN/ENTER/LEAVE"},
        {"IF 1 THEN NEXT END", "(1) NEXT without DO"},
        {"PLOOP PLOOP END ENDLOOP", "(1) No LOOP Nesting!"},
        {"\n\nIF 1 THEN\nDOSEQ\n", "(4) Missing END"},
        {"[name]", "(1) [ifname] without IF"},
        {"IF [a] [b] 1 THEN END", "(1) If already named"},
        {"IF [V1] 1 THEN END", "(1) IF Name already used"},
        {"VAR count VAR Count", "(1) Variable Name already used"},
        {"elapse", "(1)   elapse (seconds)"},
        {"inc 5", "(1)   inc (variable)"},
        {"IF ontick 5 THEN V1 = 1 + (SSNdead) V0 END", "(1)   SSNdead (ssn)"},
        {"V1 = 1 + (random) ticks V2 = 5", "(1)   random (number)"},
        {"V1 = 1 + (2 * SSNnearSSN (5) 6)", "(1) Unknown SSN"},
        {"V1 = SSNnearSSN 5 6", "(1) Unknown SSN"},
        {"V256 = 1", "(1) V# too big"},
        {"G999999999999 = 1", "(1) G# too big"},
        {"SSNanim 5 SSN_5", "(1) Unknown SSN"},
        {"past 5M", "(1) Wrong Parameter"},
        {"text V1", "(1) Wrong Parameter"},
        {"face grim", "(1) Unknown FACE"},
        {"anim grim", "(1) Unknown ANIM"},
        {"ssnname 5 grim", "(1) Unknown SSN"},
        {"RUN nowhere", "(1) Unable to run file"},
        {"IF 1 THEN RUN nowhere END", "(1) Can't run files inside blocks"},
        {"RUN \"../elsewhere\"", "(1) Unable to run file"},
    };
    for (const auto& test : CASES) {
        Load(test.source);
        EXPECT_EQ(wac_GetError(), std::string("test.wac ") + test.error) << test.source;
        Run();
    }
    Load("foo V1 = 3 bar");
    Run();
    EXPECT_EQ(V(1), 3);
}

TEST_F(Script, LimitsHold) {
    auto error = [](const std::string& source) {
        Load(source);
        Run();
        return wac_GetError().empty() ? "" : wac_GetError().substr(wac_GetError().find(") ") + 2);
    };
    auto repeat = [](int times, std::string_view text) {
        std::string all;
        for (int i = 0; i < times; ++i) all += text;
        return all;
    };
    EXPECT_EQ(error("V1 = " + repeat(17, "(") + "1" + repeat(17, ")")), "Paren nesting too deep");
    EXPECT_EQ(error("V1 = 1" + repeat(9, " AND 1 + 1 * 2 ^ (1")), "Auto Paren nesting too deep");
    EXPECT_EQ(error("V1 = " + repeat(16, "1+(") + "1" + repeat(16, ")")), "");
    EXPECT_EQ(V(1), 17);
    EXPECT_EQ(error(repeat(3000, "inc V1 ") + "IF 1 THEN"), "Over Compile Buffersize");
    EXPECT_EQ(error(repeat(1100, "IF never THEN END ")), "Out of IF space");
    EXPECT_EQ(error(repeat(1100, "DOSEQ END ")), "Out of DO space");
    std::string numbers, variables;
    for (int i = 0; i < 600; ++i) numbers += "load " + std::to_string(i) + " ";
    for (int i = 0; i < 300; ++i) variables += "VAR x" + std::to_string(i) + " ";
    EXPECT_EQ(error(numbers), "Out of num space");
    EXPECT_EQ(error(variables), "Over Variable Buffersize");
    EXPECT_EQ(error(repeat(100, "text \"" + std::string(60, 'x') + "\" ")), "Out of string space");
}

TEST_F(Script, FilesIncludeOneMoreLevel) {
    file_Replace("wtop.wac", "VAR top RUN wmid top = 1");
    file_Replace("wmid.wac", "VAR mid RUN wlow mid = 2");
    file_Replace("wlow.wac", "V2 = 3");
    DiskFirst beside;
    Load("RUN wmid.txt V1 = mid");
    Run();
    EXPECT_EQ(V(1), 2);
    EXPECT_EQ(wac_GetError(), "");
    Load("RUN wtop");
    EXPECT_EQ(wac_GetError(), "WMID.wac (1) A run file can't run more files");
    for (const char* file : {"wtop.wac", "wmid.wac", "wlow.wac"}) std::filesystem::remove(file);
}

// --- Arguments

TEST_F(Script, LiteralsByType) {
    static constexpr struct {
        const char* token;
        WacType wanted;
        int32_t value;
    } CASES[] = {
        {"10", TYPE_DISTANCE, 655360},
        {"10M", TYPE_DISTANCE, 655360},
        {"10F", TYPE_DISTANCE, 215010},
        {"2", TYPE_HOUR, 120},
        {"1:30", TYPE_HOUR, 90},
        {"-2.9", TYPE_NUMBER, -2},
        {".5", TYPE_DISTANCE, 32768},
        {"99999999999", TYPE_NUMBER, INT32_MAX},
        {"-NAN", TYPE_NUMBER, 0},
        {"HAPPY", TYPE_FACE, 1},
        {"G_HUMANS", TYPE_VALUE, GROUP_HUMANS},
    };
    for (const auto& test : CASES) {
        auto argument = wac_ParseArgument(test.token, test.wanted, {});
        ASSERT_TRUE(argument) << test.token;
        EXPECT_EQ(*wac_Cell(argument->reference), test.value) << test.token;
    }
    EXPECT_EQ(wac_GetError(), "");
}

// --- The vocabulary

TEST(ScriptVocabulary, ClientsKnowSharedKeywordsByTheFirst) {
    for (auto [name, first] : {std::pair("fog", "fogcolor"),
                               {"skyfog", "skyfogcolor"},
                               {"crash", "skyfogcolor"},
                               {"ptext", "text"},
                               {"pwave", "wave"},
                               {"pconsol", "consol"},
                               {"consol", "consol"}})
        EXPECT_EQ(wac_FirstRowOfHandler(wac_FindKeyword(name)), wac_FindKeyword(first)) << name;
    int shared = 0;
    for (int i = 0; i < std::ssize(wac_Keywords()); ++i) shared += wac_FirstRowOfHandler(i) != i;
    EXPECT_EQ(shared, 6);
    EXPECT_EQ(wac_FindKeyword("SsNDeAd"), 12);
    EXPECT_EQ(wac_FindKeyword("ammo2ssn"), 157);
}
