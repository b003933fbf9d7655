// The sizes of a bank file's records, for its reader (bankfile.cpp, which draws them) and the content's writer.
#pragma once
#include <cstddef>
#include <cstdint>

inline constexpr uint32_t BANK_TAG = 0x53424B31;   // "SBK1", backwards in the file; any other is the older kind
inline constexpr size_t BANK_HEADER_BYTES = 24, BANK_ENTRY_BYTES = 52, BANK_TRIGGER_BYTES = 12;
inline constexpr size_t BANK_SECTION_BYTES = 12, BANK_SET_BYTES = 80, BANK_LAYER_BYTES = 48, BANK_MEMBER_BYTES = 28;
inline constexpr size_t BANK_ENTRY_NAME = 28, BANK_SET_NAME = 24, BANK_FILE_NAME = 256;
