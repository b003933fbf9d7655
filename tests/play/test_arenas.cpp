// The places of the network games, as a host's list offers them: enough of them for each kind, with starts that are
// fair, and goals that one can walk to.
#include "combat/rounds/traces/traces.h"
#include "core/text/format.h"
#include "game/gametypes.h"
#include "hud/elements/elements.h"
#include "missions/missiontable.h"
#include "server/life/spawnpoints.h"
#include "support/game.h"
#include "support/missions/walkthrough.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <set>

// "Cove Farm: Deathmatch" is a game at Cove Farm.
static std::string PlaceOf(const MissionEntry& mission) { return mission.title.substr(0, mission.title.find(':')); }

// Returns copies, so the callers can start games of their own while they go through the matches.
static std::vector<MissionEntry> ListMatches() {
    PlayedGame game("island.bms", 0, 0);   // which scans the list
    std::vector<MissionEntry> matches;
    for (const MissionEntry& mission : mission_Table)
        if (mission.gameType != GAMETYPE_SINGLE && !mission.loose) matches.push_back(mission);
    return matches;
}

TEST(Arenas, EachKindOfMatchHasTwoOfThem) {
    // A set for each kind, so two matches at the same place count once. A title without a colon is
    // a place by its full text.
    std::map<int, std::set<std::string>> places;
    for (const MissionEntry& match : ListMatches()) places[match.gameType].insert(PlaceOf(match));
    EXPECT_EQ(places.size(), 12u);
    for (const auto& [kind, names] : places) EXPECT_GE(names.size(), 2u) << "of kind " << std::hex << kind;
}

// A place where somebody may appear. `kind` is what tells the teams' starts apart below.
struct Start {
    int kind;   // its marker's item
    FixedVec position;
};

// The parameter is a place's name as PlaceOf cuts it from a title; matches elsewhere are passed
// over.
class Arena : public testing::TestWithParam<const char*> {};

static std::vector<Start> FindStarts() {
    // The markers for cooperative games, for teams and for single starts, both first and later
    // ones where there are two.
    std::set<int> kinds = {COOP_SPAWN_MARKERS.first, COOP_SPAWN_MARKERS.later, POINT_SPAWN_MARKER};
    for (const SpawnMarkerTypes& types : TEAM_SPAWN_MARKERS) kinds.insert({types.first, types.later});
    std::vector<Start> starts;
    // A marker without an item is dropped before its id is read.
    for (const MarkerDcb& marker : dcb_Markers())
        if (marker.item && kinds.count(marker.item->id)) starts.push_back({marker.item->id, marker.pose.position});
    return starts;
}

static std::string Say(FixedVec at) { return text_Format("%.1f %.1f", math_ToFloat(at.x), math_ToFloat(at.y)); }

// Who is put there stands on the ground, and nothing pushes them away.
static void ExpectRoomAt(PlayedGame* game, const Start& start) {
    FixedVec at = start.position;
    EXPECT_GT(polytrn_GetGroundHeight(at.x, at.y), envState.waterLevel) << "water at " << Say(at);
    game->Place(math_ToFloat(at.x), math_ToFloat(at.y), 0);
    game->Play(20);
    // The distance includes the height, so a start that floats or is buried by half a unit fails
    // just like one from which the player is pushed aside.
    FixedVec off = game->player->pose.position - at;
    EXPECT_LT(math_Length(off), FIXED_ONE / 2) << "no room at " << Say(at) << " for " << start.kind;
}

static bool AreInSight(const Start& a, const Start& b) {
    // Looks from eye height, 1.7 units up, at both ends. Multiplying before dividing keeps the
    // fraction in fixed point.
    FixedVec eyes{0, 0, FIXED_ONE * 17 / 10}, from = a.position + eyes, to = b.position + eyes;
    // Ground and objects can each block the view, and both have to leave it open.
    return trace_TerrainSight(nullptr, nullptr, from, to, /*lift=*/0) &&
           !trace_FindHitObject(nullptr, from, &to, WITH_FLAGGED);
}

// What the match is about, wherever it stands.
static std::vector<FixedVec> FindGoals() {
    static constexpr int ZONE = 6006, WAYPOINT_OF_PLAYERS = 120;
    std::vector<FixedVec> goals;
    // An object counts by its item's attributes or by its id; one without an item is skipped. What
    // is a goal in one match may be absent in another, so every match is searched.
    auto add = [&goals](const DCB& object) {
        if (!object.item) return;
        bool isGoal = object.item->attrib & (ITEM_SD | ITEM_CHANGE_TEAM) || gametype_IsFlagItem(object.item->id) ||
                      hud_IsFlagBayItem(object.item->id) || object.item->id == ZONE;
        if (isGoal) goals.push_back(object.pose.position);
    };
    for (const DCB& object : dcb_Moving()) add(object);
    for (const DCB& object : dcb_Static()) add(object);
    for (const DCB& object : dcb_Markers()) add(object);
    // The players' route holds indices into the pool of markers. A goal may be both an object and
    // a point of the route; the test sorts out such doubles by distance.
    const MissionRoute& route = mission_Routes[WAYPOINT_OF_PLAYERS];
    for (uint32_t i = 0; i < route.count; ++i)
        goals.push_back(dcb_GetObject(POOL_MARKERS, static_cast<int>(route.points[i]))->pose.position);
    return goals;
}

static bool WalkTo(PlayedGame* game, FixedVec goal) {
    // Two minutes at 62 ticks a second, 7440 ticks.
    constexpr int LONGEST = 120 * 62;
    Walker walker(game);
    for (int tick = 0; tick < LONGEST; ++tick) {
        FixedVec way = goal - game->player->pose.position;
        // Measured on the map alone, so a goal on a roof or a mast counts as reached from below
        // it.
        if (math_Length2D(way.x, way.y) < 6 * FIXED_ONE) return true;
        // Act steers and Play lets one tick pass, in turns. On failure the player stays where the
        // walk got stuck, which the test then reports.
        walker.Act({.deed = Deed::GO, .x = math_ToFloat(goal.x), .y = math_ToFloat(goal.y)});
        game->Play(1);
    }
    return false;
}

TEST_P(Arena, HasFairStartsAndGoalsWithinReach) {
    // Kept across the matches of a place, so a goal within 6 units of one that was already tried
    // is not walked to again.
    std::vector<FixedVec> reached;
    bool first = true;
    for (const MissionEntry& match : ListMatches()) {
        if (PlaceOf(match) != GetParam()) continue;
        PlayedGame game(match.fileName, 0, 0);
        ASSERT_TRUE(game.ok) << match.fileName;
        game.Play(700);   // the start's count-down is over
        std::vector<Start> starts = FindStarts();
        // Starts are looked at in the first match that fits; the exchange clears the flag in the
        // same step.
        if (std::exchange(first, false)) {   // the others have the same
            for (const Start& start : starts) ExpectRoomAt(&game, start);
            for (const Start& blue : starts)
                for (const Start& red : starts) {
                    // Just the first starts of team 1 against those of team 2. For other pairs the
                    // `&&` below saves the trace.
                    bool foes = blue.kind == TEAM_SPAWN_MARKERS[1].first && red.kind == TEAM_SPAWN_MARKERS[2].first;
                    EXPECT_FALSE(foes && AreInSight(blue, red)) << Say(blue.position) << " sees " << Say(red.position);
                }
        }
        auto home = std::ranges::find(starts, TEAM_SPAWN_MARKERS[1].first, &Start::kind);
        ASSERT_NE(home, starts.end());
        // Set down once for each match. Later walks begin where the one before has ended, so the
        // goals are tried as a chain and not each from home.
        game.Place(math_ToFloat(home->position.x), math_ToFloat(home->position.y), 0);
        for (FixedVec goal : FindGoals()) {
            auto isNear = [&](FixedVec other) { return math_Length(goal - other) < 6 * FIXED_ONE; };
            if (std::ranges::any_of(reached, isNear)) continue;
            // Noted before the walk, so a goal out of reach is reported once and not again for the
            // next match.
            reached.push_back(goal);
            EXPECT_TRUE(WalkTo(&game, goal))
                << match.fileName << ": not to " << Say(goal) << ", but to " << Say(game.player->pose.position);
        }
    }
    // Still true if no title names the place, in which case nothing was tested.
    EXPECT_FALSE(first);
    EXPECT_GE(reached.size(), 3u);
}

INSTANTIATE_TEST_SUITE_P(All, Arena, testing::Values("Cove Farm", "Gull Skerry", "Tarn Village", "West Moor"),
                         [](const auto& place) {
                             std::string name = place.param;
                             // GoogleTest takes no blanks in a test's name: "Cove Farm" becomes
                             // "CoveFarm".
                             std::erase(name, ' ');
                             return name;
                         });

// Friends meet there, and choose their weapons: who holds the place waits until somebody comes near.
TEST(Cooperative, LeavesThoseAloneWhoWaitAtTheStart) {
    for (const char* mission : {"village_coop.bms", "arena_coop.bms"}) {
        PlayedGame game(mission, 0, 0);
        ASSERT_TRUE(game.ok) << mission;
        game.EndTruce();
        // Three minutes, looked at once a second. The first loss of health ends the loop, as
        // otherwise each second after it would be reported, too.
        for (int second = 0; second < 180 && !HasFailure(); ++second) {
            game.Play(62);
            EXPECT_EQ(game.player->health, dcb_GetMaxHealth(game.player)) << mission << ", second " << second;
        }
    }
}
