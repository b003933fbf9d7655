// The scripts' compiler: source text to the words of program.h, in one pass. It never stops at an error: the first one
// is kept, and what compiled runs.
#pragma once
#include "missions/wac/language/vocabulary.h"
#include <optional>
#include <string_view>

// Where a token stands, for messages.
struct WacPlace {
    std::string_view source;
    int line = 0;
};

void wac_ResetProgram();

// Appends to the program. 1: it is full, and the source's end is missing.
int wac_Compile(std::string_view sourceName, std::string_view source);
int wac_CompileFile(std::string_view fileName);   // 1: there is no such file, or it is empty

void wac_ReportError(const WacPlace& place, std::string_view message);   // "file (line) message"; the first one stays

struct WacArgument {
    uint32_t reference = 0;   // WacStore
    bool assignable = false;
};
// What a token means as an argument of that type. None: it is no such value. Without a type every value counts, and
// nothing is reported.
std::optional<WacArgument> wac_ParseArgument(std::string_view token, WacType wanted, const WacPlace& place);
