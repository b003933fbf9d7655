// What the host decides about single objects, on a client.
#pragma once
#include <cstdint>

// It has died or was destroyed. The value is a person's animation, or the part that a tree has lost.
void obj_ApplyNetEvent(uint16_t object, int value, int argument);
