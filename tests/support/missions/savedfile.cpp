/*
 * Compares two saved games byte by byte and turns what differs into readable places. The section
 * tables of both are read first; the objects of the first save then tell whose tail a byte in the
 * tails belongs to. The set that gathers the names sorts them and drops repeats, so several
 * differing bytes of one four-byte field give one line.
 */
#include "support/missions/savedfile.h"
#include "missions/save/format.h"
#include "missions/save/objects.h"
#include <algorithm>
#include <set>

// Indexed by section number, so the order has to be that of the sections in the file.
static const char* const NAMES[SAVE_SECTIONS] = {
    "statics",     "moving",   "people",   "player",   "markers",  "ammo",     "rounds",       "relation",
    "relation",    "relation", "relation", "relation", "relation", "relation", "relation",     "relation",
    "relation",    "relation", "relation", "events",   "triggers", "actions",  "group points", "ssn points",
    "faders",      "groups",   "score",    "scripts",  "music",    "airlift",  "reserved",     "hud",
    "environment", "session",  "tails",    "slots",    "lights"};

static SaveEntries ReadEntries(const Bytes& file) {
    ByteReader reader(file);
    reader.Seek(SAVE_ENTRIES_AT);
    SaveEntries entries;
    for (SaveEntry& entry : entries) {
        entry = {reader.U32(), reader.U32(), reader.U32()};
        reader.Skip(4);
    }
    return entries;
}

std::vector<std::string> test_CompareSaves(const Bytes& a, const Bytes& b) {
    std::set<std::string> apart;
    SaveEntries first = ReadEntries(a), second = ReadEntries(b);
    for (size_t i = 0; i < 88; ++i)
        if (a[i] != b[i]) apart.insert("header at " + std::to_string(i / 4 * 4));
    std::vector<std::pair<std::string, int>> objects;   // whose tails follow each other, with their pools
    // The order matters: the tails are matched to their owners by walking this list from its
    // start, with the player's object last.
    for (int section : {SAVED_PEOPLE, SAVED_STATIC, SAVED_MOVING, SAVED_MARKERS}) {
        const SaveEntry& entry = first[static_cast<size_t>(section)];
        for (uint32_t i = 0; i < entry.count; ++i) {
            // Sixteen bits, low byte first: twelve for the place and four for the pool. 0x2005 is
            // place 5 in pool 2.
            int handle = a[entry.offset + i * entry.size + 32] | a[entry.offset + i * entry.size + 33] << 8;
            objects.emplace_back(std::string(NAMES[section]) + " " + std::to_string(handle & 0xFFF), handle >> 12);
        }
    }
    objects.emplace_back("player's object", 0);
    for (size_t s = 0; s < SAVE_SECTIONS; ++s) {
        const SaveEntry &x = first[s], &y = second[s];
        std::string name = NAMES[s];
        // With other counts or sizes the elements no longer lie opposite each other, so their
        // bytes are not compared.
        if (x.count != y.count || x.size != y.size) {
            apart.insert(name + ": " + std::to_string(x.count) + " and " + std::to_string(y.count));
            continue;
        }
        size_t bytes = size_t{x.count} * x.size + (s == SAVED_PLAYER ? SAVED_OBJECT_SIZE : 0);
        size_t tailOwner = 0, tailStart = 0;
        for (size_t i = 0; i < bytes; ++i) {
            // Goes on to the owner of byte i. With tails of 10 and 6 bytes, byte 12 is the second
            // owner's at 2; an empty tail is passed over.
            if (s == SAVED_TAILS)
                while (i - tailStart >= save_TailSize(objects[tailOwner].second))
                    tailStart += save_TailSize(objects[tailOwner++].second);
            if (a[x.offset + i] == b[y.offset + i]) continue;
            size_t element = i / x.size;
            if (s == SAVED_TAILS)
                apart.insert(objects[tailOwner].first + "'s tail at " + std::to_string(i - tailStart));
            else if (s <= SAVED_MARKERS && s != SAVED_PLAYER)
                apart.insert(
                    name + " " +
                    std::to_string((a[x.offset + element * x.size + 32] | a[x.offset + element * x.size + 33] << 8) &
                                   0xFFF) +
                    " at " + std::to_string(i % x.size / 4 * 4));
            else if (s == SAVED_PLAYER && i >= x.size)
                apart.insert("player's object at " + std::to_string((i - x.size) / 4 * 4));
            else if (x.count == 1)
                apart.insert(name + " at " + std::to_string(i / 4 * 4));
            else
                apart.insert(name + " " + std::to_string(element) + " at " + std::to_string(i % x.size / 4 * 4));
        }
    }
    return {apart.begin(), apart.end()};
}
