// The head-up display: what is drawn over the world about the player's aim, health, weapon and goals.
// This header has its life cycle and the switches that players and missions set; frame.h draws it.
// hud_Init at every mission start, once the objects exist; hud_TickHealth in every world tick.
// Safe without a device.
#pragma once
#include <cstdint>

class ByteReader;
class ByteWriter;

void hud_Init();         // reads "hudfx.def" and "hudpos.def"
void hud_Reset();        // by hud_Init, and when the local player respawns: markers and fades are forgotten
void hud_TickHealth();   // before the rounds of the tick, which register their missiles anew

enum HudDisplayFlag : uint32_t { HUD_SHOW_ELEMENTS = 0x2, HUD_SHOW_ALL = 0x3 };
void hud_SetDisplayFlags(uint32_t flags);   // 0 hides the overlays' information too ("/NOHUD")
uint32_t hud_GetDisplayFlags();
uint32_t hud_GetTextColour();   // the layout's; green without one

// Groups of elements that a declutter level shows or hides, in the order of the "HUDDECLUT_" keys.
enum HudGroup {
    HUDDECLUT_MSNTITLE,
    HUDDECLUT_FARPINFO,
    HUDDECLUT_BREATHTIME,
    HUDDECLUT_WAYPOINT,
    HUDDECLUT_ALTGRP,
    HUDDECLUT_SPEED,
    HUDDECLUT_CKPTCOND,
    HUDDECLUT_DMGBAR,
    HUDDECLUT_WPNGRP,
    HUDDECLUT_EXPPOINTS,
    HUDDECLUT_QZSTAT,
    HUDDECLUT_CFGDISP,
    HUDDECLUT_LOLLIS,
    HUDDECLUT_XHAIRS,
    HUDDECLUT_VELVECT,
    HUDDECLUT_FARPIND,
    HUDDECLUT_TARGDMGDISP,
    HUDDECLUT_SPINMAP,
    HUDDECLUT_TRGTCNT,
    HUDDECLUT_TEAMID,
    HUDDECLUT_PWRBAR,
    HUDDECLUT_CLOCK,
    HUDDECLUT_HUDLS,
    HUDDECLUT_CHAT,
    HUD_GROUPS,
};
enum DeclutterLevel { DECLUTTER_NONE = 0, DECLUTTER_NO_TEXT = 2, DECLUTTER_ALL = 3 };
void hud_ApplyDeclutterLevel(int level);   // 0 to 3; the player's choice is game_Options.hud_detail
bool hud_IsGroupShown(HudGroup group);

// Flash countdowns: a mission makes an element blink for so many ticks, to draw the eye to it.
enum HudFlash {
    FLASH_HEIGHT_SCALE = 0,
    FLASH_HEIGHT_VALUE = 1,
    FLASH_WAYPOINT = 5,
    FLASH_MAP_PEOPLE = 10,
    FLASH_MAP_OBJECTS = 11,
    FLASH_MAP_TEAM_1 = 12,
    FLASH_MAP_TEAM_2 = 13,
    FLASH_WAYPOINT_POINTER = 14,
    FLASH_MAP_KIND_5 = 15,
    HUD_FLASHES,
};
void hud_SetElementSwitch(int element, int ticks);   // also applies level 0; an unknown element is ignored
void hud_TickMessageTimers(int tick);
int hud_GetFlash(HudFlash element);        // ticks left
inline constexpr int FLASH_PHASE = 0x10;   // of the ticks left: the map's icons are hidden in it, all else outside it
inline bool hud_IsFlashLit(HudFlash element) { return !hud_GetFlash(element) || (hud_GetFlash(element) & FLASH_PHASE); }

int hud_SetWaypointsShown(int shown);   // returns it
int hud_GetWaypointsShown();

// The HUD's block of a saved game, and its entry in the save's directory.
struct HudSaveEntry {
    uint32_t offset = 0, count = 0, size = 0;
};
void hud_WriteSaveBlock(ByteWriter* file, HudSaveEntry* entry);
bool hud_LoadSaveBlock(ByteReader* file, const HudSaveEntry& entry);   // false: cut off, and nothing has changed
