// Spoilt saved games are loaded, and played on. The reader checks much; what it lets through must do no harm later.
//
// The input is a list of changes to a good save, 8 bytes each: the section, the place in it (32 bits), the value (an
// index into the table below), two that are not used. The first byte of all chooses the mission.
#include "fuzz/readers.h"
#include "game/actions/actions.h"
#include "missions/save/format.h"
#include "missions/save/save.h"
#include "support/game.h"

static constexpr uint32_t WORDS[] = {0, 1, 2, 5, 64, 0xFF, 0xFFFF, 0x10000, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
static constexpr const char* MISSIONS[] = {"tarn1.bms", "proving.bms", "tarn3.bms"};

static void Spoil(Bytes* save, ByteReader changes) {
    for (int i = 0; i < 400 && changes.Left() >= 8; ++i) {
        size_t section = changes.U8() % SAVE_SECTIONS;
        ByteReader entry(*save);
        entry.Seek(SAVE_ENTRIES_AT + section * SAVE_ENTRY_SIZE);
        uint32_t offset = entry.U32(), bytes = entry.U32() * entry.U32();
        uint32_t place = changes.U32(), value = WORDS[changes.U8() % std::size(WORDS)];
        changes.Skip(2);
        constexpr uint32_t WHAT = 0, WHERE = 8;   // the words of an object's record without which it is refused
        uint32_t word = place % SAVED_OBJECT_SIZE / 4;
        bool refused = section == SAVED_TRIGGERS || section == SAVED_ACTIONS ||
                       (section <= SAVED_MARKERS && (word == WHAT || word == WHERE));
        if (bytes < 4 || refused) continue;
        for (size_t byte = 0; byte < 4; ++byte)
            (*save)[offset + place / 4 % (bytes / 4) * 4 + byte] = static_cast<uint8_t>(value >> 8 * byte);
    }
}

bool fuzz_SavedGame(const FuzzInput& input) {
    static Bytes good;
    ByteReader changes(input.bytes);
    const char* mission = MISSIONS[changes.U8() % std::size(MISSIONS)];
    auto save = [](PlayedGame& game) {
        game.EndTruce();
        game.Play(40);
        good = save_BuildGame("", 1);
        game.Restart();
        return true;
    };
    auto load = [&changes](PlayedGame& game) {
        Bytes spoilt = good;
        Spoil(&spoilt, changes);
        save_Seal(spoilt);
        bool loaded = !save_RestoreGame(spoilt);
        game.Play(100, {ACTION_FORWARD, ACTION_FIRE});
        return loaded;
    };
    return fuzz_InGame(mission, load, save);
}

Bytes fuzz_SavedGameSeed(uint32_t dice) {
    Bytes changes(1 + 8 * 40);
    for (uint8_t& byte : changes) byte = static_cast<uint8_t>((dice = dice * 1664525 + 1013904223) >> 24);
    return changes;
}
