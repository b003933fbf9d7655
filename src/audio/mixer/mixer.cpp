#include "audio/mixer/mixer.h"
#include "audio/banks/sample.h"
#include "audio/mixer/reverb.h"
#include "audio/mixer/speakers.h"
#include "audio/mixer/table.h"
#include <atomic>
#include <initializer_list>

namespace {

constexpr int POSITION_BITS = 9;   // a position counts 1/512 frames
constexpr int32_t ONE_FRAME = 1 << POSITION_BITS;
constexpr uint32_t STEP_MOST = 1 << 24;                        // keeps the longest sample's position within 32 bits
constexpr int BATCH = 256;                                     // frames that are mixed a channel at a time
constexpr uint32_t AVERAGED = 256;                             // frames of the moving average, and of the rear delay
constexpr uint32_t VOICE_PERIOD = 1024, PEAK_PERIOD = 16384;   // frames

// Splits lanes into their low band, the mean of the last 256 frames, and the rest of the frame in the middle of them.
struct BandSplit {
    Lanes ring[AVERAGED];
    int32_t sum[LANES] = {};
    Lanes low;
    Lanes peak;

    Lanes High(const Lanes& in, uint32_t frame) {
        Lanes leaving = ring[frame % AVERAGED], mean, greatest = peak;
        for (int i = 0; i < LANES; ++i) {
            sum[i] += in[i] - leaving[i];
            mean[i] = static_cast<int16_t>((sum[i] + 128) >> 8);
            greatest[i] = std::max(greatest[i], static_cast<int16_t>(mean[i] ^ mean[i] >> 15));
        }
        ring[frame % AVERAGED] = in;
        low = mean;
        peak = greatest;
        return ring[(frame + AVERAGED / 2) % AVERAGED] - mean;
    }
};

struct Mixer {
    uint32_t rate_factor = 0x10000;   // 44,100 Hz as a multiple of the output rate, 16.16
    int outputs = 0;
    uint32_t frame = 0;
    BandSplit speakers, sends;
    Lanes rear[AVERAGED];   // the high bands of earlier frames, for two outputs
    int32_t voice_follower = 0;
    ReverbPreset reverb;   // latched; no stage applies it
    AudioKey listener = nullptr;
    int hush = 0;   // 0 to HUSH_FULL: how far all else has made way for speech
} mixer;

std::atomic<int> voiceLevel, smoothVoiceLevel, lanePeaks[PEAK_LANES];

// What the channels add up to, before the band split.
struct Batch {
    Lanes speakers[BATCH], sends[BATCH];
    int16_t voice[BATCH] = {};   // the radio channel, before its gains
};

// --- Gains

int16_t Fraction(int byte) { return static_cast<int16_t>(byte * 257 / 2); }   // 255 is just below 1.0

int16_t VolumeCurve(int byte) { return static_cast<int16_t>(2 * (Fraction(byte) * Fraction(byte) >> 16)); }

Lanes Twice(const Lanes& lanes) { return lanes + lanes; }

Lanes Panned(int channel, const AudioChannelRequest& r) {
    const PanTable& pan = aud_PanTable;
    if (channel == CHANNEL_MUSIC_LEFT) return pan.music_left;
    if (channel == CHANNEL_MUSIC_RIGHT) return pan.music_right;
    Lanes directed =
        pan.rows[r.direction] + pan.rows[(r.direction + r.spread) & 255] + pan.rows[(r.direction - r.spread) & 255];
    return Twice(directed * lanes_All(Fraction(255 - r.omni)) + pan.omni * lanes_All(Fraction(r.omni)));
}

int32_t StepOf(const AudioChannelRequest& r) {
    auto speed = static_cast<uint32_t>(uint64_t{r.pitch} * mixer.rate_factor >> 16);
    auto step = static_cast<uint32_t>((uint64_t{speed} * r.sample->rate_step + (1 << 22)) >> 23);
    return static_cast<int32_t>(std::clamp(step, 1u, STEP_MOST));
}

// --- Speech goes first

constexpr int HUSH_FULL = 1 << 15;
constexpr int HUSH_RISE = 12, HUSH_FALL = 3;                                               // a frame
constexpr int HUSH_OTHERS = HUSH_FULL / 2, HUSH_OWN = static_cast<int>(0.3 * HUSH_FULL);   // what they lose: 6 dB, 3 dB

bool IsSpeech(int channel) { return channel == CHANNEL_RADIO || channel == CHANNEL_DIALOGUE; }

// Follows what really sounds, so that it ends with a line that is cut off. A voice from afar hushes less.
void MoveHush(int frames) {
    int loudest = 0;
    for (int channel : {CHANNEL_RADIO, CHANNEL_DIALOGUE})
        if (mixer.listener) loudest = std::max<int>(loudest, aud_ChannelAt(channel).live.request.volume);
    int goal = loudest * HUSH_FULL / 255;
    mixer.hush = mixer.hush < goal ? std::min(goal, mixer.hush + frames * HUSH_RISE)
                                   : std::max(goal, mixer.hush - frames * HUSH_FALL);
}

Lanes Hushed(int channel, const Channel& c) {
    if (mixer.hush == 0 || IsSpeech(channel)) return c.gains;
    int loss = c.live.request.key == mixer.listener ? HUSH_OWN : HUSH_OTHERS;
    return Twice(c.gains * lanes_All(mix_Saturate(HUSH_FULL - loss * mixer.hush / HUSH_FULL)));
}

// --- Taps

// Reads `count` frames from `position` on, none beyond the sample's end. Each is the mean of four taps, which lie a
// quarter of the step apart, or a quarter of a frame.
template <typename Value>
void ReadTaps(const AudioSample& sample, int32_t position, int32_t step, int count, int16_t* out) {
    const Value* end = reinterpret_cast<const Value*>(sample.Data()) + sample.frames;
    auto mean = [](int sum) { return static_cast<int16_t>(sizeof(Value) == 2 ? sum >> 2 : sum * 64); };

    if (step <= ONE_FRAME) {   // the taps fall on two neighbours: as many on the second as quarters have passed
        for (int i = 0; i < count; ++i, position += step) {
            const Value* at = end + (position >> POSITION_BITS);
            int quarters = position >> (POSITION_BITS - 2) & 3;
            out[i] = mean(4 * at[0] + quarters * (at[1] - at[0]));
        }
        return;
    }
    const int32_t half = step / 2, quarter = half / 2;
    auto fourTaps = [&](auto tap) {
        return mean(tap(position) + tap(position + quarter) + tap(position + half) + tap(position + half + quarter));
    };
    // Only the last frame's taps can lie beyond the guard bytes.
    constexpr int GUARD_FRAMES = SAMPLE_GUARD_BYTES / sizeof(Value);
    for (int i = 0; i < count - 1; ++i, position += step)
        out[i] = fourTaps([end](int32_t at) { return end[at >> POSITION_BITS]; });
    out[count - 1] =
        fourTaps([end](int32_t at) { return at >> POSITION_BITS < GUARD_FRAMES ? end[at >> POSITION_BITS] : 0; });
}

// The next frames of what plays.
void ReadAhead(const Channel& c, int count, int16_t* out) {
    const AudioSample& sample = *c.live.request.sample;
    auto read = sample.bytes_per_sample == 2 ? ReadTaps<int16_t> : ReadTaps<int8_t>;
    read(sample, c.position + c.step, c.step, count, out);
}

void MixCutSound(CutSound* cut, int frames, Batch* batch) {
    for (int i = 0; i < frames && cut->next < CutSound::FRAMES; ++i)
        batch->speakers[i] = batch->speakers[i] + cut->gains * lanes_All(cut->values[cut->next++]);
}

void MixChannel(int channel, int frames, Batch* batch) {
    Channel& c = aud_ChannelAt(channel);
    MixCutSound(&c.cut, frames, batch);
    for (int done = 0; done < frames && !c.IsIdle();) {
        int count = std::min((-1 - c.position) / c.step, frames - done);
        if (count == 0) {
            mix_NextQueued(channel);
            continue;
        }
        int16_t own[BATCH];
        int16_t* values = channel == CHANNEL_RADIO ? batch->voice + done : own;
        ReadAhead(c, count, values);
        c.position += count * c.step;

        const Lanes gains = Hushed(channel, c), sends = c.sends;
        for (int i = 0; i < count; ++i, ++done) {
            Lanes value = lanes_All(values[i]);
            batch->speakers[done] = batch->speakers[done] + gains * value;
            batch->sends[done] = batch->sends[done] + sends * value;
        }
    }
}

// --- Meters

void PublishPeaks() {
    for (int i = 0; i < PEAK_LANES; ++i)
        lanePeaks[i] = i < LANES ? mixer.speakers.peak[i] : mixer.sends.peak[i - LANES];
    mixer.speakers.peak = mixer.sends.peak = {};
}

void PublishVoice() {
    int level = std::clamp((mixer.voice_follower * mixer.voice_follower >> 15) - 1024, 0, 1023);
    mixer.voice_follower = 0;
    voiceLevel = (level + voiceLevel) / 2;
    smoothVoiceLevel = (voiceLevel + smoothVoiceLevel) / 2;
}

// --- Layouts

int16_t Sum(std::initializer_list<int> terms) {
    int16_t sum = 0;
    for (int term : terms) sum = mix_Saturate(sum + term);
    return sum;
}

// What lies behind comes late and in opposite phase, which is all that two speakers can say about it.
void WriteStereo(const Lanes& high, int bass, int16_t* out) {
    Lanes& oldest = mixer.rear[mixer.frame % AVERAGED];
    const Lanes& next = mixer.rear[(mixer.frame + 1) % AVERAGED];
    out[0] = Sum({high[LANE_FRONT_LEFT], oldest[LANE_4] >> 1, next[LANE_4] >> 1, bass});
    out[1] = Sum({high[LANE_FRONT_RIGHT], oldest[LANE_5] >> 1, next[LANE_5] >> 1, bass});
    oldest = high;
}

void WriteQuad(const Lanes& high, int bass, int16_t* out) {
    for (int i = 0; i < LANE_LOW; ++i) out[i] = Sum({high[i], bass, high[LANE_4 + i]});
    out[3] = Sum({bass, high[LANE_7]});
}

// Five outputs have no low-frequency speaker.
void WriteSurround(const Lanes& high, int bass, int16_t* out) {
    int at = 0;
    for (; at < LANE_LOW; ++at) out[at] = Sum({high[at], bass});
    if (mixer.outputs > 5) out[at++] = static_cast<int16_t>(bass);
    for (int lane = LANE_4; at < mixer.outputs; ++lane) out[at++] = high[lane];
}

void WriteFrames(const Batch& batch, int frames, int16_t* out) {
    for (int i = 0; i < frames; ++i, ++mixer.frame, out += mixer.outputs) {
        if (batch.voice[i] > mixer.voice_follower) mixer.voice_follower += 16;
        Lanes high = mixer.speakers.High(batch.speakers[i], mixer.frame);
        mixer.sends.High(batch.sends[i], mixer.frame);
        if (mixer.frame % PEAK_PERIOD == 0) PublishPeaks();
        if (mixer.frame % VOICE_PERIOD == 0) PublishVoice();

        int bass = mixer.speakers.low[LANE_LOW];
        if (mixer.outputs == 2)
            WriteStereo(high, bass, out);
        else if (mixer.outputs == 4)
            WriteQuad(high, bass, out);
        else
            WriteSurround(high, bass, out);
    }
}

}   // namespace

void mix_UpdateChannelGains(int channel) {
    Channel& c = aud_ChannelAt(channel);
    const AudioChannelRequest& request = c.live.request;
    Lanes volumes = lanes_All(VolumeCurve(request.volume));
    volumes[LANE_LOW] = VolumeCurve(request.low_volume);
    c.gains = Twice(Panned(channel, request) * volumes);

    int shift = std::min<int>(request.sample->shift, 15);
    for (int16_t& gain : c.gains.lane) gain = static_cast<int16_t>(gain >> shift);
    for (int i = 0; i < EFFECT_SENDS; ++i) c.sends[i] = static_cast<int16_t>(VolumeCurve(request.sends[i]) >> shift);
    c.step = StepOf(request);
}

void mix_BindChannelSample(int channel) {
    mix_UpdateChannelGains(channel);
    Channel& c = aud_ChannelAt(channel);
    c.position = -static_cast<int32_t>(c.live.request.sample->frames) * ONE_FRAME - c.step;
}

void mix_NextQueued(int channel) {
    Channel& c = aud_ChannelAt(channel);
    bool queued = c.read != c.write;
    c.live = queued ? c.queue[c.read] : c.fallback;
    if (queued) c.read = (c.read + 1) % CHANNEL_QUEUE_SLOTS;
    mix_BindChannelSample(channel);
}

void mix_FadeCutSound(int channel) {
    Channel& c = aud_ChannelAt(channel);
    int count = std::min((-1 - c.position) / c.step, CutSound::FRAMES);
    if (c.IsSilent() || count == 0) return;   // or it has not been heard yet
    c.cut = {.gains = Hushed(channel, c), .next = 0};
    ReadAhead(c, count, c.cut.values);
    for (int i = 0; i < count; ++i) c.cut.values[i] = static_cast<int16_t>(c.cut.values[i] * (count - i) / count);
}

void mix_Init(int rate) {
    AudioLock lock;
    Lanes speakerPeak = mixer.speakers.peak, sendPeak = mixer.sends.peak;
    mixer = {};
    mixer.speakers.peak = speakerPeak;
    mixer.sends.peak = sendPeak;
    mixer.rate_factor = 44100u * 65536 / static_cast<uint32_t>(rate > 0 ? rate : 22050);
    mixer.outputs = aud_PanTable.outputs;
    voiceLevel = smoothVoiceLevel = 0;

    aud_StopAll();
    for (int channel = AUDIO_CHANNELS - 1; channel >= 0; --channel) {
        mix_NextQueued(channel);
        aud_ChannelAt(channel).cut = {};
    }
}

void mix_SetListener(AudioKey listener) {
    AudioLock lock;
    mixer.listener = listener;
}

size_t mix_Render(void* destination, size_t bytes) {
    AudioLock lock;
    if (!destination || !mixer.outputs) return 0;
    mixer.reverb = mix_GetActiveReverb();

    auto* out = static_cast<int16_t*>(destination);
    size_t frameBytes = static_cast<size_t>(mixer.outputs) * sizeof *out, frames = bytes / frameBytes;
    for (size_t left = frames; left > 0;) {
        int count = static_cast<int>(std::min<size_t>(left, BATCH));
        MoveHush(count);
        Batch batch;
        for (int channel = 0; channel < AUDIO_CHANNELS; ++channel) MixChannel(channel, count, &batch);
        WriteFrames(batch, count, out);
        out += count * mixer.outputs;
        left -= static_cast<size_t>(count);
    }
    return frames * frameBytes;
}

int mix_GetVoiceLevel() { return voiceLevel; }
int mix_GetSmoothVoiceLevel() { return smoothVoiceLevel; }
int mix_GetLanePeak(int lane) { return lane >= 0 && lane < PEAK_LANES ? lanePeaks[lane].load() : 0; }
