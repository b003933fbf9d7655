// The move frame: what a vehicle does in a tick whatever it drives on. It remembers where it was, burns, rides on what
// it stands on, glides to where the host has it, looks who sits in it, and takes its orders from them. In between
// stands the drive step of its kind, which turns the orders into movement (motions.cpp):
//
//     VehicleMove m = veh_StartMove(vehicle, STYLE_WHEELED);
//     if (veh_BeginMove(&m)) {
//         veh_TakeControls(&m);
//         ... steer, drive, physics, sounds
//     }
//     veh_EndMove(vehicle);
//
// The orders are the heading of the AI record's `goal` and its `current_speed`; aircraft have more.
#pragma once
#include "vehicles/ai/record.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/vehicledcb.h"

struct ItemDef;

enum MoveStyle {
    STYLE_WHEELED,
    STYLE_BIKE,
    STYLE_TRACKED,
    STYLE_BOAT,
    STYLE_PLAIN_WHEELED,   // without `physics`: seven spheres and four springs
    STYLE_PLAIN_BOAT,
    STYLE_AIRCRAFT,
};

struct VehicleMove {
    VehicleDcb* vehicle;
    MoveStyle style;
    const ItemDef* item;
    AiVehicleRecord* ai;    // null: it does not move
    PersonDcb* driver;      // null: nobody
    Fixed top_speed;        // of its type, on land or on water
    int32_t turn;           // the tick, different for each vehicle: not all do their periodic work at once
    FixedVec forward, up;   // axes of the pose at the tick's start
};

VehicleMove veh_StartMove(VehicleDcb* vehicle, MoveStyle style);
bool veh_BeginMove(VehicleMove* move);      // false: there is nothing to drive, go on with veh_EndMove
void veh_TakeControls(VehicleMove* move);   // seats, then orders
void veh_EndMove(VehicleDcb* vehicle);      // the matrix follows the pose

// --- Its steps, which aircraft take in an order of their own.

void veh_Burn(const VehicleMove& move);        // health, smoke and fire of a damaged vehicle
void veh_RideSupport(VehicleDcb* vehicle);     // moves it by what its support moved
void veh_CheckSeats(VehicleMove* move);        // whoever has left their seat has left the vehicle
void veh_MarkControls(const VehicleMove& m);   // who steers by keys or axes does not steer by their view
// On a client: towards the pose that the host sent. `near` is close enough, `far` too far to glide.
struct GlideLimits {
    Fixed near, far;
    int most_steps;
};
void veh_GlideToHost(const VehicleMove& move, const GlideLimits& limits);

// By water, or by lying on its roof: the host alone decides, and nobody is credited with the end.
void veh_LoseHealth(VehicleDcb* vehicle, int points);

void veh_RequestDying(VehicleMove* move, AiState dying, AiState dead);
bool veh_IsRunning(const VehicleDcb& vehicle);   // somebody is at the controls, or it needs nobody there
bool veh_IsDriveable(const VehicleMove& move);   // somebody is at the controls, and they work
bool veh_IsPlayerDriving(const VehicleMove& m);
bool veh_AreEyesUnderWater(const PersonDcb& person);
bool veh_IsUnderWater(Fixed height);
inline bool veh_IsBoat(MoveStyle style) { return style == STYLE_BOAT || style == STYLE_PLAIN_BOAT; }
inline bool veh_IsPlain(MoveStyle style) { return style == STYLE_PLAIN_WHEELED || style == STYLE_PLAIN_BOAT; }
inline bool veh_HasAxes(const PersonDcb& p) { return p.axis_forward || p.axis_strafe || p.axis_turn; }

// --- Computer drivers (computer.cpp)

void veh_FollowOrders(VehicleMove* move);   // ground vehicles and boats: speed and goal heading
void veh_BurnWithoutCrew(const VehicleMove& move);
Fixed veh_GiveWay(const VehicleMove& move, Fixed speed);   // slower while somebody is ahead
bool veh_AwaitsPassengers(VehicleDcb* vehicle);
bool veh_IsBehindDriver(const VehicleMove& move);   // whom one waits for: he does not come towards one
bool veh_FollowsRoute(const AiVehicleRecord& ai);
void veh_PlanTurn(const VehicleMove& move, int perStep);   // how far it turns in a tick on this leg

// --- Round what holds a computer driver up (detour.cpp)

bool veh_TakeDetour(const VehicleMove& move);      // true: it gave this tick's speed and heading
void veh_WatchProgress(const VehicleMove& move);   // starts a detour when he wants to drive and does not get on
