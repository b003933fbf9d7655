// The dialogue manager: plays a mission's numbered dialogues line by line, with their subtitles.
// The sound layer loads it at mission start and gives it its two callbacks.
#pragma once
#include <cstdint>
#include <string_view>

// How the next line is going to be played; the play callback may change it.
struct DialoguePlay {
    uint32_t pitch = 0;   // 16.16
    int direction = 0;
    int volume = 0;   // of its entry in the bank
};

int dlgmgr_Load(std::string_view fileName);   // 1 or 0
void dlgmgr_SetTickRate(int ticksPerSecond);
void dlgmgr_SetPlayCallback(int (*callback)(DialoguePlay* play));   // 0 refuses the line
void dlgmgr_SetSubtitleCallback(void (*callback)(std::string_view text));
int dlgmgr_QueueByName(std::string_view name);   // 1: queued
void dlgmgr_ClearQueue();
void dlgmgr_FreeIdleSamples();
void dlgmgr_Free();
