// A ring of bytes that grows, and of records in it: the queue of datagrams between their arrival and the protocol's
// next step, and the way from this program to itself.
// The game itself does not call Unwrite.
#pragma once
#include "core/bytes/bytes.h"

class VexaFifo {
public:
    // Set by the owner. A ring that may not grow, or is at its largest, refuses what has no space.
    bool autoGrow = true;
    int growStep = 1024;
    int maximum = -1;   // bytes; negative: no limit

    int Size() const { return static_cast<int>(data_.size()); }
    int Used() const { return used_; }
    int FreeSpace() const { return Size() - used_; }   // one byte of it stays free
    int SetSize(int size);                             // keeps the oldest bytes that fit; 0 or -1
    void Free() { SetSize(0); }

    int Write(const void* bytes, int count);             // 0 or -1
    int Unwrite(int count);                              // takes back the newest; 0 or -1
    int Read(void* out, int count, bool peek = false);   // the oldest; null only discards. -1: fewer are there

    // A record has two parts. What does not fit the reader's buffer is lost, and the result is -1.
    int WriteRecord(std::span<const uint8_t> first, std::span<const uint8_t> second);
    bool PeekRecord(int* firstLength, int* secondLength) const;
    int ReadRecord(std::span<uint8_t> first, int* firstLength, std::span<uint8_t> second, int* secondLength);

private:
    bool MakeSpace(int64_t count);
    void Copy(int from, void* out, int count) const;
    Bytes data_;
    int read_ = 0, used_ = 0;
};
