// Sound profiles: named bundles of sounds that items share, from "SndProf.def". Items take theirs at mission start.
// Safe without a device.
#pragma once
#include <string_view>

struct SndTrigSet;

inline constexpr int PROFILE_SLOTS = 51;

struct SoundProfile {
    SndTrigSet* sets[PROFILE_SLOTS] = {};   // by slot; null: the slot is silent
};

SoundProfile* snd_FindProfile(std::string_view name);   // an unknown name gives the first; null: there are none
