// Points: the file that sets them, and what players get in a game.
#include "combat/arms/armedgame.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/rules/score/scoring.h"
#include "core/files/files.h"
#include "server/rules/match.h"
#include "server/server.h"

using Scores = MatchTest;

static std::string ReadText(const char* name) {
    Bytes data;
    file_ReadDiskAll(name, &data);
    return {data.begin(), data.end()};
}

TEST_F(Scores, TheWrittenFileReadsBackAsTheDefaults) {
    std::string text = ReadText("score.ini");
    EXPECT_NE(text.find("\r\n\r\nVERSION 36\r\n\r\nEXP_FANFARE 0 0\r\n\r\n// FIELD \"NUMSUICIDES\"\r\n"), text.npos);
    EXPECT_NE(
        text.find("\r\n\r\nGAMETYPE \"CTF\"\r\n\r\nFIELD \"EXPERIENCEPOINTS\" 1\r\nFIELD \"NUMFLAGSCAPTURED\" 1\r\n"),
        text.npos);
    ScoreTable table = score_MakeDefaults();
    for (GameTypeRules& record : table.records) record = {record.name};
    score_Read(&table, "score.ini");
    EXPECT_TRUE(table == score_MakeDefaults());
}

TEST_F(Scores, AnEditedFile) {
    std::string text = "VERSION 35\rversion 36\n /VAR ENEMYKILL 1\nEXP_FANFARE 5 9\nEXP_FANFARE 5 5\nEXP_FANFARE 0 9\n"
                       "GAMETYPE tdm\nVAR \"ENEMYKILL\" -7\nVAR NOTHING 3\nVAR DEATH\n"
                       "GAMETYPE \"NO SUCH\"\nVAR ENEMYKILL 99\nGAMETYPE DM\n";
    for (int i = 0; i < 35; ++i) text += "FIELD NUMDEATHS 257\n";
    file_Replace("score.ini", text);
    score_Reload();
    const ScoreTable& table = *score_GetTable();
    EXPECT_EQ(table.fanfare_low, 5);
    EXPECT_EQ(table.fanfare_high, 9);
    EXPECT_EQ(score_GetVar(VAR_ENEMY_KILL), -7);
    EXPECT_EQ(score_GetColumns().size(), 14u);
    EXPECT_EQ(table.records[RECORD_DM].fields, std::vector<ScoreColumn>(34, {FIELD_DEATHS, 1}));
    EXPECT_EQ(table.records[RECORD_DM].vars[VAR_ENEMY_KILL], 5);
}

TEST_F(Scores, AFileOfAnotherVersionIsKeptBeside) {
    std::string defaults = ReadText("score.ini"), old = "VERSION 35\nGAMETYPE TDM\nVAR ENEMYKILL 1\n";
    file_Replace("score.ini", old);
    ProblemLog log;
    score_Reload();
    EXPECT_EQ(log.Lines().size(), 1u);
    EXPECT_EQ(score_GetVar(VAR_ENEMY_KILL), 5);
    EXPECT_EQ(ReadText("score.ini"), defaults);
    EXPECT_EQ(ReadText("score.ini.damaged"), old);
}

// The compiler sees to it that each type's result is counted; whoever forgets the lists is told here.
TEST_F(Scores, EveryGameTypeIsListedAndHasItsPoints) {
    PlayerStats stats;
    stats.counters.fill(1);
    for (int type = 0; type < 0x100000; ++type) {
        bool isCounted = stats_GetByGameType(&stats, type, /*hillSeconds=*/1);
        bool isListed = std::ranges::count(GAMETYPES, type) > 0;
        if (isCounted != isListed) ADD_FAILURE() << "GAMETYPES is wrong about 0x" << std::hex << type;
    }
    for (GameType type : GAMETYPES) {
        if (type == GAMETYPE_SINGLE) continue;
        game_Start.game_type = type;
        EXPECT_NE(score_GetRecordIndex(type), RECORD_OTHER) << game_GetGameTypeName(type, /*form=*/1);
        EXPECT_GT(score_GetVar(VAR_ENEMY_KILL), 0) << game_GetGameTypeName(type, /*form=*/1);
    }
}

TEST_F(Scores, KillsOfEveryKind) {
    ServerPlayerSlot *blue = Join(1), *mate = Join(1), *red = Join(2);
    auto kill = [&](DCB* victim) { score_AddEvent(GAMETYPE_CTF, blue->player, SCORE_KILL, victim); };
    red->player->carried = Make(4093);
    red->player->flags2 |= DCB2_HEAD_SHOT;
    blue->player->control = CONTROL_PRONE;
    blue->zoneBits = 1 | 1 << 2;
    kill(red->player);
    EXPECT_EQ(Count(blue, STAT_POINTS), 5 + 5 + 5);
    EXPECT_EQ(TeamCount(1, STAT_POINTS), 15);
    EXPECT_EQ(blue->stats.arrays[STATS_KILLS_BY_STANCE][3].count, 1);
    kill(mate->player);
    kill(blue->player);
    kill(nullptr);
    kill(Make(5401));   // a crate is nobody's death
    for (StatCounter once : {STAT_ENEMY_KILLS, STAT_FLAG_CARRIER_KILLS, STAT_HEADSHOT_KILLS, STAT_ME_IN_ZONE_KILLS,
                             STAT_ME_IN_THEIR_ZONE_KILLS, STAT_FRIENDLY_KILLS, STAT_SUICIDES, STAT_DEATHS})
        EXPECT_EQ(Count(blue, once), 1) << once;
    EXPECT_EQ(Count(blue, STAT_ME_IN_MY_ZONE_KILLS) + Count(blue, STAT_THEM_IN_ZONE_KILLS), 0);

    red->isSpectator = true;
    kill(red->player);
    EXPECT_EQ(Count(blue, STAT_ENEMY_KILLS), 1);
    EXPECT_EQ(score_AddEvent(GAMETYPE_CTF, blue->player, SCORE_RESPAWN), -1);
}

TEST_F(Scores, EachDeedHasItsPointsAndAFlagCountsForWhoBroughtIt) {
    ServerPlayerSlot *blue = Join(1), *red = Join(2);
    struct {
        ScoreEvent deed;
        int points;
    } deeds[] = {{SCORE_MEDIC_HEAL, 1},     {SCORE_MEDIC_SAVE, 2}, {SCORE_FLAG_SAVED, 10},
                 {SCORE_FLAG_PICKED_UP, 2}, {SCORE_TAKEOVER, 12},  {SCORE_SHOT, 0}};
    for (auto [deed, points] : deeds) {
        int before = Count(blue, STAT_POINTS);
        score_AddEvent(GAMETYPE_CTF, blue->player, deed);
        EXPECT_EQ(Count(blue, STAT_POINTS) - before, points) << deed;
    }
    int blues = TeamCount(1, STAT_POINTS);
    score_AddEvent(GAMETYPE_CTF, blue->player, SCORE_FLAG_CAPTURED, Make(ITEM_ID_FLAG_TEAM_2));
    EXPECT_EQ(TeamCount(1, STAT_FLAGS_CAPTURED), 1);
    EXPECT_EQ(TeamCount(1, STAT_POINTS) - blues, 20);
    score_AddEvent(GAMETYPE_CTF, red->player, SCORE_FLAG_CAPTURED, Make(ITEM_ID_FLAG_TEAM_1));
    EXPECT_EQ(TeamCount(2, STAT_FLAGS_CAPTURED), 1);
    EXPECT_EQ(TeamCount(1, STAT_FLAGS_CAPTURED), 1);
}

TEST_F(Scores, LeadersGetTheirShare) {
    ServerPlayerSlot *chief = Join(1), *leader = Join(1), *soldier = Join(1);
    soldier->fireTeamLeader = static_cast<uint8_t>(leader->number);
    leader->fireTeamLeader = static_cast<uint8_t>(chief->number);
    score_AddEvent(GAMETYPE_TDM, leader->player, SCORE_SHOT, nullptr, 1000);   // the record has its owner now
    score_AddEvent(GAMETYPE_TDM, soldier->player, SCORE_TAKEOVER);
    EXPECT_EQ(Count(soldier, STAT_POINTS), 12);
    EXPECT_EQ(Count(leader, STAT_POINTS), 6);
    EXPECT_EQ(Count(chief, STAT_POINTS), 3 + 3) << "a quarter, and half of the leader's";
    EXPECT_EQ(Count(chief, STAT_ASSISTS), 2);
    stats_AddEvent(&soldier->stats, STAT_POINTS, -5);
    stats_AddEvent(&soldier->stats, STAT_POINTS, 40, CREDIT_OWN);
    EXPECT_EQ(Count(leader, STAT_POINTS), 6);
    EXPECT_EQ(stats_GetFieldValue(&leader->stats, FIELD_SHOTS_PER_KILL), -1);
}

TEST_F(Scores, GameInformationTravels) {
    game_Start.game_type = GAMETYPE_CTF;
    game_Start.player_limit = 16;
    game_Match.game_name = std::string(40, 'n');
    mission_Header.name[0] = 0;
    server_State.team_flags[1] = 3;
    GameInfo info, received;
    gameinfo_Build(&info);
    server_State = {};
    ByteWriter body;
    ASSERT_EQ(gameinfo_Write(&info, &body), 0);
    const Bytes& bytes = body.Data();
    ASSERT_EQ(bytes.size(), 32u + 1 + 3 + 4 + 152 + 1 + 10);
    EXPECT_EQ(Bytes(bytes.begin() + 31, bytes.begin() + 36), (Bytes{0, 0, 4, 7, 16}));
    EXPECT_EQ(Bytes(bytes.end() - 11, bytes.end()), (Bytes{2, 6, 3, 0, 0, 0, 8, 20, 0, 0, 0}));
    gameinfo_Parse(&received, bytes);
    EXPECT_EQ(gameinfo_GetRule(&received, VAR_FLAG_CAPTURE), 20);
    EXPECT_EQ(received.conditions, info.conditions);
    test_DamagedCopies(bytes, 300, 300, [&](const Bytes& damaged) {
        gameinfo_Parse(&received, damaged);
        EXPECT_TRUE(received.valid && received.server_name.size() <= 31 && received.conditions.size() <= 8);
        for (EndCondition condition : received.conditions) EXPECT_LT(condition.kind, END_CONDITION_KINDS);
    });
}

TEST(ScoresInPlay, KillsCountWithThePointsOfAnEditedFile) {
    file_Replace("score.ini", "VERSION 36\r\nGAMETYPE \"COOP\"\r\nVAR \"ENEMYKILL\" 70\r\nVAR \"HEADSHOTKILL\" 3\r\n");
    ArmedGame game;
    std::filesystem::remove("score.ini");
    game.GoToOpenGround();
    PersonDcb* man = game.PutUpMan(10);
    game.LookAtChest(man);
    int shots = 0;
    for (; shots < 5 && !(man->flags & DCB_DEAD); ++shots) {
        game.Fire();
        game.Play(20);
    }
    const PlayerStats& stats = server_GetHostSlot()->stats;
    EXPECT_EQ(stats.counters[STAT_ENEMY_KILLS], 1);
    EXPECT_EQ(stats.counters[STAT_POINTS], 70);
    EXPECT_EQ(stats.counters[STAT_SHOTS], shots);
    const auto& byWeapon = stats.arrays[STATS_SHOTS_BY_WEAPON];
    auto rifle = std::ranges::find(byWeapon, player_Weapon()->statid, &StatEntry::key);
    ASSERT_NE(rifle, byWeapon.end());
    EXPECT_EQ(rifle->count, shots);
    EXPECT_EQ(gameinfo_GetRule(&game_Info, VAR_ENEMY_KILL), 70);
}
