// Sound-trigger banks. The game plays no files but sets: a set has up to eight layers that sound together, a layer up
// to eight members of which one is chosen, and a member points at an entry, which names a sample file.
// The caller owns the bank's record; samples are loaded when they are needed. Playing is in sets.h. Main thread only.
// Safe without a device.
#pragma once
#include <cstdint>
#include <span>
#include <string_view>

struct AudioSample;

inline constexpr size_t SET_LAYERS_MOST = 8, LAYER_MEMBERS_MOST = 8;
inline constexpr int NO_GROUP = -1;

struct SndTrigEntry {
    char name[29] = {};
    bool present = true;
    uint8_t volume = 0;                // of dialogue lines
    const char* file_name = nullptr;   // null in a bank of the older kind
    AudioSample* sample = nullptr;     // null: not resident
    bool unloadable = false;           // its file is not read again until the bank's samples are flushed or expired
    int group = NO_GROUP;              // of its sample's block
};

// Pitches are 16.16; a random share of the range is added.
struct SndTrigMember {
    SndTrigEntry* entry = nullptr;   // null only in a bank without entries
    int32_t pitch = 0;
    uint32_t pitch_range = 0;
    int volume = 0;   // 0 to 255
    int spread = 0;   // 0 to 255; it caps the volume
};

// The views, and LAYER_CONDITION, are also the bits of sndtrig_SetConditions.
enum LayerFlag : uint32_t {
    LAYER_DIRECTIONAL = 0x01,   // without it the layer comes from ahead
    LAYER_FIRST_PERSON = 0x02,
    LAYER_OUTSIDE_VIEW = 0x04,
    LAYER_SEQUENTIAL = 0x10,
    LAYER_CONDITION = 0x20,
    LAYER_KEEP = 0x40,   // its samples do not expire
    LAYER_SHUFFLED = 0x80,
    LAYER_IN_CYCLE = 0x100,   // a shuffled layer is on its way round
};

struct SndTrigLayer {
    std::span<SndTrigMember> members;
    uint32_t flags = 0;    // LayerFlag
    int far_metres = 0;    // silent from here on; 0: as loud everywhere
    int near_metres = 0;   // it fades in up to here
    uint16_t next = 0, cycle_start = 0;
};

enum SetFlag : uint32_t { SET_MATCHES_CONDITION = 0x1 };

struct SndTrigSet {
    char name[25] = {};
    int32_t pitch = 0;
    uint32_t pitch_range = 0;
    uint32_t flags = 0;   // SetFlag
    std::span<SndTrigLayer> layers;
    uint32_t last_played_ms = 0;   // 0: never, or its samples have expired
};

struct SndTrigBank {
    bool loaded = false;
    char file_name[128] = {};
    int group = NO_GROUP;   // of its blocks of memory
    std::span<SndTrigEntry> entries;
    std::span<SndTrigSet> sets;
    std::span<uint8_t> triggers;   // kept as they are; nothing here reads them
    std::span<char> file_names;
};

// 1, at once when the record is loaded. 0 for a missing file, and with one line in the log for a damaged one.
int sndtrig_LoadBank(std::string_view fileName, SndTrigBank* bank, int group);
int sndtrig_OpenBank(std::string_view fileName, SndTrigBank* bank);   // without a group

// Names in any case; the first of that name. Null, or -1, for a null bank too.
SndTrigSet* sndtrig_FindSet(std::string_view name, SndTrigBank* bank);
SndTrigEntry* sndtrig_FindEntry(std::string_view name, SndTrigBank* bank);
int sndtrig_GetEntryVolume(std::string_view name, SndTrigBank* bank);
AudioSample* sndtrig_GetEntrySample(std::string_view name, SndTrigBank* bank);
AudioSample* sndtrig_LoadEntrySample(SndTrigEntry* entry);   // unless it is resident

// These free only what no channel plays.
void sndtrig_FreeIdleEntrySamples(SndTrigBank* bank);
void sndtrig_FreeIdleSamples(SndTrigSet* set, bool force);   // forced: also of layers that keep theirs
void sndtrig_ExpireBank(SndTrigBank* bank, int seconds);     // of the sets that were last played before that

// These free whatever plays, and stop it.
void sndtrig_FreeEntrySamples(SndTrigBank* bank);
void sndtrig_UnloadSamples(SndTrigBank* bank);   // those that sets use
void sndtrig_FlushBank(SndTrigBank* bank);       // all; the tables stay
void sndtrig_FreeSets(SndTrigBank* bank);
void sndtrig_CloseBank(SndTrigBank* bank);   // null is ignored
