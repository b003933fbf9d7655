// How the missions of the campaign are won: for the tests that play them to their ends, and for benchmarks.
// Defined here, so that they are there before the tables of a test that copies them.
#pragma once
#include "support/missions/walkthrough.h"

// Steps count in the order given. The number of a SHOOT is an SSN, the one dcb_FindBySsn looks up.
// The first and last groups, 20 to 23 and 40 to 47, and the five between them, 30 to 34, each end
// in a WAIT for the message that closes that stage.
inline const std::vector<WalkStep> FIRST_LIGHT = {
    {.deed = Deed::WAIT, .message = "The village is up the path"},
    {.deed = Deed::GO, .x = -88, .y = -61},
    {.deed = Deed::SHOOT, .number = 20},
    {.deed = Deed::SHOOT, .number = 21},
    {.deed = Deed::SHOOT, .number = 22},
    {.deed = Deed::SHOOT, .number = 23},
    {.deed = Deed::WAIT, .message = "The west end is yours"},
    {.deed = Deed::SHOOT, .number = 30},
    {.deed = Deed::SHOOT, .number = 31},
    {.deed = Deed::SHOOT, .number = 32},
    {.deed = Deed::SHOOT, .number = 33},
    {.deed = Deed::SHOOT, .number = 34},
    {.deed = Deed::WAIT, .message = "The village is clear"},
    {.deed = Deed::SHOOT, .number = 40},
    {.deed = Deed::SHOOT, .number = 41},
    {.deed = Deed::SHOOT, .number = 42},
    {.deed = Deed::SHOOT, .number = 43},
    {.deed = Deed::SHOOT, .number = 44},
    {.deed = Deed::SHOOT, .number = 45},
    {.deed = Deed::SHOOT, .number = 46},
    {.deed = Deed::SHOOT, .number = 47},
    {.deed = Deed::WAIT, .message = "Breakfast is on its way"},
};

// TAKE names a weapon category, and a Newcomer goes back to the nearest TAKE before a FIRE if
// something else is in hand, so each FIRE needs its TAKE ahead of it. The charge goes down about
// 1.4 m from where they stand. Then they walk back to (168, 147), some 14 m off, before they fire
// again with 8 in hand. The last leg is about 245 m long and so has its own 120 seconds.
inline const std::vector<WalkStep> LIGHTS_OUT = {
    // by the back way, past the mines
    {.deed = Deed::WAIT, .message = "The mast is on the hill"},
    {.deed = Deed::GO, .x = 183, .y = 92, .seconds = 90},
    {.deed = Deed::GO, .x = 168, .y = 147},
    {.deed = Deed::SHOOT, .number = 24},
    {.deed = Deed::SHOOT, .number = 25},
    {.deed = Deed::SHOOT, .number = 26},
    {.deed = Deed::GO, .x = 156, .y = 152},
    {.deed = Deed::TAKE, .number = 7},
    {.deed = Deed::FIRE, .x = 155, .y = 153},
    {.deed = Deed::WAIT, .message = "The charge is laid"},
    {.deed = Deed::TAKE, .number = 8},
    {.deed = Deed::GO, .x = 168, .y = 147},
    {.deed = Deed::FIRE, .x = 155, .y = 153},
    {.deed = Deed::WAIT, .message = "The mast is down"},
    {.deed = Deed::GO, .x = 205, .y = -95, .seconds = 120},
    {.deed = Deed::WAIT, .message = "Mind your wet boots"},
};

// The first six are shot before anybody goes into the house. ESCORT then leads number 8 out by a
// short leg of about 13 m, and on by two long ones of some 109 m and 139 m, which have 120 seconds
// each. The two later groups, 40 to 46 without 43 and 50 to 52, come after the landing place is
// reached. The 300 seconds for "He is aboard" are the longest in these tables.
inline const std::vector<WalkStep> WAY_HOME = {
    {.deed = Deed::WAIT, .message = "Our pilot is in the house"},
    {.deed = Deed::SHOOT, .number = 23},
    {.deed = Deed::SHOOT, .number = 21},
    {.deed = Deed::SHOOT, .number = 20},
    {.deed = Deed::SHOOT, .number = 22},
    {.deed = Deed::SHOOT, .number = 24},
    {.deed = Deed::SHOOT, .number = 25},
    {.deed = Deed::GO, .x = -50.3f, .y = 7.1f},
    {.deed = Deed::WAIT, .message = "The pilot is free"},
    {.deed = Deed::ESCORT, .number = 8, .x = -47, .y = -6},
    {.deed = Deed::ESCORT, .number = 8, .x = 60, .y = -25, .seconds = 120},
    {.deed = Deed::ESCORT, .number = 8, .x = 196, .y = -54, .seconds = 120},
    {.deed = Deed::WAIT, .message = "You have reached the landing place"},
    {.deed = Deed::SHOOT, .number = 40},
    {.deed = Deed::SHOOT, .number = 41},
    {.deed = Deed::SHOOT, .number = 42},
    {.deed = Deed::SHOOT, .number = 44, .seconds = 120},
    {.deed = Deed::SHOOT, .number = 45},
    {.deed = Deed::SHOOT, .number = 46},
    {.deed = Deed::SHOOT, .number = 50, .seconds = 120},
    {.deed = Deed::SHOOT, .number = 51},
    {.deed = Deed::SHOOT, .number = 52},
    {.deed = Deed::GO, .x = 187, .y = -60, .seconds = 120},
    {.deed = Deed::WAIT, .message = "He is aboard", .seconds = 300},
    {.deed = Deed::OVER, .x = 210, .y = -122, .seconds = 90},
};

// At the tank's gun, while Farrow drives it from one place to the next.
inline const std::vector<WalkStep> IRON_TO_THE_BRIDGE = {
    {.deed = Deed::WAIT, .message = "Our captain does not like that battery"},
    {.deed = Deed::BOARD, .number = 1300, .seat = 1},
    {.deed = Deed::SHOOT, .number = 1350, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 22, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 23, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 42, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 43, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 40, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 41, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 1351, .seconds = 90},
    {.deed = Deed::WAIT, .message = "The bridge is yours"},
};
// Goes on from the seat at the tank's gun, so there is no LEAVE. The eight from 50 to 57 come
// first; the three with numbers from 1360 on follow only after the message.
inline const std::vector<WalkStep> IRON_BRIDGE_HELD = {
    {.deed = Deed::SHOOT, .number = 50, .seconds = 90},    {.deed = Deed::SHOOT, .number = 51, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 52, .seconds = 90},    {.deed = Deed::SHOOT, .number = 53, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 54, .seconds = 90},    {.deed = Deed::SHOOT, .number = 55, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 56, .seconds = 90},    {.deed = Deed::SHOOT, .number = 57, .seconds = 90},
    {.deed = Deed::WAIT, .message = "The bridge is held"}, {.deed = Deed::SHOOT, .number = 1361, .seconds = 90},
    {.deed = Deed::SHOOT, .number = 1360, .seconds = 90},  {.deed = Deed::SHOOT, .number = 1362, .seconds = 90},
};
// LEAVE comes first because the way to the bridge ends in a seat. The first charge is fired off
// from (127, -219), about 35 m away, and the aim there points away from it. At the guns each round
// is the same: over the pile, TAKE 7, then a FIRE some 2.3 m from where they stand. One FIRE with
// 8 serves for all three, from a place 17 to 21 m off. A Newcomer does not cut short a pair of GO
// steps right before a TAKE, so the pile is really walked over.
inline const std::vector<WalkStep> IRON_BRIDGE_BLOWN = {
    {.deed = Deed::LEAVE},
    {.deed = Deed::GO, .x = 112.5f, .y = -226.5f},   // over the charges that lie there
    {.deed = Deed::GO, .x = 112.5f, .y = -233},
    {.deed = Deed::GO, .x = 120, .y = -250},
    {.deed = Deed::TAKE, .number = 7},
    {.deed = Deed::FIRE, .x = 120, .y = -253},
    {.deed = Deed::WAIT, .message = "The charge lies on the bridge"},
    {.deed = Deed::TAKE, .number = 8},
    {.deed = Deed::GO, .x = 127, .y = -219},
    {.deed = Deed::FIRE, .x = 130, .y = -200},
    {.deed = Deed::WAIT, .message = "The bridge is down"},
    {.deed = Deed::GO, .x = 176, .y = -235},
    {.deed = Deed::BOARD, .number = 1303},
    {.deed = Deed::DRIVE, .x = 215, .y = -260},
    {.deed = Deed::DRIVE, .x = 190, .y = -320},
    {.deed = Deed::DRIVE, .x = 130, .y = -370},
    {.deed = Deed::DRIVE, .x = 60, .y = -385},
    {.deed = Deed::DRIVE, .number = 12, .x = 48, .y = -374},
    {.deed = Deed::LEAVE},
    {.deed = Deed::TAKE, .number = 3},
    {.deed = Deed::SHOOT, .number = 60},
    {.deed = Deed::SHOOT, .number = 61},
    {.deed = Deed::SHOOT, .number = 62},
    {.deed = Deed::SHOOT, .number = 63},
    {.deed = Deed::GO, .x = 46.5f, .y = -341.5f},   // more charges, and one to each gun
    {.deed = Deed::GO, .x = 46.5f, .y = -351},
    {.deed = Deed::TAKE, .number = 7},
    {.deed = Deed::GO, .x = 43.5f, .y = -349},
    {.deed = Deed::FIRE, .x = 42, .y = -350.8f},
    {.deed = Deed::GO, .x = 46.5f, .y = -341.5f},
    {.deed = Deed::GO, .x = 46.5f, .y = -351},
    {.deed = Deed::TAKE, .number = 7},
    {.deed = Deed::GO, .x = 51.5f, .y = -353},
    {.deed = Deed::FIRE, .x = 50, .y = -354.8f},
    {.deed = Deed::GO, .x = 46.5f, .y = -341.5f},
    {.deed = Deed::GO, .x = 46.5f, .y = -351},
    {.deed = Deed::TAKE, .number = 7},
    {.deed = Deed::GO, .x = 59.5f, .y = -349},
    {.deed = Deed::FIRE, .x = 58, .y = -350.8f},
    {.deed = Deed::TAKE, .number = 8},
    {.deed = Deed::GO, .x = 55, .y = -334},
    {.deed = Deed::FIRE, .x = 60, .y = -334},
};
// Takes the first way by value, so the tables themselves stay as they are and only the copy grows.
// It stands above its two uses below, which need it declared.
inline std::vector<WalkStep> operator+(std::vector<WalkStep> way, const std::vector<WalkStep>& on) {
    way.insert(way.end(), on.begin(), on.end());
    return way;
}
// 11 steps and 12 make 23. The parts must be defined above this line, since the tables are filled
// in that order when the program starts.
inline const std::vector<WalkStep> IRON = IRON_TO_THE_BRIDGE + IRON_BRIDGE_HELD;
// The same way to the bridge, but the rest goes on foot and in number 1303, where the other ending
// stays in the tank.
inline const std::vector<WalkStep> IRON_BY_WATER = IRON_TO_THE_BRIDGE + IRON_BRIDGE_BLOWN;
