// Heaps and lists.
#include "core/files/files.h"
#include "core/lists/lists.h"
#include "core/lists/namedlist.h"
#include "core/memory.h"
#include "support/support.h"
#include <cstring>
#include <gtest/gtest.h>

namespace {

// Exercises the heaps at the exact edge of their sizes, then the lists built for other parts of
// the game. The fixture sets up a main heap of 1000 bytes and a temporary one of 100, and its
// destructor calls mem_Init with zeros so that these small limits do not reach later tests. That
// call still runs while the problem log is alive, since members are destroyed after the
// destructor's body. The list tests do without the fixture.
struct Memory : testing::Test {
    Memory() { mem_Init(1000, 100); }
    ~Memory() override { mem_Init(0, 0); }
    ProblemLog problems;
};

TEST_F(Memory, AHeapRefusesWhatPassesItsSize) {
    // Some bytes may be in use already, so the sizes below are reckoned from here to meet the
    // limit exactly.
    size_t before = mem_GetUsed();
    void* a = mem_Alloc(900 - before, 4, 0, "first");
    ASSERT_TRUE(a);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(a) % 16, 0u);
    // 900 bytes are in use, so 101 is one too many.
    EXPECT_EQ(mem_Alloc(101, 4, 0, "second"), nullptr);
    EXPECT_TRUE(problems.Mentions("The main heap of 1000 bytes has no space for 101 more: second"));
    // Added to the bytes in use, this size would wrap to a small sum.
    EXPECT_EQ(mem_Alloc(SIZE_MAX, 4, 0, "huge"), nullptr);
    // The result is not stored in a, because a refused resize leaves the old block valid and it is
    // still needed.
    EXPECT_EQ(mem_Realloc(a, 1001, 4), nullptr);
    std::memset(a, 1, 900 - before);   // still there
    a = mem_Realloc(a, 1000 - before, 4);
    ASSERT_TRUE(a);
    EXPECT_EQ(mem_GetUsed(), 1000u);
    EXPECT_EQ(mem_Free(a), nullptr);
    EXPECT_EQ(mem_GetUsed(), before);
    mem_Free(nullptr);
}

TEST_F(Memory, TheTemporaryHeapServesBetweenSelectAndRestore) {
    size_t before = mem_GetUsed();
    mem_SelectTempMem();
    void* temporary = mem_Alloc(80, 4, 0, "x");
    // The block above came from the temporary heap, so 80 + 21 passes its 100 bytes. The main
    // heap's count stays as it was.
    EXPECT_EQ(GetTempMem(21), nullptr);
    mem_RestoreHeap();
    EXPECT_EQ(mem_GetUsed(), before);
    void* own = mem_Alloc(80, 4, 0, "x");
    EXPECT_EQ(mem_GetUsed(), before + 80);
    mem_Free(own);
    mem_FreeTemp(temporary);
}

TEST_F(Memory, AReportAddsUpBlocksOfOneTagAndGroup) {
    // The first two share tag and group, so they are reported as 30 bytes in 2 blocks. Group 7
    // gets its own line in spite of the same tag.
    void* blocks[] = {mem_Alloc(10, 4, 0, "Marker List"), mem_Alloc(20, 4, 0, "Marker List"),
                      mem_AllocId(40, 4, 0, "Marker List", 7), GetTempMem(5)};
    mem_DumpStatsToFile("memory.txt");
    Bytes data;
    file_ReadDiskAll("memory.txt", &data);
    std::string report(data.begin(), data.end());
    size_t at = 0;
    for (const char* next : {"[MEMMGR]", "        30 bytes in      2 blocks  Marker List\r\n",
                             "        40 bytes in      1 blocks  Marker List (group 7)", "[TEMPMEM]", "GetTempMem"}) {
        // Searching on from the last find also checks the order of the lines.
        at = report.find(next, at);
        EXPECT_NE(at, report.npos) << next << " in\n" << report;
    }
    for (void* block : blocks) mem_Free(block);
}

TEST_F(Memory, AnOwnHeapGoesWithItsBlocks) {
    MemHeap* heap = mem_InitHeap(7, 64, "own");
    void* a = mem_HeapAlloc(heap, 40, 16, 0, "a");
    EXPECT_EQ(mem_HeapAlloc(heap, 40, 16, 0, "b"), nullptr);
    // Fits only if the old 40 bytes are not counted beside the new 64.
    a = mem_HeapRealloc(heap, a, 64, 16);
    EXPECT_TRUE(a);
    mem_HeapFree(heap, a);
    // Never freed on its own; shutting down the heap has to release it.
    EXPECT_TRUE(mem_HeapAlloc(heap, 64, 16, 0, "left behind"));
    mem_ShutdownHeap(heap);
}

TEST(Lists, PairsSortByTheirKeys) {
    PairList* list = pairs_New(50);
    // 37 and 50 share no factor, so the keys are -25 to 24, once each and mixed: i = 1 gives 12, i
    // = 2 gives -1.
    for (int i = 0; i < 50; ++i) ASSERT_TRUE(pairs_Add(list, i * 37 % 50 - 25, i));
    EXPECT_EQ(pairs_Add(list, 1, 1), nullptr);
    pairs_SortShell(list);
    for (int i = 0; i < 50; ++i) {
        EXPECT_EQ(list->pairs[i].key, i - 25);
        // Recomputes the key from the value, which shows that the sort moved the pairs as a whole.
        EXPECT_EQ(list->pairs[i].value * 37 % 50, i);
    }
    pairs_Free(&list);
    EXPECT_EQ(list, nullptr);
}

TEST(Lists, ACompanionMovesWithItsArray) {
    int keys[] = {5, -1, 9, 3};
    char names[][3] = {"e", "a", "i", "c"};
    auto compare = [](const void* a, const void* b, void* user) {
        return (*static_cast<const int*>(a) - *static_cast<const int*>(b)) * *static_cast<int*>(user);
    };
    // Reaches the comparison as its user pointer and turns the order round, giving 9, 5, 3, -1.
    int down = -1;
    EXPECT_TRUE(util_SortWithCompanion(keys, names, 4, sizeof(int), 3, compare, &down));
    EXPECT_EQ(keys[0], 9);
    EXPECT_EQ(std::string(names[0]) + names[1] + names[2] + names[3], "ieca");
    EXPECT_FALSE(util_SortWithCompanion(keys, nullptr, 4, 65, 0, compare, &down));
}

TEST(Lists, ADownloadIsFilledAtTheOffsetsThatItsSenderNames) {
    ByteBuffer buffer;
    bbuf_Init(&buffer);
    // The later part may come first; the next write fills the gap before it.
    EXPECT_TRUE(bbuf_Write(&buffer, 3, "def", 3));
    EXPECT_TRUE(bbuf_Write(&buffer, 0, "abc", 3));
    // Offset plus size would wrap to 0 in 32 bits.
    EXPECT_FALSE(bbuf_Write(&buffer, 0xFFFFFFFF, "x", 1));
    // Must be refused before copying, as the source is far shorter than the size given.
    EXPECT_FALSE(bbuf_Write(&buffer, 1, "x", BBUF_MOST));
    bbuf_Truncate(&buffer, 5);
    EXPECT_EQ(std::memcmp(bbuf_GetData(buffer), "abcde", bbuf_GetSize(buffer)), 0);
}

TEST(Lists, NamedEntriesKnowTheirSquad) {
    // A local type is enough, because the list functions go by these member names.
    struct Player {
        bool in_use = false;
        std::string name, squad_tag;
        int squad_id = 0;
        const void* object = nullptr;
    };
    std::vector<Player> players;
    LabelPool squads;
    nlist_SetCapacity(&players, 3);
    lpool_SetEntry(&squads, 12, "The Long Name", "TOOLONGTAG");
    // The slot exists but is not in use. Index 3 below lies past the capacity.
    EXPECT_EQ(nlist_GetEntry(&players, 2), nullptr);
    EXPECT_EQ(nlist_AddEntry(&players, 3), nullptr);
    Player* player = nlist_AddEntry(&players, 2);
    ASSERT_EQ(player, nlist_GetEntry(&players, 2));
    player->object = &squads;
    player->squad_id = 12;
    EXPECT_EQ(nlist_FindByPtr(&players, &squads), player);
    nlist_SetName(player, std::string(50, 'n'));
    EXPECT_EQ(player->name.size(), 31u);
    nlist_RefreshSquadTag(player, &squads);
    // The tag is cut to 8 characters.
    EXPECT_EQ(player->squad_tag, "TOOLONGT");
    lpool_Free(&squads);
    nlist_RefreshSquadTag(player, &squads);
    // An id that the pool no longer knows clears the tag instead of leaving the old one.
    EXPECT_EQ(player->squad_tag, "");
    nlist_RemoveEntry(player);
    EXPECT_EQ(nlist_FindByPtr(&players, &squads), nullptr);
}

}   // namespace
