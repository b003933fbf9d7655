// The rows of the mission scripts: a mission's own file; and lines that make some sense, and the host's messages to
// clients, in a running mission.
//
// Its commands: | 0 to 127: words of a line, 1 | each word's number, 2 |
//           | from 128 on | keyword, 1 | arguments, 12 |
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "game/game.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "net/messages/mission.h"
#include "support/game.h"
#include "world/objects/rules.h"
#include <random>
#include <utility>

static constexpr int COMMANDS_MOST = 120;
static constexpr size_t ARGUMENT_BYTES = 12;

static const std::vector<std::string>& Words() {
    static const std::vector<std::string> words = [] {
        std::vector<std::string> all = {
            "IF",      "THEN",    "ENTER",    "LEAVE",   "ELSE",       "ELSEIF",     "END",       "DOSEQ",
            "DORND",   "NEXT",    "PLOOP",    "GLOOP",   "VAR",        "CHEAT",      "RUN",       "[",
            "]",       "(",       ")",        "=",       "AND",        "OR",         "NOT",       "+",
            "-",       "*",       "/",        "%",       "^",          "==",         "<",         ">=",
            "0",       "1",       "-1",       "5",       "100",        "2147483647", "1:30",      "10M",
            "V1",      "V255",    "V256",     "G1",      "M1",         "M99999",     "Player",    "Item",
            "SSN_1",   "SSN_10",  "SSN_12",   "SSN_100", "SSN_150",    "SSN_200",    "SSN_999",   "humans",
            "G_ai",    "HITTONE", "frag",     "idle",    "happy",      "\"a text\"", "\"x.wav\"", "\"\"",
            "once",    "result",  "seatbelt", "wind",    "breathtime", "fallmps",    "night",     "accuracyspread",
            "autogain"};
        for (const WacKeyword& keyword : wac_Keywords()) all.push_back(keyword.name);
        return all;
    }();
    return words;
}

static void RunLine(ByteReader* input, size_t length) {
    std::string line;
    while (length-- && input->Left()) line += Words()[input->U16() % Words().size()] + " ";
    wac_ConsoleCommand(line);
}

static void Receive(ByteReader* input) {
    ScriptMessage message{input->U8(), {}};
    std::span<const uint8_t> arguments = input->Take(std::min(ARGUMENT_BYTES, input->Left()));
    message.arguments.assign(arguments.begin(), arguments.end());
    game_Rules.host = false;
    wac_ExecRemote(message);
    game_Rules.host = true;
}

static bool Play(PlayedGame& game, ByteReader commands) {
    for (int i = 0; i < COMMANDS_MOST && commands.Left(); ++i) {
        size_t command = commands.U8();
        command < 128 ? RunLine(&commands, command) : Receive(&commands);
        game.Play(2);
    }
    return true;
}

bool fuzz_Scripts(const FuzzInput& input) {
    return fuzz_InGame("island.bms", [&](PlayedGame& game) { return Play(game, ByteReader(input.bytes)); });
}

// Every keyword in turn, with arguments that mostly name something; every other command is a message.
static Bytes MakeCommands(uint32_t dice, uint32_t first, uint32_t count) {
    std::mt19937 random(dice);
    auto values = static_cast<uint32_t>(Words().size() - wac_Keywords().size());
    ByteWriter commands;
    for (uint32_t i = first; i < first + count; ++i) {
        if (i % 2) {
            commands.U8(128);
            commands.U8(i * 4 / 3);
            for (size_t k = 0; k < ARGUMENT_BYTES; ++k) commands.U8(random() % 2 ? random() % 256 : random() % 3);
            continue;
        }
        static constexpr uint32_t CALLS = 6, ARGUMENTS = 3, FIRST_VALUE = 32;
        commands.U8(CALLS * (1 + ARGUMENTS));
        for (uint32_t call = 0; call < CALLS; ++call) {
            commands.U16(values + (i * CALLS / 2 + call) % static_cast<uint32_t>(wac_Keywords().size()));
            for (uint32_t k = 0; k < ARGUMENTS; ++k) commands.U16(FIRST_VALUE + random() % (values - FIRST_VALUE));
        }
    }
    return commands.Release();
}

Bytes fuzz_ScriptsSeed(uint32_t dice) { return MakeCommands(dice, 0, COMMANDS_MOST); }

Bytes fuzz_ScriptsPiece(uint32_t number) {
    static constexpr uint32_t COMMANDS = 2;
    return number * COMMANDS < COMMANDS_MOST ? MakeCommands(number, number * COMMANDS, COMMANDS) : Bytes();
}

// Without a mission there is nobody whom it could name, which leaves the compiler and the running program.
bool fuzz_ScriptFile(const FuzzInput& input) {
    static constexpr int RUNS = 3;
    GameRules before = std::exchange(game_Rules, {.host = true});
    wac_ResetProgram();
    wac_CompileFile(input.file);
    bool compiled = !wac_Program.words.empty();
    game_Start.missionFile = input.file;
    wac_LoadScripts();
    for (int i = 0; i < RUNS * TICKS_PER_SECOND; ++i) wac_Tick();
    wac_Reset();
    game_Start.missionFile.clear();
    game_Rules = before;
    return compiled;
}
