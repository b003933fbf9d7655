// A track for vehicles without a game around them: flat ground at 10 m, with whatever a test raises or builds on it,
// and vehicles that are boxes. Their motion is the least that a physics core needs: a speed along the hull, and
// gravity.
#pragma once
#include "game/role.h"
#include "game/ticks.h"
#include "support/support.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/body/spin.h"
#include "vehicles/physics/cores/cores.h"
#include "world/env/environment.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <memory>

// Builds a small world for vehicle tests: a fixture fills the global ground, pools and one item
// type, places box-shaped vehicles there and moves them tick by tick. A test shapes the ground,
// puts its vehicles, then ticks them; each tick moves a vehicle first and lets the physics core
// correct it afterwards. Ground, pools and tick counter are globals, so the destructor resets them
// for the next test. Speeds are distances per tick, because velocity is added to the position once
// a tick.
inline constexpr Fixed GROUND = 10 * FIXED_ONE;
inline constexpr Fixed KMH = 293;
// A full circle is 2^32 units. The step through int64_t lets 270 or -90 degrees wrap instead of
// overflowing the conversion from double. It truncates: 90 becomes 1073741823, so a round trip
// through ToDegrees needs a tolerance.
inline Angle Degrees(double degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.711)); }
inline double ToDegrees(Angle a) { return a * (360 / 4294967296.0); }

// A box that is solid, and stands on the whole of its underside.
inline std::unique_ptr<GpmModel> MakeBox(double length, double width, double height) {
    auto model = std::make_unique<GpmModel>();
    CModel& c = model->collision;
    FixedVec half = {math_ToFixed(length / 2), math_ToFixed(width / 2), 0}, top = {0, 0, math_ToFixed(height)};
    // The origin is the middle of the underside: a box of 4.2 by 1.8 by 1.7 spans x -2.1 to 2.1, y
    // -0.9 to 0.9 and z 0 to 1.7.
    c.bounds = c.lowerFootprint = c.baseFootprint = {-half, half + top};
    CVolume volume = {.kind = VOLUME_FOOTPRINT, .bounds = c.bounds, .firstPlane = 0, .planeCount = 6};
    // Normals point outwards with 16384 as one, and the distance is stored negated, so normal *
    // point + distance is 0 on the face and negative inside.
    auto plane = [&c](int x, int y, int z, Fixed distance) {
        CPlane p = {.normal = {}, .distance = -distance};
        p.normal[0] = static_cast<int16_t>(x * 16384);
        p.normal[1] = static_cast<int16_t>(y * 16384);
        p.normal[2] = static_cast<int16_t>(z * 16384);
        c.planes.push_back(p);
    };
    plane(1, 0, 0, half.x), plane(-1, 0, 0, half.x), plane(0, 1, 0, half.y), plane(0, -1, 0, half.y);
    plane(0, 0, 1, top.z), plane(0, 0, -1, 0);
    c.volumes.push_back(volume);
    CObject object = {};
    object.volumeCount = 1;
    c.objects.push_back(object);
    return model;
}

class Track : public testing::Test {
protected:
    Track() {
        math_Init();
        dcb_CreatePools();
        ground_Clear();
        // Samples are in 1/256 m, so this is the same 10 m as GROUND.
        polytrn.heights.assign(GROUND_SIDE * GROUND_SIDE, 10 * 256);
        polytrn.wrapMaskX = polytrn.wrapMaskY = -16;
        for (auto& row : polytrn.sectors)
            for (int& sector : row) sector = 1;
        envState.waterLevel = 0;
        game_WorldTicks = 1000;
        item.mass = 3;
        item.physics = 1;
        item.hp = 1500;
        item.criticaldrain = 32;
        item.spring = 5;
        item.shock = 6;
        // 0xB60B60 is one degree in angle units, rounded down.
        item.max_slope = 50 * 0xB60B60;
        item.slip_slope = 40 * 0xB60B60;
        item.unit_type = 1;
        item.kind = KIND_VEHICLE;
        item.attrib = ITEM_PLAYER_CONTROL;
    }
    ~Track() override {
        dcb_FreePools();
        ground_Clear();
        game_Role = {};
        envState.waterLevel = 0;
        game_WorldTicks = 0;
    }

    // Height in metres at each place of the sample grid, x east and y north.
    static void Shape(const std::function<double(int x, int y)>& height) {
        // Rows run south, so row 3 asks for y = -3. A height of 12.5 is stored as 3200; sixteen
        // bits hold 0 to just under 256 m.
        for (int row = 0; row < GROUND_SIDE; ++row)
            for (int column = 0; column < GROUND_SIDE; ++column)
                polytrn.heights[static_cast<size_t>(row * GROUND_SIDE + column)] =
                    static_cast<uint16_t>(height(column, -row) * 256);
    }

    // The vehicle keeps pointers to the type and the shape, so both must outlive it.
    VehicleDcb* Put(ItemDef* type, const GpmModel& shape, FixedVec at) {
        auto* vehicle = dcb_AsVehicle(dcb_AllocObject(POOL_MOVING, 0));
        vehicle->item_index = 1;
        vehicle->item = type;
        vehicle->model = const_cast<GpmModel*>(&shape);
        vehicle->pose.position = at;
        // The upper corner is the point farthest from the origin, about 2.85 m for the jeep.
        vehicle->size = vehicle->bounds_radius = math_Length(shape.collision.bounds.max);
        vehicle->health = type->hp;
        vehicle->first_fader = -1;
        math_FixedIdentity(&vehicle->spin_matrix);
        // The record is chosen by the vehicle's slot in the moving pool, so slots must stay below
        // eight.
        vehicle->vehicle_ai = &records[vehicle - dcb_Moving().data()];
        dcb_BuildMatrix(&vehicle->matrix, vehicle);
        return vehicle;
    }
    VehicleDcb* PutCar(FixedVec at) { return Put(&item, *jeep, at); }
    // The list is static and shared: a second call changes what an earlier vehicle meets too. It
    // holds at most eight.
    static void Meets(VehicleDcb* vehicle, std::initializer_list<DCB*> others) {
        static DCB* list[8];
        std::copy(others.begin(), others.end(), list);
        vehicle->nearby = list;
        vehicle->nearby_count = static_cast<int>(others.size());
    }

    // The hull's way while the wheels hold, else what it has.
    static void Tick(VehicleDcb* v, const std::function<void()>& core, Fixed gravity = 324) {
        ++game_WorldTicks;
        // Must be saved before the move, or the core would see no motion between the two poses.
        v->previous = v->pose;
        if (!(v->flags & DCB_AIRBORNE) && v->traction) {
            FixedMatrix m;
            math_AnglesToMatrix(&m, v->pose);
            v->velocity = math_Scale(math_GetFixedAxisX(m), v->drive_speed);
        }
        // Gravity also pulls a vehicle that stands, which presses it into the ground for the core
        // to resolve.
        v->velocity.z -= gravity;
        v->pose.position = v->pose.position + v->velocity;
        core();
        // Rebuilt last, since the core may have changed the pose.
        dcb_BuildMatrix(&v->matrix, v);
    }
    static void Drive(VehicleDcb* v, int ticks) {
        for (int i = 0; i < ticks; ++i) Tick(v, [v] { veh_PhysicsWheeled(v, MOVE_LAND); });
    }

    // Cars from PutCar share this type, so a change reaches those already placed; only health was
    // copied.
    ItemDef item;
    std::unique_ptr<GpmModel> jeep = MakeBox(4.2, 1.8, 1.7);
    AiVehicleRecord records[8];
};
