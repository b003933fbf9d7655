// The assembler of music scripts. It makes a file with one script, "music", and a debug record for its source.
// A line may hold several instructions; ";" begins a comment.
//
//     word near 5              names a global word; there are 32, and the game writes 1 to 12
//     cue calm                 an entry point; the first is where the script begins
//     handler                  where events come in, with the event and a 0 on the stack
//     again:                   a label
//     12   near   put near     pushes a number, pushes a word, pops into a word
//     address near             pushes its address
//     + - * / % and or not == != >= <= > <      and "drop", which empties the stack
//     jump L   if L   unless L                  the last two pop
//     call L   return   yield   goto CUE
//     play SEGMENT             ends the step; the next one runs when the segment has been read
//     choose 3 A B C           pops 0, 1 or 2 and plays that segment
//     choose 3 from A          the same with A and the two after it in the bank
//     import GGRnd             calls an operation of the streamer
//     byte 40                  any instruction or operand, by its code
#pragma once
#include "core/bytes/bytes.h"

struct AssemblyFault {   // thrown
    int line;
    std::string what;
};

// `listing` is the path under which the debugger looks for the source.
Bytes make_MusicScript(std::string_view source, const std::vector<std::string>& segments, std::string_view listing);
