#include "vexa/data/fifo.h"
#include <algorithm>
#include <cstring>
#include <new>

static constexpr int RECORD_HEAD = 8;   // two 32-bit lengths

// `from` counts from the oldest byte.
void VexaFifo::Copy(int from, void* out, int count) const {
    int at = static_cast<int>((int64_t{read_} + from) % std::max(Size(), 1));
    int first = std::min(count, Size() - at);
    if (first > 0) std::memcpy(out, data_.data() + at, static_cast<size_t>(first));
    if (count > first)
        std::memcpy(static_cast<uint8_t*>(out) + first, data_.data(), static_cast<size_t>(count - first));
}

int VexaFifo::SetSize(int size) {
    if (size < 0) return -1;
    try {
        Bytes data(static_cast<size_t>(size));
        used_ = std::min(used_, std::max(size - 1, 0));
        Copy(0, data.data(), used_);
        data_ = std::move(data);
    } catch (const std::bad_alloc&) {
        return -1;
    }
    read_ = 0;
    return 0;
}

bool VexaFifo::MakeSpace(int64_t count) {
    if (count < FreeSpace()) return true;
    int64_t step = std::max(growStep, 1), size = step * ((count + used_) / step + 1);
    return autoGrow && size <= (maximum < 0 ? INT32_MAX : maximum) && SetSize(static_cast<int>(size)) == 0;
}

int VexaFifo::Write(const void* bytes, int count) {
    if (count < 0 || !MakeSpace(count)) return -1;
    if (count == 0) return 0;
    int at = static_cast<int>((int64_t{read_} + used_) % Size()), first = std::min(count, Size() - at);
    std::memcpy(data_.data() + at, bytes, static_cast<size_t>(first));
    if (count > first)
        std::memcpy(data_.data(), static_cast<const uint8_t*>(bytes) + first, static_cast<size_t>(count - first));
    used_ += count;
    return 0;
}

int VexaFifo::Unwrite(int count) {
    if (count < 0 || count > used_) return -1;
    used_ -= count;
    return 0;
}

int VexaFifo::Read(void* out, int count, bool peek) {
    if (count < 0 || count > used_) return -1;
    if (out) Copy(0, out, count);
    if (!peek && count > 0) {
        read_ = static_cast<int>((int64_t{read_} + count) % Size());
        used_ -= count;
    }
    return 0;
}

int VexaFifo::WriteRecord(std::span<const uint8_t> first, std::span<const uint8_t> second) {
    if (!MakeSpace(static_cast<int64_t>(RECORD_HEAD + first.size() + second.size()))) return -1;
    const uint32_t head[2] = {static_cast<uint32_t>(first.size()), static_cast<uint32_t>(second.size())};
    Write(head, RECORD_HEAD);
    Write(first.data(), static_cast<int>(first.size()));
    Write(second.data(), static_cast<int>(second.size()));
    return 0;
}

bool VexaFifo::PeekRecord(int* firstLength, int* secondLength) const {
    if (used_ < RECORD_HEAD) return false;
    int head[2];
    Copy(0, head, RECORD_HEAD);
    *firstLength = head[0];
    *secondLength = head[1];
    return true;
}

int VexaFifo::ReadRecord(std::span<uint8_t> first, int* firstLength, std::span<uint8_t> second, int* secondLength) {
    if (!PeekRecord(firstLength, secondLength)) return -1;
    Read(/*out=*/nullptr, RECORD_HEAD);
    int result = 0;
    auto part = [&](std::span<uint8_t> out, int length) {
        bool fits = static_cast<size_t>(length) <= out.size();
        if (!out.empty() && !fits) result = -1;   // a reader without a buffer did not want that part
        Read(fits ? out.data() : nullptr, length);
    };
    part(first, *firstLength);
    part(second, *secondLength);
    return result;
}
