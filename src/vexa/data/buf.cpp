#include "vexa/data/buf.h"
#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstring>

void VexaBuf::Init(int growStep, VexaText tag) {
    Free();
    growStep_ = std::max(growStep, 1);
    tag_ = tag.substr(0, 15);
}

void VexaBuf::Free() {
    data_ = {0};
    capacity_ = position_ = 0;
}

int VexaBuf::SetCapacity(int size) {
    if (size < 0) return -1;
    capacity_ = size;
    SetLength(std::min(Length(), size));
    return 0;
}

int VexaBuf::Reserve(int size) {
    int64_t needed = (int64_t{size} + growStep_ - 1) / growStep_ * growStep_;
    if (needed > INT_MAX - 1) return -1;
    if (size > capacity_) capacity_ = static_cast<int>(needed);
    return 0;
}

int VexaBuf::SetLength(int length) {
    length = std::clamp(length, 0, Length());
    data_.resize(static_cast<size_t>(length) + 1);
    data_.back() = 0;
    position_ = std::min(position_, length);
    return length;
}

int VexaBuf::Seek(int origin, int offset) {
    if (origin < 0 || origin > 2) return -1;
    int64_t from = origin == 0 ? 0 : origin == 1 ? position_ : Length();
    return position_ = static_cast<int>(std::clamp<int64_t>(from + offset, 0, INT_MAX));
}

int VexaBuf::Write(const void* bytes, int count) {
    int64_t end = int64_t{position_} + count;
    if (count < 0 || end >= INT_MAX || Reserve(static_cast<int>(end)) != 0) return -1;
    if (end > Length()) data_.resize(static_cast<size_t>(end) + 1);
    if (count > 0) std::memcpy(data_.data() + position_, bytes, static_cast<size_t>(count));
    position_ = static_cast<int>(end);
    return count;
}

int VexaBuf::WriteString(VexaText text) {
    int written = WriteText(text);
    return written < 0 || Write("", 1) < 0 ? -1 : written + 1;
}

int VexaBuf::WriteLine(VexaText text) {
    int written = WriteText(text);
    return written < 0 || Write("\r\n", 2) < 0 ? -1 : written + 2;
}

int VexaBuf::Printf(const char* format, ...) {
    va_list args, again;
    va_start(args, format);
    va_copy(again, args);
    std::string text(static_cast<size_t>(std::max(std::vsnprintf(nullptr, 0, format, again), 0)), '\0');
    va_end(again);
    std::vsnprintf(text.data(), text.size() + 1, format, args);
    va_end(args);
    return WriteText(text);
}

int VexaBuf::WriteHexDump(VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine,
                          bool characters) {
    return WriteText(VexaStr::HexDumpLines(prefix, bytes, firstOffset, perLine, characters)) < 0 ? -1 : 0;
}

int VexaBuf::Read(void* out, int count) {
    count = std::clamp(count, 0, std::max(Length() - position_, 0));
    if (count > 0) std::memcpy(out, data_.data() + position_, static_cast<size_t>(count));
    position_ += count;
    return count;
}

int VexaBuf::ReadString(std::string* out, int size) {
    out->clear();
    if (position_ >= Length()) return -1;
    for (char c; static_cast<int>(out->size()) < size - 1 && Read(&c, 1) == 1 && c;) *out += c;
    return static_cast<int>(out->size());
}

int VexaBuf::ReadLine(std::string* out, int size) {
    out->clear();
    if (position_ >= Length()) return -1;
    for (char c; static_cast<int>(out->size()) < size - 1 && Read(&c, 1) == 1 && c != '\n';)
        if (c != '\r' && c != '\f') *out += c;
    return static_cast<int>(out->size());
}

int VexaBuf::Replace(int position, int count, const void* bytes, int newCount) {
    newCount = std::max(newCount, 0);
    if (newCount > 0 && !bytes) return -1;
    position = std::clamp(position, 0, Length());
    count = std::clamp(count, 0, Length() - position);
    int64_t length = int64_t{Length()} - count + newCount;
    if (length >= INT_MAX || Reserve(static_cast<int>(length)) != 0) return -1;
    auto at = data_.begin() + position;
    auto* from = static_cast<const uint8_t*>(bytes);
    data_.insert(data_.erase(at, at + count), from, from + newCount);
    if (position_ >= position + count)
        position_ += newCount - count;
    else if (position_ > position + newCount)
        position_ = position + newCount;
    return 0;
}

int VexaBuf::ReplaceText(int start, VexaText find, VexaText replace) {
    start = std::clamp(start, 0, std::max(Length() - 1, 0));
    std::string text(Text().substr(static_cast<size_t>(start)));
    int count = VexaStr::ReplaceAllNoCase(&text, find, replace);
    return count > 0 && Replace(start, Length() - start, text.data(), static_cast<int>(text.size())) == 0 ? count : 0;
}
