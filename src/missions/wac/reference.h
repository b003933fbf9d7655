// The authors' reference, made from the keyword table: "help.wac" and "events.xml" in the current folder.
#pragma once
#include <cstdint>
#include <string_view>

int wac_WriteHelpFiles();                       // "Help"; 0: a file cannot be written
int32_t wac_KeywordId(std::string_view name);   // by which the editor knows it
