// What mission events change in the AI of one object: its flags, its AI record, and orders to a vehicle.
#include "game/ticks.h"
#include "vehicles/ai/rope.h"
#include "vehicles/ai/states/states.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

// Settings that switch a bit of the AI record's flags.
namespace {
struct FlagSetting {
    AiSetting setting;
    AiFlag bit;
};
}   // namespace
// Each row pairs a setting with the one bit that it switches, so another on/off flag needs a row
// and no case: setting 21 with b = 1 sets AI_COWARD (0x8), with b = 0 it clears it. Guard and horn
// have no row because their bits are in the object's own flags.
static constexpr FlagSetting FLAG_SETTINGS[] = {
    {AI_SETTING_SPARE_1, AI_SPARE_1},       {AI_SETTING_SPARE_2, AI_SPARE_2}, {AI_SETTING_SPARE_3, AI_SPARE_3},
    {AI_SETTING_ATTACK_ALL, AI_ATTACK_ALL}, {AI_SETTING_SPARE_4, AI_SPARE_4}, {AI_SETTING_SPARE_5, AI_SPARE_5},
    {AI_SETTING_SPARE_6, AI_SPARE_6},       {AI_SETTING_SPARE_7, AI_SPARE_7}, {AI_SETTING_SPARE_8, AI_SPARE_8},
    {AI_SETTING_COWARD, AI_COWARD},         {AI_SETTING_BLIND, AI_BLIND},     {AI_SETTING_SPARE_9, AI_SPARE_9},
};

static void Switch(uint32_t* flags, uint32_t bit, bool on) { *flags = on ? *flags | bit : *flags & ~bit; }

// Guard, horn and motion come first because they work without an AI record. Whatever follows the
// null check needs one, even the settings that touch only the object or its vehicle AI.
void dcb_ApplyAiSetting(int setting, int b, int c, DCB* object) {
    auto order = [object](AiMessageType type, int value) { ai_Post(object, type, value); };
    if (setting == AI_SETTING_GUARD) return Switch(&object->flags, DCB_MOUNTED, b != 0);
    if (setting == AI_SETTING_HORN) return Switch(&object->flags, DCB_HORN, b != 0);
    if (setting == AI_SETTING_TOGGLE_MOTION && object->item) {
        bool carriesGuns = object->vehicle_ai && object->vehicle_ai->child_count;
        MotionFunction move = carriesGuns ? ai_UpdateTurretChildren : object->item->move;
        // A null move is what stands still, so the same event alternates between the two and b is
        // ignored. A vehicle with children resumes with the turret function instead of its item's
        // own.
        object->move = object->move ? nullptr : move;
        return;
    }
    MissionAiRecord* ai = object->ai;
    if (!ai) return;
    for (const FlagSetting& row : FLAG_SETTINGS)
        if (row.setting == setting) return Switch(&ai->flags, row.bit, b != 0);
    auto alert = [&](AiAlert level) {
        // calm_alert changes too, or soldiers would fall back to the earlier level after their
        // next fight.
        ai->alert = ai->calm_alert = level;
        order(AI_MESSAGE_ALERT, level);
    };
    switch (setting) {
    case AI_SETTING_DESIGNER:
        ai->designer_setting = b;
        break;
    case AI_SETTING_ALERT_RED:
        alert(ALERT_RED);
        break;
    case AI_SETTING_ALERT_GREEN:
        alert(ALERT_GREEN);
        break;
    case AI_SETTING_ALERT_YELLOW:
        alert(ALERT_YELLOW);
        break;
    case AI_SETTING_ANGLE:
        // In whole steps of 1/256 turn, the fraction dropped: 90 gives 64, 1 gives 0.
        ai->angle = b * 256 / 360;
        break;
    case AI_SETTING_MISS_CHANCE:
        // The event gives the chance to miss, the record keeps the chance to hit: 30 becomes 70,
        // and anything above 100 becomes 0.
        ai->hit_chance = ai->second_hit_chance = std::max(0, 100 - b);
        break;
    case AI_SETTING_ACCURACY:
        ai->accuracy = ai->second_accuracy = static_cast<Fixed>(int64_t{b} * FIXED_ONE / 100);
        break;
    case AI_SETTING_SEARCH_TIMER:
        ai->search_timer = b * TICKS_PER_SECOND;
        break;
    case AI_SETTING_FIRE_TIMER:
        ai->fire_timer = b * TICKS_PER_SECOND;
        break;
    case AI_SETTING_REACTION_TIMER:
        ai->reaction_timer = b * TICKS_PER_SECOND;
        break;
    case AI_SETTING_HEADING:
        // From degrees clockwise from north to an angle counterclockwise from east, with 2^32 to
        // the turn: 90 gives 0, and 0 gives 0x40000000. Only the target of the turn is set, not
        // the present heading.
        object->turn_target = static_cast<Angle>((90 - int64_t{b}) * 0x100000000 / 360);
        break;
    case AI_SETTING_DRIVE_SKILL:
        order(AI_MESSAGE_DRIVE_SKILL, b);
        break;
    case AI_SETTING_AIM_SKILL:
        order(AI_MESSAGE_AIM_SKILL, b);
        break;
    case AI_SETTING_ORDER:
        order(AI_MESSAGE_ORDER, b);
        break;
    case AI_SETTING_COMBAT_SPEED:
        order(AI_MESSAGE_COMBAT_SPEED, b);
        break;
    case AI_SETTING_PATROL_SPEED:
        order(AI_MESSAGE_PATROL_SPEED, b);
        break;
    case AI_SETTING_SOLDIER:
        ai->soldier_setting = b;
        break;
    case AI_SETTING_WAYPOINT_HEIGHT_ON:
    case AI_SETTING_WAYPOINT_HEIGHT_OFF:
        if (object->vehicle_ai) object->vehicle_ai->fly_waypoint_z = setting == AI_SETTING_WAYPOINT_HEIGHT_ON;
        break;
    case AI_SETTING_ROPES:
        if (object->vehicle_ai) ai_MoveRopes(object->vehicle_ai, b, c);
        break;
    case AI_SETTING_WEAPONS_FREE:
        order(AI_MESSAGE_WEAPONS_FREE, b);
        break;
    case AI_SETTING_WEAPON_PITCH:
        order(AI_MESSAGE_WEAPON_PITCH, b);
        break;
    case AI_SETTING_TARGET:
        if (object->vehicle_ai) ai_AssignTargetBySsn(object->vehicle_ai, b);
        break;
    default:
        break;
    }
}
