// What weapons ask of the rooms above: sounds, texts and the network. shell/ and those rooms fill it at
// start-up; every one may be missing, and then nothing is shown, heard or sent. Models, sound sets and the numbers of
// stock effects come from world_Services.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>
#include <string_view>

struct AmmoPools;
struct DCB;
struct SndTrigSet;
struct WeaponSlot;

// One shot, as it is reported to whoever decides over it.
struct FireRequest {
    FixedPose origin;
    DCB* owner = nullptr;
    DCB* target = nullptr;   // a computer soldier's
    uint32_t flags = 0;      // 2, and the barrel in bits 4 and 5
    int weapon = 255;
    int gun = 0;
    DCB* mount = nullptr;
};

struct WeaponServices {
    // While definitions are read.
    const char* (*find_text)(std::string_view key) = nullptr;   // the mission's, else the game's

    // Sounds; null sets play nothing.
    void (*play_at)(SndTrigSet* sound, FixedVec at) = nullptr;
    void (*play_later)(SndTrigSet* sound, FixedVec at, int ticks, bool withListener) = nullptr;
    void (*loop)(DCB* object, SndTrigSet* sound, int level) = nullptr;
    Fixed (*sound_range)(SndTrigSet* sound) = nullptr;

    void (*show_text)(const char* text) = nullptr;   // the local player's message line

    // What a server keeps for a player, this program's own among them; null: nothing.
    AmmoPools* (*player_pools)(const DCB* player) = nullptr;
    WeaponSlot* (*player_slots)(const DCB* player) = nullptr;

    // To the host, which may be this program.
    void (*fire)(const FireRequest& shot) = nullptr;
    void (*reload)(DCB* owner, int slot) = nullptr;   // null: wpn_ReloadSlot at once
};
extern WeaponServices wpn_Services;
