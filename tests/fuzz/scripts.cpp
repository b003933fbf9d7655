// The rows of the mission scripts: a mission's own file; and lines that make some sense, and the host's messages to
// clients, in a running mission.
//
// Its commands: | 0 to 127: words of a line, 1 | each word's number, 2 |
//           | from 128 on | keyword, 1 | arguments, 12 |
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "game/game.h"
#include "game/role.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "net/messages/mission.h"
#include "support/game.h"
#include <algorithm>
#include <random>
#include <utility>

static constexpr int COMMANDS_MOST = 120;
// A command byte below 128 is a line's word count, so 127 is the longest line the format can
// carry; one word more would turn the byte into a message.
static constexpr size_t ARGUMENT_BYTES = 12, LINE_WORDS = 127;

// The place of a word is its number in the input, so the order matters: 32 words of syntax and
// operators, then 41 values from "0" at 32 to "autogain" at 72, then the keywords. A new value
// belongs behind ">=" and a new operator before "0", together with a change of FIRST_VALUE.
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

// The remainder turns every 16-bit number into a word, so no input is wasted on unknown ones. A
// line whose numbers run out early is still run with the words it has.
static void RunLine(ByteReader* input, size_t length) {
    std::string line;
    while (length-- && input->Left()) line += Words()[input->U16() % Words().size()] + " ";
    wac_ConsoleCommand(line);
}

static void Receive(ByteReader* input) {
    ScriptMessage message{input->U8(), {}};
    // Near the end of the input the message simply gets fewer arguments, down to none, which tries
    // the handlers with short bodies too.
    std::span<const uint8_t> arguments = input->Take(std::min(ARGUMENT_BYTES, input->Left()));
    message.arguments.assign(arguments.begin(), arguments.end());
    // These are messages for clients, so the game is a client just while one runs. It must be host
    // again before Play lets the mission go on.
    game_Role.host = false;
    wac_ExecRemote(message);
    game_Role.host = true;
}

// The limit on commands keeps a long input from playing for minutes. Both kinds of command read on
// from the same reader, and the mission runs for a moment after each, so that what a command
// started gets its turn. Nothing here counts as a refusal, hence the constant result.
static bool Play(PlayedGame& game, ByteReader commands) {
    for (int i = 0; i < COMMANDS_MOST && commands.Left(); ++i) {
        size_t command = commands.U8();
        // Every byte from 128 up means a message; its lower bits are not used.
        command < 128 ? RunLine(&commands, command) : Receive(&commands);
        game.Play(2);
    }
    return true;
}

bool fuzz_Scripts(const FuzzInput& input) {
    return fuzz_InGame("island.bms", [&](PlayedGame& game) { return Play(game, ByteReader(input.bytes)); });
}

static constexpr size_t FIRST_VALUE = 32;   // of Words(); the keywords come behind the values
// The number of the first keyword, which holds only while Words() appends all keywords last. With
// 73 fixed words it is 73, so the values are 32 to 72.
static size_t ValuesEnd() { return Words().size() - wac_Keywords().size(); }

// A script as its author would write it, and then with slips of the pen: words that are missing, doubled or others.
class Slips {
public:
    // The dice are the whole state: the same number writes the same script again.
    explicit Slips(uint32_t dice) : random_(dice) {}
    std::vector<size_t> Write() {
        // The bound is thrown anew on each pass: 0 always passes, 1 needs a throw of 1 or 2, 2
        // needs a 2, and 3 never passes. That makes one to three statements.
        for (size_t i = 0; i <= Below(3); ++i) Statement(/*depth=*/0);
        // Slips may erase the last word, and Slip() cannot choose a place among none, so the loop
        // also ends on an empty script.
        for (size_t slips = Below(4); slips-- && !words_.empty();) Slip();
        // The words move out to the caller, so an object writes one script.
        return std::move(words_);
    }

private:
    // The count must not be 0, as it is the divisor.
    size_t Below(size_t count) { return random_() % count; }
    // The word must stand in Words(). One that doesn't would get the number Words().size(), which
    // RunLine's remainder turns into word 0, "IF".
    void Say(std::string_view word) {
        words_.push_back(static_cast<size_t>(std::ranges::find(Words(), word) - Words().begin()));
    }
    void Value() { words_.push_back(FIRST_VALUE + Below(ValuesEnd() - FIRST_VALUE)); }
    // A keyword gets exactly as many values as it declares, so a wrong count comes only from a
    // later slip.
    void Call() {
        size_t keyword = Below(wac_Keywords().size());
        words_.push_back(ValuesEnd() + keyword);
        for (int i = 0; i < wac_Keywords()[keyword].Count(); ++i) Value();
    }
    // One to three terms with an operator between each two. Brackets open only below depth 4,
    // which ends the recursion; the depth goes on from that of the statement around it.
    void Expression(int depth) {
        static constexpr const char* OPERATORS[] = {"AND", "OR", "+", "-", "*", "/", "%", "^", "==", "<", ">="};
        for (size_t terms = 1 + Below(3); terms; --terms) {
            if (Below(6) == 0) Say("NOT");
            bool nested = depth < 4 && Below(3) == 0;
            if (nested) {
                Say("(");
                Expression(depth + 1);
                Say(")");
            } else {
                Below(2) ? Value() : Call();
            }
            if (terms > 1) Say(OPERATORS[Below(std::size(OPERATORS))]);
        }
    }
    void Block(int depth, const char* next) {
        Statement(depth + 1);
        if (Below(2)) {
            Say(next);
            Statement(depth + 1);
        }
        Say("END");
    }
    // From depth 3 on only the kinds 0 to 2 are left, calls and assignments, which hold no further
    // statement; without that limit the nesting would have no sure end.
    void Statement(int depth) {
        size_t kind = Below(depth < 3 ? 6 : 3);
        if (kind == 0) {
            Call();
        } else if (kind < 3) {
            Say(Below(2) ? "V1" : "G1");
            Say("=");
            Expression(depth);
        } else if (kind == 3) {
            Say(Below(2) ? "DOSEQ" : "DORND");
            Block(depth, "NEXT");
        } else if (kind == 4) {
            Say("PLOOP");
            Statement(depth + 1);
            Say("END");
        } else {
            Say("IF");
            Expression(depth);
            Say(Below(2) ? "THEN" : "ENTER");
            Block(depth, "ELSE");
        }
    }
    // Half of the slips drop a word, a quarter repeat some word of the script at another place,
    // and a quarter put any word there. The vector's insert copes with a value that lies in the
    // vector itself.
    void Slip() {
        auto at = words_.begin() + static_cast<ptrdiff_t>(Below(words_.size()));
        size_t kind = Below(4);
        if (kind < 2)
            words_.erase(at);
        else if (kind == 2)
            words_.insert(at, words_[Below(words_.size())]);
        else
            *at = Below(Words().size());
    }

    std::mt19937 random_;
    std::vector<size_t> words_;
};

// In turn a script with slips, a message, and every keyword with arguments that mostly name something.
static Bytes MakeCommands(uint32_t dice, uint32_t first, uint32_t count) {
    std::mt19937 random(dice);
    ByteWriter commands;
    auto line = [&commands](const std::vector<size_t>& words) {
        // Longer scripts are cut, or their length would read as a message.
        size_t length = std::min(words.size(), LINE_WORDS);
        commands.U8(static_cast<uint32_t>(length));
        for (size_t i = 0; i < length; ++i) commands.U16(static_cast<uint32_t>(words[i]));
    };
    for (uint32_t i = first; i < first + count; ++i) {
        if (i % 2) {
            commands.U8(128);
            // The messages' numbers spread out in uneven steps: commands 1, 3, 5 and 7 give 1, 4,
            // 6 and 9, and the last, 119, gives 158.
            commands.U8(i * 4 / 3);
            // About half of the bytes are 0, 1 or 2, which are likelier to name something that
            // exists than a byte from the full range.
            for (size_t k = 0; k < ARGUMENT_BYTES; ++k) commands.U8(random() % 2 ? random() % 256 : random() % 3);
        } else if (i % 4) {
            line(Slips(static_cast<uint32_t>(random())).Write());
        } else {
            static constexpr size_t CALLS = 6, ARGUMENTS = 3;
            std::vector<size_t> words;
            for (size_t call = 0; call < CALLS; ++call) {
                // Each such line takes the next six keywords: command 0 has 0 to 5, command 4 has
                // 6 to 11, and command 116 has 174 to 179, starting over behind the last keyword.
                words.push_back(ValuesEnd() + (i / 4 * CALLS + call) % wac_Keywords().size());
                for (size_t k = 0; k < ARGUMENTS; ++k)
                    words.push_back(FIRST_VALUE + random() % (ValuesEnd() - FIRST_VALUE));
            }
            line(words);
        }
    }
    return commands.Release();
}

Bytes fuzz_ScriptsSeed(uint32_t dice) { return MakeCommands(dice, 0, COMMANDS_MOST); }

// Piece n holds the commands 2n and 2n + 1, so piece 59 has 118 and 119, and from 60 on the pieces
// are empty. The number also serves as the dice.
Bytes fuzz_ScriptsPiece(uint32_t number) {
    static constexpr uint32_t COMMANDS = 2;
    return number * COMMANDS < COMMANDS_MOST ? MakeCommands(number, number * COMMANDS, COMMANDS) : Bytes();
}

// Without a mission there is nobody whom it could name, which leaves the compiler and the running program.
bool fuzz_ScriptFile(const FuzzInput& input) {
    static constexpr int RUNS = 3;
    GameRole before = std::exchange(game_Role, {.host = true});
    wac_InitGroups();   // as a mission's start, or the last file's values would count
    wac_CompileFile(input.file);
    // Noted before the scripts are loaded and reset, which may change the program. A file counts
    // as compiled when it left at least one word.
    bool compiled = !wac_Program.words.empty();
    game_Start.mission_file = input.file;
    wac_LoadScripts();
    for (int i = 0; i < RUNS * TICKS_PER_SECOND; ++i) wac_Tick();
    wac_Reset();
    game_Start.mission_file.clear();
    game_Role = before;
    return compiled;
}
