// Computer-controlled vehicles put into a running mission, as the mission's own loader creates them.
#pragma once
#include "missions/load/create.h"
#include "missions/load/records.h"
#include "support/game.h"
#include "vehicles/ai/states/states.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/ground.h"
#include <cstring>

struct FleetMember {
    const char* profile = "tank";
    int type = 1201;
    float x = 0, y = 0;   // metres; the island's middle is a meadow
    int heading = 90;     // compass
    int team = 2;
    int ssn = 0;
};

inline VehicleDcb* fleet_Add(const FleetMember& m) {
    MissionObjectRecord record;
    record.type = m.type;
    record.ssn = m.ssn;
    record.team = static_cast<uint8_t>(m.team);
    record.heading = static_cast<int16_t>(m.heading);
    record.position = {math_ToFixed(m.x), math_ToFixed(m.y), 0};
    record.position.z = polytrn_GetGroundHeight(record.position.x, record.position.y);
    std::memcpy(record.profile, m.profile, std::min(std::strlen(m.profile), sizeof record.profile));
    return dcb_AsVehicle(mission_SpawnObject(record));
}
