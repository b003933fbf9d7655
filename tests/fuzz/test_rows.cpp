// The fuzzer's rows accept their seeds and some damage, so that a run starts from what works.
#include "fuzz/readers.h"
#include "support/support.h"
#include <gtest/gtest.h>
#include <random>

// A row that refuses its own seeds tries nothing behind the reader's first check.
TEST(Fuzzer, EveryRowHasSeedsAndAcceptsThem) {
    ProblemLog problems;
    fuzz_SetUp();
    for (const FuzzRow& row : fuzz_Rows()) {
        std::vector<PffFile> seeds = fuzz_Seeds(row);
        ASSERT_FALSE(seeds.empty()) << row.name;
        EXPECT_TRUE(fuzz_Run(row, seeds.front().data)) << row.name << " refuses " << seeds.front().name;
    }
}

TEST(Fuzzer, RandomBodiesHarmNoHandlerInAnySituation) {
    constexpr uint32_t SITUATIONS = 8;
    ProblemLog problems;
    fuzz_SetUp();
    for (uint32_t n = 0; n < SITUATIONS; ++n) {
        uint32_t dice = n << 3 | n;   // each with another join state of the sender
        for (auto read : {fuzz_Requests, fuzz_Messages}) EXPECT_TRUE(read({fuzz_HandlerSeed(dice), ""})) << dice;
    }
}

TEST(Fuzzer, RandomScriptsHarmNoMission) {
    constexpr uint32_t SCRIPTS = 4;
    ProblemLog problems;
    fuzz_SetUp();
    for (uint32_t dice = 1; dice <= SCRIPTS; ++dice) EXPECT_TRUE(fuzz_Scripts({fuzz_ScriptsSeed(dice), ""})) << dice;
}

TEST(Fuzzer, DamagedStatementsHarmNoMatch) {
    constexpr uint32_t MESSAGES = 12;
    ProblemLog problems;
    fuzz_SetUp();
    Bytes sound = fuzz_LobbyStatementsSeed();
    for (uint32_t dice = 1; dice <= MESSAGES; ++dice) {
        std::mt19937 random(dice);
        Bytes damaged = sound;
        damaged[0] = static_cast<uint8_t>(dice);   // in each state
        for (uint32_t n = 0; n < dice / 2; ++n) damaged[1 + random() % (damaged.size() - 1)] ^= 1 << random() % 8;
        EXPECT_TRUE(fuzz_LobbyStatements({damaged, ""})) << dice;
    }
}

// Refused or loaded, the mission goes on.
TEST(Fuzzer, SpoiltSavesHarmNoMission) {
    constexpr uint32_t SAVES = 4;
    ProblemLog problems;
    fuzz_SetUp();
    int loaded = 0;
    for (uint32_t dice = 1; dice <= SAVES; ++dice) loaded += fuzz_SavedGame({fuzz_SavedGameSeed(dice), ""});
    EXPECT_GT(loaded, 0);
}

TEST(Fuzzer, DamagedWorldsHarmNoGuest) {
    constexpr uint32_t WORLDS = 24;
    ProblemLog problems;
    fuzz_SetUp();
    Bytes sound = fuzz_WorldTablesSeed();
    for (uint32_t dice = 1; dice <= WORLDS; ++dice) {
        std::mt19937 random(dice);
        Bytes world = sound;
        for (uint32_t n = 0; n < 2 * dice; ++n) world[random() % world.size()] = static_cast<uint8_t>(random());
        fuzz_WorldTables({world, ""});
    }
}
