// Blocked ranges of addresses. A socket with such a list drops what comes from them and sends nothing to them.
// The game itself does not call Add, FindRange, FindId, RemoveId, Expire and SortByRange.
#pragma once
#include "vexa/data/containers.h"
#include <cstdint>
#include <string>

struct VexaIpFilterEntry {
    int32_t id = 0;
    uint32_t low = 0, high = 0;   // in host order, so that they compare
    bool active = true;
    bool expiring = false;
    uint32_t lifetime = 0;   // milliseconds from the stamp, when expiring
    uint32_t stamp = 0;      // when it was last set
    uint32_t hits = 0;       // datagrams that were dropped
    std::string note, text;
};

class VexaIpFilter {
public:
    explicit VexaIpFilter(uint32_t checkInterval = 1000) : checkInterval_(checkInterval) {}

    // The bounds in either order. A range that is there already is set anew. The index.
    int Add(uint32_t a, uint32_t b, VexaIpFilterEntry entry = {});
    bool Contains(uint32_t address, bool countHits);
    VexaIpFilterEntry* FindRange(uint32_t a, uint32_t b);
    VexaIpFilterEntry* FindId(int32_t id);
    void RemoveId(int32_t id);
    void Expire();
    void SortByRange();
    void Clear() { entries_.elements.clear(); }
    int Count() const { return entries_.Count(); }

private:
    VexaDynamicArray<VexaIpFilterEntry> entries_;
    uint32_t checkInterval_, lastCheck_ = 0;   // milliseconds
    int32_t lastId_ = 0;
};
