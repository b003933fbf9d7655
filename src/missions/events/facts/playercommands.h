// The player command word: what the local player has asked for of late, one bit a kind of request. Conditions of events
// wait for the bits, and an event that acts at once takes those that its conditions have found.
// A bit stays for the four ticks in which every event is tested once.
#pragma once
#include <cstdint>

enum PlayerCommand : uint32_t {
    COMMAND_USE = 0x400,   // the bits that conditions have names for ...
    COMMAND_NEXT_WAYPOINT = 0x800,
    COMMAND_MAP = 0x1000,
    COMMAND_BINOCULARS = 0x2000,
    COMMAND_NIGHT_VISION = 0x4000,
    COMMAND_RELOAD = 0x8000,
    COMMAND_RADIO = 0x4000000,
    COMMAND_OBJECTIVES = 0x8000000,
    COMMAND_MEDIC = 0x10000000,
    COMMAND_WEAPON = 0x20000000,

    COMMAND_FIRE = 0x1,   // ... and others, which they find by number
    COMMAND_THROW = 0x2,
    COMMAND_JUMP = 0x4,
    COMMAND_FORWARD = 0x8,
    COMMAND_BACK = 0x10,
    COMMAND_LEFT = 0x20,
    COMMAND_RIGHT = 0x40,
    COMMAND_STAND = 0x80,
    COMMAND_CROUCH = 0x100,
    COMMAND_PRONE = 0x200,
};

void evt_NotePlayerAction(int action);   // an ActionId, as it is carried out
bool evt_TestCommand(uint32_t bit);      // for conditions: what they find is taken if the event fires
void evt_BeginCommandTest();
void evt_TakeTestedCommands();
void evt_AgePlayerCommands();   // once a server tick, after the events
void evt_ForgetPlayerCommands();
