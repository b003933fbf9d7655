// TGA pictures from bytes that the caller has read itself. Results as in image.h; the first row is the bottom one.
#pragma once
#include "gfx/image/image.h"
#include <span>

int ReadTGAInfo(GImageRecord* image, std::span<const uint8_t> file);                          // only width and height
int DecodeTGA32(GImageRecord* image, std::span<const uint8_t> file, std::string_view name);   // the name is for the log
