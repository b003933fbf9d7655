// Pictures as files that the game's readers take. Rows from the top.
#pragma once
#include "core/bytes/bytes.h"
#include <vector>

Bytes make_Tga(const std::vector<uint32_t>& pixels, int width, int height);   // 0xAARRGGBB, packed
// One byte a pixel; the palette has 0xRRGGBB colours, black beyond them.
Bytes make_Pcx(const std::vector<uint8_t>& pixels, int width, int height, const std::vector<uint32_t>& palette);
