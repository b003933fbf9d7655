#include "world/objects/classes/classes.h"
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rules/flags.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/wounds/death.h"
#include "combat/wounds/palms.h"
#include "combat/wounds/things.h"
#include "core/text/names.h"
#include "missions/save/categories.h"
#include "net/codecs/personstate.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/netstate.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/motions.h"
#include "world/objects/dcb/life.h"
#include "world/objects/mission/fader.h"
#include "world/sim/soldier/soldier.h"

static constexpr ObjectClass CLASSES[] = {
    {.tag = "CHel",
     .event = ai_ThinkHelo,
     .initialise = ai_InitHelo,
     .query = ai_GetTargetPose,
     .net_sync = ai_NetPack},
    {.tag = "cpln",
     .event = ai_ThinkPlane,
     .initialise = ai_InitPlane,
     .query = ai_GetTargetPose,
     .net_sync = ai_NetPack},
    {.tag = "cveh",
     .event = ai_ThinkGround,
     .initialise = ai_InitGround,
     .query = ai_GetTargetPose,
     .net_sync = ai_NetPack},
    {.tag = "cbot",
     .event = ai_ThinkBoat,
     .initialise = ai_InitBoat,
     .query = ai_GetTargetPose,
     .net_sync = ai_NetPack},
    {.tag = "ctrn",
     .event = ai_ThinkTrain,
     .initialise = ai_InitTrain,
     .query = ai_GetTargetPose,
     .net_sync = ai_NetPack},
    {.tag = "plyr", .event = person_Event, .net_sync = person_NetSync},
    {.tag = "sldr", .event = soldier_Event, .net_sync = person_NetSync},
    {.tag = "door", .event = obj_DoorEvent},
    {.tag = "tree", .event = obj_TreeEvent},
    {.tag = "thng", .event = obj_ThingEvent},   // also of all that has "hp" and names no class
    {.tag = "palm", .event = palm_OnEvent, .initialise = palm_Initialise},
    {.tag = "psec"},
    {.tag = "schl", .event = obj_SatchelEvent},
    {.tag = "clym", .event = obj_ClaymoreEvent},
    {.tag = "vmne", .event = obj_VehicleMineEvent},
    {.tag = "pwrp", .event = powerup_Event, .initialise = powerup_InitObject, .net_sync = powerup_NetSync},
};

struct MotionRow {
    const char* name;
    MotionFunction move;
};
// People have no row: sim_UpdatePerson moves them.
static constexpr MotionRow MOTIONS[] = {
    {.name = "null", .move = nullptr},          {.name = "nade", .move = obj_GrenadeMotion},
    {.name = "schl", .move = obj_ChargeMotion}, {.name = "clym", .move = obj_ChargeMotion},
    {.name = "vmne", .move = obj_ChargeMotion}, {.name = "aflr", .move = obj_FlareMotion},
    {.name = "gflr", .move = obj_FlareMotion},  {.name = "rckt", .move = obj_GuidedMotion},
    {.name = "psec", .move = psec_Move},        {.name = "pwrp", .move = powerup_RespawnTick},
    {.name = "cveh", .move = veh_MoveCar},      {.name = "ctrn", .move = veh_MoveTrain},
    {.name = "cbot", .move = veh_MoveBoat},     {.name = "catv", .move = veh_MoveAmphibious},
    {.name = "cbike", .move = veh_MoveBike},    {.name = "ctank", .move = veh_MoveTank},
    {.name = "CHel", .move = veh_MoveAircraft}, {.name = "cpln", .move = veh_MoveAircraft},
    {.name = "chld", .move = veh_MoveNothing},  {.name = "flag", .move = flag_Move},
};

struct CategoryRow {
    const char* name;
    SaveHandler save;
};
// For those without a handler the common part has it all.
static constexpr CategoryRow SAVE_CATEGORIES[] = {
    {.name = "GENERIC"},
    {.name = "ORGANIC"},
    {.name = "PLAYER"},
    {.name = "POWERUP", .save = save_Powerup},
    {.name = "HELO", .save = save_Helicopter},
    {.name = "EMPLACE", .save = save_Gun},
    {.name = "EXPLOSV", .save = save_Explosive},
    {.name = "MARKER", .save = save_Marker},
};

const ObjectClass* obj_FindClass(std::string_view tag) {
    for (const ObjectClass& row : CLASSES)
        if (tag == row.tag) return &row;
    return nullptr;
}

MotionFunction obj_FindMotion(std::string_view name) {
    for (const MotionRow& row : MOTIONS)
        if (name_Same(row.name, name)) return row.move;
    return nullptr;
}

uint32_t obj_ParseTag(std::string_view text) {
    uint32_t tag = 0;
    for (size_t i = 0; i < 4; ++i) tag = tag << 8 | (i < text.size() ? static_cast<uint8_t>(text[i]) : 0u);
    return tag;
}

SaveHandler sim_FindCategory(std::string_view name) {
    for (const CategoryRow& row : SAVE_CATEGORIES)
        if (name_Same(row.name, name)) return row.save;
    return nullptr;
}
