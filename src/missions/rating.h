// The fast-play bonus of the end screen.
// The game itself does not call mission_ComputeRating.
#pragma once

// `points` is the sum of the mission statistics' totals: objectives, and enemy, team and friendly units. `ticks` is how
// long the loaded mission was played.
int mission_ComputeRating(int points, int ticks);
