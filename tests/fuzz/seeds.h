// Small good inputs for the readers whose files are not among the starter content.
#pragma once
#include "core/bytes/bytes.h"
#include <string_view>

inline Bytes seed_Text(std::string_view text) { return {text.begin(), text.end()}; }
Bytes seed_Content(const char* name);   // one file of the archive
Bytes seed_Archive();
Bytes seed_CompiledSections();
Bytes seed_CommandLine();
Bytes seed_KeyValues();
Bytes seed_KeyList();
Bytes seed_Recording();
Bytes seed_Scores();
Bytes seed_Picture(int fileKind);   // FILE_PNG, FILE_BMP or FILE_TGA
Bytes seed_PalettePicture();
Bytes seed_SavedEnvironment();
Bytes seed_SavedMusic();
Bytes seed_SavedVehicle();
Bytes seed_Reverb();
Bytes seed_PackedMission(std::string_view text);
Bytes seed_MusicBank();
Bytes seed_Statement();
Bytes seed_TilePiece();
