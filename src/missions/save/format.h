// The file of a saved game, ".bmx". All numbers are little-endian.
//
//      0     4  size of this header, 1064          80   4  ticks played
//      4     4  tag "701B"                         84   4  statistics number of the weapon in hand
//      8    24  mission file                       88 128  reserved, 0xFF
//     32    24  label                             216  37  entries of 16 bytes, one for each section:
//     56     4  stamp of the mission file                  offset, count, size of one, 0
//     60 4 x 4  conditions met: win, lose;        808 256  reserved, 0xFF
//               and announced: win, lose         1064      the sections, which only their entries find
//     76     4  load parity of the events
//
// Objects are named by their handles, weapons by their statistics numbers, ammunition and items by their index: no
// address ever gets into the file.
#pragma once
#include "missions/events.h"
#include "world/objects/dcb/dcb.h"
#include <array>

inline constexpr size_t SAVE_HEADER_SIZE = 1064, SAVE_ENTRIES_AT = 216, SAVE_ENTRY_SIZE = 16;
inline constexpr size_t SAVE_TEXT = 24;   // with the NUL
inline constexpr uint32_t SAVE_TAG = 0x42313037;

enum SaveSection {
    SAVED_STATIC = 0,
    SAVED_MOVING = 1,
    SAVED_PEOPLE = 2,   // without the player
    SAVED_PLAYER = 3,   // their own record, and uncounted behind it their object's
    SAVED_MARKERS = 4,
    SAVED_AMMO = 5,
    SAVED_ROUNDS = 6,
    SAVED_RELATIONS = 7,   // to 18
    SAVED_EVENTS = 19,
    SAVED_TRIGGERS = 20,
    SAVED_ACTIONS = 21,
    SAVED_GROUP_POINTS = 22,
    SAVED_SSN_POINTS = 23,
    SAVED_FADERS = 24,
    SAVED_GROUPS = 25,
    SAVED_SCORE = 26,
    SAVED_SCRIPTS = 27,
    SAVED_MUSIC = 28,
    SAVED_AIRLIFT = 29,
    SAVED_RESERVED = 30,
    SAVED_HUD = 31,
    SAVED_ENVIRONMENT = 32,
    SAVED_SESSION = 33,   // what no other section has a place for; its first word is the checksum of the file
    SAVED_TAILS = 34,     // of the objects: what the record below has no place for, in the order of their sections
    SAVED_SLOTS = 35,
    SAVED_LIGHTS = 36,
    SAVE_SECTIONS = 37,
};

struct SaveEntry {
    uint32_t offset = 0, count = 0, size = 0;
};
using SaveEntries = std::array<SaveEntry, SAVE_SECTIONS>;

// One object. objects.cpp lists the fields.
inline constexpr size_t SAVED_OBJECT_SIZE = 1192;
struct SaveObjectRecord {
    std::array<uint8_t, SAVED_OBJECT_SIZE> bytes = {};
};
enum SaveMode { MODE_RESTORE = 0, MODE_SAVE = 1 };   // of a category's handler

inline constexpr size_t SAVED_PLAYER_SIZE = 12632, SAVED_AMMO_SIZE = 4656, SAVED_SLOT_SIZE = 100;
inline constexpr size_t SAVED_ROUND_SIZE = 76, SAVED_GROUP_SIZE = 36, SAVED_SCORE_SIZE = 132;
inline constexpr size_t EVENT_SIZE = 24, TRIGGER_SIZE = 32, ACTION_SIZE = 32;
