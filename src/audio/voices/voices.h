// Voices: a soldier's lines in his own voice, the mission's dialogue, and cooldowns that keep a remark from being
// made too often.
// Safe without a device.
#pragma once
#include <cstdint>
#include <string_view>

struct DCB;
struct DialoguePlay;
struct SndTrigSet;

enum VoiceLine {
    VOICE_DEATH,
    VOICE_MEDIC_REQUEST,
    VOICE_SURFACE_BREATH,
    VOICE_SURFACE_GASP,
    VOICE_WATER_GAG,
    VOICE_DEATH_K,
    VOICE_RECRUIT_ACCEPT,
    VOICE_RECRUIT,
    VOICE_TANK_COMMAND,
    VOICE_LINES
};

const char* snd_VoiceSetName(const DCB* character);              // "BM1" for none
SndTrigSet* snd_FindVoiceLine(const DCB* character, int line);   // VoiceLine; the caller plays it

int snd_PlayDialogue(int number);   // not 0: it was queued
// The dialogue manager's callbacks.
int snd_DialogueHook(DialoguePlay* play);
void snd_SubtitleHook(std::string_view text);

// 1: the remark may be made, and not again for so many ticks. 0: its key is cooling or 0, or 32 others are cooling.
int snd_StartCooldown(uint32_t key, int ticks);
void snd_TickCooldowns();
