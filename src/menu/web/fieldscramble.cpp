// Form fields that must not travel as plain text. The page gives a key, "exponent:modulus:pad"; each byte of the field
// becomes a power of itself modulo that number, four bytes long, and what was written so is hidden once more with the
// pad, as was the field before. The service has the exponent that undoes it; nothing here can.
#include "core/bytes/bytes.h"
#include "menu/core/elements.h"
#include "menu/web/client.h"
#include "vexa/keys.h"
#include <algorithm>

static constexpr size_t LONGEST_NUMBER = 511, LONGEST_PAD = 2047, LONGEST_VALUE = 32768;

// All sums wrap at 8 bits.
static void ScrambleWithPad(Bytes* bytes, std::string_view pad) {
    if (pad.empty()) return;
    auto checksum = static_cast<uint8_t>(pad.size() + FIELD_CHECKSUM_START);
    for (size_t i = 0; i < pad.size(); ++i) {
        const auto character = static_cast<uint8_t>(pad[i]);
        checksum = static_cast<uint8_t>(checksum + character * character + i);
    }
    for (size_t i = 0; i < bytes->size(); ++i) (*bytes)[i] = static_cast<uint8_t>((*bytes)[i] + pad[i % pad.size()]);
    if (checksum % 2 == 0) std::ranges::reverse(*bytes);

    const size_t step = checksum * FIELD_STEP_MULTIPLIER + FIELD_STEP_START;
    size_t ramp = checksum * FIELD_RAMP_MULTIPLIER + FIELD_RAMP_START;
    auto random = static_cast<uint16_t>(checksum * FIELD_SEED_MULTIPLIER + FIELD_SEED_START);
    for (size_t i = 0; i < bytes->size(); ++i) {
        (*bytes)[i] = static_cast<uint8_t>((*bytes)[i] + ramp + i + random);
        ramp += step;
        random = static_cast<uint16_t>(random * FIELD_RAND_MULTIPLIER + 1);
    }
}

static uint32_t PowerModulo(uint64_t base, uint32_t exponent, uint64_t modulus) {
    uint64_t result = 1;
    for (base %= modulus; exponent; exponent >>= 1) {
        if (exponent & 1) result = result * base % modulus;
        base = base * base % modulus;
    }
    return static_cast<uint32_t>(result);
}

std::string web_FormScramble(std::string_view text, std::string_view key) {
    const size_t first = key.find(':');
    const size_t second = first == key.npos ? key.npos : key.find(':', first + 1);
    if (second == key.npos || text.size() > LONGEST_VALUE) return {};
    const std::string_view exponentText = key.substr(0, first), pad = key.substr(second + 1);
    const std::string_view modulusText = key.substr(first + 1, second - first - 1);
    if (std::max(exponentText.size(), modulusText.size()) > LONGEST_NUMBER || pad.size() > LONGEST_PAD) return {};

    constexpr int LEAST_MODULUS = 259;   // above every byte + 2
    const int exponent = mnu_ParseNumber(exponentText), modulus = mnu_ParseNumber(modulusText);
    if (exponent <= 0 || modulus < LEAST_MODULUS) return {};

    Bytes plain(text.begin(), text.end());
    ScrambleWithPad(&plain, pad);
    ByteWriter powers;
    for (uint8_t byte : plain)
        powers.U32(PowerModulo(byte + 2u, static_cast<uint32_t>(exponent), static_cast<uint64_t>(modulus)));
    Bytes hidden = powers.Release();
    ScrambleWithPad(&hidden, pad);

    std::string letters;
    letters.reserve(hidden.size() * 2);
    for (uint8_t byte : hidden) {
        letters += static_cast<char>('A' + (byte >> 4));
        letters += static_cast<char>('A' + (byte & 15));
    }
    return letters;
}
