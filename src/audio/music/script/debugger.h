// The music script's debugger, for authors: the variables of the script that runs, and where it stands in its source.
// The debug page of the sound shows it.
#pragma once
#include <string>
#include <vector>

struct MusicDebugView {
    std::string source;                   // the file's path; empty: no script runs, or it does not tell
    std::vector<std::string> variables;   // "NAME = VALUE"
    std::vector<std::string> listing;     // the lines of the source; none when it cannot be read
    int line = 0;                         // of them, from 1: what ran last. 0: nothing yet
};
const MusicDebugView& Music_GetDebugView();   // as it is now
