#include "world/objects/classes/classes.h"
#include "core/text/names.h"
#include "world/objects/dcb/life.h"
#include "world/objects/mission/fader.h"
#include "world/sim/soldier/soldier.h"

// PENDING: the classes of vehicles, ordnance and powerups; the player's event function
static constexpr ObjectClass CLASSES[] = {
    {.tag = "plyr"},
    {.tag = "sldr", .event = soldier_Event},
    {.tag = "door", .event = obj_DoorEvent},
    {.tag = "tree", .event = obj_TreeEvent},
};

struct MotionRow {
    const char* name;
    MotionFunction move;
};
// People have no row: sim_UpdatePerson moves them. PENDING: the motions of vehicles and ordnance
static constexpr MotionRow MOTIONS[] = {
    {.name = "null", .move = nullptr},
};

struct CategoryRow {
    const char* name;
    SaveHandler save;
};
// PENDING: the save handlers
static constexpr CategoryRow CATEGORIES[] = {
    {.name = "GENERIC"}, {.name = "POWERUP"}, {.name = "ORGANIC"}, {.name = "PLAYER"},
    {.name = "HELO"},    {.name = "EMPLACE"}, {.name = "EXPLOSV"}, {.name = "MARKER"},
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
    for (const CategoryRow& row : CATEGORIES)
        if (name_Same(row.name, name)) return row.save;
    return nullptr;
}
