#include "missions/load/bms.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/bytes/crc.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/loadout.h"
#include "menu/errors.h"
#include "missions/load/create.h"
#include "missions/load/markup.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <utility>

// A ".bms" file, in this order and without gaps:
//
//     header                       616 bytes, see records.cpp
//     weapon list, availability    as long as the header says, at most 2048 each
//     items, decorations, markers, organics    172 bytes an object
//     128 routes                   flags, count, 32 markers
//     64 groups                    value A, unused, value B, value C, 16 bytes unused
//     640 bytes                    not used
//     areas                        id, six bounds, flags and three bytes more
//     events                       see events.h
//     zones                        their number; then two corners, kind and two values

static uint32_t stamp = NO_STAMP;

static constexpr size_t SPARE_BLOCK = 32 * 20;
static constexpr size_t ROUTE_SIZE = 8 + 4 * ROUTE_POINTS, GROUP_SIZE = 32, AREA_SIZE = 32, ZONE_SIZE = 36;

static bool ReadWhole(std::string_view fileName, bool fromDisk, Bytes* data) {
    return fromDisk ? file_ReadDiskAll(fileName, data) : file_ReadAll(fileName, data);
}

// --- Reading

// Everything that a damaged or foreign file can get wrong is told through this, with the file's name.
struct Complaints {
    std::string_view fileName;
    void operator()(const std::string& line) const {
        log_Problem("%.*s: %s", static_cast<int>(fileName.size()), fileName.data(), line.c_str());
    }
};

struct ObjectBlock {
    const char* name;
    int32_t MissionHeader::*count;
    int most;
    std::vector<MissionObjectRecord> MissionFile::*records;
};
static constexpr ObjectBlock BLOCKS[] = {
    {"items", &MissionHeader::item_count, MOVING_MOST, &MissionFile::items},
    {"decorations", &MissionHeader::decoration_count, STATIC_MOST, &MissionFile::decorations},
    {"markers", &MissionHeader::marker_count, MARKERS_MOST, &MissionFile::markers},
    {"organics", &MissionHeader::organic_count, PEOPLE_MOST, &MissionFile::organics},
};

// Empty when they fit.
static std::string DescribeSurplus(const MissionHeader& header, const ObjectBlock& block) {
    int stated = header.*block.count;
    return stated > block.most ? text_Format("Too many %s %i (max is %i)", block.name, stated, block.most) : "";
}

static void ReadObjects(ByteReader* file, const ObjectBlock& block, MissionFile* mission, const Complaints& complain) {
    int stated = mission->header.*block.count;
    if (std::string surplus = DescribeSurplus(mission->header, block); !surplus.empty()) complain(surplus);
    uint64_t there = std::min<uint64_t>(static_cast<uint64_t>(stated), file->Left() / OBJECT_SIZE);
    auto& records = mission->*block.records;
    records.resize(std::min<size_t>(there, static_cast<size_t>(block.most)));
    for (MissionObjectRecord& record : records) mission_ReadObject(file, &record);
    file->Skip((static_cast<size_t>(stated) - records.size()) * OBJECT_SIZE);   // fails when the file ends before
    mission->header.*block.count = static_cast<int32_t>(records.size());
}

static void ReadRoutes(ByteReader* file, MissionFile* mission, const Complaints& complain) {
    for (MissionRoute& route : mission->routes) {
        ByteReader part = file->Part(ROUTE_SIZE);
        route.flags = part.U32();
        route.count = part.U32();
        for (uint32_t& point : route.points) point = part.U32();
        int number = static_cast<int>(&route - mission->routes);
        if (route.count > ROUTE_POINTS) {
            complain(text_Format("route %i has %u points (max is %i)", number, route.count, ROUTE_POINTS));
            route.count = ROUTE_POINTS;
        }
        auto missing = std::count_if(route.points, route.points + route.count,
                                     [&](uint32_t point) { return point >= mission->markers.size(); });
        if (missing)
            complain(text_Format("route %i: %i of its markers are not there", number, static_cast<int>(missing)));
        if (route.count == 1) route.flags |= ROUTE_ENDS;
    }
}

static void ReadAreas(ByteReader* file, MissionFile* mission, const Complaints& complain) {
    int stated = mission->header.area_count;
    if (stated < 0 || stated > MISSION_AREAS) complain(text_Format("%i areas (max is %i)", stated, MISSION_AREAS));
    if (!file->Fits(static_cast<uint64_t>(std::max(stated, 0)), AREA_SIZE)) file->Fail();
    for (int i = 0; i < stated && file->Fits(1, AREA_SIZE); ++i) {
        ByteReader r = file->Part(AREA_SIZE);
        MissionArea area = {r.I32(), r.I32(), r.I32(), r.I32(), r.I32(), r.I32(), r.I32(), r.U8()};
        if (i < MISSION_AREAS) mission->areas.push_back(area);
    }
    mission->header.area_count = static_cast<int16_t>(mission->areas.size());
}

static void ReadZones(ByteReader* file, MissionFile* mission, const Complaints& complain) {
    uint32_t stated = file->U32();
    if (stated > MISSION_ZONES) complain(text_Format("%u zones (max is %i)", stated, MISSION_ZONES));
    if (!file->Fits(std::min<uint32_t>(stated, MISSION_ZONES), ZONE_SIZE)) file->Fail();
    for (uint32_t i = 0; i < std::min<uint32_t>(stated, MISSION_ZONES) && file->Fits(1, ZONE_SIZE); ++i) {
        ByteReader r = file->Part(ZONE_SIZE);
        MissionZone zone;
        zone.low = {r.I32(), r.I32(), r.I32()};
        zone.high = {r.I32(), r.I32(), r.I32()};
        if (zone.low.x > zone.high.x) std::swap(zone.low.x, zone.high.x);
        if (zone.low.y > zone.high.y) std::swap(zone.low.y, zone.high.y);
        if (zone.low.z > zone.high.z) std::swap(zone.low.z, zone.high.z);
        zone.kind = r.I32();
        zone.value1 = r.I32();
        zone.value2 = r.I32();
        mission->zones.push_back(zone);
    }
}

// False: one of them has an impossible length. What lies beyond the most is read and dropped.
static bool ReadLists(ByteReader* file, const MissionHeader& header, std::string* weapons, std::string* available) {
    bool sound = true;
    auto take = [&](int length) {
        auto bytes = file->Take(static_cast<size_t>(std::max(length, 0)));
        sound = sound && length >= 0 && static_cast<size_t>(length) <= WEAPON_LIST_MOST;
        return std::string(bytes.begin(), bytes.end()).substr(0, WEAPON_LIST_MOST);
    };
    *weapons = mission_NormaliseWeaponList(take(header.weapon_length));
    *available = take(header.available_length);
    return sound && !file->Failed();
}

static bool HasNegativeCount(const MissionHeader& header) {
    return std::any_of(std::begin(BLOCKS), std::end(BLOCKS), [&](const ObjectBlock& b) { return header.*b.count < 0; });
}

bool bms_Read(std::span<const uint8_t> data, std::string_view fileName, MissionFile* mission) {
    Complaints complain{fileName};
    ByteReader file(data);
    *mission = {};
    if (!mission_ReadHeader(&file, &mission->header)) {
        complain("not a mission, or from too old a version");
        return false;
    }
    if (HasNegativeCount(mission->header)) {
        complain("a negative number of objects");
        return false;
    }
    if (!ReadLists(&file, mission->header, &mission->weapons, &mission->available))
        complain("its weapon lists are damaged");
    for (const ObjectBlock& block : BLOCKS) ReadObjects(&file, block, mission, complain);
    ReadRoutes(&file, mission, complain);
    for (MissionGroup& group : mission->groups) {
        ByteReader part = file.Part(GROUP_SIZE);
        group.designer_values[0] = part.I32();
        part.Skip(4);
        group.designer_values[1] = part.I32();
        group.designer_values[2] = part.I32();
    }
    file.Skip(SPARE_BLOCK);
    ReadAreas(&file, mission, complain);
    evt_ReadBlock(&file, &mission->events);
    ReadZones(&file, mission, complain);
    if (file.Failed()) complain("the file ends too early; what is there is used");
    return true;
}

// --- Writing

Bytes bms_Write(const MissionFile& mission) {
    ByteWriter file;
    MissionHeader header = mission.header;
    header.version = MISSION_VERSION;
    for (const ObjectBlock& block : BLOCKS) header.*block.count = static_cast<int32_t>((mission.*block.records).size());
    header.event_count = static_cast<int32_t>(mission.events.events.size());
    header.area_count = static_cast<int16_t>(mission.areas.size());
    header.weapon_length = static_cast<int16_t>(mission.weapons.size());
    header.available_length = static_cast<int16_t>(mission.available.size());
    mission_WriteHeader(&file, header);
    file.Put(mission.weapons.data(), mission.weapons.size());
    file.Put(mission.available.data(), mission.available.size());
    for (const ObjectBlock& block : BLOCKS)
        for (const MissionObjectRecord& record : mission.*block.records) mission_WriteObject(&file, record);
    for (const MissionRoute& route : mission.routes) {
        file.U32(route.flags);
        file.U32(route.count);
        for (uint32_t point : route.points) file.U32(point);
    }
    for (const MissionGroup& group : mission.groups) {
        for (int32_t value : {group.designer_values[0], 0, group.designer_values[1], group.designer_values[2]})
            file.I32(value);
        file.Zeros(GROUP_SIZE - 16);
    }
    file.Zeros(SPARE_BLOCK);
    for (const MissionArea& a : mission.areas) {
        for (int32_t value : {a.id, a.x0, a.x1, a.y0, a.y1, a.z0, a.z1}) file.I32(value);
        file.U32(a.flags);
    }
    evt_WriteBlock(&file, mission.events);
    file.U32(static_cast<uint32_t>(mission.zones.size()));
    for (const MissionZone& z : mission.zones)
        for (int32_t value : {z.low.x, z.low.y, z.low.z, z.high.x, z.high.y, z.high.z, z.kind, z.value1, z.value2})
            file.I32(value);
    return file.Release();
}

// --- Building the world

static void CreateObjects(int pool, const std::vector<MissionObjectRecord>& records) {
    for (size_t i = 0; i < records.size(); ++i)
        mission_CreateObject(dcb_GetObject(pool, static_cast<int>(i)), records[i], /*texts=*/true);
    dcb_SetCount(pool, static_cast<int>(records.size()));   // rejected ones leave gaps: routes name markers by place
}

void bms_Build(const MissionFile& mission, std::string_view fileName) {
    missionxml_Reset();
    wac_InitGroups();
    mission_Reset();
    mission_Header = mission.header;
    mission_Header.area_count = static_cast<int16_t>(mission.areas.size());
    CreateObjects(POOL_MOVING, mission.items);
    CreateObjects(POOL_STATIC, mission.decorations);
    CreateObjects(POOL_MARKERS, mission.markers);
    CreateObjects(POOL_PEOPLE, mission.organics);
    std::copy(std::begin(mission.routes), std::end(mission.routes), mission_Routes);
    std::copy(std::begin(mission.groups), std::end(mission.groups), mission_Groups);
    std::copy(mission.areas.begin(), mission.areas.end(), mission_Areas);
    evt_Load(mission.events);
    std::copy(mission.zones.begin(), mission.zones.end(), mission_Zones);
    mission_ZoneCount = static_cast<int>(mission.zones.size());
    mission_SpawnAllAttachments();
    mission_ReportFaults(fileName);
}

// --- Weapon lists

static std::string_view NextText(std::string_view* list) {
    std::string_view whole = *list, text = whole.substr(0, whole.find('\0'));
    *list = whole.substr(std::min(text.size() + 1, whole.size()));
    return text;
}

// Is it a weapon's name where a number is expected?
static bool IsName(std::string_view text) {
    if (text.empty()) return true;
    if (std::atol(std::string(text).c_str()) != 0) return false;
    if (text[0] == '+' || text[0] == '-') text.remove_prefix(1);
    return std::any_of(text.begin(), text.end(), [](unsigned char c) { return std::isalpha(c); });
}

std::string mission_NormaliseWeaponList(std::string_view list) {
    std::string out;
    for (std::string_view name; !(name = NextText(&list)).empty();) {
        std::string record = std::string(name) + '\0';
        for (int i = 0; i < 2; ++i) record += std::string(NextText(&list)) + '\0';
        std::string_view rest = list;
        std::string_view number = NextText(&rest);
        if (IsName(number)) {
            record += "-1";
        } else {
            record += number;
            list = rest;
        }
        record += '\0';
        if (out.size() + record.size() + 1 > WEAPON_LIST_MOST) break;
        out += record;
    }
    if (!out.empty()) out += '\0';
    return out;
}

// Only what the player may have; a knife when that is nothing.
static void SetLoadout(std::string_view list) {
    if (list.empty()) return;
    std::string kept;
    while (!list.empty() && list[0]) {
        std::string_view start = list;
        std::string_view name = NextText(&list);
        for (int i = 0; i < 3; ++i) NextText(&list);
        if (wpn_GetDefByName(name)) kept += start.substr(0, start.size() - list.size());
    }
    using namespace std::string_literals;
    if (kept.empty()) kept = "WPN_KNIFE\0-1\0-1\0-1\0"s;
    loadout_SetMissionWeapons(&game_Start.loadout, kept.c_str());
}

// --- Mission start

uint32_t mission_GetStamp() { return stamp; }

void mission_ComputeStamp(std::span<const uint8_t> file) { stamp = crc_Compute(file.data(), file.size()); }

bool mission_CheckBmsHeader(std::string_view fileName, bool fromDisk) {
    stamp = NO_STAMP;
    Bytes data;
    if (!ReadWhole(fileName, fromDisk, &data)) {
        if (file_GetSize(fileName) >= 0) mem_DumpStatsToFile("_crcfail.txt");
        return false;
    }
    mission_ComputeStamp(data);
    ByteReader file(data);
    MissionHeader header;
    if (!mission_ReadHeader(&file, &header) || HasNegativeCount(header)) return false;
    mission_Header = header;
    for (const ObjectBlock& block : BLOCKS)
        if (std::string surplus = DescribeSurplus(header, block); !surplus.empty())
            main_SoftwareWarning("Error", surplus.c_str());
    return true;
}

bool mission_LoadBms(std::string_view fileName, bool fromDisk) {
    Bytes data;
    MissionFile mission;
    if (!ReadWhole(fileName, fromDisk, &data) || !bms_Read(data, fileName, &mission)) return false;
    bms_Build(mission, fileName);
    if (game_Role.network_game) return true;
    mission_Header.weapon_length = static_cast<int16_t>(mission.weapons.size());
    SetLoadout(mission.weapons);
    return true;
}

// --- Lists

static bool ReadEntry(const Bytes& data, MissionListEntry* entry) {
    ByteReader file(data);
    if (!mission_ReadHeader(&file, &entry->header)) return false;
    ReadLists(&file, entry->header, &entry->weapons, &entry->available);
    entry->header.weapon_length = static_cast<int16_t>(entry->weapons.size());
    return true;
}

bool mission_ReadListHeader(std::string_view fileName, MissionHeader* header) {
    *header = {};
    bool before = file_SetPreferDisk(false);
    uint8_t data[HEADER_SIZE];
    bool whole = file_ReadAt(fileName, data, 0, HEADER_SIZE) == static_cast<int>(HEADER_SIZE);
    file_SetPreferDisk(before);
    ByteReader file(data, HEADER_SIZE);
    return whole && mission_ReadHeader(&file, header);
}

bool mission_ReadListEntry(std::string_view fileName, MissionListEntry* entry) {
    *entry = {};
    Bytes data;
    return file_ReadAll(fileName, &data) && ReadEntry(data, entry);
}

bool mission_ReadListEntryDisk(std::string_view path, MissionListEntry* entry) {
    *entry = {};
    Bytes data;
    return file_ReadDiskAll(path, &data) && ReadEntry(data, entry);
}

int mission_GameTypeIndex(uint32_t mapFlags) {
    static constexpr std::pair<uint32_t, int> TYPES[] = {
        {MAP_DM, 11}, {MAP_TDM, 1}, {MAP_COOP, 2}, {MAP_TKOTH, 3}, {MAP_KOTH, 4}, {MAP_SD, 5},
        {MAP_AD, 6},  {MAP_CTF, 7}, {MAP_FB, 8},   {MAP_AAS, 9},   {MAP_CAC, 10},
    };
    for (auto [flag, index] : TYPES)
        if (mapFlags & flag) return index;
    return -1;
}
