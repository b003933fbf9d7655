// The receiving half of reliable delivery: which packets came, those that wait behind a gap, and the parts of a
// message that was cut.
#pragma once
#include "vexa/traffic/messages.h"
#include <map>

class VexaNPArrivals {
public:
    uint32_t Last() const { return last_; }   // every packet up to this one came
    bool IsNext(uint32_t sequence) const { return sequence == last_ + 1; }
    bool IsEarly(uint32_t sequence) const { return sequence > last_ + 1; }
    // It was dealt with. A second copy may wait among the early ones, and would block those behind it.
    void Count(uint32_t sequence) {
        last_ = sequence;
        store_.erase(store_.begin(), store_.upper_bound(sequence));
    }

    // Early packets. A negative limit takes all of them; what is refused will be asked for again.
    void Store(uint32_t sequence, std::span<const uint8_t> body, int limit);
    bool TakeNext(Bytes* body);   // the one that is next now
    bool HasStored() const { return !store_.empty(); }
    std::vector<uint32_t> BuildAckList() const;   // the first 16

    // Puts parts together. True when `chunk` is a whole message; one of several parts then lies in `joined`.
    // A longer one than `most` is dropped, before it has all come.
    bool Join(VexaNPPacketChunk* chunk, Bytes* joined, size_t most = NP_MESSAGE_MOST);
    void Reset() { *this = {}; }

private:
    uint32_t last_ = 0;
    std::map<uint32_t, Bytes> store_;
    Bytes parts_;
    bool tooLong_ = false;
};
