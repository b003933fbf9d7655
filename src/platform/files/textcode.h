// Text between the game's 8-bit code page (Windows-1252), UTF-8 and UTF-16. Latin letters that the code page lacks lose
// their accents, whatever else it cannot write becomes "?"; broken UTF-8 and UTF-16 becomes U+FFFD.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

std::string text_AnsiToUtf8(std::string_view text);
std::string text_Utf8ToAnsi(std::string_view text);
std::u16string text_AnsiToUtf16(std::string_view text);
std::string text_Utf16ToAnsi(std::u16string_view text);
std::u16string text_Utf8ToUtf16(std::string_view text);

uint32_t text_AnsiToUnicode(uint8_t character);
uint8_t text_UnicodeToAnsi(uint32_t unicode);   // 0: not in the code page
bool text_IsUtf8(std::string_view text);
