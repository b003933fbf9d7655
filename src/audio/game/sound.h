// Game sounds: plays a sound set without a position, at a place in the world, or some ticks from now.
// Owns the delayed sounds and the queue of the local player's own. Main thread only.
// Every play accepts a null set and a missing sound device; it then does nothing and returns 0.
// Safe without a device.
#pragma once
#include "audio/game/named.h"
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct SndTrigSet;

bool snd_IsRunning();   // sound output is on

bool snd_HasBanks();                                // none are loaded between missions, nor in tools
SndTrigSet* snd_FindSound(std::string_view name);   // from the first bank that has it; null when none has
// For scripts and the messages that carry them: the same on every machine with the same files. 0: no set.
int snd_GetSetNumber(const SndTrigSet* set);
SndTrigSet* snd_GetSetByNumber(int number);
Fixed snd_GetRange(const SndTrigSet* set);   // how far it is heard; 0 for no set

// The player's settings, 0 to 255.
int snd_GetEffectsVolume();   // 0 while muted
int snd_GetDialogueVolume();
void snd_MuteEffects();     // at game over
void snd_UnmuteEffects();   // when a cinematic stops

// A direction has 256 steps a turn: 0 ahead, 64 left, 128 behind, 192 right. Volumes are 0 to 255.
// A sound follows its owner round the listener; the local player's own, and their vehicle's, come from ahead.
int snd_Play2D(SndTrigSet* set);
int snd_Play2DEx(SndTrigSet* set, Fixed distance, int direction);
int snd_Play3D(SndTrigSet* set, FixedVec position, DCB* owner);
int snd_Play3DVolume(SndTrigSet* set, FixedVec position, DCB* owner, int volume);
int snd_Play3DAt(SndTrigSet* set, FixedVec position);   // without an owner
int snd_Play3DAtVolume(SndTrigSet* set, FixedVec position, int volume);

void snd_StopOwned(const SndTrigSet* set, const DCB* owner);   // one that plays with this owner

enum DelayedSoundFlag {
    DELAYED_AT_POSITION = 0,
    DELAYED_WITHOUT_POSITION = 0x2,
};
int snd_Play3DDelayed(SndTrigSet* set, FixedVec position, DCB* owner);   // from 30 m on the sound has to travel
void snd_QueueDelayed(SndTrigSet* set, FixedVec position, int ticks, int flags);   // DelayedSoundFlag
void snd_TickDelayed();

// The local player's own sounds, at the dialogue volume. snd_PlayerMoveSound lets one through in two seconds and
// queues eight; a null set is the call of each tick, which plays the next. It ignores any other object.
int snd_PlayPlayerSound(SndTrigSet* set, FixedVec position);
void snd_PlayerMoveSound(const DCB* object, SndTrigSet* set);

void snd_ClearQueues();   // forgets the delayed sounds and the player's own

// Set while a guided round flies at the local player; snd_TickDelayed counts it down, and the HUD loops its warning
// while it is above 0.
inline constexpr int LOCK_WARNING_TICKS = 31;
extern int snd_LockWarningTicks;
