// The menus' caches of texts and sound banks, and what concerns all four caches (see images.h and fonts.h).
// They belong to the program, not to a menu manager. Handles count from 1; 0 is none.
#pragma once
#include <string>
#include <string_view>

// From the table's section "menu". Null: no such table or key. The text lives until the menu manager is destroyed.
const char* StringCache_Lookup(std::string_view file, std::string_view key);
std::string mnu_LookupString(std::string_view file, std::string_view key);   // the key itself when it has no text

int SndCache_Open(std::string_view bankFile);
void SndCache_Play(std::string_view sound, int volume, int handle);   // volume 0 to 255; opens a flushed bank again
void SndCache_Flush();

void mnu_ResetCaches();
// Frees pictures, fonts and sounds; each comes back on its next use. Must run before the device's objects are freed.
void mnu_FlushCaches();
void mnu_DestroyCaches();

// For the caches: "the picture x.png cannot be loaded". That file is not tried again while the menu manager lives.
void mnu_ReportMissing(const char* kind, std::string_view name);
bool mnu_IsMissing(const char* kind, std::string_view name);

bool mnu_HasExtension(std::string_view name, std::string_view extension);              // ".png": from the last point
std::string mnu_ReplaceExtension(std::string_view name, std::string_view extension);   // "fnt": after the first point
