// What the conditions of events test. Numbers come from files: whatever lies outside a table makes a condition false.
#include "combat/player/player.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/game.h"
#include "game/role.h"
#include "hud/hud.h"
#include "missions/events.h"
#include "missions/events/airlift.h"
#include "missions/events/dialogue.h"
#include "missions/events/facts/playercommands.h"
#include "missions/events/facts/relations.h"
#include "missions/events/vocabulary.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

static const MissionArea* GetArea(int index) {
    return index >= 0 && index < MISSION_AREAS ? &mission_Areas[index] : nullptr;
}

static bool IsInArea(const DCB* object, int area) {
    return GetArea(area) && mission_IsInArea(*GetArea(area), object->pose.position);
}

static bool CarriesOfGroup(const DCB* person, int group) {
    return group > 0 && person->carried && person->carried->mission_group == group;
}

// --- Groups

static bool AnyMember(int group, std::initializer_list<PoolNumber> pools, auto test) {
    return std::ranges::any_of(dcb_GetGroupMembers(group, pools), test);
}

static bool TestGroup(const MissionTrigger& t) {
    if (t.a < 0 || t.a >= MISSION_GROUPS) return false;
    const MissionGroup& group = mission_Groups[t.a];
    const EventRelations& relations = evt_Relations;
    switch (t.subtype) {
    case HAS_TARGETED_GROUP:
        return relations.targeted.group_to_group.Has(t.a, t.b);
    case HAS_SPOTTED_GROUP:
        return relations.spotted.group_to_group.Has(t.a, t.b);
    case HAS_HIT_GROUP:
        return relations.hit.group_to_group.Has(t.a, t.b);
    case HAS_TARGETED_SSN:
        return relations.targeted.group_to_ssn.Has(t.b, t.a);
    case HAS_SPOTTED_SSN:
        return relations.spotted.group_to_ssn.Has(t.b, t.a);
    case HAS_HIT_SSN:
        return relations.hit.group_to_ssn.Has(t.b, t.a);
    case HAS_REACHED:
        return relations.group_points.of[t.a].Has(t.b, t.c);
    case IS_ENGAGED:
        return group.state == GROUP_ENGAGED;
    case IS_ALERTED:
        return group.state == GROUP_ALERTED;
    case IS_DEAD:
        return group.alive <= 0;
    case IS_ALIVE:
        return group.alive >= 1;
    case HAS_LOST:
        return group.members - group.alive >= t.b;
    case IS_WHOLE:
        return group.members == group.alive;
    case HAS_LEFT:
        return group.alive >= t.b;
    case IS_IN_AREA:
        return AnyMember(t.a, {POOL_PEOPLE, POOL_MOVING}, [&t](const DCB* member) {
            bool there = !(member->flags & DCB_HIDDEN) || !dcb_AsPerson(member);
            return there && IsInArea(member, t.b);
        });
    case CARRIES:
        return AnyMember(t.a, {POOL_PEOPLE}, [&t](const DCB* member) { return CarriesOfGroup(member, t.b); });
    default:
        return false;
    }
}

// --- Objects by SSN

static const DCB* Find(int ssn, std::initializer_list<PoolNumber> pools) {
    for (PoolNumber pool : pools)
        if (const DCB* object = ssn ? obj_FindBySsn(pool, ssn) : nullptr) return object;
    return nullptr;
}

static const DCB* FindAny(int ssn) { return ssn ? dcb_FromHandle(wac_FindObjectBySsn(ssn)) : nullptr; }

static bool TestRelation(const MissionTrigger& t) {
    const EventRelations& relations = evt_Relations;
    switch (t.subtype) {
    case HAS_TARGETED_GROUP:
        return relations.targeted.ssn_to_group.Has(t.a, t.b);
    case HAS_SPOTTED_GROUP:
        return relations.spotted.ssn_to_group.Has(t.a, t.b);
    case HAS_HIT_GROUP:
        return relations.hit.ssn_to_group.Has(t.a, t.b);
    case HAS_TARGETED_SSN:
        return relations.targeted.ssn_to_ssn.Has(t.a, t.b);
    case HAS_SPOTTED_SSN:
        return relations.spotted.ssn_to_ssn.Has(t.a, t.b);
    case HAS_HIT_SSN:
        return relations.hit.ssn_to_ssn.Has(t.a, t.b);
    case HAS_REACHED:
        return t.a >= 0 && t.a < RELATION_SSNS && relations.ssn_points.of[t.a].Has(t.b, t.c);
    default:
        return false;
    }
}

static bool TestBetween(const MissionTrigger& t) {
    const DCB *a = FindAny(t.a), *b = FindAny(t.b);
    Fixed distance = std::clamp(t.c, -0x7FFF, 0x7FFF) * FIXED_ONE;
    switch (t.subtype) {
    case IS_ON_SSN:
        return wac_IsOn(a, b);
    case IS_NEAR_SSN:
        return wac_IsNear(a, b, distance);
    case HAS_SIGHT_OF_SSN:
        return wac_HasSight(a, b, distance);
    case SEES_SSN:
        return wac_Sees(a, b, distance);
    default:
        return false;
    }
}

static bool TestState(const MissionTrigger& t) {
    const DCB* object = Find(t.a, {POOL_PEOPLE, POOL_MOVING, POOL_STATIC});
    bool alive = object && !(object->flags & DCB_DEAD);
    switch (t.subtype) {
    case IS_DEAD:
        return !alive;
    case IS_ALIVE:
        return alive;
    case IS_ENGAGED:
        return object && object->ai && object->ai->alert == ALERT_RED;
    case IS_ALERTED:
        return object && object->ai && object->ai->alert == ALERT_YELLOW;
    default:
        break;
    }
    if (!object || dcb_GetIndex(POOL_STATIC, object) >= 0) return false;   // houses have neither health nor a way
    switch (t.subtype) {
    case HAS_LOST:
        return dcb_GetMaxHealth(object) - object->health >= t.b;
    case IS_WHOLE:
        return object->health >= dcb_GetMaxHealth(object);
    case HAS_LEFT:
        return object->health >= t.b;
    case IS_IN_AREA:
        return IsInArea(object, t.b);
    case CARRIES:
        return dcb_AsPerson(object) && CarriesOfGroup(object, t.b);
    default:
        return false;
    }
}

// --- The rest

static bool TestVariable(const MissionTrigger& t) {
    const int32_t* variable = wac_GetVariable(t.a);
    if (!variable) return false;
    switch (t.subtype) {
    case IS_EQUAL:
        return *variable == t.b;
    case IS_LESS:
        return *variable < t.b;
    case IS_GREATER:
        return *variable > t.b;
    case IS_AT_MOST:
        return *variable <= t.b;
    case IS_AT_LEAST:
        return *variable >= t.b;
    default:
        return false;
    }
}

static bool TestEvent(int index) {
    return evt_GetEventFired(index) && !evt_Block.events[static_cast<size_t>(index)].action_countdown;
}

static bool TestStart(int subtype) {
    if (subtype == SINGLE_PLAYER_START)
        return !game_Role.network_game && !(game_Match.mpattrib & RULE_NO_SINGLE_PLAYER_START);
    return (subtype == AIRLIFT_UNDER_WAY || subtype == AIRLIFT_UNDER_WAY_TOO) && airlift_IsActive();
}

static constexpr struct {
    GameCondition condition;
    PlayerCommand command;
} COMMAND_CONDITIONS[] = {
    {ASKED_RADIO, COMMAND_RADIO},
    {ASKED_OBJECTIVES, COMMAND_OBJECTIVES},
    {ASKED_MEDIC, COMMAND_MEDIC},
    {ASKED_USE, COMMAND_USE},
    {ASKED_NEXT_WAYPOINT, COMMAND_NEXT_WAYPOINT},
    {ASKED_MAP, COMMAND_MAP},
    {ASKED_BINOCULARS, COMMAND_BINOCULARS},
    {ASKED_WEAPON, COMMAND_WEAPON},
    {ASKED_NIGHT_VISION, COMMAND_NIGHT_VISION},
    {ASKED_RELOAD, COMMAND_RELOAD},
};

static bool TestCommand(const MissionTrigger& t) {
    for (const auto& row : COMMAND_CONDITIONS)
        if (row.condition == t.subtype) return evt_TestCommand(row.command);
    if (t.subtype != ASKED_BIT && t.subtype != ASKED_HIGH_BIT) return false;
    int64_t bit = int64_t{t.a} + (t.subtype == ASKED_HIGH_BIT ? 15 : 0);
    return bit >= 0 && bit < 32 && evt_TestCommand(1u << bit);
}

static bool TestGame(const MissionTrigger& t) {
    switch (t.subtype) {
    case PLAYER_ATTACKS_ALL:
        return player_Local && player_Local->ai && player_Local->ai->flags & AI_ATTACK_ALL;
    case HUD_OFF:
        return !(hud_GetDisplayFlags() & 1);
    case HUD_ON:
        return hud_GetDisplayFlags() & 1;
    case DIALOGUE_SILENT:
        return !dlgmgr_IsQueued(t.a);
    case DIALOGUE_DONE:
        return dlgmgr_HasFinished(t.a);
    case OUT_OF_BOUNDS:
        return obj_BoundaryCounter() >= t.a;
    case SATCHEL_IN_AREA:
        return GetArea(t.a) && wpn_SatchelInArea(*GetArea(t.a));
    case PLAYER_IN_SEAT:
        return wac_AmAttached(FindAny(t.a));
    case PLAYER_RIDES:
        return wac_AmRiding(FindAny(t.a));
    case PLAYER_DRIVES:
        return wac_AmDriving(FindAny(t.a));
    case PLAYER_ON_GUN:
        return wac_AmOnGun(FindAny(t.a));
    default:
        return TestCommand(t);
    }
}

bool evt_TestCondition(const MissionTrigger& trigger) {
    switch (trigger.type) {
    case CONDITION_GROUP:
        return TestGroup(trigger);
    case CONDITION_SSN:
        return trigger.subtype >= IS_ON_SSN ? TestBetween(trigger) : TestRelation(trigger) || TestState(trigger);
    case CONDITION_EVENT:
        return TestEvent(trigger.a);
    case CONDITION_VARIABLE:
        return TestVariable(trigger);
    case CONDITION_PARITY:
        return evt_GetLoadParity();
    case CONDITION_START:
        return TestStart(trigger.subtype);
    case CONDITION_GAME:
        return TestGame(trigger);
    default:
        return false;
    }
}
