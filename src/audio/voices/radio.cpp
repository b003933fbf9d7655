#include "audio/voices/radio.h"
#include "audio/banks/sample.h"
#include "audio/banks/sets.h"
#include "audio/game/listener.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "audio/mixer/mixer.h"
#include "audio/music/music.h"
#include "core/files/files.h"
#include "game/role.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <cstdlib>

RadioState radio_State;

static constexpr Fixed OWN_RANGE = 100 * FIXED_ONE;

struct Heard {
    int direction, volume;
};

static Heard HearSpeaker() {
    const RadioState& radio = radio_State;
    Fixed distance = 0;
    int direction = DIRECTION_AHEAD;
    if (radio.speaker != player_Local) {
        FixedVec place = radio.speaker->pose.position, offset = place - snd_Listener.position;
        distance = snd_DistanceTo(place);
        if (std::abs(int64_t{offset.x}) + std::abs(int64_t{offset.y}) >= FIXED_ONE / 4)
            direction = static_cast<int>(static_cast<uint32_t>(snd_BearingTo(place)) >> 24);
    }
    return {direction,
            sndtrig_GainVolume(sndtrig_DistanceGain(distance, radio.range, radio.volume, snd_GetDialogueVolume()))};
}

static bool VoicePlays() { return aud_IsHandleValid(radio_State.handle); }

static void Begin(DCB* speaker, DCB* addressee) {
    radio_Reset();
    radio_State.speaker = speaker;
    radio_State.addressee = addressee;
}

static void Start(AudioSample* sample) {
    RadioState& radio = radio_State;
    if (!sample || !radio.speaker || !snd_IsRunning()) return;
    if (radio.speaker == player_Local) radio.range = OWN_RANGE;
    Heard heard = HearSpeaker();
    radio.handle =
        aud_PlayOnChannel(CHANNEL_RADIO, sample, heard.direction, heard.volume, 0, radio.pitch, /*key=*/nullptr);
}

int radio_PlaySet(SndTrigSet* set, DCB* speaker) {
    if (!snd_IsRunning() || !set || !speaker) return 0;
    if (VoicePlays()) {
        snd_Play3D(set, speaker->pose.position, speaker);
        return 0;
    }
    Begin(speaker, speaker);
    Start(sndtrig_PickEntry(set, &radio_State.pitch, &radio_State.volume, &radio_State.range));
    return 1;
}

int radio_PlayFile(SndTrigSet* set, DCB* addressee) {
    if (!snd_IsRunning() || !set || !player_Local || VoicePlays()) return 0;
    Begin(player_Local, addressee);
    const SndTrigEntry* entry = sndtrig_PickSample(set, &radio_State.volume, &radio_State.range);
    if (entry && entry->file_name) radio_State.own_sample = snd_LoadSample(file_SetExtension(entry->file_name, "wav"));
    Start(radio_State.own_sample);
    return 1;
}

const AudioSample* radio_PlayOwnFile(std::string_view fileName, DCB* speaker, DCB* addressee, Fixed range) {
    Begin(speaker, addressee);
    radio_State.own_sample = snd_LoadSample(fileName);
    radio_State.volume = (snd_GetDialogueVolume() * 210 + 128) / 256;
    radio_State.range = range;
    Start(radio_State.own_sample);
    return radio_State.own_sample;
}

float radio_GetLoudness(const DCB* person) {
    constexpr float LOUD = 350;   // of the mixer's levels
    bool speaks = person && radio_State.speaker == person;
    return speaks ? std::min(static_cast<float>(mix_GetSmoothVoiceLevel()) / LOUD, 1.0f) : 0;
}

void radio_Update() {
    music_PumpSecond();
    const RadioState& radio = radio_State;
    if (!radio.handle) return;
    bool speakerGone = !radio.speaker || !radio.speaker->item || (radio.speaker->flags & DCB_DEAD);
    if (speakerGone || !VoicePlays()) return radio_Reset();
    Heard heard = HearSpeaker();
    aud_SetHandleParams(radio.handle, heard.direction, heard.volume, 0, radio.pitch);
}

void radio_Reset() {
    aud_StopHandle(radio_State.handle);
    aud_FreeSample(radio_State.own_sample);
    radio_State = {};
}
