// The mission score block: what a game for one player counts for its score panel and debriefing. Scripts read it, saved
// games keep it. Cleared at mission start, when the targets are counted. Also how hits reach the scoring rules.
#pragma once
#include <cstdint>

struct DCB;
struct ServerPlayerSlot;

enum TargetCategory { TARGET_AIRCRAFT, TARGET_INSTALLATION, TARGET_OTHER, TARGET_CATEGORIES };

struct ScoreTally {
    int32_t count = 0, points = 0;
};

struct MissionScore {
    // What there is to destroy.
    int32_t special_total = 0;   // objects that are an objective themselves
    int32_t enemy_total = 0;
    int32_t enemies[TARGET_CATEGORIES] = {};

    // What was destroyed, by the local player and by others. Losses of teams 1 and 0 cost points.
    ScoreTally special;
    ScoreTally others_enemy[TARGET_CATEGORIES], others_team, others_neutral;
    ScoreTally local_enemy[TARGET_CATEGORIES], local_team, local_neutral;
    ScoreTally objectives;
    int32_t objectives_total = 0;

    uint8_t saves_allowed = 0, saves_left = 0, load_count = 0;
};
extern MissionScore mission_Score;

void stats_StartMission();                   // clears the block, counts the targets and the objectives
void stats_CountTarget(const DCB* target);   // one more is there

// On the server: something was destroyed. A factor of 1 grows for a head shot and for the knife.
void stats_RecordHit(DCB* attacker, DCB* target, float factor);
int stats_AwardObjective(int points);   // what they count for at this difficulty; 0 in network games

int stats_MissionPoints();        // for objectives and all that was hit; losses cost some
int stats_EnemiesKilled();        // by anybody; never more than there are
int stats_TeamLosses(int team);   // of team 1, or of team 0

// In network games: a player was hit. `cause` is the round or the object that did it, and may be null.
void server_ReportObjectDamage(DCB* cause, DCB* victim, DCB* attacker, int statId);
void server_OnPlayerHurtByPlayer(DCB* victim, DCB* attacker);
// The enemy who hurt them in this life, up to ten seconds ago; null: none.
DCB* server_FindRecentAttacker(const ServerPlayerSlot& slot);
