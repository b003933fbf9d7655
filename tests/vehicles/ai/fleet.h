// Computer-controlled vehicles put into a running mission, as the mission's own loader creates them.
#pragma once
#include "missions/load/create.h"
#include "missions/load/records.h"
#include "support/game.h"
#include "vehicles/ai/states/states.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include "world/terrain/ground.h"
#include <cstring>
#include <utility>

struct FleetMember {
    const char* profile = "tank";
    int type = 1201;
    float x = 0, y = 0;   // metres; the island's middle is a meadow
    int heading = 90;     // compass
    int team = 2;
    int ssn = 0;
    int object_set = 0;
};

inline PersonDcb* fleet_AddSoldier(float x, float y, int heading, int team) {
    MissionObjectRecord record;
    record.type = 4501;
    record.team = static_cast<uint8_t>(team);
    record.heading = static_cast<int16_t>(heading);
    record.vision_range = record.max_attack = 150;
    record.position = {math_ToFixed(x), math_ToFixed(y), 0};
    record.position.z = polytrn_GetGroundHeight(record.position.x, record.position.y);
    return dcb_AsPerson(mission_SpawnObject(record));
}

inline VehicleDcb* fleet_Add(const FleetMember& m) {
    MissionObjectRecord record;
    record.type = m.type;
    record.ssn = m.ssn;
    record.object_set = static_cast<uint8_t>(m.object_set);
    record.team = static_cast<uint8_t>(m.team);
    record.heading = static_cast<int16_t>(m.heading);
    record.position = {math_ToFixed(m.x), math_ToFixed(m.y), 0};
    record.position.z = polytrn_GetGroundHeight(record.position.x, record.position.y);
    std::memcpy(record.profile, m.profile, std::min(std::strlen(m.profile), sizeof record.profile));
    return dcb_AsVehicle(mission_SpawnObject(record));
}

// With a soldier at its wheel, whom a vehicle that players can drive needs.
inline VehicleDcb* fleet_AddManned(const FleetMember& m) {
    VehicleDcb* vehicle = fleet_Add(m);
    PersonDcb* driver = fleet_AddSoldier(m.x, m.y, m.heading, m.team);
    return vehicle && driver && dcb_TakeSeat(driver, vehicle, SEAT_DRIVER) ? vehicle : nullptr;
}

// A looping route of its own for the vehicle; in metres, as is how near counts as reached, and how high it lies.
inline void fleet_Drive(VehicleDcb* vehicle, int route, std::initializer_list<std::pair<float, float>> points,
                        int radius = 6, int height = 0) {
    MissionRoute& r = mission_Routes[route];
    r = {};
    for (auto [x, y] : points) {
        MissionObjectRecord record;
        record.type = TYPE_WAYPOINT;
        record.radius = radius;
        record.position = {math_ToFixed(x), math_ToFixed(y), 0};
        record.position.z = polytrn_GetGroundHeight(record.position.x, record.position.y);
        record.position.z += height * FIXED_ONE;
        DCB* marker = mission_SpawnObject(record);
        r.points[r.count++] = static_cast<uint32_t>(dcb_GetIndex(POOL_MARKERS, marker));
    }
    vehicle->ai->route_mode = 1;
    vehicle->ai->route = route;
    vehicle->ai->route_point = 0;
    ai_TakeRoute(vehicle);
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, vehicle);
}
