// Lists of named entries: a fixed number of places, found by their index. The client's player list is one
// (net/client/players.h). The list's owner declares the entry, with the fields that the functions name.
#pragma once
#include "core/lists/lists.h"
#include <algorithm>
#include <vector>

// Forgets what was there.
template <typename Entry> void nlist_SetCapacity(std::vector<Entry>* list, int n) {
    list->assign(static_cast<size_t>(std::max(n, 0)), Entry{});
}

// Null beyond the capacity. The entry is in use and cleared.
template <typename Entry> Entry* nlist_AddEntry(std::vector<Entry>* list, int index) {
    if (index < 0 || index >= std::ssize(*list)) return nullptr;
    Entry* entry = &(*list)[static_cast<size_t>(index)];
    *entry = Entry{};
    entry->in_use = true;
    return entry;
}

template <typename Entry> void nlist_RemoveEntry(Entry* entry) { *entry = Entry{}; }

// Null: not in use.
template <typename Entry> Entry* nlist_GetEntry(std::vector<Entry>* list, int index) {
    if (index < 0 || index >= std::ssize(*list)) return nullptr;
    Entry* entry = &(*list)[static_cast<size_t>(index)];
    return entry->in_use ? entry : nullptr;
}

template <typename Entry, typename Object> Entry* nlist_FindByPtr(std::vector<Entry>* list, const Object* object) {
    auto found = std::ranges::find_if(*list, [&](const Entry& e) { return e.in_use && e.object == object; });
    return found == list->end() ? nullptr : &*found;
}

template <typename Entry> void nlist_SetName(Entry* entry, std::string_view text) { entry->name = text.substr(0, 31); }
template <typename Entry> void nlist_SetTag(Entry* entry, std::string_view text) { entry->tag = text.substr(0, 15); }
template <typename Entry> void nlist_SetExtraText(Entry* entry, std::string_view text) {
    entry->connection_text = text.substr(0, 15);
}

template <typename Entry> void nlist_SetEntryValues(Entry* entry, uint8_t countdown, bool callsMedic) {
    entry->countdown = countdown;
    entry->calls_medic = callsMedic;
}

// Empty when the squad is unknown.
template <typename Entry> void nlist_RefreshSquadTag(Entry* entry, LabelPool* squads) {
    const LabelNode* squad = entry->squad_id ? lpool_FindByKey(squads, entry->squad_id) : nullptr;
    entry->squad_tag = squad ? squad->text : "";
}
