// Expansions: further game data, each in a folder "expansion/NAME" with the archive "NAME.pff", whose files win over
// the game's own. "info.txt" has its name as players read it on the first line, and below that what it brings.
// One is active, or none; the setting "expansion" keeps the choice.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct Expansion {
    std::string folder, name, description;
};
std::vector<Expansion> exp_List();   // those that are installed, in order of their folders

// Opens the archives of the game and of the chosen expansion, in place of those that were open. False: the game's own
// is missing or damaged. An expansion that cannot be opened is given up with one line in the log.
bool exp_OpenArchives();
void exp_Choose(std::string_view folder);   // or ""; takes effect when the archives are opened anew
