// The override tiles of a mission as a file, a mission or a server brings them: squares of 16 m with a surface and a
// look of their own (TileOverride in ground.h). A hosting server reads them; clients get them from it in pieces.
// The block's layout stands in tiledata.cpp.
#pragma once
#include "core/bytes/bytes.h"
#include <string_view>

bool polytrn_LoadTileData(std::string_view fileName);       // false: missing, unreadable or damaged
bool polytrn_SetTileData(std::span<const uint8_t> block);   // from the mission loader, which keeps the block
void polytrn_FreeTileData();

// Writes the next piece into a message with so much space and moves the cursor, which starts at 0, behind it.
// False when nothing is left, or nothing fits.
bool polytrn_WriteTileDataPiece(ByteWriter* message, size_t space, int* cursor);
// False: refused, and nothing has changed.
bool polytrn_ReadTileDataPiece(std::span<const uint8_t> message);
