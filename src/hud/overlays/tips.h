// The tips box: a few lines of advice when the player first uses something. The game reports events; the box chooses
// the tip, counts how often it was shown and fades it out. panels.h draws it. While the player aims, fights or looks at
// the large map it stays away, and its time stands still. What was shown twice is known to that player, and
// comes again only if OPTIONS says so.
// Safe without a device.
#pragma once
#include <string>
#include <string_view>

enum TipEvent {
    TIP_GROUND_VEHICLE = 1,
    TIP_GROUND_VEHICLE_MOUSE = 2,
    TIP_HELICOPTER = 3,
    TIP_BOAT = 4,
    TIP_EMPLACED_GUN = 5,
    TIP_SEAT_LEFT = 6,
    TIP_NIGHT_VISION_ON = 7,
    TIP_NIGHT_VISION_OFF = 8,
    TIP_BINOCULARS_ON = 9,
    TIP_BINOCULARS_OFF = 10,
    TIP_ELEVATION_ON = 11,
    TIP_ELEVATION_OFF = 12,
    TIP_DESIGNATOR_ON = 13,
    TIP_DESIGNATOR_OFF = 14,
    TIP_LASER_ON = 15,
    TIP_LASER_OFF = 16,
    TIP_ZONES = 17,   // this and the next four show nothing
    TIP_CAMP_LOST = 18,
    TIP_CAMP_WON = 19,
    TIP_ENEMY_CAMP_LOST = 20,
    TIP_ENEMY_CAMP_WON = 21,
    TIP_SPECTATOR = 22,
    TIP_LATE = 23,   // they come into a game that runs
};

// 1 to 10 are about keys, 11 to 19 about the game; a setting switches each range off.
enum TipId {
    TIP_NONE = 0,
    KB_GROUND = 2,
    KB_GROUNDH,
    KB_HELO,
    KB_BOAT,
    KB_EMPLACED,
    KB_NVG,
    KB_SCOPEELEVATION,
    KB_SPECTATORBEGIN,
    GP_AAS_BEGIN = 12,
    GP_AAS_LOSTOURCAMP,
    GP_AAS_GAINEDOURCAMP,
    GP_SCOPE_USEBINOC,
    GP_BINOC_RANGE,
    GP_MORTAR_USEDESIGNATOR,
    GP_DESIGNATOR_HELPMORTAR,
    GP_ARMORY,
};
inline bool mrclippy_IsKeyboardTip(int tip) { return tip >= 1 && tip <= 10; }

struct TipsBox {
    int tip = TIP_NONE;
    int countdown = 0;   // ticks
    bool seen = false;   // it has been on the picture, and did not only wait for the scope to come down
    int fight = 0;       // ticks until the player has time to read
    int nvgShown = 0, scopeShown = 0, rangeShown = 0, mortarShown = 0, designatorShown = 0;
};
const TipsBox& mrclippy_Get();

void mrclippy_Reset(bool clearCounters);   // at mission start; a restart keeps them
void mrclippy_Tick();
void mrclippy_OnEvent(int event);   // TipEvent
bool mrclippy_IsShowing();          // and not yet fading
void mrclippy_Dismiss();

std::string mrclippy_GetText();                                     // of the tip on show; "" without one
std::string mrclippy_GetBindingText(std::string_view actionName);   // "???": no such action
std::string mrclippy_ExpandText(std::string_view text);             // "\n", "\t" and "$action$"
