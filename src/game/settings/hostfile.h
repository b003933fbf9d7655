// The file of "/HOST file": a game to be hosted at once. Lines as in "game.cfg", whose keys hold for this run only, and
// one or more lines `mission "name"`.
#pragma once
#include "game/settings/settings.h"
#include <string>
#include <utility>
#include <vector>

struct HostFile {
    std::vector<std::pair<std::string, std::string>> values;   // keys with their values, as they stand there
    std::vector<std::string> missions;                         // at least one
    GameSettings settings;                                     // the defaults, with those values
};

// Needs nothing but the disk. False: `problem` says in a few words why, never with a value in it.
bool host_ReadFile(const std::string& path, HostFile* file, std::string* problem);

void host_ApplyFile(const HostFile& file);   // over cfg_Settings, once they have been loaded
