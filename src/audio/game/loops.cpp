#include "audio/game/loops.h"
#include "audio/banks/sets.h"
#include "audio/game/listener.h"
#include "audio/game/sound.h"
#include "game/role.h"
#include "platform/system/timer.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int LOOP_CHANNELS = CHANNEL_FIRST_POOL - CHANNEL_FIRST_LOOP;
constexpr int CANDIDATES_MOST = 64;
constexpr float LEFT_AFTER_TICK = 0.7f;   // of a change of the volume: it takes a tenth of a second

struct LoopId {
    const DCB* owner = nullptr;
    uint8_t key = 0, layer = 0;
    bool operator==(const LoopId&) const = default;
};

struct LoopSoundSlot {
    LoopId id;
    SndTrigSet* set = nullptr;   // null: free
    FixedVec position, velocity;
    Fixed range = 0;   // its layer's, from the first update on
    uint32_t pitch = 0;
    uint16_t volume = 0, hold = 0;
    uint8_t divisor = 0;
    bool live = false;     // asked for since the last update
    bool pooled = false;   // the owner is an object of the pools, whose record can be asked whether it still exists
};

struct LoopChannel {
    AudioHandle handle = 0;   // 0: free
    LoopId id;
    const AudioSample* sample = nullptr;
    int direction = 0;
    float volume = 0;   // on its way to the play's, or to 0 when its loop has ended
    uint32_t pitch = 0;
};

struct Loops {
    LoopSoundSlot slots[LOOP_SLOTS];
    LoopChannel channels[LOOP_CHANNELS];
    int32_t last_tick = 0;
} loops;

int loopVolume = 255;

// An audible slot. Lines of sight are most of an update's cost, so they are traced only where they can change which
// loops sound: until then `volume` is the most that it can be.
struct Candidate {
    LoopSoundSlot* slot;
    AudioSample* sample;
    Fixed distance;
    int volume;
    bool traced;
};

const SndTrigLayer& LayerOf(const LoopSoundSlot& slot) { return slot.set->layers[slot.id.layer]; }

// A layer with a near distance is loudest on that sphere.
int VolumeAt(const LoopSoundSlot& slot, Fixed distance) {
    const SndTrigLayer& layer = LayerOf(slot);
    int level = slot.volume >> 8;
    int volume = layer.members[0].volume * level / 256, spread = layer.members[0].spread * level / 256;
    Fixed inner = layer.near_metres * FIXED_ONE;
    int gain = distance < inner
                   ? sndtrig_DistanceGain((inner - distance) >> 16, inner >> 16, volume, spread)
                   : sndtrig_DistanceGain((distance - inner) >> 16, (slot.range - inner) >> 16, volume, spread);
    return sndtrig_GainVolume(gain) * loopVolume / 256;
}

void Trace(Candidate* c) {
    snd_OcclusionTrace(c->slot->id.owner, c->slot->position, &c->distance);
    c->volume = VolumeAt(*c->slot, c->distance);
    c->traced = true;
}

bool IsAudible(LoopSoundSlot* slot, Candidate* c) {
    *c = {slot};
    if (!slot->volume || !slot->pitch || LayerOf(*slot).members.empty()) return false;
    if (!snd_IsWithin(slot->position, slot->range, &c->distance)) return false;
    int least = INT32_MAX;
    for (int blocked = 0; blocked <= OCCLUSION_LINES; ++blocked) {
        int volume = VolumeAt(*slot, snd_OccludedDistance(c->distance, blocked));
        c->volume = std::max(c->volume, volume);
        least = std::min(least, volume);
    }
    if (least == 0 && c->volume > 0) Trace(c);
    return c->volume > 0;
}

// False: it has ended.
bool LivesOn(LoopSoundSlot* slot, int32_t ticks) {
    if (slot->pooled && !slot->id.owner->item_index) return false;
    if (!slot->range) slot->range = LayerOf(*slot).far_metres * FIXED_ONE;
    if (std::exchange(slot->live, false)) return true;
    if (slot->hold == 0) return false;
    slot->hold = static_cast<uint16_t>(std::max(slot->hold - ticks, 0));
    return true;
}

int FindCandidates(int32_t ticks, Candidate* found) {
    int count = 0;
    uint32_t now = time_TickMs();
    for (LoopSoundSlot& slot : loops.slots) {
        if (slot.set && !LivesOn(&slot, ticks)) slot = {};
        Candidate& c = found[count];
        if (!slot.set || !IsAudible(&slot, &c)) continue;
        c.sample = sndtrig_LoadEntrySample(LayerOf(slot).members[0].entry);
        if (!c.sample) {
            slot.hold = 0;
            continue;
        }
        slot.set->last_played_ms = now;
        if (++count == CANDIDATES_MOST) break;
    }
    return count;
}

// Of equally loud ones the earlier slot wins.
std::span<Candidate> BringLoudestForward(std::span<Candidate> all) {
    size_t placed = 0;
    while (placed < std::min<size_t>(all.size(), LOOP_CHANNELS)) {
        auto rest = all.subspan(placed);
        auto loudest = std::ranges::max_element(rest, {}, &Candidate::volume);
        if (!loudest->traced) {
            Trace(&*loudest);   // it may be softer than it seemed: look again
            continue;
        }
        std::rotate(rest.begin(), loudest, loudest + 1);
        ++placed;
    }
    return all.first(placed);
}

struct LoopPlay {
    LoopId id;
    AudioSample* sample;
    int direction, volume;
    uint32_t pitch;
    bool on_channel = false;
    // Under the same key its owner may have asked for another sound before, which still fades.
    bool IsOn(const LoopChannel& channel) const { return channel.id == id && channel.sample == sample; }
};

LoopPlay PlayOf(const Candidate& c) {
    const LoopSoundSlot& slot = *c.slot;
    LoopPlay play{slot.id, c.sample, snd_DirectionOf(slot.position, slot.id.owner),
                  c.volume * snd_GetEffectsVolume() / 256, slot.pitch};
    snd_DopplerPitch(&play.pitch, snd_Listener.position, snd_Listener.velocity, slot.position, slot.velocity,
                     slot.divisor);
    return play;
}

// `left` is the share of the way to its new volume that a loop still has to go. False: it has faded away.
bool MoveChannel(LoopChannel* channel, const LoopPlay* play, float left) {
    float goal = play ? static_cast<float>(play->volume) : 0;
    if (play) {
        channel->direction = play->direction;
        channel->pitch = play->pitch;
    }
    channel->volume = goal + (channel->volume - goal) * left;
    return (play || channel->volume >= 1) &&
           aud_SetHandleParams(channel->handle, channel->direction, static_cast<int>(std::lround(channel->volume)), 0,
                               channel->pitch);
}

// A loop that has ended fades on its channel, unless a new one needs it.
LoopChannel* FindFreeChannel(std::span<const LoopPlay> plays) {
    auto free = std::ranges::find(loops.channels, 0u, &LoopChannel::handle);
    if (free == std::end(loops.channels))
        free = std::ranges::find_if(loops.channels, [plays](const LoopChannel& channel) {
            return std::ranges::none_of(plays, [&](const LoopPlay& play) { return play.IsOn(channel); });
        });
    return free == std::end(loops.channels) ? nullptr : free;
}

void HandOutChannels(std::span<LoopPlay> plays, int32_t ticks) {
    const float left = std::pow(LEFT_AFTER_TICK, static_cast<float>(ticks));
    for (LoopChannel& channel : loops.channels) {
        if (!channel.handle) continue;
        auto play = std::ranges::find_if(plays, [&](const LoopPlay& p) { return p.IsOn(channel); });
        if (play != plays.end()) play->on_channel = true;
        if (MoveChannel(&channel, play == plays.end() ? nullptr : &*play, left)) continue;
        aud_StopHandle(channel.handle);
        channel = {};
    }
    for (const LoopPlay& play : plays) {
        LoopChannel* free = play.on_channel ? nullptr : FindFreeChannel(plays);
        if (!free) continue;
        int number = CHANNEL_FIRST_LOOP + static_cast<int>(free - loops.channels);
        float volume = static_cast<float>(play.volume) * (1 - left);
        AudioHandle handle = aud_PlayOnChannelNow(
            number, play.sample, play.direction, static_cast<int>(std::lround(volume)), 0, play.pitch, /*key=*/nullptr);
        *free = {handle, play.id, play.sample, play.direction, volume, play.pitch};
    }
}

// A sound that has begun follows its owner round the listener.
void AimAtOwners() {
    for (int channel = 0; channel < AUDIO_CHANNELS; ++channel) {
        AudioLock lock;   // or the sound could end between the two calls
        AudioChannelRequest request = aud_GetLiveRequest(channel);
        if (!request.key || !dcb_IsObject(request.key)) continue;
        const DCB* owner = static_cast<const DCB*>(request.key);
        if (!owner->item_index || snd_IsAtListener(owner->pose.position)) continue;
        request.direction = static_cast<uint8_t>(snd_DirectionOf(owner->pose.position, owner));
        aud_UpdateChannel(channel, request);
    }
}

LoopSoundSlot* FindOrTakeSlot(const LoopId& id) {
    LoopSoundSlot* free = nullptr;
    for (LoopSoundSlot& slot : loops.slots) {
        if (slot.id == id) return &slot;
        if (!free && !slot.set) free = &slot;
    }
    if (free) *free = {.id = id, .pooled = dcb_IsObject(id.owner)};
    return free;
}

}   // namespace

void snd_SetObjectLoop(const LoopSoundRequest& request) {
    if (!snd_IsRunning() || !request.owner) return;
    if (!request.pitch || !request.volume) return snd_StopObjectLoop(request.owner, request.key);
    for (uint8_t layer = 0; request.set && layer < request.set->layers.size(); ++layer) {
        LoopSoundSlot* slot = FindOrTakeSlot({request.owner, request.key, layer});
        if (!slot) continue;
        if (std::exchange(slot->set, request.set) != request.set) slot->range = 0;   // the next update finds it
        slot->position = request.position;
        slot->velocity = request.velocity ? *request.velocity : FixedVec{};
        slot->pitch = request.pitch;
        slot->volume = request.volume;
        slot->hold = request.hold;
        slot->divisor = request.divisor;
        slot->live = true;
    }
}

void snd_LoopObjectSound(DCB* owner, SndTrigSet* set, FixedVec position, int key, int holdTicks, uint32_t pitch,
                         int volume, const FixedVec* velocity, int divisor) {
    auto word = [](int value) { return static_cast<uint16_t>(value); };
    if (set)
        snd_SetObjectLoop({owner, set, position, velocity, word(holdTicks), pitch, word(volume),
                           static_cast<uint8_t>(divisor), static_cast<uint8_t>(key)});
}

void snd_StopObjectLoop(const DCB* owner, int key) {
    for (LoopSoundSlot& slot : loops.slots)
        if (slot.id.owner == owner && slot.id.key == static_cast<uint8_t>(key)) slot = {};
}

void snd_StopObjectLoops(const DCB* owner) {
    for (LoopSoundSlot& slot : loops.slots)
        if (slot.id.owner == owner) slot = {};
}

void snd_ForgetLoopChannels() { std::ranges::fill(loops.channels, LoopChannel{}); }

void snd_SilenceLoops() {
    for (const LoopChannel& channel : loops.channels) aud_StopHandle(channel.handle);
    snd_ForgetLoopChannels();
}

void snd_StopAllLoops() {
    snd_SilenceLoops();
    loops = {};
}

void snd_SetLoopVolume(int volume) { loopVolume = std::clamp(volume, 0, 255); }

void snd_UpdateLoops(int32_t tick) {
    int32_t ticks = std::max(tick - std::exchange(loops.last_tick, tick), 0);
    Candidate candidates[CANDIDATES_MOST];
    std::span<Candidate> loudest = BringLoudestForward(std::span(candidates, FindCandidates(ticks, candidates)));

    LoopPlay plays[LOOP_CHANNELS];
    std::ranges::transform(loudest, plays, PlayOf);
    HandOutChannels(std::span(plays, loudest.size()), ticks);
    AimAtOwners();
}
