// The HUD's layout: where each element stands, in which colours, and with which pictures. Read from "hudpos.def" and
// "hudfx.def" at every mission start, over the values of the last one; the keys stand in layout.cpp.
// Places are units of the virtual screen of 1024 x 768; colours are 0xAARRGGBB.
#pragma once
#include "combat/weapons/defs/weapondef.h"
#include "hud/hud.h"
#include "render/screen/screen.h"
#include <string>
#include <string_view>

struct AsciiLine;
struct GpmModel;

struct HudPoint {
    int x = 0, y = 0;
};
inline HudPoint operator+(HudPoint a, HudPoint b) { return {a.x + b.x, a.y + b.y}; }

struct HudBox {
    int x = 0, y = 0, width = 0, height = 0;
};
struct HudTextPlace {
    int x = 0, y = 0;
    int hide = 0;
    TextAlignment align = ALIGN_LEFT;
};
struct HudPlacedPicture {
    HudImage picture;
    HudPoint at;
};

enum StanceIcon {
    STANCE_ICON_STAND,
    STANCE_ICON_CROUCH,
    STANCE_ICON_PRONE,
    STANCE_ICON_SEATED,
    STANCE_ICON_SWIMMING,
    STANCE_ICON_IN_AIR,
    STANCE_BADGE_TEAM_1,
    STANCE_BADGE_TEAM_2,
    STANCE_PICTURES,
};
inline constexpr int WEAPON_SLOT_PLACES = 10, POWER_MODELS = 8;

struct HudLayout {
    // --- weapon and body
    HudTextPlace ammo_count, weapon_name;
    HudPoint clip, weapon_icon, gear_text, cargo, stance, crew_diagram;
    HudPlacedPicture stances[STANCE_PICTURES];   // from `stance`
    HudPlacedPicture static_frame, parachute, armor;
    ScreenRect health = {}, heat = {};
    HudBox power_bar;
    int slots_shown = 0;
    HudPoint slots[WEAPON_SLOT_PLACES], slot_key;   // the second from a slot
    HudImage slot_bracket;
    HudPlacedPicture slot_more;   // from a slot
    int seat_width = 0, seat_height = 0;

    // --- icons flare after a change, then fade
    int fade_most = 0, fade_least = 0;   // alpha
    int fade_ticks = 0;

    // --- map and aim
    ScreenRect corner_map = {};
    int hide_map_distance = 0;
    HudTextPlace map_reference;
    HudTextPlace waypoint;   // `hide` leaves out the box round the distance
    HudPoint scope_range, scope_zero, scope_magnification, impact_distance;
    int height_left = 0, height_right = 0, height_top = 0, height_length = 0, height_pointer = 0;

    // --- texts
    HudPoint chat, system_log, orders, spectator_label, clock, paused;
    HudTextPlace team, player_count, flag_carrier, game_info, zone_info, connect_status, breath;
    HudBox start_timer;
    HudBox tips, tips_over_map;   // width and height are added to those of the text
    HudPoint takeover_panels, takeover_dialog;
    HudPoint network_icons[3];   // the game's quality, packets that fail, the lobby
    std::string font_low, font_high;

    // --- colours. Those with alpha 0 get theirs from whoever draws
    uint32_t text_colour = 0, weapon_text_colour = 0, icon_colour = 0, height_colour = 0;
    uint32_t health_border = 0, heat_border = 0;
    uint32_t health_colours[3] = {}, tag_health_colours[3] = {};   // by HealthLevel
    uint32_t tag_team_1 = 0, tag_team_2 = 0;

    uint8_t declutter[HUD_GROUPS] = {};   // bit k: shown at level k

    // --- "hudfx.def": the HUD's own model, then one for each kind of power
    std::string model_names[1 + POWER_MODELS];
    GpmModel* models[1 + POWER_MODELS] = {};
};
extern HudLayout hud_Layout;

// What a "VEHICLE_HUD" block gives an item. Places count from the crew diagram's corner.
inline constexpr int DIAGRAM_GUNS = 4, DIAGRAM_SEATS = 8;
struct VehicleHudInfo {
    HudImage icon, diagram, screen;
    FixedVec screen_corners[4];   // on the vehicle's model
    HudPoint driver, guns[DIAGRAM_GUNS], seats[DIAGRAM_SEATS];
};

// A faulty line, or one that names a missing picture, is reported with its number and applied as far as it goes.
void hud_ReadLayoutFiles();
int hud_ParseLayoutLine(const AsciiLine* line, int lineNumber);
int hud_ParseHudFxLine(const AsciiLine* line, int lineNumber);
TextAlignment hud_ParseAlign(std::string_view word);
