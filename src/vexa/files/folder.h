// Folders: making and deleting whole paths, and listings with the old attribute bits and UTC dates.
// The game itself calls none of this.
#pragma once
#include "vexa/text/str.h"

namespace VexaDir {

// Exactly one match of the pattern, of this kind.
bool FileExists(VexaText pattern);
bool FolderExists(VexaText pattern);
int ParentPath(VexaText path, std::string* parent);   // -1: it has none
int MakeFolders(VexaText path);                       // with what is missing above it

enum DeleteFlags {
    CONTENTS = 1,        // else only an empty folder
    EMPTY_PARENTS = 2,   // and the folders above it, as far as they are left empty
};
int DeleteTree(VexaText path, int flags);   // of a link only the link goes, never what it leads to

int CountEntries(VexaText pattern);   // without "." and ".."; -1: the search finds nothing, not even those
std::string GetCurrent();
int SetCurrent(VexaText path);

}   // namespace VexaDir

struct VexaDirDate {
    uint8_t day = 0, month = 0;
    uint16_t year = 0;
    uint8_t hour = 0, minute = 0, second = 0;
    uint8_t millisecond = 0;   // its low byte only

    static VexaDirDate FromFileTime(int64_t milliseconds);   // since 1970
    std::string ToText() const;                              // "Jul 03, 2004 12:05:09am"
};

struct VexaDirEntry {
    enum Attributes { FOLDER = 0x04, HIDDEN = 0x08, NORMAL = 0x10, READ_ONLY = 0x20 };
    std::string name;
    uint32_t size;   // the low 32 bits
    int attributes;
    VexaDirDate created, accessed, written;
};

namespace VexaDirList {

enum Flags {
    WITH_FOLDER = 1,   // the pattern's folder before each name
    WITH_PARENT = 2,   // ".." too, where the pattern matches it
    ANY_CASE = 4,      // sorted in any letter case
};
std::vector<VexaDirEntry> Create(VexaText pattern, int flags);

}   // namespace VexaDirList
