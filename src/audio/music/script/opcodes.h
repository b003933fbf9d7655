// The instructions of music scripts, for the machine and the content's assembler.
// T is the top of the data stack, S the value below it. True is -1. Codes that are not named do nothing.
#pragma once
#include <cstdint>

inline constexpr uint32_t MUSIC_SCRIPT_MAGIC = 0x30524353;   // "SCR0"

enum MusicOpcode : uint8_t {
    OP_NOTHING = 0,
    OP_PUSH_BYTE = 1,
    OP_PUSH_WORD = 2,
    OP_GET_GLOBAL = 3,   // a byte offset follows
    OP_GET_LOCAL = 4,
    OP_GLOBAL_ADDRESS = 5,   // a byte offset and a spare byte
    OP_LOCAL_ADDRESS = 6,
    OP_CONSTANT_ADDRESS = 7,   // its number
    OP_PUT_GLOBAL = 8,
    OP_PUT_LOCAL = 9,
    OP_COPY_TO_GLOBAL = 10,   // a byte offset and a count of bytes; from the address T
    OP_COPY_TO_LOCAL = 11,
    OP_CONTEXT_ADDRESS = 12,
    OP_EMPTY_STACK = 15,
    OP_ADD = 16,
    OP_SUBTRACT,
    OP_MULTIPLY,
    OP_DIVIDE,
    OP_REMAINDER,
    OP_BOTH,
    OP_EITHER,
    OP_AND,
    OP_OR,
    OP_XOR,
    OP_NEGATE = 26,
    OP_INVERT,
    OP_SHIFT_LEFT,
    OP_SHIFT_RIGHT,
    OP_NOT = 30,
    OP_EQUAL = 32,
    OP_UNEQUAL,
    OP_AT_LEAST,
    OP_AT_MOST,
    OP_GREATER,
    OP_LESS,
    OP_RAISE_GLOBAL = 40,   // of one byte, at the offset that follows
    OP_LOWER_GLOBAL,
    OP_RAISE_LOCAL,
    OP_LOWER_LOCAL,
    OP_JUMP = 48,   // a word: the offset from the code's start
    OP_JUMP_IF_ZERO,
    OP_JUMP_UNLESS_ZERO,
    OP_HOST_FUNCTION = 51,
    OP_CALL = 52,     // a word: the offset from the script's record
    OP_CHOOSE = 53,   // entries, a spare byte, bytes an entry, bytes of it all; then the entries. Runs entry T
    OP_ARGUMENTS = 56,
    OP_RETURN = 57,
    OP_YIELD = 58,
    OP_CUE = 59,
    OP_SEGMENT_WIDE = 61,   // 16 bits
    OP_SEGMENT = 62,
    OP_DEFAULT_CUE = 63,
    OP_IMPORT = 64,
};
