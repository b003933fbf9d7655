// Streamed music: a bank of stereo segments on disk, and a script (script/script.h) that chooses the next segment
// whenever one has been read. Music_Pump keeps the mixer's two music channels fed. Main thread only.
//
// closed -> open (Music_OpenBank) -> playing (Music_Play, Music_Restart) -> open (Music_Halt) -> closed (Music_Stop)
// Safe without a device.
// The game itself does not call Music_SetFadeRate, Music_SetCallback, music_OpenSecond and music_FadeSecond.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct MusicSegment;

// Without sound output, or with a bad file, nothing plays. The volume begins at 255.
void Music_Play(std::string_view bankFile, std::string_view scriptFile, std::string_view scriptName);
int Music_OpenBank(std::string_view bankFile, std::string_view scriptFile);   // 1 or 0
void Music_Restart(std::string_view scriptName);

void Music_Pump();                           // once a frame
int Music_StreamStep();                      // one block, or one step of the script; 1: the queue is full
void Music_SelectSegment(uint32_t number);   // beyond the last: the first
void Music_ChangeSegment(uint32_t number);   // also makes it known
// For missions: this segment comes next, and then the script goes on. 0: there is no such one; 1 also without music.
int music_JumpToEntry(uint32_t number);

int Music_Halt();   // 1: something played
void Music_Stop();

// All 0 to 255. The fade level moves to its target over the next segment, and scales the volume.
void Music_SetVolume(int volume);
void Music_SetFadeLevel(int level);   // and the target
void Music_SetFadeTarget(int level);
void Music_SetFadeRate(int rate);   // the volume falls by so much with each block; bit 15 or 0: it stays

enum MusicHook { MUSIC_HOOK_SEGMENT = 1, MUSIC_HOOK_ECHO, MUSIC_HOOK_PLAY, MUSIC_HOOK_STOP, MUSIC_HOOK_PUMP };
// A hook gets what concerns it. The last three take the place of the streamer's own steps.
struct MusicHookCall {
    int32_t value = 0;   // the segment's number, or what the script echoes
    const MusicSegment* segment = nullptr;
    std::string_view bank_file, script_file, script_name;
};
using MusicCallback = void (*)(const MusicHookCall& call);
void Music_SetCallback(int hook, MusicCallback callback);   // MusicHook; null removes it

// The second streamer plays single segments of a bank in place of the script's music, on the same channels. While it
// is open music_JumpToEntry chooses them; the next start or stop of the music closes it.
bool music_OpenSecond(std::string_view bankFile, int volume);
bool music_IsSecondOpen();
bool music_SelectInSecond(uint32_t number);   // false: there is no such segment
void music_FadeSecond(int32_t target);        // 16.16, up to 1.0; reached over the segment that is chosen next
void music_PumpSecond();                      // once a frame
void music_CloseSecond();

// For the debug page
bool Music_IsSilent();          // nothing plays, or at volume 0
uint32_t Music_GetSegment();    // the one that is being read; what is heard lags by up to 1.3 s
std::string Music_GetTitle();   // its name
int32_t Music_GetEcho();        // what the script told last
