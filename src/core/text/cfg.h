// Sectioned configuration files: "[LABEL]" lines, each followed by elements "name value, value ...".
// Names are compared without regard to case; items are separated by commas and blanks, double quotes group.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct CfgElement {
    std::string name;
    std::string value;               // the whole text after the name
    std::vector<std::string> items;
};
struct CfgLabel {
    std::string name;
    std::vector<CfgElement> elements;
};
struct CfgRecord {
    std::vector<CfgLabel> labels;
    int label = -1;                  // the selected one
    size_t element = 0;              // the current position in it
};

enum CfgType { CFG_INT = 1, CFG_FLOAT = 2, CFG_TEXT = 4 };

bool cfg_Load(std::string_view name, CfgRecord* record);
bool cfg_Parse(std::string_view text, CfgRecord* record);
void cfg_Free(CfgRecord* record);
bool cfg_FindLabel(std::string_view label, CfgRecord* record);   // selects it and rewinds its elements

// Item n counts from 1. `out` is an int, a float or nothing (a text goes into `text`); it is left alone when
// there is no such item. GetItem searches from the current position on and moves past what it finds;
// GetNextItem reads the element at the current position.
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
