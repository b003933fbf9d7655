// The maker of the starter content: turns the readable sources of content/ into the game's formats and packs them
// into one archive. The build runs it: makecontent content OUTPUT_FOLDER writes OUTPUT_FOLDER/tarnwatch.pff.
//
// Every file of content/ goes to the converter whose row in converters.cpp fits its path; a row can also take a
// whole folder. What no row takes is packed as it is, text definitions with CR LF line ends. The game finds files
// by their bare names, so a name (at most 19 characters) stands only once in all of content/.
//
// A folder expansion/NAME has sources of the same kinds, in the same folders. They make expansion/NAME/NAME.pff, whose
// files may have the names of the game's own, and win over them; its info.txt lies beside the archive.
//
// To add a converter: write it in a file of its own in this folder, declare it at the end of this header and give it
// a row in converters.cpp. It reads its source, calls content->Add for each file that it makes, and calls make_Fail
// for a wrong source, which prints one line "file:line: what" and fails the build.
#pragma once
#include "core/bytes/bytes.h"
#include "core/text/names.h"
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct MakeSource {
    std::string path;             // below content/, with "/": "text/gametext.txt", or "models/truck" for a folder
    std::filesystem::path file;   // where it lies
    std::string Stem() const { return file.stem().string(); }
    bool IsFolder() const { return std::filesystem::is_directory(file); }
};

class MakeContent {
public:
    void Add(const MakeSource& source, std::string_view name, Bytes data);
    void Take(MakeContent&& made);   // what is packed and what lies beside it

    struct File {
        std::string source;
        Bytes data;
    };
    using Files = std::map<std::string, File, NameOrder>;   // by name
    Files files;
    std::map<std::string, Files> expansions;      // by folder
    std::map<std::string, std::string> reports;   // for authors: written beside the archive, by name
    std::map<std::string, Bytes> beside;          // what the game streams from disk, and so is not packed
    std::filesystem::path folder;                 // where all of it goes
};

using Converter = void (*)(const MakeSource& source, MakeContent* content);
struct ConverterRow {
    const char* pattern;   // "text/*.txt", "*.fx" (in any folder); "models/*/" takes each folder in models/ whole
    Converter convert;
};
extern const std::vector<ConverterRow> CONVERTERS;

// For converters that take long and look at nothing but sources: a result is kept while these are the same (kept.cpp).
void make_OrKeep(const MakeSource& source, MakeContent* content, Converter convert);
template <Converter CONVERT> void make_Kept(const MakeSource& source, MakeContent* content) {
    make_OrKeep(source, content, CONVERT);
}
void make_NoteRead(const MakeSource& source, const Bytes& data);   // make_Read does

// Line 0: the source as a whole is wrong.
[[noreturn, gnu::format(printf, 3, 4)]] void make_Fail(const MakeSource& source, int line, const char* format, ...);

Bytes make_Read(const MakeSource& source);                                // the file, whole
std::vector<std::string> make_ReadLines(const MakeSource& source);        // UTF-8, handed on in the game's code page
MakeSource make_Below(const MakeSource& folder, std::string_view name);   // a file in a folder's source
MakeSource make_InWorld(const MakeSource& source, const std::string& name);   // content/world/NAME, from anywhere
Bytes make_WindowsText(const std::vector<std::string>& lines);                // joined with CR LF

// For what only the game's own loaders can read: opens an archive of the files that are made already, from the sources
// that begin so ("terrain/", or "" for all), while `use` runs.
void make_WithArchive(const MakeContent& content, std::string_view sources, const std::function<void()>& use);

// The converters.
void make_StringTable(const MakeSource& source, MakeContent* content);
void make_StringTable(const MakeSource& source, MakeContent* content, const std::string& name);   // as NAME.bin
void make_Fonts(const MakeSource& source, MakeContent* content);
void make_Picture(const MakeSource& source, MakeContent* content);
void make_Videos(const MakeSource& source, MakeContent* content);
void make_Config(const MakeSource& source, MakeContent* content);
void make_Effect(const MakeSource& source, MakeContent* content);
void make_Nature(const MakeSource& source, MakeContent* content);
void make_Island(const MakeSource& source, MakeContent* content);
void make_Mission(const MakeSource& source, MakeContent* content);
void make_MissionFolder(const MakeSource& folder, MakeContent* content);
void make_Dialogue(const MakeSource& source, MakeContent* content);
void make_Models(const MakeSource& source, MakeContent* content);
void make_Faces(const MakeSource& source, MakeContent* content);
void make_Textures(const MakeSource& folder, MakeContent* content);
void make_Animations(const MakeSource& source, MakeContent* content);
void make_GunAnimations(const MakeSource& source, MakeContent* content);
void make_SoundBank(const MakeSource& folder, MakeContent* content);
void make_Music(const MakeSource& source, MakeContent* content);

// When all else is made: the game must be able to read "weapon.def", and compile every ".wac".
void make_CheckWeapons(MakeContent* content);
void make_CheckScripts(const MakeContent& content);
