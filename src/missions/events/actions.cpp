// What the actions of events do. Numbers come from files: whatever lies outside a table has no effect.
#include "audio/voices/voices.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/hud.h"
#include "missions/events.h"
#include "missions/events/airlift.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/facts/playercommands.h"
#include "missions/events/facts/relations.h"
#include "missions/events/guests.h"
#include "missions/events/orders.h"
#include "missions/events/vocabulary.h"
#include "missions/wac/wac.h"
#include "render/lights/lights.h"
#include "server/rules/gameover.h"
#include "server/rules/teams.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"

static constexpr int TEAMS_MOST = 4;

static void SetTeam(DCB* object, int team) {
    if (!object || team < 0 || team > TEAMS_MOST) return;
    if (game_Role.network_game)
        server_SetPlayerTeam(object, team);   // and tells the guests
    else
        object->team = static_cast<int8_t>(team);
}

static void SetMissionGroup(DCB* object, int group) {
    if (!object || group < 0 || group >= MISSION_GROUPS) return;
    object->mission_group = static_cast<int16_t>(group);
    dcb_ForgetLookups();
}

// Whom an object's senses look for: the actions of both kinds come in this order.
enum SensorFilter { TARGET_SSN, PREFER_SSN, TARGET_GROUP, PREFER_GROUP };
static void SetFilter(DCB* object, int filter, int value) {
    if (!object || value < 0 || value > UINT16_MAX) return;
    uint16_t* fields[] = {&object->target_ssn, &object->preferred_ssn, &object->target_group, &object->preferred_group};
    *fields[filter] = static_cast<uint16_t>(value);
}

// --- Groups

static void SetGroupAi(const MissionAction& action) {
    for (DCB* object : dcb_GetGroupMembers(action.a, {POOL_STATIC, POOL_PEOPLE, POOL_MOVING}))
        dcb_ApplyAiSetting(action.subtype, action.b, action.c, object);
    if (action.subtype == AI_SETTING_ALERT_RED) mission_SetGroupEngaged(action.a);
    if (action.subtype == AI_SETTING_ALERT_GREEN) mission_SetGroupIdle(action.a);
    if (action.subtype == AI_SETTING_ALERT_YELLOW) mission_SetGroupAlerted(action.a);
}

static void JoinGroup(int from, int to) {
    for (DCB* object : dcb_GetGroupMembers(from, {POOL_STATIC, POOL_PEOPLE, POOL_MOVING}))
        if (!dcb_AsPerson(object) || !(object->flags & DCB_DEAD)) SetMissionGroup(object, to);
    mission_CountGroupsAlive();
}

// The loader has put the area's sides into the action.
static void SetAreaAi(const MissionAction& action, int team) {
    if (!action.subtype) return;
    for (PersonDcb& person : dcb_People()) {
        FixedVec at = person.pose.position;
        bool inside = at.x >= action.a && at.x <= action.d && at.y >= action.c && at.y <= action.e;
        if (person.item && person.team == team && inside)
            dcb_ApplyAiSetting(action.subtype, action.b, /*c=*/0, &person);
    }
}

template <int ROWS> static void ForgetRoutes(RoutePointTable<ROWS>* table, int who) {
    constexpr int FORGOTTEN = 32;
    for (int route = 0; who >= 0 && who < ROWS && route < FORGOTTEN; ++route) table->of[who].words[route][0] = 0;
}

static bool RunGroupAction(const MissionAction& action) {
    int group = action.a;
    switch (action.type) {
    case ACT_GROUP_TAKE_ROUTE:
        order_GroupTakeRoute(group, action.b, action.c);
        return true;
    case ACT_GROUP_KILL:
        order_KillGroup(group);
        return true;
    case ACT_GROUP_AI:
        SetGroupAi(action);
        return true;
    case ACT_GROUP_REMOVE:
        order_RemoveGroup(group);
        return true;
    case ACT_GROUP_SPEED:
        obj_SetGroupValueD(group, action.b);
        return true;
    case ACT_AREA_AI_TEAM_2:
        SetAreaAi(action, 2);
        return true;
    case ACT_AREA_AI_TEAM_1:
        SetAreaAi(action, 1);
        return true;
    case ACT_GROUP_TEAM:
        for (DCB* object : dcb_GetGroupMembers(group, {POOL_STATIC, POOL_PEOPLE, POOL_MOVING}))
            SetTeam(object, action.b);
        return true;
    case ACT_GROUP_JOIN:
        JoinGroup(group, action.b);
        return true;
    case ACT_GROUP_MOVE:
        order_MoveGroup(group, action.b);
        return true;
    case ACT_OPEN_DOORS:
    case ACT_CLOSE_DOORS:
        order_GroupDoors(group, action.type == ACT_OPEN_DOORS);
        return true;
    case ACT_GROUP_FORGET_ROUTES:
        ForgetRoutes(&evt_Relations.group_points, group);
        return true;
    case ACT_GROUP_TARGET_SSN:
    case ACT_GROUP_PREFER_SSN:
    case ACT_GROUP_TARGET_GROUP:
    case ACT_GROUP_PREFER_GROUP:
        for (DCB* object : dcb_GetGroupMembers(group, {POOL_PEOPLE, POOL_MOVING}))
            SetFilter(object, action.type - ACT_GROUP_TARGET_SSN, action.b);
        return true;
    default:
        return false;
    }
}

// --- One object

static DCB* Find(int ssn) { return ssn ? dcb_FindBySsn(ssn) : nullptr; }

static void TakeRoute(const MissionAction& action) {
    for (PoolNumber pool : {POOL_PEOPLE, POOL_MOVING}) {
        DCB* object = action.a ? obj_FindBySsn(pool, action.a) : nullptr;
        if (!object || !object->ai) continue;
        dcb_ServerDismount(object);
        order_TakeRoute(object, action.b, action.c);
        return;
    }
}

static bool RunObjectAction(const MissionAction& action) {
    DCB* object = Find(action.a);
    switch (action.type) {
    case ACT_SSN_TAKE_ROUTE:
        TakeRoute(action);
        return true;
    case ACT_SSN_KILL:
        order_Kill(object);
        return true;
    case ACT_SSN_AI:
        if (object) dcb_ApplyAiSetting(action.subtype, action.b, action.c, object);
        return true;
    case ACT_SSN_REMOVE:
        order_Remove(object);
        return true;
    case ACT_SSN_TEAM:
        SetTeam(object, action.b);
        return true;
    case ACT_SSN_JOIN:
        SetMissionGroup(object, action.b);
        return true;
    case ACT_SSN_MOVE:
        order_MoveTo(object, order_FindMarker(action.b));
        return true;
    case ACT_SSN_USE:
        wac_Use(object);
        return true;
    case ACT_SSN_FORGET_ROUTES:
        ForgetRoutes(&evt_Relations.ssn_points, action.a);
        return true;
    case ACT_SSN_TARGET_SSN:
    case ACT_SSN_PREFER_SSN:
    case ACT_SSN_TARGET_GROUP:
    case ACT_SSN_PREFER_GROUP:
        SetFilter(object, action.type - ACT_SSN_TARGET_SSN, action.b);
        return true;
    default:
        return false;
    }
}

// --- The game

static void StepVariable(const MissionAction& action) {
    int32_t* variable = wac_GetVariable(action.a);
    if (!variable) return;
    switch (action.subtype) {
    case VARIABLE_SET:
        *variable = action.b;
        break;
    case VARIABLE_ADD:
        *variable += action.b;
        break;
    case VARIABLE_SUBTRACT:
        *variable -= action.b;
        break;
    case VARIABLE_UP:
        ++*variable;
        break;
    case VARIABLE_DOWN:
        --*variable;
        break;
    default:
        break;
    }
}

static void RunGameAction(const MissionAction& action) {
    switch (action.type) {
    case ACT_VARIABLE:
        return StepVariable(action);
    case ACT_TEXT:
        text_ShowTriggeredText(action.a);
        break;
    case ACT_DIALOGUE:
        // A server without a player speaks for its guests.
        if (action.b == 1 || !game_Session.game_over) snd_PlayDialogue(action.a);
        break;
    case ACT_GAME_OVER_1:
        return server_GameOver(1);
    case ACT_GAME_OVER_2:
        return server_GameOver(2);
    case ACT_GAME_OVER_0:
        return server_GameOver(0);
    case ACT_WIN_CONDITION:
        return evt_MeetWinCondition(action.a);
    case ACT_LOSE_CONDITION:
        return evt_MeetLoseCondition(action.a);
    case ACT_SHOW_WIN:
        return evt_ShowWinCondition(action.a, action.b != 0, /*sound=*/true);
    case ACT_SHOW_LOSE:
        return evt_ShowLoseCondition(action.a, action.b != 0, /*sound=*/false);
    case ACT_EFFECT:
        return order_StartEffects(action.a);
    case ACT_HUD:
        if (action.subtype == HUD_FLASH_ELEMENT) hud_SetElementSwitch(action.a, action.b);
        if (action.subtype == HUD_FORGET_COMMANDS) evt_ForgetPlayerCommands();
        break;
    case ACT_REARM:
        if (evt_GetEventFired(action.a)) evt_Block.events[static_cast<size_t>(action.a)].fired = 0;
        break;
    case ACT_LAMPS:
        return light_SetSwitch(action.a, action.b != 0);
    case ACT_AIRLIFT:
        if (action.subtype == 1) airlift_CallEscorts(action.a, action.b);
        if (action.subtype == 2) airlift_CallHelicopter(action.a, action.b);
        break;
    case ACT_SHOW_WAYPOINTS:
        hud_SetWaypointsShown(action.a);
        break;
    default:
        break;   // numbers without an effect
    }
}

void evt_RunAction(const MissionAction& action) {
    if (!RunGroupAction(action) && !RunObjectAction(action)) RunGameAction(action);
    evt_TellAction(action);
}
