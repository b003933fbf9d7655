// The HUD's tests, pictures and benchmark play the island. What never happens there, as in a network game, is staged:
// set by hand in the records that the rest of the game fills.
#pragma once
#include "combat/arms/armedgame.h"
#include "combat/player/aim/aim.h"
#include "combat/player/aim/goals.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "hud/markers.h"
#include "hud/overlays/blips.h"
#include "input/input.h"
#include "net/client/world/takeovers.h"
#include "support/game.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/places.h"
#include "world/terrain/ground.h"
#include <cmath>

inline constexpr int SSN_TRUCK = 100, SSN_HOUSE = 200, SSN_GUARD = 20, SSN_FRIEND = 30;

// Looks at a point of the world from where the player stands.
inline void LookAt(PlayedGame& game, FixedVec point) {
    FixedVec way = point - game.player->pose.position - game.player->eye_offset;
    game.player->pose.yaw = math_FixedAtan2(way.y, way.x);
    game.player->pose.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
    game.player->previous = game.player->pose;
}

// On the ground, in metres from the player: ahead, and to the left.
inline FixedVec Beside(const PlayedGame& game, float ahead, float left) {
    FixedVec p;
    FixedMatrix frame;
    math_AnglesToMatrix(&frame, {game.player->pose.position, game.player->pose.yaw});
    math_TransformFixed(frame, {math_ToFixed(ahead), math_ToFixed(left), 0}, &p);
    return {p.x, p.y, polytrn_GetGroundHeight(p.x, p.y)};
}

inline void FireBurst(PlayedGame& game, int ticks) {
    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    game.Play(ticks);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
    game.Play(1);
}

inline void Type(PlayedGame& game, std::string_view text) {
    for (char c : text) {
        key_OnCharacter(static_cast<uint8_t>(c));
        game.Play(1);
    }
}

// On a meadow, by a guard who is put there. Ends in a tick in which the map's slices are lit. False: no shot hit.
inline bool GetShotFromTheLeft(PlayedGame& game) {
    game.Place(20, -70, 0);
    PersonDcb* guard = dcb_AsPerson(dcb_FindBySsn(SSN_GUARD));
    for (PersonDcb& other : dcb_People())
        if (other.item && &other != guard && &other != game.player) other.flags |= DCB_HIDDEN;
    guard->pose = {Beside(game, 0, 15), game.player->pose.yaw - ANGLE_QUARTER};
    guard->previous = guard->pose;
    guard->ai->start = guard->pose.position;
    guard->ai->hit_chance = 100;
    sim_ResetProximity();
    game.EndTruce();
    int health = game.player->health;
    for (int tick = 0; tick < 30 * TICKS_PER_SECOND && game.player->health == health; ++tick) {
        game.Play(1);
        hud_AgeDirMarkers(game_TickCount, game.player->pose);   // as the frames between would
    }
    do game.Play(1);
    while (!(game_TickCount & 8));
    return game.player->health < health;
}

// With the rocket from the supplies. Null: it has not locked.
inline DCB* LockOnTheTruck(ArmedGame& game) {
    if (!game.Fetch(ROCKETS, "WPN_ROCKET")) return nullptr;
    DCB* truck = dcb_FindBySsn(SSN_TRUCK);
    game.Place(180, -54, 0);
    game.Move(truck, 32);
    truck->team = 2;
    game.Play(20);
    game.LookAt(truck->pose.position + FixedVec{0, 5 * FIXED_ONE, 3 * FIXED_ONE});
    game.Play(10);
    return player_Aim.lock_target == truck ? truck : nullptr;
}

// A marker that no mission has placed.
inline MarkerDcb* AddMarker(FixedVec position, ItemDef* item) {
    MarkerDcb* marker = dcb_AsMarker(dcb_AllocObject(POOL_MARKERS, 0));
    marker->item_index = 1;
    marker->item = item;
    marker->pose.position = marker->previous.position = position;
    return marker;
}

inline DCB* StageWaypoint(FixedVec position) {
    MarkerDcb* waypoint = AddMarker(position, itm_Get(itm_FindById(6005)));
    waypoint->name_number = 1;
    player_Goals = {{waypoint}, waypoint};
    return waypoint;
}

// Only for drawing: the session does not know of it, so no tick may run while it lives.
struct StagedNetworkGame {
    explicit StagedNetworkGame(int type) {
        game_Role.network_game = true;
        game_Start.game_type = type;
    }
    ~StagedNetworkGame() {
        game_Role.network_game = false;
        game_Start.game_type = GAMETYPE_SINGLE;
    }
};

// Three points: the player's own, which they stand in and are losing; the enemy's, whose camp is down; a neutral one.
inline void StageTakeoverPoints(const PlayedGame& game) {
    static ItemDef item;
    item.kind = KIND_MARKER;
    item.attrib = ITEM_SPAWN_POINT | ITEM_CHANGE_TEAM;
    const struct {
        float ahead, left;
        int team, zone, camp, rate, own, others;
    } points[] = {{14, 5, 1, 1, 420, -1, 1, 3}, {110, -45, 2, 2, 0, 0, 0, 0}, {260, 60, 0, 2 | 0x20, 300, 0, 2, 0}};
    for (const auto& p : points) {
        DCB* object = dcb_AllocObject(POOL_STATIC, 0);
        object->item_index = 1;
        object->item = &item;
        object->pose.position = object->previous.position = Beside(game, p.ahead, p.left);
        object->team = static_cast<int8_t>(p.team);
        object->zone = static_cast<uint8_t>(p.zone);
        object->zone_radius = 30;
        object->zone_own = static_cast<uint8_t>(p.own);
        object->zone_others = static_cast<uint8_t>(p.others);
        blip_Update(dcb_HandleOf(object), BLIP_OBJECT, MAP_COLOUR_NEUTRAL, 0, BLIP_LEVEL_SHOWN);
        takeover_SetHold(object, p.team, p.camp, 600, p.rate);
    }
    dcb_BuildInsertionPoints();
}

// The player in a seat of the truck, with a friend beside them.
inline VehicleDcb* StageSeats(PlayedGame& game) {
    VehicleDcb* truck = dcb_AsVehicle(dcb_FindBySsn(SSN_TRUCK));
    truck->driver = game.player;
    truck->occupants[SEAT_DRIVER] = dcb_HandleOf(game.player);
    truck->occupants[2] = dcb_HandleOf(dcb_FindBySsn(SSN_FRIEND));
    game.player->mounted_on = truck;
    game.player->mount_kind = MOUNT_DRIVER;
    return truck;
}
