// Reads a saved game by the tables of its format, and names what two of them have apart.
#pragma once
#include "core/bytes/bytes.h"
#include <map>
#include <string>
#include <vector>

// "people 5 at 172", "score at 126": sorted, each once. Objects are named by their place in the pool.
std::vector<std::string> test_CompareSaves(const Bytes& a, const Bytes& b);
