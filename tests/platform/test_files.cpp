// Files on disk, and the store of keys.
#include "platform/files/diskfile.h"
#include "platform/files/keystore.h"
#include "platform/files/textcode.h"
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

namespace fs = std::filesystem;

namespace {

// An empty folder of its own for each test, and the working folder in it.
struct Disk : testing::Test {
    // The folder of an earlier test is cleared away first, since the destructor leaves it on disk.
    // From then on relative names, in the tests and in the calls they make, are taken from inside
    // it.
    Disk() {
        fs::remove_all("disk");
        fs::create_directory("disk");
        fs::current_path("disk");
    }
    // Steps back out, so that the next constructor finds "disk" under the same parent and does not
    // nest another one.
    ~Disk() override { fs::current_path(".."); }
    // Writes through the standard library and not through the disk_ calls, so that the spelling on
    // disk is exactly the given one.
    static void Put(const char* path, std::string_view text = "x") {
        if (fs::path(path).has_parent_path()) fs::create_directories(fs::path(path).parent_path());
        std::ofstream(path, std::ios::binary) << text;
    }
    // Gives at most the first 64 bytes. An empty file gives "", which keeps it apart from "(none)"
    // for one that does not open.
    static std::string Read(std::string_view name) {
        std::FILE* file = disk_Open(name, "rb");
        if (!file) return "(none)";
        char text[64];
        size_t got = std::fread(text, 1, sizeof text, file);
        std::fclose(file);
        return {text, got};
    }
    // Joins the names in the order of the listing, with a space after each, so that a comparison
    // checks the order as well.
    static std::string Listed(std::string_view pattern) {
        std::string names;
        for (const DiskEntry& entry : disk_List(pattern)) names += entry.name + ' ';
        return names;
    }
};

TEST_F(Disk, OldStyleNamesFindFilesInAnyCase) {
    Put("Maps/Island/First.BMS", "island");
    Put("maps.txt");
    for (const char* name :
         {"maps\\island\\first.bms", "MAPS/ISLAND\\FIRST.BMS", "Maps/Island/First.BMS", ".\\maps\\\\island\\first.bms"})
        EXPECT_EQ(Read(name), "island") << name;
    EXPECT_EQ(Read("maps\\island"), "(none)");   // a folder is no file
    EXPECT_EQ(disk_Find("maps\\other.bms"), "");
    // Folders that exist take their spelling from the disk, while the part that is not there yet
    // keeps the caller's letters. Backslashes become slashes throughout.
    EXPECT_EQ(disk_PathFor("MAPS\\island\\New\\Second.bms"), "Maps/Island/New/Second.bms");
    EXPECT_EQ(disk_Find(""), "");
    // The view holds 13 characters with a null as the ninth; the name must end there, at
    // "maps.txt".
    EXPECT_EQ(disk_Find(std::string_view("maps.txt\0.bms", 13)), "maps.txt");
}

TEST_F(Disk, TheExactNameWinsOverOthersThatDifferInCase) {
    Put("a/ONE", "1");
    Put("a/one", "2");
    Put("a/One", "3");
    EXPECT_EQ(Read("A\\one"), "2");
    // No file is spelled oNE, so one of the three has to be chosen: ONE, the first in byte order.
    EXPECT_EQ(Read("A\\oNE"), "1");
}

TEST_F(Disk, NamesInTheCodePageFindTheirFiles) {
    Put("Mission Élan.txt", "fr");
    EXPECT_EQ(Read("mission \xC9lan.txt"), "fr");
}

TEST_F(Disk, ExclusiveCreationNeverTouchesAFile) {
    Put("Run000.rcf", "old");
    // Run000.rcf differs from the wanted name in case, so a case-sensitive file system would see
    // no clash by itself. The search in any case has to come before the exclusive creation.
    EXPECT_EQ(disk_Open("run000.RCF", "wbx"), nullptr);
    EXPECT_EQ(Read("run000.rcf"), "old");
    std::FILE* file = disk_Open("run001.rcf", "wbx");
    ASSERT_TRUE(file);
    std::fclose(file);
}

TEST_F(Disk, ReplacedFilesKeepTheirNameAndRights) {
    auto replace = [](const char* name, std::string_view text, bool ownerOnly) {
        return disk_Replace(name, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}, ownerOnly);
    };
    Put("Game.cfg", "old");
    EXPECT_TRUE(replace("game.CFG", "new", true));
    EXPECT_EQ(Read("game.cfg"), "new");
    // Looked up under the first spelling: a second file called game.CFG would leave the old rights
    // here.
    EXPECT_EQ(fs::status("Game.cfg").permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_TRUE(replace("fresh.txt", "", false));
    EXPECT_NE(fs::status("fresh.txt").permissions() & fs::perms::others_read, fs::perms::none);
    fs::create_directory("folder");
    // A folder cannot be replaced, and a missing parent folder is not created on the way.
    EXPECT_FALSE(replace("folder", "x", false));
    EXPECT_FALSE(replace("nowhere/file", "x", false));
    Put("real.cfg", "old");
    fs::create_symlink("real.cfg", "link.cfg");
    // The text goes to the file behind the link. Renaming a new file over link.cfg would turn the
    // link into a plain file and leave real.cfg old.
    EXPECT_TRUE(replace("link.cfg", "new", false));
    EXPECT_TRUE(fs::is_symlink("link.cfg"));
    EXPECT_EQ(Read("real.cfg"), "new");
    EXPECT_EQ(Listed("*.new*"), "");   // nothing is left lying about
}

TEST_F(Disk, WildcardsFollowTheOldRules) {
    for (const char* name : {"b/two.bms", "b/One.BMS", "b/noextension", "b/.hidden", "b/three.bms.bak"}) Put(name);
    fs::create_directory("b/sub.bms");
    // Names are sorted without regard to case, and folders are listed among the files.
    // three.bms.bak stays out because the pattern must reach the end of the name.
    EXPECT_EQ(Listed("B\\*.bms"), "One.BMS sub.bms two.bms ");
    // The pattern *.* takes names without a dot too, hence noextension.
    EXPECT_EQ(Listed("b\\*.*"), ".hidden noextension One.BMS sub.bms three.bms.bak two.bms ");
    EXPECT_EQ(Listed("b/?WO.*"), "two.bms ");
    EXPECT_EQ(Listed("b/noext*.*"), "noextension ");
    EXPECT_EQ(Listed("b/two"), "");
    EXPECT_EQ(Listed("missing\\*"), "");
    std::vector<DiskEntry> all = disk_List("b\\*");
    // Indices follow the sorted order: .hidden, noextension, One.BMS, sub.bms.
    EXPECT_TRUE(all[0].hidden);
    EXPECT_TRUE(all[3].folder);
    EXPECT_EQ(all[2].size, 1u);
}

TEST_F(Disk, TimesAndTheReadOnlyMark) {
    Put("a.txt", "12345");
    // Milliseconds since 1970, the time of access before that of writing. The odd milliseconds
    // show whether anything is rounded to seconds.
    EXPECT_TRUE(disk_SetTimes("A.TXT", 1000000123456, 981173106007));   // 3 February 2001, 04:05:06.007
    EXPECT_TRUE(disk_SetReadOnly("A.TXT", true));
    DiskEntry entry;
    ASSERT_TRUE(disk_Stat("A.TXT", &entry));
    EXPECT_EQ(entry.name, "a.txt");
    EXPECT_EQ(entry.size, 5u);
    EXPECT_EQ(entry.accessed, 1000000123456);
    EXPECT_EQ(entry.written, 981173106007);
    EXPECT_TRUE(entry.readOnly);
    EXPECT_TRUE(disk_SetReadOnly("a.txt", false));
    disk_Stat("a.txt", &entry);
    EXPECT_FALSE(entry.readOnly);
}

TEST_F(Disk, DeletingTakesLinksNotWhatTheyLeadTo) {
    Put("Keep/file.txt");
    fs::create_directory_symlink("Keep", "Link");
    fs::create_symlink("gone", "Broken");
    // Both calls must refuse here: the first because this is a real folder, the second because it
    // still holds a file.
    EXPECT_FALSE(disk_Delete("keep"));
    EXPECT_FALSE(disk_RemoveFolder("keep"));
    // A link that leads nowhere is not found as a file, yet it can be deleted below.
    EXPECT_EQ(disk_Find("broken"), "");
    EXPECT_TRUE(disk_Delete("link"));
    EXPECT_TRUE(disk_Delete("broken"));
    EXPECT_EQ(Read("keep\\file.txt"), "x");
}

TEST_F(Disk, ALockKeepsASecondOneOut) {
    std::FILE* first = disk_Open("a", "wb");
    // Both handles belong to one process, so the lock must go with the open file. A lock held by
    // the process would let the second one through.
    std::FILE* second = disk_Open("a", "r+b");
    EXPECT_TRUE(disk_LockWhole(first));
    EXPECT_FALSE(disk_LockWhole(second));
    std::fclose(first);
    EXPECT_TRUE(disk_LockWhole(second));
    std::fclose(second);
}

struct KeyStore : Disk {
    // The base has already entered the test's folder, so the store is kept there and not among the
    // user's own settings.
    KeyStore() { setenv("XDG_CONFIG_HOME", fs::current_path().c_str(), 1); }
    ~KeyStore() override { unsetenv("XDG_CONFIG_HOME"); }
};

TEST_F(KeyStore, KeepsTextsUnderNestedKeys) {
    const char* key = "HKEY_CURRENT_USER\\Software\\Maker\\Game";
    // Signs that a text file of settings could take for its own: equals, brackets, line ends, a
    // percent code, a byte above 7F and a space at the end.
    std::string odd = "a=b\n[x]%41\r\x80 ", text;
    EXPECT_TRUE(store_Write(key, "[Path]=1", odd));
    EXPECT_TRUE(store_Read("hkey_current_user\\SOFTWARE\\maker\\\\game\\", "[path]=1", &text));
    EXPECT_EQ(text, odd);
    EXPECT_FALSE(store_Read(key, "Other", &text));
    EXPECT_TRUE(store_HasKey("HKEY_CURRENT_USER\\Software"));
    for (const char* bad : {"HKEY_CURRENT_USER", "HKEY_CURRENT_USER\\", "SOMEWHERE\\Software", ""}) {
        EXPECT_FALSE(store_Write(bad, "a", "b")) << bad;
        EXPECT_FALSE(store_HasKey(bad)) << bad;
    }
    // Maker2 begins like Maker, so deleting by a bare prefix would take it along.
    EXPECT_TRUE(store_MakeKey("HKEY_CURRENT_USER\\Software\\Maker2"));
    EXPECT_TRUE(store_DeleteKey("HKEY_CURRENT_USER\\Software\\Maker"));
    EXPECT_FALSE(store_HasKey(key));
    EXPECT_TRUE(store_HasKey("HKEY_CURRENT_USER\\Software\\Maker2"));
    EXPECT_FALSE(store_DeleteKey(key));
}

TEST_F(KeyStore, WritersDoNotLoseEachOthersValues) {
    std::thread threads[4];
    for (int t = 0; t < 4; ++t)
        threads[t] = std::thread([t] {
            // Thread 2 writes the names 20 to 24. The four ranges do not overlap, so a name
            // missing afterwards is a write that another thread undid.
            for (int i = 0; i < 5; ++i) store_Write("HKEY_USERS\\Test", std::to_string(t * 10 + i), "v");
        });
    for (auto& thread : threads) thread.join();
    std::string text;
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(store_Read("HKEY_USERS\\Test", std::to_string(i / 5 * 10 + i % 5), &text)) << i;
}

TEST(TextCode, TheThreeFormsOfAText) {
    std::string ansi = "A\x80\xE9\xFF";   // A, euro, e acute, y diaeresis
    std::string utf8 = "A\u20AC\u00E9\u00FF";
    std::u16string utf16 = u"A\u20AC\u00E9\u00FF";
    EXPECT_EQ(text_AnsiToUtf8(ansi), utf8);
    EXPECT_EQ(text_Utf8ToAnsi(utf8), ansi);
    EXPECT_EQ(text_AnsiToUtf16(ansi), utf16);
    EXPECT_EQ(text_Utf16ToAnsi(utf16), ansi);
    EXPECT_EQ(text_Utf8ToUtf16("\U0001F600"), u"\U0001F600");
    // One question mark for the whole character, not one for each of its three bytes.
    EXPECT_EQ(text_Utf8ToAnsi("\u4E2Dx"), "?x");
    EXPECT_EQ(text_Utf8ToAnsi("\u0141uka\u015Ag"), "LukaSg");
    for (int c = 0; c < 256; ++c) EXPECT_EQ(text_UnicodeToAnsi(text_AnsiToUnicode(static_cast<uint8_t>(c))), c);
}

TEST(TextCode, BrokenTextsAreMarkedNotFollowed) {
    // A lone continuation, an overlong slash, half a surrogate pair, a cut-off character, beyond the last character.
    for (const char* text : {"\x80", "\xC0\xAF", "\xED\xA0\x80", "\xE2\x82", "\xF4\x90\x80\x80", "\xFF"}) {
        EXPECT_FALSE(text_IsUtf8(text));
        EXPECT_EQ(text_Utf8ToUtf16(text)[0], 0xFFFD);
    }
    // The replacement character is valid when it is properly encoded, so finding it in a converted
    // text does not prove that the source was broken.
    EXPECT_TRUE(text_IsUtf8("\uFFFD"));
    EXPECT_EQ(text_Utf16ToAnsi(std::u16string{0xD800, 'a'}), "?a");
    EXPECT_EQ(text_Utf16ToAnsi(std::u16string{0xDC00}), "?");
}

}   // namespace
