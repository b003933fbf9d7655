#include "support/places.h"
#include <filesystem>

namespace fs = std::filesystem;

std::string test_SourcePath(std::string_view path) { return std::string(SOURCE_DIR "/").append(path); }

std::string test_BuildPath(std::string_view path) { return std::string(BUILD_DIR "/").append(path); }

std::string test_BuiltCommand(std::string_view program) {
    std::string command = "'";
    for (char c : test_BuildPath(program)) command += c == '\'' ? "'\\''" : std::string(1, c);
    return command + "'";
}

void test_LinkContent() {
    for (const char* name : {"tarnwatch.pff", "GAMEMUS.SBF", "MENUMUS.SBF"}) {
        fs::remove(name);
        fs::create_symlink(test_BuildPath("content/") + name, name);
    }
}
