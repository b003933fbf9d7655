#include "audio/game/sound.h"
#include "audio/banks/sets.h"
#include "audio/game/listener.h"
#include "audio/output.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "game/settings/settings.h"
#include "game/ticks.h"
#include "platform/system/process.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <cstdlib>

int snd_LockWarningTicks;

namespace {

constexpr int FULL_VOLUME = 255;
constexpr Fixed UNLIMITED_RANGE = 32767 * FIXED_ONE;
constexpr int TRAVELS_FROM_METRES = 30;
constexpr int TRAVEL_HURRY = 4;   // sound is made this much faster than it is: a true delay seems a fault
constexpr int DELAYED_MOST = 128, MOVE_SOUNDS_MOST = 8;
constexpr int MOVE_AT_ONCE_TICKS = 3 * TICKS_PER_SECOND, MOVE_NEXT_TICKS = 2 * TICKS_PER_SECOND;

struct DelayedSound {
    SndTrigSet* set = nullptr;   // null: free
    FixedVec position;
    int ticks = 0;
    int flags = 0;   // DelayedSoundFlag
};

struct Queues {
    DelayedSound delayed[DELAYED_MOST];
    SndTrigSet* moves[MOVE_SOUNDS_MOST] = {};
    int move_count = 0;
    int32_t last_move_tick = 0;
} queues;

bool effectsMuted;

bool CanPlay(const SndTrigSet* set) {
    ASSERT(process_IsMainThread());
    return set && snd_IsRunning();
}

void PlayMoveSound(SndTrigSet* set) {
    snd_PlayPlayerSound(set, player_Local->pose.position);
    queues.last_move_tick = game_TickCount;
}

}   // namespace

bool snd_IsRunning() { return aud_IsRunning(); }

Fixed snd_GetRange(const SndTrigSet* set) {
    if (!set) return 0;
    Fixed range = 0;
    for (const SndTrigLayer& layer : set->layers)
        range = std::max(range, layer.far_metres ? layer.far_metres * FIXED_ONE : UNLIMITED_RANGE);
    return range;
}

// Muting leaves the setting alone, so that it is never saved as 0.
int snd_GetEffectsVolume() { return effectsMuted ? 0 : cfg_Settings.SFXLevel; }
int snd_GetDialogueVolume() { return cfg_Settings.DialogueLevel; }
void snd_MuteEffects() { effectsMuted = true; }
void snd_UnmuteEffects() { effectsMuted = false; }

int snd_Play2D(SndTrigSet* set) { return snd_Play2DEx(set, 0, DIRECTION_AHEAD); }

int snd_Play2DEx(SndTrigSet* set, Fixed distance, int direction) {
    if (!CanPlay(set)) return 0;
    return sndtrig_PlaySet(set, {.direction = direction, .volume = snd_GetEffectsVolume(), .distance = distance});
}

int snd_Play3DVolume(SndTrigSet* set, FixedVec position, DCB* owner, int volume) {
    Fixed range = snd_GetRange(set), distance = 0;
    if (!CanPlay(set) || !snd_IsWithin(position, range, &distance)) return 0;
    snd_OcclusionTrace(owner, position, &distance);
    if (distance > range) return 0;
    return sndtrig_PlaySet(set, {.direction = snd_DirectionOf(position, owner),
                                 .volume = snd_GetEffectsVolume() * volume / 256,
                                 .distance = distance,
                                 .key = owner});
}

int snd_Play3D(SndTrigSet* set, FixedVec position, DCB* owner) {
    return snd_Play3DVolume(set, position, owner, FULL_VOLUME);
}
int snd_Play3DAt(SndTrigSet* set, FixedVec position) { return snd_Play3D(set, position, /*owner=*/nullptr); }
int snd_Play3DAtVolume(SndTrigSet* set, FixedVec position, int volume) {
    return snd_Play3DVolume(set, position, /*owner=*/nullptr, volume);
}

void snd_StopOwned(const SndTrigSet* set, const DCB* owner) {
    for (int channel = CHANNEL_FIRST_POOL; channel < AUDIO_CHANNELS; ++channel) {
        AudioLock lock;   // or another could begin between the two calls
        AudioChannelRequest request = aud_GetLiveRequest(channel);
        if (owner && request.key == owner && sndtrig_HasSample(set, request.sample)) aud_StopChannel(channel);
    }
}

int snd_Play3DDelayed(SndTrigSet* set, FixedVec position, DCB* owner) {
    if (!CanPlay(set)) return 0;
    int metres = snd_DistanceTo(position) >> 16, speed = snd_SpeedOfSound >> 16;
    if (metres > snd_GetRange(set) >> 16) return 0;
    if (metres < TRAVELS_FROM_METRES || speed == 0) return snd_Play3D(set, position, owner);
    snd_QueueDelayed(set, position, metres * TICKS_PER_SECOND / speed / TRAVEL_HURRY, DELAYED_AT_POSITION);
    return 0;
}

void snd_QueueDelayed(SndTrigSet* set, FixedVec position, int ticks, int flags) {
    if (!CanPlay(set)) return;
    auto free = std::ranges::find(queues.delayed, nullptr, &DelayedSound::set);
    if (free != std::end(queues.delayed)) *free = {set, position, std::max(ticks, 1), flags};
}

void snd_TickDelayed() {
    for (DelayedSound& sound : queues.delayed) {
        if (!sound.set || --sound.ticks > 0) continue;
        if (sound.flags & DELAYED_WITHOUT_POSITION)
            snd_Play2D(sound.set);
        else
            snd_Play3DAt(sound.set, sound.position);
        sound = {};
    }
    if (snd_LockWarningTicks > 0) --snd_LockWarningTicks;
}

int snd_PlayPlayerSound(SndTrigSet* set, FixedVec position) {
    if (!CanPlay(set)) return 0;
    Fixed distance = snd_DistanceTo(position);
    if (snd_GetRange(set) >> 16 < distance >> 16) return 0;
    FixedVec offset = position - snd_Listener.position;
    bool aside = std::abs(int64_t{offset.x}) > FIXED_ONE / 4 || std::abs(int64_t{offset.y}) > FIXED_ONE / 4;
    return sndtrig_PlaySet(set, {.direction = aside ? snd_DirectionTo(position) : DIRECTION_AHEAD,
                                 .volume = snd_GetDialogueVolume(),
                                 .distance = distance});
}

void snd_PlayerMoveSound(const DCB* object, SndTrigSet* set) {
    if (!object || object != player_Local) return;
    int32_t since = game_TickCount - queues.last_move_tick;
    if (!set) {
        if (since <= MOVE_NEXT_TICKS || queues.move_count == 0) return;
        PlayMoveSound(queues.moves[0]);
        std::shift_left(queues.moves, queues.moves + queues.move_count--, 1);
    } else if (since > MOVE_AT_ONCE_TICKS && queues.move_count == 0) {
        PlayMoveSound(set);
    } else if (queues.move_count < MOVE_SOUNDS_MOST) {
        queues.moves[queues.move_count++] = set;
    }
}

void snd_ClearQueues() {
    queues = {};
    snd_LockWarningTicks = 0;
}
