// Rounds in flight: each tick moves them and finds what they hit.
#pragma once

void rounds_UpdateAll();   // once per world tick
