// Clicks and keys that come the whole way, from the display through the window. Off unless tests/play/menus.sh runs
// them, on a display of its own.
#include "combat/wounds/death.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "input/console/prompt.h"
#include "menu/screens/death/death.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/table/table.h"
#include "net/session/manager.h"
#include "server/fire/shots.h"
#include "support/party/party.h"
#include "support/program.h"
#include "vexa/np/protocol.h"
#include "world/objects/dcb/persondcb.h"
#include <chrono>
#include <cstring>
#include <gtest/gtest.h>
#include <unistd.h>

// Runs xdotool to send real mouse and key events to the program's window, and ticks the program
// until they show an effect. Events arrive some time after the command returns, so a step that
// depends on one has to be awaited before the next is sent. TakeFocus must come first in a test,
// as it puts the window where the menu's coordinates fit and gives it the keyboard. The keyboard
// layout belongs to the display and outlasts a test, so the tests that change it end on the US
// one.
static void Send(const std::string& commands) { ASSERT_EQ(std::system(("xdotool " + commands).c_str()), 0); }

// The window has the grid's size.
static std::string To(MenuPoint at) { return text_Format("mousemove %d %d ", at.x, at.y); }
static void Click(MenuPoint at) { Send(To(at) + "mousedown 1 mouseup 1"); }
// Pressing, moving and letting go are one call, so nothing else can come between them.
static void Drag(MenuPoint from, MenuPoint to) { Send(To(from) + "mousedown 1 " + To(to) + "mouseup 1"); }

static void TakeFocus(MenuProgram& program) {
    // Waits until the window of this very process can be seen, then moves it to the corner of the
    // display. From then on a point in the window is the same point on the display, which To
    // relies on.
    Send(
        text_Format("search --sync --onlyvisible --pid %d --all --name . windowmove 0 0 windowfocus --sync", getpid()));
    program.Tick(2);
}

// Ticks until the state holds or 30 seconds are over. The state is tried before the first tick and
// once more at the end, so one reached in the last tick still counts. The steady clock does not
// jump when the system's time is set.
static bool Comes(MenuProgram& program, const std::function<bool()>& state) {
    auto until = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!state() && std::chrono::steady_clock::now() < until) program.Tick();
    return state();
}
// Needs a variable named program where it is used, and leaves the test on failure. The lambda's
// return type turns expressions such as a flag test into a bool.
#define AWAIT(state) ASSERT_TRUE(Comes(program, [&]() -> bool { return state; }))

TEST(DISABLED_RealWindow, EveryKindOfWindow) {
    test_InstallGallery();
    MenuProgram program(800, 600, "gallery");
    TakeFocus(program);
    auto* table = program.Find<_TableWnd>("TABLE");
    _ListWnd& choices = program.Find<_ComboWnd>("COMBO")->GetList();

    Click(program.Middle("NAME"));
    // The single quotes are for the shell, which would otherwise read < as a redirection and take
    // the backslash away.
    Send("type 'a<b\\c'");
    Click({690, 76});
    // The click came after the typing, so once it has had its effect the letters have been handled
    // too, and the name can be checked without waiting.
    AWAIT(table->GetCellText(0, 1) == "1999");
    EXPECT_STREQ(program.Find("NAME")->GetValue(), "a<b\\c");
    Drag({763, 95}, {763, 590});
    // The last position is the number of lines less those in sight: with 20 in sight it would be
    // 1980.
    AWAIT(table->GetScrollBar().GetPos() == 2000 - table->GetVisibleRowCount());

    Click(program.Middle("COMBO"));
    AWAIT(choices.IsVisible());
    // The dropped list lies over this button. The click has to choose the row in front and must
    // not reach what is behind it.
    Click(program.Middle("COVERED"));
    AWAIT(choices.GetSelectedValue() == 2);
    // Nothing can be awaited when nothing should happen. Two more ticks give a click that went
    // through the time to open the box.
    program.Tick(2);
    EXPECT_FALSE(program.Find("BOX")->IsVisible());

    Click(program.Middle("COVERED"));
    AWAIT(program.Find("BOX")->IsVisible());
    // The box is open and must keep the click from the check box behind it. CLOSE is pressed
    // afterwards, so when the box has gone the earlier click has been handled as well.
    Click(program.Middle("CHECK"));
    Click(program.Middle("CLOSE"));
    AWAIT(!program.Find("BOX")->IsVisible());
    EXPECT_STREQ(program.Find("CHECK")->GetValue(), "UNCHECKED");
}

// The list that a combo box drops, by the beginning of the item's text.
static void Choose(MenuProgram& program, const char* combo, std::string_view text) {
    _ListWnd& list = program.Find<_ComboWnd>(combo)->GetList();
    Click(program.Middle(combo));
    // On failure this returns from the helper, and the test goes on.
    ASSERT_TRUE(Comes(program, [&] { return list.IsVisible(); }));
    int item = 0;
    while (item < list.GetItemCount() - 1 && !list.GetItemText(item).starts_with(text)) ++item;
    // Read when the list is in sight. Item 3, for example, is hit 11 + 66 = 77 below its top.
    // Without a matching text the last item is clicked, and the check below then fails.
    MenuRect rect = list.GetScreenRect();
    Click({rect.left + 20, rect.top + 11 + 22 * item});
    ASSERT_TRUE(Comes(program, [&] { return list.GetItemText(list.GetFirstSelected()).starts_with(text); }));
}

TEST(DISABLED_RealWindow, AKeyIsBoundAndANewResolutionKept) {
    MenuProgram program(800, 600);
    TakeFocus(program);
    Click(program.Middle("OPEN_OPTIONS"));
    AWAIT(program.Screen() == "OPTIONS");
    Click(program.Middle("RADIO_TAB_CONTROLS"));
    auto* table = program.Find<_TableWnd>("CONTROL_MAPPING");
    AWAIT(table->GetParent()->IsVisible());
    // Kept as a string of its own, because the cell's text changes while the key is awaited.
    const std::string before(table->GetCellText(0, 2));
    MenuRect rect = table->GetScreenRect();
    // Two presses 20 milliseconds apart, sent by a single call: two calls might be too far apart
    // for a double click. 30 units below the top lies the first line.
    const std::string doubleClick = To({rect.left + 200, rect.top + 30}) + "click --repeat 2 --delay 20 1";
    Send(doubleClick);
    AWAIT(table->GetCellText(0, 2) == "???");
    Send("key Escape");   // ends no more than that
    AWAIT(table->GetCellText(0, 2) == before);
    EXPECT_EQ(program.Screen(), "OPTIONS");
    Send(doubleClick);
    AWAIT(table->GetCellText(0, 2) == "???");
    Send("key o");
    // The first line has one key, so the new one takes the second place beside it.
    AWAIT(table->GetCellText(0, 2) == before + " or O");

    Click(program.Middle("RADIO_TAB_VIDEO"));
    AWAIT(program.Find("RESOLUTION")->GetParent()->IsVisible());
    Choose(program, "RESOLUTION", "1024x768");
    Click(program.Middle("ACCEPT"));
    AWAIT(program.Find("QUERY_WINDOW")->IsVisible());
    // The window is now 1024 wide, but the menu still counts on its grid of 800. A point in the
    // middle, 400, lies at 512 on the display, so this one click must be converted.
    Click(mnu_Menu->GetScale().ToScreen(program.Middle("QUERY_YES")));
    AWAIT(program.Screen() == "STARTUP");
    EXPECT_EQ(cfg_Settings.video_width, 1024);
}

// Keys by their places, as fingers find them.
enum Place {
    PLACE_1 = 10,
    PLACE_2,
    PLACE_W = 25,
    PLACE_E,
    PLACE_T = 28,
    PLACE_GRAVE = 49,
    PLACE_V = 55,
    PLACE_F5 = 71
};
// xdotool takes a number as a key code, so the layout has no say in which key goes down.
static void Press(Place place) { Send(text_Format("key %d", int{place})); }
// The name goes through a shell, so one with brackets has to bring its own quotes.
static void Lay(const char* keyboard) { ASSERT_EQ(std::system(text_Format("setxkbmap %s", keyboard).c_str()), 0); }

TEST(DISABLED_RealWindow, EveryKeyboardWalksAndTypes) {
    // The keys must keep their places while their names change: the key that walks is W on a US
    // keyboard and Z on a French one. An empty text means that nothing is compared, as for the
    // Russian letters.
    static constexpr struct {
        const char *keyboard, *keys;   // to walk, lie down, and set the scope
        const char* typed;             // by the key right of W
    } CASES[] = {{"fr", "Z W $", "e"},
                 {"be", "Z W $", "e"},
                 {"de", "W Z +", "e"},
                 {"'de(nodeadkeys)'", "W Z +", "e"},
                 {"'us(dvorak)'", ", Z =", "."},
                 {"'us(colemak)'", "W Z ]", "f"},
                 {"ru", "W Z ]", ""},
                 {"us", "W Z ]", "e"}};
    MenuProgram program(800, 600);
    TakeFocus(program);
    program.ChooseMission();
    program.ComeIn();
    for (const auto& c : CASES) {
        SCOPED_TRACE(c.keyboard);
        Lay(c.keyboard);
        // The program hears of the new layout by an event, so its names for the keys may lag
        // behind for a while.
        AWAIT(inp_NameKeys("$walk_forward$ $prone$ $scope_zero_up$") == c.keys);
        Send(text_Format("keydown %d", int{PLACE_W}));
        AWAIT(player_Local->control & CONTROL_MOVE);
        // No direction bit is set while the player moves, which means straight ahead.
        EXPECT_EQ(player_Local->control & CONTROL_DIRECTION, 0u);
        Send(text_Format("keyup %d", int{PLACE_W}));
        AWAIT(!(player_Local->control & CONTROL_MOVE));

        Press(PLACE_GRAVE);   // on a German keyboard an accent, which would wait for the next letter
        AWAIT(prompt_IsOpen());
        Press(PLACE_E);
        Press(PLACE_2);
        // The 2 gives another character on some keyboards, so just the beginning is compared. With
        // an empty text this holds at once.
        AWAIT(prompt_Get().text.size() >= strlen(c.typed));
        EXPECT_EQ(prompt_Get().text.substr(0, strlen(c.typed)), c.typed);
        bool isAccent = !strcmp(c.keyboard, "de");   // SDL 3 keeps it where text is typed
        isAccent ? Send("key Escape") : Press(PLACE_GRAVE);
        AWAIT(!prompt_IsOpen());

        Press(PLACE_F5);
        AWAIT(prompt_Get().kind == PROMPT_SAVE && prompt_Get().most == 0);
        // On a French keyboard this place gives & without Shift, but it must choose the number all
        // the same. Before that nothing can be typed, as most is still 0.
        Press(PLACE_1);
        AWAIT(prompt_Get().most > 0);
        Send("key Escape");
        AWAIT(!prompt_IsOpen());
    }

    Lay("de");
    Press(PLACE_V);
    AWAIT(game_Session.radio_menu);   // one walks on under it
    program.Tick(2);
    Press(PLACE_GRAVE);
    AWAIT(prompt_IsOpen());
    Press(PLACE_E);
    AWAIT(!prompt_Get().text.empty());
    // The accent opened the prompt and was used up by that. It must not join the letter that
    // follows.
    EXPECT_EQ(prompt_Get().text, "e");
    Send("key Escape");
    AWAIT(!prompt_IsOpen());

    Press(PLACE_T);
    AWAIT(prompt_IsOpen());
    Press(PLACE_GRAVE);   // here it is an accent, and waits
    Press(PLACE_E);
    AWAIT(!prompt_Get().text.empty());
    // The circumflex and e as one letter, in Latin-1. Where text is typed the accent does wait,
    // unlike above.
    EXPECT_EQ(prompt_Get().text, "\xEA");
    Lay("us");
}

// Earlier versions stored all keys, a US keyboard's before a French one, too.
TEST(DISABLED_RealWindow, KeysThatNobodyHasChosenFollowTheKeyboard) {
    MenuProgram program(800, 600);
    TakeFocus(program);
    Lay("us");
    program.Tick(2);
    profile_FollowKeyboard();
    // Gives the place of the action's first key, so that it can be read and set. The action must
    // be among the profile's bindings.
    auto keyOf = [](int profile, int action) {
        auto& bindings = profile_Store.profiles[static_cast<size_t>(profile)].bindings;
        return &std::ranges::find(bindings, action, &ProfileBinding::id)->key[0];
    };
    *keyOf(1, ACTION_FORWARD) = 'Z';
    *keyOf(1, ACTION_PRONE) = 'N';
    *keyOf(2, ACTION_RELOAD) = 'Q';   // walks by the arrows
    *keyOf(2, ACTION_LEAN_LEFT) = 'N';
    // Writes the mixed keys to the file directly, without following the keyboard on the way.
    ASSERT_TRUE(file_Replace("player.sav", profile_WritePlayers(profile_Store.profiles)));
    Lay("fr");
    AWAIT(inp_IsKeyboardNew());
    profile_FollowKeyboard();
    profile_Load();
    // The player chose Q for something else, so Q is taken when the keyboard turns French, and the
    // left step has to keep its A.
    EXPECT_EQ(*keyOf(2, ACTION_STRAFE_LEFT), 'A') << "or Q reloads, too";
    // There and back again, with a save in every round: the next one starts from what this one
    // stored, so keys that drift with each change would show.
    for (const char* keyboard : {"fr", "us", "fr"}) {
        SCOPED_TRACE(keyboard);
        Lay(keyboard);
        program.Tick(5);
        profile_FollowKeyboard();
        profile_Load();
        bool french = std::string_view(keyboard) == "fr";
        for (int profile : {0, 1}) {
            // Profile 1 had a French Z stored under a US keyboard. It must still be recognised as
            // a key nobody chose, and follow.
            EXPECT_EQ(*keyOf(profile, ACTION_FORWARD), french ? 'Z' : 'W');
            EXPECT_EQ(*keyOf(profile, ACTION_STRAFE_LEFT), french ? 'Q' : 'A');
        }
        EXPECT_EQ(*keyOf(0, ACTION_PRONE), french ? 'W' : 'Z');
        // N is a key that somebody chose, and it stays whatever the layout.
        EXPECT_EQ(*keyOf(1, ACTION_PRONE), 'N');
        profile_Save();
    }
    Lay("us");
}

TEST(DISABLED_RealWindow, TheDeathScreensMapAndList) {
    MenuProgram program(800, 600);
    TakeFocus(program);
    program.ChooseMission();
    program.ComeIn();
    person_Hurt(player_Local, 1000, 0);
    program.Tick(5);
    program.Tick(400);

    // A copy, to compare with after the map has been moved.
    MapView fitted = deathscr_Map;
    Drag({200, 300}, {300, 300});
    Send("click 4");   // the wheel
    // The wheel came after the drag, so when the zoom has changed the drag is done too. A pull to
    // the right lowers pan_x.
    AWAIT(deathscr_Map.zoom < fitted.zoom);
    EXPECT_LT(deathscr_Map.pan_x, fitted.pan_x);
    // Clicks on the map must not bring the player back. That is left to the list of places.
    EXPECT_TRUE(player_Local->flags & DCB_DEAD);
    Click(program.InRow("SPAWNPOINTS_LIST", 1));
    AWAIT(program.Screen().empty());
    EXPECT_FALSE(player_Local->flags & DCB_DEAD);

    // The mouse comes back from a menu without turning the player.
    program.Tick(2);
    Angle heading = player_Local->pose.yaw;
    Send("key Escape");
    AWAIT(program.Screen() == "INGAME");
    Click(program.Middle("HIDDEN_BACK"));
    AWAIT(program.Screen().empty());
    // Gives a leftover movement of the mouse the time to turn the player, if there is one.
    for (int i = 0; i < 5; ++i) program.Tick();
    EXPECT_EQ(player_Local->pose.yaw, heading);
    // The clicks in the menus must not have reached the weapon.
    EXPECT_EQ(server_FiredRounds().size(), 0u);
}

TEST(DISABLED_RealWindow, AGameIsSetUpAndSomebodyJoins) {
    Party party(Party::REAL);
    MenuProgram program(800, 600);
    program.StayOnThisMachine();
    TakeFocus(program);
    Click(program.Middle("OPEN_LAN"));
    AWAIT(program.Screen() == "LAN_MULTI_PLAYER");
    Click(program.Middle("LAN_HOSTGAME"));
    AWAIT(program.Screen() == "MULTI_PLAYER_HOST");
    Click(program.Middle("RADIO_TAB_HOST_MISSIONS"));
    AWAIT(program.Find("MISSIONS_PANEL")->IsVisible());
    Click(program.InRow("MISSION_LIST", 0));
    Click(program.Middle("ADD_MISSIONS"));
    // The game can be started only when a mission is in the list, so this shows that ADD_MISSIONS
    // has worked.
    AWAIT(program.Find("START_GAME")->IsEnabled());
    Click(program.Middle("START_GAME"));
    AWAIT(program.State() == "Game Loop");
    // The port is known once the socket is bound, and the guest needs it to find the game, so it
    // is set before Join.
    party.port = net_Manager.manager->Socket()->BoundPort();
    PartyMember& guest = party.Join("Vic");
    // Both programs have to run for the guest to get in, so the host is ticked each time the
    // guest's state is asked for.
    EXPECT_TRUE(party.Until([&] { return program.Tick(), guest.State() == "Game Loop"; })) << guest.Log();
}
