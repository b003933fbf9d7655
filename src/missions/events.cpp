#include "missions/events.h"
#include "core/log/log.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/facts/playercommands.h"
#include "missions/events/facts/relations.h"
#include "missions/events/vocabulary.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

EventBlock evt_Block;
static int loadParity = 1;

template <typename T, typename Read>
static void ReadTable(ByteReader* file, std::vector<T>* table, uint32_t count, size_t each, Read read) {
    if (!file->Fits(count, each)) {
        file->Fail();
        count = static_cast<uint32_t>(file->Left() / each);   // what is there is sound
    }
    table->resize(count);
    for (T& entry : *table) {
        ByteReader part = file->Part(each);
        read(part, entry);
    }
}

void evt_ReadBlock(ByteReader* file, EventBlock* block) {
    uint32_t events = file->U32(), triggers = file->U32(), actions = file->U32();
    ReadTable(file, &block->events, events, 24, [](ByteReader& r, MissionEvent& e) {
        e.flags = r.U32();
        e.first_trigger = r.U32();
        e.first_action = r.U32();
        e.rearm_countdown = r.I16();
        e.rearm_delay = r.I16();
        e.action_countdown = r.I16();
        e.action_delay = r.I16();
        e.fired = r.U8();
        e.trigger_count = r.U8();
        e.action_count = r.U8();
    });
    ReadTable(file, &block->triggers, triggers, 32,
              [](ByteReader& r, MissionTrigger& t) { t = {r.U32(), r.I32(), r.I32(), r.I32(), r.I32(), r.I32()}; });
    ReadTable(file, &block->actions, actions, 32, [](ByteReader& r, MissionAction& a) {
        a = {r.U32(), r.I32(), r.I32(), r.I32(), r.I32(), r.I32(), r.I32(), r.I32()};
    });
}

void evt_WriteBlock(ByteWriter* file, const EventBlock& block) {
    file->U32(static_cast<uint32_t>(block.events.size()));
    file->U32(static_cast<uint32_t>(block.triggers.size()));
    file->U32(static_cast<uint32_t>(block.actions.size()));
    for (const MissionEvent& e : block.events) {
        file->U32(e.flags);
        file->U32(e.first_trigger);
        file->U32(e.first_action);
        for (int16_t time : {e.rearm_countdown, e.rearm_delay, e.action_countdown, e.action_delay})
            file->U16(static_cast<uint16_t>(time));
        for (uint8_t byte : {e.fired, e.trigger_count, e.action_count, uint8_t{0}}) file->U8(byte);
    }
    for (const MissionTrigger& t : block.triggers) {
        file->U32(t.flags);
        for (int32_t value : {t.type, t.subtype, t.a, t.b, t.c, 0, 0}) file->I32(value);
    }
    for (const MissionAction& a : block.actions) {
        file->U32(a.flags);
        for (int32_t value : {a.type, a.subtype, a.a, a.b, a.c, a.d, a.e}) file->I32(value);
    }
}

// Null for a missing area, and for an empty one.
static const MissionArea* FindSound(int id) {
    const MissionArea* area = mission_FindArea(id);
    return area && area->x0 != area->x1 && area->y0 != area->y1 ? area : nullptr;
}

// False: switched off, for want of its area.
static bool LinkTrigger(MissionTrigger* trigger) {
    bool unit = trigger->type == CONDITION_GROUP || trigger->type == CONDITION_SSN;
    bool inside = unit && trigger->subtype == IS_IN_AREA;
    bool satchel = trigger->type == CONDITION_GAME && trigger->subtype == SATCHEL_IN_AREA;
    if (!inside && !satchel) return true;
    int32_t* id = inside ? &trigger->b : &trigger->a;
    const MissionArea* area = FindSound(*id);
    if (area)
        *id = static_cast<int32_t>(area - mission_Areas);
    else
        trigger->type = trigger->subtype = 0;
    return area;
}

static bool LinkAction(MissionAction* action) {
    if (action->type != ACT_AREA_AI_TEAM_2 && action->type != ACT_AREA_AI_TEAM_1) return true;
    const MissionArea* area = FindSound(action->a);
    if (area) {
        action->a = area->x0;
        action->c = area->y0;
        action->d = area->x1;
        action->e = area->y1;
    } else {
        action->type = 0;
    }
    return area;
}

// Leaves no event that reaches beyond a table. False: it did.
static bool Bound(uint32_t* first, uint8_t* count, size_t size) {
    bool sound = *first <= size && *count <= size - *first;
    if (*first > size) *first = *count = 0;
    if (!sound) *count = static_cast<uint8_t>(std::min<size_t>(*count, size - *first));
    return sound;
}

void evt_Load(const EventBlock& block) {
    evt_Reset();
    evt_Block = block;
    int reaching = 0, placeless = 0;
    for (MissionEvent& event : evt_Block.events) {
        bool triggers = Bound(&event.first_trigger, &event.trigger_count, evt_Block.triggers.size());
        bool actions = Bound(&event.first_action, &event.action_count, evt_Block.actions.size());
        reaching += !triggers || !actions;
    }
    for (MissionTrigger& trigger : evt_Block.triggers) placeless += !LinkTrigger(&trigger);
    for (MissionAction& action : evt_Block.actions) placeless += !LinkAction(&action);
    if (reaching) log_Problem("mission: events that name conditions or actions beyond the last: %i", reaching);
    if (placeless) log_Problem("mission: conditions and actions whose area is missing or empty: %i", placeless);
    loadParity = !loadParity;
}

void evt_Reset() {
    evt_Block = {};
    evt_Outcome = {};
    evt_Relations = {};
    evt_ForgetPlayerCommands();
    obj_BoundaryCounterReset();
}
int evt_GetLoadParity() { return loadParity; }
void evt_SetLoadParity(int parity) { loadParity = parity; }

bool evt_SwitchesLamps(int index) {
    return std::ranges::any_of(evt_Block.actions,
                               [index](auto& action) { return action.type == ACT_LAMPS && action.a == index; });
}

bool evt_UsesAirlift() {
    for (const MissionAction& action : evt_Block.actions)
        if (action.type == ACT_AIRLIFT && (action.subtype == 1 || action.subtype == 2)) return true;
    return false;
}
