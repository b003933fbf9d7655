// Debris: 256 pieces of broken things, the oldest of which make space for new ones. vehicles/ throws and moves them.
#pragma once
#include "core/math/fixed.h"
#include "worldrender/particles/handle.h"
#include <string_view>

struct GpmModel;

inline constexpr int DEBRIS_MOST = 256;

enum DebrisFlag : uint8_t { DEBRIS_STAYS = 1, DEBRIS_NO_SCORCH = 2 };   // where it comes to rest

struct DebrisType {
    const char* name;
    float speed;                 // metres a tick
    float scatter;               // how much the wind bends the throw
    float spin_low, spin_high;   // degrees a tick
    float chance;                // 1.0 = always
    uint8_t bounces;
    float restitution;
    const char* trail_effect;
    const char* bounce_effect;
    const char* bounce_sound;
    const char* water_effect;
    const char* water_sound;
    const char* rest_effect;
    const char* rest_sound;
    uint8_t flags;   // DebrisFlag
};

struct Debris {
    GpmModel* model = nullptr;   // null: not in use
    FixedPose pose, previous;
    FixedVec velocity;
    Angle yaw_spin = 0, pitch_spin = 0;
    uint8_t part = 0;   // the one model part it shows, with its pivot at the position
    uint8_t bounces_left = 0;
    uint8_t type_flags = 0;
    bool drawn = false;
    Fixed radius = 0;
    float scale = 1.0f;
    EffectHandle trail;
    const DebrisType* type = nullptr;
    void (*tick)(Debris* piece) = nullptr;
};
extern Debris dcb_Debris[DEBRIS_MOST];

void dcb_ResetDebris();
Debris* dcb_AllocDebris();                         // the next record of the ring, cleared
void dcb_TickDebris();                             // once per world tick
const DebrisType* dcb_GetDebrisType(int number);   // null outside the table
int dcb_FindDebrisType(std::string_view name);     // -1: none
Angle dcb_RandomSpin(float lowDegrees, float highDegrees);
