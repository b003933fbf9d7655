#include "audio/voices/voices.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "audio/mixer/channels.h"
#include "core/log/assert.h"
#include "core/text/format.h"
#include "game/text/messages.h"
#include "missions/events/dialogue.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>

// By a person's voice type.
static constexpr const char* VOICE_SETS[] = {"BM1", "BM1", "BM2", "BM3", "BM4", "BM5",
                                             "BM6", "BF1", "BF2", "BM6", "RM2", "RF1"};

static constexpr const char* LINE_NAMES[VOICE_LINES] = {"DEATH",          "MEDIC_REQUEST", "SURFACE_BREATH",
                                                        "SURFACE_GASP",   "WATER_GAG",     "DEATH_K",
                                                        "RECRUIT_ACCEPT", "RECRUIT",       "TANK_COMAND"};

static struct Cooldown {
    uint32_t key = 0;   // 0: free
    int ticks = 0;
} cooldowns[32];

const char* snd_VoiceSetName(const DCB* character) {
    const PersonDcb* person = dcb_AsPerson(character);
    return VOICE_SETS[person && person->voice < std::size(VOICE_SETS) ? person->voice : 1];
}

SndTrigSet* snd_FindVoiceLine(const DCB* character, int line) {
    ASSERT(line >= 0 && line < VOICE_LINES);
    if (line < 0 || line >= VOICE_LINES) return nullptr;
    return snd_FindSound(text_Format("%s_%s", snd_VoiceSetName(character), LINE_NAMES[line]));
}

int snd_PlayDialogue(int number) { return number ? dlgmgr_QueueByName(text_Format("dlg%03i", number)) : 0; }

int snd_DialogueHook(DialoguePlay* play) {
    int setting = snd_GetDialogueVolume();
    if (setting == 0) return 0;
    *play = {PITCH_UNCHANGED, DIRECTION_AHEAD, (play->volume ? play->volume : 255) * setting / 256};
    return 1;
}

void snd_SubtitleHook(std::string_view text) {
    if (!text.empty()) hud_AddSystemMessage(text, -1, LOG_TICKS);
}

int snd_StartCooldown(uint32_t key, int ticks) {
    auto find = [](uint32_t wanted) { return std::ranges::find(cooldowns, wanted, &Cooldown::key); };
    if (key == 0 || find(key) != std::end(cooldowns) || find(0) == std::end(cooldowns)) return 0;
    *find(0) = {key, ticks};
    return 1;
}

void snd_TickCooldowns() {
    for (Cooldown& cooldown : cooldowns)
        if (cooldown.key && --cooldown.ticks <= 0) cooldown = {};
    snd_WarmUp(WARM_UP_STEP);
}
