// The proving ground with somebody in a vehicle of it, whom nothing but the player's own actions moves. Speeds are
// km/h, places metres as missions count them (x east, y north).
#pragma once
#include "support/game.h"
#include "world/objects/dcb/vehicledcb.h"

enum ProvingItem {
    ITEM_JEEP = 1201,
    ITEM_BIKE = 1291,
    ITEM_BOAT = 1292,
    ITEM_LORRY = 1293,
    ITEM_BARGE = 1295,
    ITEM_TANK = 1296,
    ITEM_HELICOPTER = 1300,
    ITEM_PLANE = 1303,
    ITEM_TRAIN = 1304,
    ITEM_AMPHIBIAN = 1306,
};

class DrivenGame : public PlayedGame {
public:
    explicit DrivenGame(int width = 0, int height = 0);

    VehicleDcb* Find(int itemId);   // null: the mission has none
    // Puts it somewhere else, at rest; `height` counts from the ground, or from the water where that is higher.
    void Put(VehicleDcb* vehicle, float x, float y, float headingDegrees, float height = 0);
    // The player walks up to the vehicle and takes the seat (an occupant slot). False: they do not sit there.
    bool Board(VehicleDcb* vehicle, int slot = SEAT_DRIVER);
    bool Leave();   // with the same key
};

float SpeedOf(const VehicleDcb* vehicle);         // over the ground, in the last tick
float HeadingOf(const VehicleDcb* vehicle);       // degrees, as a mission's x axis counts them
float RollOf(const VehicleDcb* vehicle);          // degrees, -180 to 180
float PitchOf(const VehicleDcb* vehicle);         // likewise
float HeightOver(const VehicleDcb* vehicle);      // metres above the ground
float Turned(float fromDegrees, float degrees);   // the shorter way round, -180 to 180
