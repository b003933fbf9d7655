// Cinematic files: whatever is written comes back, and damaged ones play as far as they could be read.
#include "cine/event.h"
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/texts.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "game/game.h"
#include "support/support.h"
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

constexpr const char* EVERY_BLOCK = R"(EDITOR_FLAGS	Show_Ticks
PRIMARYCAMERA_INDEX CAMERA2

BEGIN IMAGEFADE
	FLAGS          RENDER_LAST
	TICKS_START    5
	TICKS_DURATION 62
	PAUSETICKS     10
	FADETYPE       FADEOUT
	FADESOURCE     RGB
	FILENAME       "no such.pcx"
	RGB            300, 2, 3
END
BEGIN LETTERBOX
	TICKS_START    6
	TICKS_DURATION 62
	FADETYPE       FADEIN
END
BEGIN MOVECAMERA
	TICKS_START    30
	TICKS_DURATION 100
	CINDEX         CAMERA2
	CBEGIN         1.500 -2.250 3.000 12.750 350.000 0.000
	CEND           10.000 20.000 30.000 270.000 0.000 0.000
	CBEGIN_COM     2 7 1.000 2.000 3.000 3 8 1.000 2.000 3.000 190.000 5.000 6.000
	CEND_COM       1 9 4.000 5.000 6.000 2 9 0.000 0.000 0.000 0.000 0.000 0.000
	FOV            2621440
	CURVE_TYPE     3
	CURVE_PARAM    0.500000
END
BEGIN EDITFADE
	TICKS_START    90
	TICKS_DURATION 62
	CINDEX_BEGIN   CAMERA2
	CINDEX_END     CAMERA1
END
BEGIN TELETYPE
	TICKS_START    95
	TICKS_DURATION 400
	TTID           "two words"
	TEXT_POINT     040 600
	FONTINDEX      0
END
BEGIN TEXTFADE
	TICKS_START    96
	TICKS_DURATION 200
	TTID           "We are here; at last"
	TEXT_POINT     100 200
	TEXT_DIMENSION 300 100
	FONTINDEX      -2
	FADEIN_TICKS   20
	FADEOUT_TICKS  30
END
BEGIN MOVEOBJECT
	TICKS_START    97
	TICKS_DURATION 10
	OBJECT_SSN     012
	OBJECT_BEGIN   1.000 2.000 3.000 090 000 000
	OBJECT_END     4.000 5.000 6.000 270 010 000
END
BEGIN SUBIMAGEFADE
	TICKS_START    98
	TICKS_DURATION 80
	FILENAME       "emblem.pcx"
	IMAGE_RECT     010 020 110 120
	FADEIN_TICKS   15
	FADEOUT_TICKS  25
	PAUSETICKS  35
END
BEGIN SOUNDMARKER
	TICKS_START    99
	TICKS_DURATION 62
END
BEGIN CHAPTERMARKER
	TICKS_START    100
	TICKS_DURATION 31
END
)";

class CineFiles : public testing::Test {
protected:
    CineFiles() {
        test_UseContent();
        Clear();
        game_Start.mission_file = "nothing.bms";
    }
    ~CineFiles() override {
        Clear();
        game_Start = {};
        for (auto& entry : std::filesystem::directory_iterator("."))
            if (entry.path().filename().string().starts_with("t_")) std::filesystem::remove_all(entry.path());
    }
    static void Clear() {
        cine_Stop();
        cine_File = {};
    }
    static std::string Read(std::string_view name) {
        Bytes data;
        EXPECT_TRUE(file_ReadDiskAll(name, &data)) << name;
        return {data.begin(), data.end()};
    }
    static bool Load(std::string_view text) {
        Clear();
        EXPECT_TRUE(file_Replace("t_in.cin", text));
        return cine_Load("t_in.cin");
    }
    static std::vector<CineEventType> Types() {
        std::vector<CineEventType> types;
        for (CineEvent* e = cine_Player.head; e; e = e->next) types.push_back(e->GetTypeId());
        return types;
    }
};

TEST_F(CineFiles, EveryBlockComesBackTwice) {
    constexpr int BLOCKS = 10;
    ProblemLog log;
    ASSERT_TRUE(Load(EVERY_BLOCK));
    EXPECT_EQ(cine_Player.count, BLOCKS);
    EXPECT_EQ(cine_Player.primary, 2);
    ASSERT_TRUE(cine_Save("t_second.cin", false));
    auto types = Types();
    Clear();
    ASSERT_TRUE(cine_Load("t_second.cin"));
    EXPECT_EQ(Types(), types);
    EXPECT_EQ(cine_Player.primary, 2);
    ASSERT_TRUE(cine_Save("t_third.cin", false));
    std::string second = Read("t_second.cin");
    EXPECT_EQ(second, Read("t_third.cin"));
    for (const char* line : {"\tFLAGS          RENDER_LAST\n", "RGB            44, 2, 3\n",
                             "TTID           \"two words\"\n", "TTID           \"We are here; at last\"\n",
                             "TICKS_START    30\n\tTICKS_DURATION 100\n\tCINDEX         CAMERA2\n",
                             "CBEGIN         1.500 -2.250 3.000 12.000 350.000 0.000\n", "FOV            2621440\n",
                             "3 8 1.000 2.000 3.000 190.000 5.000 6.000\n", "CURVE_PARAM    0.500000\n",
                             "OBJECT_END     4.000 5.000 6.000 270 010 000\n", "\tPAUSETICKS  35\n"})
        EXPECT_NE(second.find(line), second.npos) << line << second;
    EXPECT_EQ(log.Lines().size(), 0u);
}

TEST_F(CineFiles, AnEmptyTextStaysEmpty) {
    ASSERT_TRUE(Load("BEGIN TEXTFADE\nTICKS_DURATION 10\nTTID \"\"\nEND\n"));
    ASSERT_TRUE(cine_Save("t_second.cin", false));
    Clear();
    ASSERT_TRUE(cine_Load("t_second.cin"));
    EXPECT_EQ(static_cast<CineEventTextFade*>(cine_Player.head)->text, "");
}

TEST_F(CineFiles, ACameraPlaysEarlyAndAtItsOwnLength) {
    ASSERT_TRUE(Load("BEGIN MOVECAMERA\nTICKS_START 30\nTICKS_DURATION 100\nEND\n"));
    EXPECT_EQ(cine_Player.head->start, 0);
    EXPECT_EQ(cine_Player.head->duration, 82);
}

TEST_F(CineFiles, ADamagedFilePlaysAsFarAsItGoes) {
    const struct {
        const char* text;
        int events;
        const char* problem;
    } CASES[] = {
        {"BEGIN LETTERBOX\nEND\nBEGIN NOTHING\nFADETYPE FADEIN\nEND\nBEGIN LETTERBOX\nEND\n", 1,
         "t_in.cin:5: unknown block NOTHING"},
        {"BEGIN LETTERBOX\nEND\nEND\nBEGIN LETTERBOX\nEND\n", 1, "t_in.cin:3: END without BEGIN"},
        {"BEGIN LETTERBOX\nEND\nBEGIN TEXTFADE\nTICKS_START 5\n", 1, "t_in.cin:5: the file ends within a block"},
    };
    for (auto& c : CASES) {
        ProblemLog log;
        EXPECT_FALSE(Load(c.text)) << c.problem;
        EXPECT_EQ(cine_Player.count, c.events) << c.problem;
        ASSERT_EQ(log.Lines().size(), 1u) << c.problem;
        EXPECT_TRUE(log.Mentions(c.problem)) << log.Lines()[0];
    }
    ProblemLog log;
    EXPECT_FALSE(cine_Load("t_none.cin"));
    EXPECT_TRUE(log.Mentions("t_none.cin"));
}

TEST_F(CineFiles, DamagedOnesDoNoHarm) {
    constexpr int TICKS = 300;
    std::string_view good = EVERY_BLOCK;
    ProblemLog log;
    test_DamagedCopies({good.begin(), good.end()}, /*cuts=*/100, /*changes=*/1000, [](const Bytes& bytes) {
        Load({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        cine_Player.playing = true;
        for (int i = 0; i < TICKS; ++i) cine_AdvanceTick();
        EXPECT_TRUE(cine_Save("t_out.cin", false));
    });
}

TEST_F(CineFiles, AKeyThatIsLeftOutKeepsTheLastValueOfItsSlot) {
    ASSERT_TRUE(Load("BEGIN LETTERBOX\nFADETYPE FADEOUT\nEND\nBEGIN EDITFADE\nTICKS_START 1\nCINDEX_END CAMERA1\nEND\n"
                     "BEGIN TEXTFADE\nTICKS_START 2\nFLAGS RENDER_LAST\nEND\nBEGIN TEXTFADE\nTICKS_START 3\nEND\n"));
    EXPECT_EQ(static_cast<CineEventEditFade*>(cine_Player.head->next)->first, 2);
    EXPECT_EQ(cine_Player.tail->flags, 0u);
}

TEST_F(CineFiles, SystemEventsAreAddedAndNotWritten) {
    ASSERT_TRUE(Load("EDITOR_FLAGS Use_System_Events\nBEGIN CHAPTERMARKER\nTICKS_START 500\nEND\n"));
    EXPECT_EQ(cine_Player.count, 5);
    EXPECT_EQ(cine_Player.tail->start, 531);   // the bars go when all is over
    ASSERT_TRUE(cine_Save("t_out.cin", false));
    EXPECT_EQ(cine_Player.count, 5);
    std::string text = Read("t_out.cin");
    EXPECT_EQ(text.find("IMAGEFADE"), text.npos);
    EXPECT_NE(text.find("CHAPTERMARKER"), text.npos);
}

TEST_F(CineFiles, CopiesAreNumbered) {
    ASSERT_TRUE(std::filesystem::create_directory("t_copies"));
    for (int length : {1, 2, 3}) {
        ASSERT_TRUE(Load("BEGIN CHAPTERMARKER\nEND\n"));
        new CineEventLetterbox(0, length, CINE_FADE_IN, 0);
        cine_SetFileName("t_own.end");
        cine_File.backup_folder = "t_copies/";
        ASSERT_TRUE(cine_Save("", true));
    }
    auto length = [](std::string_view name) {
        std::string text = Read(name);
        return text.substr(text.find("DURATION", text.find("LETTERBOX")) + 9, 1);
    };
    EXPECT_EQ(length("t_own.end"), "3");
    EXPECT_EQ(length("t_copies/t_own.end"), "3");
    EXPECT_EQ(length("t_copies/t_own.e00"), "2");
    EXPECT_EQ(length("t_copies/t_own.e01"), "1");
    EXPECT_FALSE(file_Exists("t_copies/t_own.e02"));
}

TEST_F(CineFiles, AFailedSaveLeavesTheOldFile) {
    ASSERT_TRUE(Load("BEGIN CHAPTERMARKER\nEND\n"));
    ASSERT_TRUE(std::filesystem::create_directory("t_folder.cin"));
    ProblemLog log;
    EXPECT_FALSE(cine_Save("t_folder.cin", false));
    EXPECT_TRUE(log.Mentions("t_folder.cin: the cinematic could not be written"));
}

TEST_F(CineFiles, CopiesGoOutsideTheProgramsFolderOnlyWhenAsked) {
    const struct {
        const char* folder;
        bool taken;
    } CASES[] = {{"backup\\", true}, {"./a/b/", true}, {"/tmp/", false}, {"../", false}, {"a/../../", false}};
    for (auto& c : CASES) {
        Load("BACKUP_DIR \"" + std::string(c.folder) + "\"\n");
        EXPECT_EQ(!cine_File.backup_folder.empty(), c.taken) << c.folder;
    }
}

}   // namespace
