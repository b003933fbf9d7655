#include "net/codecs/tickets.h"
#include "core/bytes/crc.h"
#include "core/text/names.h"
#include <algorithm>

static constexpr size_t CRC_SIZE = 4, TICKET_LETTERS_MOST = 2047;

// --- The codecs

int codec_Rand16Next(CodecRand16* generator) {
    generator->state = static_cast<uint16_t>(uint32_t{generator->state} * generator->multiplier + 1);
    return generator->state;
}

int codec_Rand16Range(CodecRand16* generator, int low, int high) {
    if (low >= high) return low;
    return static_cast<int>(low + codec_Rand16Next(generator) % (int64_t{high} - low + 1));
}

uint32_t codec_Crc32(std::span<const uint8_t> bytes) { return crc_Compute(bytes.data(), bytes.size()); }

std::string codec_ToNibbleText(std::span<const uint8_t> bytes) {
    std::string text;
    for (uint8_t byte : bytes)
        for (int half : {byte & 15, byte >> 4}) text += static_cast<char>('A' + half);
    return text;
}

int codec_FromNibbleText(std::string_view text, Bytes* bytes, size_t most) {
    auto isLetter = [](char c) { return c >= 'A' && c <= 'P'; };
    if (text.size() % 2 || text.size() / 2 > most || !std::ranges::all_of(text, isLetter)) return -1;
    bytes->clear();
    for (size_t i = 0; i < text.size(); i += 2)
        bytes->push_back(static_cast<uint8_t>((text[i] - 'A') | (text[i + 1] - 'A') << 4));
    return static_cast<int>(bytes->size());
}

// The numbers in these three are shared with the lobby: changing one makes its tickets unreadable.
static uint32_t KeyNumber(std::string_view key) {
    auto number = static_cast<uint32_t>(key.size()) + 53;
    for (size_t i = 0; i < key.size(); ++i) {
        int character = static_cast<int8_t>(key[i]);
        number += static_cast<uint32_t>(i) + static_cast<uint32_t>(character * character);
    }
    return number;
}

static void AddKey(std::span<uint8_t> bytes, std::string_view key, int sign) {
    for (size_t i = 0; i < bytes.size() && !key.empty(); ++i)
        bytes[i] = static_cast<uint8_t>(bytes[i] + sign * key[i % key.size()]);
}

static void AddRampAndStream(std::span<uint8_t> bytes, uint32_t keyNumber, int sign) {
    CodecRand16 stream = codec_Rand16Init(keyNumber * 19 + 101);
    uint32_t ramp = keyNumber * 7 + 3, growth = keyNumber * 5 + 11;
    for (size_t i = 0; i < bytes.size(); ++i, ramp += growth) {
        auto added = static_cast<uint8_t>(ramp + i + static_cast<uint32_t>(codec_Rand16Next(&stream)));
        bytes[i] = static_cast<uint8_t>(bytes[i] + sign * added);
    }
}

void codec_Scramble(std::span<uint8_t> bytes, std::string_view key) {
    uint32_t number = KeyNumber(key);
    AddKey(bytes, key, 1);
    if (number % 2 == 0) std::ranges::reverse(bytes);
    AddRampAndStream(bytes, number, 1);
}

void codec_Unscramble(std::span<uint8_t> bytes, std::string_view key) {
    uint32_t number = KeyNumber(key);
    AddRampAndStream(bytes, number, -1);
    if (number % 2 == 0) std::ranges::reverse(bytes);
    AddKey(bytes, key, -1);
}

// --- Tickets

std::string net_ConcatKeyName(std::string_view first, std::string_view second, size_t most) {
    return (std::string(first) + std::string(second)).substr(0, most);
}

bool net_FindBlobValue(std::span<const uint8_t> blob, std::string_view name, std::string* value, size_t most) {
    for (ByteReader in(blob); in.Left();) {
        std::string key = in.TextZ(), text = in.TextZ();
        if (in.Failed()) break;
        if (!name_Same(key, name)) continue;
        *value = text.substr(0, most);
        return true;
    }
    return false;
}

std::string net_EncodeJoinTicket(std::string_view payload, int32_t key) {
    ByteWriter out;
    out.Put(payload.data(), payload.size());
    out.U32(codec_Crc32(out.Data()));
    codec_Scramble(out.From(0), std::to_string(key));
    return codec_ToNibbleText(out.Data());
}

int net_DecodeJoinTicket(std::span<const uint8_t> blob, std::span<const int32_t> keys, std::string_view name,
                         std::string* payload, size_t most) {
    static constexpr int32_t NO_KEY[] = {0};
    std::string letters;
    Bytes scrambled;
    if (!net_FindBlobValue(blob, name, &letters, TICKET_LETTERS_MOST)) return -1;
    if (codec_FromNibbleText(letters, &scrambled, TICKET_LETTERS_MOST) <= static_cast<int>(CRC_SIZE)) return -1;
    for (int32_t key : keys.empty() ? std::span<const int32_t>(NO_KEY) : keys) {
        Bytes plain = scrambled;
        codec_Unscramble(plain, std::to_string(key));
        ByteReader in(plain);
        auto text = in.Take(plain.size() - CRC_SIZE);
        if (in.U32() != codec_Crc32(text)) continue;
        if (text.size() > most) return -1;
        payload->assign(text.begin(), text.end());
        return 0;
    }
    return -1;
}
