// The debug pages of the mission scripts; their rows stand in pages.cpp.
#pragma once

void wac_TriggersPage();
void wac_ActionsPage();
void wac_DebugCommandsPage();
void wac_IfsPage();
void wac_GroupsPage();
void wac_ScriptPage();
