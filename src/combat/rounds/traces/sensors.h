// Sensors: which targets a soldier's eyes, a gunner or the head of a missile perceive, and which they prefer.
// Asked on demand; keeps no state.
#pragma once
#include "core/math/fixed.h"

struct DCB;

inline constexpr int SENSOR_TARGETS_MOST = 128;
inline constexpr int32_t SCORE_EXCLUDED = INT32_MAX;

enum SensorFlag : uint32_t {
    SENSE_RADAR = 0x1,
    SENSE_HEAT = 0x2,
    SENSE_SIGHT_CONE = 0x4,   // with SENSE_SIGHT: only within the cone
    SENSE_ANY_SIDE = 0x8,
    SENSE_SIGHT = 0x10,
    SENSE_PEOPLE = 0x20,
    SENSE_MOVING = 0x40,
    SENSE_STATIC = 0x80,
    SENSE_NEUTRALS = 0x100,
    SENSE_DECOYS = 0x200,
    SENSE_NOT_CARRIER = 0x400,
    SENSE_NO_PATH_TEST = 0x8000,   // the query's own, while it collects
};

// What is preferred. Behaviour profiles carry the numbers.
enum SensorKind {
    PREFER_NOTHING = 0,
    PREFER_NEAR = 1,
    PREFER_MISSILES = 2,
    PREFER_NEAR_2 = 3,
    PREFER_MISSILES_2 = 4,
    PREFER_AHEAD_AND_LOUD = 5,
    PREFER_ON_AXIS = 6,
    PREFER_AS_SOLDIER = 7,
    PREFER_VEHICLES = 8,
    PREFER_AS_SOLDIER_2 = 9,
    PREFER_ONLY_MISSILES = 10,
    PREFER_HEAT = 11,
};

struct SensorQuery {
    FixedPose pose;          // of the sensor
    DCB* object = nullptr;   // who asks
    uint32_t flags = 0;      // SensorFlag
    int kind = PREFER_NOTHING;
    Fixed heat_range = 0, radar_range = 0, sight_range = 0;
    Angle sight_cone = 0, heat_cone = 0, radar_cone = 0;   // half the opening
    int team = 0;
    int count = 0;   // the result: how many were found
};

// A candidate as the sensor has it.
struct SensorContact {
    Fixed distance = 0;
    Angle yaw = 0, pitch = 0;
    Angle off_axis = 0;
};

// The best target that it has a clear path to; null: none. `found`, when given, gets up to `capacity`, the best first.
DCB* trace_BlastQuery(SensorQuery* query, DCB** found, int capacity);
bool trace_SensorTest(DCB* candidate, const SensorQuery& query, SensorContact* contact, const FixedMatrix& sensor,
                      FixedVec origin);
bool trace_SensorTestOne(const SensorQuery& query, DCB* candidate, SensorContact* contact);
int32_t trace_TargetScore(const SensorQuery& query, const DCB* candidate, Fixed distance, Angle offAxis);   // high wins
