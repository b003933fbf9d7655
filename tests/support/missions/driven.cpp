/*
 * Sets up scenes with vehicles on the proving ground and measures what they do. Find picks a
 * vehicle, Put places it, and Board and Leave work through the player's own keys. These three let
 * ticks pass themselves, so the rest of the world moves on too. The measuring functions only read
 * the present and the previous pose.
 */
#include "support/missions/driven.h"
#include "game/actions/actions.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>

// A full turn is 2 to the power of 32, and this is one 360th of it.
static constexpr double DEGREE = 11930464.7111;

DrivenGame::DrivenGame(int width, int height) : PlayedGame("proving.bms", width, height) {
    if (ok) Play(30);   // everything has come to rest
}

VehicleDcb* DrivenGame::Find(int itemId) {
    for (VehicleDcb& vehicle : dcb_Moving())
        if (vehicle.item && vehicle.item->id == itemId) return &vehicle;
    return nullptr;
}

void DrivenGame::Put(VehicleDcb* vehicle, float x, float y, float headingDegrees, float height) {
    FixedVec at{math_ToFixed(x), math_ToFixed(y), 0};
    at.z = std::max(polytrn_GetGroundHeight(at.x, at.y), envState.waterLevel) + math_ToFixed(height);
    // By way of 64 bits, because headings from 180 up do not fit a signed angle: 270 degrees comes
    // out as -90.
    vehicle->pose = {at, static_cast<Angle>(static_cast<int64_t>(headingDegrees * DEGREE)), 0, 0};
    // Without this the jump would count as a step of one tick, and SpeedOf would report it as
    // speed.
    vehicle->previous = vehicle->pose;
    vehicle->velocity = {};
    vehicle->drive_speed = 0;
    vehicle->flags &= ~DCB_MATRIX_SET;
    if (vehicle->driver) vehicle->driver->pose.yaw = vehicle->pose.yaw;   // it turns to where the driver looks
    Play(30);
}

bool DrivenGame::Board(VehicleDcb* vehicle, int slot) {
    const GpmUserpoint* seat = modelgpm_GetUserpoint(vehicle->model, vehicle->item->seat_points[slot]);
    if (!seat) return false;
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, vehicle);
    FixedVec beside = seat->position, at;
    Fixed half = vehicle->model->collision.lowerFootprint.max.y + FIXED_ONE / 2;
    // The seat's side is kept, but the player stands half a metre outside the footprint: with a
    // half width of 1.1, a seat at y -0.4 gives -1.6.
    beside.y = beside.y < 0 ? -half : half;
    math_TransformFixed(matrix, beside, &at);
    Place(math_ToFloat(at.x), math_ToFloat(at.y), HeadingOf(vehicle));
    Play(20);   // the player learns what is near
    Press(ACTION_USE);
    Play(20);
    // The driver's seat comes first while it is free; from there keys lead to the others.
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED], count = dcb_FindSeatVehicle(objects, seats, player);
    // The key depends on the row in the list, not on the slot: a slot found in row 2 takes
    // ACTION_SEAT_1 + 2. One that is not listed gives row == count, and no key is pressed.
    int row = static_cast<int>(std::find(seats, seats + count, slot) - seats);
    if (slot != SEAT_DRIVER && row < count) Press(ACTION_SEAT_1 + row);
    Play(5);
    return player->mounted_on == vehicle && player->seat == vehicle->item->seat_points[slot];
}

bool DrivenGame::Leave() {
    Press(ACTION_USE);
    Play(20);
    return !player->mounted_on;
}

float SpeedOf(const VehicleDcb* vehicle) {
    FixedVec step = vehicle->pose.position - vehicle->previous.position;
    // 62 ticks a second, and 3.6 from m/s to km/h: a step of 0.1 m is about 22 km/h. Climbing and
    // falling do not count.
    return std::hypot(math_ToFloat(step.x), math_ToFloat(step.y)) * 62 * 3.6f;
}

static float Degrees(Angle angle) { return static_cast<float>(angle / DEGREE); }
float HeadingOf(const VehicleDcb* vehicle) { return Degrees(vehicle->pose.yaw); }
float RollOf(const VehicleDcb* vehicle) { return Degrees(vehicle->pose.roll); }
float PitchOf(const VehicleDcb* vehicle) { return Degrees(vehicle->pose.pitch); }
float HeightOver(const VehicleDcb* vehicle) {
    const FixedVec& at = vehicle->pose.position;
    return math_ToFloat(at.z - polytrn_GetGroundHeight(at.x, at.y));
}
// The remainder is to the nearest multiple of 360: from 350 to 10 is -340, which gives 20.
float Turned(float from, float to) { return std::remainder(to - from, 360.0f); }
