#include "hud/hud.h"
#include "audio/game/sound.h"
#include "core/bytes/bytes.h"
#include "game/game.h"
#include "game/text/colours.h"
#include "hud/elements/elements.h"
#include "hud/feed.h"
#include "hud/frame.h"
#include "hud/layout.h"
#include "hud/map/grid.h"
#include "hud/markers.h"
#include "hud/messageline.h"
#include "hud/overlays/blips.h"
#include "hud/subject.h"
#include "world/models/models.h"
#include "world/objects/classes/ctrlreg.h"
#include <algorithm>

HudFeed hud_Feed;

static constexpr int SEAT_MARK_SIZE = 11;

static struct {
    uint32_t display_flags = HUD_SHOW_ALL;
    bool shown[HUD_GROUPS] = {};
    int flashes[HUD_FLASHES] = {};
    int flash_tick = 0;
    int waypoints_shown = 1;
} hud;

// --- Life cycle

static void LoadModels() {
    for (int slot = 0; slot <= POWER_MODELS; ++slot)
        if (const std::string& name = hud_Layout.model_names[slot]; !name.empty() && !hud_Layout.models[slot])
            hud_Layout.models[slot] = modelgpm_GetModel(name);
}

void hud_Init() {
    hud_ReadLayoutFiles();
    LoadModels();
    hud_Layout.seat_width = hud_Layout.seat_height = SEAT_MARK_SIZE;
    hud_LockWarningSound = snd_FindSound("LPLOCKONME");
    hud.waypoints_shown = 1;
    hud_Subject = {};
    hud_Feed = {};
    hud_Reset();
    hud_FindMapOrigin();
    hud_ClearLines();
    hud_ClearTargetInfo();
}

void hud_Reset() {
    hud_ClearMarkers();
    hud_ResetFades();
    hud.flash_tick = game_TickCount;
    hud_ApplyDeclutterLevel(game_Options.hud_detail);
}

void hud_TickHealth() {
    ctrlreg_SmoothPlayerHealth();
    hud_TickMarkers();
    // The host names things again in world ticks, so neither a pause nor a hidden display may empty the map.
    blip_Age(/*ticks=*/1);
}

// --- Switches

void hud_SetDisplayFlags(uint32_t flags) { hud.display_flags = flags; }
uint32_t hud_GetDisplayFlags() { return hud.display_flags; }

uint32_t hud_GetTextColour() { return hud_Layout.text_colour ? hud_Layout.text_colour : COLOUR_GREEN; }

void hud_ApplyDeclutterLevel(int level) {
    for (int group = 0; group < HUD_GROUPS; ++group)
        hud.shown[group] = hud_Layout.declutter[group] >> (level & DECLUTTER_ALL) & 1;
}

bool hud_IsGroupShown(HudGroup group) { return hud.shown[group]; }

void hud_SetElementSwitch(int element, int ticks) {
    if (element < 0 || element >= HUD_FLASHES) return;
    hud.flashes[element] = ticks;
    hud_ApplyDeclutterLevel(DECLUTTER_NONE);
}

void hud_TickMessageTimers(int tick) {
    int elapsed = tick - hud.flash_tick;
    if (elapsed == 0) return;
    hud.flash_tick = tick;
    for (int& left : hud.flashes) left = left > elapsed ? left - elapsed : 0;
}

int hud_GetFlash(HudFlash element) { return hud.flashes[element]; }

int hud_SetWaypointsShown(int shown) { return hud.waypoints_shown = shown; }
int hud_GetWaypointsShown() { return hud.waypoints_shown; }

// --- Saved games
//   0   4   1: waypoints are shown
//   4  12   zeros; not read

static constexpr uint32_t SAVE_BLOCK_SIZE = 16;

void hud_WriteSaveBlock(ByteWriter* file, HudSaveEntry* entry) {
    *entry = {static_cast<uint32_t>(file->Position()), 1, SAVE_BLOCK_SIZE};
    file->I32(hud.waypoints_shown);
    file->Zeros(SAVE_BLOCK_SIZE - 4);
}

bool hud_LoadSaveBlock(ByteReader* file, const HudSaveEntry& entry) {
    file->Seek(entry.offset);
    ByteReader block = file->Part(std::min<uint64_t>(uint64_t{entry.count} * entry.size, SAVE_BLOCK_SIZE));
    int shown = block.I32();
    if (file->Failed() || block.Failed()) return false;
    hud.waypoints_shown = shown;
    return true;
}
