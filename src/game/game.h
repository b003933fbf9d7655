// The values of the running game that many modules read or write: flags, why a mission ends, what the next one
// starts with.
// Filled by the menus and the profile before a mission, reset and counted by the game loop (shell/loop).
#pragma once
#include "game/settings/settings.h"
#include "game/ticks.h"
#include <cstdint>
#include <string>

enum GameFlag : uint32_t {
    GAME_PAUSED = 0x1,
    GAME_PAUSE_STEP = 0x2,   // the picture stands still while an epilog shows
    GAME_HELD = 0x4,         // while who plays alone is asked something, or has left the window
    GAME_FROZEN = 0x20,      // nobody moves
    GAME_UNLIMITED_AMMO = 0x100,
    GAME_HIDDEN_TOGGLE = 0x800,
    GAME_NO_HUD_TEXT = 0x2000000,
    GAME_SINGLE_CARRIER = 0x8000000,   // a test mode of the flag games
};
extern uint32_t game_Flags;
inline bool game_IsPaused() { return game_Flags & (GAME_PAUSED | GAME_HELD); }

enum DebugFlag : uint32_t {
    DEBUG_IGNORE_PLAYERS = 0x800,   // computer soldiers and vehicles do not see them
    DEBUG_TRACE_MODELS = 0x40000,
    DEBUG_NO_SCARS = 0x80000,
    DEBUG_PRINT_SAMPLES = 0x100000,
    DEBUG_SHOW_COLLISION = 0x4000000,
};
extern uint32_t game_DebugFlags;

// Why the mission ends; not 0 ends it at the next tick. The "Post Menu" state says it to the player.
enum ExitReason {
    EXIT_NONE = 0,
    EXIT_LEFT = 1,
    EXIT_PLAYBACK_ENDED = 2,
    EXIT_GAME_OVER = 3,
    EXIT_RESTART = 4,
    EXIT_RESTART_KEEPING_SCRIPTS = 8,   // the mission scripts' global variables live on
    EXIT_DISCONNECTED = 9,              // to 19: why, as the session layer tells
    EXIT_LOBBY_SENT_AWAY = 12,
    EXIT_LOAD_FAILED = 20,
    EXIT_JOIN_FAILED = 253,
    EXIT_JOIN_CANCELLED = 254,
};
extern int game_ExitReason;

// The player's options while a mission runs.
struct GameOptions {
    int crosshair = 1;
    int show_gun = 3;              // bit 0 the gun, bit 1 what lies around it
    int hud_detail = 0;            // 0 shows all, 3 nothing
    int scope_scale = 256;         // 128 to 511
    int mouse_sensitivity = 128;   // 4 to 511
    bool invert_mouse = false, mouse_smoothing = false;
    bool joystick = false, invert_joystick = false, force_feedback = false;
    bool auto_reload = true;
    bool keep_weapons = false;       // from one mission to the next
    bool free_sniper_zoom = false;   // the host's "mp_allowsniperscopezoom" in a network game
    bool no_zeroing = false;
    bool gps_icons = true;
    int map_view = 0;        // 0 off; else a MapMode, 1 to 3
    int friendly_tags = 2;   // 0 off, 1 far brief, 2 full, 3 brief
};
extern GameOptions game_Options;
extern VideoOptions game_Video;   // the mission's copy: later changes wait for the next one
extern MatchRules game_Match;     // the running match's copy

// What the next mission starts with.
struct GameStartSettings {
    std::string mission_file;       // 31 characters, with its extension
    bool loose_file = false;        // on disk rather than in an archive
    std::string expansion;          // its folder's name, or nothing
    std::string player_name;        // 31 characters
    uint16_t combination[2] = {};   // appearance by side
    uint8_t character_class[2] = {8, 8};
    uint8_t voice[2] = {};
    int save_slot = 0;   // 0: no saved game to load
    int player_limit = 1;
    int game_type = 0x10020;
    std::string loadout;        // up to 2048 bytes: see game/settings/loadout.h
    uint32_t carry_flags = 0;   // a won mission's flag word, for the next one
    int gps_icons = 1;
    int difficulty = 1;
    bool character_switches[4] = {};
};
extern GameStartSettings game_Start;

inline constexpr int NO_TIME_LIMIT = -1;
int game_GetTimeLimit();   // the match's, in ticks; co-operative games end by their events alone

// Cleared at every mission start.
struct GameSession {
    bool game_over = false;
    int result = 0;   // 1 to 4
    int winner = 0;   // 1: the player's side won
    uint32_t mission_flags = 0;
    int time_left = 0;          // in ticks, counting down; or NO_TIME_LIMIT
    int time_of_day = 0;        // 0 none, 1 dawn, 2 day, 3 dusk, 4 night
    int black_frames = 0;       // still to be drawn black
    bool frame_drawn = false;   // since the last tick
    int undrawn_ticks = 0;
    bool save_load_pending = false;
    bool disconnected = false;

    // What lies over the picture; input actions switch it.
    bool score_panel = false, history_panel = false, radio_menu = false, emote_menu = false, kill_list = false;
    bool info_pages = false, briefing = false, quit_confirm = false, text_screen = false;
    bool outside_view = false;   // the camera stands behind the player
    int objectives = 0;          // 0 or 255, its alpha
    int key_help_page = 0;
    uint32_t display_flags = 0;   // DISPLAY_FRAME_RATE
    int text_colour = 0;          // 0 to 5, into COLOUR_HUD_TEXTS
    bool verbose = true;          // game messages about others, too
    uint32_t wreck_dice = 0;      // of a network game, for all machines: which parts fly off what bursts
};
extern GameSession game_Session;

// Start-up facts that other modules read.
struct ShellFacts {
    int physical_mb = 0;
    bool scrambled_particles = false;   // ".ptg" files in place of ".ptu"
    std::string expansion_name;         // as shown
};
extern ShellFacts game_Facts;

void game_ResetForNewGame();   // before a new game: session and exit reason
bool game_IsTeamGame();        // by the type of the next or running game
// Form 0 the name, form 1 the short code ("DM"); an unknown type has neither.
std::string game_GetGameTypeName(int gameType, int form);
