// How the missions of the campaign are won: for the tests that play them to their ends, and for benchmarks.
// Defined here, so that they are there before the tables of a test that copies them.
#pragma once
#include "support/missions/walkthrough.h"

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
    {.deed = Deed::GO, .x = 187, .y = -60, .seconds = 120},
    {.deed = Deed::WAIT, .message = "He is aboard", .seconds = 300},
    {.deed = Deed::OVER, .x = 210, .y = -122, .seconds = 90},
};
