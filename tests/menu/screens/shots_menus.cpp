// Every page, at four sizes of the screen.
#include "cine/cine.h"
#include "combat/rules/score/scoretable.h"
#include "combat/wounds/death.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "menu/ingame.h"
#include "menu/widgets/lists/combo.h"
#include "missions/campaign.h"
#include "missions/load/errors.h"
#include "net/client/players.h"
#include "platform/desktop/input.h"
#include "platform/system/timer.h"
#include "support/program.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"

// Brings the menus into a certain state by clicks, keys and ticks, and returns a picture of it.
// Each page function takes a running MenuProgram and leaves it where the picture is to be taken;
// several begin with another one, as host_rules does with host. Show starts a program of the
// wanted size, runs the page function, stops the clock and draws. PAGE makes four shots from a
// function's name, which is also part of the shots' names. Two shots do without Show: one puts
// many drawings on a sheet, the other changes the size on its way.
static void startup(MenuProgram& program) { program.MoveTo(program.Middle("PLAY_ALONE")); }

static void missions(MenuProgram& program) {
    // Kept before the click, so the win is already there when the page opens.
    campaign_KeepWin(0, "tarn1.bms");
    program.Click("PLAY_ALONE");
}

static void lan(MenuProgram& program) {
    program.Click("OPEN_LAN");
    auto* games = program.Find<_ListWnd>("LAN_GAME_LIST");
    // The rows are put straight into the list, so the picture does not depend on games being
    // hosted on the network.
    for (const char* game :
         {"Friday night (3/16)   <c4E565E>Capture the Flag, with a password", "Tarnwatch (1/64)   <c4E565E>Deathmatch"})
        games->InsertItemValue(game, 0);
    program.Click(program.InRow("LAN_GAME_LIST", 0));
    for (const char* window : {"JOIN_WATCH", "STATIC_WATCH_PASSWORD", "WATCH_PASSWORD"})   // as where others may watch
        program.Find(window)->Show(true);
}

static void host(MenuProgram& program) {
    program.Click("OPEN_LAN");
    program.Click("LAN_HOSTGAME");
}
static void host_rules(MenuProgram& program) {
    host(program);
    program.Click("RADIO_TAB_HOST_RULES");
}
static void host_missions(MenuProgram& program) {
    host(program);
    program.Click("RADIO_TAB_HOST_MISSIONS");
    for (int row : {0, 3, 5}) program.DoubleClick(program.InRow("MISSION_LIST", row));
}
static void host_items(MenuProgram& program) {
    host(program);
    program.Click("RADIO_TAB_HOST_ITEMS");
}

static void results(MenuProgram& program) {
    program.ChooseMission();
    program.ComeIn();
    // Set by hand after the mission has begun and before the page opens, so the page finds this
    // type and report.
    game_Start.game_type = GAMETYPE_TDM;
    GameOverReport& report = client_Players.report;
    report.columns = {{FIELD_ENEMY_KILLS, 1}, {FIELD_DEATHS, 1}, {FIELD_SHOTS_PER_KILL, 1}, {FIELD_ASSISTS, 1}};
    // The values stand in the order of the columns above: player 1 has 30, 0, 7, 0 and player 22
    // has 9, 10, 28, 1. The teams take turns, eleven players each, and every third player from the
    // first on has the tag.
    for (int i = 0; i < 22; ++i)
        report.players.push_back({.slot = i,
                                  .name = "Player " + std::to_string(i + 1),
                                  .squad_tag = i % 3 ? "" : "OWL",
                                  .team = 1 + i % 2,
                                  .values = {30 - i, i / 2, 7 + i, i % 4}});
    mainmenu_OpenInGameMenu("stat.mnu", "STAT");
}

// Models turn by the clock; while it stands like this, they are seen from their side.
struct SideView {
    static inline uint64_t now = 0;
    // Time moves only when somebody waits, and then by the whole wait at once, so a loop that
    // sleeps until a certain moment still gets there. The count is in microseconds, hence the
    // 1000.
    static constexpr TimeSource CLOCK = {[] { return now; }, [](int milliseconds) { now += 1000 * milliseconds; }};
    SideView() {
        // Comes to 16,780,216,000, which needs the 64 bits. It is set anew for each object, since
        // the counter is static and waits may have moved it.
        now = ((uint64_t{1} << 24) + 3000) * 1000;   // whole turns, and some of the next
        time_SetSource(&CLOCK);
    }
    // Without this the standing clock would outlast the picture and hold for whatever runs next in
    // the same process.
    ~SideView() { time_SetSource(nullptr); }
};

static void arsenal(MenuProgram& program) { program.Click("OPEN_ITEMS"); }
static void arsenalgun(MenuProgram& program) {
    arsenal(program);
    program.Wheel(-20);
    // InRow counts from the first row in view, as menu_arsenal_all relies on too. So this is the
    // seventh row seen after the wheel has turned, not the seventh item of the list.
    program.Click(program.InRow("ITEM_LIST", 6));
}

// The proving ground's bay.
static void bay(MenuProgram& program) {
    program.Click("PLAY_ALONE");
    program.ClickItem("IA_LIST", "Proving Ground");
    program.Click("ACCEPT");
    program.Tick(2);
    program.ComeIn();
    // The search does not stop at a find: with several bays on the map the player ends up at the
    // last one, one unit above its position.
    for (const DCB& object : dcb_Static())
        if (object.item && object.item->attrib2 & ITEM2_VEHICLE_BAY)
            player_Local->pose.position = object.pose.position + FixedVec{0, 0, FIXED_ONE};
    // The position was written directly, without a walk, so the motion state has to begin afresh
    // at the new place.
    sim_ResetMotionState(player_Local);
    program.Tick(30);
    program.Key('F');
    program.Tick(5);
}
static void bayhelicopter(MenuProgram& program) {
    bay(program);
    program.Click(program.InRow("ITEM_LIST", 5));
}

static void armory(MenuProgram& program) {
    program.Click("PLAY_ALONE");
    program.ClickItem("IA_LIST", "1.");
    program.Click("ACCEPT");
    program.Tick(20);
    cine_Stop();
    program.WalkToArmory();
    program.Key('F');
}
static void armory_match(MenuProgram& program) {
    program.StayOnThisMachine();
    host(program);
    program.Click("RADIO_TAB_HOST_MISSIONS");
    program.ClickItem("MISSION_LIST", "Cove Farm: Team");
    program.Click("ADD_MISSIONS");
    program.Click("START_GAME");
    // No walk is needed here: before a match begins the key opens the armory anywhere. The hundred
    // ticks must therefore end before the countdown does.
    program.Tick(100);
    program.Key('F');
}

static void credits(MenuProgram& program) {
    program.Click("SHOW_CREDITS");
    // Draws the roll alone, 740 times, to bring it well along before Show takes the whole page.
    for (int frame = 0; frame < 740; ++frame) program.Find("ROLL")->Draw();
}

static void deployment(MenuProgram& program) {
    program.ChooseMission();
    // There is no ComeIn here, unlike in the functions below: the picture is of the page that
    // stands before the player enters.
    program.Tick(70);
}

static void paused(MenuProgram& program) {
    program.ChooseMission();
    program.ComeIn(1);
    program.Key(KEY_ESCAPE);
    program.MoveTo(program.Middle("HIDDEN_BACK"));
}

static void commandmap(MenuProgram& program) {
    program.ChooseMission();
    program.ComeIn(1);
    program.Tick(70);
    // Letters follow one another from KEY_A, so this is KEY_A + 14, the key O.
    program.Key(KEY_A + 'O' - 'A');
    // The first entry spells out std::pair, which gives the list its type; the second can then
    // leave it out. Each waypoint goes the whole way: button, place, name, Enter.
    for (auto [place, name] : {std::pair{MenuPoint{250, 200}, "Meet here"}, {{420, 330}, "Lookout"}}) {
        program.Click("CREATE_WAYPOINTS");
        program.Click(place);
        program.Type(name);
        program.Key(KEY_ENTER);
    }
    program.Click("GOCODE_VICTOR");
    program.Click("CHAT_TEXT");
    program.Type("The road is clear.");
    program.Click("CHAT_ALL");
    // Rests just beside the second waypoint, which was set at 420, 330.
    program.MoveTo({440, 335});
}
static void waypointname(MenuProgram& program) {
    commandmap(program);
    program.Click("CREATE_WAYPOINTS");
    program.Click(MenuPoint{120, 400});
    // No Enter follows, so the picture shows the name while it is being typed.
    program.Type("Third");
}

static void question(MenuProgram& program) {
    paused(program);
    program.Click("ABORT");
}

static void death(MenuProgram& program) {
    program.ChooseMission();
    program.ComeIn(2);
    program.Tick(700);
    person_Hurt(player_Local, 1000, 0);
    program.Tick(10);
    program.Tick(240);
}

static void message(MenuProgram& program) {
    program.ChooseMission();
    // Stands in for a load that failed: the error is listed first, then the reason to leave is
    // set, and the ticks let the game act on both.
    main_AddMissionError(1, "Mission", "island.bms");
    game_ExitReason = EXIT_LOAD_FAILED;
    program.Tick(4);
}

static void picture(MenuProgram& program) {
    program.Click("OPEN_OPTIONS");
    program.Click("TERRAINTEX");
}

static void player(MenuProgram& program) {
    program.Click("OPEN_PLAYER");
    program.Tick(200);
}

static void playerred(MenuProgram& program) {
    program.Click("OPEN_PLAYER");
    program.Click("SIDE_RED");
    program.MoveTo(program.Middle("PLAYER_PREVIEW"));
    program.Tick(120);
    // Clicked last, as it takes the pointer off the preview and leaves the list of weapons open
    // for the picture.
    program.Click("PRIMARY");
}

static void video(MenuProgram& program) {
    program.Click("OPEN_OPTIONS");
    program.Click("VIDEOQUALITY");
}

static void sound(MenuProgram& program) {
    program.Click("OPEN_OPTIONS");
    program.Click("RADIO_TAB_SOUND");
}

// One key is bound to two actions.
static void controls(MenuProgram& program) {
    program.Click("OPEN_OPTIONS");
    program.Click("RADIO_TAB_CONTROLS");
    MenuRect table = program.Find("CONTROL_MAPPING")->GetScreenRect();
    // Measured from the table's corner, so the point follows the table wherever the size of the
    // screen puts it.
    MenuPoint row{table.left + 200, table.top + 60};
    program.Click(row);
    program.DoubleClick(row);
    program.Key('E');
}

static void expansions(MenuProgram& program) {
    program.Click("OPEN_OPTIONS");
    program.Click("RADIO_TAB_MODS");
    // Relies on Show having called test_InstallDawn before the program started.
    program.Click(program.InRow("AVAIL_LIST", 1));
}

static void play(MenuProgram& program) {
    program.Click("OPEN_OPTIONS");
    program.Click("RADIO_TAB_GAME");
}

static void pausedoptions(MenuProgram& program) {
    paused(program);
    program.Click("OPEN_OPTIONS");
}

// A mission after its picture has got another size.
static void newsize(MenuProgram& program) {
    pausedoptions(program);
    program.Click("RESOLUTION");
    _ListWnd& list = program.Find<_ComboWnd>("RESOLUTION")->GetList();
    // Stops at the last item if none begins with the wanted size. Rows are 22 high and 11 is the
    // middle of one, so item 3 is clicked 77 below the top; this holds while the list is not
    // scrolled.
    int item = 0;
    while (item < list.GetItemCount() - 1 && !list.GetItemText(item).starts_with("1280x720")) ++item;
    MenuRect rect = list.GetScreenRect();
    program.Click({rect.left + 20, rect.top + 11 + 22 * item});
    program.Click("OPT_ACCEPT");
    program.Click("QUERY_YES");
    program.Tick(5);
}
// The 23 things of the arsenal, each as its window shows it.
SHOT(menu_arsenal_all) {
    MenuProgram program(800, 600);
    SideView clock;
    program.Click("OPEN_ITEMS");
    MenuRect window = program.Find("ITEM_DISPLAY")->GetScreenRect();
    auto* list = program.Find<_ListWnd>("ITEM_LIST");
    // Room for 24 pictures. With more items than that the copying below would write past the
    // sheet, so ROWS has to grow with the list.
    constexpr int COLUMNS = 6, ROWS = 4;
    Picture sheet(COLUMNS * window.Width(), ROWS * window.Height());
    for (int item = 0; item < list->GetItemCount(); ++item) {
        list->ScrollTo(item);
        // Near its end the list cannot scroll an item to the top, so the row is counted from the
        // first one in view: item 20 with row 15 on top is row 5.
        program.Click(program.InRow("ITEM_LIST", item - list->GetFirstRow()));
        Picture page = program.Draw();
        // Item 8 goes to column 2 of row 1, counted from 0.
        int left = item % COLUMNS * window.Width(), top = item / COLUMNS * window.Height();
        for (int y = 0; y < window.Height(); ++y)
            std::copy_n(&page.pixels[static_cast<size_t>((window.top + y) * page.width + window.left)], window.Width(),
                        &sheet.pixels[static_cast<size_t>((top + y) * sheet.width + left)]);
    }
    return sheet;
}

SHOT(menu_newsize) {
    MenuProgram program(800, 600);
    newsize(program);
    return program.Draw();
}

static void gallery(MenuProgram& program) {
    program.Click("CHECK");
    program.Click({690, 76});
    program.Click({500, 140});
    program.Click("NAME");
    program.Type("a<b\\c");
    program.Click("COMBO");
    for (int frame = 0; frame < 200; ++frame) program.Find("ROLL")->Draw();
}

static Picture Show(void (*page)(MenuProgram&), int width, int height) {
    // Installed before the program is made, since it opens this menu as it starts.
    if (page == gallery) test_InstallGallery();
    if (page == expansions) test_InstallDawn();
    MenuProgram program(width, height, page == gallery ? "gallery" : "");
    page(program);
    // Made after the page function, whose ticks still run by the usual clock, and gone before the
    // program is, as locals end in reverse order.
    SideView clock;
    return program.Draw();
}

// clang-format off
#define PAGE(name)                                            \
    SHOT(menu_##name##_800) { return Show(name, 800, 600); }   \
    SHOT(menu_##name##_1024) { return Show(name, 1024, 768); } \
    SHOT(menu_##name##_1920) { return Show(name, 1920, 1080); } \
    SHOT(menu_##name##_2560) { return Show(name, 2560, 1080); }
// clang-format on

SHOT(readme_menu) { return Show(startup, 1280, 720); }

PAGE(startup)
PAGE(missions)
PAGE(lan)
PAGE(host)
PAGE(host_rules)
PAGE(host_missions)
PAGE(host_items)
PAGE(results)
PAGE(arsenal)
PAGE(arsenalgun)
PAGE(bay)
PAGE(bayhelicopter)
PAGE(armory)
PAGE(armory_match)
PAGE(credits)
PAGE(deployment)
PAGE(paused)
PAGE(commandmap)
PAGE(waypointname)
PAGE(question)
PAGE(death)
PAGE(message)
PAGE(picture)
PAGE(player)
PAGE(playerred)
PAGE(video)
PAGE(sound)
PAGE(controls)
PAGE(play)
PAGE(expansions)
PAGE(pausedoptions)
PAGE(gallery)
