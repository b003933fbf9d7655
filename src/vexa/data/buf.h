// A growable byte buffer with a length and a place to read and write: logs collect their lines in one, statements
// are written into one, the protocol puts split messages together in one. A NUL always follows the used bytes.
// The game itself does not call Capacity, SetCapacity, Seek, WriteLine, Printf, WriteHexDump, Read, ReadString,
// ReadLine, Replace and ReplaceText.
#pragma once
#include "core/bytes/bytes.h"
#include "vexa/text/str.h"
#include <concepts>

class VexaBuf {
public:
    explicit VexaBuf(int growStep = 1, VexaText tag = "UNNAMED") { Init(growStep, tag); }
    void Init(int growStep, VexaText tag);   // empties it; the tag keeps 15 characters
    void Free();

    const uint8_t* Data() const { return data_.data(); }
    VexaText Text() const {
        return std::string_view(reinterpret_cast<const char*>(data_.data()), static_cast<size_t>(Length()));
    }
    std::span<const uint8_t> Used() const { return std::span(data_).first(static_cast<size_t>(Length())); }
    int Length() const { return static_cast<int>(data_.size()) - 1; }
    int Capacity() const { return capacity_; }
    int Position() const { return position_; }
    const std::string& Tag() const { return tag_; }

    int SetCapacity(int size);          // exactly; what is longer is cut. 0 or -1
    int Reserve(int size);              // space for so many bytes in all. 0 or -1
    int SetLength(int length);          // only shortens; the new length
    int Seek(int origin, int offset);   // 0 start, 1 here, 2 end; the position. Writing behind the end fills with zeros

    int Write(const void* bytes, int count);          // count, or -1
    template <std::integral T> int Write(T value) {   // little-endian
        uint8_t bytes[sizeof value];
        for (size_t i = 0; i < sizeof value; ++i)
            bytes[i] = static_cast<uint8_t>(static_cast<uint64_t>(value) >> (8 * i));
        return Write(bytes, sizeof bytes);
    }
    int WriteText(VexaText text) { return Write(text.data(), static_cast<int>(text.size())); }
    int WriteString(VexaText text);   // with its NUL
    int WriteLine(VexaText text);     // with CR LF
    [[gnu::format(printf, 2, 3)]] int Printf(const char* format, ...);
    int WriteHexDump(VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine, bool characters);

    int Read(void* out, int count);   // how many there were
    template <std::integral T> int Read(T* value) {
        uint8_t bytes[sizeof *value]{};
        int got = Read(bytes, sizeof bytes);
        uint64_t all = 0;
        for (size_t i = sizeof bytes; i-- > 0;) all = all << 8 | bytes[i];
        *value = static_cast<T>(all);
        return got;
    }
    int ReadString(std::string* out, int size);   // up to a NUL; -1: nothing left
    int ReadLine(std::string* out, int size);     // up to LF, without CR and form feed; -1: nothing left

    int Replace(int position, int count, const void* bytes, int newCount);   // 0 or -1
    int ReplaceText(int start, VexaText find, VexaText replace);             // in any letter case; how many

private:
    Bytes data_;   // the used bytes and their NUL
    int capacity_, position_, growStep_;
    std::string tag_;
};
