// The sounds that people and places make by themselves: steps, landings, changes of stance, the cry of who dies, and
// the loops of markers and static things. It watches the people, so it is the same whether this machine moved them or
// a message did. It changes nothing in the world.
// Safe without a device.
#pragma once

struct DCB;

void snd_ResetBodies();   // at mission start
void snd_TickBodies();    // after the people have moved

// Asks for the first loop of the object's item. Such objects take turns: this is called once in so many ticks.
void snd_LoopAmbience(DCB* object, int turnTicks);
