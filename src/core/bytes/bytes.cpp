#include "core/bytes/bytes.h"
#include "core/log/assert.h"
#include <algorithm>
#include <bit>
#include <cstring>

std::span<const uint8_t> ByteReader::Take(size_t count) {
    if (count > Left()) {
        failed_ = true;
        at_ = data_.size();
        return {};
    }
    auto part = data_.subspan(at_, count);
    at_ += count;
    return part;
}

static uint64_t LittleEndian(std::span<const uint8_t> bytes) {
    uint64_t v = 0;
    for (size_t i = bytes.size(); i-- > 0;) v = v << 8 | bytes[i];
    return v;
}

uint8_t ByteReader::U8() { return static_cast<uint8_t>(LittleEndian(Take(1))); }
uint16_t ByteReader::U16() { return static_cast<uint16_t>(LittleEndian(Take(2))); }
uint32_t ByteReader::U32() { return static_cast<uint32_t>(LittleEndian(Take(4))); }
uint64_t ByteReader::U64() { return LittleEndian(Take(8)); }
float ByteReader::F32() { return std::bit_cast<float>(U32()); }

std::string ByteReader::Text(size_t width) {
    auto field = Take(width);
    return {field.begin(), std::find(field.begin(), field.end(), 0)};
}

std::string ByteReader::TextZ(size_t most) {
    auto rest = data_.subspan(at_);
    auto end = std::find(rest.begin(), rest.end(), 0);
    auto length = static_cast<size_t>(end - rest.begin());
    if (end == rest.end() || length > most) {
        Take(Left() + 1);
        return {};
    }
    std::string text(rest.begin(), end);
    at_ += length + 1;
    return text;
}

void ByteReader::Seek(size_t position) {
    if (position > data_.size()) failed_ = true;
    at_ = std::min(position, data_.size());
}

void ByteWriter::U16(uint32_t v) {
    U8(v);
    U8(v >> 8);
}

void ByteWriter::U32(uint32_t v) {
    U16(v);
    U16(v >> 16);
}

void ByteWriter::U64(uint64_t v) {
    U32(static_cast<uint32_t>(v));
    U32(static_cast<uint32_t>(v >> 32));
}

void ByteWriter::F32(float v) { U32(std::bit_cast<uint32_t>(v)); }

void ByteWriter::Put(std::span<const uint8_t> bytes) { data_.insert(data_.end(), bytes.begin(), bytes.end()); }

void ByteWriter::Text(std::string_view text, size_t width) {
    if (width == 0) return;
    size_t length = std::min({text.size(), text.find('\0'), width - 1});
    Put(text.data(), length);
    Zeros(width - length);
}

void ByteWriter::TextZ(std::string_view text) {
    Put(text.data(), std::min(text.size(), text.find('\0')));
    U8(0);
}

void ByteWriter::Patch32(size_t position, uint32_t v) {
    ASSERT(position + 4 <= data_.size());
    if (position + 4 > data_.size()) return;
    for (int i = 0; i < 4; ++i) data_[position + static_cast<size_t>(i)] = static_cast<uint8_t>(v >> (8 * i));
}
