// What the scripts' compiler, interpreter and keywords share: the compiled program, what it remembers between two runs,
// and the values of the run that is under way.
//
// A program is an array of 32-bit words that is run from the first to PROGRAM_END. An instruction has its opcode in
// bits 24 to 29 and an operand below; a jump's is the index of the word that runs next. References follow it, one for
// each argument of a keyword.
#pragma once
#include "world/objects/dcb/dcb.h"
#include <array>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint32_t PROGRAM_END = 0x7A7A7A7A;
inline constexpr size_t PROGRAM_WORDS = 4584;   // a source that is longer ends here

enum WacOpcode : uint32_t {
    OP_CALL = 0,   // its value replaces the accumulator; with an operator's number, 15 to 28, it joins it
    OP_IF = 1,     // its operand is the IF's number
    OP_THEN = 2,
    OP_JUMP = 3,
    OP_DOSEQ = 4,   // the next word: number of the block << 16 | its branches
    OP_DORND = 5,
    OP_NEXT = 6,       // the next word: number of the block
    OP_OPERATOR = 7,   // joins what the matching push has saved with the accumulator
    OP_STORE = 8,
    OP_LOOP_STEP = 9,
    OP_LOOP = 10,   // its operand is the group's number
    OP_ENTER = 11,
    OP_LEAVE = 12,
};
inline constexpr uint32_t WORD_PUSH = 1u << 30, WORD_NOT = 1u << 31;   // of calls
inline constexpr uint32_t OPERATOR_NOT = 1u << 7;                      // in the operand of OP_OPERATOR

enum WacOperator : uint32_t {
    JOIN_NONE = 0,
    JOIN_AND = 15,
    JOIN_OR,
    JOIN_ADD,
    JOIN_SUBTRACT,
    JOIN_MULTIPLY,
    JOIN_DIVIDE,
    JOIN_REMAINDER,
    JOIN_POWER,
    JOIN_EQUAL,
    JOIN_NOT_EQUAL,
    JOIN_LESS,
    JOIN_GREATER,
    JOIN_AT_MOST,
    JOIN_AT_LEAST,
};

// A reference: which store in the top byte, the place in it below.
enum WacStore : uint32_t {
    STORE_DUMMY,   // 0, in place of what cannot be read
    STORE_NUMBER,
    STORE_TEXT,
    STORE_V,
    STORE_G,
    STORE_DECLARED,
    STORE_SYSTEM,
    STORE_MUSIC,
    STORE_FIRED,   // of a named IF
};
constexpr uint32_t wac_MakeReference(WacStore store, size_t place) {
    return store << 24 | static_cast<uint32_t>(place);
}
inline constexpr uint32_t NO_TEXT = wac_MakeReference(STORE_TEXT, 0xFFFFFF);

inline constexpr int WAC_VARIABLES = 256;
inline constexpr int WAC_IFS = 1024, WAC_DOS = 1024;
inline constexpr int WAC_SQUAD_EVENTS = 4;

// Saved games keep it.
struct WacState {
    std::array<int32_t, WAC_VARIABLES> v = {}, declared = {}, g = {};
    std::array<int32_t, WAC_IFS> last_fire = {};   // the run in which it fired
    std::array<int32_t, WAC_IFS> fired = {};
    std::array<uint8_t, WAC_IFS> held = {};      // its condition did when it was last reached
    std::array<uint8_t, WAC_DOS> do_next = {};   // the branch that DOSEQ runs next
    std::array<uint8_t, WAC_DOS> do_left = {};   // NEXTs to pass before the branch that runs
    uint32_t random = 0;
    struct SquadEvent {
        int32_t key = 0, object = 0, who = 0;
        int32_t life = 0;   // in runs; 0: none
    };
    std::array<SquadEvent, WAC_SQUAD_EVENTS> squad_events;
    int32_t divider = 0;   // ticks since the last run
    int32_t ticks = 0;     // finished runs
};
extern WacState wac_State;

struct WacIf {
    uint8_t level = 0;   // how deep its block lies
    std::string name;    // empty: it has none
};
struct WacVariable {
    std::string name;
    int type = 0;   // WacType: a value or a cheat
};

struct WacProgram {
    std::vector<uint32_t> words;
    std::vector<WacIf> ifs;
    size_t dos = 0;
    std::vector<WacVariable> variables;   // their values are WacState::declared
    std::vector<int32_t> numbers = {0};
    std::string texts;   // each with a NUL
    std::vector<const char*>
        translations;   // localized texts by their number, from 1; they live as long as the mission
    int include_depth = 0;
    std::string error;   // the first one of a compilation
};
extern WacProgram wac_Program;

// --- Groups

enum WacBuiltInGroup {
    GROUP_EMPTY,
    GROUP_HUMANS,
    GROUP_BLUE_PLAYERS,
    GROUP_RED_PLAYERS,
    GROUP_AI,
    GROUP_BLUE_AI,
    GROUP_RED_AI,
    GROUPS_BUILT_IN
};
struct WacGroup {
    std::string name;
    std::vector<DcbHandle> members;
};
extern std::vector<WacGroup> wac_Groups;
const WacGroup& wac_GetGroup(int32_t number);   // the empty one for an unknown number

// --- A run

// The values that system variables name and nobody else keeps.
struct WacValues {
    int32_t accumulator = 0;
    uint32_t current_if = 0;
    int32_t item = DCB_NONE;   // the member whose turn it is in a loop, else the local player
    int32_t game_over = 0, won = 0, lost = 0;
    int32_t clock = 0;   // minutes
    int32_t health = 0, mana = 0;
    int32_t humans = 0;
    int32_t wind = 0;   // km/h
    int32_t random = 0;
    int32_t squad_object = 0, squad_who = 0;
    int squad_event = -1;       // the one that "squadevent" has matched last
    int32_t colour_ticks = 0;   // "colorfade"
    int32_t wave_end = 0;       // world tick at which the last "wave" is over
    bool paused = false;        // by its author; the console's lines run all the same
};
extern WacValues wac_Values;

int32_t* wac_Cell(uint32_t reference);                    // null for a text
std::string_view wac_Text(uint32_t reference);            // empty for anything else
uint32_t wac_Random();                                    // one draw of the scripts' own generator, 16 bits
int32_t wac_RandomBelow(uint32_t drawn, int32_t count);   // 0 to count

void wac_Run(size_t first);   // from that word on; nothing on a client
