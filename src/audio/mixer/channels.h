// The 26 channels and their play requests: how the game starts, changes, queues and stops what the mixer plays.
// The game's thread calls these, the device's thread mixes; every operation holds the one lock that a render holds.
//
// A channel has a live request, a queue and a fallback. When the live sample ends the mixer takes the next of the
// queue, or else the fallback: silence after a one-shot sound, the sound itself for a repeating one.
// Safe without a device.
#pragma once
#include <cstdint>

struct AudioSample;

enum AudioChannel {
    CHANNEL_RADIO = 0,
    CHANNEL_MUSIC_LEFT = 1,
    CHANNEL_MUSIC_RIGHT = 2,
    CHANNEL_DIALOGUE = 3,
    CHANNEL_FIRST_LOOP = 4,
    CHANNEL_FIRST_POOL = 12,
    AUDIO_CHANNELS = 26
};
inline constexpr int CHANNEL_QUEUE_SLOTS = 16;   // one fewer can wait
inline constexpr int EFFECT_SENDS = 4;

inline constexpr uint32_t PITCH_UNCHANGED = 0x10000;
enum AudioDirection { DIRECTION_AHEAD = 0, DIRECTION_LEFT = 64, DIRECTION_BEHIND = 128, DIRECTION_RIGHT = 192 };

// The channel in the low six bits, the play's generation above them. Valid while that play lasts; never 0.
using AudioHandle = uint32_t;
// A caller's tag, to find a sound again; the sound layer's is the owner. Only compared here.
using AudioKey = const void*;

struct AudioChannelRequest {
    const AudioSample* sample = nullptr;
    uint32_t pitch = PITCH_UNCHANGED;
    AudioKey key = nullptr;
    uint8_t volume = 0;       // squared by the mixer: 128 is 12 dB below 255
    uint8_t low_volume = 0;   // of the low-frequency lane
    uint8_t direction = DIRECTION_AHEAD;
    uint8_t spread = 0;   // width round the direction
    uint8_t omni = 0;     // share that comes from no direction
    uint8_t sends[EFFECT_SENDS] = {};
};

// Keeps the mixer out while several operations must count as one; it can be held twice. Never read a file, free a
// sample or close the device while holding it.
class AudioLock {
public:
    AudioLock();
    ~AudioLock();
    AudioLock(const AudioLock&) = delete;
    AudioLock& operator=(const AudioLock&) = delete;
};

// All give 0 and change nothing for a null or unmarked sample, a channel that there is not, or a stale handle.
// `spread` is accepted and not used.

// On the pool channel that is softest, if it is not twice as loud as the new sound; the same sample with the same key
// counts as silence.
AudioHandle aud_PlaySound(const AudioSample* sample, int direction, int volume, int spread, uint32_t pitch,
                          AudioKey key);
AudioHandle aud_PlayOnChannel(int channel, const AudioSample* sample, int direction, int volume, int spread,
                              uint32_t pitch, AudioKey key);
AudioHandle aud_PlayOnChannelNow(int channel, const AudioSample* sample, int direction, int volume, int spread,
                                 uint32_t pitch, AudioKey key);   // it repeats

AudioHandle aud_StartChannel(int channel, const AudioChannelRequest& request);
AudioHandle aud_StartChannelNow(int channel, const AudioChannelRequest& request);   // it repeats
AudioHandle aud_QueueOnChannel(int channel, const AudioChannelRequest& request);    // always 0
AudioHandle aud_UpdateChannel(int channel, const AudioChannelRequest& request);     // the sample plays on as it is

AudioHandle aud_SetHandleParams(AudioHandle handle, int direction, int volume, int spread, uint32_t pitch);
AudioHandle aud_IsHandleValid(AudioHandle handle);
AudioChannelRequest aud_GetLiveRequest(int channel);   // its sample is null while the channel is silent
int aud_CountQueued(int channel);
int aud_CountSampleUses(const AudioSample* sample);   // as the live one

void aud_StopChannel(int channel);
AudioHandle aud_StopHandle(AudioHandle handle);
void aud_StopSample(const AudioSample* sample);   // every channel that plays it or is going to
void aud_StopAll();
