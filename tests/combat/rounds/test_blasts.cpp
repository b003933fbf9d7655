// Explosions, ordnance, traces and sensors.
#include "combat/rounds/explosions.h"
#include "combat/rounds/ordnance/mines.h"
#include "combat/rounds/range.h"
#include "combat/rounds/traces/sensors.h"
#include "combat/rounds/traces/traces.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/wounds/death.h"
#include "missions/events.h"
#include "missions/events/vocabulary.h"
#include "world/models/animstates.h"
#include "world/models/pose/person.h"
#include <algorithm>
#include <gtest/gtest.h>

class Blasts : public testing::Test, public Range {
protected:
    static AmmoDef* Ammo(const char* name) { return ammo_GetDef(ammo_FindByName(name)); }
    static int Damage(const char* ammo, PersonDcb* man, FixedPose at, DCB* owner = nullptr) {
        man->health = 1000;
        rounds_QueueExplosion(Ammo(ammo), at, owner, nullptr, 0);
        rounds_UpdateExplosions();
        return 1000 - man->health;
    }
    static DCB* FindPlaced(const char* ammo) {
        for (DCB& object : dcb_Moving())
            if (object.item_index && object.ammo == ammo_FindByName(ammo)) return &object;
        return nullptr;
    }
    // The player lays it down on the meadow, facing east, and walks off.
    DCB* Lay(const char* ammo) {
        Shoot(ammo, Meadow(0, 0, 1), Meadow(5, 0, 1), game.player);
        game.Play(120);
        return FindPlaced(ammo);
    }
};

TEST_F(Blasts, DamageFallsOffAndKeepsToItsSlice) {
    PersonDcb* man = PutDummy(Meadow(0, 0));
    auto from = [&](double gap, double heading = 0) {
        return FixedPose{ChestOf(man) - FixedVec{man->size + math_ToFixed(gap), 0, 0}, Degrees(heading)};
    };
    for (auto [gap, damage] : {std::pair{0.0, 170}, {2.0, 170}, {5.0, 85}, {8.1, 0}})
        EXPECT_EQ(Damage("frag", man, from(gap)), damage) << gap;
    EXPECT_EQ(Damage("kz_MItemBlast", man, from(3.9)), 120);
    EXPECT_EQ(Damage("claymorekillzone", man, from(2, 30)), 200);
    EXPECT_EQ(Damage("claymorekillzone", man, from(2, 40)), 0);
    EXPECT_EQ(Damage("frag", man, from(0), PutDummy(Meadow(30, 0))), 0) << "a comrade's";
    for (int i = 0; i < EXPLOSIONS_MOST + 1; ++i)
        EXPECT_EQ(rounds_QueueExplosion(Ammo("frag"), {}, nullptr, nullptr, 0) != nullptr, i < EXPLOSIONS_MOST);
}

// The blast ends after 8 m.
TEST_F(Blasts, SplintersWoundWhoStandsFartherOff) {
    PersonDcb* man = PutDummy(Meadow(12, 0));
    rounds_QueueExplosion(Ammo("frag"), {Meadow(0, 0, 0.1)}, game.player, nullptr, 0);
    rounds_UpdateExplosions();
    EXPECT_EQ(rounds_CountActive(), Ammo("frag")->fragments);
    EXPECT_EQ(man->health, 80);
    FixedVec from = Meadow(0, 0, 1), way = ChestOf(man) - from;
    FixedPose pose{from, math_FixedAtan2(way.y, way.x), math_FixedAtan2(way.z, math_Length2D(way.x, way.y))};
    auto throwAtHim = [&] {
        rounds_FireFragment(pose, game.player, Ammo("FRAGMENT")->velocity * FIXED_ONE / TICKS_PER_SECOND * 64);
        game.Play(20);
    };
    throwAtHim();
    EXPECT_LT(man->health, 80);
    EXPECT_GT(man->health, 40);
    man->health = 1;
    throwAtHim();
    EXPECT_EQ(man->killer, game.player);
}

TEST_F(Blasts, AHeapOfGrenadesLeavesThePoolToOtherRounds) {
    Round* flying = Shoot("RIFLE_556", Meadow(0, 0, 300), Meadow(1, 0, 300));
    for (int i = 0; i < 40; ++i) rounds_QueueExplosion(Ammo("frag"), {Meadow(i % 7, i % 5, 0.1)}, nullptr, nullptr, 0);
    rounds_UpdateExplosions();
    EXPECT_TRUE(flying->active);
    EXPECT_GE(rounds_CountActive(), 2 * Ammo("frag")->fragments);
    EXPECT_LT(rounds_CountActive(), ROUNDS_MOST / 4);
}

TEST_F(Blasts, AGrenadeBouncesOffTheHouseWhichSheltersWhoIsBehindIt) {
    DCB* house = game.FindStatic(HOUSE_SSN);
    PersonDcb* open = PutDummy(OnGround(Beside(house, 6.5, -1, 0)));
    PersonDcb* behind = PutDummy(OnGround(Beside(house, -3.7, -1, 0)));
    Round* grenade = Shoot("frag", Beside(house, 9, -1.6, 1.5), Beside(house, 3, -1.6, 2), game.player, 150);
    game.Play(3 * 62);
    ASSERT_TRUE(grenade->active);
    EXPECT_LT(math_Length(grenade->pose.position - Beside(house, 4, -1.6, 0)), 3 * FIXED_ONE / 2);
    EXPECT_EQ(grenade->pose.position, grenade->previous.position) << "it has come to rest";
    ASSERT_LT(math_Length(grenade->pose.position - ChestOf(behind)) - behind->size, 7.5 * FIXED_ONE);
    EXPECT_EQ(open->health, 80);
    game.Play(40);
    EXPECT_FALSE(grenade->active);
    EXPECT_TRUE(open->flags & DCB_DEAD);
    EXPECT_EQ(open->killer, game.player);
    EXPECT_EQ(behind->health, 80);
}

TEST_F(Blasts, ThePreviewEndsWhereTheGrenadeDoesAndHurtsNobody) {
    FixedPose muzzle{Meadow(0, 0, 1.6), 0, Degrees(20)};
    FireOrder order{
        .muzzle = &muzzle, .owner = game.player, .ammo = ammo_FindByName("frag"), .exact = true, .speed_scale = 128};
    Round ghost;
    rounds_PrepareGhost(order, &ghost);
    rounds_StepGhost(&ghost, ghost.max_age);
    EXPECT_TRUE(rounds_GetExplosions().empty());
    EXPECT_EQ(rounds_CountActive(), 0);
    Round* real = rounds_GetByIndex(rounds_Fire(order));
    game.Play(200);
    EXPECT_GT(real->pose.position.x - muzzle.position.x, 8 * FIXED_ONE);
    EXPECT_LT(math_Length(real->pose.position - ghost.pose.position), FIXED_ONE / 10);
}

TEST_F(Blasts, ABarrelTakesItsNeighbourAlongInTheSamePassAndTheShooterGetsTheCredit) {
    DCB *first = Put(CRATE_ITEM, Meadow(0, 0)), *second = Put(CRATE_ITEM, Meadow(3, 0));
    first->item->kz = 3;
    PersonDcb* man = PutDummy(Meadow(6, 0));
    Shoot("RIFLE_556", Meadow(-5, 0, 0.5), Meadow(0, 0, 0.5), game.player);
    game.Play(1);
    EXPECT_TRUE(second->flags & DCB_WRECK);
    EXPECT_TRUE(man->flags & DCB_DEAD);
    EXPECT_EQ(man->killer, game.player);
}

TEST_F(Blasts, AKnifeReachesOnlyWhoStandsAhead) {
    game.Place(OPEN_X, OPEN_Y, 0);
    PersonDcb *ahead = PutDummy(Meadow(1.5, 0)), *behind = PutDummy(Meadow(-1.2, 0)), *far = PutDummy(Meadow(4, 0.5));
    FixedVec eyes = game.player->pose.position + game.player->eye_offset;
    EXPECT_EQ(Shoot("BLADE", eyes, eyes + Metres(1, 0, 0), game.player), nullptr);
    game.Play(1);
    EXPECT_TRUE(ahead->flags & DCB_DEAD && ahead->flags2 & DCB2_KNIFED);
    EXPECT_EQ(behind->health + far->health, 160);
    EXPECT_EQ(game.player->health, dcb_GetMaxHealth(game.player));
}

TEST_F(Blasts, AMedicHealsTheirOwnSideOnly) {
    game.Place(OPEN_X, OPEN_Y, 0);
    PersonDcb *mate = PutDummy(Meadow(1.2, 0.3), 180, 1), *enemy = PutDummy(Meadow(1.2, -0.3), 180, 2);
    auto heal = [&](int characterClass) {
        game.player->character_class = characterClass;
        mate->health = enemy->health = 30;
        FixedVec eyes = game.player->pose.position + game.player->eye_offset;
        Shoot("medpack", eyes, eyes + Metres(1, 0, 0), game.player);
        game.Play(1);
    };
    heal(CHARACTER_RIFLEMAN);
    EXPECT_EQ(mate->health, 30);
    heal(CHARACTER_MEDIC);
    EXPECT_EQ(mate->health, dcb_GetMaxHealth(mate));
    EXPECT_EQ(enemy->health, 30);
}

// They lie as far beside the place where they stood as they are tall.
TEST_F(Blasts, AMedicReachesWhoHasFallenFromEverySide) {
    game.player->character_class = CHARACTER_MEDIC;
    auto reaches = [&](PersonDcb* fallen, FixedVec eyes, FixedVec at) {
        ExplosionEvent touch{.pose = {eyes, math_FixedAtan2(at.y - eyes.y, at.x - eyes.x)},
                             .kz_type = KZ_MEDIC,
                             .ammo = Ammo("medpack"),
                             .owner = game.player};
        return std::ranges::count(rounds_FindTouched(touch), fallen) > 0;
    };
    for (int direction = 0; direction < 4; ++direction) {
        PersonDcb* fallen = PutDummy(Meadow(10 * direction, 0), 180, 1);
        person_Hurt(fallen, 1000, ANIM_DEATH_GRENADE + direction);
        game.Play(150);
        Mat4 posed[MODEL_SUB_OBJECTS];
        person_PoseCollision(*fallen, fallen->model->collision, posed);
        FixedVec chest = person_GetPartCentre(*fallen, posed, PART_CHEST);
        ASSERT_GT(math_Length2D(chest.x - fallen->pose.position.x, chest.y - fallen->pose.position.y), FIXED_ONE / 2);
        for (int side = 0; side < 360; side += 45) {
            auto from = [&](double metres) {
                return math_PointAhead({chest, Degrees(side)}, math_ToFixed(metres)) + Metres(0, 0, 1.4);
            };
            for (double metres : {0.4, 1.2, 2.2})
                EXPECT_TRUE(reaches(fallen, from(metres), chest)) << direction << ", " << side << ", " << metres;
            EXPECT_FALSE(reaches(fallen, from(5), chest));
            EXPECT_FALSE(reaches(fallen, from(2.2), from(5))) << "looking away";
        }
    }
}

// "Oil drums" and the rounds of tanks and helicopters meet just there.
TEST_F(Blasts, ArmourGivesWayToWhatIsJustAsStrong) {
    DCB* crate = Put(CRATE_ITEM, Meadow(0, 0));
    crate->item->blast_armor = crate->item->impact_armor = 3;
    auto isHurt = [&](int strength, auto strike) {
        crate->health = 1000;
        Ammo("frag")->penetration_kz = Ammo("RIFLE_556")->penetration_impact = strength;
        strike();
        game.Play(2);
        return crate->health < 1000;
    };
    auto shoot = [] { Shoot("RIFLE_556", Meadow(-5, 0, 0.5), Meadow(0, 0, 0.5)); };
    auto blast = [] { rounds_QueueExplosion(Ammo("frag"), {Meadow(-2, 0, 0.5)}, nullptr, nullptr, 0); };
    EXPECT_FALSE(isHurt(2, shoot) || isHurt(2, blast));
    EXPECT_TRUE(isHurt(3, shoot));
    EXPECT_TRUE(isHurt(3, blast));
}

TEST_F(Blasts, ASatchelWaitsForItsDetonator) {
    DCB* satchel = Lay("satchel");
    ASSERT_NE(satchel, nullptr);
    EXPECT_EQ(rounds_CountActive(), 0);
    PersonDcb* man = PutDummy(OnGround(satchel->pose.position + Metres(2, 0, 0)));
    game.Play(200);
    EXPECT_EQ(man->health, 80);
    Shoot("detonator", Meadow(0, 0, 1), Meadow(1, 0, 1), game.player);
    game.Play(6);
    EXPECT_EQ(man->killer, game.player);
    EXPECT_EQ(FindPlaced("satchel"), nullptr);
}

TEST_F(Blasts, TwentyChargesOfAKindLieAtMost) {
    for (const char* ammo : {"satchel", "claymore"}) {
        for (int i = 0; i < 22; ++i) {
            Shoot(ammo, Meadow(i, 0, 1), Meadow(i + 5, 0, 1), game.player, 10);
            game.Play(60);
        }
        int count = 0;
        for (const VehicleDcb& object : dcb_Moving()) {
            if (object.ammo != ammo_FindByName(ammo)) continue;
            ++count;
            EXPECT_GT(object.pose.position.x, Meadow(2, 0).x) << "the first two have gone";
        }
        EXPECT_EQ(count, 20) << ammo;
        EXPECT_EQ(rounds_CountActive(), 0);
    }
}

TEST_F(Blasts, AClaymoreSparesItsOwnTeam) {
    DCB* mine = Lay("claymore");
    ASSERT_NE(mine, nullptr);
    auto near = [&](double east, double north) { return OnGround(mine->pose.position + Metres(east, north, 0)); };
    PersonDcb* mate = PutDummy(near(3, 1), 0, 1);
    PersonDcb* behind = PutDummy(near(-2, 0));
    PutDummy(near(7, 0));
    game.Play(60);
    ASSERT_EQ(FindPlaced("claymore"), mine);
    game_Match.mpattrib |= RULE_TEAM_TRIGGERS_CLAYMORES;
    EXPECT_TRUE(mine_ClaymoreSensor(mine, 6 * FIXED_ONE, Degrees(30)));
    game_Match.mpattrib &= ~RULE_TEAM_TRIGGERS_CLAYMORES;
    PersonDcb* enemy = PutDummy(near(4, -1));
    game.Play(10);
    EXPECT_EQ(FindPlaced("claymore"), nullptr);
    EXPECT_TRUE(enemy->flags & DCB_DEAD);
    EXPECT_EQ(mate->health + behind->health, 160);
}

TEST_F(Blasts, WithoutTeamsAClaymoreSparesOnlyWhoLaidIt) {
    game.player->team = 0;
    DCB* mine = Lay("claymore");
    ASSERT_NE(mine, nullptr);
    FixedVec ahead = OnGround(mine->pose.position + Metres(3, 0, 0));
    game.Place(math_ToFloat(ahead.x), math_ToFloat(ahead.y), 0);
    EXPECT_FALSE(mine_ClaymoreSensor(mine, 6 * FIXED_ONE, Degrees(30)));
    PutDummy(OnGround(ahead + Metres(0, 1, 0)), 0, /*team=*/0);
    EXPECT_TRUE(mine_ClaymoreSensor(mine, 6 * FIXED_ONE, Degrees(30)));
}

TEST_F(Blasts, AMineWaitsForAVehicleThatDrives) {
    DCB* mine = Lay("AV_Mine");
    ASSERT_NE(mine, nullptr);
    DCB* truck = Put(1201, OnGround(mine->pose.position + Metres(2, 0, 0)), 0, 2);
    game.Play(20);
    EXPECT_EQ(truck->health, truck->item->hp);
    for (Fixed speed : {-FIXED_ONE / 10, FIXED_ONE / 10}) {
        truck->drive_speed = speed;
        EXPECT_TRUE(mine_VehicleMineSensor(mine, 3 * FIXED_ONE, Degrees(179))) << "backwards, too";
    }
    game.Play(6);
    EXPECT_EQ(truck->health, 0);
}

TEST_F(Blasts, ARocketTurnsToWhatIsWarmUnlessAFlareIsWarmer) {
    for (bool flare : {false, true}) {
        DCB* truck = Put(1201, Metres(100, 12, 300), 0, 2);
        truck->move = nullptr;
        truck->heat = 300;
        sim_ResetProximity();
        if (flare) Shoot("FLARE", Metres(110, -5, 300), Metres(110, -15, 302), game.player);
        Shoot("STINGER", Metres(0, 0, 300), Metres(100, 0, 300), game.player);
        game.Play(90);
        EXPECT_EQ(truck->health == truck->item->hp, flare);
        dcb_KillObject(truck);
    }
}

TEST_F(Blasts, ALaunchedGrenadeIsADudAtFirst) {
    for (double distance : {5.0, 25.0}) {
        PersonDcb* man = PutDummy(Meadow(0, distance));
        man->ssn = 99;
        Shoot("lobbed", Meadow(2, distance, distance), Meadow(2, distance), game.player);
        game.Play(60);
        EXPECT_EQ(man->health == 80, distance < 10);
        EXPECT_EQ(evt_TestCondition({0, CONDITION_SSN, HAS_HIT_SSN, game.player->ssn, 99}), distance > 10);
    }
}

TEST_F(Blasts, TracesKnowHousesFencesAndPeople) {
    DCB* house = game.FindStatic(HOUSE_SSN);
    FixedVec front = Beside(house, 5, -1.6, 2), back = Beside(house, -5, -1.6, 2), to = back;
    EXPECT_FALSE(trace_IsPathClear(nullptr, nullptr, front, back, 0));
    EXPECT_TRUE(trace_IsPathClear(house, nullptr, front, back, 0));
    EXPECT_TRUE(trace_IsPathClear(nullptr, nullptr, Beside(house, 1, -2.5, 1.8), Beside(house, 0, -2.5, 1.8), 0))
        << "in a room";
    FixedVec room = Beside(house, 1, -2.5, 1.8);
    to = Beside(house, 30, -60, 1.8);
    EXPECT_EQ(trace_FindHitObject(nullptr, room, &to, WITH_FLAGGED), house) << "away from its middle";
    EXPECT_EQ(to, room);
    EXPECT_EQ(trace_FirstObjectHit(front, back), house);
    EXPECT_EQ(rounds_HitTestSegment(nullptr, front, &to), house);
    EXPECT_NEAR(math_Length(to - front), 2 * FIXED_ONE, FIXED_ONE / 8);

    DCB* crate = Put(CRATE_ITEM, Meadow(3, 0));
    PersonDcb *shooter = PutDummy(Meadow(0, 0), 0, 1), *man = PutDummy(Meadow(6, 0));
    FixedVec low = Meadow(0, 0, 0.8), far = Meadow(6, 0, 0.9) + math_Scale(Meadow(6, 0, 0.9) - low, FIXED_ONE / 2);
    EXPECT_TRUE(trace_IsPathClear(shooter, man, low, far, 0)) << "a crate is \"NoTarget\"";
    EXPECT_FALSE(trace_LineOfSight(shooter, man, low, far, 0, ALL_KINDS));
    EXPECT_TRUE(trace_LineOfSight(shooter, man, low, far, 0, ONLY_BUILDINGS));
    EXPECT_EQ(trace_FindHitObject(shooter, low, &(to = far), WITH_FLAGGED), crate);
    EXPECT_EQ(trace_FindHitObjectPlain(shooter, low, &(to = far)), man);
}

TEST_F(Blasts, ASensorPrefersTheNearestAheadUnlessOneIsNamed) {
    PersonDcb* asker = PutDummy(Meadow(0, 0), 0, 1);
    PersonDcb *ahead = PutDummy(Meadow(8, 0)), *aside = PutDummy(Meadow(0, 5)), *far = PutDummy(Meadow(20, 1));
    PutDummy(Meadow(3, 0), 0, 1);
    PutDummy(Meadow(4, 0), 0, 0);
    SensorQuery query{.pose = asker->pose,
                      .object = asker,
                      .flags = SENSE_SIGHT | SENSE_PEOPLE,
                      .kind = PREFER_AS_SOLDIER,
                      .sight_range = 30 * FIXED_ONE,
                      .team = 1};
    DCB* found[4];
    EXPECT_EQ(trace_BlastQuery(&query, found, 4), ahead);
    EXPECT_EQ(std::vector<DCB*>(found, found + query.count), (std::vector<DCB*>{ahead, aside, far}));
    far->ssn = asker->preferred_ssn = 77;
    EXPECT_EQ(trace_BlastQuery(&query, nullptr, 0), far);
    query.sight_range = 15 * FIXED_ONE;
    EXPECT_EQ(trace_BlastQuery(&query, nullptr, 0), ahead);
}
