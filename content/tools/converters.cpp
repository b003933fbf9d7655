// The table of converters: which kind of source goes to which.
#include "maker.h"
#include <algorithm>
#include <set>

static void make_Copy(const MakeSource& source, MakeContent* content) {
    content->Add(source, source.file.filename().string(), make_Read(source));
}

// An animation map may begin with "like OTHER.adm": it has the other's lines for each state that it does not name.
static void make_AnimationMap(const MakeSource& source, MakeContent* content) {
    std::vector<std::string> lines = make_ReadLines(source);
    auto state = [](const std::string& line) { return line.substr(0, line.find_first_of(" \t")); };
    auto like = std::find_if(lines.begin(), lines.end(), [&](auto& line) { return state(line) == "like"; });
    if (like != lines.end()) {
        std::string other = like->substr(like->find_last_of(' ') + 1);
        lines.erase(like);
        std::set<std::string> named;
        for (const std::string& line : lines) named.insert(state(line));
        for (const std::string& line : make_ReadLines({"animations/" + other, source.file.parent_path() / other}))
            if (!named.count(state(line))) lines.push_back(line);
    }
    content->Add(source, source.file.filename().string(), make_WindowsText(lines));
}

const std::vector<ConverterRow> CONVERTERS = {
    {"text/*.txt", make_StringTable},
    {"fonts/fonts.txt", make_Kept<make_Fonts>},
    {"terrain/*.map.png", [](const MakeSource&, MakeContent*) {}},   // read with its island
    {"menus/*.png", make_Copy},                                      // the menus read PNG themselves
    {"menus/*.video", make_Kept<make_Videos>},
    {"*.png", make_Kept<make_Picture>},
    {"charattr.def", make_Config},
    {"*.fx", make_Effect},
    {"terrain/*.island", make_Kept<make_Island>},
    {"world/*.npj", make_Mission},
    {"world/*/", make_MissionFolder},
    {"world/*.scenery", [](const MakeSource&, MakeContent*) {}},   // these six are read with their mission
    {"world/*.loadout", [](const MakeSource&, MakeContent*) {}},
    {"world/*.games", [](const MakeSource&, MakeContent*) {}},
    {"world/*.plan", [](const MakeSource&, MakeContent*) {}},
    {"world/*.talk", [](const MakeSource&, MakeContent*) {}},
    {"world/*.wac", [](const MakeSource&, MakeContent*) {}},
    {"models/*.model", make_Kept<make_Models>},
    {"textures/", make_Kept<make_Textures>},
    {"faces/*.face", make_Faces},
    {"terrain/nature.txt", make_Nature},
    {"animations/*.motion", make_Animations},
    {"animations/*.adm", make_AnimationMap},
    {"animations/*.gun", make_GunAnimations},
    {"sounds/*/", make_Kept<make_SoundBank>},
    {"music/*.music", make_Kept<make_Music>},
    {"music/*.cues", [](const MakeSource&, MakeContent*) {}},   // read with its music, and so are the instruments
    {"music/*.instruments", [](const MakeSource&, MakeContent*) {}},
};
