// Cinematic files: text, ".cin" for a mission's opening and ".end" for its ending. The reader adds events to the
// player's list; the writer writes the list and keeps numbered copies.
// Safe without a device.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

enum CineEditorFlag : uint32_t {
    CINE_SHOW_TICKS = 0x1,          // the editor shows ticks, not times
    CINE_USE_SYSTEM_EVENTS = 0x2,   // a load adds the loading picture and the place's name
};

struct CineFile {
    std::string name;            // of the list, 255 characters; "": the running mission's, with ".cin"
    std::string backup_folder;   // with its last separator; "": not chosen yet
    uint32_t editor_flags = 0;   // CineEditorFlag; a load only adds to them
};
extern CineFile cine_File;

void cine_SetFileName(std::string_view name);
bool cine_FileExists(std::string_view name);   // beside the program or in an archive

// Adds the file's events to the list and prepares them. False: the file is missing or damaged, and a line in the log
// says where; what was read plays.
bool cine_Load(std::string_view fileName);

// Writes the list. With a name: that file, no copy. Without: the current file, beside which the folder for copies
// keeps the last 100 (NAME.c00 is the newest). False: not written, the old file is as it was.
// It asks nobody: who wants copies and has no backup_folder lets the author choose one first (cine_SetFileName and
// cine_File.backup_folder).
bool cine_Save(std::string_view fileName, bool withBackup);

// What the program adds with CINE_USE_SYSTEM_EVENTS: never written, cameras apart.
void cine_AddSystemEvents();
void cine_RemoveSystemEvents();
