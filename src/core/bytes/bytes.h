// The one door for outside bytes: files, datagrams, replies and save games are read with ByteReader and
// written with ByteWriter, field by field, little-endian.
// A read past the end gives zeros and marks the reader as failed; the caller tests Failed() once, at the end
// or before it believes a count. Use Fits() before allocating by a count from outside.
// The game itself does not call ByteWriter::U64.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

using Bytes = std::vector<uint8_t>;

class ByteReader {
public:
    ByteReader() = default;
    explicit ByteReader(std::span<const uint8_t> data) : data_(data) {}
    ByteReader(const void* data, size_t size) : data_(static_cast<const uint8_t*>(data), size) {}

    uint8_t U8();
    uint16_t U16();
    uint32_t U32();
    uint64_t U64();
    int8_t I8() { return static_cast<int8_t>(U8()); }
    int16_t I16() { return static_cast<int16_t>(U16()); }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    float F32();
    std::string Text(size_t width);                // a field of fixed width, cut at its first NUL
    std::string TextZ(size_t most = SIZE_MAX);     // up to and over the next NUL; fails without one
    std::span<const uint8_t> Take(size_t count);   // empty when fewer are left
    ByteReader Part(size_t count) { return ByteReader(Take(count)); }

    void Skip(size_t count) { Take(count); }
    void Seek(size_t position);   // from the start; past the end fails
    size_t Position() const { return at_; }
    size_t Left() const { return data_.size() - at_; }
    size_t Size() const { return data_.size(); }
    bool Fits(uint64_t count, size_t each = 1) const { return each == 0 || count <= Left() / each; }
    bool Failed() const { return failed_; }
    void Fail() { failed_ = true; }

private:
    std::span<const uint8_t> data_;
    size_t at_ = 0;
    bool failed_ = false;
};

class ByteWriter {
public:
    void U8(uint32_t v) { data_.push_back(static_cast<uint8_t>(v)); }
    void U16(uint32_t v);
    void U32(uint32_t v);
    void U64(uint64_t v);
    void I32(int32_t v) { U32(static_cast<uint32_t>(v)); }
    void F32(float v);
    void Text(std::string_view text, size_t width);   // padded with NULs; always ends in one, cut if need be
    void TextZ(std::string_view text);                // the text (up to a NUL in it) and a NUL
    void Put(std::span<const uint8_t> bytes);
    void Put(const void* bytes, size_t count) { Put({static_cast<const uint8_t*>(bytes), count}); }
    void Zeros(size_t count) { data_.resize(data_.size() + count); }
    void Patch32(size_t position, uint32_t v);   // a length or an offset that is known later

    size_t Position() const { return data_.size(); }
    const Bytes& Data() const { return data_; }
    std::span<uint8_t> From(size_t position) { return std::span(data_).subspan(position); }   // to change it in place
    void Reserve(size_t count) { data_.reserve(count); }
    void Clear() { data_.clear(); }   // keeps its memory for the next use
    Bytes Release() { return std::move(data_); }

private:
    Bytes data_;
};
