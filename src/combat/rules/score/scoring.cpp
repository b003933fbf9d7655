#include "combat/rules/score/scoring.h"
#include "combat/rules/score/scoretable.h"
#include "combat/rules/score/stats.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/log/assert.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"

static constexpr int IN_A_ZONE = 0x1;   // of a slot's zone bits; bit t: in one of team t

// Somebody in an event, with the records that count for them.
namespace {
struct Party {
    DCB* object = nullptr;
    ServerPlayerSlot* slot = nullptr;   // null: no player
    PlayerStats* team = nullptr;        // null: no team game
    int ZoneBits() const { return slot ? slot->zoneBits : 0; }
    bool IsInZoneOf(const Party& holder) const {
        int number = holder.object->team;
        return team && holder.team && ZoneBits() > IN_A_ZONE && number < 8 && (ZoneBits() >> number & 1);
    }
};
}   // namespace

static Party PartyOf(int gameType, DCB* object) {
    if (!object) return {};
    bool hasTeam = (gameType & GAMETYPE_BIT_TEAMS) && object->team >= 0 && object->team < TEAM_RECORDS;
    return {object, object->flags & DCB_PLAYER ? server_FindSlotByDcb(object) : nullptr,
            hasTeam ? &server_GetTeamRecord(object->team)->stats : nullptr};
}

// For the player and for their team.
static void Count(const Party& who, StatCounter event, int value = 0, int a = 0, int b = 0) {
    if (who.slot) stats_AddEvent(&who.slot->stats, event, value, a, b);
    if (who.team) stats_AddEvent(who.team, event, value, a, b);
}

static void Credit(const Party& who, int points) { Count(who, STAT_POINTS, points, CREDIT_SHARED); }

static void Reward(const Party& who, StatCounter event, int points, int value = 0) {
    Count(who, event, value);
    Credit(who, points);
}

static int ClassOf(const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    return person ? person->character_class : 0;
}

static int ItemIdOf(const DCB* object) { return object && object->item ? object->item->id : 0; }

// Kills

// 1 standing, 2 crouching, 3 prone; 3 more with a steady aim.
static int StanceCode(const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    uint32_t control = person ? person->control : 0;
    int code = control & CONTROL_CROUCH ? 2 : control & CONTROL_PRONE ? 3 : 1;
    return object->flags & DCB_STEADY ? code + 3 : code;
}

static void RewardEnemyKill(const GameTypeRules& rules, const Party& killer, const Party& victim) {
    auto bonus = [&](bool earned, StatCounter event, ScoreVar var) {
        if (earned) Reward(killer, event, rules.vars[var]);
    };
    const DCB* body = victim.object;
    Count(killer, STAT_ENEMY_KILLS, ClassOf(body), ClassOf(killer.object), StanceCode(killer.object));
    Credit(killer, rules.vars[VAR_ENEMY_KILL]);
    bonus(gametype_IsFlagItem(ItemIdOf(body->carried)), STAT_FLAG_CARRIER_KILLS, VAR_FLAG_CARRIER_KILL);
    bonus(body->flags2 & DCB2_MULTIPLE_KILL, STAT_MULTIPLE_KILLS, VAR_MULTIPLE_KILL);
    bonus(body->flags2 & DCB2_HEAD_SHOT, STAT_HEADSHOT_KILLS, VAR_HEADSHOT_KILL);
    bonus(body->flags2 & DCB2_KNIFED, STAT_KNIFE_KILLS, VAR_KNIFE_KILL);
    if (ClassOf(body) == CHARACTER_SNIPER) Credit(killer, rules.vars[VAR_ENEMY_SNIPER_KILL]);
    bonus(victim.ZoneBits() & IN_A_ZONE, STAT_THEM_IN_ZONE_KILLS, VAR_THEM_IN_ZONE_KILL);
    bonus(killer.ZoneBits() & IN_A_ZONE, STAT_ME_IN_ZONE_KILLS, VAR_ME_IN_ZONE_KILL);
    bonus(killer.IsInZoneOf(killer), STAT_ME_IN_MY_ZONE_KILLS, VAR_ME_IN_MY_ZONE_KILL);
    bonus(victim.IsInZoneOf(victim), STAT_THEM_IN_THEIR_ZONE_KILLS, VAR_THEM_IN_THEIR_ZONE_KILL);
    bonus(killer.IsInZoneOf(victim), STAT_ME_IN_THEIR_ZONE_KILLS, VAR_ME_IN_THEIR_ZONE_KILL);
    bonus(victim.IsInZoneOf(killer), STAT_THEM_IN_MY_ZONE_KILLS, VAR_THEM_IN_MY_ZONE_KILL);
}

// A kill by what follows a player, or was launched by them, is their assist.
static void RewardOwner(const GameTypeRules& rules, const DCB* killer) {
    ServerPlayerSlot* owner = killer->carrier ? server_FindSlotByDcb(killer->carrier) : nullptr;
    if (!owner) return;
    stats_AddEvent(&owner->stats, STAT_POINTS, rules.vars[VAR_ENEMY_KILL] / 2, CREDIT_SHARED);
    stats_AddEvent(&owner->stats, STAT_ASSISTS);
}

static void ScoreKill(const GameTypeRules& rules, const Party& killer, const Party& victim) {
    const DCB* body = victim.object;
    bool player = body && (body->flags & DCB_PLAYER);
    if (body && !player && !(body->item && body->item->kind == KIND_PERSON)) return;   // a thing
    if (!(killer.object->flags & DCB_PLAYER)) return RewardOwner(rules, killer.object);
    if (!body) return Reward(killer, STAT_DEATHS, rules.vars[VAR_DEATH], ClassOf(killer.object));
    if (!player) {
        if (AreEnemies(body, killer.object)) RewardEnemyKill(rules, killer, victim);
    } else if (body == killer.object) {
        Reward(killer, STAT_SUICIDES, rules.vars[VAR_SUICIDE]);
    } else if (AreComrades(body, killer.object)) {
        Reward(killer, STAT_FRIENDLY_KILLS, rules.vars[VAR_FRIENDLY_KILL]);
    } else {
        RewardEnemyKill(rules, killer, victim);
    }
}

// Other events

// The team that scores is the one that the flag does not belong to.
static void ScoreFlagCapture(Party who, const DCB* flag, int points) {
    int id = ItemIdOf(flag);
    if (who.team && id == ITEM_ID_FLAG_TEAM_1) who.team = &server_GetTeamRecord(2)->stats;
    if (who.team && id == ITEM_ID_FLAG_TEAM_2) who.team = &server_GetTeamRecord(1)->stats;
    if (!gametype_IsFlagItem(id)) who.team = nullptr;
    Reward(who, STAT_FLAGS_CAPTURED, points);
}

// Events that count one deed and credit its points.
static constexpr struct {
    ScoreEvent event;
    StatCounter counter;
    ScoreVar points;
} DEEDS[] = {
    {SCORE_SHOT, STAT_SHOTS, VAR_FIRE},
    {SCORE_MEDIC_HEAL, STAT_MEDIC_HEALS, VAR_MEDIC_HEAL},
    {SCORE_MEDIC_SAVE, STAT_MEDIC_SAVES, VAR_MEDIC_SAVE},
    {SCORE_FLAG_SAVED, STAT_FLAGS_SAVED, VAR_FLAG_SAVE},
    {SCORE_FLAG_PICKED_UP, STAT_FLAG_PICKUPS, VAR_FLAG_PICKUP},
    {SCORE_TARGET_DESTROYED, STAT_TARGETS_DESTROYED, VAR_DESTROY_TARGET},
    {SCORE_TAKEOVER_ATTEMPT, STAT_TAKEOVER_ATTEMPTS, VAR_PSP_ATTEMPT},
    {SCORE_TAKEOVER, STAT_TAKEOVERS, VAR_PSP_TAKEOVER},
    {SCORE_FORWARD_TAKEOVER, STAT_FORWARD_TAKEOVERS, VAR_LFP_TAKEOVER},
};

// False: no such event.
static bool ScoreForPlayerAlone(const GameTypeRules& rules, Party who, int event, int value) {
    who.team = nullptr;
    switch (event) {
    case SCORE_RESULT:
        Count(who, STAT_RESULT, value);
        return true;
    case SCORE_SAMPLE:
        Count(who, STAT_CLASS_SAMPLE, ClassOf(who.object));
        if (const WeaponSlot* held = who.object->weapon; held && held->weapon)
            Count(who, STAT_WEAPON_SAMPLE, held->weapon->statid);
        return true;
    case SCORE_WEAPON_KILL:
        Count(who, STAT_WEAPON_KILL, value);
        return true;
    case SCORE_ALIVE:
        Count(who, STAT_ALIVE_TIME, rules.vars[VAR_ALIVE_QUANTUM]);
        Count(who, STAT_POINTS, rules.vars[VAR_ALIVE], CREDIT_OWN);
        return true;
    default:
        return false;
    }
}

// False: no such event.
static bool Score(int gameType, const GameTypeRules& rules, const Party& who, int event, const Party& other,
                  int value) {
    int quantum = rules.vars[VAR_ZONE_QUANTUM];
    for (auto deed : DEEDS)
        if (deed.event == event) {
            Reward(who, deed.counter, rules.vars[deed.points], value);
            return true;
        }
    switch (event) {
    case SCORE_HIT:
        Count(who, STAT_HIT_BY, value);
        if (other.object) Count(PartyOf(gameType, other.object->carrier), STAT_HITS, value);
        return true;
    case SCORE_KILL:
        ScoreKill(rules, who, other);
        return true;
    case SCORE_FLAG_CAPTURED:
        ScoreFlagCapture(who, other.object, rules.vars[VAR_FLAG_CAPTURE]);
        return true;
    case SCORE_ITEM_POINTS:
        if (other.object && other.object->item) Count(who, STAT_ITEM_POINTS, other.object->item->points);
        return true;
    case SCORE_IN_ZONE:
        Reward(who, STAT_ZONE_SECONDS, rules.vars[VAR_IN_ZONE], quantum);
        return true;
    case SCORE_IN_ATTACK_ZONE:
        Reward(who, STAT_ATTACK_ZONE_SECONDS, rules.vars[VAR_IN_ATTACK_ZONE], quantum);
        return true;
    case SCORE_IN_DEFEND_ZONE:
        Reward(who, STAT_DEFEND_ZONE_SECONDS, rules.vars[VAR_IN_DEFEND_ZONE], quantum);
        return true;
    default:
        return ScoreForPlayerAlone(rules, who, event, value);
    }
}

int score_AddEvent(int gameType, DCB* subject, int event, DCB* other, int value) {
    ASSERT(game_Role.host);
    const GameTypeRules* rules = score_GetRecord(score_GetTable(), score_GetRecordIndex(gameType));
    if (!rules || !subject) return -1;
    Party who = PartyOf(gameType, subject), whom = PartyOf(gameType, other);
    if (who.slot) who.slot->stats.owner = subject;
    if ((who.slot && who.slot->isSpectator) || (whom.slot && whom.slot->isSpectator)) return 0;
    return Score(gameType, *rules, who, event, whom, value) ? 0 : -1;
}
