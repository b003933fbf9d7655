// The music script's debugger, for authors: the variables of the script that runs, and where it stands in its source.
// The debug page of the sound shows them as they are now. An open debugger follows every instruction, and shows them in
// lines of text or on a screen of characters that the caller owns.
// The game itself does not call Music_OpenDebugger and Music_CloseDebugger.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

struct MusicDebugView {
    std::string source;                   // the file's path; empty: no script runs, or it does not tell
    std::vector<std::string> variables;   // "NAME = VALUE"
    std::vector<std::string> listing;     // the lines of the source; none when it cannot be read
    int line = 0;                         // of them, from 1: what ran last. 0: nothing yet
};
const MusicDebugView& Music_GetDebugView();   // as it is now

enum MusicDebugMode { MUSIC_DEBUG_LIST = 1, MUSIC_DEBUG_SCREEN = 2 };

inline constexpr int DEBUG_COLUMNS = 80, DEBUG_ROWS = 25;
enum DebugColours : uint8_t { DEBUG_PLAIN = 7, DEBUG_INVERSE = 112 };

struct MusicDebugCell {
    uint8_t character = ' ';
    uint8_t colours = DEBUG_PLAIN;
};

struct MusicDebugWindow {
    // MUSIC_DEBUG_LIST
    std::vector<std::string> list;
    int selected = 0, top = 0;   // indexes into it
    std::string variables;

    // MUSIC_DEBUG_SCREEN
    MusicDebugCell cells[DEBUG_ROWS][DEBUG_COLUMNS];
    std::vector<int> marked_lines;   // from 1: the caller's breakpoints, shown in the margin
};

// On the running script; the callback gets the line that runs next. False: the script has no debug record, or its
// listing cannot be read; the screen then says so.
bool Music_OpenDebugger(void (*callback)(int line), int mode, MusicDebugWindow* window);
void Music_CloseDebugger();
