// The server with several slots: who gets one, medics, zones and the mission score block.
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/slots/slots.h"
#include "combat/wounds/death.h"
#include "core/files/files.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "lobby/lobby.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/life/death.h"
#include "server/life/respawn.h"
#include "server/life/spawnpoints.h"
#include "server/rules/gameover.h"
#include "server/rules/missionscore.h"
#include "server/rules/places/capture.h"
#include "server/rules/places/flags.h"
#include "server/rules/places/takeover.h"
#include "server/rules/places/zones.h"
#include "server/rules/teamkills.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/serverlog.h"
#include "server/talk/players.h"
#include "support/host.h"
#include "support/support.h"
#include "world/objects/seats/places.h"
#include "world/objects/seats/seats.h"
#include "world/world.h"

class ServerRules : public WorldTest {
protected:
    ServerRules() { test_LoadItems("begin Point\n id 7000\n type 5\nend\n"); }
    ~ServerRules() override { game_Start = {}; }

    // A player in the game, whose object the test makes.
    static ServerPlayerSlot* Join(int team, int characterClass = 8) {
        ServerPlayerSlot* slot = server_PlayerAdd({.name = "Guest"});
        slot->player = dcb_AsPerson(Make(5007));
        slot->player->flags |= DCB_PLAYER;
        slot->player->character_class = characterClass;
        server_SetSlotTeam(slot, team);
        server_ChangeSlotState(slot, SLOT_IN_GAME);
        return slot;
    }
    static DCB* MakePoint(int zone, int team) {
        DCB* point = Make(7000);
        point->item->attrib |= ITEM_CHANGE_TEAM | ITEM_SPAWN_POINT;
        point->zone = static_cast<uint8_t>(zone);
        point->team = static_cast<int8_t>(team);
        point->zone_radius = 10;
        point->spawn_active = FIXED_ONE;
        point->pose.position.x = zone * 100 * FIXED_ONE;
        return point;
    }

    TestHost host{4};
};

TEST_F(ServerRules, TheSlotThatWasFreeLongestIsTakenAndSidesStayEven) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_TDM;
    ServerPlayerSlot* first = server_PlayerAdd({.name = "Ann"});
    EXPECT_EQ(first->number, 1);
    EXPECT_EQ(first->team, 2);   // the host is on the other
    EXPECT_EQ(server_FindSlotByNameOrNumber("ANN"), first);
    EXPECT_EQ(server_FindSlotByNameOrNumber("*01"), first);
    server_Tick();
    server_PlayerRemove(first);
    EXPECT_EQ(first->fireTeamLeader, NO_SLOT);
    for (int number : {2, 3, 1}) EXPECT_EQ(server_PlayerAdd({.name = "Ann"})->number, number);
    EXPECT_EQ(server_GetSlot(1)->name, "Ann (3)");
    EXPECT_EQ(server_FindSlotByNameOrNumber("Ann"), server_GetSlot(2));
    server_SetSlotName(server_GetSlot(3), "ann");
    EXPECT_EQ(server_FindSlotByNameOrNumber("Ann"), nullptr);
    EXPECT_EQ(server_PlayerAdd({}), nullptr);
}

TEST_F(ServerRules, NobodyIsCalledAsAnotherOne) {
    net_SetGameType(NET_LAN);
    const std::string longest(30, 'x');
    struct {
        std::string first, second, given;
    } const cases[] = {{"Ann", "Anne", "Anne"},           {"Ann (2)", "Ann", "Ann"},
                       {"Ann 2", "ann2", "ann2 (2)"},     {"Ann", "A\xA0nn", "A\xA0nn (2)"},
                       {"Ann", "Ann\x81", "Ann\x81 (2)"}, {longest, longest + "y", longest.substr(0, 24) + " (2)"}};
    for (const auto& c : cases) {
        ServerPlayerSlot *first = server_PlayerAdd({.name = c.first}), *second = server_PlayerAdd({.name = c.second});
        EXPECT_EQ(first->name, c.first);
        EXPECT_EQ(second->name, c.given);
        server_PlayerRemove(first);
        server_PlayerRemove(second);
    }
}

// Who comes back before their lost line is given up meets themselves.
TEST_F(ServerRules, ANumberBehindANameGoesWithItsNamesake) {
    net_SetGameType(NET_ONLINE);
    NetworkConnection peer;
    peer.info.player_name = "Ann";
    ServerPlayerSlot* first = server_PlayerAdd({.name = "Ann"});
    ServerPlayerSlot* second = server_PlayerAdd({.connection = &peer, .name = "Ann"});
    for (const char* name : {"Ann (2)", "Ann"}) {
        server_SetupMissionSlots();
        std::string listed;
        lobby_PlayerVars.Get(second->number, "PlayerName", &listed);
        EXPECT_EQ(second->name, name);
        EXPECT_EQ(listed, name);
        server_PlayerRemove(first);
    }
    server_PlayerRemove(second);
}

TEST_F(ServerRules, PlayersOfASideThatTheNextMissionLacksJoinAnother) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_TDM;
    game_Match.mp_numteams = 4;
    ServerPlayerSlot *yellow = Join(3), *violet = Join(4);
    server_SetupMissionSlots();
    EXPECT_EQ(violet->team, 4);
    game_Start.game_type = GAMETYPE_CTF;
    server_SetupMissionSlots();
    EXPECT_EQ(yellow->team, 1);
    EXPECT_EQ(violet->team, 2);
    game_Start.game_type = GAMETYPE_DM;
    server_SetupMissionSlots();
    EXPECT_EQ(violet->team, 1);
}

TEST_F(ServerRules, AGuestBeginsWithTheHealthOfTheirClass) {
    test_UseContent();
    ASSERT_TRUE(charattr_Load());
    net_SetGameType(NET_LAN);
    ServerPlayerSlot* medic = server_PlayerAdd({.name = "Ann", .playerClass = FIRST_CLASS});
    server_CreatePlayerObject(medic);
    charattr_Free();
    ASSERT_NE(medic->player, nullptr);
    EXPECT_EQ(medic->player->health, 110);
}

TEST_F(ServerRules, AMedicRevivesInPlaceButNotAfterAHeadShot) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_TDM;
    game_Match.mp_permanent_death = 1;
    ServerPlayerSlot *wounded = Join(1), *medic = Join(1, 5), *enemy = Join(2);
    auto shoot = [&](uint32_t mark) {
        wounded->player->invulnerable = 0;
        wounded->player->killer = enemy->player;
        wounded->player->flags2 |= mark;
        person_Hurt(wounded->player, 1000, 0);
    };
    wounded->player->pose.position.x = 7 * FIXED_ONE;
    shoot(0);
    EXPECT_EQ(wounded->waits.medic, 120);
    EXPECT_EQ(wounded->waits.respawn, 3);   // who had only just come
    server_RevivePlayer(wounded->player, enemy->player);
    EXPECT_FALSE(wounded->respawnInPlace);
    server_RevivePlayer(wounded->player, medic->player);
    server_RequestRespawn(wounded, SPAWN_ANY);
    EXPECT_TRUE(wounded->IsPresent());
    EXPECT_EQ(wounded->player->pose.position.x, 7 * FIXED_ONE);

    shoot(DCB2_HEAD_SHOT);
    server_RevivePlayer(wounded->player, medic->player);
    wounded->waits = {};
    server_RequestRespawn(wounded, SPAWN_ANY);
    EXPECT_FALSE(wounded->IsPresent());   // death is permanent
    game_Match = {};
}

// Our own client asks only for the dead; another one may ask at any time.
TEST_F(ServerRules, WhoBeginsToWatchLeavesTheFlagAndTheKill) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_CTF;
    game_Match.mp_permanent_death = 1;
    cfg_Settings.mpnumspectatorsmax = 2;
    ServerPlayerSlot *carrier = Join(1), *enemy = Join(2);
    DCB* flag = Make(5007);
    carrier->player->pose.position.x = 7 * FIXED_ONE;
    dcb_AttachCarried(carrier->player, flag);
    server_OnPlayerHurtByPlayer(carrier->player, enemy->player);
    server_RequestSpectating(carrier, SPAWN_ANY);
    EXPECT_TRUE(carrier->isSpectator);
    constexpr int RIFLEMEN = 3, RED = 1;
    EXPECT_EQ(stats_Mission.classes[RIFLEMEN][RED].kills, 1) << "it was their only life";
    EXPECT_EQ(carrier->player->carried, nullptr);
    EXPECT_EQ(flag->carrier, nullptr);
    EXPECT_EQ(flag->pose.position.x, 7 * FIXED_ONE);
    cfg_Settings.mpnumspectatorsmax = 0;
    game_Match = {};
}

TEST_F(ServerRules, WhoTakesAnAttackersPlaceHasHurtNobody) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_CTF;
    ServerPlayerSlot *wounded = Join(1), *attacker = Join(2);
    server_OnPlayerHurtByPlayer(wounded->player, attacker->player);
    EXPECT_EQ(server_FindRecentAttacker(*wounded), attacker->player);
    int place = attacker->number;
    server_PlayerRemove(attacker);
    while (Join(2)->number != place) {
    }
    EXPECT_EQ(server_FindRecentAttacker(*wounded), nullptr);
}

TEST_F(ServerRules, WhoIsOutOfTheGameStillWeighsInVotes) {
    net_SetGameType(NET_LAN);
    game_Match.mp_permanent_death = game_Match.puntvote = 1;
    game_Match.votepercent = 0.7f;
    game_Match.votenumplayersreq = 2;
    cfg_Settings.mpnumspectatorsmax = 2;
    ServerPlayerSlot *ann = Join(1), *bob = Join(1), *dead = Join(1);
    server_GetHostSlot()->updateMode = UPDATE_HOST_PLAYS;
    server_RequestSpectating(dead, SPAWN_ANY);
    server_OnVote(ann, {bob->number});
    server_OnVote(server_GetHostSlot(), {bob->number});
    EXPECT_EQ(ann->vote, bob->number) << "it was carried";
    dead->rememberedTeam = 0;   // as somebody who only came to watch
    server_EvaluateVotes();
    EXPECT_EQ(ann->vote, NO_SLOT);
    cfg_Settings.mpnumspectatorsmax = 0;
    game_Match = {};
}

TEST_F(ServerRules, AVoteEndsWithItsMission) {
    game_Match.puntvote = 1;
    ServerPlayerSlot *ann = Join(1), *bob = Join(1);
    server_OnVote(ann, {bob->number});
    EXPECT_EQ(ann->vote, bob->number);
    server_ClearMissionState();
    EXPECT_EQ(ann->vote, NO_SLOT);
    game_Match = {};
}

TEST_F(ServerRules, TheServerLogSaysWhoHasWon) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_TDM;
    for (int team : {1, 2}) server_GetTeamRecord(team)->name = team == 1 ? "Owls" : "Foxes";
    server_EnableLog(true);
    for (int winner : {2, 1, 2, 0}) {
        game_Session.game_over = false;
        server_GameOver(winner);
    }
    server_FlushLog();
    Bytes log;
    file_ReadDiskAll("_svrlog.txt", &log);
    std::string text(log.begin(), log.end());
    EXPECT_NE(text.find("Game 2 ends (players: 0). Winner: Owls (1 so far)"), text.npos) << text;
    EXPECT_NE(text.find("Game 3 ends (players: 0). Winner: Foxes (2 so far)"), text.npos) << text;
    EXPECT_NE(text.find("Game 4 ends (players: 0). Winner: none"), text.npos) << text;
    server_EnableLog(false);
    game_Session = {};
}

TEST_F(ServerRules, TheServerLogSaysWhatEachSidePlayed) {
    game_Start.game_type = GAMETYPE_TDM;
    for (int team : {1, 2}) server_GetTeamRecord(team)->name = team == 1 ? "Owls" : "Foxes";
    stats_ResetRecord(&stats_Mission);
    ServerPlayerSlot *medic = Join(2), *victim = Join(1);
    medic->playerClass = 5;
    for (int second = 0; second < 3; ++second) stats_SamplePresence();
    stats_CountKill(*medic);
    stats_CountDeath(*victim);
    server_EnableLog(true);
    stats_EndMission();
    server_FlushLog();
    Bytes log;
    file_ReadDiskAll("_svrlog.txt", &log);
    std::string text(log.begin(), log.end());
    EXPECT_NE(text.find("Foxes: left 0; medics 3 s, kills 1, deaths 0; kills on foot 1"), text.npos) << text;
    EXPECT_NE(text.find("kills 0, deaths 1"), text.npos) << text;
    server_EnableLog(false);
}

TEST_F(ServerRules, NobodyTakesAClassThatTheHostForbids) {
    ServerPlayerSlot* guest = Join(1, /*characterClass=*/8);
    server_State.start_countdown = 10;
    cfg_Settings.avail_class[6] = 0;
    for (int asked : {6, 4, 10}) server_OnClass(guest, {asked});
    EXPECT_EQ(guest->player->character_class, 8);
    server_OnClass(guest, {7});
    EXPECT_EQ(guest->player->character_class, 7);

    test_UseContent();
    net_SetGameType(NET_LAN);
    guest->playerClass = 6;   // as they joined, or of the mission before
    guest->loadoutBlock = loadout_Pack({{"WPN_ROCKET"}});
    server_SetupMissionSlots();
    ASSERT_NE(guest->player, nullptr);
    EXPECT_EQ(guest->player->character_class, 5) << "the first that is allowed";
    EXPECT_EQ(guest->loadoutBlock, "") << "nothing is theirs that they have not asked for in this mission";
    cfg_Settings = {};
    server_State.start_countdown = 0;
}

TEST_F(ServerRules, WhoWatchesFromADeckIsNotAboard) {
    net_SetGameType(NET_LAN);
    DCB* boat = Make(7000);
    ServerPlayerSlot* watcher = Join(1);
    watcher->player->parent = watcher->player->support = boat;
    EXPECT_EQ(dcb_CountOccupants(boat), 1);
    server_HideSpectator(watcher->player);
    EXPECT_EQ(dcb_CountOccupants(boat), 0);
}

TEST_F(ServerRules, AFlagThatLiesGoesHomeAfterAMinute) {
    game_Start.game_type = GAMETYPE_CTF;
    DCB* flag = Make(ITEM_ID_FLAG_TEAM_2);
    server_ListFlags();
    flag->pose.position.x += 50 * FIXED_ONE;
    auto lies = [&](int seconds) {
        for (int tick = 0; tick < seconds * TICKS_PER_SECOND; ++tick) server_FlagTick();
        return flag->pose.position.x != 0;
    };
    EXPECT_TRUE(lies(59));
    EXPECT_FALSE(lies(2));
    game_Start.game_type = GAMETYPE_DM;
    server_ListFlags();
}

TEST_F(ServerRules, WhoKeepsAFlagTooLongLosesItAndTheirLife) {
    net_SetGameType(NET_LAN);
    game_Start.game_type = GAMETYPE_CTF;
    PersonDcb* runner = Join(1)->player;
    DCB* flag = Make(ITEM_ID_FLAG_TEAM_2);
    auto keeps = [&](int seconds) {
        while (seconds-- > 0) server_TeamKillCheck();
        return runner->carried == flag && runner->health > 0;
    };
    dcb_AttachCarried(runner, flag);
    EXPECT_TRUE(keeps(1000)) << "the host has set no limit";
    game_Match.flag_carry_time = 10;
    dcb_DropCarried(runner);
    server_TeamKillCheck();
    dcb_AttachCarried(runner, flag);
    EXPECT_TRUE(keeps(9)) << "it counts from when they took it up";
    runner->pose.position.x = 50 * FIXED_ONE;
    EXPECT_FALSE(keeps(1));
    EXPECT_EQ(runner->carried, nullptr);
    EXPECT_LT(runner->health, 0);
    EXPECT_EQ(flag->pose.position.x, 0) << "it is home";
    game_Match = {};
}

TEST_F(ServerRules, AFlagCountsAtTheOwnBayAlone) {
    game_Start.game_type = GAMETYPE_CTF;
    auto put = [](int id, int metresEast) {
        DCB* object = Make(id);
        object->pose.position.x = metresEast * FIXED_ONE;
        if (VehicleDcb* flag = dcb_AsVehicle(object)) flag->spawn_pose = object->pose;
        return object;
    };
    put(ITEM_ID_BAY_TEAM_1, 100);
    DCB* otherBay = put(ITEM_ID_BAY_TEAM_2, 200);
    put(ITEM_ID_FLAG_TEAM_1, 300);
    DCB* theirs = put(ITEM_ID_FLAG_TEAM_2, 400);
    server_ListFlags();
    DCB* runner = Join(1)->player;
    auto carriesAt = [&](int metresEast) {
        runner->pose.position.x = metresEast * FIXED_ONE;
        server_FlagTick();
        return runner->carried;
    };
    EXPECT_EQ(carriesAt(300), nullptr) << "their own stays";
    EXPECT_EQ(carriesAt(400), theirs);
    EXPECT_EQ(carriesAt(200), theirs);
    otherBay->item = nullptr;   // as when a script removes it
    EXPECT_EQ(carriesAt(200), theirs);
    EXPECT_EQ(carriesAt(100), nullptr);

    dcb_AttachCarried(runner, theirs);
    server_SetPlayerTeam(runner, 2);
    EXPECT_EQ(runner->carried, nullptr) << "it is their own now";
    game_Start.game_type = GAMETYPE_DM;
    server_ListFlags();
}

TEST_F(ServerRules, AnEmptyHillTakesBackASecondEachSecond) {
    game_Start.game_type = GAMETYPE_TKOTH;
    ServerPlayerSlot* king = Join(1);
    const ServerTeamRecord *blue = server_GetTeamRecord(1), *red = server_GetTeamRecord(2);
    auto tick = [](int seconds) {
        while (seconds-- > 0) server_TickTeamRecords();
    };
    king->zoneCounters[ZONE_STAY_SECONDS] = 1;
    tick(10);
    EXPECT_EQ(blue->hold_seconds, 10);
    king->zoneCounters[ZONE_STAY_SECONDS] = 0;
    tick(3);
    EXPECT_EQ(blue->hold_seconds, 7);
    tick(10);
    EXPECT_EQ(blue->hold_seconds, 0);
    EXPECT_EQ(red->hold_seconds, 0);
    server_ResetTeamRecords();
}

TEST_F(ServerRules, ZonesAreTakenInOrderAndWeakenUnderAttack) {
    game_Start.game_type = GAMETYPE_AAS;
    DCB *home = MakePoint(1, 1), *front = MakePoint(2, 2), *rear = MakePoint(3, 2);
    MakePoint(31, 2)->item = nullptr;
    server_Zones.Rebuild();
    dcb_BuildInsertionPoints();
    EXPECT_TRUE(server_Zones.CanTakeZone(1, front));
    EXPECT_FALSE(server_Zones.CanTakeZone(1, rear));
    EXPECT_EQ(server_Zones.TeamZoneMask(2), 0b1100u);
    DCB* shared = MakePoint(3, 1);
    server_Zones.Rebuild();
    EXPECT_EQ(server_Zones.TeamZoneMask(2), 0b0100u);   // what serves in a zone that both hold serves neither
    EXPECT_EQ(server_Zones.TeamZoneMask(1), 0b0010u);
    DCB* beyond = MakePoint(4, 2);
    server_Zones.Rebuild();
    EXPECT_FALSE(server_Zones.CanTakeZone(1, beyond)) << "half a zone leads nowhere";
    shared->item = beyond->item = nullptr;
    server_Zones.Rebuild();

    game_Session.time_left = game_Match.time_limit * TICKS_PER_MINUTE;
    Join(1)->player->pose = front->pose;
    Join(1)->player->pose = rear->pose;
    server_CaptureTick();
    EXPECT_EQ(front->spawn_active, FIXED_ONE - static_cast<Fixed>(FIXED_ONE / (2 * 0.8 * 12)));
    EXPECT_EQ(front->zone_others, 1);
    EXPECT_EQ(rear->spawn_active, FIXED_ONE);

    int winner = 0;
    EXPECT_FALSE(server_Zones.AllOneTeam(&winner));
    home->team = 2;
    EXPECT_TRUE(server_Zones.AllOneTeam(&winner));
    EXPECT_EQ(winner, 2);
    server_Zones.Reset();
    mission_Reset();
    dcb_BuildInsertionPoints();
}

TEST_F(ServerRules, ARemovedPlaceIsOpenToNobody) {
    DCB* point = MakePoint(0, 0);
    dcb_BuildInsertionPoints();
    EXPECT_TRUE(server_IsSpawnOpen(dcb_GetInsertionPoint(1), 0));
    point->item = nullptr;   // as when a script removes it
    EXPECT_FALSE(server_IsSpawnOpen(dcb_GetInsertionPoint(1), 0));
    mission_Reset();
    dcb_BuildInsertionPoints();
}

TEST_F(ServerRules, WhoPlaysAloneTakesAZoneInTwentySeconds) {
    game_Start.game_type = GAMETYPE_AAS;
    game_Match = {};
    MakePoint(1, 1);
    DCB* front = MakePoint(2, 2);
    MakePoint(3, 2);
    server_Zones.Rebuild();
    dcb_BuildInsertionPoints();
    Join(2)->player->pose.position.x += 500 * FIXED_ONE;
    Join(1)->player->pose = front->pose;
    int seconds = 0;
    for (; seconds < 100 && !(front->team == 1 && front->spawn_active == FIXED_ONE); ++seconds) {
        server_CaptureTick();
        takeover_ClaimByPresence();
        takeover_Tick();
    }
    EXPECT_NEAR(seconds, 20, 1);
    server_Zones.Reset();
    mission_Reset();
    dcb_BuildInsertionPoints();
}

TEST_F(ServerRules, InTheSecondHalfTheSideThatHoldsMoreTakesZonesFaster) {
    game_Start.game_type = GAMETYPE_AAS;
    game_Match = {};
    for (int zone : {1, 2}) MakePoint(zone, 1);
    DCB *blue = MakePoint(3, 1), *red = MakePoint(4, 2);
    server_Zones.Rebuild();
    dcb_BuildInsertionPoints();
    Join(1)->player->pose = red->pose;
    Join(2)->player->pose = blue->pose;
    const int match = game_Match.time_limit * TICKS_PER_MINUTE;
    auto wear = [](DCB* point, int ticksLeft) {   // of a point, by its attacker, in a second
        game_Session.time_left = ticksLeft;
        point->spawn_active = FIXED_ONE;
        server_CaptureTick();
        return FIXED_ONE - point->spawn_active;
    };
    const Fixed usual = wear(blue, match);
    EXPECT_GT(usual, 0);
    for (int left : {match, match / 2}) EXPECT_EQ(wear(red, left), usual) << left;
    EXPECT_GT(wear(red, 0), usual * 6 / 5);
    EXPECT_EQ(wear(blue, 0), usual) << "the side that is behind stays as fast as it was";
    server_Zones.Reset();
    mission_Reset();
    dcb_BuildInsertionPoints();
}

TEST_F(ServerRules, TheScoreBlockCountsByDifficultyAndByWhoHit) {
    player_Local = dcb_AsPerson(Make(5007));
    DCB *guard = Make(4501), *comrade = Make(4501);
    guard->item->points = 10;
    guard->team = 2;
    comrade->team = 1;
    stats_StartMission();
    EXPECT_EQ(mission_Score.enemy_total, 1);
    for (int difficulty : {0, 2}) {
        game_Start.difficulty = difficulty;
        stats_RecordHit(player_Local, guard, 1);
    }
    EXPECT_EQ(mission_Score.local_enemy[TARGET_OTHER].points, 7 + 15);
    EXPECT_EQ(mission_Score.enemy_total, 2);
    stats_RecordHit(guard, comrade, 1);
    EXPECT_EQ(stats_TeamLosses(1), 1);
    EXPECT_EQ(mission_Score.others_team.points, -10);
    EXPECT_EQ(stats_EnemiesKilled(), 2);
}
