// A shooting range: the island in the running program, without its soldiers. Places are metres, x east and y north.
#pragma once
#include "combat/rounds/fire.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/slots/soldiers.h"
#include "game/game.h"
#include "game/role.h"
#include "support/game.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/parts.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include "world/terrain/ground.h"

// Puts people and things into a played island and fires single rounds at chosen points, for tests,
// pictures and benchmarks. A Range loads the game and kills everyone but the player; its static
// helpers then work on the pools of that running game, so a Range must exist before they are
// called. Places are built with Metres, OnGround, Meadow or Beside and handed to Put, PutDummy,
// PutSoldier or Shoot.
inline constexpr int GUARD_ITEM = 4501, CRATE_ITEM = 5401, HOUSE_SSN = 200, PALM_SSN = 268;
inline constexpr float OPEN_X = 20, OPEN_Y = -70;   // a meadow

// Goes through 64 bits because a double beyond the range of an Angle can't be converted directly.
// Larger headings wrap: 270 degrees comes out as -90.
inline Angle Degrees(double degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.711)); }
inline FixedVec Metres(double x, double y, double z) { return {math_ToFixed(x), math_ToFixed(y), math_ToFixed(z)}; }
// The height passed in is dropped, so add any height above the ground afterwards.
inline FixedVec OnGround(FixedVec at) { return {at.x, at.y, polytrn_GetGroundHeight(at.x, at.y)}; }
inline FixedVec Meadow(double east, double north, double up = 0) {
    return OnGround(Metres(OPEN_X + east, OPEN_Y + north, 0)) + Metres(0, 0, up);
}
// In an object's own frame: ahead, left, up.
inline FixedVec Beside(DCB* object, double ahead, double left, double up) {
    // The offset turns and moves with the object, so the same numbers reach the same spot on it
    // whichever way it faces.
    FixedVec at;
    math_TransformFixed(sim_GetObjectMatrix(object), Metres(ahead, left, up), &at);
    return at;
}
inline FixedVec ChestOf(const DCB* person) {
    FixedVec chest;
    dcb_GetAimPoint(&chest, person);
    return chest;
}

class Range {
public:
    explicit Range(int width = 0, int height = 0) : game("island.bms", width, height) {
        for (PersonDcb& person : dcb_People())
            if (&person != game.player) dcb_KillObject(&person);
    }

    static DCB* Put(int itemId, FixedVec at, double heading = 0, int team = 0) {
        int item = itm_FindById(itemId);
        dcb_EnableItemType(item);
        DCB* object = dcb_AllocObject(obj_PoolOfKind(itm_Get(item)->kind), 1);
        // Null means that the pool is full; loops that fill a pool end on this.
        if (!object) return nullptr;
        object->pose = {at, Degrees(heading)};
        object->team = static_cast<int8_t>(team);
        itm_BindObject(object, item);
        mission_SetupObject(object);
        return object;
    }

    // One who stands still, whatever happens.
    static PersonDcb* PutDummy(FixedVec at, double heading = 180, int team = 2) {
        // Has animation and motion but no AI record, which is why he does nothing by himself. The
        // pool of people must have room.
        PersonDcb* person = dcb_AsPerson(Put(GUARD_ITEM, at, heading, team));
        sim_AttachAnimation(person);
        sim_ResetMotionState(person);
        sim_UpdatePerson(person);
        sim_ResetProximity();
        return person;
    }

    static PersonDcb* PutSoldier(FixedVec at, double heading, int team, int hitChance = 50) {
        PersonDcb* person = PutDummy(at, heading, team);
        MissionAiRecord* ai = mission_AllocAiRecord(person);
        ai->vision = ai->max_attack = ai->hearing = 60 * FIXED_ONE;
        ai->hit_chance = ai->second_hit_chance = hitChance;
        ai->start = at;
        // These two calls take no person: they go over the soldiers as a whole, so place everyone
        // before the fight starts.
        wpn_ArmSoldiers();
        soldier_ResetMinds();
        return person;
    }

    static Round* Shoot(const char* ammo, FixedVec from, FixedVec at, DCB* owner = nullptr, uint8_t speedScale = 0) {
        FixedVec way = at - from;
        // Yaw comes from the ground plane, pitch from the rise over the level distance: 6 m up
        // over 40 m is 8.5 degrees.
        FixedPose muzzle{from, math_FixedAtan2(way.y, way.x), math_FixedAtan2(way.z, math_Length2D(way.x, way.y))};
        return rounds_GetByIndex(rounds_Fire({.muzzle = &muzzle,
                                              .owner = owner,
                                              .ammo = ammo_FindByName(ammo),
                                              .exact = true,
                                              .speed_scale = speedScale}));
    }

    PlayedGame game;
};
