// The dialogue manager: plays a mission's numbered dialogues line by line, with their subtitles.
// The sound layer loads it at mission start and gives it its two callbacks. The host's queue decides what is said when;
// each line that starts is also sent to the clients.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// How the next line is going to be played; the play callback may change it.
struct DialoguePlay {
    uint32_t pitch = 0;   // 16.16
    int direction = 0;
    int volume = 0;   // of its entry in the bank
};

// NAME.dbf, and its samples from the bank NAME.lwf or else NAME.pwf. 0 for a missing file, and with one line in the log
// for a damaged one: the mission is then without dialogue.
int dlgmgr_Load(std::string_view fileName);
void dlgmgr_SetTickRate(int ticksPerSecond);
void dlgmgr_SetPlayCallback(int (*callback)(DialoguePlay* play));   // 0 refuses the line
void dlgmgr_SetSubtitleCallback(void (*callback)(std::string_view text));

inline constexpr size_t DIALOGUES_WAITING_MOST = 16;
int dlgmgr_QueueByName(std::string_view name);   // 1: queued; 0: no such dialogue, or too many are waiting
void dlgmgr_Tick(bool frameDrawn);               // since the last tick. Once per tick while the game is not paused
bool dlgmgr_IsQueued(int number);                // waits or is being spoken
bool dlgmgr_HasFinished(int number);             // has been queued, and is no longer
// A client plays one line as the host's message says, in the voice of that character class if the bank has it so.
void dlgmgr_PlayLineFor(int voice, std::string_view name, int line);
void dlgmgr_StopCurrent(bool fade);   // fade: one step softer at each call, until it is silent

// For saved games: the names of all that were queued, and what of them is still to be said. A line that has begun
// counts as said, or who saves often would hear it again and again.
struct DialogueRest {
    std::string name;
    size_t line = 0;   // the first that is left
};
const std::vector<std::string>& dlgmgr_GetHistory();
std::vector<DialogueRest> dlgmgr_GetRest();
void dlgmgr_Restore(std::vector<std::string> history, const std::vector<DialogueRest>& rest);

void dlgmgr_ClearQueue();        // and the memory of what was said
void dlgmgr_FreeIdleSamples();   // of lines that are not being spoken
void dlgmgr_Free();
