// The row of the mission scripts: lines that make some sense, and the host's messages to clients, in a running mission.
//
// Commands: | 0 to 127: words of a line, 1 | each word's number, 2 |
//           | from 128 on | keyword, 1 | arguments, 12 |
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/wac.h"
#include "net/messages/mission.h"
#include "support/game.h"
#include "world/objects/rules.h"
#include <random>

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

static bool Play(ByteReader commands) {
    PlayedGame game("island.bms", 0, 0);
    for (int i = 0; i < COMMANDS_MOST && commands.Left() && game.ok; ++i) {
        size_t command = commands.U8();
        command < 128 ? RunLine(&commands, command) : Receive(&commands);
        game.Play(2);
    }
    return game.ok;
}

bool fuzz_Scripts(const FuzzInput& input) {
    return fuzz_WithGame([&] { return Play(ByteReader(input.bytes)); });
}

// Every keyword in turn, with arguments that mostly name something; every other command is a message.
Bytes fuzz_ScriptsSeed(uint32_t dice) {
    std::mt19937 random(dice);
    auto values = static_cast<uint32_t>(Words().size() - wac_Keywords().size());
    ByteWriter commands;
    for (uint32_t i = 0; i < COMMANDS_MOST; ++i) {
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
