#include "missions/events/dialogue.h"

// PENDING: the dialogue manager, all of it
int dlgmgr_Load(std::string_view) { return 0; }
void dlgmgr_SetTickRate(int) {}
void dlgmgr_SetPlayCallback(int (*)(DialoguePlay*)) {}
void dlgmgr_SetSubtitleCallback(void (*)(std::string_view)) {}
int dlgmgr_QueueByName(std::string_view) { return 0; }
void dlgmgr_ClearQueue() {}
void dlgmgr_FreeIdleSamples() {}
void dlgmgr_Free() {}
void dlgmgr_Tick(bool) {}
bool dlgmgr_IsQueued(int) { return false; }
bool dlgmgr_HasFinished(int) { return false; }
void dlgmgr_PlayLineFor(int, std::string_view, int) {}
void dlgmgr_StopCurrent(bool) {}
