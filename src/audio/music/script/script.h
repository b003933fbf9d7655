// Music scripts: small programs for a stack machine that choose the music's segments. The game tells them its state
// through global words and events. One file is loaded and one of its scripts runs.
// A script is outside bytes: whatever it does wrong halts the music with one line in the log.
// Safe without a device.
// The game itself does not call Music_SetHostFunctions and Music_ScriptName.
#pragma once
#include <cstdint>
#include <span>
#include <string_view>

// What a script imports by name. It reads its arguments from the stack and leaves them there: top[0] is the last one
// pushed, top[-1] the one before.
struct MusicOperation {
    const char* name;
    int arguments;
    int32_t (*run)(const int32_t* top);
};
void Music_SetOperations(std::span<const MusicOperation> table);   // before the file is loaded
// For operations: the word at an address that the script gave.
int32_t Music_ReadWord(int32_t address);
void Music_WriteWord(int32_t address, int32_t value);

// What a script calls by number. One that is not there gives 0.
inline constexpr size_t MUSIC_HOST_FUNCTIONS = 32;
using MusicHostFunction = int32_t (*)();
void Music_SetHostFunctions(std::span<const MusicHostFunction> functions);

bool Music_LoadScript(std::string_view fileName);
const char* Music_ScriptName(int number);        // null beyond the last
bool Music_StartScript(std::string_view name);   // an unknown name starts the first
void Music_RunScript();                          // one step
void Music_FreeScript();
void Music_FreeScriptFile();

enum MusicEvent { MUSIC_EVENT_WON = 1, MUSIC_EVENT_LOST = 2 };
void Music_PostEvent(int event);   // 1 to 255; its handler runs at once

// The running script's global words. Without a script, or beyond its words: nothing, 0 and null.
void Music_SetVar(int number, int32_t value);
int32_t Music_GetVar(int number);
int32_t* Music_VarAddress(int number);

// For save games. A record that does not fit the running script is refused.
inline constexpr size_t MUSIC_STATE_BYTES = 144;
void Music_SaveState(std::span<uint8_t, MUSIC_STATE_BYTES> record);
bool Music_RestoreState(std::span<const uint8_t> record);
