// The island as a firing range: the whole game, with its soldiers hidden until a test puts one up as a target.
// The player gets weapons from the supplies, and uses them by the keys.
#pragma once
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/slots/rounds.h"
#include "input/input.h"
#include "support/game.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"

enum IslandItem {
    FIRST_AID = 5501,
    AMMUNITION,
    SHOTGUN,
    SATCHELS,
    CLAYMORES,
    MINES,
    ROCKETS,
    LAUNCHER,
    HEAVY_GUN = 5520
};

class ArmedGame : public PlayedGame {
public:
    explicit ArmedGame(int width = 0, int height = 0) : PlayedGame("island.bms", width, height) {
        if (!ok) return;
        for (PersonDcb& person : dcb_People())
            if (person.item_index && &person != player) person.flags |= DCB_HIDDEN;
        Play(10);   // the player enters the game
        player->invulnerable = 0;
    }

    static VehicleDcb* Find(int itemId) {
        for (VehicleDcb& object : dcb_Moving())
            if (object.item && object.item->id == itemId) return &object;
        return nullptr;
    }
    void StepOn(const DCB* object) {
        Place(math_ToFloat(object->pose.position.x), math_ToFloat(object->pose.position.y), 0);
        Play(10);
    }
    void GoToOpenGround(float pitchDegrees = 0) {
        Place(185, -54, 0, pitchDegrees);   // the concrete of the landing place
        Play(10);
    }
    // False: it did not come into the player's hands.
    bool Take(const std::string& weapon) {
        const WeaponDef* wanted = wpn_GetDefByName(weapon);
        for (int i = 0; i < 4 && player_Weapon() != wanted; ++i) {
            Press(ACTION_WEAPONS + wanted->category);
            Play(80);
        }
        return player_Weapon() == wanted;
    }
    bool Fetch(IslandItem supply, const std::string& weapon) {
        StepOn(Find(supply));
        GoToOpenGround();
        return Take(weapon);
    }
    void StandBehind(const DCB* gun) {
        FixedVec at = math_PointAhead(gun->pose, -2 * FIXED_ONE);
        Place(math_ToFloat(at.x), math_ToFloat(at.y), static_cast<float>(gun->pose.yaw / 11930464));
        Play(10);
    }

    void HoldFire(int ticks) {
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_MOUSE);
        Play(ticks);
    }
    void Fire(int heldTicks = 2) {
        HoldFire(heldTicks);
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
        Play(1);
    }
    static Round* FlyingRound(std::string_view ammo) {
        for (Round& round : rounds_GetPool())
            if (round.active && round.ammo == ammo_FindByName(ammo)) return &round;
        return nullptr;
    }
    static int Rounds(const std::string& weapon) {
        const WeaponSlot* slot = wpn_FindSlotByDef(wpn_GetDefByName(weapon), player_State.slots);
        return slot ? wpn_GetRounds(slot, player_Local) : 0;
    }

    // A man of this team who stands still and does nothing, so far ahead of the player and to the left.
    PersonDcb* PutUpMan(float ahead, float left = 0, int team = 2) {
        for (PersonDcb& man : dcb_People()) {
            if (!man.item_index || !(man.flags & DCB_HIDDEN)) continue;
            man.flags &= ~uint32_t{DCB_HIDDEN};
            man.team = static_cast<int8_t>(team);
            man.weapon = nullptr;
            man.ai = nullptr;   // he stands there, whatever flies past him
            man.flags2 |= DCB2_HOLD;
            Move(&man, ahead, left);
            return &man;
        }
        return nullptr;
    }
    void Move(DCB* object, float ahead, float left = 0) {
        FixedVec at = math_PointAhead({player->pose.position, player->pose.yaw}, math_ToFixed(ahead));
        at = math_PointAhead({at, player->pose.yaw + ANGLE_QUARTER}, math_ToFixed(left));
        at.z = polytrn_GetGroundHeight(at.x, at.y);
        object->pose.position = at;
        object->previous = object->pose;
        math_AnglesToMatrix(&object->matrix, object->pose);
        sim_ResetProximity();
    }
    void LookAt(FixedVec point) {
        FixedVec way = point - (player->pose.position + player->eye_offset);
        player->pose.yaw = math_FixedAtan2(way.y, way.x);
        player->pose.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
    }
    void LookAtChest(const DCB* man) { LookAt(man->pose.position + FixedVec{0, 0, 5 * FIXED_ONE / 4}); }
};
