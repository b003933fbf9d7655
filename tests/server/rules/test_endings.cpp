// What ends a match of each type, and who has won.
#include "combat/rounds/range.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "hud/overlays/overlays.h"
#include "missions/events/orders.h"
#include "server/rules/match.h"
#include "server/rules/winrules.h"
#include "server/server.h"
#include "vehicles/move/impact.h"
#include "world/env/environment.h"
#include "world/objects/seats/seats.h"
#include "world/objects/sides.h"
#include <functional>

class Endings : public MatchTest {
protected:
    struct Case {
        const char* what;
        GameType type;
        void (*play)();
        int timeLeft;   // ticks
        bool over;
        int winner;
    };
    static void Score(int team, StatCounter counter, int times) {
        server_GetTeamRecord(team)->stats.counters[counter] = times;
    }
    static void Hold(int team, int seconds) { server_GetTeamRecord(team)->hold_seconds = seconds; }
    static constexpr int LONG = 1000 * TICKS_PER_SECOND;
};

TEST_F(Endings, ByRuleOrByTime) {
    static constexpr auto nothing = [] {};
    static ServerPlayerSlot* player;
    player = Join(1);
    const Case cases[] = {
        {"no limit", GAMETYPE_DM, [] { game_Match.max_kills = 0; }, LONG, false, 0},
        {"kills", GAMETYPE_DM, [] { player->stats.counters[STAT_ENEMY_KILLS] = 5; }, LONG, true, 0},
        {"time", GAMETYPE_DM, nothing, 0, true, 0},
        {"no time limit", GAMETYPE_DM, nothing, NO_TIME_LIMIT, false, 0},
        {"the hill", GAMETYPE_KOTH, [] { player->zoneCounters[ZONE_SECONDS] = 60; }, LONG, true, 0},
        {"captures", GAMETYPE_FM, [] { player->stats.counters[STAT_FLAGS_CAPTURED] = 3; }, LONG, true, 0},

        {"kills of a side", GAMETYPE_TDM, [] { Score(2, STAT_ENEMY_KILLS, 5); }, LONG, true, 2},
        {"more kills", GAMETYPE_TDM, [] { Score(1, STAT_ENEMY_KILLS, 4); }, 0, true, 1},
        {"as many kills", GAMETYPE_TDM, [] { Score(1, STAT_ENEMY_KILLS, 4), Score(2, STAT_ENEMY_KILLS, 4); }, 0, true,
         0},
        {"the hill held", GAMETYPE_TKOTH, [] { Hold(2, 60); }, LONG, true, 2},
        {"nobody can catch up", GAMETYPE_TKOTH, [] { Hold(1, 50), Hold(2, 5); }, 20 * TICKS_PER_SECOND, true, 1},
        {"somebody can", GAMETYPE_TKOTH, [] { Hold(1, 50), Hold(2, 5); }, 23 * TICKS_PER_SECOND, false, 0},
        {"flagball", GAMETYPE_FB, [] { Score(1, STAT_FLAGS_CAPTURED, 3); }, LONG, true, 1},

        {"all flags", GAMETYPE_CTF, [] { Score(1, STAT_FLAGS_CAPTURED, 2); }, LONG, true, 1},
        {"one of two flags", GAMETYPE_CTF, [] { Score(1, STAT_FLAGS_CAPTURED, 1); }, LONG, false, 0},
        {"more flags", GAMETYPE_CTF, [] { Score(1, STAT_FLAGS_CAPTURED, 1); }, 0, true, 1},
        {"flags defended", GAMETYPE_CTF, [] { server_State.team_flags[1] = 0; }, 0, true, 2},
        {"all targets", GAMETYPE_SD, [] { Score(2, STAT_TARGETS_DESTROYED, 2); }, LONG, true, 2},
        {"targets left", GAMETYPE_SD, [] { Score(2, STAT_TARGETS_DESTROYED, 1); }, 0, true, 0},
        {"targets defended", GAMETYPE_AD, [] { server_State.team_targets[1] = 0; }, 0, true, 2},
    };
    for (const Case& c : cases) {
        game_Start.game_type = c.type;
        game_Match = {};
        game_Match.max_kills = 5, game_Match.max_score = 3, game_Match.kothlimit = 1;
        server_ResetTeamRecords();
        player->stats.counters = {};
        player->zoneCounters[ZONE_SECONDS] = 0;
        for (int team : {1, 2}) server_State.team_flags[team] = server_State.team_targets[team] = 2;
        game_Session.time_left = c.timeLeft;
        c.play();
        MatchOutcome outcome = server_JudgeMatch();
        EXPECT_EQ(outcome.over, c.over) << c.what;
        EXPECT_EQ(outcome.winner, c.winner) << c.what;
    }
    static_cast<ServerMission&>(server_State) = {};
    game_Session = {};
}

TEST_F(Endings, ZonesAreWonByWhoHoldsAllOrMost) {
    game_Start.game_type = GAMETYPE_AAS;
    DCB* points[] = {MakePoint(0, 0, 1), MakePoint(0, 100, 2), MakePoint(0, 200, 3)};
    auto judge = [&](std::initializer_list<int> holders, int timeLeft) {
        server_Zones.Reset();
        DCB** point = points;
        for (int team : holders) (*point)->team = static_cast<int8_t>(team), server_Zones.AddMember(*point++);
        game_Session.time_left = timeLeft;
        MatchOutcome outcome = server_JudgeMatch();
        return outcome.over ? outcome.winner : -1;
    };
    EXPECT_EQ(judge({2, 2, 2}, LONG), 2);
    EXPECT_EQ(judge({2, 2, 1}, LONG), -1);
    EXPECT_EQ(judge({2, 2, 1}, 0), 2);
    EXPECT_EQ(judge({2, 0, 1}, 0), 0);
    EXPECT_EQ(judge({0, 0, 0}, LONG), -1);
    game_Session = {};
}

TEST_F(Endings, NewSidesAreBalancedAndOldOnesWhereTheHostWantsIt) {
    ServerPlayerSlot* slots[6];
    int first = 2;   // the side of who came first; the others are blue
    auto deal = [&](int lastType, bool autobalance) {
        server_State.last_game_type = lastType;
        game_Match.autobalance = autobalance;
        for (int i = 0; i < 6; ++i)
            slots[i]->team = static_cast<uint8_t>(i == 0 ? first : 1), slots[i]->addTick = static_cast<uint32_t>(i);
        server_BalanceSides();
        std::string sides;
        for (const ServerPlayerSlot* slot : slots) sides += std::to_string(slot->team);
        return sides;
    };
    for (ServerPlayerSlot*& slot : slots) slot = Join(1);
    EXPECT_EQ(deal(GAMETYPE_DM, false), "211122");   // who came last goes
    EXPECT_EQ(deal(GAMETYPE_CTF, false), "211111");
    EXPECT_EQ(deal(GAMETYPE_CTF, true), "211122");
    first = 1;
    EXPECT_EQ(deal(GAMETYPE_CTF, false), "111222") << "there was nobody left to play against";
    first = 2;
    slots[5]->isHostSlot = true;   // of a dedicated server: nobody plays there, nor counts
    slots[5]->updateMode = UPDATE_HOST_ONLY;
    EXPECT_EQ(deal(GAMETYPE_CTF, true), "211121");
    slots[4]->isSpectator = true;   // nor who watches
    EXPECT_EQ(deal(GAMETYPE_CTF, true), "211211");
    game_Start.game_type = GAMETYPE_DM;
    EXPECT_EQ(deal(GAMETYPE_CTF, true), "211111");
    server_State.last_game_type = 0;
}

TEST_F(Endings, NobodyFollowsAnEnemyIntoTheNextMatch) {
    ServerPlayerSlot *leader = Join(1), *mate = Join(1), *moved = Join(1);
    auto follow = [&](GameType next) {
        for (ServerPlayerSlot* slot : {mate, moved}) slot->fireTeamLeader = static_cast<uint8_t>(leader->number);
        moved->team = 2;
        game_Start.game_type = next;
        server_PartFireTeams();
        return std::pair(mate->fireTeamLeader != NO_SLOT, moved->fireTeamLeader != NO_SLOT);
    };
    EXPECT_EQ(follow(GAMETYPE_TDM), std::pair(true, false));
    EXPECT_EQ(follow(GAMETYPE_DM), std::pair(false, false));
}

// The failed screen tells who died what would have helped against what killed them.
TEST(LostMissions, GiveAdviceThatFits) {
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    PersonDcb*& player = game.player;
    auto burst = [&](DCB* thrower) {
        FixedVec feet = player->pose.position;
        Range::Shoot("frag", feet + Metres(0.3, 0, 0.5), feet, thrower, /*speedScale=*/10);
    };
    auto enemy = [&] {
        PersonDcb* found = nullptr;
        for (PersonDcb& person : dcb_People())
            if (AreEnemies(&person, player)) found = &person;
        return found;
    };
    auto jeep = [&] {
        DCB* vehicle = Range::Put(1293, player->pose.position + Metres(3, 0, 0));
        return dcb_AsVehicle(vehicle);
    };
    struct {
        const char* advice;
        std::function<void()> end;
    } cases[] = {
        {"FELLOWNBLAST", [&] { burst(player); }},
        {"FELLBLAST", [&] { burst(enemy()); }},
        {"FELLMINE", [&] { Range::Put(803, player->pose.position + Metres(-2, 0, 0), /*heading=*/0, /*team=*/2); }},
        {"FELLDOWN",
         [&] {
             player->pose.position.z += 40 * FIXED_ONE;
             player->flags |= DCB_AIRBORNE;
         }},
        {"FELLDROWNED",
         [&] {
             player->flags2 |= DCB2_HOLD;
             player->pose.position.z = envState.waterLevel - 5 * FIXED_ONE;
             game.Play(42 * TICKS_PER_SECOND);
         }},
        {"FELLABOARD",
         [&] {
             VehicleDcb* vehicle = jeep();
             ASSERT_TRUE(vehicle && dcb_TakeSeat(player, vehicle, SEAT_DRIVER));
             vehicle->health = 0;
         }},
        {"FELLRUNOVER",
         [&] {
             VehicleDcb* vehicle = jeep();
             ASSERT_TRUE(vehicle && dcb_TakeSeat(enemy(), vehicle, SEAT_DRIVER));
             vehicle->previous.position.x = vehicle->pose.position.x + FIXED_ONE;   // 220 km/h
             veh_HitPerson(player, vehicle, {-FIXED_ONE, 0, 0});
         }},
        {"FELLALONE", [&] { order_Kill(player); }},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.advice);
        game.Restart();
        c.end();
        for (int i = 0; i < 8 && !game_Session.game_over; ++i) game.Play(TICKS_PER_SECOND);
        std::string text = text_GetGameString("Misc", std::string("STRMISC_") + c.advice);
        EXPECT_FALSE(text.empty());
        EXPECT_EQ(overlay_GetFailureText(), text);
    }
    game.Restart();
    player->health = 1;
    Range::Shoot("RIFLE_556", ChestOf(player) + Metres(5, 0, 0), ChestOf(player), enemy());
    game.Play(2 * TICKS_PER_SECOND);
    EXPECT_EQ(overlay_GetFailureText().find("You were killed."), 0u) << overlay_GetFailureText();
}
