// Join tickets: what the online lobby hands a player for one host, and the small codecs that they are made of.
// A player's cookie blob is pairs of texts, name and value. A ticket's value is, in letters, the scrambled form of
//
//     | payload, text | its CRC-32, 4 bytes |
//
// with one of the host's keys. The scrambler hides; it does not protect.
// The game itself does not call net_EncodeJoinTicket, codec_ToNibbleText, codec_Scramble and codec_Rand16Range.
#pragma once
#include "core/bytes/bytes.h"

std::string net_ConcatKeyName(std::string_view first, std::string_view second, size_t most = 63);   // "PUB" and "PCID"
bool net_FindBlobValue(std::span<const uint8_t> blob, std::string_view name, std::string* value, size_t most);

// 0, or -1: there is none of that name, no key fits, or its payload has more than `most` characters.
int net_DecodeJoinTicket(std::span<const uint8_t> blob, std::span<const int32_t> keys, std::string_view name,
                         std::string* payload, size_t most);
std::string net_EncodeJoinTicket(std::string_view payload, int32_t key);   // as the lobby does

// Two letters from A to P for each byte, the low half first.
std::string codec_ToNibbleText(std::span<const uint8_t> bytes);
int codec_FromNibbleText(std::string_view text, Bytes* bytes, size_t most);   // how many, or -1

uint32_t codec_Crc32(std::span<const uint8_t> bytes);
void codec_Scramble(std::span<uint8_t> bytes, std::string_view key);
void codec_Unscramble(std::span<uint8_t> bytes, std::string_view key);

struct CodecRand16 {
    uint16_t state = 0;
    uint16_t multiplier = 31421;   // leaves 1 when divided by 4: the full period
};
inline CodecRand16 codec_Rand16Init(uint32_t seed) { return {static_cast<uint16_t>(seed)}; }
int codec_Rand16Next(CodecRand16* generator);
int codec_Rand16Range(CodecRand16* generator, int low, int high);   // both included
