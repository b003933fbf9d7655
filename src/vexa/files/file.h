// Files by their old-style names (platform/files/diskfile.h), on disk or in memory, and one-call helpers: the text
// logs are written with AppendLine.
// The game itself calls only Open, Write, WriteText, Seek, AppendText, AppendLine and AppendHexDump.
#pragma once
#include "core/bytes/bytes.h"
#include "vexa/text/str.h"
#include <concepts>
#include <cstdio>
#include <memory>

class VexaFile {
public:
    enum Flags {
        MEMORY = 1,   // no disk file; begins empty
        CREATE = 2,   // when it is missing
        READ = 4,
        WRITE = 8,
        SHARED = 0x10,   // other programs that ask may open it too
        EMPTY = 0x20,    // cut an existing file to nothing first
        AT_END = 0x40,   // for appending
    };
    static std::unique_ptr<VexaFile> Open(VexaText path, int flags);   // null: missing, locked or no access asked for
    ~VexaFile();

    int Read(void* out, int count);                   // how many there were, or -1
    int Write(const void* bytes, int count);          // count, or -1
    template <std::integral T> int Read(T* value) {   // little-endian, as Write
        uint8_t bytes[sizeof(uint64_t)]{};
        int got = Read(bytes, sizeof *value);
        ByteReader in(bytes, sizeof bytes);
        *value = static_cast<T>(in.U64());
        return got;
    }
    template <std::integral T> int Write(T value) {
        ByteWriter out;
        out.U64(static_cast<uint64_t>(value));
        return Write(out.Data().data(), sizeof value);
    }
    int WriteText(VexaText text) { return Write(text.data(), static_cast<int>(text.size())); }
    int WriteLine(VexaText text);   // with CR LF
    int WriteHexDump(VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine, bool characters);
    int ReadLine(std::string* line, int size);   // up to LF, without CR and form feed; -1: nothing left
    int Seek(int origin, int offset);            // 0 start, 1 here, 2 end; the position, or -1
    int SetMemorySize(int size);                 // of a memory file's image; what lies beyond is lost. 0 or -1

    int Size() const { return size_; }
    int Position() const { return position_; }
    bool AtEnd() const { return position_ >= size_; }
    const Bytes& Image() const { return image_; }   // of a memory file

    // One call each. 0 or -1.
    static bool Exists(VexaText pattern);   // exactly one match, and no folder
    static int Touch(VexaText path);
    static int Delete(VexaText path);
    static int SetReadOnly(VexaText path, bool readOnly);
    static int Copy(VexaText source, VexaText destination, bool makeFolders);   // replaces the destination
    static int SizeOf(VexaText path);                                           // -1: not there
    static int Truncate(VexaText path);
    static int AppendText(VexaText path, VexaText text);
    static int AppendLine(VexaText path, VexaText text);   // with CR LF
    static int AppendHexDump(VexaText path, VexaText prefix, std::span<const uint8_t> bytes, int firstOffset,
                             int perLine, bool characters);
    static int WriteAll(VexaText path, VexaText text);
    static bool ReadAll(VexaText path, Bytes* out);

private:
    VexaFile() = default;
    std::FILE* handle_ = nullptr;   // null: a memory file
    Bytes image_;
    int size_ = 0, position_ = 0;
};

namespace VexaStream {

// As VexaFile's, with offsets as "$0000001f". 0 or -1.
int WriteHexDump(std::FILE* stream, VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine,
                 bool characters);

}   // namespace VexaStream
