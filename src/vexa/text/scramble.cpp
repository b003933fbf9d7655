/*
 * Scrambles bytes in place by adding a repeated key and a generated stream, with a reversal in
 * between for some keys. The text forms wrap this in checksums and the letters A to P, and
 * decoding undoes the layers from the outermost inwards. A separate scheme, Turn, shifts letters
 * and digits within their own alphabets and uses the key only as a seed. Both schemes start their
 * generator from KeySeed, so a change there makes stored and received data unreadable.
 */
#include "vexa/text/scramble.h"
#include "vexa/system/random.h"
#include <algorithm>
#include <cstring>

static constexpr size_t PAIR_MOST = 32768;   // both texts with their NULs stay below
static constexpr size_t KEY_MOST = 2047;     // characters of one key in a list

static uint32_t KeySeed(VexaText key) {
    // A missing key and an empty one differ: the empty one goes through the sum below and yields
    // VEXA_KEY_SEED.
    if (key.Missing()) return VEXA_DEFAULT_SEED;
    uint32_t seed = static_cast<uint32_t>(key.size()) + VEXA_KEY_SEED, index = 0;
    // "AB" adds 2 for its length, 65 * 65 + 0 and 66 * 66 + 1, together 8584. The signed char
    // fixes the value of bytes above 127 whatever the platform's char is: 200 counts as -56.
    for (char c : key)
        seed += static_cast<uint32_t>(static_cast<signed char>(c) * static_cast<signed char>(c)) + index++;
    return seed;
}

// The steps for byte i: add the key's character, turn the order around if the third draw says so, add
// g1 + i * (g2 + 1), add the next draw. Only the low byte of each draw counts, and those repeat after 256.
VexaScrambleKey::VexaScrambleKey(VexaText key) {
    VexaRand generator;
    generator.Init(KeySeed(key));
    // The order of the draws is part of the format: start, step, direction, then one for each
    // stream byte.
    uint32_t start = generator.Next(), step = generator.Next() + 1;
    reverse_ = generator.Next() & 1;
    for (uint32_t i = 0; i < stream_.size(); ++i)
        stream_[i] = static_cast<uint8_t>(start + i * step + generator.Next());
    // Whole copies only, so that the pattern can start over without a seam: a key of 3 characters
    // is stored 86 times, 258 bytes. An empty key would never fill the buffer and must stay out of
    // the loop.
    if (!key.empty())
        while (key_.size() < 256) key_.insert(key_.end(), key.begin(), key.end());
}

template <int SIGN> static void Add(std::span<uint8_t> bytes, std::span<const uint8_t> pattern) {
    // An empty pattern would never move the loop below forward.
    if (pattern.empty()) return;
    for (size_t at = 0; at < bytes.size(); at += pattern.size()) {
        // __restrict promises that data and pattern do not overlap; a caller must keep to that.
        uint8_t* __restrict to = bytes.data() + at;
        const uint8_t* __restrict from = pattern.data();
        size_t count = std::min(bytes.size() - at, pattern.size());
        // Sums wrap within a byte: 250 + 10 gives 4, and 4 - 10 gives 250 again.
        for (size_t i = 0; i < count; ++i) to[i] = static_cast<uint8_t>(to[i] + SIGN * from[i]);
    }
}

// From both ends at once, eight bytes at a time: std::reverse takes them one by one.
static void Reverse(std::span<uint8_t> bytes) {
    uint8_t *first = bytes.data(), *last = first + bytes.size();
    // At least 16 bytes must be left, or the two blocks of eight would overlap. Of 20 bytes one
    // round handles 16, and std::reverse turns the middle 4.
    for (uint64_t a, b; last - first >= 16;) {
        last -= 8;
        std::memcpy(&a, first, 8);
        std::memcpy(&b, last, 8);
        // Swapping the bytes within each block and then the blocks themselves reverses the whole;
        // memcpy allows any alignment.
        a = __builtin_bswap64(a);
        b = __builtin_bswap64(b);
        std::memcpy(first, &b, 8);
        std::memcpy(last, &a, 8);
        first += 8;
    }
    std::reverse(first, last);
}

// Decode runs these steps backwards. Where the key reverses, it needs exactly the same range of
// bytes, since a shorter one would put them in other places.
void VexaScrambleKey::Encode(std::span<uint8_t> bytes) const {
    Add<1>(bytes, key_);
    if (reverse_) Reverse(bytes);
    Add<1>(bytes, stream_);
}

void VexaScrambleKey::Decode(std::span<uint8_t> bytes) const {
    Add<-1>(bytes, stream_);
    if (reverse_) Reverse(bytes);
    Add<-1>(bytes, key_);
}

static std::span<uint8_t> Span(void* buffer, int length) {
    // A null buffer or a length below 1 becomes an empty range, which leaves nothing to change.
    return {static_cast<uint8_t*>(buffer), buffer && length > 0 ? static_cast<size_t>(length) : 0};
}

// The key is prepared anew on every call; for many buffers under one key, keep a VexaScrambleKey.
void VexaScramble::Encode(void* buffer, int length, VexaText key) { VexaScrambleKey(key).Encode(Span(buffer, length)); }
void VexaScramble::Decode(void* buffer, int length, VexaText key) { VexaScrambleKey(key).Decode(Span(buffer, length)); }

// ---- Text forms ----

static std::vector<VexaText> SplitKeys(VexaText keys) {
    std::vector<VexaText> list;
    // Missing means no keys, but an empty text goes once through the loop and gives one empty key.
    // Likewise "a::b" gives three keys, the middle one empty.
    if (keys.Missing()) return list;
    for (size_t at = 0; at <= keys.size();) {
        size_t end = std::min(keys.find(':', at), keys.size());
        // Characters of a key beyond KEY_MOST are dropped, the same way for encoding and decoding.
        list.emplace_back(keys.substr(at, std::min(end - at, KEY_MOST)));
        at = end + 1;
    }
    return list;
}

static void AppendCrc(Bytes* data) {
    // Covers all that is there so far, including the checksums of earlier keys.
    uint32_t crc = VexaCrc32(data->data(), data->size());
    for (int i = 0; i < 4; ++i) data->push_back(static_cast<uint8_t>(crc >> (8 * i)));
}

// Takes the checksum off the end; false when it does not fit what is before it.
static bool CutCrc(Bytes* data) {
    if (data->size() < 4) return false;
    uint32_t stored = ByteReader(std::span(*data).last(4)).U32();
    // The four bytes are gone even when the result is false.
    data->erase(data->end() - 4, data->end());
    return stored == VexaCrc32(data->data(), data->size());
}

static std::string ToLetters(const Bytes& data) {
    std::string text;
    text.reserve(data.size() * 2);
    for (uint8_t b : data) {
        // The low half goes first: 0x4B becomes "LE".
        text += static_cast<char>('A' + (b & 15));
        text += static_cast<char>('A' + (b >> 4));
    }
    return text;
}

static bool FromLetters(VexaText text, Bytes* data, bool skipUnprintable) {
    data->clear();
    // Holds the low half of a byte until its second letter comes; -1 means none is waiting.
    int low = -1;
    for (char c : text) {
        // A space counts as printable and makes the text fail.
        if (skipUnprintable && (static_cast<uint8_t>(c) < 32 || static_cast<uint8_t>(c) > 126)) continue;
        if (c < 'A' || c > 'P') return false;
        if (low >= 0) data->push_back(static_cast<uint8_t>(low | (c - 'A') << 4));
        low = low < 0 ? c - 'A' : -1;
    }
    // An odd number of letters leaves half a byte over and fails.
    return low < 0;
}

std::string VexaScramble::EncodeText(std::span<const uint8_t> data, VexaText keys) {
    Bytes bytes(data.begin(), data.end());
    // Each key scrambles the data together with its new checksum and adds 4 bytes: 10 bytes under
    // two keys become 18, written as 36 letters.
    for (VexaText key : SplitKeys(keys)) {
        AppendCrc(&bytes);
        VexaScrambleKey(key).Encode(bytes);
    }
    return ToLetters(bytes);
}

std::string VexaScramble::EncodeText(VexaText text, VexaText keys) {
    return EncodeText(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()), keys);
}

int VexaScramble::DecodeText(VexaText text, Bytes* data, VexaText keys) {
    if (text.Missing() || !FromLetters(text, data, /*skipUnprintable=*/true)) return -1;
    auto list = SplitKeys(keys);
    // Last key first, as it made the outermost layer. A wrong key normally shows at its own
    // checksum, before the next one is tried.
    for (auto key = list.rbegin(); key != list.rend(); ++key) {
        VexaScrambleKey(*key).Decode(*data);
        if (!CutCrc(data)) return -1;
    }
    return 0;
}

std::string VexaScramble::EncodeText1(std::span<const uint8_t> data, VexaText key) {
    Bytes bytes(data.begin(), data.end());
    AppendCrc(&bytes);
    // A missing key leaves out the scrambling but keeps the checksum, unlike in EncodeText.
    if (!key.Missing()) VexaScrambleKey(key).Encode(std::span(bytes).first(data.size()));
    return ToLetters(bytes);
}

int VexaScramble::DecodeText1(VexaText text, Bytes* data, VexaText key) {
    // The size check must come before the subtraction below, which would wrap around for fewer
    // than 4 bytes.
    if (!FromLetters(text, data, /*skipUnprintable=*/false) || data->size() < 4) return -1;
    if (!key.Missing()) VexaScrambleKey(key).Decode(std::span(*data).first(data->size() - 4));
    return CutCrc(data) ? 0 : -1;
}

std::string VexaScramble::EncodePair(VexaText first, VexaText second, VexaText keys) {
    ByteWriter joined;
    joined.TextZ(first);
    joined.TextZ(second);
    // A missing key list is replaced because EncodeText would otherwise leave out both scrambling
    // and checksum; DecodePair must do the same.
    return joined.Position() < PAIR_MOST ? EncodeText(joined.Data(), keys.Missing() ? "" : keys) : std::string();
}

int VexaScramble::DecodePair(VexaText text, std::string* first, std::string* second, VexaText keys) {
    Bytes joined;
    if (DecodeText(text, &joined, keys.Missing() ? "" : keys) != 0 || joined.size() >= PAIR_MOST) return -1;
    ByteReader reader(joined);
    *first = reader.TextZ();
    *second = reader.TextZ();
    // Both texts have been written by now, even when the result is -1.
    return reader.Failed() ? -1 : 0;
}

// ---- Letters that stay letters ----

static void Turn(std::span<char> text, VexaText key, bool digits, int direction) {
    VexaRand generator;
    generator.Init(KeySeed(key));
    for (char& c : text) {
        char first = c >= 'a' && c <= 'z'             ? 'a'
                     : c >= 'A' && c <= 'Z'           ? 'A'
                     : digits && c >= '0' && c <= '9' ? '0'
                                                      : '\0';
        // Characters left alone use up no draw. As the others keep their kind, decoding draws at
        // the same places, provided `digits` is the same both ways.
        if (!first) continue;
        int range = first == '0' ? 10 : 26;
        int distance = static_cast<int>(generator.Next() % static_cast<uint32_t>(range)) * direction;
        // The added range keeps the sum from going below 0: "y" moved by 3 is (24 + 3 + 26) % 26 =
        // 1, "b", and back (1 - 3 + 26) % 26 = 24.
        c = static_cast<char>(first + (c - first + distance + range) % range);
    }
}

void VexaScramble::EncodeLetters(std::span<char> text, VexaText key) { Turn(text, key, /*digits=*/false, 1); }
void VexaScramble::DecodeLetters(std::span<char> text, VexaText key) { Turn(text, key, /*digits=*/false, -1); }
void VexaScramble::EncodeAlnum(std::span<char> text, VexaText key) { Turn(text, key, /*digits=*/true, 1); }
void VexaScramble::DecodeAlnum(std::span<char> text, VexaText key) { Turn(text, key, /*digits=*/true, -1); }

static std::string ScrambledCopy(VexaText plain, VexaText key, void (*encode)(std::span<char>, VexaText)) {
    constexpr size_t COPY_MOST = 511;   // characters
    // A longer plain text is judged by its first 511 characters alone.
    std::string copy(plain.substr(0, COPY_MOST));
    encode(copy, key);
    return copy;
}

bool VexaScramble::CheckLetters(VexaText plain, VexaText scrambled, VexaText key) {
    // Scrambles the plain text again and compares, so nothing has to be decoded.
    return VexaStr::Equal(ScrambledCopy(plain, key, EncodeLetters), scrambled);
}

bool VexaScramble::CheckLettersNoCase(VexaText plain, VexaText scrambled, VexaText key) {
    // The case of either text is of no account: "a" and "A" move by the same distance and differ
    // only in case afterwards.
    return VexaStr::EqualNoCase(ScrambledCopy(plain, key, EncodeLetters), scrambled);
}

bool VexaScramble::CheckAlnum(VexaText plain, VexaText scrambled, VexaText key) {
    return VexaStr::Equal(ScrambledCopy(plain, key, EncodeAlnum), scrambled);
}

bool VexaScramble::CheckAlnumNoCase(VexaText plain, VexaText scrambled, VexaText key) {
    return VexaStr::EqualNoCase(ScrambledCopy(plain, key, EncodeAlnum), scrambled);
}
