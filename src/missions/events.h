// Mission events: runs of conditions and the actions that follow when they hold.
#pragma once
#include "core/bytes/bytes.h"
#include <vector>

enum EventFlag : uint32_t { EVENT_REPEAT = 0x1, EVENT_AT_START = 0x2, EVENT_AT_END = 0x4 };

struct MissionEvent {
    uint32_t flags = 0;           // EventFlag
    uint32_t first_trigger = 0;   // indexes into the two tables
    uint32_t first_action = 0;
    int16_t rearm_countdown = 0;   // milliseconds, as are the others
    int16_t rearm_delay = 0;
    int16_t action_countdown = 0;
    int16_t action_delay = 0;
    uint8_t fired = 0;
    uint8_t trigger_count = 0;
    uint8_t action_count = 0;
};

enum TriggerFlag : uint32_t { TRIGGER_NOT = 0x1, TRIGGER_OR = 0x2, TRIGGER_XOR = 0x4 };   // OR and XOR join the next

struct MissionTrigger {
    uint32_t flags = 0;   // TriggerFlag
    int32_t type = 0;     // 0 = never true
    int32_t subtype = 0;
    int32_t a = 0, b = 0, c = 0;
};

struct MissionAction {
    uint32_t flags = 0;
    int32_t type = 0;   // 0 = does nothing
    int32_t subtype = 0;
    int32_t a = 0, b = 0, c = 0, d = 0, e = 0;
};

struct EventBlock {
    std::vector<MissionEvent> events;
    std::vector<MissionTrigger> triggers;
    std::vector<MissionAction> actions;
    size_t next_quarter = 0;   // of the events, for evt_Tick
};
extern EventBlock evt_Block;   // of the loaded mission

// The block in a file: three counts, then the tables with 24, 32 and 32 bytes an entry.
void evt_ReadBlock(ByteReader* file, EventBlock* block);
void evt_WriteBlock(ByteWriter* file, const EventBlock& block);

// Takes the mission's events over, once its areas are there: names of areas become their places, and conditions and
// actions whose area is missing or empty are switched off.
void evt_Load(const EventBlock& block);
void evt_Reset();
int evt_GetLoadParity();   // turns over with every load; a condition reads it and saves keep it
void evt_SetLoadParity(int parity);
bool evt_UsesAirlift();
bool evt_SwitchesLamps(int index);   // does an event turn this switch?

// --- Running them, on the host

void evt_Tick();   // once a server tick: a quarter of the events, so that each is tested every 64 ms
void evt_RunStartEvents();
void evt_RunEndEvents();

void evt_Evaluate(MissionEvent* event);
bool evt_TestTriggers(const MissionEvent& event);
bool evt_TestCondition(const MissionTrigger& trigger);   // conditions.cpp
void evt_RunAction(const MissionAction& action);         // actions.cpp
bool evt_GetEventFired(int index);                       // false also where there is none
