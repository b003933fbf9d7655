// The missions of the campaign, played to their ends.
#include "combat/player/aim/goals.h"
#include "core/input/keyboard.h"
#include "core/log/log.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/state.h"
#include "input/recording.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/orders.h"
#include "missions/save/save.h"
#include "server/rules/missionscore.h"
#include "support/missions/campaign.h"
#include "support/window.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/unittypes.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <bit>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

using enum Deed;

// One way for a mission to end: the steps that lead there and what has to be true afterwards. Both
// Campaign tests play each of them, once in one go and once with a save after its steps. The name
// becomes part of the test's name and tells CountShared where to stop, so it has to be unique.
struct Ending {
    const char* name;
    const char* mission;
    std::vector<WalkStep> steps;
    // 1 when the player has won, 0 when the mission is lost.
    int winner;
    uint32_t wins, losses;   // conditions that are met: bit n is condition n
    // Parts of messages, in the order in which they have to come. Others may come between them.
    std::vector<std::string> messages;
    // Each entry below leaves this at true, so an end comes from the mission's rules and not from
    // the player's death.
    bool invincible = true;
};

// The landings of "Last Light" are beaten off, and something else follows than Ives's lamp.
std::vector<WalkStep> AfterTheLandings(std::vector<WalkStep> steps) {
    // Compares the text, not the pointers, and passes over steps without a message. The step has
    // to be there: at the end of the list, `lamp + 1` would point beyond it.
    auto lamp = std::ranges::find_if(
        LAST_LIGHT, [](const WalkStep& s) { return s.message && std::string_view(s.message) == "Light the lamp"; });
    // The steps up to and including that message go in front of the caller's own.
    steps.insert(steps.begin(), LAST_LIGHT.begin(), lamp + 1);
    return steps;
}

// The order matters: CountShared looks at the entries before its own, so an ending that is moved
// saves at other steps. Wins of 0b1110 are the conditions 1, 2 and 3, since bit 0 is not used
// here. An ending that is lost lists no wins, and its single loss says which condition ended it:
// 0b10 is condition 1, 0b100 condition 2.
const std::vector<Ending> ENDINGS = {
    {"FirstLightWon",
     "tarn1.bms",
     FIRST_LIGHT,
     1,
     0b1110,
     0,
     {"The village is up the path", "The west end is yours", "The village is clear", "The village is safe"}},
    {"FirstLightLostByAShot",
     "tarn1.bms",
     {{.deed = SHOOT, .number = 7, .seconds = 90}, {.deed = OVER}},
     0,
     0,
     0b10,
     {"You have shot a villager"}},
    {"FirstLightLostByLeaving",
     "tarn1.bms",
     {{.deed = GO, .x = -262, .y = 0, .seconds = 90}, {.deed = OVER}},
     0,
     0,
     0b100,
     {"Turn back!", "You have left your comrades behind"}},
    {"LightsOutWon", "tarn2.bms", LIGHTS_OUT, 1, 0b110, 0, {"The charge is laid", "The mast is down", "You are away"}},
    {"LightsOutLost",
     "tarn2.bms",
     {{.deed = GO, .x = 95, .y = 69, .seconds = 90}, {.deed = OVER, .seconds = 240}},
     0,
     0,
     0b10,
     {"You were seen", "One minute is left", "Half a minute", "They have called their boats"}},
    {"WayHomeWon",
     "tarn3.bms",
     WAY_HOME,
     1,
     0b11110,
     0,
     {"The pilot is free", "You have reached the landing place", "The pilot is on his way home", "You are away"}},
    {"WayHomeLost",
     "tarn3.bms",
     {{.deed = GO, .x = -262, .y = 8, .seconds = 90}, {.deed = OVER}},
     0,
     0,
     0b100,
     {"Turn back!", "You have left the pilot behind"}},
    {"LongWayRoundWon",
     "tarn4.bms",
     LONG_WAY_ROUND,
     1,
     0b111110,
     0,
     {"You have reached the harbour", "The fuel is yours", "The fuel is where it belongs", "The tank is yours",
      "You have a tank"}},
    {"LongWayRoundWonThroughTheGutAndTheVillage",
     "tarn4.bms",
     {{.deed = DRIVE, .x = 400, .y = 150},
      {.deed = DRIVE, .x = 395, .y = 40},
      {.deed = DRIVE, .x = 340, .y = -70},
      {.deed = DRIVE, .x = 230, .y = -240},
      {.deed = DRIVE, .number = 30, .x = 185, .y = -246},
      {.deed = DRIVE, .number = 30, .x = 150, .y = -251},
      {.deed = DRIVE, .number = 30, .x = 120, .y = -254},
      {.deed = DRIVE, .number = 30, .x = 95, .y = -258},
      {.deed = DRIVE, .number = 30, .x = 60, .y = -266},
      {.deed = DRIVE, .number = 30, .x = 20, .y = -264},
      {.deed = DRIVE, .x = -30, .y = -272},
      {.deed = DRIVE, .x = -85, .y = -180},
      {.deed = DRIVE, .x = -77, .y = -122},
      {.deed = LEAVE},
      {.deed = SHOOT, .number = 40},
      {.deed = SHOOT, .number = 41},
      {.deed = SHOOT, .number = 42},
      {.deed = SHOOT, .number = 43},
      {.deed = SHOOT, .number = 44},
      {.deed = GO, .x = -80, .y = -100},
      {.deed = BOARD, .number = 1301},
      {.deed = DRIVE, .number = 20, .x = -89, .y = -66},
      {.deed = DRIVE, .number = 12, .x = -76, .y = -50},
      {.deed = DRIVE, .number = 12, .x = -67, .y = -42.5f},
      {.deed = DRIVE, .number = 12, .x = -56, .y = -33},
      {.deed = DRIVE, .number = 12, .x = -46, .y = -24},
      {.deed = DRIVE, .number = 12, .x = -40, .y = -15},
      {.deed = DRIVE, .number = 12, .x = -28, .y = -15},
      {.deed = DRIVE, .number = 12, .x = -14, .y = -8},
      {.deed = DRIVE, .number = 12, .x = 0, .y = -1},
      {.deed = DRIVE, .number = 20, .x = 12, .y = 4},
      {.deed = DRIVE, .x = 40, .y = -15},
      {.deed = DRIVE, .x = 54, .y = -74},
      {.deed = DRIVE, .number = 20, .x = 95, .y = -88},
      {.deed = WAIT, .message = "The fuel is where it belongs"},
      {.deed = LEAVE},
      {.deed = SHOOT, .number = 62},
      {.deed = SHOOT, .number = 60},
      {.deed = SHOOT, .number = 61},
      {.deed = WAIT, .message = "It is full!", .seconds = 90},
      {.deed = BOARD, .number = 1304},
      {.deed = OVER}},
     1,
     0b111110,
     0,
     {"It goes through!", "You have reached the harbour", "The fuel is yours", "The tank is yours", "You have a tank"}},
    {"IronWonByRoad",
     "tarn5.bms",
     IRON,
     1,
     0b11110,
     0,
     {"The ridge is yours", "The bridge is yours", "The bridge is held", "The battery is silent"}},
    {"IronWonByWater",
     "tarn5.bms",
     IRON_BY_WATER,
     1,
     0b11110,
     0,
     {"The ridge is yours", "The bridge is yours", "The bridge is down", "The battery is silent"}},
    {"IronLostByLeaving",
     "tarn5.bms",
     {{.deed = GO, .x = 106, .y = -20, .seconds = 90}, {.deed = OVER}},
     0,
     0,
     0b100,
     {"Turn back!", "You have left your comrades behind"}},
    {"LastLightWon",
     "tarn6.bms",
     LAST_LIGHT,
     1,
     0b1110,
     0,
     {"The first landing is beaten off", "The harbour is yours", "The lamp burns", "Their ship is taking water",
      "Their ship is sunk"}},
    {"LastLightWonByBoat",
     "tarn6.bms",
     AfterTheLandings({{.deed = GO, .x = -90, .y = -98},
                       {.deed = GO, .x = -90.5f, .y = -133.5f},
                       {.deed = GO, .x = -87, .y = -138.5f},
                       {.deed = BOARD, .number = 1104},
                       {.deed = DRIVE, .x = -100, .y = -225},
                       {.deed = BOARD, .number = 1104, .seat = 1},
                       {.deed = SHOOT, .number = 95, .seconds = 100},
                       {.deed = OVER}}),
     1,
     0b1110,
     0,
     {"The harbour is yours", "Their ship is sunk"}},
    {"LastLightLostWithoutTheLamp",
     "tarn6.bms",
     AfterTheLandings({{.deed = OVER, .seconds = 300}}),
     0,
     0,
     0b10,
     {"The harbour is yours", "Their ship is close", "The harbour is lost"}},
};

class Campaign : public testing::TestWithParam<Ending> {
protected:
    // Runs once, before the first test of this suite, and not before each.
    static void SetUpTestSuite() { test_CloseWindow(); }
};

TEST_P(Campaign, Ends) {
    const Ending& ending = GetParam();
    PlayedGame game(ending.mission, 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = ending.invincible;
    // A reference, so what is said after the last step is in it as well.
    const Walk& walk = walker.walk;
    walker.Run(ending.steps);
    EXPECT_EQ(walk.failed, "");
    // Time for what the last step has set off, before the outcome is read.
    walker.Idle(20);
    if (HasFailure())
        for (const std::string& message : walk.messages) log_Info("    %s", message.c_str());
    EXPECT_TRUE(game_Session.game_over);
    EXPECT_EQ(game_Session.winner, ending.winner);
    if (ending.winner) {   // comrades may have met some of a lost one
        EXPECT_EQ(evt_Outcome.win_met, ending.wins);
    }
    EXPECT_EQ(evt_Outcome.lose_met, ending.losses);
    EXPECT_TRUE(test_CameInOrder(walk.messages, ending.messages));
    // Comes last, because it leaves the state that the lines above have read.
    EXPECT_TRUE(walker.LeaveEndScreen());
}

// Each step ends with a save, which a fresh start loads; nothing is said or counted twice.
// How many of its first steps an ending before it has, too: there they are saved.
static size_t CountShared(const Ending& ending) {
    // Gives the longest run of first steps that an earlier ending of the same mission shares with
    // this one. The third ending of "tarn6.bms", for example, begins like the second up to the
    // lamp's message, so its saves start after that.
    size_t most = 0;
    for (const Ending& other : ENDINGS) {
        // Entries from its own on do not count. Otherwise it would match itself in full, and no
        // step would be saved.
        if (std::string_view(other.name) == ending.name) break;
        if (std::string_view(other.mission) != ending.mission) continue;
        // Points to the first step of this ending that differs, or to its end; the distance from
        // the start is the number shared.
        auto differs = std::ranges::mismatch(ending.steps, other.steps).in1;
        most = std::max(most, static_cast<size_t>(differs - ending.steps.begin()));
    }
    return most;
}

TEST_P(Campaign, EndsTheSameWhenSavedAtEachStep) {
    const Ending& ending = GetParam();
    PlayedGame game(ending.mission, 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = ending.invincible;
    // Walker and walk outlive the restarts, so the messages from before and after a load gather in
    // one list. That is how a message said twice is found.
    const Walk& walk = walker.walk;
    const size_t shared = CountShared(ending);
    for (size_t i = 0; i < ending.steps.size(); ++i) {
        // One step at a time, so that a save can come between two of them.
        walker.Run({ending.steps[i]});
        ASSERT_EQ(walk.failed, "") << i + 1;
        // Once the mission is over there is nothing left to save.
        if (game_Session.game_over) break;
        // Shared steps are still played, as the later ones build on them; they are just not saved.
        if (i < shared) continue;
        // Exactly one save is granted, and saving uses it up. The 0 that is expected after the
        // restart is therefore the saved number.
        mission_Score.saves_left = 1;
        ASSERT_TRUE(save_SaveToSlot(1, ""));
        // Tells the restart to load this slot and not to begin the mission anew.
        game_Start.save_slot = 1;
        game.Restart();
        ASSERT_EQ(mission_Score.saves_left, 0) << "it has not been loaded";
        // Whoever loads aims anew, and so fights for longer than their tank would last.
        for (DCB* seat = game.player->mounted_on; seat; seat = seat->parent)
            seat->health = static_cast<int16_t>(seat->item->hp);
    }
    walker.Idle(20);
    EXPECT_TRUE(game_Session.game_over);
    EXPECT_EQ(game_Session.winner, ending.winner);
    if (ending.winner) {
        EXPECT_EQ(evt_Outcome.win_met, ending.wins);
    }
    EXPECT_EQ(evt_Outcome.lose_met, ending.losses);
    // As many goals are counted as bits are set, three for 0b1110. A goal counted again after a
    // load would make them differ.
    EXPECT_EQ(mission_Score.objectives.count, std::popcount(evt_Outcome.win_met));
    EXPECT_TRUE(test_CameInOrder(walk.messages, ending.messages));
    for (const std::string& text : ending.messages) {
        // The table holds parts of messages, so the text is searched for within each.
        auto holds = [&text](const std::string& message) { return message.find(text) != message.npos; };
        bool repeats = text == "Turn back!";   // as long as one does not
        EXPECT_EQ(std::ranges::count_if(walk.messages, holds), repeats ? 2 : 1) << text;
    }
}

// The parameter is the mission's file.
class CampaignClock : public testing::TestWithParam<const char*> {};

TEST_P(CampaignClock, BeatsWhoDoesNothing) {
    PlayedGame game(GetParam(), 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    // A player who stands still: no steps, and nothing made easier by this test.
    Walker(&game).Idle(1230);
    EXPECT_TRUE(game_Session.game_over);
    EXPECT_NE(game_Session.winner, 1);
    EXPECT_EQ(evt_Outcome.win_met, 0u);
    // Either is reason enough for the end: the player has been shot, or a losing condition was
    // met, which has its own message.
    bool shot = game.player->flags & DCB_DEAD;
    EXPECT_TRUE(shot || evt_Outcome.lose_met) << "nothing tells the player why";
}
INSTANTIATE_TEST_SUITE_P(Missions, CampaignClock,
                         testing::Values("tarn1.bms", "tarn2.bms", "tarn3.bms", "tarn4.bms", "tarn5.bms", "tarn6.bms"));

// Up to the step that ends with this message. Returns what went wrong, or nothing.
static std::string WalkUntil(Walker* walker, const std::vector<WalkStep>& steps, std::string_view message) {
    // The message may be null, and a null pointer must not be compared as text, so it is asked for
    // first.
    auto last = std::ranges::find_if(steps, [&](const WalkStep& s) { return s.message && s.message == message; });
    // The step with the message is walked as well. It has to be in `steps`, or the range would end
    // beyond them.
    return walker->Run({steps.begin(), last + 1}).failed;
}

// Who has met the first goal of the first mission may take all day.
TEST(CampaignPatience, LastsOnceTheFirstGoalIsMet) {
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    ASSERT_EQ(WalkUntil(&walker, FIRST_LIGHT, "The west end is yours"), "");
    // As long as CampaignClock idles, which is enough to lose this mission when nothing has been
    // done.
    walker.Idle(1230);
    EXPECT_FALSE(game_Session.game_over);
}

// Who is fetched is gone as well, and that must not lose the mission: see the ending "WayHomeWon".
TEST(CampaignPilot, HisDeathLosesTheMission) {
    constexpr int PILOT = 8;
    PlayedGame game("tarn3.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    // Killed by order, so the test depends on nobody's aim.
    order_Kill(obj_FindBySsn(POOL_PEOPLE, PILOT));
    game.Play(200);
    EXPECT_TRUE(game_Session.game_over);
    // Condition 1 and no other, so it was this death that ended the mission.
    EXPECT_EQ(evt_Outcome.lose_met, 0b10u);
}

TEST(CampaignFuel, ItsLossLosesTheMission) {
    constexpr int LORRY = 1301;
    PlayedGame game("tarn4.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(100);
    // Still running before the lorry is lost, so the end below comes from that.
    EXPECT_FALSE(game_Session.game_over);
    order_Kill(obj_FindBySsn(POOL_MOVING, LORRY));
    game.Play(300);
    EXPECT_TRUE(game_Session.game_over);
    EXPECT_EQ(evt_Outcome.lose_met, 0b10u);
}

// What its crew has left would burst after a minute and be back where it began: the fuel with it, and the mission. Only
// what the player has not had yet, and may need, comes back.
TEST(CampaignVehicles, StayWhereTheyAreLeft) {
    // For each mission the vehicles that are to come back, by number; an empty list means none.
    const std::pair<const char*, std::vector<int>> MISSIONS[] = {{"tarn1.bms", {}},     {"tarn2.bms", {}},
                                                                 {"tarn3.bms", {}},     {"tarn4.bms", {1304}},
                                                                 {"tarn5.bms", {1303}}, {"tarn6.bms", {1104}}};
    for (const auto& [mission, wanted] : MISSIONS) {
        PlayedGame game(mission, 0, 0);
        ASSERT_TRUE(game.ok);
        game.Play(3 * 62);
        std::vector<int> comeBack;
        // The first test passes over places in the pool that hold nothing, before the item is
        // read. A vehicle with just 1 in respawns_left is not expected back.
        for (const VehicleDcb& vehicle : dcb_Moving())
            if (vehicle.item_index && vehicle.item->respawns && vehicle.respawns_left != 1)
                comeBack.push_back(vehicle.ssn);
        EXPECT_EQ(comeBack, wanted) << mission;
    }
}

// Who brings the lorry and then overlooks one of the tank's crew would wait for ever.
TEST(CampaignFuel, WhoWaitsBesideTheCrewIsToldOfThem) {
    PlayedGame game("tarn4.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    // Those numbered 60 to 62 are missing from this list and so stay alive. The ending through the
    // village shoots them when the fuel has arrived.
    for (int ssn : {2, 3, 40, 41, 42, 43, 44, 50, 51, 52, 53, 54, 55}) order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
    // The player begins this mission in a vehicle, as the endings that start with DRIVE show, and
    // has to be out of it before being placed elsewhere.
    walker.Run({{.deed = Deed::LEAVE}});
    game.Place(-80, -100, 0);
    walker.Run({{.deed = Deed::BOARD, .number = 1301},
                {.deed = Deed::DRIVE, .x = -88, .y = -72},
                {.deed = Deed::DRIVE, .x = -45, .y = -80},
                {.deed = Deed::DRIVE, .x = -10, .y = -87},
                {.deed = Deed::DRIVE, .x = 22, .y = -93},
                {.deed = Deed::DRIVE, .x = 72, .y = -90},
                {.deed = Deed::WAIT, .message = "Somebody of the tank's crew is left"}});
    EXPECT_EQ(walker.walk.failed, "");
    // With the lorry already there, this advice would send the player the wrong way.
    for (const std::string& message : walker.walk.messages) EXPECT_EQ(message.find("Fetch the lorry"), message.npos);
}

// It waits on the hill with Ives aboard. Who comes to its door stops a step before it.
TEST(CampaignHelicopter, HasItsGunForWhoComesToItsDoor) {
    constexpr int HELICOPTER = 90;
    PlayedGame game("tarn6.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(60);
    const DCB* helicopter = obj_FindBySsn(POOL_MOVING, HELICOPTER);
    FixedMatrix matrix;
    // The door is found from the helicopter's own axes, so the test holds whichever way it faces.
    dcb_BuildMatrix(&matrix, helicopter);
    FixedVec at = helicopter->pose.position, left = math_GetFixedAxisY(matrix);
    // 1.6, 2.2 and 2.9 units from its middle: close to it, and a step or so away.
    for (Fixed away : {FIXED_ONE * 16 / 10, FIXED_ONE * 22 / 10, FIXED_ONE * 29 / 10}) {
        FixedVec door = at + math_Scale(left, away);
        game.Place(math_ToFloat(door.x), math_ToFloat(door.y), 0);
        game.Play(20);
        UseTarget target;
        ASSERT_TRUE(dcb_FindUseTarget(game.player, &target, /*atArmory=*/false)) << away;
        // What is found is a part fixed to the helicopter, so its parent is compared.
        EXPECT_EQ(target.object->parent, helicopter) << away;
    }
}

// Their ship may be sunk while its last men are still on the beach.
TEST(CampaignHarbour, NeedsNoLampOnceTheShipIsSunk) {
    constexpr int SHIP = 95, HARBOUR = 1204;
    PlayedGame game("tarn6.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    walker.Idle(20);
    for (int ssn : {20, 21, 22, 23, 24, 25, 26, 27, 30, 31, 32, 33, 34, 35, 36})
        order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
    // Lets the mission take note of these deaths before the ship is sunk.
    walker.Idle(5);
    // The ship goes first, while the men numbered 40 to 49 are still alive. That order is the case
    // to be tested.
    order_Kill(obj_FindBySsn(POOL_MOVING, SHIP));
    for (int ssn : {40, 41, 42, 43, 44, 45, 46, 47, 48, 49}) order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
    walker.Idle(3);
    // Nothing may be selected, so this is asserted before the pointer is used.
    ASSERT_TRUE(player_Goals.selected);
    EXPECT_EQ(player_Goals.selected->ssn, HARBOUR);
    walker.Idle(30);
    EXPECT_TRUE(test_CameInOrder(walker.walk.messages, {"The harbour is yours", "Their ship is sunk"}));
    // No message may mention the lamp, whatever else it says.
    for (const std::string& message : walker.walk.messages) EXPECT_EQ(message.find("lamp"), message.npos) << message;
    EXPECT_EQ(game_Session.winner, 1);
}

// Who stands on it among those who hold it is not shown the way to the bridge.
TEST(CampaignRidge, IsTheGoalUntilItIsTaken) {
    constexpr int TANK = 1300, RIDGE = 1201, BRIDGE = 1202;
    PlayedGame game("tarn5.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(60);
    ASSERT_TRUE(dcb_TakeSeat(game.player, dcb_AsVehicle(obj_FindBySsn(POOL_MOVING, TANK)), SEAT_DRIVER));
    game.Play(60);
    dcb_ServerDismount(game.player);
    // Puts the player on the ridge while its men are alive. Standing there must not count as
    // having taken it.
    game.Place(112, -171, 270);
    game.Play(60);
    ASSERT_TRUE(player_Goals.selected);
    EXPECT_EQ(player_Goals.selected->ssn, RIDGE);
    // With these four gone the ridge is taken, and the goal moves on.
    for (int ssn : {20, 21, 22, 23}) order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
    game.Play(60);
    EXPECT_EQ(player_Goals.selected->ssn, BRIDGE);
}

// Nobody stops the one with the charge: the bridge falls, and the mission goes on by water.
TEST(CampaignBridge, IsBlownUpByThemWhenNobodyHoldsIt) {
    PlayedGame game("tarn5.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    walker.Idle(20);
    // Friends and enemies alike, so that nobody is left to hold the bridge or to stop the charge.
    for (int ssn : {2, 3, 4, 20, 21, 22, 23, 40, 41, 42, 43}) order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
    game.Place(120, -222, 270);
    walker.Idle(2);
    game.Place(90, -200, 90);
    walker.Idle(130);
    EXPECT_TRUE(test_CameInOrder(walker.walk.messages, {"The bridge is yours", "One of them lays a charge",
                                                        "The bridge is down. A boat lies east of here"}));
    // Conditions 1 to 3 are met. The endings that win this mission have 0b11110, so condition 4 is
    // still open and the game must go on.
    EXPECT_FALSE(game_Session.game_over);
    EXPECT_EQ(evt_Outcome.win_met, 0b1110u);
}

// Who sits in the tank is told to get out of it in time.
TEST(CampaignTank, TellsWhoSitsInItThatItBurns) {
    PlayedGame game("tarn5.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    walker.Run({{.deed = Deed::WAIT, .message = "Our captain does not like that battery"},
                {.deed = Deed::BOARD, .number = 1300, .seat = 1}});
    constexpr int HIT = 1250;
    DCB* tank = obj_FindBySsn(POOL_MOVING, 1300);
    // Set directly: the tank is now 2500 below its full health, which has to bring the warning.
    tank->health = static_cast<int16_t>(tank->item->hp - 2 * HIT);
    walker.Run({{.deed = Deed::WAIT, .message = "Two more hits, and the tank burns!", .seconds = 3}});
    // Another 2500, so 5000 are gone in all. The pointer still holds, since the game has not been
    // restarted in between.
    tank->health -= 2 * HIT;
    // The player gets out after the message, before the tank is lost.
    walker.Run({{.deed = Deed::WAIT, .message = "The tank is burning!", .seconds = 3}, {.deed = Deed::LEAVE}});
    EXPECT_EQ(walker.walk.failed, "");
    walker.Idle(12);
    EXPECT_TRUE(tank->flags & DCB_DEAD);
    // The tank is gone, but that alone must not lose the mission.
    EXPECT_FALSE(game_Session.game_over);
}

// A waypoint that is reached sends the player on to the next one, which is for later.
TEST(CampaignWaypoints, StayUntilTheDeedIsDone) {
    constexpr int HARBOUR = 1200;
    PlayedGame game("tarn6.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Place(-85.7f, -90.2f, 0);   // at the armory, where its sign stands
    game.Play(20);
    ASSERT_TRUE(player_Goals.selected);
    EXPECT_EQ(player_Goals.selected->ssn, HARBOUR);
}

// Also for who stands right on it, as at the landing place that "The Way Home" has them hold.
TEST(CampaignWaypoints, AreNotReachedByAStepWhereADeedIsAskedFor) {
    constexpr int LANDING = 1202, CROSSROADS = 1201;
    PlayedGame game("tarn3.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(20);
    // Selects a waypoint, puts the player right on it and returns what is selected two ticks
    // later: the same one if standing there is not enough, else the next.
    auto shownOn = [&game](int waypoint) {
        player_Goals.selected = dcb_FindBySsn(waypoint);
        FixedVec at = player_Goals.selected->pose.position;
        game.Place(math_ToFloat(at.x), math_ToFloat(at.y), 0);
        game.Play(2);
        return player_Goals.selected->ssn;
    };
    EXPECT_EQ(shownOn(LANDING), LANDING);
    // This one is reached by standing on it, so the selection moves on to the landing place.
    EXPECT_EQ(shownOn(CROSSROADS), LANDING) << "that one only shows the way";
}

// The last man of the west end may stand behind who has walked through it.
TEST(CampaignWaypoints, OfFirstLightShowWhereTheNextEnemiesAre) {
    constexpr int WEST_END = 1201, WELL = 1202, HILL_PATH = 1203, NORTH_SIDE = 1204;
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    // Kills by number and gives the events and the goals 20 ticks to follow.
    auto kill = [&game](std::initializer_list<int> people) {
        for (int ssn : people) order_Kill(obj_FindBySsn(POOL_PEOPLE, ssn));
        game.Play(20);
    };
    // 0 if nothing is selected, so that a missing goal fails the comparison and does not crash the
    // test.
    auto shown = [] { return player_Goals.selected ? player_Goals.selected->ssn : 0; };
    game.Play(20);
    game.Place(-88, -61, 37);   // up the path
    // Three of the four at the west end. Number 23 is left, so the goal has to stay there even
    // when the player has gone on into the street.
    kill({20, 21, 22});
    game.Place(-62, -40, 37);   // into the street
    game.Play(20);
    EXPECT_EQ(shown(), WEST_END);
    kill({23});
    EXPECT_EQ(shown(), WELL);
    kill({30, 31, 32, 33, 34});
    EXPECT_EQ(shown(), HILL_PATH);
    kill({40, 41});
    // Four seconds, more than the 20 ticks that the changes before this one get.
    game.Play(4 * 62);
    EXPECT_EQ(shown(), NORTH_SIDE);
}

// Else it goes round beside a village that is said to be safe.
TEST(CampaignLorry, DrivesToTheCampOfFirstLightOnceShotsFall) {
    constexpr int LORRY = 1300, CAMP = 1315;
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    ASSERT_EQ(WalkUntil(&walker, FIRST_LIGHT, "The west end is yours"), "");
    walker.Idle(40);
    const DCB* lorry = obj_FindBySsn(POOL_MOVING, LORRY);
    // A copy of the position, not a reference, so that the last check can tell whether the lorry
    // still moves.
    FixedVec place = lorry->pose.position;
    // Within 10 units of the camp, and a tenth of a unit is all it may move after that: it has
    // parked and is not just passing.
    EXPECT_LT(math_Length(place - dcb_FindBySsn(CAMP)->pose.position), 10 * FIXED_ONE);
    walker.Idle(10);
    EXPECT_LT(math_Length(lorry->pose.position - place), FIXED_ONE / 10);
}

// They were put a metre above it, and fell in before everybody's eyes.
TEST(CampaignBoats, LieInTheWaterFromTheFirstTick) {
    for (const char* mission : {"tarn2.bms", "tarn3.bms", "tarn4.bms", "tarn6.bms"}) {
        PlayedGame game(mission, 0, 0);
        ASSERT_TRUE(game.ok);
        // Each boat with the height at which it starts, before a tick has passed.
        std::vector<std::pair<const VehicleDcb*, Fixed>> boats;
        for (const VehicleDcb& vehicle : dcb_Moving())
            if (vehicle.item && itm_IsBoat(*vehicle.item)) boats.emplace_back(&vehicle, vehicle.pose.position.z);
        // Without this, a mission in which no boat is found would pass unchecked.
        EXPECT_FALSE(boats.empty()) << mission;
        game.Play(60);
        // Only sinking counts: for a boat that rises the difference is negative.
        for (auto [boat, height] : boats)
            EXPECT_LT(height - boat->pose.position.z, FIXED_ONE / 10) << mission << ", " << boat->ssn;
    }
}

// He climbs in beside his seat, not from behind the tank, also when the player goes on to the gun at once.
TEST(CampaignComrades, WalkUpToTheTanksSeatInIron) {
    constexpr int FARROW = 2;
    PlayedGame game("tarn5.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    Walker walker(&game);
    // Just the first step, after which Farrow must still be on foot.
    ASSERT_EQ(walker.Run({IRON[0]}).failed, "");
    const PersonDcb* farrow = dcb_AsPerson(obj_FindBySsn(POOL_PEOPLE, FARROW));
    ASSERT_FALSE(farrow->mounted_on);
    FixedVec stood = farrow->pose.position;
    bool aboard = false;
    // Twenty seconds at most. The loop ends as soon as he is seated, so `stood` keeps his place
    // from the tick before.
    for (int i = 0; i < 20 * 62 && !farrow->mounted_on; ++i) {
        stood = farrow->pose.position;
        // Once the player is aboard, Act is not called again.
        aboard = aboard || walker.Act(IRON[1]);
        game.Play(1);
    }
    ASSERT_TRUE(aboard && farrow->mounted_on);
    // The jump from his last step to the seat. A longer one would mean that he got in from further
    // off.
    EXPECT_LT(math_Length(farrow->pose.position - stood), 4 * FIXED_ONE);
}

// Who holds the bridge needs no boat.
TEST(CampaignWaypoints, LeadOnByRoadOrByWaterInIron) {
    constexpr int BOAT = 1203, BATTERY = 1204;
    // One way through the mission: the walk, the message that decides it, and the waypoint that
    // has to be shown after it. The steps are held by reference, which is fine as the lists
    // outlast the loop.
    struct Way {
        const std::vector<WalkStep>& steps;
        std::string_view decided;
        int next;
    };
    // With the bridge held the road leads to the battery; with it down, the boat is needed first.
    for (const Way& way : {Way{IRON, "The bridge is held", BATTERY}, Way{IRON_BY_WATER, "The bridge is down", BOAT}}) {
        PlayedGame game("tarn5.bms", 0, 0);
        ASSERT_TRUE(game.ok);
        game.EndTruce();
        Walker walker(&game);
        walker.invincible = true;
        ASSERT_EQ(WalkUntil(&walker, way.steps, way.decided), "");
        game.Play(20);
        ASSERT_TRUE(player_Goals.selected);
        EXPECT_EQ(player_Goals.selected->ssn, way.next) << way.decided;
    }
}

TEST(CampaignComrades, AreCountedOnTheEndScreenWhenTheyFall) {
    constexpr int FARROW = 2, GUARD = 20;
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    // Enters the hit directly, without a shot. The one who falls is Farrow, and his death has to
    // count for team 1.
    stats_RecordHit(obj_FindBySsn(POOL_PEOPLE, GUARD), obj_FindBySsn(POOL_PEOPLE, FARROW), 1);
    EXPECT_EQ(stats_TeamLosses(1), 1);
}

TEST(CampaignMines, GoOffForWhoComesUpThePathAndNotBehindThem) {
    PlayedGame game("tarn2.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    // The harmless place comes first, since the second one kills the player.
    game.Place(127.5f, 96.6f, 250);
    game.Play(60);
    EXPECT_FALSE(game.player->flags & DCB_DEAD);
    game.Place(123.5f, 87.4f, 66);
    game.Play(60);
    EXPECT_TRUE(game.player->flags & DCB_DEAD);
}

// By the back way one comes down to the beach east of the cove, and swims to the stern.
TEST(CampaignBoat, TakesWhoSwimsToItsStern) {
    PlayedGame game("tarn2.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    DCB* mast = game.FindStatic(1100);
    ASSERT_TRUE(mast);
    // Counts as the mast being blown up, without the charge having to be laid.
    mast->health = 0;
    // Puts the player in the water at the stern. Nothing steers from here on, so being there has
    // to be enough.
    game.Place(232, -98, 180);
    // Half a minute at most, ended early by the victory.
    for (int second = 0; second < 30 && !game_Session.winner; ++second) game.Play(62);
    EXPECT_EQ(game_Session.winner, 1);
}

// What /RECORD has written, /PLAYBACK plays to the same end.
TEST(CampaignRecording, EndsOnTheSameTick) {
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    // An old file must not be taken for this run's recording.
    std::filesystem::remove("fqrc000.rcf");
    rec_StartRecording();
    game.Press(ACTION_SAVE);
    game.Play(50);   // the world stands still while they are asked, and has to in the playback
    // Pressed and released, which answers the question that the save has opened.
    for (bool down : {true, false}) key_OnKey({.code = KEY_ESCAPE, .down = down});
    game.Play(1);
    Walker walker(&game);
    walker.invincible = true;
    EXPECT_EQ(walker.Run(FIRST_LIGHT).failed, "");
    walker.Idle(20);
    ASSERT_EQ(game_Session.winner, 1);
    // Read after the idling, while the playback stops as soon as the game is over. The comparison
    // thus needs the count to stand still once the mission has ended.
    int end = game_TickCount;
    // The file has to be finished before the playback reads it.
    rec_Close();

    game.Restart();
    // Begins on a fresh mission. The loop below gives up at twice the recorded length, so a
    // playback that goes astray fails and does not run for ever.
    rec_StartPlayback("fqrc000.rcf");
    while (!game_Session.game_over && game_TickCount < 2 * end) game.Play(1);
    EXPECT_EQ(game_TickCount, end);
    EXPECT_EQ(game_Session.winner, 1);
    EXPECT_EQ(evt_Outcome.win_met, 0b1110u);
    rec_Close();
    // Clears how the game was started, so that the next test begins without it.
    game_Start = {};
    state_Run(nullptr);   // the menu that the mission's end has queued is nothing to the next test
}

// Names the tests after the table's entries, so these may hold letters, digits and underscores but
// no blanks.
INSTANTIATE_TEST_SUITE_P(Missions, Campaign, testing::ValuesIn(ENDINGS),
                         [](const auto& test) { return test.param.name; });

}   // namespace
