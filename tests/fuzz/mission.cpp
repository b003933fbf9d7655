// The row that plays and draws the island with many files spoilt at once. A reader alone seldom fails; what fails is
// the code that later believes a value which the reader let through. So only changes that a reader accepts are kept.
//
// The input is a list of changes, 8 bytes each: the reader's row, which of its files, the place (32 bits), the value
// (16 bits, into the tables below).
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "game/actions/actions.h"
#include "support/game.h"
#include "support/support.h"
#include <algorithm>
#include <bit>
#include <map>

static constexpr const char* NUMBERS[] = {"0", "-1", "1", "255", "65536", "0.00001", "-32768", "2147483647", "1e30"};
static constexpr uint32_t WORDS[] = {0,          1,          0xFFFFFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFF, 64,
                                     0x7FC00000, 0x7F800000, 0x7E000000, 0xFE000000, 0x00800000};   // NaN, huge, tiny

static bool IsDigit(uint8_t c) { return c >= '0' && c <= '9'; }

// In a text, the next number that is a word of its own; else the word at that place.
static void Change(Bytes* file, size_t place, size_t value) {
    if (file->size() < 4) return;
    place %= file->size() - 3;
    bool isText = std::ranges::find(*file, 0) == file->end();
    if (!isText) {
        uint32_t word = WORDS[value % std::size(WORDS)];
        for (size_t i = 0; i < 4; ++i) (*file)[place / 4 * 4 + i] = static_cast<uint8_t>(word >> 8 * i);
        return;
    }
    auto blank = std::adjacent_find(file->begin() + static_cast<ptrdiff_t>(place), file->end(),
                                    [](uint8_t a, uint8_t b) { return a <= ' ' && IsDigit(b); });
    if (blank == file->end()) return;
    auto end = std::find_if(blank + 1, file->end(), [](uint8_t c) { return !IsDigit(c) && c != '.'; });
    std::string_view number = NUMBERS[value % std::size(NUMBERS)];
    file->insert(file->erase(blank + 1, end), number.begin(), number.end());
}

struct Target {
    const FuzzRow* row;
    std::vector<PffFile> files;
};

// Pictures and samples are left out: a changed pixel harms nothing, and they are most of the bytes.
static const std::vector<Target>& Targets() {
    static const std::vector<Target> targets = [] {
        std::vector<Target> all;
        for (const FuzzRow& row : fuzz_Rows()) {
            auto reads = [&row](const char* extension) { return file_HasExtension(row.files, extension); };
            if (!row.seed && !reads(".tga") && !reads(".pcx") && !reads(".dds") && !reads(".wav"))
                all.push_back({&row, fuzz_Seeds(row)});
        }
        return all;
    }();
    return targets;
}

static std::vector<PffFile> SpoilFiles(ByteReader changes) {
    constexpr int MOST_CHANGES = 400;
    std::map<std::string, Bytes> spoilt;
    for (int i = 0; i < MOST_CHANGES && changes.Left() >= 8; ++i) {
        const Target& target = Targets()[changes.U8() % Targets().size()];
        const PffFile& good = target.files[changes.U8() % target.files.size()];
        Bytes& kept = spoilt.try_emplace(good.name, good.data).first->second;
        Bytes tried = kept;
        size_t place = changes.U32();
        Change(&tried, place, changes.U16());
        if (fuzz_Run(*target.row, tried)) kept = std::move(tried);
    }
    std::vector<PffFile> files;
    for (auto& [name, bytes] : spoilt) files.push_back({name, std::move(bytes)});
    return files;
}

// From the landing, from the square among the guards, and by night.
static bool Play() {
    PlayedGame game("island.bms", 640, 480);
    if (!game.ok) return false;
    game.EndTruce();
    game.Play(40, {ACTION_FORWARD, ACTION_FIRE});
    game.Draw();
    game.Place(-45, -28, 30);
    game.Play(60, {ACTION_FIRE});
    game.SetHour(23);
    game.Draw();
    return true;
}

bool fuzz_PlaySpoiltMission(const FuzzInput& input) {
    return fuzz_WithGame([&] {
        fuzz_WriteFile("spoilt.pff", pff_Build(SpoilFiles(ByteReader(input.bytes))));
        pff_OpenCurrent("spoilt.pff");
        return Play();
    });
}

Bytes fuzz_SpoiltMissionSeed() {
    Bytes changes(8 * 100);
    uint32_t state = 1;
    for (uint8_t& byte : changes) byte = static_cast<uint8_t>((state = state * 1664525 + 1013904223) >> 24);
    return changes;
}
