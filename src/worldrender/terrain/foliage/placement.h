// Foliage placement, where plants stand: pure arithmetic, the same on every machine.
#pragma once
#include <cstdint>

inline constexpr int CELL_PLANTS = 36;   // places in a cell of 16 m; a plant grows where the map allows it

struct PlantPlace {
    float v, u;    // metres from the cell's corner, along columns and rows
    float angle;   // radians
};
// Only the low nine bits of each half of a key count.
void foliage_GetPlaces(uint32_t key, PlantPlace (&places)[CELL_PLANTS]);
