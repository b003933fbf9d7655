// The channel table, which channels.cpp writes and mixer.cpp plays. Only under the AudioLock.
#pragma once
#include "audio/mixer/channels.h"
#include "audio/mixer/lanes.h"

extern const AudioSample* const aud_SilentSample;

struct ChannelPlay {
    AudioChannelRequest request{aud_SilentSample};
    uint32_t generation = 0;   // of its handle
};

// The next frames of a sound that was cut off. They fade: otherwise one would hear a click.
struct CutSound {
    static constexpr int FRAMES = 256;
    int16_t values[FRAMES] = {};
    Lanes gains;
    int next = FRAMES;   // FRAMES: it has faded
};

struct Channel {
    ChannelPlay live, fallback;
    ChannelPlay queue[CHANNEL_QUEUE_SLOTS];
    int read = 0, write = 0;   // equal: the queue is empty

    // What the mixer makes of the live request.
    int32_t position = -1;   // in 1/512 frames, counted back from the end of the sample; -1 ends it at once
    int32_t step = 1;        // for each frame of output
    Lanes gains, sends;
    CutSound cut;

    bool IsSilent() const { return live.request.sample == aud_SilentSample; }
    bool IsIdle() const { return IsSilent() && read == write; }
};
Channel& aud_ChannelAt(int channel);

void mix_UpdateChannelGains(int channel);   // gains and step from the live request; the position stays
void mix_BindChannelSample(int channel);    // the same, and back to the sample's start
void mix_NextQueued(int channel);           // the live sample has ended
void mix_FadeCutSound(int channel);         // something else is about to take the place of the live sample
