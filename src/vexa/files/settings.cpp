#include "vexa/files/settings.h"
#include "core/text/format.h"
#include "vexa/keys.h"
#include "vexa/text/address.h"
#include "vexa/text/scramble.h"
#include <cstdlib>

using enum VexaSettingType;

VexaSettingRow* VexaSettings::FindRow(VexaSettingRow* table, VexaText name) {
    for (; table->name; ++table)
        if (VexaStr::EqualNoCase(table->name, name)) return table;
    return nullptr;
}

static VexaText KeysOr(VexaText keys) { return keys.Missing() ? VexaText(VEXA_SETTINGS_KEY) : keys; }

static int SetScrambled(VexaSettingRow* row, VexaText text, VexaText keys) {
    auto* field = static_cast<char*>(row->variable);
    Bytes plain;
    bool opened = text.empty() || VexaScramble::DecodeText(text, &plain, KeysOr(keys)) == 0;
    row->unreadable = opened ? VexaText() : text;
    VexaStr::CopyN(field, opened ? ByteReader(plain).Text(plain.size()) : std::string(),
                   static_cast<size_t>(row->size));
    return opened ? 0 : -1;
}

template <typename T> static int Store(VexaSettingRow* row, T value) {
    *static_cast<T*>(row->variable) = value;
    return 0;
}

int VexaSettings::SetFromText(VexaSettingRow* row, VexaText text, bool raw, VexaText keys) {
    if (!row || !row->name || (!row->variable && row->type != NONE)) return -1;
    std::string ended(text);
    long long number = std::strtoll(ended.c_str(), nullptr, 10);
    switch (row->type) {
    case NONE:
        return 0;
    case TEXT:
    case SCRAMBLED:
        if (row->size < 1) return -1;
        if (row->type == SCRAMBLED && !raw) return SetScrambled(row, text, keys);
        VexaStr::CopyN(static_cast<char*>(row->variable), text, static_cast<size_t>(row->size));
        return 0;
    case INT32:
        return Store(row, static_cast<int32_t>(number));
    case UINT32:
        return Store(row, static_cast<uint32_t>(number));
    case INT16:
        return Store(row, static_cast<int16_t>(number));
    case UINT16:
        return Store(row, static_cast<uint16_t>(number));
    case INT8:
        return Store(row, static_cast<int8_t>(number));
    case UINT8:
        return Store(row, static_cast<uint8_t>(number));
    case FLOAT:
        return Store(row, static_cast<float>(std::strtod(ended.c_str(), nullptr)));
    case DOUBLE:
        return Store(row, std::strtod(ended.c_str(), nullptr));
    case BOOL32:
        return Store(row, static_cast<int32_t>(number != 0));
    case ADDRESS:
        return Store(row, VexaNet::ResolveHost(text, /*lookUp=*/false));
    }
    return -1;
}

template <typename T> static T Value(const VexaSettingRow& row) { return *static_cast<const T*>(row.variable); }

std::string VexaSettings::ToText(const VexaSettingRow& row, bool raw, VexaText keys) {
    if (!row.name || !row.variable) return {};
    switch (row.type) {
    case NONE:
        return {};
    case SCRAMBLED:
        if (!raw) {
            const char* text = static_cast<const char*>(row.variable);
            if (!*text && !row.unreadable.empty()) return row.unreadable;
            return VexaScramble::EncodeText(std::string(text) + '\0', KeysOr(keys));
        }
        [[fallthrough]];
    case TEXT:
        return static_cast<const char*>(row.variable);
    case INT32:
    case UINT32:   // with a sign too, and it reads back to the same
        return std::to_string(Value<int32_t>(row));
    case INT16:
        return std::to_string(Value<int16_t>(row));
    case UINT16:
        return std::to_string(Value<uint16_t>(row));
    case INT8:
        return std::to_string(Value<int8_t>(row));
    case UINT8:
        return std::to_string(Value<uint8_t>(row));
    case FLOAT:
        return text_Format("%f", static_cast<double>(Value<float>(row)));
    case DOUBLE:
        return text_Format("%f", Value<double>(row));
    case BOOL32:
        return Value<int32_t>(row) ? "1" : "0";
    case ADDRESS:
        return VexaNet::AddrToText(Value<uint32_t>(row));
    }
    return {};
}

int VexaSettings::SetByName(VexaSettingRow* table, VexaText name, VexaText text, bool raw, VexaText keys) {
    VexaSettingRow* row = FindRow(table, name);
    if (!row) return -1;
    SetFromText(row, text, raw, keys);
    return 0;
}

void VexaSettings::ResetRow(VexaSettingRow* row, bool raw, VexaText keys) {
    if (row->defaultText)
        SetFromText(row, row->defaultText, raw, keys);
    else if (row->defaultNumber)
        SetFromText(row, std::to_string(*row->defaultNumber), raw, keys);
}

void VexaSettings::ResetAll(VexaSettingRow* table, bool raw, VexaText keys) {
    for (; table->name; ++table) ResetRow(table, raw, keys);
}
