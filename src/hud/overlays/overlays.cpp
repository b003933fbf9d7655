#include "hud/overlays/overlays.h"
#include "hud/debug/dbginfo.h"
#include "hud/overlays/radio.h"

// PENDING: all of these
void overlay_PostSystemMessage(std::string_view, int, std::string_view) {}
void overlay_AnnounceDirective(int, bool, bool, int) {}
void overlay_SetFailureText(std::string_view) {}
int overlay_GetZoneDepth(const DCB*) { return 0; }
const char* overlay_GetWinConditionText(int) { return ""; }
std::string overlay_GetMessageSoundName(int, int, const DCB*) { return {}; }
const char* overlay_GetMacroText(std::string_view, const char* otherwise) { return otherwise; }
const RadioMessage* overlay_FindRadioMessage(int, const DCB*) { return nullptr; }
void dbginfo_Print(int, int, std::string_view, uint32_t) {}
