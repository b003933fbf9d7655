// Map blips: what the overhead map marks besides the ground and the players. The host's messages keep the table fresh;
// what is not named again leaves it after 32 seconds. Trackers keep a ring on the map for a while.
// hud/map/ draws them.
// Safe without a device.
#pragma once
#include "world/objects/dcb/dcb.h"
#include <array>
#include <span>

// A kind is the frame of the map's icon strip, or one of two rings.
enum BlipKind : uint8_t {
    BLIP_OBJECT = 0,
    BLIP_WAYPOINT = 1,
    BLIP_FLAG = 2,
    BLIP_PERSON = 3,
    BLIP_GUN = 4,
    BLIP_KIND_5 = 5,
    BLIP_FLAG_BAY = 6,
    BLIP_ARROW = 7,
    BLIP_DEAD = 8,
    BLIP_LARGE = 9,   // drawn a fifth larger
    BLIP_NEEDS_MEDIC = 14,
    BLIP_WANTS_RIDE = 23,
    BLIP_RADIO_MARK = 24,
    BLIP_OTHER_ZONE = 26,
    BLIP_OWN_ZONE = 27,
    BLIP_TARGET = 28,
    BLIP_PULSING_RING = 253,
    BLIP_IMPACT_RING = 254,
};
enum BlipFlag : uint8_t {
    BLIP_LASTING = 0x10,   // lies in the second part, which does not age
    BLIP_REMOVE = 0x20,
    BLIP_FIXED = 0x40,   // a position, no object
    BLIP_ON_TOP = 0x80,
};
inline constexpr int BLIP_LEVEL_SHOWN = 64;   // of a zone: from this level on it is in play

struct MapBlip {
    DcbHandle handle = DCB_NONE;
    uint8_t kind = 0;    // BlipKind
    uint8_t flags = 0;   // BlipFlag
    uint8_t level = 0;
    FixedVec position;
    uint32_t colour = 0;   // 0xAARRGGBB, half bright
    int32_t life = 0;      // ticks
    Fixed radius = 0;      // of a ring
};

enum TrackerType : uint8_t { TRACKER_DESIGNATED = 1, TRACKER_RADIO = 3 };
struct ObjectTracker {
    DCB* object = nullptr;
    FixedVec position;
    Fixed radius = 0;
    int32_t life = 0;   // ticks; 0: free
    MapBlip* blip = nullptr;
    uint8_t type = 0;   // TrackerType
};

inline constexpr int BLIPS_MAIN = 328, BLIPS_SECOND = 328, BLIPS_FIXED = 504;
extern std::array<MapBlip, BLIPS_MAIN + BLIPS_SECOND + BLIPS_FIXED> mapBlips;
inline std::span<MapBlip> blip_MainPart() { return std::span(mapBlips).first(BLIPS_MAIN); }
inline std::span<MapBlip> blip_SecondPart() { return std::span(mapBlips).subspan(BLIPS_MAIN, BLIPS_SECOND); }
inline std::span<MapBlip> blip_FixedPart() { return std::span(mapBlips).last(BLIPS_FIXED); }

enum MapColour { MAP_COLOUR_TEAM_2 = 9, MAP_COLOUR_TEAM_1 = 10, MAP_COLOUR_NEUTRAL = 12, MAP_COLOURS = 26 };
extern const uint32_t mapColours[MAP_COLOURS];
uint32_t blip_TeamColour(int team);

void blip_ClearAll();
// Null: its part is full, or the flags say BLIP_REMOVE.
MapBlip* blip_Add(int kind, int flags, int level, uint32_t colour, FixedVec position, DcbHandle handle);
// Gives it a new life. A null position and colour 0 leave those as they are.
MapBlip* blip_Set(MapBlip* blip, int kind, int flags, const FixedVec* position, uint32_t colour);

// What a host sends. Handles and colours that name nothing are ignored.
struct BlipListEntry {
    DcbHandle handle = DCB_NONE;
    uint8_t kind = 0, colour_index = 0, flags = 0, level = 0;
};
void blip_Update(DcbHandle handle, int kind, int colourIndex, int flags, int level);
void blip_ApplyList(std::span<const BlipListEntry> list);
void blip_Track(DCB* object, FixedVec position, int life, int type, int radiusMetres);

void blip_Age(int ticks);   // in every world tick

DCB* blip_GetObject(const MapBlip& blip);   // null: it is free or fixed, or its object is gone
MapBlip* blip_FindByObject(const DCB* object);
// By the distance over the ground; team 0: of any. Without one the distance is 0xFFFFFFFF. Either result may be null.
bool blip_FindNearestTracker(FixedVec point, int type, int team, uint32_t* distance, const ObjectTracker** tracker);
int blip_GetCategory(const MapBlip& blip);   // 0 to 3: the pass that draws it
