#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/services.h"
#include <algorithm>

// Settings that switch a bit of the AI record's flags.
struct FlagSetting {
    int setting;
    uint32_t bit;
};
static constexpr FlagSetting FLAG_SETTINGS[] = {
    {3, 0x2000},  {4, 0x10000},   {14, 0x100},   {15, AI_ATTACK_ALL}, {16, 0x400},    {17, 0x800},
    {18, 0x8000}, {19, 0x200000}, {20, 0x80000}, {21, AI_COWARD},     {24, AI_BLIND}, {25, 0x100000},
};

static void Switch(uint32_t* flags, uint32_t bit, bool on) { *flags = on ? *flags | bit : *flags & ~bit; }

// Messages of the vehicles' AI.
enum { ORDER = 7, AIM_SKILL, DRIVE_SKILL, COMBAT_SPEED, PATROL_SPEED, ALERT = 6 };

void dcb_ApplyAiSetting(int setting, int b, int c, DCB* object) {
    static constexpr int TICKS = 62;
    auto order = [&](int message, int value) {
        if (object->vehicle_ai && world_Services.vehicle_order) world_Services.vehicle_order(object, message, value);
    };
    if (setting == 2) return Switch(&object->flags, DCB_MOUNTED, b != 0);
    if (setting == 23) return Switch(&object->flags, DCB_HORN, b != 0);
    if (setting == 40 && object->item) {   // stands still, or moves again
        object->move = object->move ? nullptr : object->item->move;
        return;
    }
    MissionAiRecord* ai = object->ai;
    if (!ai) return;
    for (const FlagSetting& row : FLAG_SETTINGS)
        if (row.setting == setting) return Switch(&ai->flags, row.bit, b != 0);
    auto alert = [&](uint8_t level) {
        ai->alert = level;
        order(ALERT, level);
    };
    switch (setting) {
    case 1:
        ai->value_c = b;
        break;
    case 5:
        alert(2);
        break;
    case 6:
        alert(0);
        break;
    case 22:
        alert(1);
        break;
    case 7:
        ai->angle = b * 256 / 360;
        break;
    case 8:
        ai->hit_chance_a = ai->hit_chance_b = std::max(0, 100 - b);
        break;
    case 9:
        ai->accuracy_a = ai->accuracy_b = static_cast<Fixed>(int64_t{b} * FIXED_ONE / 100);
        break;
    case 10:
        ai->timer_b = b * TICKS;
        break;
    case 11:
        ai->fire_timer = b * TICKS;
        break;
    case 12:
        ai->timer_c = b * TICKS;
        break;
    case 13:
        object->turn_target = static_cast<Angle>((90 - int64_t{b}) * 0x100000000 / 360);
        break;
    case 26:
        order(DRIVE_SKILL, b);
        break;
    case 27:
        order(AIM_SKILL, b);
        break;
    case 28:
        order(ORDER, b);
        break;
    case 29:
        order(COMBAT_SPEED, b);
        break;
    case 30:
        order(PATROL_SPEED, b);
        break;
    case 31:
        ai->value_d = b;
        break;
    case 32:
    case 33:
    case 34:
        if (object->vehicle_ai && world_Services.vehicle_setting) world_Services.vehicle_setting(object, setting, b, c);
        break;
    default:
        break;
    }
}
