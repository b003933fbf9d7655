// The program's own commands: menus, panels, chat, saving, leaving. inp_ExecuteCommand offers it every command.
#pragma once
#include <cstdint>

bool command_Run(int command, int value, int b, int c);   // true: it was one of them

// prompts.cpp
bool command_OpenPrompt(int command);   // likewise
bool command_OnKey(uint32_t event);     // answers the radio and the emote menu, and whether to leave
bool command_ReadsText();               // somebody types, so characters count and not only keys
void command_HoldForPlayer();           // who plays alone is in no hurry to answer, nor to come back
