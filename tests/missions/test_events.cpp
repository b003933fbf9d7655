// Mission events: when they fire, every condition and every action in the starter mission with a few more things in it,
// and blocks of nonsense.
#include "combat/weapons/mounts/explosives.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "hud/hud.h"
#include "missions/events.h"
#include "missions/events/airlift.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/facts/playercommands.h"
#include "missions/events/facts/relations.h"
#include "missions/events/orders.h"
#include "missions/events/vocabulary.h"
#include "missions/load/records.h"
#include "missions/wac/wac.h"
#include "render/lights/lights.h"
#include "server/rules/missionscore.h"
#include "support/missions/ownmission.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace {

// The player is SSN 1. Beside them: two blind soldiers of group 3, two of group 4 and one of group 5; the jeep is SSN
// 100 in group 8, a house with a door SSN 200 in group 9. Area 5 lies about the player, area 6 far out at sea.
constexpr int SOLDIERS[][2] = {{50, 3}, {51, 3}, {52, 4}, {53, 4}, {54, 5}};   // SSN, group
constexpr int MARKER = 7;                                                      // its key
constexpr int ROUTE = 1;                                                       // the guards' round on the square

// Changes the mission's records before the game loads them, so everything added here goes through
// the normal loading. The soldiers, the marker and area 5 are all placed relative to the player's
// start, which therefore has to be found first.
void AddFixture(MissionFile& mission) {
    MissionObjectRecord player;
    for (const MissionObjectRecord& record : mission.organics)
        if (record.type == TYPE_PLAYER_START) player = record;
    int place = 1;
    for (const auto& [ssn, group] : SOLDIERS) {
        MissionObjectRecord soldier;
        soldier.type = 4501;
        soldier.ssn = ssn;
        soldier.group = static_cast<int8_t>(group);
        soldier.team = 1;
        soldier.heading = 270;   // his back to the others
        soldier.flags = RECORD_BLIND;
        // Soldiers stand 3, 6, 9, 12 and 15 units along x from the player. Area 5 reaches only 2
        // units, so none of them is in it until a test moves one there.
        soldier.position = player.position + FixedVec{3 * place++ * FIXED_ONE, 0, 0};
        mission.organics.push_back(soldier);
    }
    for (MissionObjectRecord& thing : mission.items)
        if (thing.ssn == 100) thing.group = 8;
    for (MissionObjectRecord& house : mission.decorations)
        if (house.ssn == 200) house.group = 9;
    MissionObjectRecord marker;
    marker.type = TYPE_EFFECT_MARKER;
    marker.ssn = 90;
    marker.route_point = MARKER;
    // Thirty units along y, while the soldiers share the player's y. A soldier who was moved to
    // the marker can thus be told by y alone.
    marker.position = player.position + FixedVec{0, 30 * FIXED_ONE, 0};
    // The last byte of the field is left untouched, as room for the end of the string.
    std::string_view("Effect_CampFire").copy(marker.effect, sizeof marker.effect - 1);
    mission.markers.push_back(marker);
    FixedVec p = player.position;
    Fixed reach = 2 * FIXED_ONE;
    mission.areas.push_back({5, p.x - reach, p.x + reach, p.y - reach, p.y + reach, 0, 0, 0});
    mission.areas.push_back({6, 0x3000000, 0x3010000, 0x3000000, 0x3010000, 0, 0, 0});
    // The header carries its own count, which must follow the list when areas are added.
    mission.header.area_count = static_cast<int16_t>(mission.areas.size());
    mission.header.win_text[0] = mission.header.lose_text[0] = 1;
    // A score of 3 in the file is worth 300 points in play, as the tests of the win condition
    // expect.
    mission.header.win_score[0] = 3;
    mission.header.win_result = 1;
}

DCB* Find(int ssn) { return dcb_FindBySsn(ssn); }
// Triggers name an area by its place in the loaded table and not by its id. The area must exist,
// as the result is the distance between two pointers.
int AreaIndex(int id) { return static_cast<int>(mission_FindArea(id) - mission_Areas); }
void Press(int action) { evt_NotePlayerAction(action); }

// --- Conditions

struct ConditionCase {
    const char* name;
    MissionTrigger trigger;   // flags, type, subtype, a, b, c
    void (*make)();           // the condition does not hold before, and holds after
};

// All cases run in order in one game and nothing is undone between them, so a new case has to fit
// its place. Soldiers 52 and 53 are wounded before they are killed, and 53 is moved into the area
// before he dies. A zero in the place of an area is filled in by the test, as the area's index is
// known only after loading.
const ConditionCase CONDITIONS[] = {
    {"no sight of SSN",
     {TRIGGER_NOT, CONDITION_SSN, HAS_SIGHT_OF_SSN, 50, 51, 12},
     [] { Find(51)->pose.position.x += 40 * FIXED_ONE; }},
    {"sees SSN", {0, CONDITION_SSN, SEES_SSN, 50, 52, 12}, [] { Find(50)->pose.yaw = 0; }},
    {"group targeted group",
     {0, CONDITION_GROUP, HAS_TARGETED_GROUP, 3, 4},
     [] { evt_MarkTargets(Find(50), Find(52)); }},
    {"group spotted group", {0, CONDITION_GROUP, HAS_SPOTTED_GROUP, 3, 4}, [] { evt_MarkSpots(Find(50), Find(52)); }},
    {"group hit group", {0, CONDITION_GROUP, HAS_HIT_GROUP, 3, 4}, [] { evt_MarkHits(Find(50), Find(52)); }},
    {"group targeted SSN", {0, CONDITION_GROUP, HAS_TARGETED_SSN, 3, 54}, [] { evt_MarkTargets(Find(51), Find(54)); }},
    {"group spotted SSN", {0, CONDITION_GROUP, HAS_SPOTTED_SSN, 3, 54}, [] { evt_MarkSpots(Find(51), Find(54)); }},
    {"group hit SSN", {0, CONDITION_GROUP, HAS_HIT_SSN, 3, 54}, [] { evt_MarkHits(Find(51), Find(54)); }},
    {"SSN targeted group", {0, CONDITION_SSN, HAS_TARGETED_GROUP, 52, 5}, [] { evt_MarkTargets(Find(52), Find(54)); }},
    {"SSN spotted group", {0, CONDITION_SSN, HAS_SPOTTED_GROUP, 52, 5}, [] { evt_MarkSpots(Find(52), Find(54)); }},
    {"SSN hit group", {0, CONDITION_SSN, HAS_HIT_GROUP, 52, 5}, [] { evt_MarkHits(Find(52), Find(54)); }},
    {"SSN targeted SSN", {0, CONDITION_SSN, HAS_TARGETED_SSN, 53, 54}, [] { evt_MarkTargets(Find(53), Find(54)); }},
    {"SSN spotted SSN", {0, CONDITION_SSN, HAS_SPOTTED_SSN, 53, 54}, [] { evt_MarkSpots(Find(53), Find(54)); }},
    {"SSN hit SSN", {0, CONDITION_SSN, HAS_HIT_SSN, 53, 54}, [] { evt_MarkHits(Find(53), Find(54)); }},
    {"group reached the last point",
     {0, CONDITION_GROUP, HAS_REACHED, 3, 2, 31},
     [] { evt_MarkGroupWaypoint(3, 2, 31); }},
    {"SSN reached a point", {0, CONDITION_SSN, HAS_REACHED, 127, 127, 0}, [] { evt_MarkSsnWaypoint(127, 127, 0); }},

    {"group engaged", {0, CONDITION_GROUP, IS_ENGAGED, 4}, [] { mission_SetGroupEngaged(4); }},
    {"group alerted", {0, CONDITION_GROUP, IS_ALERTED, 4}, [] { mission_SetGroupAlerted(4); }},
    {"SSN engaged", {0, CONDITION_SSN, IS_ENGAGED, 52}, [] { Find(52)->ai->alert = ALERT_RED; }},
    {"SSN alerted", {0, CONDITION_SSN, IS_ALERTED, 52}, [] { Find(52)->ai->alert = ALERT_YELLOW; }},
    {"SSN wounded", {0, CONDITION_SSN, HAS_LOST, 52, 10}, [] { Find(52)->health -= 10; }},
    {"SSN not whole", {TRIGGER_NOT, CONDITION_SSN, IS_WHOLE, 53}, [] { Find(53)->health -= 10; }},
    {"SSN has health", {0, CONDITION_SSN, HAS_LEFT, 54, 2000}, [] { Find(54)->health = 2000; }},
    {"group in area",
     {0, CONDITION_GROUP, IS_IN_AREA, 4, 0},
     [] { Find(53)->pose.position = player_Local->pose.position; }},
    {"SSN in area",
     {0, CONDITION_SSN, IS_IN_AREA, 54, 0},
     [] { Find(54)->pose.position = player_Local->pose.position; }},
    {"group carries", {0, CONDITION_GROUP, CARRIES, 3, 8}, [] { Find(50)->carried = Find(100); }},
    {"SSN carries", {0, CONDITION_SSN, CARRIES, 51, 8}, [] { Find(51)->carried = Find(100); }},
    {"group lost one",
     {0, CONDITION_GROUP, HAS_LOST, 4, 1},
     [] {
         // Group 4 has two members. The first death makes its loss one, and the second, in the
         // next case, makes the group dead.
         order_Kill(Find(52));
         // The group conditions go by counted members, so the count is renewed after a kill
         // instead of waiting for the game to do it.
         mission_CountGroupsAlive();
     }},
    {"group lost its last",
     {0, CONDITION_GROUP, IS_DEAD, 4},
     [] {
         order_Kill(Find(53));
         mission_CountGroupsAlive();
     }},
    {"SSN dead", {0, CONDITION_SSN, IS_DEAD, 54}, [] { order_Kill(Find(54)); }},
    {"SSN gone", {0, CONDITION_SSN, IS_DEAD, 110}, [] { order_Remove(Find(110)); }},

    {"on SSN", {0, CONDITION_SSN, IS_ON_SSN, 50, 100}, [] { Find(50)->parent = Find(100); }},
    {"near SSN",
     {0, CONDITION_SSN, IS_NEAR_SSN, 51, 100, 5},
     [] {
         // Four units away, within the five that the trigger allows.
         Find(51)->pose.position = Find(100)->pose.position + FixedVec{4 * FIXED_ONE, 0, 0};
     }},
    {"event fired", {0, CONDITION_EVENT, 0, 0}, [] { evt_Block.events[0].fired = 1; }},
    {"variable", {0, CONDITION_VARIABLE, IS_AT_LEAST, 200, 5}, [] { *wac_GetVariable(200) = 5; }},
    {"parity", {0, CONDITION_PARITY}, [] { evt_SetLoadParity(1); }},
    {"network start",
     {TRIGGER_NOT, CONDITION_START, SINGLE_PLAYER_START},
     [] { game_Match.mpattrib |= RULE_NO_SINGLE_PLAYER_START; }},
    {"airlift", {0, CONDITION_START, AIRLIFT_UNDER_WAY}, [] { airlift_CallEscorts(50, MARKER); }},

    {"player attacks all", {0, CONDITION_GAME, PLAYER_ATTACKS_ALL}, [] { player_Local->ai->flags |= AI_ATTACK_ALL; }},
    {"radio", {0, CONDITION_GAME, ASKED_RADIO}, [] { Press(ACTION_RADIO); }},
    {"objectives", {0, CONDITION_GAME, ASKED_OBJECTIVES}, [] { Press(ACTION_OBJECTIVES); }},
    {"medic", {0, CONDITION_GAME, ASKED_MEDIC}, [] { Press(ACTION_MEDIC); }},
    {"use", {0, CONDITION_GAME, ASKED_USE}, [] { Press(ACTION_USE); }},
    {"next waypoint", {0, CONDITION_GAME, ASKED_NEXT_WAYPOINT}, [] { Press(ACTION_NEXT_WAYPOINT); }},
    {"map", {0, CONDITION_GAME, ASKED_MAP}, [] { Press(ACTION_MAP); }},
    {"binoculars", {0, CONDITION_GAME, ASKED_BINOCULARS}, [] { Press(ACTION_BINOCULARS); }},
    {"weapon", {0, CONDITION_GAME, ASKED_WEAPON}, [] { Press(ACTION_CYCLE_NEXT); }},
    {"night vision", {0, CONDITION_GAME, ASKED_NIGHT_VISION}, [] { Press(ACTION_NIGHT_VISION); }},
    {"reload", {0, CONDITION_GAME, ASKED_RELOAD}, [] { Press(ACTION_RELOAD); }},
    {"command bit 0", {0, CONDITION_GAME, ASKED_BIT, 0}, [] { Press(ACTION_FIRE); }},
    {"command bit 1", {0, CONDITION_GAME, ASKED_HIGH_BIT, -14}, [] { Press(ACTION_THROW); }},
    {"satchel in area",
     {0, CONDITION_GAME, SATCHEL_IN_AREA},
     [] {
         // Turns an existing object into a satchel by its ammo, then lays it at the player's feet
         // in area 5.
         Find(111)->ammo = wpn_NamedAmmo.satchel;
         Find(111)->pose.position = player_Local->pose.position;
     }},
    {"HUD off", {0, CONDITION_GAME, HUD_OFF}, [] { hud_SetDisplayFlags(0); }},
    {"HUD on", {0, CONDITION_GAME, HUD_ON}, [] { hud_SetDisplayFlags(HUD_SHOW_ALL); }},
    {"out of bounds",
     {0, CONDITION_GAME, OUT_OF_BOUNDS, 2},
     [] {
         // Area 6 is far out at sea, so making it the boundary puts the player outside at once.
         // Two ticks of the counter then reach the limit of 2 in the trigger.
         mission_Areas[AreaIndex(6)].flags = AREA_BOUNDARY;
         for (int i = 0; i < 2; ++i) obj_BoundaryCounterTick();
     }},
    {"in seat",
     {0, CONDITION_GAME, PLAYER_IN_SEAT, 100},
     [] { dcb_TakeSeat(player_Local, dcb_AsVehicle(Find(100)), 8); }},
    {"rides", {0, CONDITION_GAME, PLAYER_RIDES, 200}, [] { player_Local->parent = Find(200); }},
};

// Walks through the table above in one running game, then checks some conditions against the state
// the table has left behind.
TEST(EventConditions, HoldOnlyOnceTheWorldIsSo) {
    OwnMission mission(AddFixture);
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    game.Play(4);
    // The parity case sets this to 1, so it has to start from 0.
    evt_SetLoadParity(0);
    // Replaces the mission's own events with a single one that has not fired, which the case for a
    // fired event then refers to as number 0.
    evt_Block.events = {MissionEvent{}};
    for (const ConditionCase& test : CONDITIONS) {
        MissionTrigger trigger = test.trigger;
        // The table is constant, so the index goes into a copy of the trigger.
        if (trigger.subtype == IS_IN_AREA) trigger.b = AreaIndex(5);
        if (trigger.subtype == SATCHEL_IN_AREA) trigger.a = AreaIndex(5);
        // evt_TestCondition gives the bare answer and leaves TRIGGER_NOT to its caller. For a case
        // with that flag the bare answer must therefore go from true to false: soldier 53 is whole
        // before he is wounded and not whole after.
        bool inverted = trigger.flags & TRIGGER_NOT;
        EXPECT_EQ(evt_TestCondition(trigger), inverted) << test.name << ", before";
        test.make();
        EXPECT_NE(evt_TestCondition(trigger), inverted) << test.name << ", after";
    }
    // Driving is the same seat seen closer, and a gun another.
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_GAME, PLAYER_DRIVES, 100}));
    // The case with the seat put the player at the wheel, so the same vehicle counts as driven but
    // not as a gun.
    EXPECT_FALSE(evt_TestCondition({0, CONDITION_GAME, PLAYER_ON_GUN, 100}));
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_GROUP, IS_ALIVE, 3}));
    // Soldiers 50 and 51 are both still alive, so group 3 has two left and not three.
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_GROUP, HAS_LEFT, 3, 2}));
    EXPECT_FALSE(evt_TestCondition({0, CONDITION_GROUP, HAS_LEFT, 3, 3}));
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_GROUP, IS_WHOLE, 3}));
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_SSN, IS_DEAD, 7777}));   // nobody has it
    EXPECT_FALSE(evt_TestCondition({0, CONDITION_SSN, IS_ALIVE, 0}));
    // The match rules outlive this test, so the flag set by the network case is taken back.
    game_Match.mpattrib &= ~RULE_NO_SINGLE_PLAYER_START;
}

// Tries each comparison with a value below, equal to and above 5. No mission is loaded, as the
// variables work without one.
TEST(EventConditions, CompareAVariableWithItsNeighboursToo) {
    struct {
        VariableTest test;
        std::array<bool, 3> of;   // 4, 5 and 6, with 5
    } cases[] = {{IS_EQUAL, {false, true, false}},
                 {IS_LESS, {true, false, false}},
                 {IS_GREATER, {false, false, true}},
                 {IS_AT_MOST, {true, true, false}},
                 {IS_AT_LEAST, {false, true, true}}};
    for (const auto& row : cases)
        for (int value : {4, 5, 6}) {
            *wac_GetVariable(200) = value;
            // The value picks its column: 4 is column 0 and 6 is column 2. At most 5 thus expects
            // true for 4 and 5, and false for 6.
            EXPECT_EQ(evt_TestCondition({0, CONDITION_VARIABLE, row.test, 200, 5}),
                      row.of[static_cast<size_t>(value - 4)])
                << row.test << " of " << value;
        }
    *wac_GetVariable(200) = 0;
}

// The player's full health depends on the difficulty, so being whole and having lost 40 must be
// measured from that maximum and not from a fixed number.
TEST(EventConditions, KnowWhatHealthTheDifficultyLeavesThePlayer) {
    PlayedGame game("island.bms", 0, 0);
    MissionTrigger whole{0, CONDITION_SSN, IS_WHOLE, player_Local->ssn};
    MissionTrigger hurt{0, CONDITION_SSN, HAS_LOST, player_Local->ssn, 40};
    for (int difficulty : {0, 1, 2}) {
        game_Start.difficulty = difficulty;
        // Starts each round at the full health of the new difficulty.
        player_Local->health = static_cast<int16_t>(dcb_GetMaxHealth(player_Local));
        EXPECT_TRUE(evt_TestCondition(whole)) << difficulty;
        EXPECT_FALSE(evt_TestCondition(hurt)) << difficulty;
        // Exactly the amount the trigger asks for, so the limit itself has to count as lost.
        player_Local->health -= 40;
        EXPECT_FALSE(evt_TestCondition(whole)) << difficulty;
        EXPECT_TRUE(evt_TestCondition(hurt)) << difficulty;
    }
    // Later tests share this setting.
    game_Start.difficulty = 1;
}

// Numbers just outside the tables must be dropped, neither written nor wrapped round to another
// entry.
TEST(EventConditions, TakeNoNumbersFromBeyondTheirTables) {
    evt_Relations = {};
    // Point 31 is the last one, as the conditions above use it; 32 is the first beyond. In the
    // same way 127 is the last SSN, and 128 lies outside.
    evt_MarkGroupWaypoint(3, 2, 32);
    evt_MarkSsnTargetsSsn(128, 5);
    evt_MarkSsnWaypoint(-1, -1, -1);
    // Reads the whole structure as words, so that a mark which landed in the wrong table is found
    // as well as one in the right table.
    for (const uint32_t* word = reinterpret_cast<const uint32_t*>(&evt_Relations);
         word < reinterpret_cast<const uint32_t*>(&evt_Relations + 1); ++word)
        ASSERT_EQ(*word, 0u);
}

// --- Actions

struct ActionCase {
    const char* name;
    MissionAction action;   // flags, type, subtype, a, b, c
    bool (*done)();         // false before, true after
};

// Whether a test holds for all members of a group, from any of the three pools. An empty group
// gives false, because all_of alone would be true for it.
bool GroupIs(int group, auto test) {
    std::vector<DCB*> members = dcb_GetGroupMembers(group, {POOL_PEOPLE, POOL_MOVING, POOL_STATIC});
    return !members.empty() && std::ranges::all_of(members, test);
}
// Reads the switch with number 2, the one the two lamp actions name.
int32_t Lamp() {
    int32_t switches[4];
    light_GetSwitches(switches);
    return switches[2];
}

// The cases run in order on the same world, and later ones build on earlier ones. Doors must open
// before they can be seen to close, and the lamp goes off before it comes on. Group 3 joins group
// 7 late in the list, so from there on soldiers 50 and 51 are killed and removed as group 7.
// Killing comes before removing, and the end of the game comes last.
const ActionCase ACTIONS[] = {
    {"group takes route",
     {0, ACT_GROUP_TAKE_ROUTE, 0, 3, ROUTE, 2},
     [] { return GroupIs(3, [](DCB* o) { return o->ai->route_mode == 1 && o->ai->route_point == 2; }); }},
    {"group AI",
     {0, ACT_GROUP_AI, AI_SETTING_ALERT_YELLOW, 3},
     [] { return mission_Groups[3].state == 1 && Find(50)->ai->alert == ALERT_YELLOW; }},
    {"variable", {0, ACT_VARIABLE, VARIABLE_ADD, 9, 5}, [] { return *wac_GetVariable(9) == 5; }},
    {"group speed", {0, ACT_GROUP_SPEED, 0, 3, 60}, [] { return mission_Groups[3].speed == 1092266; }},
    {"win condition",
     {0, ACT_WIN_CONDITION, 0, 1},
     [] { return evt_Outcome.win_met == 2 && mission_Score.objectives.points == 300; }},
    {"lose condition", {0, ACT_LOSE_CONDITION, 0, 31}, [] { return evt_Outcome.lose_met == 1u << 31; }},
    {"group team", {0, ACT_GROUP_TEAM, 0, 3, 2}, [] { return GroupIs(3, [](DCB* o) { return o->team == 2; }); }},
    {"group moves",
     {0, ACT_GROUP_MOVE, 0, 3, MARKER},
     [] {
         // Only y is compared, so the members may stand beside each other along x.
         FixedVec there = order_FindMarker(MARKER)->pose.position;
         return GroupIs(3, [there](DCB* o) { return o->pose.position.y == there.y; });
     }},
    {"SSN takes route", {0, ACT_SSN_TAKE_ROUTE, 0, 52, ROUTE, 1}, [] { return Find(52)->ai->route == ROUTE; }},
    {"SSN AI", {0, ACT_SSN_AI, AI_SETTING_GUARD, 52, 1}, [] { return (Find(52)->flags & DCB_MOUNTED) != 0; }},
    {"SSN team", {0, ACT_SSN_TEAM, 0, 52, 3}, [] { return Find(52)->team == 3; }},
    {"SSN joins", {0, ACT_SSN_JOIN, 0, 52, 6}, [] { return dcb_GetGroupMembers(6, {POOL_PEOPLE}).size() == 1; }},
    {"SSN moves",
     {0, ACT_SSN_MOVE, 0, 52, MARKER},
     [] { return Find(52)->pose.position.y == order_FindMarker(MARKER)->pose.position.y; }},
    {"effect", {0, ACT_EFFECT, 0, MARKER}, [] { return order_FindMarker(MARKER)->effect != EffectHandle{}; }},
    {"HUD element",
     {0, ACT_HUD, HUD_FLASH_ELEMENT, FLASH_WAYPOINT, 60},
     [] { return hud_GetFlash(FLASH_WAYPOINT) > 0; }},
    {"doors open", {0, ACT_OPEN_DOORS, 0, 9}, [] { return fader_Get(Find(200)->first_fader)->state == FADER_OPENING; }},
    {"doors close",
     {0, ACT_CLOSE_DOORS, 0, 9},
     [] { return fader_Get(Find(200)->first_fader)->state == FADER_CLOSING; }},
    {"rearm", {0, ACT_REARM, 0, 0}, [] { return !evt_Block.events[0].fired; }},
    {"show win", {0, ACT_SHOW_WIN, 0, 1, 1}, [] { return evt_Outcome.win_active == 2; }},
    {"show lose", {0, ACT_SHOW_LOSE, 0, 1, 1}, [] { return evt_Outcome.lose_active == 2; }},
    {"lamps off", {0, ACT_LAMPS, 0, 2, 0}, [] { return Lamp() == 0; }},
    {"lamps on", {0, ACT_LAMPS, 0, 2, 1}, [] { return Lamp() == FIXED_ONE; }},
    {"waypoints hidden", {0, ACT_SHOW_WAYPOINTS, 0, 0}, [] { return !hud_GetWaypointsShown(); }},
    {"target SSN", {0, ACT_SSN_TARGET_SSN, 0, 53, 1}, [] { return Find(53)->target_ssn == 1; }},
    {"prefer SSN", {0, ACT_SSN_PREFER_SSN, 0, 53, 2}, [] { return Find(53)->preferred_ssn == 2; }},
    {"target group", {0, ACT_SSN_TARGET_GROUP, 0, 53, 3}, [] { return Find(53)->target_group == 3; }},
    {"prefer group", {0, ACT_SSN_PREFER_GROUP, 0, 53, 4}, [] { return Find(53)->preferred_group == 4; }},
    {"group targets SSN", {0, ACT_GROUP_TARGET_SSN, 0, 3, 1}, [] { return Find(51)->target_ssn == 1; }},
    {"group prefers SSN", {0, ACT_GROUP_PREFER_SSN, 0, 3, 2}, [] { return Find(51)->preferred_ssn == 2; }},
    {"group targets group", {0, ACT_GROUP_TARGET_GROUP, 0, 3, 3}, [] { return Find(51)->target_group == 3; }},
    {"group prefers group", {0, ACT_GROUP_PREFER_GROUP, 0, 3, 4}, [] { return Find(51)->preferred_group == 4; }},
    {"airlift", {0, ACT_AIRLIFT, 1, 54, MARKER}, airlift_IsActive},
    {"group joins",
     {0, ACT_GROUP_JOIN, 0, 3, 7},
     [] { return mission_Groups[7].alive == 2 && !mission_Groups[3].alive; }},
    {"SSN dies", {0, ACT_SSN_KILL, 0, 53}, [] { return (Find(53)->flags & DCB_DEAD) != 0; }},
    {"group dies", {0, ACT_GROUP_KILL, 0, 7}, [] { return GroupIs(7, [](DCB* o) { return o->flags & DCB_DEAD; }); }},
    {"SSN goes", {0, ACT_SSN_REMOVE, 0, 53}, [] { return !Find(53); }},
    {"group goes", {0, ACT_GROUP_REMOVE, 0, 7}, [] { return !Find(50) && !Find(51); }},
    {"game over", {0, ACT_GAME_OVER_1}, [] { return game_Session.game_over && game_Session.winner == 1; }},
};

TEST(EventActions, EachDoesToTheWorldWhatItSays) {
    OwnMission mission(AddFixture);
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    game.Play(4);
    // The event has already fired, so that the rearm case has something to take back.
    evt_Block.events = {MissionEvent{.fired = 1}};
    order_Follow(Find(53), Find(100));
    Press(ACTION_FIRE);
    for (const ActionCase& test : ACTIONS) {
        // Checked right before the action and not once at the start, as earlier actions may have
        // changed the same things.
        EXPECT_FALSE(test.done()) << test.name << ", before";
        evt_RunAction(test.action);
        EXPECT_TRUE(test.done()) << test.name << ", after";
    }
}

// Repeats the same win condition: the second time must add neither points nor a goal. Paid twice,
// it would come to 600 points.
TEST(EventActions, AGoalThatIsReachedTwiceIsPaidOnce) {
    OwnMission mission(AddFixture);
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    for (int i = 0; i < 2; ++i) evt_RunAction({0, ACT_WIN_CONDITION, 0, 1});
    EXPECT_EQ(mission_Score.objectives.points, 300);
    EXPECT_EQ(mission_Score.objectives.count, 1);
}

// Forgetting covers routes 0 to 31 only. Both edges and the first route beyond are marked, and
// just the mark on 32 may remain.
TEST(EventActions, ForgetOnlyTheFirstRoutes) {
    // The relations are shared by all tests, so they are emptied here and again at the end.
    evt_Relations = {};
    for (int route : {0, 31, 32}) {
        evt_MarkGroupWaypoint(3, route, 5);
        evt_MarkSsnWaypoint(50, route, 5);
    }
    evt_RunAction({0, ACT_GROUP_FORGET_ROUTES, 0, 3});
    evt_RunAction({0, ACT_SSN_FORGET_ROUTES, 0, 50});
    for (int route : {0, 31, 32}) {
        // Groups and single SSNs keep separate tables, and each has its own action to forget them.
        EXPECT_EQ(evt_Relations.group_points.of[3].Has(route, 5), route == 32);
        EXPECT_EQ(evt_Relations.ssn_points.of[50].Has(route, 5), route == 32);
    }
    evt_Relations = {};
}

// --- When they fire

class EventTimes : public testing::Test {
protected:
    EventTimes() {
        dcb_CreatePools();
        mission_Reset();
        evt_Reset();
        wac_InitGroups();
    }
    ~EventTimes() override {
        evt_Reset();
        dcb_FreePools();
    }

    // An event that counts in the variable with its number how often it acts.
    static MissionEvent* Add(MissionEvent event, std::vector<MissionTrigger> triggers = {}) {
        // Events refer to their triggers and actions by position and number, so both positions are
        // taken before anything is appended.
        event.first_trigger = static_cast<uint32_t>(evt_Block.triggers.size());
        event.trigger_count = static_cast<uint8_t>(triggers.size());
        event.first_action = static_cast<uint32_t>(evt_Block.actions.size());
        event.action_count = 1;
        evt_Block.triggers.insert(evt_Block.triggers.end(), triggers.begin(), triggers.end());
        // The event's number is the size of the list before it is added. Event 2 thus raises
        // variable 2, which is set to zero first, as variables keep their values between tests.
        evt_Block.actions.push_back({0, ACT_VARIABLE, VARIABLE_UP, static_cast<int32_t>(evt_Block.events.size())});
        *wac_GetVariable(static_cast<int>(evt_Block.events.size())) = 0;
        evt_Block.events.push_back(event);
        // Valid only until the next call, since adding another event may move the list.
        return &evt_Block.events.back();
    }
    static int Count(int event) { return *wac_GetVariable(event); }
};

// Six events are spread over four ticks. The totals fit blocks of two: events 0 and 1 in the first
// tick, 2 and 3 in the second, 4 and 5 in the third, and none in the fourth. Event 5 does not act
// there, as it belongs to the start, so the sum stops at 5.
TEST_F(EventTimes, AQuarterEachTick) {
    for (int i = 0; i < 5; ++i) Add({});
    Add({.flags = EVENT_AT_START});
    std::vector<int> total;
    for (int tick = 0; tick < 5; ++tick) {
        evt_Tick();
        total.push_back(Count(0) + Count(1) + Count(2) + Count(3) + Count(4) + Count(5));
    }
    // The fifth tick comes back to the first block, but its events do not repeat and so add
    // nothing.
    EXPECT_EQ(total, (std::vector<int>{2, 4, 5, 5, 5}));
    evt_RunStartEvents();
    EXPECT_EQ(Count(5), 1);
}

// Calls evt_Evaluate directly, so that a round is one evaluation of this event alone. The expected
// numbers fit a step of 64 for each evaluation.
TEST_F(EventTimes, DelaysAndRearming) {
    MissionEvent* event = Add({.flags = EVENT_REPEAT, .rearm_delay = 1000});
    // The first evaluation acts and starts the delay of 1000. The next sixteen use it up, as 15 *
    // 64 = 960 is too little and 16 * 64 = 1024 is enough, and the eighteenth acts again.
    for (int round = 0; round < 17; ++round) evt_Evaluate(event);
    EXPECT_EQ(Count(0), 1);
    evt_Evaluate(event);
    EXPECT_EQ(Count(0), 2);

    // The earlier pointer is not used after this, as adding may have moved the event it pointed
    // to.
    event = Add({.flags = EVENT_REPEAT, .action_delay = 128});
    std::vector<int> counts;
    for (int round = 0; round < 6; ++round) {
        evt_Evaluate(event);
        counts.push_back(Count(1));
    }
    // A delay of 128 is two steps: found in the first evaluation, it acts in the third. The fourth
    // finds it again and the sixth acts.
    EXPECT_EQ(counts, (std::vector<int>{0, 0, 1, 1, 1, 2}));
}

// Goes through all eight combinations of three truth values. The operator flag on a trigger joins
// it to the one after it, and without a flag the two are joined by and.
TEST_F(EventTimes, ConditionsCombineFromLeftToRight) {
    for (int bits = 0; bits < 8; ++bits) {
        bool a = bits & 1, b = bits & 2, c = bits & 4;
        // Builds a trigger with a known answer. SSN 0 always counts as dead, so the plain
        // condition is true and TRIGGER_NOT makes it false; here evt_TestTriggers does apply that
        // flag.
        auto is = [](bool value, uint32_t flags) {
            return MissionTrigger{flags | (value ? 0u : uint32_t{TRIGGER_NOT}), CONDITION_SSN, IS_DEAD, 0};   // true
        };
        // With only a true the result is false. If and were bound before or, a alone would make it
        // true, so this case tells the two readings apart.
        EXPECT_EQ(evt_TestTriggers(*Add({}, {is(a, TRIGGER_OR), is(b, 0), is(c, 0)})), (a || b) && c);
        EXPECT_EQ(evt_TestTriggers(*Add({}, {is(a, 0), is(b, TRIGGER_XOR), is(c, 0)})), (a && b) != c);
    }
}

// Each event is tested in one of four ticks, so a key counts for four; the first event that acts on it at once takes
// it.
TEST_F(EventTimes, AKeyIsFoundOnceWheneverItIsPressed) {
    // Pressing the key after 0 to 3 ticks lets a different event be the first to see it.
    for (int late = 0; late < 4; ++late) {
        evt_Block = {};
        // Variable 250 is not 1, so the second trigger fails every time and event 0 never fires,
        // although it has found the key.
        MissionTrigger asks{0, CONDITION_GAME, ASKED_USE}, never{0, CONDITION_VARIABLE, IS_EQUAL, 250, 1};
        Add({.flags = EVENT_REPEAT}, {asks, never});                // finds it and does not fire: it stays
        Add({.flags = EVENT_REPEAT, .action_delay = 64}, {asks});   // acts later, and leaves it
        Add({.flags = EVENT_REPEAT}, {asks});
        Add({.flags = EVENT_REPEAT}, {asks});
        for (int tick = 0; tick < late; ++tick) evt_Tick();
        Press(ACTION_USE);
        // Three full rounds: enough for the delayed event to act, and for a key that was not used
        // up to be found twice.
        for (int tick = 0; tick < 12; ++tick) evt_Tick();
        EXPECT_EQ(Count(0), 0);
        EXPECT_EQ(Count(1), late < 2) << late;   // later than that another has taken it before its turn
        // Pressed after 0, 1 or 2 ticks, the key goes to event 2; pressed after 3, to event 3.
        // Either way just one of them acts.
        EXPECT_EQ(Count(2) + Count(3), 1) << late;
    }
}

// Completing a waypoint also completes the chained ones before it: event 1 crosses off 302, and
// with it 300 and 301. Point 303 has neither an event nor a chain, and is done only when the
// player gets there.
TEST(EventWaypoints, AreCrossedOffWithTheirChain) {
    OwnMission mission([](MissionFile& m) {
        AddFixture(m);
        for (MissionObjectRecord& marker : m.markers) {
            if (marker.ssn == 300 || marker.ssn == 301) marker.flags |= RECORD_CHAINED;
            if (marker.ssn == 302) marker.completing_event = 1;
            if (marker.ssn == 304) marker.completing_event = 2;   // before the player has the list
        }
        // Takes the players' flag from every route and then gives it to one, so that just this
        // list is theirs.
        for (MissionRoute& route : m.routes) route.flags &= ~uint32_t{ROUTE_OF_PLAYERS};
        m.routes[ROUTE].flags |= ROUTE_OF_PLAYERS;
        // Events 0 and 1 have no triggers and fire in the first round of ticks. Event 2 runs at
        // the start, which is why 304 is already complete when the game is ready.
        m.events.events = {MissionEvent{}, MissionEvent{}, MissionEvent{.flags = EVENT_AT_START}};
        m.header.event_count = 3;
    });
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    auto done = [](int ssn) { return dcb_AsMarker(Find(ssn))->completed; };
    EXPECT_TRUE(done(304));
    EXPECT_FALSE(done(302));
    // Four ticks test each event once, so event 1 has had its turn.
    game.Play(4);
    EXPECT_TRUE(done(300) && done(301) && done(302));
    EXPECT_FALSE(done(303));
    FixedVec point = Find(303)->pose.position;
    // Asked before the player is moved, so that the later answer can only come from the move.
    EXPECT_FALSE(evt_TestCondition({0, CONDITION_SSN, HAS_REACHED, 1, ROUTE, 3}));
    player_Local->pose.position = point;
    game.Play(4);
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_SSN, HAS_REACHED, 1, ROUTE, 3}));
    // The player's group is credited along with the player's own SSN.
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_GROUP, HAS_REACHED, 1, ROUTE, 3}));
}

// --- Nonsense

TEST(EventNonsense, CrashesNothing) {
    OwnMission mission(AddFixture);
    // A fixed seed gives the same numbers in every run, so a crash can be repeated. The braces of
    // the records below are evaluated from left to right, which keeps the order of the draws fixed
    // too.
    std::mt19937 numbers(7);
    auto dice = [&] { return static_cast<uint32_t>(numbers()); };
    auto any = [&](std::initializer_list<int32_t> values) { return values.begin()[dice() % values.size()]; };
    // Two draws in three give a small number from 0 to 11, which often names something real. The
    // rest come from a list of values at and just beyond the table limits, up to both ends of the
    // integer range.
    auto parameter = [&] {
        if (dice() % 3) return static_cast<int32_t>(dice() % 12);
        return any({0, -1, 1, 31, 32, 50, 51, 54, 63, 64, 100, 127, 128, 200, 255, 256, INT32_MAX, INT32_MIN});
    };
    for (int round = 0; round < 6; ++round) {
        PlayedOwnMission game;
        ASSERT_TRUE(game.ok);
        EventBlock block;
        for (int i = 0; i < 300; ++i) {
            block.triggers.push_back({dice() % 8, static_cast<int32_t>(dice() % 9), static_cast<int32_t>(dice() % 48),
                                      parameter(), parameter(), parameter()});
            int32_t type = static_cast<int32_t>(dice() % 52);
            // Actions that end the game are replaced by type 0, or most rounds would stop before
            // the other actions had run.
            bool ends = type >= ACT_GAME_OVER_1 && type <= ACT_GAME_OVER_0;
            block.actions.push_back({0, ends ? 0 : type, static_cast<int32_t>(dice() % 50), parameter(), parameter(),
                                     parameter(), parameter(), parameter()});
        }
        // Each event starts near its own three entries, shifted by up to two, so neighbours
        // overlap. The last may even point past the end of the 300: 297 + 2 + 3 = 302.
        for (uint32_t i = 0; i < 100; ++i)
            block.events.push_back({dice() % 8, i * 3 + dice() % 3, i * 3, 0, static_cast<int16_t>(dice()), 0,
                                    static_cast<int16_t>(dice() % 500), 0, static_cast<uint8_t>(dice() % 4), 3});
        // Takes the place of the mission's own events after loading, so that the world itself is
        // sound and only the events are nonsense.
        evt_Load(block);
        game.Play(150);
        EXPECT_TRUE(player_Local);
    }
}

}   // namespace
