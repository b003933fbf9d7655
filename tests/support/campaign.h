// How the missions of the campaign are won: for the tests that play them to their ends, and for benchmarks.
#pragma once
#include "support/walkthrough.h"

extern const std::vector<WalkStep> FIRST_LIGHT, LIGHTS_OUT, WAY_HOME;   // tarn1.bms to tarn3.bms
