// The command map between two programs, each used with the mouse: whatever a leader does there reaches the fire team.
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "hud/map/batch.h"
#include "hud/messageline.h"
#include "menu/core/gamemenu.h"
#include "menu/screens/cmap/cmap.h"
#include "menu/widgets/lists/list.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "support/party/partyclicks.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <gtest/gtest.h>

static bool IsIn(PartyMember& member) {
    return member.Ask(
        [] { return player_Local && client_State.entered && client_GetPlayer(0) && client_GetPlayer(1); });
}

// Of a member's only waypoint.
struct Waypoint {
    int count = 0;
    FixedVec position;
    int x = 0, y = 0;   // pixels, on the map that was drawn last
};
static Waypoint LookForWaypoint(PartyMember& member) {
    return member.Ask([] {
        Waypoint found;
        for (const MarkerDcb& marker : dcb_Waypoints())
            if (marker.item) {
                GhwPointF at = hud_MapPoint(marker.pose.position);
                found = {found.count + 1, marker.pose.position, static_cast<int>(at.x), static_cast<int>(at.y)};
            }
        return found;
    });
}

// A row of a table whose cells are 22 high, below a header.
static MenuPoint InRow(int row, int x) { return {x, 16 + 22 * row + 11}; }

static void OpenMap(Party& party, PartyMember& member) {
    member.Press(ACTION_COMMAND_MAP);
    party.Tick(2);
}

struct Shape {
    int width, height;
};
static constexpr Shape WIDE{960, 540}, NARROW{640, 480};

static void PlaceWaypoint(Party& party, PartyMember& member, Shape shape, MenuPoint at) {
    party_Click(party, member, "RADIO_TAB_MAP");
    party_Click(party, member, "CREATE_WAYPOINTS");
    MenuPoint corner = member.Ask([] {
        MenuRect map = mnu_Menu->FindWindow({}, "MAP")->GetScreenRect();
        return MenuPoint{map.left, map.top};
    });
    party_Click(party, member, "MAP", at);
    party_Type(party, member, "Here");
    Waypoint waypoint = LookForWaypoint(member);
    ASSERT_EQ(waypoint.count, 1);
    EXPECT_NEAR(waypoint.x, (corner.x + at.x) * shape.width / MENU_GRID_WIDTH, 2);
    EXPECT_NEAR(waypoint.y, (corner.y + at.y) * shape.height / MENU_GRID_HEIGHT, 2);
}

TEST(CommandMap, WhatALeaderDoesReachesTheFireTeam) {
    Party party;
    PartyMember& leader = party.Host({.mission = "arena_tdm.bms",
                                      .lines = "startdelay 0\n",
                                      .name = "Holt",
                                      .width = WIDE.width,
                                      .height = WIDE.height});
    PartyMember& vic = party.Join("Vic", {.width = NARROW.width, .height = NARROW.height});
    ASSERT_TRUE(party.Until([&] { return IsIn(leader) && IsIn(vic); }, 120));
    leader.Ask([] { server_SetPlayerTeam(server_Slots()[1].player, server_Slots()[0].team); });
    party.Tick(10);
    OpenMap(party, leader);
    OpenMap(party, vic);

    // Vic is asked, and comes.
    ASSERT_NO_FATAL_FAILURE(party_Click(party, leader, "RADIO_TAB_TEAM"));
    party_Click(party, leader, "TEAMLIST", InRow(1, 35));
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("Holt wants you in their fire team: O, TEAM, Join."); }, 5));
    ASSERT_NO_FATAL_FAILURE(party_Click(party, vic, "RADIO_TAB_TEAM"));
    party_Click(party, vic, "TEAMLIST", InRow(0, 98));
    ASSERT_TRUE(party.Until([&] { return leader.HasRead("Vic has joined your fire team."); }, 5));
    party_Click(party, leader, "ADDTO_FIRETEAM_B");
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("You are now in Fire Team B."); }, 5));

    auto order = [&] { return vic.Ask([] { return std::string(hud_GetOrdersLine(1)); }); };
    ASSERT_NO_FATAL_FAILURE(party_Click(party, leader, "RADIO_TAB_ORDERS"));
    leader.Ask([] {
        _ListWnd *places = CMAP.FindList("LOCATION"), *tasks = CMAP.FindList("COMMAND_ORDER");
        places->SelectItem(places->GetItemCount() - 1);
        for (int i = 0; i < tasks->GetItemCount(); ++i) tasks->SetItemValue(i, 0);   // a page need not give any
        tasks->SelectItem(2);
    });
    party_Click(party, leader, "NEW_ORDER");
    EXPECT_TRUE(party.Until([&] { return order() == "Fire Team B-Defend-Vic"; }, 5)) << order();
    leader.Ask([] { CMAP.FindList("COMMAND_ORDER")->SelectItem(0); });

    ASSERT_NO_FATAL_FAILURE(PlaceWaypoint(party, leader, WIDE, {140, 290}));
    ASSERT_TRUE(party.Until([&] { return LookForWaypoint(vic).count == 1; }, 5));
    FixedVec there = LookForWaypoint(leader).position, arrived = LookForWaypoint(vic).position;
    EXPECT_TRUE(arrived.x == there.x && arrived.y == there.y);

    // An order that is taken up again means the same, though there is one more place to go to.
    ASSERT_NO_FATAL_FAILURE(party_Click(party, leader, "RADIO_TAB_ORDERS"));
    party_Click(party, leader, "CURRENT_ORDERS", InRow(0, 100));
    EXPECT_EQ(leader.Ask([] {
        const _ListWnd *places = CMAP.FindList("LOCATION"), *tasks = CMAP.FindList("COMMAND_ORDER");
        return std::string(tasks->GetItemText(tasks->GetFirstSelected())) + " " +
               std::string(places->GetItemText(places->GetFirstSelected()));
    }),
              "Defend Vic");
    party_Click(party, leader, "CURRENT_ORDERS", InRow(0, 17));
    EXPECT_TRUE(party.Until([&] { return order().empty(); }, 5)) << order();

    party_Click(party, leader, "GOCODE_ZULU");
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("Go code Zulu!"); }, 5));
    party_Click(party, leader, "CHAT_TEXT");
    party_Type(party, leader, "Well done");
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("Holt: Well done"); }, 5));

    // Who goes their own way again forgets the waypoints, and has their own.
    party_Click(party, vic, "TEAMLIST", InRow(1, 98));
    ASSERT_TRUE(party.Until([&] { return LookForWaypoint(vic).count == 0; }, 5));
    ASSERT_NO_FATAL_FAILURE(PlaceWaypoint(party, vic, NARROW, {140, 290}));

    leader.Ask([] { game_ExitReason = EXIT_RESTART; });
    party.Tick(2);
    ASSERT_TRUE(party.Until([&] { return IsIn(leader) && IsIn(vic); }, 120));
    for (PartyMember* member : {&leader, &vic}) EXPECT_EQ(LookForWaypoint(*member).count, 0) << member->Name();
    OpenMap(party, leader);
    PlaceWaypoint(party, leader, WIDE, {300, 200});
}
