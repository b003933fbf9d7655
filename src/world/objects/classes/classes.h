// Object classes: what things do. items.def names a class, a motion, a render function and a save category for every
// item. The constant tables of those names stand in classes.cpp; that of render functions is
// render/objects/transformtable.cpp.
// The game itself does not call a class's `query`.
#pragma once
#include "world/objects/dcb/dcb.h"
#include <string_view>

struct NetSyncRecord;
struct RModel;

// Event codes. A class's event function is also called for its timed thinks.
enum ObjectEvent {
    EVENT_THINK = 0,
    EVENT_ROUND = 1,   // hit by a round; health of 0 or less kills
    EVENT_BLAST = 2,
    EVENT_KNIFE = 3,
    EVENT_KILLED = 4,   // by a round, or because the host says so
    EVENT_DOOR_OPEN = 7,
    EVENT_DOOR_CLOSE = 8,
};

struct ObjectClass {
    char tag[9] = {};   // "plyr", "CHel", "tree" ...
    EventFunction event = nullptr;
    void (*initialise)(DCB* object) = nullptr;
    DCB* (*query)(const DCB* object, FixedPose* pose) = nullptr;   // whom it attacks, and where he is; pose may be null
    int (*net_sync)(NetSyncRecord* record) = nullptr;              // reads and writes; negative = failed
};

// How an object's model is posed and drawn, chosen by render_function (and by a model's own levels).
using DrawFunction = int (*)(RModel* level, uint32_t renderFlags, DCB* object, int levelIndex);
using RegisterFunction = void (*)(DCB* object);                // before it is drawn
using PoseFunction = void (*)(GpmModel* model, DCB* object);   // before a part of it is looked for

// What a save game keeps of a kind of object beyond the common part. Mode 1 saves, 0 restores.
struct SaveObjectRecord;
using SaveHandler = int (*)(DCB* object, SaveObjectRecord* record, int mode);

const ObjectClass* obj_FindClass(std::string_view tag);   // null: none. Case counts: "CHel" is not "chel"
MotionFunction obj_FindMotion(std::string_view name);     // null: none, or the empty motion "null"

// The tag of a render function: four characters, the first in the top byte.
constexpr uint32_t obj_Tag(const char (&text)[5]) {
    return static_cast<uint32_t>(static_cast<uint8_t>(text[0])) << 24 |
           static_cast<uint32_t>(static_cast<uint8_t>(text[1])) << 16 |
           static_cast<uint32_t>(static_cast<uint8_t>(text[2])) << 8 | static_cast<uint8_t>(text[3]);
}
uint32_t obj_ParseTag(std::string_view text);   // shorter texts are padded with NULs

SaveHandler sim_FindCategory(std::string_view name);   // null: none
