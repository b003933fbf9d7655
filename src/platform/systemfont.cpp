#include "platform/systemfont.h"
#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

static constexpr const char* FOLDERS[] = {"/usr/share/fonts", "/usr/local/share/fonts"};

static constexpr struct {
    const char *face, *file;
} SUBSTITUTES[] = {
    {"Arial", "LiberationSans"},
    {"Courier New", "LiberationMono"},
    {"Times New Roman", "LiberationSerif"},
    {"Impact", "LiberationSansNarrow"},
};

static std::string FindFile(const std::string& name) {
    for (const char* folder : FOLDERS) {
        std::error_code error;
        for (fs::recursive_directory_iterator it(folder, error), end; !error && it != end; it.increment(error))
            if (it->path().filename() == name) return it->path().string();
    }
    return {};
}

std::string sys_FindFontFile(std::string_view face, bool bold, bool italic) {
    const char* style = bold && italic ? "-BoldItalic.ttf"
                        : bold         ? "-Bold.ttf"
                        : italic       ? "-Italic.ttf"
                                       : "-Regular.ttf";
    auto known = std::find_if(std::begin(SUBSTITUTES), std::end(SUBSTITUTES), [&](auto& s) { return face == s.face; });
    std::string path = known != std::end(SUBSTITUTES) ? FindFile(std::string(known->file) + style) : std::string();
    return path.empty() ? FindFile(std::string("LiberationSans") + style) : path;
}
