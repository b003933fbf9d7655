// Surroundings, where the local player is: the mission's zones, what it stands on, which soldier is near. Rules act on
// it here; music and reverb read what is kept. Once per world tick, after the people have moved.
#pragma once
#include <cstdint>

// The game values that music scripts read, by the number of their word.
enum MusicWord {
    MUSIC_MISSION = 1,       // of the mission's header
    MUSIC_STANDING_ON = 2,   // of the item that the player stands on
    MUSIC_ZONE_5 = 3,
    MUSIC_ZONE_6 = 4,
    MUSIC_SOLDIER_NEAR = 5,   // metres to the nearest hostile soldier, and one; 0 without one
    MUSIC_HUNTED = 6,         // 1: that soldier is after the player
    MUSIC_HEALTH = 7,         // percent
    MUSIC_GAME_OVER = 8,
    MUSIC_ITEM = 10,   // id of what the player stands on
    MUSIC_WORDS = 13
};

struct DCB;

// Of the mission's zones at a place; 0: there is none.
struct ZoneValues {
    int location = 0, music = 0;
    int reverb = 0;   // or the mission's own
    bool operator==(const ZoneValues&) const = default;
};
ZoneValues player_FindZoneValues(const DCB& player);

struct PlayerSurroundings {
    int32_t music[MUSIC_WORDS] = {};
    ZoneValues zones;            // where they stand; a guest hears of them from the host
    int32_t reverb = 0;          // preset
    char nextMission[13] = {};   // the player has walked into a zone that leads there
};
extern PlayerSurroundings player_Surroundings;

void player_ResetSurroundings();   // at mission start
void player_TickUpdate();
