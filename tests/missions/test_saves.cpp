// Saved games: what a save keeps is there again after the load.
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/rounds/fire.h"
#include "combat/rules/score/scoring.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "missions/events/airlift.h"
#include "missions/events/orders.h"
#include "missions/load/create.h"
#include "missions/save/format.h"
#include "missions/save/save.h"
#include "missions/wac/language/vocabulary.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "support/missions/driven.h"
#include "support/missions/savedfile.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/record.h"
#include "vehicles/ai/states/table.h"
#include "vehicles/move/wrecks.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/soldier.h"
#include "worldrender/particles/manager.h"
#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>
#include <set>

namespace {

constexpr int FIRST_AID = 5501, HEAVY_GUN = 5520;

// What a save makes anew: the count of loads, the epoch of the ground's light, and so the checksum.
const std::vector<std::string> REBUILT = {"environment at 104", "score at 124", "session at 0"};

// Gives what the save of the loaded game has apart from the first.
std::vector<std::string> LoadAfresh(PlayedGame* game, const Bytes& save) {
    game->Restart();
    const char* fault = save_RestoreGame(save);
    if (fault) return {fault};
    std::vector<std::string> apart = test_CompareSaves(save, save_BuildGame("", 2));
    std::erase_if(apart, [](const std::string& place) { return std::ranges::count(REBUILT, place); });
    return apart;
}

// --- What can be going on

FixedVec Ahead(float metres) {
    return math_PointAhead({player_Local->pose.position, player_Local->pose.yaw, 0, 0}, math_ToFixed(metres));
}

DCB* Spawn(int item, float ahead) {
    MissionObjectRecord record;
    record.type = item;
    record.ssn = 900;
    record.position = Ahead(ahead);
    return mission_SpawnObject(record);
}

void Throw(const char* ammo) {
    FixedPose muzzle{player_Local->pose.position + FixedVec{0, 0, 2 * FIXED_ONE}, player_Local->pose.yaw, 0x10000000,
                     0};
    rounds_Fire({.muzzle = &muzzle, .owner = player_Local, .ammo = ammo_FindByName(ammo), .exact = true});
}

int CountRounds() {
    int count = 0;
    for (const Round& round : rounds_GetPool()) count += round.active && round.life > 0 && round.move;
    return count;
}

DCB* FindDoor() {
    for (StaticDcb& house : dcb_Static())
        if (house.item && house.first_fader >= 0) return &house;
    return nullptr;
}
DCB* FindItem(int pool, int id) {
    for (int i = 0; i < dcb_GetCount(pool); ++i)
        if (DCB* object = dcb_GetObject(pool, i); object->item && object->item->id == id) return object;
    return nullptr;
}
MarkerDcb* Marker(int index) { return dcb_AsMarker(dcb_GetObject(POOL_MARKERS, index)); }
VehicleDcb* FindVehicle(int id) { return dcb_AsVehicle(FindItem(POOL_MOVING, id)); }

struct Moment {
    const char* name;
    const char* mission;
    void (*arrange)(PlayedGame* game);
    bool (*holds)();
};

const std::vector<Moment> MOMENTS = {
    {"AnOpenDoor", "tarn1.bms",
     [](PlayedGame* game) {
         obj_OperateDoor(FindDoor(), EVENT_DOOR_OPEN);
         game->Play(200);
     },
     [] { return obj_IsDoorOpen(FindDoor()) && obj_GetDoorValue(FindDoor(), 1) == FIXED_ONE; }},
    {"ACorpse", "tarn1.bms",
     [](PlayedGame* game) {
         order_Kill(obj_FindBySsn(POOL_PEOPLE, 20));
         game->Play(200);
     },
     [] { return obj_FindBySsn(POOL_PEOPLE, 20)->flags & DCB_DEAD && obj_FindBySsn(POOL_PEOPLE, 20)->health <= 0; }},
    {"ARemovedSoldier", "tarn1.bms", [](PlayedGame*) { order_Remove(obj_FindBySsn(POOL_PEOPLE, 20)); },
     [] { return !obj_FindBySsn(POOL_PEOPLE, 20); }},
    {"AWreck", "proving.bms",
     [](PlayedGame* game) {
         FindVehicle(ITEM_JEEP)->health = -1;
         veh_OnDestroyed(FindVehicle(ITEM_JEEP), DESTROY_LOUD);
         game->Play(100);
     },
     [] { return (FindVehicle(ITEM_JEEP)->flags & (DCB_DEAD | DCB_WRECK)) == (DCB_DEAD | DCB_WRECK); }},
    {"ATakenPowerup", "tarn1.bms",
     [](PlayedGame*) {
         DCB* aid = Spawn(FIRST_AID, 3);
         powerup_BindObject(aid);
         player_Local->health = 20;
         powerup_RunPickup(player_Local, aid);
     },
     [] { return dcb_FindBySsn(900)->powerup.countdown > 0 && !dcb_FindBySsn(900)->model; }},
    {"APlacedSatchel", "tarn1.bms",
     [](PlayedGame* game) {
         Throw("satchel");
         game->Play(300);
     },
     [] {
         return std::ranges::any_of(dcb_Moving(), [](const VehicleDcb& object) {
             return object.item && object.ammo == ammo_FindByName("satchel") && object.carrier == player_Local;
         });
     }},
    {"AGrenadeAndARocketInFlight", "tarn1.bms",
     [](PlayedGame* game) {
         Throw("frag");
         Throw("STINGER");
         game->Play(10);
     },
     [] { return CountRounds() == 2; }},
    {"AnAirlift", "tarn3.bms",
     [](PlayedGame* game) {
         airlift_CallEscorts(8, 1);
         game->Play(30);
     },
     [] { return airlift_IsActive() && obj_FindBySsn(POOL_PEOPLE, 12000) && obj_FindBySsn(POOL_PEOPLE, 12001); }},
    {"AFinishedAirlift", "tarn3.bms",
     [](PlayedGame* game) {
         order_MoveTo(obj_FindBySsn(POOL_PEOPLE, 8), order_FindMarker(1));
         airlift_CallEscorts(8, 1);
         for (int i = 0; i < 40 && airlift_IsActive(); ++i) game->Play(62);
     },
     [] { return !airlift_IsActive() && !obj_FindBySsn(POOL_PEOPLE, 8) && !obj_FindBySsn(POOL_PEOPLE, 12000); }},
    {"ThePlayerProne", "tarn1.bms",
     [](PlayedGame* game) {
         game->Press(ACTION_PRONE);
         game->Play(100);
     },
     [] { return !!(player_Local->control & CONTROL_PRONE); }},
    {"ThePlayerAtAGun", "island.bms",
     [](PlayedGame* game) {
         dcb_TakeSeat(player_Local, FindVehicle(HEAVY_GUN), SEAT_GUNNER);
         game->Play(20, {ACTION_FIRE});
         game->Play(100);
     },
     [] {
         const VehicleDcb* gun = FindVehicle(HEAVY_GUN);
         return gun->driver == player_Local && player_Local->weapon == &gun->gun && gun->gun.saved_slot &&
                gun->gun.saved_slot->weapon && gun->gun.loaded + gun->gun.carried > 0;
     }},
    {"AWeaponOnTheGround", "tarn1.bms", [](PlayedGame*) { Spawn(player_Weapon()->pickup_type, 5); },
     [] { return dcb_FindBySsn(900)->model && dcb_FindBySsn(900)->powerup.def; }},
    {"AWaypointOfThePlayersOwn", "tarn1.bms",
     [](PlayedGame*) { player_ReceiveWaypoint(FIXED_ONE, 2 * FIXED_ONE, "Boat", player_Local); },
     [] {
         return std::ranges::any_of(dcb_Waypoints(), [](const MarkerDcb& marker) {
             return marker.item && marker.sender == player_Local && !std::strcmp(marker.name, "Boat") &&
                    marker.pose.position.y == 2 * FIXED_ONE;
         });
     }},
    {"KillsAndSecondsThatScriptsCount", "tarn1.bms",
     [](PlayedGame*) {
         score_AddEvent(game_Start.game_type, player_Local, SCORE_KILL, obj_FindBySsn(POOL_PEOPLE, 20));
     },
     [] {
         size_t kills = static_cast<size_t>(wac_FindSystemVariable("bluekills"));
         return *wac_SystemVariables()[kills].cell == 1 && server_GetHostSlot()->framesAlive >= 100;
     }},
    {"ARenamedSoldierAndAMovedWaypoint", "tarn1.bms",
     [](PlayedGame*) {
         std::strcpy(obj_FindBySsn(POOL_PEOPLE, 20)->name, "Otter");
         order_MoveTo(Marker(0), Marker(1));
     },
     [] {
         return !std::strcmp(obj_FindBySsn(POOL_PEOPLE, 20)->name, "Otter") &&
                Marker(0)->pose.position == Marker(1)->pose.position;
     }},
    {"AHelicopterInAManoeuvre", "proving.bms",
     [](PlayedGame* game) {
         AiVehicleRecord* record = FindVehicle(ITEM_HELICOPTER)->vehicle_ai;
         ai_StartManoeuvre(record, MANOEUVRE_HALF_TURN);
         record->manoeuvre.progress = 48;
         record->speed = 5000;
         game->Play(1);
     },
     [] {
         const AiVehicleRecord* record = FindVehicle(ITEM_HELICOPTER)->vehicle_ai;
         return record->manoeuvre.row != 0 && record->speed == 5000;
     }},
};

class SavedMoment : public testing::TestWithParam<Moment> {};

TEST_P(SavedMoment, ComesBackAndGoesOn) {
    const Moment& moment = GetParam();
    PlayedGame game(moment.mission, 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(100);
    moment.arrange(&game);
    ASSERT_TRUE(moment.holds());
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    EXPECT_TRUE(moment.holds());
    game.Play(200);
}
INSTANTIATE_TEST_SUITE_P(Moments, SavedMoment, testing::ValuesIn(MOMENTS),
                         [](const auto& test) { return test.param.name; });

TEST(SavedFile, HoldsNoAddress) {
    PlayedGame game("island.bms", 0, 0);
    game.Play(100);
    std::set<uint64_t> known;
    for (int pool = 0; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            const DCB* o = dcb_GetObject(pool, i);
            for (const void* thing :
                 std::initializer_list<const void*>{o, o->item, o->model, o->ai, o->weapon, o->nearby})
                if (thing) known.insert(reinterpret_cast<uintptr_t>(thing));
        }
    for (size_t i = 0; i < size_t{WEAPON_SLOTS}; ++i) known.insert(reinterpret_cast<uintptr_t>(&player_State.slots[i]));
    Bytes save = save_BuildGame("", 2);
    int found = 0;
    for (size_t at = 0; at + 8 <= save.size(); at += 4) found += known.contains(ByteReader(save.data() + at, 8).U64());
    EXPECT_EQ(found, 0);
}

// A plane burns on where it has come down, and not where the mission has put it.
TEST(SavedFile, HasWrecksBurnWhereTheyLie) {
    PlayedGame game("proving.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    VehicleDcb* plane = dcb_AsVehicle(obj_FindBySsn(POOL_MOVING, 71));
    ASSERT_TRUE(plane);
    plane->pose.position.x += 40 * FIXED_ONE;
    game.Play(30);
    plane->health = -1;
    veh_OnDestroyed(plane, DESTROY_LOUD);
    game.Play(400);
    auto burnsThere = [&] {
        Vec3 wreck = math_FixedToFloatVec(plane->pose.position);
        return std::ranges::any_of(plane->burn_effects, [&](EffectHandle fire) {
            const ParticleEffect* effect = ptl_GetManager()->Find(fire);
            return effect && math_Length(effect->systems.front()->Bounds().Centre() - wreck) < 6;
        });
    };
    ASSERT_TRUE(burnsThere());
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    game.Play(60);
    EXPECT_TRUE(burnsThere());
}

// Whom something has drawn away from his post calms down and goes back to it, also after a load, and looks from it
// where he looked before.
TEST(SavedFile, HasGuardsGoBackToTheirPosts) {
    constexpr int GUARD = 22;
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(60);
    DCB* guard = obj_FindBySsn(POOL_PEOPLE, GUARD);
    for (PersonDcb& person : dcb_People())   // who would keep him busy
        if (&person != guard && &person != player_Local) person.flags |= DCB_HIDDEN;
    FixedVec post = guard->ai->start;
    Angle lookout = guard->ai->start_heading += ANGLE_QUARTER;   // as after a route
    auto isAway = [&] { return math_Length(guard->pose.position - post) > 3 * FIXED_ONE; };
    soldier_Alarm(guard, post - FixedVec{0, 20 * FIXED_ONE, 0});
    for (int i = 0; i < 20 && !isAway(); ++i) game.Play(62);
    ASSERT_TRUE(isAway());
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    ASSERT_TRUE(isAway());
    for (int i = 0; i < 60 * 62 && guard->ai->alert != guard->ai->calm_alert; ++i) game.Play(1);
    ASSERT_TRUE(isAway()) << "and again on his way back";
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    game.Play(60 * 62);
    EXPECT_FALSE(isAway());
    EXPECT_EQ(guard->ai->alert, guard->ai->calm_alert);
    EXPECT_LT(std::abs(int64_t{guard->pose.yaw - lookout}), ANGLE_DEGREE);
}

// He has slid down from where the mission put him, and does not try to climb back for ever.
TEST(SavedFile, LeavesInPeaceWhoStandsBelowASlope) {
    PlayedGame game("tarn4.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(5 * 62);
    const DCB* man = obj_FindBySsn(POOL_PEOPLE, 80);
    FixedVec before = man->pose.position;
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    for (int i = 0; i < 10; ++i) {
        game.Play(62);
        ASSERT_LT(math_Length(man->pose.position - before), FIXED_ONE / 4);
    }
}

// A damaged file passes its checksum when whoever damaged it made that anew.
TEST(SavedFile, MayBeWrongAboutSeatsAndAttackers) {
    DrivenGame game;
    VehicleDcb *jeep = game.Find(ITEM_JEEP), *helicopter = game.Find(ITEM_HELICOPTER);
    ASSERT_TRUE(game.Board(game.Find(ITEM_LORRY), 0));
    ai_SetTarget(helicopter, jeep);
    player_Local->seat = 0;
    jeep->attackers = 0;
    LoadAfresh(&game, save_BuildGame("", 2));
    EXPECT_FALSE(player_Local->mounted_on);
    ASSERT_EQ(helicopter->vehicle_ai->target, jeep);
    ai_SetTarget(helicopter, /*target=*/nullptr);
    EXPECT_EQ(jeep->attackers, 0);
}

// The difficulty is that of the mission that runs, and the wounds keep their share of it.
TEST(SavedFile, GoesOnAtTheDifficultyThatIsChosenNow) {
    PlayedGame game("tarn1.bms", 0);
    ASSERT_TRUE(game.ok);
    const int usual = game_Start.difficulty, most = dcb_GetMaxHealth(player_Local);
    player_Local->health = static_cast<int16_t>(most / 2);
    Bytes save = save_BuildGame("", 2);
    for (auto [difficulty, health] : {std::pair{0, most}, {1, most / 2}, {2, most / 4}}) {
        game_Start.difficulty = difficulty;
        EXPECT_EQ(LoadAfresh(&game, save).empty(), difficulty == usual);
        EXPECT_EQ(player_Local->health, health) << difficulty;
        EXPECT_EQ(dcb_GetMaxHealth(player_Local), 2 * health) << difficulty;
    }
    save = save_BuildGame("", 2);   // at the hardest
    game_Start.difficulty = usual;
    LoadAfresh(&game, save);
    EXPECT_EQ(player_Local->health, most / 2);
}

TEST(SavedFile, MayNameADifficultyThatThereIsNot) {
    PlayedGame game("tarn1.bms", 0);
    ASSERT_TRUE(game.ok);
    const int most = dcb_GetMaxHealth(player_Local);
    player_Local->health = static_cast<int16_t>(most / 2);
    Bytes save = save_BuildGame("", 2);
    ByteReader entry(save);
    entry.Seek(SAVE_ENTRIES_AT + SAVE_ENTRY_SIZE * SAVED_PLAYER);
    const size_t difficultyAt = entry.U32() + 4 * 1035;
    for (auto [counted, health] : {std::pair{INT32_MIN, most / 4}, {INT32_MAX, most}}) {   // as Easy and Hard
        ByteWriter number;
        number.I32(counted);
        std::ranges::copy(number.Data(), save.begin() + static_cast<ptrdiff_t>(difficultyAt));
        save_Seal(save);
        LoadAfresh(&game, save);
        EXPECT_EQ(player_Local->health, health) << counted;
    }
}

// Who has saved as a rifleman and then chosen to be a medic is a rifleman again, with a body that can be hit.
TEST(SavedFile, BringsBackTheClassWithItsBody) {
    constexpr uint8_t MEDIC = 5, RIFLEMAN = 8;
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(60);
    int item = player_Local->item->id;
    Bytes save = save_BuildGame("", 2);
    game_Start.character_class[0] = MEDIC;
    game.Restart();
    game_Start.character_class[0] = RIFLEMAN;
    ASSERT_EQ(player_Local->character_class, MEDIC);
    ASSERT_EQ(save_RestoreGame(save), nullptr);
    EXPECT_EQ(player_Local->character_class, RIFLEMAN);
    EXPECT_EQ(player_Local->item->id, item);

    game.EndTruce();
    player_Local->invulnerable = 0;
    FixedPose muzzle{Ahead(3) + FixedVec{0, 0, FIXED_ONE}, player_Local->pose.yaw - ANGLE_QUARTER - ANGLE_QUARTER, 0,
                     0};
    rounds_Fire({.muzzle = &muzzle, .ammo = ammo_FindByName("RIFLE_556"), .exact = true});
    game.Play(10);
    EXPECT_LT(player_Local->health, dcb_GetMaxHealth(player_Local));
}

// The armory goes on from there, and rounds that go through armour still do.
TEST(SavedFile, BringsBackWhatThePlayerHasChosenToCarry) {
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(60);
    ServerPlayerSlot* slot = server_FindSlotByDcb(player_Local);
    auto grade = [&] { return slot->armourGrades[static_cast<uint8_t>(wpn_GetDefByName("WPN_CARBINE")->round_type)]; };
    const std::string chosen = loadout_Pack({{"WPN_KNIFE"}, {"WPN_CARBINE", {3, -1}, /*type=*/1}});
    slot->loadoutBlock = game_Start.loadout = chosen;
    server_RearmSlot(slot);
    server_SendLoadout(slot);
    game.Play(5);
    ASSERT_EQ(grade(), 1);
    wpn_TakeAmmo(7, wpn_GetDefByName("WPN_CARBINE")->ammoclass, player_Local);
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    EXPECT_EQ(game_Start.loadout, chosen);
    EXPECT_EQ(grade(), 1);
    const WeaponSlot* carbine = wpn_FindSlotByDef(wpn_GetDefByName("WPN_CARBINE"), player_State.slots);
    ASSERT_TRUE(carbine);
    EXPECT_EQ(wpn_GetRounds(carbine, player_Local), 53);
}

// --- In a seat

struct Place {
    const char* name;
    int vehicle, slot;
};

class SavedSeat : public testing::TestWithParam<Place> {};

TEST_P(SavedSeat, HoldsThePlayer) {
    DrivenGame game;
    VehicleDcb* vehicle = game.Find(GetParam().vehicle);
    ASSERT_TRUE(vehicle);
    ASSERT_TRUE(game.Board(vehicle, GetParam().slot));
    game.Play(60, {ACTION_FORWARD});
    DCB* mount = player_Local->mounted_on;
    const WeaponSlot* weapon = player_Local->weapon;
    int number = player_Local->weapon_id;
    EXPECT_EQ(LoadAfresh(&game, save_BuildGame("", 2)), std::vector<std::string>{});
    EXPECT_EQ(player_Local->mounted_on, mount);
    EXPECT_EQ(player_Local->weapon, weapon);
    EXPECT_EQ(player_Local->weapon_id, number);
    EXPECT_EQ(vehicle->driver == player_Local, GetParam().slot >= SEAT_DRIVER);
    game.Play(60, {ACTION_FORWARD});
    EXPECT_TRUE(game.Leave());
    EXPECT_EQ(vehicle->driver, nullptr);
    EXPECT_TRUE(player_Weapon());
}
INSTANTIATE_TEST_SUITE_P(Seats, SavedSeat,
                         testing::Values(Place{"Driver", ITEM_JEEP, SEAT_DRIVER}, Place{"Passenger", ITEM_LORRY, 0},
                                         Place{"TankDriver", ITEM_TANK, SEAT_DRIVER}),
                         [](const auto& test) { return test.param.name; });

}   // namespace
