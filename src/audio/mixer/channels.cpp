#include "audio/mixer/channels.h"
#include "audio/banks/sample.h"
#include "audio/mixer/table.h"
#include "core/log/assert.h"
#include <mutex>

static constexpr int HANDLE_CHANNEL_BITS = 6;
static constexpr uint32_t GENERATIONS = (1u << (32 - HANDLE_CHANNEL_BITS)) - 1;
static constexpr uint32_t FALLBACK_PITCH = 256, STOP_PITCH = 4096;

static constexpr struct {
    AudioSample header{.frames = 10, .rate_step = 0x400, .bytes_per_sample = 1, .shift = 8};
    uint8_t data[10 + SAMPLE_GUARD_BYTES] = {};
} SILENCE;
const AudioSample* const aud_SilentSample = &SILENCE.header;

static Channel channels[AUDIO_CHANNELS];
static std::recursive_mutex channelMutex;
static thread_local int locksHeld;
static uint32_t lastGeneration;

AudioLock::AudioLock() {
    channelMutex.lock();
    ++locksHeld;
}
AudioLock::~AudioLock() {
    --locksHeld;
    channelMutex.unlock();
}

static bool IsChannel(int channel) { return channel >= 0 && channel < AUDIO_CHANNELS; }

Channel& aud_ChannelAt(int channel) {
    ASSERT(locksHeld > 0);
    ASSERT(IsChannel(channel));
    return channels[channel];
}
static bool IsSample(const AudioSample* sample) { return sample && sample->magic == SAMPLE_MAGIC && sample->frames; }
static int ChannelOf(AudioHandle handle) { return handle & ((1 << HANDLE_CHANNEL_BITS) - 1); }

static AudioHandle LiveHandle(int channel) {
    return aud_ChannelAt(channel).live.generation << HANDLE_CHANNEL_BITS | static_cast<uint32_t>(channel);
}

static ChannelPlay NewPlay(const AudioChannelRequest& request) {
    lastGeneration = lastGeneration % GENERATIONS + 1;
    return {request, lastGeneration};
}

static void SetParams(AudioChannelRequest* request, int direction, int volume, uint32_t pitch) {
    request->pitch = pitch;
    request->direction = static_cast<uint8_t>(direction);
    request->volume = request->low_volume = static_cast<uint8_t>(std::clamp(volume, 0, 255));
    for (uint8_t& send : request->sends) send = request->volume;
}

static AudioChannelRequest Request(const AudioSample* sample, int direction, int volume, uint32_t pitch, AudioKey key) {
    AudioChannelRequest request{.sample = sample, .key = key};
    SetParams(&request, direction, volume, pitch);
    return request;
}

static int Loudness(const AudioChannelRequest& request) {
    int sum = request.volume + request.low_volume;
    for (uint8_t send : request.sends) sum += send;
    return sum;
}

AudioHandle aud_PlaySound(const AudioSample* sample, int direction, int volume, int, uint32_t pitch, AudioKey key) {
    AudioChannelRequest request = Request(sample, direction, volume, pitch, key);
    AudioLock lock;
    int softest = -1, below = 2 * Loudness(request);
    for (int channel = CHANNEL_FIRST_POOL; channel < AUDIO_CHANNELS; ++channel) {
        const AudioChannelRequest& live = aud_ChannelAt(channel).live.request;
        bool same = key && live.key == key && live.sample == sample;
        int loudness = same ? 0 : Loudness(live);
        if (loudness >= below) continue;
        below = loudness;
        softest = channel;
    }
    return aud_StartChannel(softest, request);
}

AudioHandle aud_PlayOnChannel(int channel, const AudioSample* sample, int direction, int volume, int, uint32_t pitch,
                              AudioKey key) {
    return aud_StartChannel(channel, Request(sample, direction, volume, pitch, key));
}

AudioHandle aud_PlayOnChannelNow(int channel, const AudioSample* sample, int direction, int volume, int, uint32_t pitch,
                                 AudioKey key) {
    return aud_StartChannelNow(channel, Request(sample, direction, volume, pitch, key));
}

// The request is live at once, for handles and counts. The mixer binds it at its next frame, when it finds the
// position at the end.
AudioHandle aud_StartChannelNow(int channel, const AudioChannelRequest& request) {
    if (!IsChannel(channel) || !IsSample(request.sample)) return 0;
    AudioLock lock;
    Channel& c = aud_ChannelAt(channel);
    mix_FadeCutSound(channel);
    c.live = c.fallback = NewPlay(request);
    c.read = c.write = 0;
    c.position = -1;
    return LiveHandle(channel);
}

AudioHandle aud_StartChannel(int channel, const AudioChannelRequest& request) {
    AudioLock lock;
    AudioHandle handle = aud_StartChannelNow(channel, request);
    if (!handle) return 0;
    Channel& c = aud_ChannelAt(channel);
    c.queue[c.write++] = c.live;
    c.fallback = {{aud_SilentSample, FALLBACK_PITCH}};
    return handle;
}

AudioHandle aud_QueueOnChannel(int channel, const AudioChannelRequest& request) {
    if (!IsChannel(channel) || !IsSample(request.sample)) return 0;
    AudioLock lock;
    Channel& c = aud_ChannelAt(channel);
    c.queue[c.write] = NewPlay(request);
    c.write = (c.write + 1) % CHANNEL_QUEUE_SLOTS;
    ASSERT(c.write != c.read);   // more than can wait would make the queue empty
    if (c.IsSilent()) c.position = -1;
    return 0;
}

AudioHandle aud_UpdateChannel(int channel, const AudioChannelRequest& request) {
    if (!IsChannel(channel) || !IsSample(request.sample)) return 0;
    AudioLock lock;
    Channel& c = aud_ChannelAt(channel);
    const AudioSample* playing = c.live.request.sample;   // the position counts in this one
    c.live.request = request;
    c.live.request.sample = playing;
    if (c.fallback.request.sample != aud_SilentSample) c.fallback = c.live;
    bool notBoundYet = c.read != c.write && c.queue[c.read].generation == c.live.generation;
    if (notBoundYet) c.queue[c.read] = c.live;
    mix_UpdateChannelGains(channel);
    return LiveHandle(channel);
}

AudioHandle aud_SetHandleParams(AudioHandle handle, int direction, int volume, int, uint32_t pitch) {
    AudioLock lock;
    if (!aud_IsHandleValid(handle)) return 0;
    AudioChannelRequest request = aud_ChannelAt(ChannelOf(handle)).live.request;
    SetParams(&request, direction, volume, pitch);
    return aud_UpdateChannel(ChannelOf(handle), request);
}

AudioHandle aud_IsHandleValid(AudioHandle handle) {
    int channel = ChannelOf(handle);
    if (!IsChannel(channel)) return 0;
    AudioLock lock;
    return LiveHandle(channel) == handle && !aud_ChannelAt(channel).IsSilent() ? handle : 0;
}

AudioChannelRequest aud_GetLiveRequest(int channel) {
    AudioLock lock;
    if (!IsChannel(channel) || aud_ChannelAt(channel).IsSilent()) return {};
    return aud_ChannelAt(channel).live.request;
}

int aud_CountQueued(int channel) {
    if (!IsChannel(channel)) return 0;
    AudioLock lock;
    return (aud_ChannelAt(channel).write - aud_ChannelAt(channel).read) & (CHANNEL_QUEUE_SLOTS - 1);
}

int aud_CountSampleUses(const AudioSample* sample) {
    AudioLock lock;
    int uses = 0;
    for (const Channel& c : channels) uses += c.live.request.sample == sample;
    return uses;
}

void aud_StopChannel(int channel) {
    aud_PlayOnChannel(channel, aud_SilentSample, 0, 0, 0, STOP_PITCH, /*key=*/nullptr);
}

AudioHandle aud_StopHandle(AudioHandle handle) {
    AudioLock lock;
    if (!aud_IsHandleValid(handle)) return 0;
    aud_StopChannel(ChannelOf(handle));
    return handle;
}

static bool Needs(const Channel& c, const AudioSample* sample) {
    for (int i = c.read; i != c.write; i = (i + 1) % CHANNEL_QUEUE_SLOTS)
        if (c.queue[i].request.sample == sample) return true;
    return c.live.request.sample == sample || c.fallback.request.sample == sample;
}

void aud_StopSample(const AudioSample* sample) {
    AudioLock lock;
    for (int channel = 0; channel < AUDIO_CHANNELS; ++channel)
        if (Needs(aud_ChannelAt(channel), sample)) aud_StopChannel(channel);
}

void aud_StopAll() {
    AudioLock lock;
    for (int channel = 0; channel < AUDIO_CHANNELS; ++channel) aud_StopChannel(channel);
}
