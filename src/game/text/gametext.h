// The texts that players read: the program's own tables, loaded at start-up, and the running mission's.
// Texts are returned as they lie in the tables and live until those are freed.
#pragma once
#include "core/text/textres.h"
#include <string>
#include <string_view>

bool text_LoadTables();   // "gametext.bin", "gameerr.bin", "vmacros.bin", "keyhelp.bin"; false: the first is missing
void text_FreeTables();
void text_LoadMissionTable(std::string_view name);   // the mission's file with the extension "bin"; none is fine
void text_FreeMissionTable();

const char* text_GetGameString(std::string_view section, std::string_view key);   // "" when missing
const char* text_GetGameStringOr(std::string_view section, std::string_view key, const char* otherwise);
const char* text_GetErrorString(std::string_view section, std::string_view key);
const char* text_GetMissionString(std::string_view section, std::string_view key);
inline const char* text_GetMissionStringAlt(std::string_view s, std::string_view k) {
    return text_GetMissionString(s, k);
}
const char* text_GetMissionEntry(int index);                      // "" beyond the last
const char* text_FindMissionOrGameString(std::string_view key);   // of any section
const char* text_GetKeyHelpString(std::string_view section, std::string_view key, const char* otherwise);
const char* text_GetMacroString(std::string_view section, std::string_view key, const char* otherwise);

// "$A", "$B" and "$C" become the arguments, in either case; a placeholder without one stays.
std::string main_ExpandPlaceholders(std::string_view text, std::string_view a, const char* b = nullptr,
                                    const char* c = nullptr);

// The mission's text "ID" + number, three digits, in "Triggered Text" goes to the chat log; 0 when there is none.
int text_ShowTriggeredText(int number);
