// "SndProf.def":
//
//     begin truck
//         Soundloop_2 LPTRUCK_DRIVE 0.8 1.6 3     ; a slot, its set, and two values and a number for some slots
//         medloopfadeinend 50                     ; a point of the engine curve, in percent
//     end
//
// Whatever else stands there is passed over.
#include "audio/game/profiles.h"
#include "audio/game/loops.h"
#include "audio/game/sound.h"
#include "core/bytes/scramble.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/errors.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>
#include <new>

namespace {

constexpr int FIRST_CAPACITY = 128, GROWTH = 20;
constexpr Fixed ONE_PERCENT = 655;

constexpr const char* SLOT_KEYWORDS[] = {
    "Soundloop_1",
    "Soundloop_2",
    "Soundloop_3",
    "Soundloop_4",
    "Soundloop_5",
    "Soundloop_6",
    "Soundloop_7",
    "sounddeath",
    "SSNightDead",
    "door_open_sound_id",
    "door_close_sound_id",
    "dawnshot",
    "dayshot",
    "duskshot",
    "nightshot",
    "SSFallDead",
    "SSFallAlive",
    "SSLFootGND",
    "SSRFootGND",
    "SSLFootSnow",
    "SSRFootSnow",
    "SSLFootOBJ",
    "SSRFootOBJ",
    "SSFootWater",
    "SSAudio1",
    "SSAudio2",
    "SSAudio3",
    "SSAudio4",
    "SSAudio5",
    "SSAudio6",
    "enginestart",
    "enginestop",
    "enginereverse",
    "enginehighrev",
    "warning",
    "sound_impact",
    "sound_land",
    "sound_rollover",
    "sound_impactorganic",
    "sound_impactwater",
    "rotor_impact",
    "ChuteOpen",
    "ChuteClose",
    "ChuteFlap",
    "FreeFall",
    "drive_repeat",
    "swivel_shift",
    "tumble_hithard",
    "tumble_hitmed",
    "tumble_hitsoft",
    "tumble_skid",
};
static_assert(std::size(SLOT_KEYWORDS) == PROFILE_SLOTS);

constexpr struct {
    const char* keyword;
    Fixed EngineCurve::*value;
} CURVE_KEYWORDS[] = {
    {"medloopfadeinstart", &EngineCurve::medium_fade_in_start},
    {"medloopfadeinend", &EngineCurve::medium_fade_in_end},
    {"medloopfadeoutstart", &EngineCurve::medium_fade_out_start},
    {"medloopfadeoutend", &EngineCurve::medium_fade_out_end},
    {"medlooppitchstart", &EngineCurve::medium_pitch_start},
    {"medlooppitchend", &EngineCurve::medium_pitch_end},
    {"medlooppitchstartp", &EngineCurve::medium_pitch_at_start},
    {"medlooppitchendp", &EngineCurve::medium_pitch_at_end},
    {"crsloopfadeinstart", &EngineCurve::cruise_fade_in_start},
    {"crsloopfadeinend", &EngineCurve::cruise_fade_in_end},
    {"crslooppitchstartp", &EngineCurve::cruise_pitch_at_start},
    {"crslooppitchendp", &EngineCurve::cruise_pitch_at_end},
};

struct ProfileTable {
    SoundProfile* records = nullptr;
    int count = 0, capacity = 0;
} table;

std::span<SoundProfile> Profiles() { return {table.records, static_cast<size_t>(table.count)}; }

template <size_t SIZE> void SetName(char (&name)[SIZE], std::string_view text) { name[text.copy(name, SIZE - 1)] = 0; }

Fixed ReadFraction(const char* text) {
    double value = std::atof(text);
    return std::abs(value) < 32768 ? math_ToFixed(value) : 0;
}

int32_t ReadInteger(const char* text) { return static_cast<int32_t>(std::strtoll(text, nullptr, 10)); }

// `open` is the index of the profile that the line belongs to, or -1.
void snd_ParseProfileLine(const AsciiLine& line, int* open) {
    const char* keyword = line.token[0];
    if (name_Same(keyword, "begin")) {
        *open = snd_AddProfile();
        if (*open >= 0) SetName(table.records[*open].name, line.token[1]);
    }
    if (name_Same(keyword, "end")) *open = -1;
    if (*open < 0) return;

    SoundProfile& profile = table.records[*open];
    for (int slot = 0; slot < PROFILE_SLOTS; ++slot) {
        if (!name_Same(keyword, SLOT_KEYWORDS[slot])) continue;
        SetName(profile.set_names[slot], line.token[1]);
        profile.first[slot] = ReadFraction(line.token[2]);
        profile.second[slot] = ReadFraction(line.token[3]);
        profile.number[slot] = ReadInteger(line.token[4]);
    }
    for (const auto& row : CURVE_KEYWORDS)
        if (name_Same(keyword, row.keyword)) profile.curve.*row.value = ReadInteger(line.token[1]) * ONE_PERCENT;
}

bool Grow() {
    int capacity = table.capacity + GROWTH;
    auto before = reinterpret_cast<uintptr_t>(table.records);
    void* grown = mem_Realloc(table.records, static_cast<size_t>(capacity) * sizeof(SoundProfile), 16);
    if (!grown) return false;
    table.records = static_cast<SoundProfile*>(grown);
    table.capacity = capacity;
    err_Log(text_Format("Sounds: Sound Profile memory expanded, allocated %i, used %i", capacity, table.count));
    if (reinterpret_cast<uintptr_t>(grown) != before)   // items that were bound point into the old one
        main_SoftwareWarning("check sndprof.def pre-allocation", "Warning! (ok to continue)");
    return true;
}

}   // namespace

void snd_InitProfiles() {
    snd_FreeProfiles();
    snd_SetLoopVolume(255);
    snd_UnmuteEffects();
}

void snd_AllocProfiles() {
    snd_FreeProfiles();
    table.records =
        static_cast<SoundProfile*>(mem_Alloc(FIRST_CAPACITY * sizeof(SoundProfile), 16, 0, "Sound Profiles"));
    table.capacity = table.records ? FIRST_CAPACITY : 0;
}

int snd_LoadProfiles(std::string_view fileName) {
    snd_AllocProfiles();
    int open = -1;
    auto parse = [&open](const AsciiLine* line, int) {
        if (line) snd_ParseProfileLine(*line, &open);
        return 0;
    };
    return ParseASCIIFile(fileName, parse, KEY_DEFINITIONS);
}

int snd_AddProfile() {
    if (table.count == table.capacity && !Grow()) return -1;
    new (&table.records[table.count]) SoundProfile;
    return table.count++;
}

void snd_FreeProfiles() {
    mem_Free(table.records);
    table = {};
}

SoundProfile* snd_FindProfile(std::string_view name) {
    for (SoundProfile& profile : Profiles())
        if (name_Same(profile.name, name)) return &profile;
    return table.count ? table.records : nullptr;
}

void snd_ResolveProfileSounds() {
    for (SoundProfile& profile : Profiles())
        for (int slot = 0; slot < PROFILE_SLOTS; ++slot)
            profile.sets[slot] = profile.set_names[slot][0] ? snd_FindSound(profile.set_names[slot]) : nullptr;
}

SndTrigSet* snd_GetObjectSound(const DCB* object, int slot) {
    ASSERT(slot >= 0 && slot < PROFILE_SLOTS);
    if (!object || !object->item || slot < 0 || slot >= PROFILE_SLOTS) return nullptr;
    const PersonDcb* person = dcb_AsPerson(object);
    bool female = person && person->combo && person->combo->female;
    SndTrigSet** sets = female ? object->item->sounds_female : object->item->sounds;
    return sets ? sets[slot] : nullptr;
}
