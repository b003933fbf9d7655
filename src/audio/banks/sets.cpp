#include "audio/banks/sets.h"
#include "core/log/assert.h"
#include "platform/system/timer.h"
#include <algorithm>
#include <bit>

namespace {

constexpr uint32_t VIEWS = LAYER_FIRST_PERSON | LAYER_OUTSIDE_VIEW;
constexpr uint32_t EFFECTS_GAIN = 0xFF0000;   // 2^24 is 1.0
constexpr int HEARD_FROM = 4;                 // a volume: 72 dB below the loudest

struct {
    uint32_t conditions = VIEWS;
    uint32_t random = 0x2B0749C1;
    bool under_water = false;
} sets;

bool Qualifies(const SndTrigSet& set, const SndTrigLayer& layer) {
    bool conditionDiffers = (layer.flags ^ sets.conditions) & LAYER_CONDITION;
    if ((set.flags & SET_MATCHES_CONDITION) && conditionDiffers) return false;
    return !layer.members.empty() && (layer.flags & sets.conditions & VIEWS);
}

enum class Choice { ToPlay, ToPick };

// A shuffled layer draws where a round begins and goes on in order. A play begins the round at the drawn member,
// which is thus heard twice.
const SndTrigMember& ChooseMember(SndTrigLayer* layer, Choice choice) {
    auto count = static_cast<uint32_t>(layer->members.size());
    bool sequential = layer->flags & LAYER_SEQUENTIAL, shuffled = !sequential && (layer->flags & LAYER_SHUFFLED);
    if (!sequential && !shuffled) return layer->members[sndtrig_Random(count)];

    if (shuffled && !(layer->flags & LAYER_IN_CYCLE)) {
        layer->cycle_start = static_cast<uint16_t>(sndtrig_Random(count));
        layer->flags |= LAYER_IN_CYCLE;
        if (choice == Choice::ToPlay) layer->next = layer->cycle_start;
        return layer->members[layer->cycle_start];
    }
    const SndTrigMember& member = layer->members[layer->next];
    layer->next = static_cast<uint16_t>((layer->next + 1u) % count);
    if (shuffled && layer->next == layer->cycle_start) layer->flags &= ~LAYER_IN_CYCLE;
    return member;
}

int32_t MulPitch(int32_t a, int32_t b) { return static_cast<int32_t>(int64_t{a} * b >> 16); }

int32_t DrawPitch(const SndTrigSet& set, const SndTrigMember& member) {
    int32_t ofSet = set.pitch + static_cast<int32_t>(sndtrig_Random(set.pitch_range));
    int32_t ofMember = member.pitch + static_cast<int32_t>(sndtrig_Random(member.pitch_range));
    return MulPitch(ofSet, ofMember);
}

int LayerGain(const SndTrigLayer& layer, const SndTrigMember& member, const SndTrigPlayParams& params) {
    if (!layer.far_metres) return params.volume << 8;
    int volume = (params.volume + 1) * member.volume / 256;
    Fixed near = layer.near_metres * FIXED_ONE;
    if (params.distance < near)
        volume = sndtrig_GainVolume(sndtrig_DistanceGain(near - params.distance, near, volume, member.spread));
    return sndtrig_DistanceGain(params.distance, layer.far_metres * FIXED_ONE, volume, member.spread);
}

const SndTrigMember* Pick(SndTrigSet* set, int* volume, Fixed* range) {
    if (!set) return nullptr;
    for (SndTrigLayer& layer : set->layers) {
        if (!Qualifies(*set, layer)) continue;
        const SndTrigMember& member = ChooseMember(&layer, Choice::ToPick);
        if (!member.entry) continue;
        *volume = member.volume;
        *range = layer.far_metres * FIXED_ONE;
        return &member;
    }
    return nullptr;
}

}   // namespace

uint32_t sndtrig_SetConditions(uint32_t bits) {
    std::swap(sets.conditions, bits);
    return bits;
}

void sndtrig_SetUnderWater(bool on) { sets.under_water = on; }

uint32_t sndtrig_Random(uint32_t count) {
    sets.random = std::rotl(std::rotl(sets.random, 11) + sets.random, 3);
    return static_cast<uint32_t>(uint64_t{count} * (sets.random & 255) / 256);
}

int sndtrig_DistanceGain(int32_t distance, int32_t range, int volume, int spread) {
    ASSERT(volume >= 0 && volume <= 255 && spread >= 0 && spread <= 255);
    distance = std::max(distance, 0);
    if (distance >= range) return 0;
    int64_t left = 65535 - int64_t{distance} * 65536 / range;
    int64_t scaled = static_cast<uint32_t>(volume) * EFFECTS_GAIN >> 24;
    int heard = std::min(static_cast<int>(left * left * scaled >> 32), spread);
    if (heard == 0) return 0;
    int width = std::min(static_cast<int>(left * spread >> 15), spread);
    return sets.under_water ? (heard / 2) << 8 | width / 2 : heard << 8 | width;
}

int sndtrig_PlaySet(SndTrigSet* set, const SndTrigPlayParams& params) {
    if (!set) return 0;
    struct Start {
        AudioSample* sample;
        int direction, gain;
        uint32_t pitch;
    } starts[SET_LAYERS_MOST];
    size_t count = 0;
    auto callersPitch = static_cast<int32_t>(params.pitch ? params.pitch : PITCH_UNCHANGED);
    for (SndTrigLayer& layer : set->layers) {
        if (!Qualifies(*set, layer)) continue;
        const SndTrigMember& member = ChooseMember(&layer, Choice::ToPlay);
        if (!member.entry) continue;
        starts[count++] = {.sample = sndtrig_LoadEntrySample(member.entry),
                           .direction = layer.flags & LAYER_DIRECTIONAL ? params.direction : DIRECTION_AHEAD,
                           .gain = LayerGain(layer, member, params),
                           .pitch = static_cast<uint32_t>(MulPitch(DrawPitch(*set, member), callersPitch))};
    }
    set->last_played_ms = time_TickMs();

    AudioLock lock;   // the layers begin in the same frame
    for (const Start& start : std::span(starts, count))
        if (sndtrig_GainVolume(start.gain) >= HEARD_FROM)   // nobody would hear the others, so they take no channel
            aud_PlaySound(start.sample, start.direction, sndtrig_GainVolume(start.gain), sndtrig_GainSpread(start.gain),
                          start.pitch, params.key);
    return SET_LAYERS_MOST;
}

int sndtrig_PlayByName(std::string_view name, const SndTrigPlayParams& params, SndTrigBank* bank) {
    return sndtrig_PlaySet(sndtrig_FindSet(name, bank), params);
}

AudioSample* sndtrig_PickEntry(SndTrigSet* set, uint32_t* pitch, int* volume, Fixed* range) {
    const SndTrigMember* member = Pick(set, volume, range);
    if (!member) return nullptr;
    *pitch = static_cast<uint32_t>(DrawPitch(*set, *member));
    return sndtrig_LoadEntrySample(member->entry);
}

SndTrigEntry* sndtrig_PickSample(SndTrigSet* set, int* volume, Fixed* range) {
    const SndTrigMember* member = Pick(set, volume, range);
    return member ? member->entry : nullptr;
}

int sndtrig_LoadSetSamples(SndTrigSet* set) {
    if (!set) return 0;
    for (SndTrigLayer& layer : set->layers)
        for (SndTrigMember& member : layer.members) sndtrig_LoadEntrySample(member.entry);
    return 1;
}

bool sndtrig_HasSample(const SndTrigSet* set, const AudioSample* sample) {
    if (!set || !sample) return false;
    for (const SndTrigLayer& layer : set->layers)
        for (const SndTrigMember& member : layer.members)
            if (member.entry && member.entry->sample == sample) return true;
    return false;
}
