// Reads form fields that web_FormScramble has hidden, as the online service does: written from the other end.
#pragma once
#include "vexa/keys.h"
#include <algorithm>
#include <string>
#include <string_view>

// Turns the letters of a hidden form field back into its text. test_Reveal reads letter pairs as
// bytes, removes the pad, raises each group of four bytes to the given power and removes the pad
// again. test_UndoPad takes off the running ramp and random stream first, then the reversal, then
// the repeating pad; an empty pad changes nothing.
inline std::string test_UndoPad(std::string bytes, std::string_view pad) {
    if (pad.empty()) return bytes;
    unsigned sum = FIELD_CHECKSUM_START + static_cast<unsigned>(pad.size());
    for (size_t i = 0; i < pad.size(); ++i) sum += static_cast<unsigned>(pad[i] * pad[i]) + static_cast<unsigned>(i);
    sum %= 256;
    unsigned random = (sum * FIELD_SEED_MULTIPLIER + FIELD_SEED_START) % 65536;
    for (unsigned i = 0; i < bytes.size(); ++i) {
        const unsigned step = sum * FIELD_STEP_MULTIPLIER + FIELD_STEP_START;
        const unsigned ramp = sum * FIELD_RAMP_MULTIPLIER + FIELD_RAMP_START + i * step + i;
        bytes[i] = static_cast<char>(static_cast<unsigned char>(bytes[i]) - ramp - random);
        random = (random * FIELD_RAND_MULTIPLIER + 1) % 65536;
    }
    if (sum % 2 == 0) std::reverse(bytes.begin(), bytes.end());
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(bytes[i] - pad[i % pad.size()]);
    return bytes;
}

inline std::string test_Reveal(const std::string& letters, unsigned exponent, unsigned modulus, std::string_view pad) {
    std::string hidden, plain;
    // Two letters make one byte, high half first: "EB" gives 4 * 16 + 1 = 0x41.
    for (size_t i = 0; i + 1 < letters.size(); i += 2)
        hidden += static_cast<char>((letters[i] - 'A') * 16 + (letters[i + 1] - 'A'));
    hidden = test_UndoPad(hidden, pad);
    for (size_t i = 0; i < hidden.size(); i += 4) {
        uint64_t number = 0, power = 1;
        for (size_t byte = 4; byte-- > 0;) number = number * 256 + static_cast<unsigned char>(hidden[i + byte]);
        // Reducing after each step keeps power below the modulus, so the product of two 32-bit
        // values fits in 64 bits.
        for (unsigned times = 0; times < exponent; ++times) power = power * number % modulus;
        plain += static_cast<char>(power - 2);
    }
    return test_UndoPad(plain, pad);
}
