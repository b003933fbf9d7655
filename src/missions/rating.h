// The fast-play bonus of the end screen.
#pragma once

// `points` are those of the mission statistics, `ticks` is how long the loaded mission was played.
int mission_ComputeRating(int points, int ticks);
