// Files of chunks, and the lists that grow.
#include "core/chunkfile.h"
#include "core/files/files.h"
#include "support/support.h"
#include <gtest/gtest.h>

static constexpr uint32_t CHILDREN = 0x80000000;

static Bytes ReadFile(std::string_view path) {
    Bytes file;
    EXPECT_TRUE(file_ReadDiskAll(path, &file)) << path;
    return file;
}

static int LoadBytes(ChunkFile* chunks, const Bytes& bytes) {
    EXPECT_TRUE(file_Replace("chunks.bin", bytes));
    return chunks->Load("chunks.bin");
}

// A file whose root holds the given chunks, {id, size word, number of bytes that follow}.
struct RawChunk {
    uint32_t id, word;
    size_t bytes;
};
static Bytes FileOf(const std::vector<RawChunk>& chunks) {
    ByteWriter out;
    out.U32(ChunkId("TEST"));
    out.U32(1);
    out.U32(ChunkId("ROOT"));
    out.U32(0);
    for (const RawChunk& chunk : chunks) {
        out.U32(chunk.id);
        out.U32(chunk.word);
        out.Zeros(chunk.bytes);
    }
    out.Patch32(12, static_cast<uint32_t>(out.Position() - 16) | CHILDREN);
    return out.Release();
}

TEST(Chunks, SelfTestWritesTheSameBytesTwice) {
    ChunkFile chunks;
    ASSERT_EQ(chunks.SelfTest(), 0);
    ByteWriter expected;
    auto chunk = [&](std::string_view id, uint32_t word, std::string_view data) {
        expected.Put(id.data(), id.size());
        expected.U32(word);
        expected.Put(data.data(), data.size());
    };
    expected.Put("JQFS", 4);
    expected.U32(0x100);
    chunk("ROOT", 61 | CHILDREN, "");
    chunk("abcd", 45 | CHILDREN, "");
    chunk("qqqq", 10, {"Some text", 10});
    chunk("0000", 19, {"And some more text", 19});
    chunk("efgh", 0, "");
    EXPECT_EQ(expected.Data().size(), 77u);
    EXPECT_EQ(ReadFile("hello.bin"), expected.Data());
    EXPECT_EQ(ReadFile("hello2.bin"), expected.Data());

    EXPECT_EQ(chunks.Load("hello.bin", ChunkId("3DI3")), -2);
    EXPECT_EQ(chunks.Load("missing.bin"), -1);
}

TEST(Chunks, AreFoundByIdAndByPath) {
    ChunkFile chunks;
    ASSERT_EQ(chunks.SelfTest(), 0);
    ChunkNode* texts = chunks.FindChild(nullptr, ChunkId("abcd"));
    ASSERT_TRUE(texts);
    ChunkNode* second = chunks.FindSibling(chunks.FindChild(texts, ChunkId("qqqq")), ChunkId("0000"));
    ASSERT_TRUE(second);
    EXPECT_EQ(second->Reader().TextZ(), "And some more text");
    char start[4];
    EXPECT_EQ(second->CopyData(start, 4), 4);
    EXPECT_EQ(std::string_view(start, 4), "And ");
    EXPECT_EQ(chunks.FindPath(nullptr, "abcd/0000/"), second);
    EXPECT_EQ(chunks.FindPath(texts, ""), texts);
    for (const char* none : {"abcd/efgh/", "abcd/0000/0000/", "abc"})
        EXPECT_FALSE(chunks.FindPath(nullptr, none)) << none;
    EXPECT_FALSE(chunks.FindChild(nullptr, 0));
}

TEST(Chunks, RefusesWhatDoesNotFitItsParent) {
    ProblemLog problems;
    uint32_t a = ChunkId("aaaa"), b = ChunkId("bbbb");
    struct {
        const char* what;
        std::vector<RawChunk> chunks;
        int result;
    } cases[] = {
        {"two data chunks", {{a, 3, 3}, {b, 5, 5}}, 0},
        {"data past the end", {{a, 9, 8}}, -3},
        {"children past the end", {{a, 16 | CHILDREN, 0}, {b, 0, 0}}, -3},
        {"a grandchild past its parent", {{a, 12 | CHILDREN, 0}, {b, 8, 8}}, -3},
        {"half a header at the end", {{a, 3, 3}, {b, 0, 0}, {b, 2, 7}}, -3},
        {"a last header that claims data", {{a, 3, 3}, {b, 999, 0}}, 0},
        {"no chunks at all", {}, -3},
        {"1999 chunks", std::vector<RawChunk>(1999, {a, 0, 0}), 0},
        {"2000 chunks", std::vector<RawChunk>(2000, {a, 0, 0}), -3},
    };
    for (const auto& c : cases) {
        ChunkFile chunks;
        EXPECT_EQ(LoadBytes(&chunks, FileOf(c.chunks)), c.result) << c.what;
    }
    EXPECT_TRUE(problems.Mentions("chunks.bin: damaged chunk file"));
}

TEST(Chunks, DamagedFilesDoNoHarm) {
    ProblemLog problems;
    ChunkFile chunks;
    ASSERT_EQ(chunks.SelfTest(), 0);
    Bytes good = ReadFile("hello.bin");
    test_DamagedCopies(good, static_cast<int>(good.size()), 500, [&](const Bytes& bad) {
        int result = LoadBytes(&chunks, bad);
        EXPECT_TRUE(result == -3 || bad.size() == good.size()) << bad.size();
    });
}

TEST(Chunks, SaveTellsWhatItCannotWrite) {
    ChunkFile chunks;
    EXPECT_EQ(chunks.Save("empty.bin"), -1);
    ChunkNode* node = chunks.AddChild(nullptr, ChunkId("data"));
    EXPECT_EQ(chunks.Save("no/such/folder.bin"), -1);
    Bytes large(MAX_CHUNK_PAYLOAD - 8);
    node->data.Set(large.data(), static_cast<int>(large.size()));
    EXPECT_EQ(chunks.Save("large.bin"), 0);
    node->data.Add(0);
    EXPECT_EQ(chunks.Save("large.bin"), -1);
    EXPECT_EQ(chunks.Load("large.bin"), 0);
}

TEST(Chunks, ShufflingMovesEveryBitToAPlaceOfItsOwn) {
    ChunkFile chunks;
    ChunkNode* node = chunks.AddChild(nullptr, ChunkId("data"));
    int seen = 0;
    for (int bit = 0; bit < 16; ++bit) {
        uint8_t word[3] = {static_cast<uint8_t>(1 << bit), static_cast<uint8_t>(1 << bit >> 8), 77};
        node->data.Set(word, 3);
        chunks.ShuffleBits16();
        seen |= node->data[0] | node->data[1] << 8;
        EXPECT_EQ(node->data[2], 77);
    }
    EXPECT_EQ(seen, 0xFFFF);
}

TEST(DynList, GrowsByDoublingAndKeepsItsElements) {
    DynList<int> list;
    std::vector<int> capacities;
    for (int i = 0; i < 17; ++i) {
        EXPECT_EQ(list.Add(i * i), i);
        if (capacities.empty() || capacities.back() != list.capacity) capacities.push_back(list.capacity);
    }
    EXPECT_EQ(capacities, (std::vector<int>{4, 8, 16, 32}));
    EXPECT_EQ(list.FindOrAdd(9), 3);
    EXPECT_EQ(list.FindOrAdd(-1), 17);
    int more[20] = {1, 2, 3};
    list.Append(more, 20);
    EXPECT_EQ(list.capacity, 38);
    EXPECT_EQ(list[4], 16);
    EXPECT_EQ(list[20], 3);
    list.Reserve(2);
    EXPECT_EQ(list.count, 2);
}

TEST(DynList, ReportsAFullHeap) {
    mem_Init(1000, 1000);
    DynList<int> list;
    EXPECT_EQ(list.Add(1), 0);
    EXPECT_EQ(list.Reserve(1000), OUT_OF_MEMORY);
    EXPECT_EQ(list.count, 0);
    EXPECT_EQ(list.capacity, 0);
    mem_Init(0, 0);
}
