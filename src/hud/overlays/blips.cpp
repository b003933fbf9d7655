#include "hud/overlays/blips.h"
#include "game/ticks.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <cmath>

static constexpr int BLIP_TICKS = 32 * TICKS_PER_SECOND;
static constexpr int TRACKERS = 251;
static constexpr int TRACKER_FLAGS = BLIP_ON_TOP | BLIP_FIXED | 0x4;

std::array<MapBlip, BLIPS_MAIN + BLIPS_SECOND + BLIPS_FIXED> mapBlips;
static std::array<ObjectTracker, TRACKERS> trackers;

const uint32_t mapColours[MAP_COLOURS] = {
    0xFF707070, 0xFF204080, 0xFF204080, 0xFF204080, 0xFF802020, 0xFF802020, 0xFF808000, 0xFF008000, 0xFF907000,
    0xFF802020, 0xFF304080, 0xFF208020, 0xFF208020, 0xFF800080, 0x7FFFFFFF, 0x7F7F7F7F, 0xFFFFFFFF, 0xFF000000,
    0xFF208020, 0xFF304080, 0xFFFFFF00, 0xFF802020, 0xFFFF027F, 0xFF7F4000, 0xFF3F3F3F, 0x00000000,
};

uint32_t blip_TeamColour(int team) {
    return mapColours[team == 1 ? MAP_COLOUR_TEAM_1 : team == 2 ? MAP_COLOUR_TEAM_2 : MAP_COLOUR_NEUTRAL];
}

void blip_ClearAll() {
    mapBlips.fill({});
    trackers.fill({});
}

static void Remove(MapBlip* blip) {
    blip->life = 0;
    blip->handle = DCB_NONE;
}

MapBlip* blip_Add(int kind, int flags, int level, uint32_t colour, FixedVec position, DcbHandle handle) {
    if (flags & BLIP_REMOVE) return nullptr;
    auto part = flags & BLIP_FIXED ? blip_FixedPart() : flags & BLIP_LASTING ? blip_SecondPart() : blip_MainPart();
    auto free = std::ranges::find_if(part, [](const MapBlip& b) { return b.handle == DCB_NONE || b.life == 0; });
    if (free == part.end()) return nullptr;
    *free = {.handle = handle,
             .kind = static_cast<uint8_t>(kind),
             .flags = static_cast<uint8_t>(flags),
             .level = static_cast<uint8_t>(level),
             .position = position,
             .colour = colour,
             .life = BLIP_TICKS};
    return &*free;
}

MapBlip* blip_Set(MapBlip* blip, int kind, int flags, const FixedVec* position, uint32_t colour) {
    if (!blip) return nullptr;
    blip->kind = static_cast<uint8_t>(kind);
    blip->flags = static_cast<uint8_t>(flags);
    blip->life = BLIP_TICKS;
    if (colour) blip->colour = colour;
    if (position) blip->position = *position;
    if (flags & BLIP_REMOVE) Remove(blip);
    return blip;
}

// --- From the host

// Indices from 33 on name the entries from 16 on. False: it names no colour, and the blip stays as it is.
static bool ColourOfIndex(int index, uint32_t* colour) {
    constexpr int UPPER_RANGE = 32, UPPER_SHIFT = 17;
    if (index >= 0 && index < MAP_COLOURS) {
        *colour = mapColours[index];
        return true;
    }
    if (index <= UPPER_RANGE || index - UPPER_SHIFT >= MAP_COLOURS) return false;
    *colour = mapColours[index - UPPER_SHIFT];
    return *colour >> 24 != 0;
}

static MapBlip* FindByHandle(DcbHandle handle) {
    for (std::span<MapBlip> part : {blip_FixedPart(), std::span<MapBlip>(mapBlips)})
        if (auto found = std::ranges::find(part, handle, &MapBlip::handle); found != part.end()) return &*found;
    return nullptr;
}

void blip_Update(DcbHandle handle, int kind, int colourIndex, int flags, int level) {
    const DCB* object = dcb_FromHandle(handle);
    uint32_t colour = 0;
    if (!object || !ColourOfIndex(colourIndex, &colour)) return;
    // A house is sent once, so it must not age. Zones are sent again and again.
    if (dcb_PoolOf(object) == POOL_STATIC && object->zone == 0) flags |= BLIP_LASTING;

    MapBlip* blip = FindByHandle(handle);
    if (!blip) {
        blip_Add(kind, flags, level, colour, object->pose.position, handle);
    } else if (flags & BLIP_REMOVE) {
        Remove(blip);
    } else {
        blip_Set(blip, kind, flags, &object->pose.position, 0);
        blip->colour = colour;
        blip->level = static_cast<uint8_t>(level);
    }
}

void blip_ApplyList(std::span<const BlipListEntry> list) {
    for (const BlipListEntry& e : list) blip_Update(e.handle, e.kind, e.colour_index, e.flags, e.level);
}

void blip_Track(DCB* object, FixedVec position, int life, int type, int radiusMetres) {
    if (!object) return;
    auto tracker = std::ranges::find(trackers, object, &ObjectTracker::object);
    if (tracker == trackers.end()) tracker = std::ranges::find(trackers, 0, &ObjectTracker::life);
    if (tracker == trackers.end()) return;
    *tracker = {object, position, radiusMetres * FIXED_ONE, life, tracker->blip, static_cast<uint8_t>(type)};

    int kind = type == TRACKER_RADIO ? BLIP_RADIO_MARK : BLIP_PULSING_RING;
    uint32_t colour = blip_TeamColour(object->team);
    if (tracker->blip)
        blip_Set(tracker->blip, kind, TRACKER_FLAGS, &position, colour);
    else
        tracker->blip = blip_Add(kind, TRACKER_FLAGS, 0, colour, position, dcb_HandleOf(object));
    if (tracker->blip) tracker->blip->radius = tracker->radius;
}

// --- Ageing

static void AgeTracker(ObjectTracker* tracker, int ticks) {
    MapBlip* blip = tracker->blip;
    if (blip) {
        blip_Set(blip, blip->kind, blip->flags, /*position=*/nullptr, 0);
        blip->handle = dcb_HandleOf(tracker->object);
        blip->life = std::max(blip->life, 1);
    }
    tracker->life -= ticks;
    if (tracker->life > 0) return;
    if (blip) blip_Set(blip, blip->kind, BLIP_REMOVE, /*position=*/nullptr, 0);
    *tracker = {};
}

void blip_Age(int ticks) {
    for (MapBlip& blip : blip_MainPart()) {
        if (blip.handle == DCB_NONE) continue;
        blip.life -= ticks;
        if (blip.life <= 0) Remove(&blip);
    }
    for (MapBlip& blip : blip_FixedPart()) blip.life = std::max(blip.life - ticks, 0);
    for (ObjectTracker& tracker : trackers)
        if (tracker.life > 0) AgeTracker(&tracker, ticks);
}

// --- Questions

DCB* blip_GetObject(const MapBlip& blip) {
    if (blip.handle == DCB_NONE || (blip.flags & BLIP_FIXED)) return nullptr;
    DCB* object = dcb_FromHandle(blip.handle);
    return object && object->item ? object : nullptr;
}

MapBlip* blip_FindByObject(const DCB* object) {
    DcbHandle handle = dcb_HandleOf(object);
    if (handle == DCB_NONE) return nullptr;
    for (MapBlip& blip : mapBlips)
        if (blip.handle == handle && !(blip.flags & BLIP_FIXED)) return &blip;
    return nullptr;
}

bool blip_FindNearestTracker(FixedVec point, int type, int team, uint32_t* distance, const ObjectTracker** tracker) {
    constexpr double FARTHEST = 0x7FFF0000;
    uint32_t least = UINT32_MAX;
    const ObjectTracker* nearest = nullptr;
    for (const ObjectTracker& t : trackers) {
        if (t.life == 0 || t.type != type || (team != 0 && t.object->team != team)) continue;
        double dx = static_cast<double>(t.position.x) - point.x, dy = static_cast<double>(t.position.y) - point.y;
        auto away = static_cast<uint32_t>(std::min(std::sqrt(dx * dx + dy * dy), FARTHEST));
        if (away >= least) continue;
        least = away;
        nearest = &t;
    }
    if (distance) *distance = least;
    if (tracker) *tracker = nearest;
    return nearest != nullptr;
}

int blip_GetCategory(const MapBlip& blip) {
    static constexpr uint8_t CATEGORY_OF_KIND[] = {
        0, 0, 2, 3, 2, 0, 0, 0, 3, 0,   // 0 to 9
        1, 1, 2, 2, 3, 1, 2, 2, 1, 0,   // 10 to 19
        0, 0, 0, 3, 3, 1, 0, 0, 0, 2,   // 20 to 29
    };
    return blip.kind < std::size(CATEGORY_OF_KIND) ? CATEGORY_OF_KIND[blip.kind] : 0;
}
