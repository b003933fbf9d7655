// Games with others from the menus: setting one up, finding one and joining it.
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "menu/browser/lanlist.h"
#include "menu/web/client.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/table/table.h"
#include "missions/load/bms.h"
#include "missions/missiontable.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "platform/desktop/input.h"
#include "server/cycle.h"
#include "server/slots/slots.h"
#include "support/menu.h"
#include "support/online/scriptedserver.h"
#include "support/party/partyclicks.h"
#include "support/program.h"
#include "vexa/np/connection.h"
#include "vexa/np/enumerator.h"
#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>
#include <unistd.h>

class HostScreen : public testing::Test {
protected:
    HostScreen() {
        program.StayOnThisMachine();
        program.Click("OPEN_LAN");
        program.Click("LAN_HOSTGAME");
    }
    bool MayStart() const { return program.Find("START_GAME")->IsEnabled(); }
    // Rows stand under the header, 22 high.
    void ClickCell(const char* table, int row, int x) {
        MenuRect rect = program.Find(table)->GetScreenRect();
        program.Click({rect.left + x, rect.top + 30 + 22 * row});
    }
    void AddFirstMission() {
        program.Click("RADIO_TAB_HOST_MISSIONS");
        program.Click(program.InRow("MISSION_LIST", 0));
        program.Click("ADD_MISSIONS");
    }

    MenuProgram program;
};

TEST_F(HostScreen, StartsOnlyWithAMissionAndAClass) {
    EXPECT_FALSE(MayStart());
    AddFirstMission();
    EXPECT_TRUE(MayStart());
    program.Click("RADIO_TAB_HOST_ITEMS");
    program.Click("CLASS_NEVER");
    EXPECT_FALSE(MayStart());
    ClickCell("CLASS_LIST", 1, 200);
    EXPECT_TRUE(MayStart());
    EXPECT_EQ(cfg_Settings.avail_class[6], 1);

    program.Click("RADIO_TAB_HOST_MISSIONS");
    ClickCell("SELECTED_MISSIONS", 0, 20);
    program.Click("REMOVE_MISSIONS");
    EXPECT_FALSE(MayStart());
    program.Click("START_GAME");
    EXPECT_EQ(program.State(), "MainMenu");
}

TEST_F(HostScreen, AFilterHidesOtherGamesAndThoseThatAreChosen) {
    AddFirstMission();
    auto* list = program.Find<_ListWnd>("MISSION_LIST");
    EXPECT_FALSE(list->IsItemShown(0));
    program.Click("GAME_TYPE");
    int shown = 0;
    for (int i = 0; i < list->GetItemCount(); ++i) {
        if (!list->IsItemShown(i)) continue;
        ++shown;
        EXPECT_EQ(mission_Table[static_cast<size_t>(list->GetItemValue(i))].gameType, GAMETYPE_DM);
    }
    EXPECT_GT(shown, 0);
    ClickCell("SELECTED_MISSIONS", 0, 20);
    program.Click("REMOVE_MISSIONS");
    EXPECT_FALSE(list->IsItemShown(0));
}

// One after another, while the pointer rests.
TEST_F(HostScreen, ADoubleClickAddsWhatItHitsAndLeavesTheListWhereItIs) {
    program.Click("RADIO_TAB_HOST_MISSIONS");
    auto* list = program.Find<_ListWnd>("MISSION_LIST");
    auto* chosen = program.Find<_TableWnd>("SELECTED_MISSIONS");
    std::vector<int> offered;
    for (int i = 0; i < list->GetItemCount(); ++i) offered.push_back(list->GetItemValue(i));
    for (size_t row : {2, 3, 4}) {
        program.DoubleClick(program.InRow("MISSION_LIST", 2));
        ASSERT_EQ(chosen->GetRowCount(), static_cast<int>(row) - 1);
        EXPECT_EQ(chosen->GetRowData(chosen->GetRowCount() - 1), offered[row]);
        EXPECT_EQ(list->GetFirstRow(), 0);
    }
}

TEST_F(HostScreen, WhatIsChosenIsHosted) {
    program.Click("GAME_NAME");
    program.Key(KEY_END);
    program.Type(" II");
    program.Click("SERVER_PASSWORD");
    program.Type("owl");
    program.Click("ALLOW_SPECTATORS");
    program.Click("RADIO_TAB_HOST_RULES");
    program.Click("TEAM_FF");
    for (int i = 0; i < 3; ++i) program.Click("MAX_FF_KILLS");   // from 5 over 10 and 20 to any number
    program.Click("RADIO_TAB_HOST_ITEMS");
    program.Click("WPN_ALWAYS");
    ClickCell("WEAPON_LIST", 0, 260);
    AddFirstMission();
    AddFirstMission();
    program.Click("START_GAME");
    ASSERT_EQ(program.State(), "Game Loop");
    EXPECT_EQ(server_MissionCycle().entries.size(), 2u);
    EXPECT_TRUE(net_Manager.hosting);
    EXPECT_EQ(net_Manager.session.name, "Tarnwatch II");
    EXPECT_EQ(net_Manager.session.password, "owl");
    EXPECT_EQ(cfg_Settings.mpnumspectatorsmax, -1);
    EXPECT_FALSE(cfg_Settings.mpattrib & RULE_NO_FRIENDLY_FIRE);
    EXPECT_LT(game_Match.maxfriendlykills, 0);   // at 0 the first one sends a player away
    EXPECT_EQ(std::ranges::count(cfg_Settings.avail_wpn, 2, [](const auto& weapon) { return weapon.second; }), 1);
    EXPECT_TRUE(cfg_Settings.avail_wpn.contains("WPN_MEDPACK"));   // no armory offers it, but a host may forbid it
}

TEST_F(HostScreen, OnlineTheServicesPageForHostsIsAsked) {
    ScriptedServer server;
    web_SetServiceHost(SERVICE_START_PAGE, server.Url());
    mnu_Menu->SetVariable("@HOST_URL@", "/host", {.is_download = true, .site = server.Url()});
    mnu_Menu->OnPageRead("http://stranger.invalid/", {});   // has come since
    cfg_Settings.networkconnecttype = NET_ONLINE;
    AddFirstMission();
    program.Click("START_GAME");
    for (int i = 0; i < 3; ++i) {
        program.Tick();
        server.Tick();
    }
    EXPECT_EQ(program.State(), "MainMenu");
    EXPECT_TRUE(mnu_Menu->IsActiveScreen("LAN_MULTI_PLAYER"));   // where the player has come from
    ASSERT_EQ(server.requests.size(), 1u);
    EXPECT_TRUE(server.requests[0].starts_with("GET /host?"));
    EXPECT_NE(server.requests[0].find("Cookie: PLoad=;\r\nCookie: EXP=;\r\n"), std::string::npos) << server.requests[0];
    cfg_Settings.networkconnecttype = NET_LAN;
}

TEST_F(HostScreen, AnAddressThatCannotBeOpenedEndsTheWaiting) {
    ProblemLog problems;
    mnu_Menu->SetVariable("@HOST_URL@", "https://example.org/host");   // the menus speak "http" only
    cfg_Settings.networkconnecttype = NET_ONLINE;
    AddFirstMission();
    program.Click("START_GAME");
    EXPECT_TRUE(mnu_Menu->FindWindow("QZ_MULTI_PLAYER", "ERROR_TEXT"));
    cfg_Settings.networkconnecttype = NET_LAN;
}

TEST_F(HostScreen, ValuesThatNoChoiceOffersStay) {
    program.Click("BACK");
    program.Click("BACK");
    cfg_Settings.mpmaxplayers = 37;
    cfg_Settings.country = "XYZ";
    cfg_Settings.mphostspectatorpassword = std::string(40, 'p');
    program.Click("OPEN_LAN");
    program.Click("LAN_HOSTGAME");
    EXPECT_EQ(program.Find<_SpinListWnd>("MAX_PLAYERS")->GetCurrentText(), "37");
    program.Click("BACK");
    EXPECT_EQ(cfg_Settings.mpmaxplayers, 37);
    EXPECT_EQ(cfg_Settings.country, "XYZ");
    EXPECT_EQ(cfg_Settings.mphostspectatorpassword, std::string(40, 'p'));
}

TEST_F(HostScreen, WhoCannotHostReadsWhy) {
    ProblemLog problems;
    cfg_Settings.mpipaddressstring = "192.0.2.1";   // no address of this machine
    AddFirstMission();
    program.Click("START_GAME");
    ASSERT_EQ(program.Screen(), "POST_MENU");
    EXPECT_EQ(program.Find<_StaticWnd>("HEADING")->GetText(), "THE GAME CANNOT START");
    EXPECT_TRUE(program.Find<_StaticWnd>("MESSAGE")->GetText().starts_with("No network port is free."));
    program.Click("OK");
    EXPECT_EQ(program.Screen(), "MULTI_PLAYER_HOST");
    program.Click("BACK");
    program.Click("LAN_SEARCH");
    EXPECT_EQ(program.Screen(), "POST_MENU");
}

TEST(LanScreen, WhoHasNoNameIsAskedForOne) {
    MenuProgram program;
    *profile_Current() = {};
    program.Click("OPEN_LAN");
    program.Click("LAN_HOSTGAME");   // covered by the question
    EXPECT_EQ(program.Screen(), "LAN_MULTI_PLAYER");
    program.Type(" ");
    program.Key(KEY_ENTER);
    EXPECT_TRUE(program.Find("NAME_WINDOW")->IsVisible());
    program.Type("V#ic ");
    program.Key(KEY_ENTER);
    EXPECT_FALSE(program.Find("NAME_WINDOW")->IsVisible());
    EXPECT_EQ(program.Find<_SpinListWnd>("PLAYERCHOICE")->GetCurrentText(), "Vic");
    profile_Load();   // as the next start does
    EXPECT_EQ(profile_Store.profiles[0].name, "Vic");

    *profile_Current() = {};   // who wants none plays without
    program.Click("BACK");
    program.Click("OPEN_LAN");
    program.Key(KEY_ESCAPE);
    program.Click("LAN_HOSTGAME");
    EXPECT_EQ(program.Screen(), "MULTI_PLAYER_HOST");
}

// With /JOIN, too. Who gives none goes on all the same.
TEST(CommandLine, WhoJoinsWithoutANameIsAskedForOne) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .arguments = {"/SERVEONLY"}});
    auto joinedAs = [&](const char* name) {
        auto isThere = [](std::string wanted) {
            return std::ranges::any_of(server_Slots(), [&](const auto& s) { return s.inUse && s.name == wanted; });
        };
        return party.Until([&] { return host.Ask(isThere, std::string(name)); }, 10);
    };
    auto join = [&](const char* folder) -> PartyMember& {
        PartyMember& guest = party.Join(folder, {.width = 320, .height = 240, .nameless = true});
        auto isAsked = [] { return mnu_Menu && mnu_Menu->IsActiveScreen("LAN_MULTI_PLAYER"); };
        EXPECT_TRUE(party.Until([&] { return guest.Ask(isAsked); }, 5)) << guest.State() << guest.Log();
        return guest;
    };
    PartyMember& vic = join("First");
    party_Type(party, vic, "Victoria the Second");
    EXPECT_TRUE(joinedAs("Victoria the Sec")) << "the box takes no more letters than are kept";
    vic.Ask([] { profile_Load(); });   // as the next start does
    EXPECT_FALSE(vic.Ask([] { return profile_Current()->noName; }));
    party.Remove(&vic);

    join("Second").Ask([] {
        for (bool down : {true, false}) key_OnKey({.code = KEY_ESCAPE, .down = down});
    });
    EXPECT_TRUE(joinedAs("New Player"));
}

// With /HOST likewise, and what is wrong with the game is read then.
TEST(CommandLine, WhoHostsAndPlaysWithoutANameIsAskedForOne) {
    for (const char* mission : {"arena_dm", "gone"}) {
        Party party;
        PartyMember& host = party.Start("Host", {.arguments = {"/HOST", "host.cfg", "/MANY"},
                                                 .width = 320,
                                                 .height = 240,
                                                 .files = {{"host.cfg", text_Format("mission \"%s\"\n", mission)}},
                                                 .nameless = true});
        auto isAsked = [] { return mnu_Menu && mnu_Menu->IsActiveScreen("LAN_MULTI_PLAYER"); };
        ASSERT_TRUE(party.Until([&] { return host.Ask(isAsked); }, 5)) << host.State() << host.Log();
        party_Type(party, host, "Holt");
        if (mission == std::string_view("gone")) {
            EXPECT_TRUE(party.Until([&] { return host.Ask([] { return mnu_Menu->IsActiveScreen("POST_MENU"); }); }, 5));
        } else {
            EXPECT_TRUE(party.Until([&] { return host.State() == "Game Loop"; }, 5));
            EXPECT_EQ(host.Ask([] { return server_GetHostSlot()->name; }), "Holt");
        }
    }
}

TEST(HostedServer, ShowsItsMenuOverItsScreen) {
    MenuProgram program(640, 480);
    program.StayOnThisMachine();
    program.Click("OPEN_LAN");
    program.Click("LAN_HOSTGAME");
    program.Click("SERVERTYPE");
    program.Click("RADIO_TAB_HOST_MISSIONS");
    program.Click(program.InRow("MISSION_LIST", 0));
    program.Click("ADD_MISSIONS");
    program.Click("START_GAME");
    program.Tick(20);
    EXPECT_EQ(net_Manager.role, ROLE_SERVER);
    Picture screen = program.Draw();
    program.Key(KEY_ESCAPE);
    Picture menu = program.Draw();
    int changed = 0;
    for (size_t i = 0; i < menu.pixels.size(); ++i) changed += menu.pixels[i] != screen.pixels[i];
    EXPECT_GT(changed, std::ssize(menu.pixels) / 10);
    program.Click("ABORT");
    program.Click("CONFIRM_YES");
    program.Tick(3);
    EXPECT_EQ(program.Screen(), "MULTI_PLAYER_HOST");
}

// With a window: a server without one just ends.
static std::string ReadWhyNothingIsHosted(const std::string& mission, const std::string& file) {
    Party party;
    PartyMember& host =
        party.Start("Host", {.arguments = {"/HOST", "host.cfg", "/MANY"},
                             .width = 800,
                             .height = 600,
                             .files = {{"host.cfg", "mission \"" + mission + "\"\n"}, {"own.bms", file}}});
    party.Until([&] { return host.State() == "MainMenu"; });   // the errors stand for a while
    EXPECT_EQ(host.State(), "MainMenu");
    return host.Ask([] { return mnu_Menu->Find<_StaticWnd>("POST_MENU", "MESSAGE")->GetText(); });
}

TEST(HostFile, AMissionThatIsMissingOrDamagedLeadsIntoTheMenus) {
    test_UseContent();
    Bytes arena;
    MissionFile mission;
    ASSERT_TRUE(file_ReadAll("arena_dm.bms", &arena) && bms_Read(arena, "arena_dm.bms", &mission));
    std::strcpy(mission.header.terrain, "gone");
    arena = bms_Write(mission);
    std::string groundless(arena.begin(), arena.end());
    EXPECT_EQ(ReadWhyNothingIsHosted("gone", groundless), "There is no mission \"gone\".");
    EXPECT_TRUE(ReadWhyNothingIsHosted("own", groundless).starts_with("The mission could not be loaded.\n"));
}

// Windows that come by download have no name of the page's own; one that the page lacks must get no password.
TEST_F(HostScreen, ADownloadIsShownNoPassword) {
    cfg_Settings.mphostgamepassword = "owl";
    mnu_Menu->RemoveWindow("MULTI_PLAYER_HOST", "SERVER_PASSWORD");
    PageBlocks page;
    std::string built =
        "{ACTION: REPLACE TYPE: WINDOW SCREEN: MULTI_PLAYER_HOST NAME: HOSTMNX PARENT: HOST_PAGE\n" +
        test_Window("PLAIN", "HOSTMNX", {0, 0, 99, 99}, test_Window("EDIT", "SERVER_PASSWORD", {0, 0, 99, 20})) + "}";
    const PageOrigin service{.is_download = true, .site = "http://example.org"};   // strangers may not even do this
    web_SetServiceHost(SERVICE_START_PAGE, service.site);
    mnu_Menu->ApplyPageBlocks("http://example.org/", built, page, service);
    auto* planted = program.Find<_StaticWnd>("SERVER_PASSWORD");
    ASSERT_TRUE(planted);
    EXPECT_EQ(planted->GetText(), "");
    program.Click("BACK");
    program.Click("BACK");
    EXPECT_EQ(cfg_Settings.mphostgamepassword, "owl");
}

static void Press(PartyMember& member, const char* window) {
    member.Ask([](std::string name) { mnu_Menu->FindWindow({}, name)->Press(); }, std::string(window));
}

static int CountGames(PartyMember& member) {
    return member.Ask([] {
        auto* games = mnu_Menu->Find<_ListWnd>({}, "LAN_GAME_LIST");
        return games ? games->GetItemCount() : -1;
    });
}

static PartyMember& OpenLanScreen(Party* party, const char* name) {
    GameSettings settings;
    settings.mplanservertojoinport = {party->port, party->port, 1, 0};
    PartyMember& guest = party->Start(name, {.arguments = {"/MANY"}, .settings = settings});
    party->Tick(2);
    Press(guest, "OPEN_LAN");
    EXPECT_TRUE(party->Until([&] { return CountGames(guest) >= 0; }));
    return guest;
}

static void ClickFirstLine(Party* party, PartyMember& member, const char* list) {
    member.Ask(
        [](std::string name) {
            MenuRect games = mnu_Menu->FindWindow({}, name)->GetScreenRect();
            MenuPoint at = mnu_Menu->GetScale().ToScreen(MenuPoint{games.left + 20, games.top + 10});
            for (MouseAction action : {MouseAction::Move, MouseAction::Press, MouseAction::Release})
                mouse_OnInput({.action = action, .x = at.x, .y = at.y, .button = 1});
        },
        std::string(list));
    party->Tick(2);
}

static void FindOneGame(Party* party, PartyMember& guest) {
    Press(guest, "LAN_SEARCH");   // unless it searches already
    ASSERT_TRUE(party->Until([&] { return CountGames(guest) == 1; }));
    ClickFirstLine(party, guest, "LAN_GAME_LIST");
}

static void Write(PartyMember& member, const char* window, const char* text) {
    member.Ask([](std::string name, std::string value) { mnu_Menu->Find<_StaticWnd>({}, name)->SetText(value); },
               std::string(window), std::string(text));
}

TEST(LanScreen, AGameIsFoundAndJoined) {
    Party party;
    party.Host({.mission = "arena_dm.bms", .lines = "game_name \"<B>Owls\"\nmphostgamepassword \"hoot\"\n"});
    PartyMember& guest = OpenLanScreen(&party, "Vic");
    Press(guest, "LAN_JOINGAME");   // with nothing chosen
    party.Tick(2);
    EXPECT_EQ(guest.State(), "MainMenu");

    // It searches by itself, also for who comes back.
    ASSERT_TRUE(party.Until([&] { return CountGames(guest) == 1; }));
    Press(guest, "LAN_HOSTGAME");
    party.Tick(2);
    Press(guest, "BACK");
    party.Tick(2);
    ASSERT_TRUE(party.Until([&] { return CountGames(guest) == 1; }));
    ClickFirstLine(&party, guest, "LAN_GAME_LIST");
    Write(guest, "JOIN_PASSWORD", "hoot");
    auto listed = [] { return std::string(mnu_Menu->Find<_ListWnd>({}, "LAN_GAME_LIST")->GetItemText(0)); };
    EXPECT_TRUE(guest.Ask(listed).starts_with("\\<B>Owls (1/")) << guest.Ask(listed);
    EXPECT_TRUE(guest.Ask(listed).ends_with("Deathmatch, with a password")) << guest.Ask(listed);
    EXPECT_FALSE(guest.Ask([] { return mnu_Menu->FindWindow({}, "JOIN_WATCH")->IsVisible(); }));
    Press(guest, "LAN_JOINGAME");
    EXPECT_TRUE(party.Until([&] { return guest.State() == "Game Loop"; })) << guest.Log();
}

TEST(LanScreen, OneMachineWithManyGamesHidesNobodys) {
    Party party;
    party.Host({.mission = "arena_dm.bms", .lines = "game_name \"Owls\"\n"});
    PartyMember& guest = OpenLanScreen(&party, "Vic");
    guest.Ask([] {
        VexaNPEnumerator* search = net_Manager.client->enumerator;
        search->PurgeSessions();
        VexaNPSessionInfo info;
        info.name = "False";
        info.numbers[0] = SERVER_LAN | SERVER_NOT_ONLINE;
        info.asked.tag = search->tag;
        for (int port = 1; port <= 40; ++port) search->OnReply(ADDRESS_SELF + (1 << 24), port, info);
    });
    auto listsOwls = [] {
        auto* games = mnu_Menu->Find<_ListWnd>({}, "LAN_GAME_LIST");
        for (int i = 0; games && i < games->GetItemCount(); ++i)
            if (games->GetItemText(i).starts_with("Owls")) return true;
        return false;
    };
    EXPECT_TRUE(party.Until([&] { return guest.Ask(listsOwls); }, 5));
    EXPECT_EQ(CountGames(guest), 32);
}

TEST(LanScreen, AGameThatHasEndedIsForgottenAndHoldsNobodyUp) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms"});
    PartyMember& guest = OpenLanScreen(&party, "Vic");
    FindOneGame(&party, guest);
    host.Kill();
    Press(guest, "LAN_JOINGAME");
    ASSERT_TRUE(party.Until([&] { return guest.State() == "PreMenu"; }, 1));
    EXPECT_TRUE(party.Until([&] { return guest.State() == "MainMenu"; }, 3));
    EXPECT_NE(guest.Log().find("The server did not answer."), std::string::npos) << guest.Log();

    PartyMember& second = party.Host({.mission = "arena_dm.bms", .name = "Second"});
    PartyMember& ann = OpenLanScreen(&party, "Ann");
    FindOneGame(&party, ann);
    second.Kill();
    EXPECT_TRUE(party.Until([&] { return CountGames(ann) == 0; }, 12));
    EXPECT_FALSE(ann.Ask([] { return mnu_Menu->FindWindow({}, "LAN_JOINGAME")->IsEnabled(); }));
}

TEST(LanScreen, AGuestChoosesASideOrOnlyWatches) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms",
                                    .lines = "startdelay 1\nautobalance 0\nmpnumspectatorsmax 2\n"
                                             "mphostspectatorpassword \"peek\"\n"});
    PartyMember& vic = OpenLanScreen(&party, "Vic");
    FindOneGame(&party, vic);
    vic.Ask([] { mnu_Menu->Find<_SpinListWnd>({}, "JOIN_SIDE")->SelectValue(2); });
    Press(vic, "LAN_JOINGAME");
    PartyMember& ann = OpenLanScreen(&party, "Ann");
    FindOneGame(&party, ann);
    Write(ann, "WATCH_PASSWORD", "peek");
    Press(ann, "JOIN_WATCH");
    party.Tick(2);
    Press(ann, "LAN_JOINGAME");

    auto slotOf = [](std::string name) {
        for (const ServerPlayerSlot& slot : server_Slots())
            if (slot.inUse && slot.name == name) return slot.isSpectator ? -1 : static_cast<int>(slot.team);
        return -2;
    };
    auto isThere = [&](const char* name) { return host.Ask(slotOf, std::string(name)) != -2; };
    ASSERT_TRUE(party.Until([&] { return isThere("Vic") && isThere("Ann"); })) << vic.Log() << ann.Log();
    EXPECT_EQ(host.Ask(slotOf, std::string("Vic")), 2);
    EXPECT_EQ(host.Ask(slotOf, std::string("Ann")), -1);
}

// It is hidden until a game is chosen: nobody would see that it is still ticked.
TEST(LanScreen, OnlyWatchIsUntickedForWhoComesBack) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 1\nmpnumspectatorsmax 2\n"});
    PartyMember& vic = OpenLanScreen(&party, "Vic");
    FindOneGame(&party, vic);
    Press(vic, "JOIN_WATCH");
    party.Tick(2);
    Press(vic, "BACK");
    party.Tick(2);
    Press(vic, "OPEN_LAN");
    party.Tick(2);
    FindOneGame(&party, vic);
    Press(vic, "LAN_JOINGAME");
    auto watches = [] { return server_Slots()[1].isSpectator; };
    ASSERT_TRUE(party.Until([&] { return host.Ask([] { return server_Slots()[1].inUse; }); })) << vic.Log();
    EXPECT_FALSE(host.Ask(watches));
}

// The death screen shows it.
TEST(LanScreen, WhoDoesNotGetTheSideReadsWhy) {
    Party party;
    party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 1\nbalance_join 1\n"});
    PartyMember& vic = OpenLanScreen(&party, "Vic");
    FindOneGame(&party, vic);
    vic.Ask([] { mnu_Menu->Find<_SpinListWnd>({}, "JOIN_SIDE")->SelectValue(1); });   // where the host is
    Press(vic, "LAN_JOINGAME");
    auto notice = [&] { return vic.Ask([] { return client_State.server_notice; }); };
    ASSERT_TRUE(party.Until([&] { return !notice().empty(); })) << vic.Log();
    EXPECT_EQ(notice(), "You cannot choose your side here: the host deals them.");
    for (const char* answer : {"", "You may change sides again in 60 seconds."}) {
        vic.Ask([] {
            client_State.server_notice.clear();
            client_SendTeamChange();
        });
        party.Tick(30);
        EXPECT_EQ(notice(), answer);
    }
}

// A page of its own needs nothing of the LAN screen.
TEST(LanList, FindsTwoGamesOnTheNetworkAndJoinsOne) {
    const int first = 20000 + getpid() % 10000, last = first + 9;   // out of reach of the system's free ports
    std::string ports = text_Format("mplanserverportmin %d\nmplanserverportmax %d\n", first, last);
    Party party;
    party.Host({.mission = "arena_dm.bms", .lines = ports + "game_name \"Owls\"\n", .name = "First"});
    PartyMember& larks =
        party.Host({.mission = "arena_dm.bms", .lines = ports + "game_name \"Larks\"\n", .name = "Second"});
    GameSettings settings;
    settings.mplanservertojoinport = {first, last, 1, 0};
    PartyMember& guest = party.Start("Vic", {.arguments = {"/MANY"}, .settings = settings});
    party.Tick(2);
    guest.Ask(
        [](std::string page) {
            mnu_Menu->LoadScreenFile(page, "FRIENDS", PAGE_TEXT);
            mnu_Menu->ActivateScreen("FRIENDS", PUSH_HISTORY);
        },
        test_Screen("FRIENDS",
                    test_Window("LAN_LIST", "GAMES", {0, 0, 400, 200}, "<MIN_ITEM_HEIGHT>20</MIN_ITEM_HEIGHT>")));

    Press(guest, "LANSEARCH");
    auto names = [&] {
        return guest.Ask([] {
            auto* games = mnu_Menu->Find<_ListWnd>({}, "GAMES");
            std::string text;
            for (int i = 0; games && i < games->GetItemCount(); ++i) text += games->GetItemText(i).substr(0, 4);
            return text;
        });
    };
    EXPECT_TRUE(party.Until([&] { return names() == "LarkOwls"; })) << names();
    ClickFirstLine(&party, guest, "GAMES");
    Press(guest, "LANJOIN");
    auto countGuests = [] {
        return static_cast<int>(std::ranges::count_if(
            server_Slots(), [](const ServerPlayerSlot& slot) { return slot.inUse && !slot.isHostSlot; }));
    };
    EXPECT_TRUE(party.Until([&] { return larks.Ask(countGuests) == 1; })) << guest.Log();
}

TEST(LanList, ShowsGamesByNameAndAsksToJoinOrSearch) {
    static std::vector<std::string> heard;
    heard.clear();
    TestMenu menu;
    menu.Open("LAN", test_Window("LAN_LIST", "GAMES", {0, 0, 200, 200},
                                 "<MIN_ITEM_HEIGHT>20</MIN_ITEM_HEIGHT>"
                                 "<JOIN_BUTTON><POSITION><LEFT>0</LEFT><TOP>220</TOP><WIDTH>90</WIDTH>"
                                 "<HEIGHT>20</HEIGHT></POSITION></JOIN_BUTTON>"
                                 "<SEARCH_BUTTON><POSITION><LEFT>100</LEFT><TOP>220</TOP><WIDTH>90</WIDTH>"
                                 "<HEIGHT>20</HEIGHT></POSITION></SEARCH_BUTTON>"));
    mnu_Menu->AddHandler([](ListenerEvent event, const MenuEventData& data, int) {
        if (event == MENU_LAN_SEARCH) heard.emplace_back("search");
        if (event == MENU_LAN_JOIN) heard.emplace_back(data.text);
    });
    for (const char* name : {"C", "A", "B"}) menu->AddLanGame({name, std::string(name) + ":1"});
    auto* list = menu.Get<_LanWnd>("GAMES");
    EXPECT_EQ(list->GetItemText(0), "A");
    EXPECT_EQ(list->GetItemValue(0), 1);
    EXPECT_FALSE(menu.Get("LANJOIN")->IsEnabled());

    menu.Click(150, 230);
    menu.Click(20, 10);
    menu.Click(20, 230);
    menu->AddLanGame({"D", "D:1"});   // clears the selection
    menu.Click(20, 230);
    EXPECT_EQ(heard, (std::vector<std::string>{"search", "A:1"}));
}
