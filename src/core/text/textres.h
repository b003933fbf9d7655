// Compiled string tables ("gametext.bin" and the others): sections of labelled texts, looked up without regard
// to case. An override table, when there is one, is searched first.
// The file's layout stands above the reader in textres.cpp; content/text/ has the readable sources.
// The game itself does not call txt_LoadOverride and txt_Build.
#pragma once
#include "core/bytes/bytes.h"
#include <string>
#include <string_view>
#include <vector>

struct TextResource;

TextResource* txt_LoadResource(std::string_view name);                // null: missing, or damaged with one clear line
TextResource* txt_LoadResourceId(std::string_view name, int group);   // the group shows in memory reports
void txt_FreeResource(TextResource* table);
TextResource* txt_LoadOverride(const char* name);   // null: forgets the override
// Makes a table of a block of mem_Alloc that holds a table file, and owns the block from then on. Null: damaged.
TextResource* txt_RelocateResource(void* block, size_t size);

// Null when the section or the label is missing. The text lives as long as its table.
const char* txt_FindLabel(const TextResource* table, std::string_view section, std::string_view label);
const char* txt_FindLabelAll(std::string_view section, std::string_view label);     // every loaded table in turn
const char* txt_FindLabelOnly(const TextResource* table, std::string_view label);   // the first in any section
const char* txt_GetEntry(const TextResource* table, int index);
int txt_GetCount(const TextResource* table);

// Table texts serve as formats, and an override can replace them: so they are filled, never handed to printf.
// Takes "%d", "%i", "%u", "%x", "%ld", "%02i" and their like, "%s", "%c" and "%%", each with the next argument, and
// "$A", "$B" ... for the first, second ... argument. Anything else stays text, and so does a placeholder without an
// argument.
struct TextArg {
    TextArg(int v) : number(v), isNumber(true) {}
    TextArg(std::string_view v) : text(v) {}
    TextArg(const char* v) : text(v ? v : "") {}
    TextArg(const std::string& v) : text(v) {}
    std::string text;
    int number = 0;
    bool isNumber = false;
};
std::string txt_Fill(std::string_view format, const std::vector<TextArg>& args);

struct TextSource {
    std::string section, label, text;
};
Bytes txt_Build(const std::vector<TextSource>& texts);   // items of one section must stand together
