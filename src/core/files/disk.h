// Disk paths by old-style names: either slash, any letter case.
#pragma once
#include <cstdio>
#include <string>
#include <string_view>

std::string disk_Resolve(std::string_view path);   // the path as it stands on disk, or as given when there is none
std::FILE* disk_Open(std::string_view path, const char* mode);
