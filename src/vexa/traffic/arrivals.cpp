/*
 * Puts packets back in order and cut messages back together. Early bodies wait in store_, sorted
 * by sequence, until TakeNext hands out the one right behind last_. It leaves last_ alone, so
 * Count must follow before another can come out. Join appends parts as they come, so it needs its
 * chunks in sequence.
 */
#include "vexa/traffic/arrivals.h"

static constexpr size_t MISSING_MOST = 16;

void VexaNPArrivals::Store(uint32_t sequence, std::span<const uint8_t> body, int limit) {
    if (limit < 0 || store_.size() < static_cast<size_t>(limit)) store_.try_emplace(sequence, body.begin(), body.end());
}

bool VexaNPArrivals::TakeNext(Bytes* body) {
    if (store_.empty() || !IsNext(store_.begin()->first)) return false;
    *body = std::move(store_.begin()->second);
    store_.erase(store_.begin());
    return true;
}

std::vector<uint32_t> VexaNPArrivals::BuildAckList() const {
    std::vector<uint32_t> missing;
    uint32_t next = last_ + 1;
    for (const auto& stored : store_) {
        // With last_ at 4 and packets 6 and 9 stored, this lists 5, 7 and 8.
        for (; next < stored.first && missing.size() < MISSING_MOST; ++next) missing.push_back(next);
        next = stored.first + 1;
    }
    if (missing.empty()) missing.push_back(next);
    return missing;
}

bool VexaNPArrivals::Join(VexaNPPacketChunk* chunk, Bytes* joined, size_t most) {
    if (chunk->flags == 0) return true;
    if (chunk->flags == NP_FIRST_PART) {
        parts_.clear();
        tooLong_ = false;
    }
    // Once set, this refuses the later parts too, until a chunk with the first-part flag alone
    // clears it.
    tooLong_ |= parts_.size() + chunk->payload.size() > most;
    if (tooLong_) return false;   // nobody who speaks this protocol sends such a message
    parts_.insert(parts_.end(), chunk->payload.begin(), chunk->payload.end());
    if (chunk->flags != NP_LAST_PART) return false;
    *joined = std::exchange(parts_, {});
    chunk->payload = *joined;
    return true;
}
