// The library's scrambler: keeps what travels and what is stored from casual readers. It hides; it does not protect.
// Every datagram, the gateway's lines, scrambled settings and the remembered login pass through it.
// The game itself uses only VexaCrc32, VexaScrambleKey, DecodeText and DecodePair.
#pragma once
#include "core/bytes/bytes.h"
#include "core/bytes/crc.h"
#include "vexa/text/str.h"
#include <array>

inline uint32_t VexaCrc32(const void* bytes, size_t count) { return crc_Compute(bytes, count); }

// A key made ready, for whoever scrambles thousands of datagrams under the same one.
class VexaScrambleKey {
public:
    VexaScrambleKey(VexaText key = "");
    void Encode(std::span<uint8_t> bytes) const;   // in place; the length stays
    void Decode(std::span<uint8_t> bytes) const;

private:
    Bytes key_;                         // the key's characters, several times over
    std::array<uint8_t, 256> stream_;   // what the generator adds; begins anew after 256 bytes
    bool reverse_;
};

namespace VexaScramble {

void Encode(void* buffer, int length, VexaText key);
void Decode(void* buffer, int length, VexaText key);

// As letters A to P, with a checksum for each key. Keys are joined by ":"; without any (a missing text) there is
// neither scrambling nor checksum. Decoding skips line breaks; 0, or -1 for a text that these keys did not write.
std::string EncodeText(std::span<const uint8_t> data, VexaText keys);
std::string EncodeText(VexaText text, VexaText keys);
int DecodeText(VexaText text, Bytes* data, VexaText keys);

// The older form under one key: only the data is scrambled, not its checksum.
std::string EncodeText1(std::span<const uint8_t> data, VexaText key);
int DecodeText1(VexaText text, Bytes* data, VexaText key);

// Two texts in one: a remembered name with its password. Empty when they are too long.
std::string EncodePair(VexaText first, VexaText second, VexaText keys);
int DecodePair(VexaText text, std::string* first, std::string* second, VexaText keys);

// Letters stay letters (and digits digits); everything else stays as it is.
void EncodeLetters(std::span<char> text, VexaText key);
void DecodeLetters(std::span<char> text, VexaText key);
void EncodeAlnum(std::span<char> text, VexaText key);
void DecodeAlnum(std::span<char> text, VexaText key);

// Is `scrambled` what the plain text, of at most 511 characters, becomes under the key?
bool CheckLetters(VexaText plain, VexaText scrambled, VexaText key);
bool CheckLettersNoCase(VexaText plain, VexaText scrambled, VexaText key);
bool CheckAlnum(VexaText plain, VexaText scrambled, VexaText key);
bool CheckAlnumNoCase(VexaText plain, VexaText scrambled, VexaText key);

}   // namespace VexaScramble
