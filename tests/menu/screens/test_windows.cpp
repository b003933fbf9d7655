// The code finds its windows by name and passes over those that a page lacks, so a wrong name is silent. Here is every
// window that a screen uses, by the class that the code takes it for.
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/table/table.h"
#include "menu/widgets/text/multiedit.h"
#include "support/program.h"
#include "support/support.h"
#include <gtest/gtest.h>

// Loads each page in the SCREENS table, looks up its windows by name and checks them against the
// class that is listed for them. This cast is the check itself: it also accepts derived classes,
// and gives false for null. The tables are built from ClassRow groups, some shared between screens
// through And(). For each window found, the test then climbs to the top of its page and has
// ExpectTexts go through the labels from there.
template <typename Class> static bool Is(_Window* window) { return dynamic_cast<Class*>(window); }

// One class and the names that must fit it. fits points to an instance of Is, so a group is
// written as Is<_ListWnd> followed by its names. Is<_Window> takes a window of whatever class, and
// so checks only that the name exists.
struct ClassRow {
    bool (*fits)(_Window*);
    std::vector<const char*> windows;
};
struct ScreenWindowsRow {
    const char *page, *screen;
    std::vector<ClassRow> classes;
};

// Used for both OPTIONS and INGAME, so a name added here must be on both pages. A window that only
// one of them has belongs in that screen's own row.
static const std::vector<ClassRow> OPTIONS_ON_BOTH = {
    {Is<_ComboWnd>, {"RESOLUTION", "PARTICLES"}},
    {Is<_ScrollWnd>, {"GAMMA", "SOUNDFXVOLUME", "DIALOGVOLUME", "MUSICVOLUME", "MOUSE_SENSITIVITY"}},
    {Is<_RadioWnd>,
     {"RADIO_TAB_VIDEO", "KEYBOARD", "MOUSE", "JOYSTICK", "WDM_AUDIO_2", "WDM_AUDIO_4", "WDM_AUDIO_6", "WDM_AUDIO_7",
      "WDM_AUDIO_8"}},
    {Is<_CheckWnd>,
     {"WDM_RATE", "SLOT_MACHINE", "INVERT_MOUSE", "ENABLE_JOYSTICK", "INVERT_JOYSTICK", "ENABLE_FORCE_FEEDBACK",
      "XHAIR_SPREAD", "MAP_TURNS", "MR_CLIPPY_KEYBOARD", "MR_CLIPPY_HINTS"}},
    {Is<_SpinListWnd>, {"XHAIR_APPEARANCE", "XHAIR_COLOR"}},
    {Is<_TableWnd>, {"CONTROL_MAPPING"}},
    {Is<_ButtonWnd>, {"CLEAR_KEY", "DEFAULTS", "QUERY_YES", "QUERY_NO"}},
    {Is<_StaticWnd>, {"REMAP_INSTRUCTIONS", "STATIC_QUESTION"}},
    {Is<_Window>, {"QUERY_WINDOW", "ERROR_WINDOW"}},
};

// Takes the first list by value and adds to that copy, so a shared list given as the second stays
// as it is and can be used again for another screen.
static std::vector<ClassRow> And(std::vector<ClassRow> rows, const std::vector<ClassRow>& more) {
    rows.insert(rows.end(), more.begin(), more.end());
    return rows;
}

// The windows for what a person carries, shared by PLAYER_INFO and WEAPON. Like OPTIONS_ON_BOTH it
// must be defined above SCREENS, because objects in one source file are initialised in the order
// of their definitions and SCREENS copies both.
static const std::vector<ClassRow> CARRIED = {
    {Is<_ComboWnd>,
     {"PRIMARY", "PRIMARY_AMMO1", "PRIMARY_AMMO1_TYPE", "PRIMARY_AMMO2", "SECONDARY", "SECONDARY_AMMO1",
      "SECONDARY_AMMO1_TYPE", "SECONDARY_AMMO2", "ACCESSORY", "ACCESSORY_AMMO1", "ACCESSORY_AMMO2", "GRENADE_AMMO1",
      "GRENADE_AMMO2", "GRENADE_AMMO3"}},
    {Is<_StaticWnd>, {"STATIC_TOTAL_WEIGHT"}},
    {Is<_Window>, {"PRIMARY_ICON", "SECONDARY_ICON", "ACCESSORY_ICON"}},
};

// The same name may need another class on another screen: ITEM_DISPLAY is a button in items.mnu,
// but only has to be a window in vehicle.mnu. That is why names are looked up within their screen.
// A window that a screen's code begins to use has to be added here by hand, or its absence goes
// unnoticed.
static const std::vector<ScreenWindowsRow> SCREENS = {
    {"main.mnu",
     "STARTUP",
     {{Is<_ButtonWnd>, {"EXIT", "QZ_MULTI_PLAYER"}}, {Is<_StaticWnd>, {"VERSION"}}, {Is<_Window>, {"VIDEO_MAIN"}}}},
    {"main.mnu",
     "SINGLE_PLAYER",
     {{Is<_ListWnd>, {"IA_LIST"}},
      {Is<_SpinListWnd>, {"DIFFICULTY"}},
      {Is<_ButtonWnd>, {"ACCEPT"}},
      {Is<_StaticWnd>, {"BRIEFING"}},
      {Is<_Window>, {"VIDEO_HEADER", "VIDEO_FOOTER"}}}},
    {"main.mnu", "POST_MENU", {{Is<_StaticWnd>, {"HEADING", "MESSAGE"}}}},
    {"options.mnu", "OPTIONS",
     And({{Is<_ButtonWnd>, {"BACK", "ACCEPT", "VIDEODEFAULT", "VIDEOQUALITY", "VIDEOPERFORMANCE"}},
          {Is<_ComboWnd>,
           {"ANTIALIAS", "TERRAINPOLY", "TERRAINTEX", "OBJECTPOLY", "OBJECTTEX", "WATERQUALITY", "SHADOWQUALITY",
            "FBEFFECTS", "TEXFILTER", "SHADERUSAGE", "TEXCOMPRESSION"}},
          {Is<_SpinListWnd>, {"16x9DISPLAY"}},
          {Is<_RadioWnd>, {"RADIO_TAB_MODS"}},
          {Is<_ListWnd>, {"AVAIL_LIST"}},
          {Is<_StaticWnd>, {"MOD_DESC"}}},
         OPTIONS_ON_BOTH)},
    {"player.mnu", "PLAYER_INFO",
     And({{Is<_ComboWnd>, {"PLAYER", "NATIONALITY", "DIVISION", "COMBO_LIST", "PLAYERVOICE"}},
          {Is<_ListWnd>, {"PLAYERCLASS"}},
          {Is<_EditWnd>, {"PLAYERNAME"}},
          {Is<_CheckWnd>, {"OPTIONS_AUTORELOAD", "OPTIONS_AUTOMEDIC"}},
          {Is<_RadioWnd>, {"SIDE_BLUE", "SIDE_RED"}},
          {Is<_ButtonWnd>, {"RESET_PLAYER", "QUERY_YES", "ACCEPT", "BACK", "TESTPLAYERVOICE"}},
          {Is<_Window>, {"PLAYER_PREVIEW", "QUERY_WINDOW"}}},
         CARRIED)},
    {"weapon.mnu", "WEAPON",
     And({{Is<_SpinListWnd>, {"PLAYER_CLASS"}},
          {Is<_StaticWnd>, {"STATIC_PLAYER_CLASS", "ARMORY_WAIT"}},
          {Is<_ButtonWnd>, {"ACCEPT", "CANCEL"}}},
         CARRIED)},
    {"mp.mnu",
     "QZ_MULTI_PLAYER",
     {{Is<_ButtonWnd>, {"BACK"}}, {Is<_EditWnd>, {"GAME_PASSWORD"}}, {Is<_Window>, {"SKYHARBOR", "VIDEO_HEADER"}}}},
    {"mp.mnu",
     "LAN_MULTI_PLAYER",
     {{Is<_SpinListWnd>, {"PLAYERCHOICE", "JOIN_SIDE"}},
      {Is<_EditWnd>, {"JOIN_PASSWORD", "WATCH_PASSWORD"}},
      {Is<_CheckWnd>, {"JOIN_WATCH"}},
      {Is<_StaticWnd>, {"STATIC_WATCH_PASSWORD"}},
      {Is<_ListWnd>, {"LAN_GAME_LIST"}},
      {Is<_ButtonWnd>, {"LAN_SEARCH", "LAN_JOINGAME", "LAN_HOSTGAME", "BACK"}}}},
    {"mp.mnu",
     "MULTI_PLAYER_HOST",
     {{Is<_EditWnd>, {"GAME_NAME", "SERVER_PASSWORD", "SERVER_MESSAGE", "BLUE_PW", "RED_PW", "SPECTATOR_PW"}},
      {Is<_SpinListWnd>,
       {"SERVERTYPE",     "GAME_LOCATION", "SERVER_LANONLY", "CONNECTIONSPEED", "REPLAY",           "DELAY",
        "RESPAWN",        "TIME",          "KILL_LIMIT",     "MAX_SCORE",       "MAX_KOTH",         "MAX_PLAYERS",
        "MAX_FF_KILLS",   "TAKEOVER_TIME", "LFP_TAKEOVER",   "TEAM_FF",         "FRIENDLY_TAG",     "FF_WARNING",
        "TEAM_CHOOSE",    "CLAYMORE_PREF", "TRACERS",        "PUNT_VOTES",      "ALLOW_SPECTATORS", "ALLOW_AI",
        "TOD_CONTINUITY", "GAME_TYPE"}},
      {Is<_StaticWnd>, {"STATIC_MAXPLAYERS_RECOMMENDATION", "STATIC_GAME_LOCATION", "STATIC_SERVER_LANONLY"}},
      {Is<_TableWnd>, {"WEAPON_LIST", "CLASS_LIST", "SELECTED_MISSIONS"}},
      {Is<_ListWnd>, {"MISSION_LIST"}},
      {Is<_RadioWnd>, {"RADIO_TAB_HOST_GENERAL"}},
      {Is<_ButtonWnd>,
       {"START_GAME", "BACK", "ADD_MISSIONS", "REMOVE_MISSIONS", "CLASS_ALWAYS", "CLASS_NEVER", "CLASS_MISSION",
        "WPN_ALWAYS", "WPN_NEVER", "WPN_ARMORY", "WPN_MISSION"}},
      {Is<_Window>, {"HOSTMNX"}}}},
    {"items.mnu", "ITEM_DATABASE", {{Is<_ListWnd>, {"ITEM_LIST"}}, {Is<_ButtonWnd>, {"ITEM_DISPLAY"}}}},
    {"vehicle.mnu",
     "VEHICLE",
     {{Is<_ListWnd>, {"ITEM_LIST"}}, {Is<_ButtonWnd>, {"ACCEPT", "CANCEL"}}, {Is<_Window>, {"ITEM_DISPLAY"}}}},
    {"stat.mnu",
     "STAT",
     {{Is<_TableWnd>, {"RESULTLIST"}},
      {Is<_RadioWnd>, {"RADIO_TAB_OVERALL", "RADIO_TAB_REDTEAM", "RADIO_TAB_BLUETEAM"}},
      {Is<_ButtonWnd>, {"CONFIRM_YES"}}}},
    {"cmap.mnu",
     "CMAP",
     {{Is<_RadioWnd>, {"RADIO_TAB_MAP", "RADIO_TAB_ORDERS", "RADIO_TAB_TEAM", "RADIO_TAB_PLAYERS", "RADIO_TAB_RULES"}},
      {Is<_Window>, {"MAP", "ORDERS_MAP", "WAYPOINTNAME_DLG", "CHAT_MSGS"}},
      {Is<_CheckWnd>,
       {"GRID", "ORDERS_GRID", "WAYPOINTS", "ORDERS_WAYPOINTS", "TEXT", "ORDERS_TEXT", "CREATE_WAYPOINTS"}},
      {Is<_ButtonWnd>,
       {"OK",
        "ZOOMIN",
        "ORDERS_ZOOMIN",
        "ZOOMOUT",
        "ORDERS_ZOOMOUT",
        "CLEAR_WAYPOINTS",
        "USERWP_CLOSE",
        "WPNAME_OK",
        "WPNAME_CANCEL",
        "NEW_ORDER",
        "ADDTO_NO_FIRETEAM",
        "ADDTO_FIRETEAM_A",
        "ADDTO_FIRETEAM_B",
        "ADDTO_FIRETEAM_C",
        "GOCODE_UNIFORM",
        "GOCODE_VICTOR",
        "GOCODE_WHISKEY",
        "GOCODE_XRAY",
        "GOCODE_YANKEE",
        "GOCODE_ZULU",
        "CHAT_TEAM",
        "CHAT_ALL"}},
      {Is<_EditWnd>, {"WPNAME", "CHAT_TEXT"}},
      {Is<_ComboWnd>, {"GROUP", "COMMAND_ORDER", "LOCATION", "DIRECTIONAL", "WAITFOR"}},
      {Is<_TableWnd>, {"CURRENT_ORDERS", "TEAMLIST", "PLAYERLIST"}},
      {Is<_StaticWnd>, {"RULELIST"}}}},
    {"game.mnu", "INGAME",
     And({{Is<_ButtonWnd>, {"HIDDEN_BACK", "RESTART", "ABORT", "CONFIRM_YES", "OPT_ACCEPT", "OPT_CANCEL"}},
          {Is<_ComboWnd>, {"OBJECTDETAIL"}},
          {Is<_CheckWnd>, {"OPTIONS_AUTORELOAD", "OPTIONS_AUTOMEDIC"}},
          {Is<_Window>, {"MAIN_WRAPPER", "OPTIONS_WRAPPER", "CONFIRM"}}},
         OPTIONS_ON_BOTH)},
};

// What is shown on a page must be a text, not the key of one that the table lacks.
static void ExpectTexts(const _Window& window) {
    // Windows of other classes are not checked themselves, but their children still are.
    if (auto* label = dynamic_cast<const _StaticWnd*>(&window)) {
        const std::string& text = label->GetText();
        // An underscore is taken as the sign of a key, so a label showing STATIC_QUESTION fails.
        // An ordinary text with an underscore would fail as well, and a key without one passes.
        bool looksLikeKey = text.find('_') != text.npos;
        EXPECT_FALSE(looksLikeKey) << window.GetName() << " shows " << text;
    }
    // Goes down through all children without asking whether they are visible, so texts on hidden
    // tabs and in closed questions are covered too.
    for (const _Window* child : window.GetChildren()) ExpectTexts(*child);
}

TEST(Windows, EveryOneThatAScreenUsesIsOnItsPageInTheRightClass) {
    ProblemLog problems;
    MenuProgram program;
    for (const ScreenWindowsRow& row : SCREENS) {
        // A page that does not load ends the test, as none of its windows could be found. The
        // page's name is added to the failure.
        ASSERT_EQ(mnu_Menu->LoadScreenFile(row.page, row.screen), MENU_OK) << row.page;
        for (const ClassRow& group : row.classes)
            for (const char* name : group.windows) {
                _Window* window = mnu_Menu->FindWindow(row.screen, name);
                // The null check comes first, so a missing window and one of the wrong class fail
                // in the same way, with the screen and the name to tell which it is.
                EXPECT_TRUE(window && group.fits(window)) << row.screen << " " << name;
                // Goes on with the next name, so one run lists all the missing windows of a page.
                // One of the wrong class still has its page's texts checked.
                if (!window) continue;
                while (window->GetParent()) window = window->GetParent();
                // By now window is the topmost parent, so this covers its whole tree and not just
                // the window that was looked up. It runs again for each name, and one wrong text
                // can therefore be reported many times.
                ExpectTexts(*window);
            }
    }
    // A page may load and still have problems reported on the way, and these fail the test too.
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}
