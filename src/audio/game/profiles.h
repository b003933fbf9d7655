// Sound profiles: named bundles of sounds that items share, from "SndProf.def". Read at start-up; their sets are
// looked up at every mission start, before the items take theirs.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct SndTrigSet;

// The keywords stand in profiles.cpp, in the same order.
enum ProfileSlot {
    PROFILE_LOOP_1,   // ground vehicles: idle; rotor craft: strain; markers and static things: their own
    PROFILE_LOOP_2,   // drive, with the pitches of a gear and the number of gears; rotor craft: medium
    PROFILE_LOOP_3,   // reverse, with its pitches; rotor craft: cruise
    PROFILE_LOOP_4,   // tracks
    PROFILE_LOOP_5,
    PROFILE_LOOP_6,
    PROFILE_LOOP_7,
    PROFILE_DEATH,
    PROFILE_NIGHT_DEAD,
    PROFILE_DOOR_OPEN,
    PROFILE_DOOR_CLOSE,
    PROFILE_DAWN_SHOT,
    PROFILE_DAY_SHOT,
    PROFILE_DUSK_SHOT,
    PROFILE_NIGHT_SHOT,
    PROFILE_FALL_DEAD,
    PROFILE_FALL_ALIVE,
    PROFILE_LEFT_FOOT_GROUND,
    PROFILE_RIGHT_FOOT_GROUND,
    PROFILE_LEFT_FOOT_SNOW,
    PROFILE_RIGHT_FOOT_SNOW,
    PROFILE_LEFT_FOOT_OBJECT,
    PROFILE_RIGHT_FOOT_OBJECT,
    PROFILE_FOOT_WATER,
    PROFILE_AUDIO_1,   // vehicles: the horn
    PROFILE_AUDIO_2,
    PROFILE_AUDIO_3,
    PROFILE_AUDIO_4,
    PROFILE_AUDIO_5,
    PROFILE_AUDIO_6,
    PROFILE_ENGINE_START,
    PROFILE_ENGINE_STOP,
    PROFILE_ENGINE_REVERSE,
    PROFILE_ENGINE_HIGH_REV,
    PROFILE_WARNING,
    PROFILE_IMPACT,
    PROFILE_LAND,
    PROFILE_ROLLOVER,
    PROFILE_IMPACT_ORGANIC,
    PROFILE_IMPACT_WATER,
    PROFILE_ROTOR_IMPACT,
    PROFILE_CHUTE_OPEN,
    PROFILE_CHUTE_CLOSE,
    PROFILE_CHUTE_FLAP,
    PROFILE_FREE_FALL,
    PROFILE_DRIVE_REPEAT,
    PROFILE_SWIVEL_SHIFT,
    PROFILE_TUMBLE_HARD,
    PROFILE_TUMBLE_MEDIUM,
    PROFILE_TUMBLE_SOFT,
    PROFILE_TUMBLE_SKID,
    PROFILE_SLOTS
};

// How a rotor craft's loops follow its rotor. Speeds are shares of the full one; all are 16.16.
struct EngineCurve {
    Fixed medium_fade_in_start, medium_fade_in_end, medium_fade_out_start, medium_fade_out_end;
    Fixed medium_pitch_start, medium_pitch_end, medium_pitch_at_start, medium_pitch_at_end;
    Fixed cruise_fade_in_start, cruise_fade_in_end, cruise_pitch_at_start, cruise_pitch_at_end;
};

struct SoundProfile {
    char name[64] = {};
    SndTrigSet* sets[PROFILE_SLOTS] = {};   // null: the slot is silent
    Fixed first[PROFILE_SLOTS] = {}, second[PROFILE_SLOTS] = {};
    int32_t number[PROFILE_SLOTS] = {};
    EngineCurve curve = {};
    char set_names[PROFILE_SLOTS][24] = {};
};

void snd_InitProfiles();                           // at program start; loops at full volume, effects not muted
int snd_LoadProfiles(std::string_view fileName);   // in place of those before; what ParseASCIIFile returns
void snd_AllocProfiles();                          // an empty table
int snd_AddProfile();                              // its index, or -1; the table may move
void snd_FreeProfiles();

SoundProfile* snd_FindProfile(std::string_view name);          // an unknown name gives the first; null: there are none
void snd_ResolveProfileSounds();                               // whenever banks were loaded or unloaded
SndTrigSet* snd_GetObjectSound(const DCB* object, int slot);   // ProfileSlot; a woman's from her own profile
