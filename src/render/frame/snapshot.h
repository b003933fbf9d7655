// The small picture that lies beside a saved game: what the player sees at that moment, without HUD and menus.
// Called by the saving between two frames, when the save file is written.
// Safe without a device.
#pragma once
#include <string_view>

void render_WriteSnapshotPCX(std::string_view fileName);   // whatever its extension, it becomes ".pcx"
