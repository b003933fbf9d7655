// A mission's sound from start to end: owns the six banks, and holds what the game loop calls, in its order.
// Banks load without a sound device too, because weapons and items point at their sets; samples load when needed.
// Safe without a device.
// The game itself does not call snd_FreeIdleSamples, and starts no pass of snd_WarmUp.
#pragma once
#include <string>
#include <string_view>

struct AudioSample;

inline constexpr int MISSION_BANKS = 6;   // searched in this order

// Mission start.
void snd_LoadBanks();                                     // those that are loaded stay
void snd_LoadBank(std::string_view fileName, int slot);   // a missing file leaves the slot empty
void snd_BeginMission();
void snd_LoadMissionDialogue();   // once the mission's header is read, which may name the file
void snd_PreloadWeaponSounds();   // so that the first shot does not wait for a file
void snd_StartMissionMusic();

void snd_TickMemory();    // frees old samples when the heap is nearly full
void snd_UpdateFrame();   // listener, loops and music

void snd_StopAll();        // silences the channels; loops that are still asked for start again
void snd_StopWorld();      // the same for all but music and the cry of the player who has just died
void snd_Reset();          // restart: nothing sounds on, the banks stay
void snd_ClearMission();   // mission end
void snd_UnloadBanks();

void snd_FlushBanks();               // frees all samples
void snd_ExpireBanks(int seconds);   // those of sets that were not played for so long
void snd_FreeIdleSamples();          // those that no channel plays

// What banks and radio load their samples with. A file that fails is reported once in a mission.
AudioSample* snd_LoadSample(std::string_view fileName);

// Plays every set of the banks, one in six ticks, to bring the samples into memory.
enum WarmUpMode { WARM_UP_END = 0, WARM_UP_START = 1, WARM_UP_STEP = 2 };
void snd_WarmUp(int mode);

// The running expansion's, or the game's own.
enum MusicUse { MUSIC_FOR_MENUS, MUSIC_FOR_MISSIONS };
struct MusicFiles {
    std::string bank, script;
};
MusicFiles snd_GetMusicFiles(MusicUse use);
