// "filter.txt":
//
//     [WORDS]
//     ITEM word, ORS
//     [EXCLUSIONS]
//     ITEM harmless
#include "server/admin/wordfilter.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/cfg.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include <algorithm>
#include <utility>

static constexpr int LIMIT_MOST = 16, CHAT_LIMIT = 4;
static int limit = LIMIT_MOST;
static WordFilter serverFilter;

static std::string_view WithoutLineEnd(std::string_view text) {
    for (char end : {'\r', '\n'})
        if (text.ends_with(end)) text.remove_suffix(1);
    return text;
}

// --- Patterns

bool PatternTable::Add(std::string_view text, uint8_t flags, SoundMode mode) {
    SoundReader reader;
    reader.Open(WithoutLineEnd(text));
    std::vector<uint8_t> sounds;
    int taken = 1;
    for (uint32_t reading = 0; taken; ++reading) {
        taken = reader.Read(reading, mode, limit, &sounds);
        if (sounds.empty()) continue;
        if (patterns_.size() == MOST) return false;
        sounds.resize(std::min(sounds.size(), SoundPattern::MOST));
        SoundPattern& pattern = patterns_.emplace_back();
        std::ranges::copy(sounds, pattern.sounds.begin());
        pattern.length = static_cast<uint8_t>(sounds.size());
        pattern.flags = flags;
        pattern.order = static_cast<uint16_t>(patterns_.size());
    }
    return true;
}

void PatternTable::Sort() {
    auto key = [](const SoundPattern& pattern) { return KeyOf(pattern.sounds[0], pattern.sounds[1]); };
    std::ranges::sort(patterns_, {}, [&](const SoundPattern& p) { return std::pair(key(p), p.order); });
    starts_.assign(KeyOf(SOUNDS_MOST + 1, 1), 0);
    for (const SoundPattern& pattern : patterns_) ++starts_[key(pattern) + 1];
    for (size_t i = 1; i < starts_.size(); ++i) starts_[i] = static_cast<uint16_t>(starts_[i] + starts_[i - 1]);
}

// --- The file

static uint8_t ReadFlags(std::string_view letters) {
    static constexpr std::pair<char, uint8_t> FLAGS[] = {{'o', WORD_O}, {'r', WORD_R}, {'s', WORD_S}, {'f', WORD_F}};
    uint8_t flags = 0;
    for (char letter : letters)
        for (auto [name, flag] : FLAGS)
            if (name_Lower(letter) == name) flags |= flag;
    return flags;
}

void WordFilter::AddWord(std::string_view text, uint8_t flags) {
    sorted_ = false;
    if (!words_.Add(text, flags, READ_WORD))
        log_Problem("The word filter is full: \"%s\" finds no space", text_Printable(text).c_str());
}

// Read as a line is, or the second way to read its "ch" would not be excused.
void WordFilter::AddExclusion(std::string_view text) {
    sorted_ = false;
    if (!exclusions_.Add(text, 0, READ_TEXT))
        log_Problem("The word filter's exclusions are full: \"%s\" finds no space", text_Printable(text).c_str());
}

bool WordFilter::Load(std::string_view fileName) {
    *this = {};
    if (!cfg_ReloadDefault(fileName)) return false;
    char value[128];
    if (cfg_FindLabelDefault("WORDS"))
        while (cfg_NextElementDefault("ITEM", value, sizeof value, 0)) {
            std::string_view item = value;
            size_t comma = item.find(',');
            if (comma == item.npos || comma + 1 == item.size()) continue;
            AddWord(item.substr(0, comma), ReadFlags(item.substr(comma + 1)));
        }
    if (cfg_FindLabelDefault("EXCLUSIONS"))
        while (cfg_NextElementDefault("ITEM", value, sizeof value, 0)) {
            std::string_view item = value;
            AddExclusion(item.substr(0, item.find(',')));
        }
    cfg_FreeDefault();
    return true;
}

// --- The check

std::string WordFilter::Check(std::string_view text, WordCounts* counts) {
    *counts = {};
    text = WithoutLineEnd(text);
    if (!std::exchange(sorted_, true)) {
        words_.Sort();
        exclusions_.Sort();
    }
    static SoundReader reader;   // these keep their memory
    static std::vector<uint8_t> sounds;
    static std::vector<bool> excluded;
    reader.Open(text);
    int taken = 1;
    for (int reading = 0; reading < limit && taken; ++reading) {
        taken = reader.Read(static_cast<uint32_t>(reading), READ_TEXT, limit, &sounds);
        size_t count = sounds.size();
        sounds.resize(count + SoundPattern::MOST);
        excluded.assign(count, false);
        for (size_t at = 0; at < count; ++at) {
            const SoundPattern* first = nullptr;
            exclusions_.Match(&sounds[at], [&](const SoundPattern& pattern) {
                if (!first || pattern.order < first->order) first = &pattern;
            });
            for (size_t i = 0; first && i < first->length; ++i) excluded[at + i] = true;
        }
        for (size_t at = 0; at < count; ++at)
            words_.Match(&sounds[at], [&](const SoundPattern& word) {
                auto begin = excluded.begin() + static_cast<ptrdiff_t>(at);
                if (std::find(begin, begin + word.length, false) == begin + word.length) return;
                counts->o += (word.flags & WORD_O) != 0;
                counts->r += (word.flags & WORD_R) != 0;
                counts->s += (word.flags & WORD_S) != 0;
            });
    }
    return std::string(text);
}

// --- The server's

void WordFilter_SetLimit(int choices) { limit = std::clamp(choices, 0, LIMIT_MOST); }
bool WordFilter_LoadFile(std::string_view fileName) { return serverFilter.Load(fileName); }
std::string WordFilter_Check(std::string_view text, WordCounts* counts) { return serverFilter.Check(text, counts); }

void server_LoadWordFilter() {
    DiskFirst operatorsOwn;
    WordFilter_LoadFile("filter.txt");
}

bool server_ChatIsFiltered(std::string_view text) {
    WordFilter_SetLimit(CHAT_LIMIT);
    WordCounts counts;
    WordFilter_Check(text, &counts);
    return counts.o || counts.r || counts.s;
}
