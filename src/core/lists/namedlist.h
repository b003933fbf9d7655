// Named-entry lists: a fixed number of records found by their index, each with a name and a few short texts.
// A list's record may add fields of its own: struct Guest : NamedEntry { ... }; NamedList<Guest> guests;
// The game itself calls none of this: the client's player list (net/client/players.h) keeps records of its own.
#pragma once
#include "core/lists/lists.h"
#include <vector>

struct NamedEntry {
    bool inUse = false;
    uint8_t values[2] = {};   // the owner's
    char name[32] = "";
    char tag[16] = "";
    char extraText[16] = "";
    char squadTag[9] = "";
    uint32_t squadId = 0;           // 0: none
    const void* object = nullptr;   // what the entry refers to
};

void nlist_SetName(NamedEntry* entry, std::string_view text);
void nlist_SetTag(NamedEntry* entry, std::string_view text);
void nlist_SetExtraText(NamedEntry* entry, std::string_view text);
void nlist_SetEntryValues(NamedEntry* entry, uint8_t a, uint8_t b);
void nlist_RefreshSquadTag(NamedEntry* entry, LabelPool* squads);   // emptied when the squad is unknown

template <typename Entry> struct NamedList { std::vector<Entry> entries; };

// Forgets what was there.
template <typename Entry> void nlist_SetCapacity(NamedList<Entry>* list, int n) {
    list->entries.assign(static_cast<size_t>(n > 0 ? n : 0), Entry{});
}

// Null beyond the capacity. The entry is in use and cleared.
template <typename Entry> Entry* nlist_AddEntry(NamedList<Entry>* list, int index) {
    if (index < 0 || static_cast<size_t>(index) >= list->entries.size()) return nullptr;
    Entry* entry = &list->entries[static_cast<size_t>(index)];
    *entry = Entry{};
    entry->inUse = true;
    return entry;
}

template <typename Entry> void nlist_RemoveEntry(Entry* entry) { *entry = Entry{}; }

template <typename Entry> Entry* nlist_GetEntry(NamedList<Entry>* list, int index) {
    bool inUse = index >= 0 && static_cast<size_t>(index) < list->entries.size() &&
                 list->entries[static_cast<size_t>(index)].inUse;
    return inUse ? &list->entries[static_cast<size_t>(index)] : nullptr;
}

template <typename Entry> Entry* nlist_FindByPtr(NamedList<Entry>* list, const void* object) {
    for (Entry& entry : list->entries)
        if (entry.inUse && entry.object == object) return &entry;
    return nullptr;
}
