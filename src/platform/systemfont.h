// System font lookup: where this machine keeps a font's file.
#pragma once
#include <string>
#include <string_view>

// Faces that are not installed are replaced by free ones of the same widths or a like look; unknown ones by a plain
// sans-serif. Empty: no such file is installed.
std::string sys_FindFontFile(std::string_view face, bool bold, bool italic);
