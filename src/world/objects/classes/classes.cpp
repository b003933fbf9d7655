#include "world/objects/classes/classes.h"
#include "core/text/names.h"
#include "world/objects/dcb/life.h"
#include "world/objects/mission/fader.h"
#include <algorithm>
#include <deque>
#include <string>
#include <vector>

struct MotionRow {
    std::string name;
    MotionFunction function;
};

// Row 0 is what an unknown tag gets. The tags that models and items use stand here from the start, so that their
// order does not depend on which room comes up first.
static std::vector<TransformRow> transforms = {
    {obj_Tag("bone")}, {obj_Tag("bfst")}, {obj_Tag("gnrc")}, {obj_Tag("bldg")}, {obj_Tag("tree")}, {obj_Tag("door")},
    {obj_Tag("chel")}, {obj_Tag("cveh")}, {obj_Tag("cpln")}, {obj_Tag("palm")}, {obj_Tag("psec")}, {obj_Tag("trcr")},
};
// Items point at the rows. Doors and trees are this room's own.
static std::deque<ObjectClass> classes = {{"door", obj_DoorEvent}, {"tree", obj_TreeEvent}};
static std::vector<MotionRow> motions;
static ObjectCategory categories[] = {
    {"GENERIC", nullptr}, {"POWERUP", nullptr}, {"ORGANIC", nullptr}, {"PLAYER", nullptr},
    {"HELO", nullptr},    {"EMPLACE", nullptr}, {"EXPLOSV", nullptr}, {"MARKER", nullptr},
};

void obj_AddClass(const ObjectClass& row) {
    for (ObjectClass& known : classes)
        if (std::string_view(known.tag) == row.tag) {
            known = row;
            return;
        }
    classes.push_back(row);
}

void obj_AddMotion(std::string_view name, MotionFunction function) {
    for (MotionRow& known : motions)
        if (name_Same(known.name, name)) {
            known.function = function;
            return;
        }
    motions.push_back({std::string(name), function});
}

void obj_AddTransform(const TransformRow& row) {
    for (TransformRow& known : transforms)
        if (known.tag == row.tag) {
            known = row;
            return;
        }
    transforms.push_back(row);
}

void obj_SetCategory(std::string_view name, SaveHandler handler) {
    for (ObjectCategory& category : categories)
        if (name_Same(category.name, name)) category.handler = handler;
}

const ObjectClass* obj_FindClass(std::string_view tag) {
    auto found = std::find_if(classes.begin(), classes.end(), [&](const ObjectClass& row) { return tag == row.tag; });
    return found == classes.end() ? nullptr : &*found;
}

MotionFunction obj_FindMotion(std::string_view name) {
    for (const MotionRow& row : motions)
        if (name_Same(row.name, name)) return row.function;
    return nullptr;
}

static const TransformRow& FindTransform(uint32_t tag) {
    for (const TransformRow& row : transforms)
        if (row.tag == tag) return row;
    return transforms[0];
}

void obj_FindTypeOps(uint32_t tag, DrawFunction* draw, RegisterFunction* setRegisters) {
    const TransformRow& row = FindTransform(tag);
    *draw = row.draw;
    *setRegisters = row.set_registers;
}

PoseFunction obj_FindTypeOpC(uint32_t tag) { return FindTransform(tag).pose; }

uint32_t obj_ParseTag(std::string_view text) {
    uint32_t tag = 0;
    for (size_t i = 0; i < 4; ++i) tag = tag << 8 | (i < text.size() ? static_cast<uint8_t>(text[i]) : 0u);
    return tag;
}

SaveHandler sim_FindCategory(std::string_view name) {
    for (const ObjectCategory& category : categories)
        if (name_Same(category.name, name)) return category.handler;
    return nullptr;
}
