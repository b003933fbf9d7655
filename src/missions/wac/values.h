// The system variables and the world: see values.cpp.
#pragma once
#include <cstdint>
#include <string>

inline constexpr int32_t CLOCK_MINUTE = 279620;   // of the environment's clock

void wac_ReadWorld();    // before each run
void wac_WriteWorld();   // after it
void wac_ResetValues();

std::string wac_FormatValue(int32_t value, int type);   // as the debug pages show it; WacType
