/*
 * Looks up the texts that players read, by section and key, in tables held in one shared record.
 * text_LoadTables fills four of them and text_LoadMissionTable the fifth, each mission replacing
 * the one before. Lookups by section treat a missing table like a missing label and return the
 * fallback text.
 */
#include "game/text/gametext.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/text/messages.h"

static struct { TextResource *game, *errors, *macros, *keyHelp, *mission; } tables;

bool text_LoadTables() {
    tables.errors = txt_LoadResource("gameerr.bin");
    tables.game = txt_LoadResource("gametext.bin");
    tables.macros = txt_LoadResource("vmacros.bin");
    tables.keyHelp = txt_LoadResource("keyhelp.bin");
    return tables.game;
}

void text_FreeTables() {
    for (TextResource* table : {tables.game, tables.errors, tables.macros, tables.keyHelp, tables.mission})
        if (table) txt_FreeResource(table);
    // The cleared pointers let this run twice without freeing a table a second time.
    tables = {};
}

void text_LoadMissionTable(std::string_view name) {
    // The old table goes even if the new mission has no file: lookups by section then find nothing
    // instead of the previous mission's texts. Pointers into the old table end here.
    text_FreeMissionTable();
    std::string file = file_SetExtension(name, "bin");
    if (file_ExistsAny(file)) tables.mission = txt_LoadResource(file);
}

void text_FreeMissionTable() {
    if (tables.mission) txt_FreeResource(tables.mission);
    tables.mission = nullptr;
}

static const char* Find(const TextResource* table, std::string_view section, std::string_view key,
                        const char* otherwise) {
    const char* text = table ? txt_FindLabel(table, section, key) : nullptr;
    return text ? text : otherwise;
}

const char* text_GetGameString(std::string_view section, std::string_view key) {
    return Find(tables.game, section, key, "");
}
const char* text_GetGameStringOr(std::string_view section, std::string_view key, const char* otherwise) {
    return Find(tables.game, section, key, otherwise);
}
const char* text_GetErrorString(std::string_view section, std::string_view key) {
    return Find(tables.errors, section, key, "");
}
const char* text_GetMissionString(std::string_view section, std::string_view key) {
    return Find(tables.mission, section, key, "");
}
const char* text_GetMissionEntry(int index) {
    bool isThere = tables.mission && index >= 0 && index < txt_GetCount(tables.mission);
    return isThere ? txt_GetEntry(tables.mission, index) : "";
}
const char* text_FindMissionOrGameString(std::string_view key) {
    // The mission's text wins, so a mission can replace a text of the game under the same key.
    const char* text = txt_FindLabelOnly(tables.mission, key);
    if (!text) text = txt_FindLabelOnly(tables.game, key);
    return text ? text : "";
}
const char* text_GetKeyHelpString(std::string_view section, std::string_view key, const char* otherwise) {
    return Find(tables.keyHelp, section, key, otherwise);
}
const char* text_GetMacroString(std::string_view section, std::string_view key, const char* otherwise) {
    return Find(tables.macros, section, key, otherwise);
}

std::string main_ExpandPlaceholders(std::string_view text, std::string_view a, const char* b, const char* c) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        // Clearing bit 0x20 turns 'a' (0x61) into 'A' (0x41). A '$' at the very end has no letter
        // and is copied.
        char letter = text[i] == '$' && i + 1 < text.size() ? static_cast<char>(text[i + 1] & ~0x20) : '\0';
        if (letter == 'A')
            out += a;
        else if (letter == 'B' && b)
            out += b;
        else if (letter == 'C' && c)
            out += c;
        else {
            // Only this character is copied and the next gets its own turn, so "$$A" keeps one '$'
            // and expands the rest. Inserted text is not searched again.
            out += text[i];
            continue;
        }
        ++i;
    }
    return out;
}

int text_ShowTriggeredText(int number) {
    const char* text = text_GetMissionString("Triggered Text", text_Format("ID%03i", number));
    // Number 7 looks for "ID007". An empty text counts as missing.
    if (!*text) return 0;
    hud_AddChatMessage(inp_NameKeys(text), -1, LOG_TICKS);
    return 1;
}
