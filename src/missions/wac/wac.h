// WAC, the mission script language. The host compiles "game.wac", "server.wac" and the mission's own script at mission
// start, and runs the program about once a second. Clients only carry out the keywords that the host sends them.
//
// wac_InitGroups by the mission's loader, wac_LoadScripts once the objects exist, then wac_UpdateGroups and wac_Tick
// from the server's tick, wac_Reset at the mission's end. What a script can say: "help.wac", which the console's
// "wac Help" writes.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/fixed.h"
#include "world/objects/dcb/dcb.h"
#include <span>
#include <string>
#include <string_view>

struct ScriptMessage;

// --- Mission start and end

void wac_InitGroups();                                                      // forgets the last mission's scripts, too
void wac_AddGroup(std::string_view name, std::span<const uint16_t> ssns);   // one that the mission file declares
void wac_LoadScripts();   // also runs the program once; a faulty script is one line in the log
void wac_Reset();

// --- Every server tick

void wac_UpdateGroups();
void wac_Tick();

// --- What others ask of scripts

int32_t* wac_GetVariable(int number);             // V0 to V255, which mission events share; null outside
DcbHandle wac_FindObjectBySsn(int ssn);           // people, moving, static, markers; DCB_NONE: there is none
void wac_ShowMessage(std::string_view text);      // in the system message log
void wac_ConsoleCommand(std::string_view line);   // compiled and run at once; the chat log tells the result
void wac_SetPaused(bool paused);                  // for authors; the next mission start goes on
bool wac_ToggleCheat(std::string_view name);      // false: no script has declared this cheat word, or no host
void wac_ExecRemote(const ScriptMessage& message);
// For "squadevent": a player has called something on the radio. `key` is its number, `object` who called, `who` their
// slot. Scripts see it for so many runs; four are kept.
void wac_RecordSquadEvent(int32_t key, int32_t object, int32_t who, int32_t life);

// The state of the scripts in a saved game. The program itself is compiled anew.
inline constexpr size_t WAC_STATE_SIZE = 14508;
void wac_SaveState(ByteWriter* save);
bool wac_LoadState(ByteReader* save);   // false: cut off, and nothing has changed

// The first error of the last compilation, with its file and line; empty when there was none.
const std::string& wac_GetError();

// --- Keywords that mission events and the airlift use as well. Null, a free record: false.

bool wac_IsOn(const DCB* a, const DCB* b);                       // "SSNonSSN": a rides on b
bool wac_IsNear(const DCB* a, const DCB* b, Fixed distance);     // "SSNnearSSN"
bool wac_HasSight(const DCB* a, const DCB* b, Fixed distance);   // "SSNlosSSN"
bool wac_Sees(const DCB* a, const DCB* b, Fixed distance);       // "SSNseesSSN": and looks there
// The local player is ...
bool wac_AmAttached(const DCB* object);   // "meattached": in a seat of it
bool wac_AmRiding(const DCB* object);     // "meride": stands on it
bool wac_AmDriving(const DCB* object);    // "medrive"
bool wac_AmOnGun(const DCB* object);      // "meongun"

bool wac_Use(DCB* person);   // "ssnuse": they take a seat in what they were told to follow
// "SSNwave": a sound file as speech over the radio, heard up to `range` from the speaker.
bool wac_Speak(DCB* speaker, std::string_view fileName, Fixed range);
