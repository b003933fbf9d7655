// File names whose extension begins at their last point, as those of pictures, effects and animations do:
// "rock.v2.tga". The functions of files.h count from the first point.
#pragma once
#include "core/files/files.h"
#include "core/text/names.h"

// With its point; empty when there is none.
inline std::string_view file_LastExtension(std::string_view name) {
    std::string_view bare = file_BareName(name);
    size_t point = bare.rfind('.');
    return point == bare.npos ? std::string_view() : bare.substr(point);
}

inline bool file_HasLastExtension(std::string_view name, std::string_view extension) {   // ".tga", any case
    return name_Same(file_LastExtension(name), extension);
}

inline std::string file_SetLastExtension(std::string_view name, std::string_view extension) {   // "dds"
    name.remove_suffix(file_LastExtension(name).size());
    return std::string(name).append(".").append(extension);
}
