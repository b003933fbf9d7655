/*
 * Turns the local player's actions into bits and keeps them for four ticks, so that conditions can
 * ask for them. An action sets its bit in the newest word; a test looks at the four words together
 * and remembers what it found. An event that acts can then clear the found bits, and events tested
 * later no longer see them. evt_BeginCommandTest has to come before the tests of an event, or bits
 * found for the one before would be cleared too.
 */
#include "missions/events/facts/playercommands.h"
#include "game/actions/actions.h"
#include <algorithm>

struct CommandRow {
    int action;   // ActionId
    PlayerCommand bit;
};
static constexpr CommandRow COMMANDS[] = {
    {ACTION_USE, COMMAND_USE},
    {ACTION_NEXT_WAYPOINT, COMMAND_NEXT_WAYPOINT},
    {ACTION_MAP, COMMAND_MAP},
    {ACTION_BINOCULARS, COMMAND_BINOCULARS},
    {ACTION_NIGHT_VISION, COMMAND_NIGHT_VISION},
    {ACTION_RELOAD, COMMAND_RELOAD},
    {ACTION_RADIO, COMMAND_RADIO},
    {ACTION_OBJECTIVES, COMMAND_OBJECTIVES},
    {ACTION_MEDIC, COMMAND_MEDIC},
    {ACTION_CYCLE_PREVIOUS, COMMAND_WEAPON},
    {ACTION_CYCLE_NEXT, COMMAND_WEAPON},
    {ACTION_FIRE, COMMAND_FIRE},
    {ACTION_THROW, COMMAND_THROW},
    {ACTION_JUMP, COMMAND_JUMP},
    {ACTION_FORWARD, COMMAND_FORWARD},
    {ACTION_BACK, COMMAND_BACK},
    {ACTION_STRAFE_LEFT, COMMAND_LEFT},
    {ACTION_STRAFE_RIGHT, COMMAND_RIGHT},
    {ACTION_STAND, COMMAND_STAND},
    {ACTION_CROUCH, COMMAND_CROUCH},
    {ACTION_PRONE, COMMAND_PRONE},
};

static struct {
    uint32_t of_tick[4] = {};   // the bits raised in this tick and in the three before
    uint32_t found = 0;         // by the conditions of the event that is being tested
} commands;

void evt_NotePlayerAction(int action) {
    for (const CommandRow& row : COMMANDS)
        if (row.action == action) commands.of_tick[0] |= row.bit;
}

bool evt_TestCommand(uint32_t bit) {
    uint32_t given = 0;
    for (uint32_t word : commands.of_tick) given |= word;
    commands.found |= given & bit;
    return given & bit;
}

void evt_BeginCommandTest() { commands.found = 0; }
// Clears the found bits in all four words, as the same request may have been noted in more than
// one tick.
void evt_TakeTestedCommands() {
    for (uint32_t& word : commands.of_tick) word &= ~commands.found;
}

void evt_AgePlayerCommands() {
    // Moves the words one place on and drops the oldest. The first word keeps its value in the
    // shift, so it is cleared by hand, or its bits would be copied on forever.
    std::shift_right(std::begin(commands.of_tick), std::end(commands.of_tick), 1);
    commands.of_tick[0] = 0;
}

void evt_ForgetPlayerCommands() { commands = {}; }
