// "BFC1" files: four characters, the unpacked size, then zlib data.
// The game itself does not call bfc_Pack.
#pragma once
#include "core/bytes/bytes.h"

inline constexpr uint32_t BFC_MOST = 64u << 20;   // a file that claims more is refused

// Unpacks in place; data without the mark stays as it is. False: damaged, and the data is emptied.
// Text shorter than the stated size counts with its real length.
bool bfc_Unpack(Bytes* data);
Bytes bfc_Pack(std::span<const uint8_t> data);
// The same for a block of mem_Alloc, which is freed when a new one takes its place (and that ends in a NUL behind
// the data). On failure the block is freed too, the size is 0 and the result null.
void* DeCompressBFC(void* buffer, int size, int* outSize);
void* DeCompressBFCToTemp(void* buffer, int size, int* outSize);
