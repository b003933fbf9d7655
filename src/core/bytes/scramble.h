// Scramblers that keep stored texts from casual readers, and every key that files and program share.
// They hide; they do not protect.
// The game itself does not call asc_Scramble.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

// Stored files carry these, so they must never change.
inline constexpr uint32_t KEY_WEAPONS = 0x5A17C0DE;   // weapons, ammunition, powerups, weapon animation maps
inline constexpr uint32_t KEY_AI_PROFILES = 0x2B0F3A71;
inline constexpr uint32_t KEY_DEFINITIONS = 0x11D7E58B;   // every other definition file
inline constexpr uint32_t KEY_EFFECTS = 0x7C3391E5;
inline constexpr uint32_t KEY_PARTICLES = 0x4E62B90D;

// Statistics reports: shared with the online service, which unscrambles them. A text key.
inline constexpr std::string_view KEY_STATISTICS = "4820617";

// Begins every stored file whose rest is scrambled.
inline constexpr std::string_view SCRAMBLED_MARK = "SCR\1";

void asc_Scramble(void* data, size_t size, uint32_t key);
void asc_Descramble(void* data, size_t size, uint32_t key);

// Letters are rotated within A-Z and a-z by a 16-bit generator seeded from the key text; other bytes stay.
void txtscr_Scramble(char* text, int length, std::string_view key);
void txtscr_Descramble(char* text, int length, std::string_view key);
