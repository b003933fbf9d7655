// The music script's debugger: before every instruction it shows the line of the script's listing and its variables,
// in lines of text or on a screen of characters that the caller owns. The game never opens it; it is for authors.
// The game itself does not call Music_OpenDebugger and Music_CloseDebugger.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

enum MusicDebugMode { MUSIC_DEBUG_LIST = 1, MUSIC_DEBUG_SCREEN = 2 };

inline constexpr int DEBUG_COLUMNS = 80, DEBUG_ROWS = 25;
enum DebugColours : uint8_t { DEBUG_PLAIN = 7, DEBUG_INVERSE = 112 };

struct MusicDebugCell {
    uint8_t character = ' ';
    uint8_t colours = DEBUG_PLAIN;
};

// Lines count from 1.
struct MusicDebugWindow {
    // MUSIC_DEBUG_LIST
    std::vector<std::string> list;
    int selected = 0, top = 0;   // indexes into it
    std::string variables;

    // MUSIC_DEBUG_SCREEN
    MusicDebugCell cells[DEBUG_ROWS][DEBUG_COLUMNS];
    std::vector<int> marked_lines;   // the caller's breakpoints, shown in the margin
};

// On the running script. False: it has no debug record, or its listing cannot be read; the screen then says so.
bool Music_OpenDebugger(void (*callback)(int line), int mode, MusicDebugWindow* window);
void Music_CloseDebugger();
