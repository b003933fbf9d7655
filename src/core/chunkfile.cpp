/*
 * Builds a tree of chunks from a file or by hand, searches it and writes it out. Load reads the
 * file's header and leaves the rest to ReadChunks, which adds each node through AddChild; Save
 * calls Write, where ComputeSizes fills in the sizes that WriteNode needs. The nodes lie in one
 * table and point at each other by address, so the table must not grow while a tree stands, and
 * pointers to nodes do not outlive Clear or Free.
 */
#include "core/chunkfile.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include <algorithm>
#include <bit>
#include <cstring>

// | bytes | file                                   |   | bytes | chunk                                           |
// | 4     | type tag                               |   | 4     | id                                              |
// | 4     | version                                |   | 4     | payload size (24 bits); bit 31: it holds chunks |
// |       | the root chunk "ROOT"                  |   |       | the payload: chunks one after another, or data  |
static constexpr uint32_t HAS_CHILDREN = 0x80000000;
static constexpr size_t HEADER_SIZE = 8;

// With 10 bytes of data, a length of 16 copies 10 and a negative one copies none; the rest of the
// destination stays as it was.
int ChunkNode::CopyData(void* destination, int length) const {
    int copied = std::clamp(length, 0, data.count);
    std::copy_n(data.items, copied, static_cast<uint8_t*>(destination));
    return copied;
}

ChunkNode* ChunkNode::LastSibling(ChunkNode* first) {
    while (first && first->next) first = first->next;
    return first;
}

ChunkNode* ChunkNode::BeforeLastSibling(ChunkNode* first) {
    while (first && first->next && first->next->next) first = first->next;
    return first;
}

// Puts the new node behind the last child, so that children keep their order. The first call with
// a null parent also makes the root, which takes a place in the table.
ChunkNode* ChunkFile::AddChild(ChunkNode* parent, uint32_t id) {
    if (!parent) {
        if (!root) {
            int index = nodes.capacity ? nodes.Add(ChunkNode(ChunkId("ROOT"))) : -1;
            if (index < 0) return nullptr;
            root = &nodes[index];
        }
        parent = root;
    }
    if (nodes.count >= nodes.capacity) return nullptr;   // a larger table would move the nodes
    ChunkNode* node = &nodes[nodes.Add(ChunkNode(id))];
    node->parent = parent;
    (parent->firstChild ? ChunkNode::LastSibling(parent->firstChild)->next : parent->firstChild) = node;
    return node;
}

void ChunkFile::Clear() {
    nodes.Clear();
    root = nullptr;
}

void ChunkFile::Free() {
    nodes.Free();
    root = nullptr;
}

void ChunkFile::SetType(uint32_t fileType, uint32_t fileVersion) {
    type = fileType;
    version = fileVersion;
}

// The old tree goes only once the file has been read, so -1 leaves it in place. After -2 the tree
// is empty, but type and version are those of the file; after -3 the chunks read before the damage
// are still there.
int ChunkFile::Load(std::string_view name, uint32_t wantedType) {
    Bytes file;
    if (!file_ReadAll(name, &file)) return -1;
    Clear();
    if (nodes.capacity < MAX_CHUNKS) nodes.Reserve(MAX_CHUNKS);

    ByteReader in(file);
    type = in.U32();
    version = in.U32();
    if (wantedType && type != wantedType) return -2;
    in.U32();   // the root's id
    uint32_t payload = in.U32() & MAX_CHUNK_PAYLOAD;
    int result = in.Fits(payload) ? ReadChunks(/*parent=*/nullptr, in.Part(payload)) : -3;
    if (result) log_Problem("%.*s: damaged chunk file", static_cast<int>(name.size()), name.data());
    return result;
}

// Reads the chunks of one run as children of the parent. A run must hold at least one header, so
// an empty one counts as damaged. Each deeper call has first taken a node, so the size of the
// table also bounds the depth.
int ChunkFile::ReadChunks(ChunkNode* parent, ByteReader run) {
    do {
        if (!run.Fits(HEADER_SIZE)) return -3;
        uint32_t id = run.U32(), word = run.U32();
        uint32_t payload = word & MAX_CHUNK_PAYLOAD;
        ChunkNode* node = AddChild(parent, id);
        if (!node) return -3;
        if (word & HAS_CHILDREN) {
            if (!run.Fits(payload)) return -3;
            if (int result = ReadChunks(node, run.Part(payload))) return result;
        } else if (run.Left() > 0) {   // a header at the very end of its run has no data, whatever its size says
            if (!run.Fits(payload)) return -3;
            node->data.Set(run.Take(payload).data(), static_cast<int>(payload));
            if (node->data.count != static_cast<int>(payload)) return -3;
        }
    } while (run.Left() > 0);
    return 0;
}

// Works from the bottom up; a node with children counts them and not its own data, just as
// WriteNode writes it. In SelfTest's tree the texts take 8 + 10 and 8 + 19, "abcd" 8 + 18 + 27 =
// 53, "efgh" 8 and the root 69. The 64-bit sum is capped, so a huge tree cannot wrap round to a
// small size.
uint32_t ChunkFile::ComputeSizes(ChunkNode* node) {
    uint64_t size = HEADER_SIZE + static_cast<uint32_t>(node->firstChild ? 0 : node->data.count);
    for (ChunkNode* child = node->firstChild; child; child = child->next) size += ComputeSizes(child);
    return node->size = static_cast<uint32_t>(std::min<uint64_t>(size, UINT32_MAX));
}

void ChunkFile::WriteNode(ByteWriter& out, const ChunkNode* node) const {
    for (; node; node = node->next) {
        // The file states the size without the header: a node of 18 is written as 10.
        uint32_t payload = (node->size - HEADER_SIZE) & MAX_CHUNK_PAYLOAD;
        out.U32(node->id);
        out.U32(payload | (node->firstChild ? HAS_CHILDREN : 0));
        if (node->firstChild)
            WriteNode(out, node->firstChild);
        else
            out.Put(node->data.items, static_cast<size_t>(node->data.count));
    }
}

Bytes ChunkFile::Write() {
    // The root is the largest chunk, so that one test serves all.
    if (!root || ComputeSizes(root) - HEADER_SIZE > MAX_CHUNK_PAYLOAD) return {};
    ByteWriter out;
    out.U32(type);
    out.U32(version);
    WriteNode(out, root);
    return out.Release();
}

int ChunkFile::Save(std::string_view path) {
    Bytes file = Write();
    // Write returns nothing when it fails, and then the file on disk must not be replaced.
    return !file.empty() && file_Replace(path, file) ? 0 : -1;
}

ChunkNode* ChunkFile::FindChild(const ChunkNode* parent, uint32_t id) const {
    if (!root || id == 0) return nullptr;
    ChunkNode* first = (parent ? parent : root)->firstChild;
    return first && first->id != id ? FindSibling(first, id) : first;
}

// Starts behind the node, so passing in the last find steps through chunks that share an id.
ChunkNode* ChunkFile::FindSibling(const ChunkNode* node, uint32_t id) const {
    ChunkNode* sibling = node ? node->next : nullptr;
    while (sibling && sibling->id != id) sibling = sibling->next;
    return sibling;
}

// Each step takes four characters as an id and skips the fifth, whatever it is; the last id may go
// without it. An empty path gives the start itself, a leftover of one to three characters null.
ChunkNode* ChunkFile::FindPath(ChunkNode* start, std::string_view path) const {
    ChunkNode* node = start ? start : root;
    for (; node && !path.empty(); path.remove_prefix(std::min<size_t>(path.size(), 5))) {
        if (path.size() < 4) return nullptr;
        node = FindChild(node, ByteReader(path.data(), 4).U32());
    }
    return node;
}

// Works on pairs of bytes; an odd last byte stays. The pair 01 00 is the word 1; rotated left by 5
// it has only bit 5 set, which becomes bit 2 of the high byte, so 00 04 comes out. A second run
// does not undo this: 00 04 becomes 00 80.
void ChunkFile::ShuffleBits16() {
    constexpr uint32_t KEY = 0x5A3C96E5;
    for (ChunkNode& node : nodes) {
        for (int i = 0; i + 1 < node.data.count; i += 2) {
            uint8_t* bytes = &node.data[i];
            auto word = std::rotl(static_cast<uint16_t>(bytes[0] | bytes[1] << 8), static_cast<int>(KEY & 7));
            int dealt[2] = {0, 0};   // the high byte gets bits 15, 13, ..., the low byte 14, 12, ...
            for (int bit = 15; bit >= 0; --bit) dealt[~bit & 1] = dealt[~bit & 1] << 1 | (word >> bit & 1);
            bytes[0] = static_cast<uint8_t>(dealt[1]);
            bytes[1] = static_cast<uint8_t>(dealt[0]);
        }
    }
}

int ChunkFile::SelfTest() {
    auto addText = [this](ChunkNode* parent, uint32_t id, std::string_view text) {
        if (ChunkNode* node = AddChild(parent, id))
            node->data.Set(reinterpret_cast<const uint8_t*>(text.data()), static_cast<int>(text.size()) + 1);
    };
    Clear();
    SetType(ChunkId("JQFS"), 0x100);
    ChunkNode* texts = AddChild(/*parent=*/nullptr, ChunkId("abcd"));
    addText(texts, ChunkId("qqqq"), "Some text");
    addText(texts, ChunkId("0000"), "And some more text");
    AddChild(/*parent=*/nullptr, ChunkId("efgh"));
    if (int result = Save("hello.bin")) return result;
    if (int result = Load("hello.bin")) return result;
    return Save("hello2.bin");
}
