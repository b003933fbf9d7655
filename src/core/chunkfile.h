// Chunk files: a type tag, a version and one tree of chunks, each with a four-character id and either data or
// chunks below it. Models ("3DI3") and the derived texture maps ("NQ8B", "HRZ8", "AOC8") are stored this way.
// A loader makes one ChunkFile, copies what it needs and lets it go. Main thread, while a mission loads.
// The layout stands above the reader in chunkfile.cpp.
// The game itself only loads such files and looks for children and siblings; the rest serves tools and tests.
#pragma once
#include "core/bytes/bytes.h"
#include "core/lists/dynlist.h"
#include <string_view>

inline constexpr int MAX_CHUNKS = 2000;   // in one file, the root included: chunks point at each other by address
inline constexpr uint32_t MAX_CHUNK_PAYLOAD = 0xFFFFFF;

// "ROOT" as the number that the bytes R, O, O, T make.
consteval uint32_t ChunkId(const char (&text)[5]) {
    uint32_t id = 0;
    for (int i = 3; i >= 0; --i) id = id << 8 | static_cast<uint8_t>(text[i]);
    return id;
}

struct ChunkNode {
    uint32_t id = 0;
    uint32_t size = 0;   // in bytes, with its own header of 8; set by ComputeSizes
    DynList<uint8_t> data;
    ChunkNode* parent = nullptr;
    ChunkNode* firstChild = nullptr;
    ChunkNode* next = nullptr;

    explicit ChunkNode(uint32_t chunkId) : id(chunkId) {}
    ByteReader Reader() const { return {data.items, static_cast<size_t>(data.count)}; }
    int CopyData(void* destination, int length) const;   // the number of bytes copied

    static ChunkNode* LastSibling(ChunkNode* first);
    static ChunkNode* BeforeLastSibling(ChunkNode* first);   // the first itself in a chain of one or two
};

struct ChunkFile {
    DynList<ChunkNode> nodes;
    ChunkNode* root = nullptr;
    uint32_t type = 0;
    uint32_t version = 0;

    ChunkFile() { nodes.Reserve(MAX_CHUNKS); }
    ChunkFile(const ChunkFile&) = delete;
    ChunkFile& operator=(const ChunkFile&) = delete;

    // Reading. A null parent or start means the root.
    int Load(std::string_view name, uint32_t wantedType = 0);   // 0; -1 missing, -2 another type, -3 damaged
    ChunkNode* FindChild(const ChunkNode* parent, uint32_t id) const;
    ChunkNode* FindSibling(const ChunkNode* node, uint32_t id) const;
    ChunkNode* FindPath(ChunkNode* start, std::string_view path) const;   // "abcd/qqqq/"

    // Writing.
    void SetType(uint32_t fileType, uint32_t fileVersion);
    ChunkNode* AddChild(ChunkNode* parent, uint32_t id);   // null when the file is full
    Bytes Write();                                         // the whole file; empty: nothing to write, or too large
    int Save(std::string_view path);                       // 0; -1: not written

    void Clear();   // keeps the table
    void Free();

    uint32_t ComputeSizes(ChunkNode* node);
    void WriteNode(ByteWriter& out, const ChunkNode* node) const;   // with all below it and all that follow it
    int ReadChunks(ChunkNode* parent, ByteReader run);
    void ShuffleBits16();   // scrambles the data of every chunk in place
    int SelfTest();         // writes "hello.bin" and, from what it reads back, "hello2.bin"
};
