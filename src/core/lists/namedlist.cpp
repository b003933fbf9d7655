/*
 * Fills the text and value fields of a NamedEntry; text too long for its array is cut to leave
 * room for the closing NUL.
 */
#include "core/lists/namedlist.h"
#include <algorithm>

template <size_t N> static void Copy(char (&out)[N], std::string_view text) { out[text.copy(out, N - 1)] = '\0'; }

void nlist_SetName(NamedEntry* entry, std::string_view text) { Copy(entry->name, text); }
void nlist_SetTag(NamedEntry* entry, std::string_view text) { Copy(entry->tag, text); }
void nlist_SetExtraText(NamedEntry* entry, std::string_view text) { Copy(entry->extraText, text); }

void nlist_SetEntryValues(NamedEntry* entry, uint8_t a, uint8_t b) {
    entry->values[0] = a;
    entry->values[1] = b;
}

void nlist_RefreshSquadTag(NamedEntry* entry, LabelPool* squads) {
    // A squadId of 0 is not looked up; like an unknown squad, it gives an empty tag.
    const LabelNode* squad = entry->squadId ? lpool_FindByKey(squads, entry->squadId) : nullptr;
    Copy(entry->squadTag, squad ? std::string_view(squad->text) : "");
}
