// The program's own CRC-32: most significant bit first, polynomial 0x04C11DB7, starts at all ones, no final
// inversion. zlib's CRC-32 is a different one. Shared with peers and stored files.
#pragma once
#include <cstddef>
#include <cstdint>

inline constexpr uint32_t CRC_START = 0xFFFFFFFF;
uint32_t crc_Compute(const void* data, size_t size);
uint32_t crc_Continue(uint32_t crc, const void* data, size_t size);   // starts from CRC_START
