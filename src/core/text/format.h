// Texts made of values, and texts from outside made fit to show.
#pragma once
#include <cstdarg>
#include <string>
#include <string_view>

[[gnu::format(printf, 1, 2)]] std::string text_Format(const char* format, ...);
std::string text_FormatList(const char* format, va_list arguments);   // for functions that take such arguments

std::string text_Printable(std::string_view text);   // control characters replaced, for texts from outside
std::string text_Quotable(std::string_view text);    // double quotes too, for one that will stand between them
std::string text_Literal(std::string_view text);     // read as it was typed, where the font knows tags
