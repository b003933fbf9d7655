/*
 * Keeps a list of address ranges and tells whether an address lies in an active one. Addresses are
 * turned to host order before they are compared. Contains does not look at lifetimes, so a range
 * that has run out goes on matching until Expire switches it off.
 */
#include "vexa/wire/ipfilter.h"
#include "platform/system/timer.h"
#include "vexa/text/address.h"
#include <tuple>
#include <utility>

static std::pair<uint32_t, uint32_t> Range(uint32_t a, uint32_t b) {
    // The braces pick the overload that returns values; the one for two arguments would return
    // references to temporaries.
    return std::minmax({VexaNet::HostOrder(a), VexaNet::HostOrder(b)});
}

int VexaIpFilter::Add(uint32_t a, uint32_t b, VexaIpFilterEntry entry) {
    std::tie(entry.low, entry.high) = Range(a, b);
    entry.stamp = time_TickMs();
    // The new entry replaces all of the old one but its id, the hits included.
    if (VexaIpFilterEntry* old = FindRange(a, b)) {
        entry.id = old->id;
        *old = std::move(entry);
        return entries_.IndexOf(old);
    }
    entry.id = lastId_ = lastId_ == -1 ? 1 : lastId_ + 1;
    return entries_.Insert(-1, std::move(entry));
}

bool VexaIpFilter::Contains(uint32_t address, bool countHits) {
    uint32_t wanted = VexaNet::HostOrder(address);
    bool found = false;
    for (VexaIpFilterEntry& entry : entries_.elements) {
        if (!entry.active || wanted < entry.low || wanted > entry.high) continue;
        found = true;
        // No early return: ranges may overlap, and each active one that holds the address counts
        // the hit.
        entry.hits += countHits;
    }
    return found;
}

VexaIpFilterEntry* VexaIpFilter::FindRange(uint32_t a, uint32_t b) {
    for (VexaIpFilterEntry& entry : entries_.elements)
        if (std::pair(entry.low, entry.high) == Range(a, b)) return &entry;
    return nullptr;
}

VexaIpFilterEntry* VexaIpFilter::FindId(int32_t id) {
    for (VexaIpFilterEntry& entry : entries_.elements)
        if (entry.id == id) return &entry;
    return nullptr;
}

void VexaIpFilter::RemoveId(int32_t id) {
    std::erase_if(entries_.elements, [id](const VexaIpFilterEntry& entry) { return entry.id == id; });
}

void VexaIpFilter::Expire() {
    uint32_t now = time_TickMs();
    // Unsigned subtraction holds across the wrap of the tick counter: from 0xFFFFFFF0 to 0x10 is
    // 32 ms.
    if (now - lastCheck_ < checkInterval_) return;
    lastCheck_ = now;
    for (VexaIpFilterEntry& entry : entries_.elements) {
        if (!entry.active || !entry.expiring || now - entry.stamp <= entry.lifetime) continue;
        entry.active = entry.expiring = false;
        entry.lifetime = 0;
        entry.stamp = now;
    }
}

// Indexes that Add returned no longer hold after this; ids do.
void VexaIpFilter::SortByRange() {
    std::sort(entries_.elements.begin(), entries_.elements.end(),
              [](const auto& a, const auto& b) { return std::pair(a.low, a.high) < std::pair(b.low, b.high); });
}
