// A table that binds text keys to program variables, so that a settings file is read and written without knowing them.
// Reading: ResetAll, then SetByName for each line. Writing: ToText for each row.
// The game itself calls none of this.
#pragma once
#include "vexa/text/str.h"
#include <optional>

enum class VexaSettingType {
    NONE,
    TEXT,
    INT32,
    UINT32,
    INT16,
    UINT16,
    INT8,
    UINT8,
    FLOAT,
    DOUBLE,
    BOOL32,
    SCRAMBLED,
    ADDRESS
};

// A table ends with a row without a name.
struct VexaSettingRow {
    const char* name = nullptr;   // found in any letter case
    void* variable = nullptr;     // texts: a character array
    VexaSettingType type = VexaSettingType::NONE;
    int size = 0;                             // texts: of the array
    const char* defaultText = nullptr;        // null: the default is left as it is ...
    std::optional<int32_t> defaultNumber{};   // ... unless it is this one
    std::string unreadable{};   // a scrambled text that these keys do not open; saved again until it is changed
};

// `raw` stores scrambled texts plainly. Without keys the library's own serve.
namespace VexaSettings {

VexaSettingRow* FindRow(VexaSettingRow* table, VexaText name);
int SetFromText(VexaSettingRow* row, VexaText text, bool raw = false, VexaText keys = {});   // 0 or -1
std::string ToText(const VexaSettingRow& row, bool raw = false, VexaText keys = {});
int SetByName(VexaSettingRow* table, VexaText name, VexaText text, bool raw = false,
              VexaText keys = {});   // -1: no such row
void ResetRow(VexaSettingRow* row, bool raw = true, VexaText keys = {});
void ResetAll(VexaSettingRow* table, bool raw = true, VexaText keys = {});

}   // namespace VexaSettings
