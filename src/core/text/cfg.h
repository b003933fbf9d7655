// Sectioned configuration files: "[LABEL]" lines, each followed by elements "name value, value ...".
// Names are compared without regard to case; items are separated by commas and blanks, double quotes around one keep
// them. Lines that begin with ";" or "//" are comments.
// The game itself does not call cfg_Compile.
#pragma once
#include "core/bytes/bytes.h"
#include <string>
#include <string_view>
#include <vector>

struct CfgElement {
    std::string name;
    std::string value;   // the whole text after the name
    std::vector<std::string> items;
};
struct CfgLabel {
    std::string name;
    std::vector<CfgElement> elements;
};
struct CfgRecord {
    std::vector<CfgLabel> labels;
    int label = -1;       // the selected one
    size_t current = 0;   // the element found last in it
    size_t next = 0;      // where the next search begins
};

enum CfgType { CFG_INT = 1, CFG_FLOAT = 2, CFG_TEXT = 4 };

bool cfg_Load(std::string_view name, CfgRecord* record);    // a text, or what cfg_Compile made of one
bool cfg_Parse(std::string_view text, CfgRecord* record);   // false, with what it could read, when a line is wrong
Bytes cfg_Compile(const CfgRecord& record);
void cfg_Free(CfgRecord* record);
bool cfg_FindLabel(std::string_view label, CfgRecord* record);   // selects it and rewinds its elements

// Item n counts from 1. `out` is an int, a float or nothing (a text goes into `text`); it is left alone when
// there is no such item. GetItem finds the next element of that name that has it, GetLabelItem looks at the first
// one, and GetNextItem reads another item of the element that was found last.
bool cfg_GetLabelItem(std::string_view label, std::string_view key, char* text, size_t textSize, void* out, int type,
                      int n, CfgRecord* record);
bool cfg_GetItem(std::string_view key, char* text, size_t textSize, void* out, int type, int n, CfgRecord* record);
bool cfg_GetNextItem(std::string_view key, char* text, size_t textSize, void* out, int type, int n, CfgRecord* record);

// The default record: one file that a module reads at a time.
bool cfg_LoadDefault(std::string_view name);
bool cfg_ReloadDefault(std::string_view name);
void cfg_FreeDefault();
bool cfg_FindLabelDefault(std::string_view label);
bool cfg_GetLabelItemDefault(std::string_view label, std::string_view key, char* text, size_t textSize, void* out,
                             int type, int n);
bool cfg_GetItemDefault(std::string_view key, char* text, size_t textSize, void* out, int type, int n);
bool cfg_GetNextItemDefault(std::string_view key, char* text, size_t textSize, void* out, int type, int n);
bool cfg_LabelElementDefault(std::string_view label, std::string_view key, char* text, size_t textSize, int* out);
bool cfg_NextElementDefault(std::string_view key, char* text, size_t textSize, int unused);   // the whole value
