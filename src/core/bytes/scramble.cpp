/*
 * Hides bytes or letters with a stream of numbers that a key starts; the same key brings them
 * back. The stream starts anew on each call, so a block must be descrambled from the byte where
 * its scrambling began.
 */
#include "core/bytes/scramble.h"

// Both directions are the same: each byte meets one byte of a stream that the key starts.
void asc_Descramble(void* data, size_t size, uint32_t key) {
    if (!data) return;
    auto* bytes = static_cast<uint8_t*>(data);
    for (size_t i = 0; i < size; ++i) {
        key = key * 1664525 + 1013904223;
        bytes[i] ^= static_cast<uint8_t>(key >> 24);
    }
}

void asc_Scramble(void* data, size_t size, uint32_t key) { asc_Descramble(data, size, key); }

static void Rotate(char* text, int length, std::string_view key, int direction) {
    if (!text) return;
    uint16_t state = static_cast<uint16_t>(key.size() + 7);
    for (char c : key) state = static_cast<uint16_t>(state * 31 + static_cast<uint8_t>(c));
    for (int i = 0; i < length; ++i) {
        char first = text[i] >= 'a' && text[i] <= 'z' ? 'a' : text[i] >= 'A' && text[i] <= 'Z' ? 'A' : '\0';
        // Other bytes take no step of the generator and letters stay letters, so both directions
        // step at the same places.
        if (!first) continue;
        state = static_cast<uint16_t>(state * 25173u + 13849u);
        int turn = (state >> 8) % 26 * direction;
        // Adding 26 keeps the remainder from going negative: 'b' turned by -3 gives 24, which is
        // 'y'.
        text[i] = static_cast<char>(first + (text[i] - first + turn + 26) % 26);
    }
}

void txtscr_Scramble(char* text, int length, std::string_view key) { Rotate(text, length, key, 1); }
void txtscr_Descramble(char* text, int length, std::string_view key) { Rotate(text, length, key, -1); }
