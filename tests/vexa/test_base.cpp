// The protocol library's ground: memory, files, keys, log and settings.
#include "vexa/files/folder.h"
#include "vexa/files/log.h"
#include "vexa/files/registry.h"
#include "vexa/files/settings.h"
#include "vexa/keys.h"
#include "vexa/memory.h"
#include "vexa/system/sys.h"
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

namespace {

// Tests the library's lower layers one by one: memory blocks with guards and pools, files,
// folders, registry keys, the log and the table of settings. Most tests work with real files in
// the current folder and read them back through this helper, which turns a file that cannot be
// read into the text "missing" so that it differs from an empty one. Files may be left over from
// an earlier run, so tests delete or overwrite what they depend on before they begin. Within a
// test the steps build on each other, and sizes expected later are sums of what was written
// before.
std::string Contents(VexaText path) {
    Bytes data;
    return VexaFile::ReadAll(path, &data) ? std::string(data.begin(), data.end()) : "missing";
}

TEST(VexaMem, BlocksCarryGuardsAndTags) {
    VexaLibContext context("Test", VexaLibContext::LOCKED | VexaLibContext::REPORTS);
    context.reportFile = "damage.txt";
    VexaFile::Delete("damage.txt");
    // The two sizes are added up in the dump below: 3 + 1500 = 1503 bytes.
    auto* good = static_cast<char*>(VexaMem::Alloc(&context, 3, VexaMem::ZEROED, "good"));
    auto* bad = static_cast<char*>(VexaMem::Alloc(&context, 1500, 0, "bad"));
    EXPECT_EQ(reinterpret_cast<uintptr_t>(bad) % 16, 0u);
    EXPECT_EQ(good[2], 0);
    VexaMem::SetId(bad, 77);
    // Starts as something else, so that the check is seen to clear it when all is well.
    std::string problem = "?";
    EXPECT_EQ(context.CheckAll(&problem), 0);
    EXPECT_EQ(problem, "");

    // The first byte behind the block. The damage is noticed by checks and dumps, which compare
    // the guard there, not by the write itself.
    bad[1500] = 1;
    EXPECT_TRUE(VexaMem::HasOverrun(bad));
    EXPECT_EQ(context.CheckAll(&problem), -3);
    EXPECT_EQ(problem, "VexaMem buffer problem!!!! BUFFEROVERRUN [bad]");
    EXPECT_EQ(context.DumpStats("memory.txt"), 0);
    std::string dump = Contents("memory.txt");
    EXPECT_NE(dump.find("1503 bytes / 1503 bytes max"), dump.npos);
    EXPECT_NE(dump.find("1500 bytes [  2K], id=77, \"bad\" MEMORY OVERRUN!!!\r\n"), dump.npos);
    // The line of the good block ends without a warning; its guard is damaged only after this
    // dump.
    EXPECT_NE(dump.find("\"good\" \r\n"), dump.npos);

    // The byte in front of the block, for the other guard. Freeing must report both damages and
    // still give the blocks back, hence the 0 bytes in use.
    good[-1] = 1;
    VexaMem::Free(good);
    VexaMem::Free(bad);
    EXPECT_EQ(context.bytesInUse, 0);
    std::string report = Contents("damage.txt");
    EXPECT_NE(report.find("\"good\" MEMORY BUFFER UNDERRUN!!! (at $"), report.npos);
    EXPECT_NE(report.find("\"bad\" MEMORY BUFFER OVERRUN!!! (at $"), report.npos);
    // 62 61 64 00 is the tag "bad" with its end. It lies at 1504, four bytes behind the 1500 of
    // data, and the guard is in between.
    EXPECT_NE(report.find("    00001504 : 62 61 64 00"), report.npos) << report.substr(0, 400);
}

TEST(VexaMem, PoolsJoinTheirFreeBlocks) {
    VexaLibContext context("Pools", 0, 4096, 1);
    void* blocks[3];
    for (void*& block : blocks) block = VexaMem::Alloc(&context, 100, VexaMem::POOLS_ONLY, "");
    // Three blocks of 100 leave at most 3796 of the 4096 bytes, and POOLS_ONLY may not turn to the
    // heap.
    EXPECT_EQ(VexaMem::Alloc(&context, 3900, VexaMem::POOLS_ONLY, "too large"), nullptr);
    // The outer blocks go first, so the middle one has a free neighbour on both sides and must
    // join with both.
    VexaMem::Free(blocks[0]);
    VexaMem::Free(blocks[2]);
    VexaMem::Free(blocks[2]);   // twice does nothing
    VexaMem::Free(blocks[1]);
    EXPECT_EQ(context.bytesInUse, 0);
    void* whole = VexaMem::Alloc(&context, 3900, VexaMem::POOLS_ONLY, "");   // all of it again
    // The same address as the first block shows that the free space is one piece from the start of
    // the pool.
    EXPECT_EQ(whole, blocks[0]);
    EXPECT_EQ(context.heapBlocks, 0);
    // Beside the 3900 bytes fewer than 200 are left, and a block needs room for its own
    // bookkeeping as well.
    EXPECT_EQ(VexaMem::Alloc(&context, 100, VexaMem::POOLS_ONLY, "full"), nullptr);
    // POOLS_FIRST is the one that falls back to the heap when the pool is full.
    EXPECT_TRUE(VexaMem::Alloc(&context, 100, VexaMem::POOLS_FIRST, "from the heap"));
    EXPECT_EQ(context.heapBlocks, 1);
}

TEST(VexaMem, SerialsSkipZeroAndTextsMove) {
    VexaMetricManager metrics;
    VexaLibContext context("", VexaLibContext::METRICS, 0, 0, &metrics);
    // The next serial passes the largest number and goes on with the smallest, without stopping at
    // zero.
    context.serial = INT32_MAX;
    void* data = VexaMem::Alloc(&context, 4, VexaMem::ZEROED, "x");
    EXPECT_EQ(context.serial, INT32_MIN);
    // From -1 the next would be 0, which is skipped, so it becomes 1. A resize takes a new serial
    // just as an allocation does.
    context.serial = -1;
    EXPECT_EQ(VexaMem::Resize(&data, 400), 0);
    EXPECT_EQ(context.serial, 1);
    VexaMem::Free(data);
    char* text = nullptr;
    EXPECT_EQ(VexaMem::ReplaceString(&context, &text, "name", "abc"), 0);
    char* before = text;
    VexaMem::ReplaceString(&context, &text, "name", "xyz");
    // A text of the same length is written over the old one in place.
    EXPECT_EQ(text, before);
    VexaMem::ReplaceString(&context, &text, "name", "longer");
    EXPECT_STREQ(text, "longer");
    // The six letters of "longer" and their end. The block from the start of the test is freed and
    // no longer counted.
    EXPECT_EQ(metrics.Export().at(0).value, 7);
    VexaMem::ReplaceString(&context, &text, "name", {});
    EXPECT_EQ(text, nullptr);
    // An entry disappears with its last block instead of staying at zero.
    EXPECT_TRUE(metrics.Export().empty());
}

TEST(VexaLib, WantsItsOwnBanner) {
    EXPECT_EQ(VexaLib::Init(VEXA_BANNER), 0);
    // Any text but the banner is refused, even after a good call.
    EXPECT_EQ(VexaLib::Init("another"), -1);
    EXPECT_GT(VexaSys::GetMemoryStatus().physicalUsed, 0u);
    // Holds only while the test program itself bears this name.
    EXPECT_EQ(VexaSys::ProgramFileName(), "test_vexa");
}

TEST(VexaFile, ReadsAndWritesOnDiskAndInMemory) {
    VexaFile::Delete("lines.txt");
    // Neither flag is enough alone: READ does not create a file that is missing, and CREATE does
    // not say what the file is opened for.
    EXPECT_EQ(VexaFile::Open("lines.txt", VexaFile::READ), nullptr);
    EXPECT_EQ(VexaFile::Open("lines.txt", VexaFile::CREATE), nullptr);
    std::string line;
    // The same steps must give the same results on disk and in memory.
    for (int kind : {int{VexaFile::CREATE}, int{VexaFile::MEMORY}}) {
        auto file = VexaFile::Open("lines.txt", kind | VexaFile::READ | VexaFile::WRITE);
        ASSERT_TRUE(file);
        // Three letters and \r\n. The next text adds four bytes without a line end, nine in all.
        EXPECT_EQ(file->WriteLine("one"), 5);
        file->WriteText("t\rwo");
        EXPECT_TRUE(file->AtEnd());
        EXPECT_EQ(file->Seek(0, 0), 0);
        // The limit counts the terminator, so 3 gives two letters. The rest of the line, "e",
        // comes with the next call.
        EXPECT_EQ(file->ReadLine(&line, 3), 2);
        EXPECT_EQ(line, "on");
        EXPECT_EQ(file->ReadLine(&line, 99), 1);
        // A lone \r inside a line is dropped in reading, though it stays in the file.
        EXPECT_EQ(file->ReadLine(&line, 99), 3);
        EXPECT_EQ(line, "two");
        // The end of the file is -1, so that it can be told from a line without letters.
        EXPECT_EQ(file->ReadLine(&line, 99), -1);
        char all[100];
        file->Seek(0, 0);
        EXPECT_EQ(file->Read(all, 100), 9);
        EXPECT_EQ(file->Seek(3, 0), -1);
        bool disk = kind == VexaFile::CREATE;   // which this one has alone
        // Upper case means the same file, and opening it fails because the first handle is still
        // open. The file in memory leaves the disk alone, so the check is left out there.
        EXPECT_TRUE(!disk || !VexaFile::Open("LINES.TXT", VexaFile::WRITE));
    }
    EXPECT_EQ(VexaFile::AppendLine("lines.txt", "!"), 0);
    // The nine bytes of the disk pass and three for "!" with its line end. The pass in memory
    // added nothing.
    EXPECT_EQ(VexaFile::SizeOf("lines.txt"), 12);
    EXPECT_EQ(VexaFile::Copy("lines.txt", "new\\deep\\copy.txt", true), 0);
    // Written with backslashes and found with slashes: both name the same folders.
    EXPECT_EQ(Contents("new/deep/copy.txt"), "one\r\nt\rwo!\r\n");
    EXPECT_TRUE(VexaFile::Exists("new\\deep\\*.txt"));
    EXPECT_EQ(VexaFile::Truncate("lines.txt"), 0);
    EXPECT_EQ(VexaFile::SizeOf("lines.txt"), 0);
}

TEST(VexaDir, DeletesWithoutFollowingLinks) {
    std::filesystem::remove_all("trees");
    EXPECT_EQ(VexaDir::MakeFolders("trees\\a\\b\\c"), 0);
    EXPECT_EQ(VexaDir::MakeFolders("trees\\precious"), 0);
    VexaFile::WriteAll("trees\\precious\\thing.txt", "x");
    VexaFile::WriteAll("trees\\a\\.hidden", "x");
    // The target is relative to the link's own folder, so it leads to trees/precious.
    std::filesystem::create_directory_symlink("../precious", "trees/a/link");
    std::filesystem::create_directory_symlink("a/b", "trees/outer");

    auto entries = VexaDirList::Create("trees\\a\\*.*", VexaDirList::WITH_FOLDER);
    // The folder b, the hidden file and the link. Entries come sorted by name, with the path in
    // front.
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_EQ(entries[0].name, "trees\\a\\.hidden");
    EXPECT_EQ(entries[0].attributes, VexaDirEntry::HIDDEN);
    EXPECT_EQ(entries[1].attributes, VexaDirEntry::FOLDER);

    // Without CONTENTS a folder that still holds something is refused.
    EXPECT_EQ(VexaDir::DeleteTree("trees\\a", 0), -1);
    // Even with a backslash at the end, only the link goes; the folder b behind it must still
    // exist.
    EXPECT_EQ(VexaDir::DeleteTree("trees\\outer\\", VexaDir::CONTENTS), 0);
    EXPECT_TRUE(VexaDir::FolderExists("trees\\a\\b"));
    // The parent stays this time, because precious is still in it.
    EXPECT_EQ(VexaDir::DeleteTree("trees\\a", VexaDir::CONTENTS | VexaDir::EMPTY_PARENTS), 0);
    EXPECT_EQ(Contents("trees\\precious\\thing.txt"), "x");
    VexaFile::Delete("trees\\precious\\thing.txt");
    // Now precious was the last thing in trees, so the empty parent goes as well.
    EXPECT_EQ(VexaDir::DeleteTree("trees\\precious", VexaDir::EMPTY_PARENTS), 0);
    EXPECT_FALSE(VexaDir::FolderExists("trees"));
    // Deleting what is not there counts as success.
    EXPECT_EQ(VexaDir::DeleteTree("trees", 0), 0);

    std::string parent;
    // Both backslashes in a row are taken off, not just one.
    EXPECT_EQ(VexaDir::ParentPath("a\\\\b", &parent), 0);
    EXPECT_EQ(parent, "a");
    for (const char* rootless : {"", "c:", "\\", "\\a", "name"})
        EXPECT_EQ(VexaDir::ParentPath(rootless, &parent), -1) << rootless;
    // The time is in milliseconds and 309 seconds past midnight UTC. The hour 0 is written as 12
    // with am.
    EXPECT_EQ(VexaDirDate::FromFileTime(1088813109000).ToText(), "Jul 03, 2004 12:05:09am");
}

TEST(VexaReg, KeepsTextsUnderKeys) {
    setenv("XDG_CONFIG_HOME", std::filesystem::current_path().c_str(), 1);   // not the tester's own
    // A root alone is no key, even with CREATE.
    EXPECT_EQ(VexaReg::Open("HKEY_CURRENT_USER", VexaReg::CREATE), nullptr);
    // DELETE_FIRST removes what an earlier run may have left, or the first read would find a
    // value.
    auto key = VexaReg::Open("HKEY_CURRENT_USER\\Software\\Vexa test", VexaReg::CREATE | VexaReg::DELETE_FIRST);
    ASSERT_TRUE(key);
    std::string text;
    EXPECT_EQ(key->ReadString("name", &text), -1);
    EXPECT_EQ(key->WriteString("name", "value"), 0);
    // Key names are compared without regard to case.
    EXPECT_EQ(VexaReg::ReadValue("hkey_current_user\\software\\vexa TEST", "name", &text), 0);
    EXPECT_EQ(text, "value");
    // Success is 1 here, unlike the 0 of the write and the read above.
    EXPECT_EQ(VexaReg::DeleteKey("HKEY_CURRENT_USER\\Software\\Vexa test"), 1);
    EXPECT_EQ(VexaReg::Open("HKEY_CURRENT_USER\\Software\\Vexa test", 0), nullptr);
    unsetenv("XDG_CONFIG_HOME");
}

TEST(VexaLog, WritesWhenItsModeSays) {
    VexaFile::WriteAll("_log.txt", "old");
    VexaLog log;
    // FRESH_FILE takes effect only when the log is enabled, so until then the old text stays.
    log.Init("_log.txt", VexaLog::EACH_WRITE, VexaLog::FRESH_FILE);
    log.Write("nobody enabled it");
    EXPECT_EQ(Contents("_log.txt"), "old");
    log.Enable(true);
    // Enabling twice writes a single start line.
    log.Enable(true);
    log.Write("one");
    log.Enable(false);
    EXPECT_EQ(Contents("_log.txt"), "VexaLog Started!\r\none\r\nVexaLog Stopped!\r\n");

    log.Init("_log.txt", VexaLog::BUFFERED, VexaLog::ENABLED | VexaLog::TIME_STAMPS | VexaLog::LOCKING, 30);
    log.WriteRaw("raw");
    log.Poll();
    // The sum of 18, 5 and 18 bytes from above: without FRESH_FILE the lines stay, and the new
    // ones are still in the buffer. The check relies on the first Poll coming within the 30
    // milliseconds given to Init.
    EXPECT_EQ(VexaFile::SizeOf("_log.txt"), 41);   // the old lines
    std::this_thread::sleep_for(std::chrono::milliseconds(31));
    log.Poll();
    std::string text = Contents("_log.txt").substr(41);
    // Each # stands for a digit. Raw text gets neither a time nor a line end.
    EXPECT_TRUE(VexaStr::Match(text, "####-##-## ##:##:##: VexaLog Started!\r\nraw")) << text;
    log.Term();
    EXPECT_TRUE(Contents("_log.txt").ends_with("VexaLog Stopped!\r\n"));

    VexaBuf buf;
    log.Init("_log.txt", VexaLog::MEMORY, VexaLog::ENABLED);
    // In MEMORY mode the text is kept until it is drained into a buffer.
    log.Drain(&buf);
    EXPECT_EQ(buf.Text(), "VexaLog Started!\r\n");
}

TEST(VexaSettings, BindTextsToVariables) {
    int16_t small = 1;
    int32_t on = 0;
    uint32_t address = 0;
    char name[8] = "", password[16] = "";
    float speed = 0;
    // Rows point straight at the variables, which must outlive the table. The fourth column gives
    // the room of a text, the last its default, and an empty row ends the table.
    VexaSettingRow table[] = {{"small", &small, VexaSettingType::INT16, 0, "12"},
                              {"on", &on, VexaSettingType::BOOL32, 0, nullptr},
                              {"address", &address, VexaSettingType::ADDRESS, 0, nullptr},
                              {"name", name, VexaSettingType::TEXT, sizeof name, "nobody knows"},
                              {"password", password, VexaSettingType::SCRAMBLED, sizeof password, "open"},
                              {"speed", &speed, VexaSettingType::FLOAT, 0, nullptr},
                              {}};
    VexaSettings::ResetAll(table);
    EXPECT_EQ(small, 12);
    // Eight bytes hold seven letters and the end, so the default is cut after the space.
    EXPECT_STREQ(name, "nobody ");
    EXPECT_STREQ(password, "open");
    // Each row is name, text to set and text read back. 70000 does not fit 16 bits and keeps 70000
    // - 65536 = 4464; any number but zero is a true BOOL32.
    for (auto [key, text, back] : {std::array{"SMALL", "70000", "4464"},
                                   {"on", "7", "1"},
                                   {"address", "10.0.0.1", "10.0.0.1"},
                                   {"speed", "2.5", "2.500000"}}) {
        EXPECT_EQ(VexaSettings::SetByName(table, key, text), 0);
        EXPECT_EQ(VexaSettings::ToText(*VexaSettings::FindRow(table, key)), back);
    }
    EXPECT_EQ(VexaSettings::SetByName(table, "unknown", "1"), -1);

    // Scrambled texts fill their variable to the last character, and survive keys that do not open them.
    VexaSettingRow* row = VexaSettings::FindRow(table, "password");
    // Fifteen letters and the end fill the 16 bytes exactly.
    VexaStr::CopyN(password, "fifteen letters");
    std::string stored = VexaSettings::ToText(*row, false, "key");
    EXPECT_EQ(VexaSettings::SetFromText(row, stored, false, "other"), -1);
    EXPECT_STREQ(password, "");
    // The row remembers the text it could not open and gives it back unchanged, so settings saved
    // with the wrong key do not destroy the password.
    EXPECT_EQ(VexaSettings::ToText(*row, false, "other"), stored);
    EXPECT_EQ(VexaSettings::SetFromText(row, stored, false, "key"), 0);
    EXPECT_STREQ(password, "fifteen letters");
}

}   // namespace
