// The pool, firing, flight and the hits of bullets.
#include "combat/player/player.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/flight/flight.h"
#include "combat/rounds/range.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/wounds/palms.h"
#include "combat/wounds/things.h"
#include "server/slots/slots.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/objects/avatars.h"
#include "world/objects/classes/classes.h"
#include "world/terrain/surfaces.h"
#include <gtest/gtest.h>

class Rounds : public testing::Test, public Range {
protected:
    ~Rounds() override { game_Role.network_game = false, game_Role.host = true; }
    static Round* IntoTheSky(const char* ammo, DCB* owner = nullptr, uint8_t speedScale = 0) {
        return Shoot(ammo, Metres(0, 0, 500), Metres(100, 0, 500), owner, speedScale);
    }
    static AmmoDef& Ammo(const char* name) { return *ammo_GetDef(ammo_FindByName(name)); }
    // From 10 m to the west, at this height over his feet. The health that it takes.
    int Hit(PersonDcb* man, double height, DCB* owner = nullptr) {
        int before = man->health;
        FixedVec at = man->pose.position + Metres(0, 0, height);
        Shoot("RIFLE_556", at - Metres(10, 0, 0), at, owner);
        game.Play(2);
        return before - man->health;
    }
};

TEST_F(Rounds, AFullPoolGivesUpItsOldestButKeepsPriorityRounds) {
    Round* rocket = IntoTheSky("STINGER");
    Round* oldest = IntoTheSky("RIFLE_556");
    int rocketId = rocket->net_id, oldestId = oldest->net_id;
    for (int i = 2; i < ROUNDS_MOST; ++i) IntoTheSky("RIFLE_556");
    rounds_ForcedNetId = 0x1234;
    EXPECT_EQ(IntoTheSky("PISTOL_9MM"), oldest);
    rounds_ForcedNetId = ROUND_ID_NONE;
    EXPECT_EQ(rounds_CountActive(), ROUNDS_MOST);
    EXPECT_EQ(rounds_FindByNetId(0x1234), oldest);
    EXPECT_EQ(rounds_FindByNetId(rocketId), rocket);
    EXPECT_EQ(rounds_FindByNetId(oldestId), nullptr);

    for (int i = 0; i < ROUNDS_MOST; ++i) IntoTheSky("STINGER");
    int last = rounds_GetIndex(IntoTheSky("STINGER"));
    EXPECT_EQ(rounds_GetIndex(IntoTheSky("STINGER")), (last + 1) % ROUNDS_MOST);
    EXPECT_EQ(rounds_GetByIndex(ROUNDS_MOST), nullptr);
}

TEST_F(Rounds, DragAndALevelShot) {
    // In 16.16 metres a second that a coefficient of 1 loses in a tick.
    for (auto [speed, loss] : {std::pair{100, 1596}, {880, 293542}, {FASTEST_SPEED, 0}}) {
        Round braked;
        braked.ammo = ammo_FindByName("RIFLE_556");
        braked.velocity.x = speed * FIXED_ONE / TICKS_PER_SECOND + 1;
        Fixed before = braked.velocity.x;
        rounds_FlightStep(&braked, NO_TUMBLE, /*dragMultiplier=*/1);
        double expected = loss / math_ToFloat(Ammo("RIFLE_556").drag) / TICKS_PER_SECOND;
        EXPECT_NEAR(before - braked.velocity.x, expected, 2 + expected / 1000) << speed;
    }

    Round* round = IntoTheSky("RIFLE_556");
    while (round->pose.position.x < 300 * FIXED_ONE) game.Play(1);
    FixedVec a = round->previous.position, b = round->pose.position;
    float height =
        math_ToFloat(a.z) + math_ToFloat(b.z - a.z) * math_ToFloat(300 * FIXED_ONE - a.x) / math_ToFloat(b.x - a.x);
    EXPECT_NEAR(500 - height, 0.70, 0.03);
    EXPECT_NEAR(rounds_SpeedOf(round), 600, 20);
    game.Play(3 * 62);
    EXPECT_EQ(rounds_CountActive(), 0);
}

TEST_F(Rounds, SpeedScalePelletsAndTracers) {
    for (auto [scale, speed] : {std::pair{0, 880}, {255, 880}, {128, 440}})
        EXPECT_NEAR(rounds_SpeedOf(IntoTheSky("RIFLE_556", nullptr, static_cast<uint8_t>(scale))), speed, 1);
    for (auto [count, pellets] : {std::pair{0, 1}, {9, 9}, {40, 32}, {-1, 0}}) {
        rounds_Init();
        Ammo("buckshot").spread_count = count;
        EXPECT_EQ(IntoTheSky("buckshot") != nullptr, pellets > 0);
        EXPECT_EQ(rounds_CountActive(), pellets);
        for (const Round& round : rounds_GetPool())
            EXPECT_LE(std::abs(math_FixedAtan2(round.velocity.y, round.velocity.x)), Degrees(2.01));
    }
    Ammo("RIFLE_556").friendly_tracer_item = Ammo("lobbed").friendly_tracer_item;
    for (bool seen : {false, false, true, false})
        EXPECT_EQ(IntoTheSky("RIFLE_556", game.player)->model != nullptr, seen);
    game_Match.mpattrib |= RULE_NO_TRACERS;
    EXPECT_EQ(IntoTheSky("RIFLE_556")->item_index, 0);
    EXPECT_NE(IntoTheSky("frag")->model, nullptr);
}

TEST_F(Rounds, DispersionFollowsTheIdTheRulesAndTheRecoil) {
    auto stray = [&](uint16_t id) {
        FixedPose muzzle{Metres(0, 0, 500)};
        rounds_ForcedNetId = id;
        rounds_Fire(
            {.muzzle = &muzzle, .owner = game.player, .ammo = ammo_FindByName("RIFLE_556"), .weapon = player_Weapon()});
        rounds_ForcedNetId = ROUND_ID_NONE;
        return Dispersion{muzzle.yaw, muzzle.pitch};
    };
    EXPECT_EQ(stray(7), Dispersion{}) << "none in single player";
    game_Match.mpattrib |= RULE_SINGLE_DISPERSION;
    Dispersion shaken = stray(7);
    game.Play(300);
    ASSERT_EQ(game.player->recoil, 0);
    Dispersion steady = stray(7);
    EXPECT_NE(steady, Dispersion{});
    EXPECT_GT(std::abs(shaken.yaw), std::abs(steady.yaw));
    game.Play(300);
    EXPECT_EQ(stray(7), steady);
    auto aside = [&](uint32_t stance) {
        game.player->control = stance;
        game.player->recoil = 0;
        return std::abs(stray(7).yaw);
    };
    EXPECT_LT(aside(CONTROL_PRONE), aside(CONTROL_CROUCH));
    EXPECT_LT(aside(CONTROL_CROUCH), aside(0));
    int32_t kick = game.player->recoil;
    game.player->flags |= DCB_STEADY;
    aside(0);
    EXPECT_LT(game.player->recoil, kick);
    game.player->flags &= ~DCB_STEADY;
    game.player->recoil = 0;

    int right = 0;
    for (uint32_t seed = 0; seed < 512; ++seed) {
        Dispersion off = rounds_Disperse(FIXED_ONE, seed, FIXED_ONE / 4, SPREAD_DISC);
        ASSERT_LE(std::abs(off.yaw), Degrees(1));
        ASSERT_LE(std::abs(off.pitch), Degrees(0.25));
        right += off.yaw < 0;
    }
    EXPECT_NEAR(right, 256, 60);

    // A third of a magazine goes into the inner half of the circle, whichever its first round is.
    auto angle = [](Angle value) { return static_cast<double>(value); };
    for (uint16_t first = 0; first < 512; first += 64) {
        int inner = 0;
        double widest = 0;
        std::vector<double> strays;
        for (uint16_t id = first; id < first + 64; ++id) {
            Dispersion off = stray(id);
            game.player->recoil = 0;
            strays.push_back(std::hypot(angle(off.yaw), angle(off.pitch)));
            widest = std::max(widest, strays.back());
        }
        for (double out : strays) inner += out < widest / 2;
        EXPECT_GE(inner, 10) << first;
        EXPECT_LE(inner, 34) << first;
    }
}

TEST_F(Rounds, DamageGoesByZoneAndArmour) {
    PersonDcb* man = PutDummy(Meadow(0, 0));
    HitSegment hit;
    auto damage = [&](int bone) {
        hit.last_part = bone;
        man->flags2 &= ~DCB2_HEAD_SHOT;
        return rounds_ComputeHitDamage(IntoTheSky("RIFLE_556"), Ammo("RIFLE_556"), nullptr, man, hit);
    };
    for (auto [bone, points] : {std::pair{0, 77}, {4, 77}, {5, 62}, {8, 62}, {9, 31}, {18, 31}, {19, 62}, {13, 186}}) {
        EXPECT_EQ(damage(bone), points) << bone;
        EXPECT_EQ(!!(man->flags2 & DCB2_HEAD_SHOT), bone == 13);
    }
    man->flags2 |= DCB2_ARMOR;
    EXPECT_EQ(damage(2), 50);   // 880 m/s become 567
    EXPECT_EQ(damage(14), 186);
    Ammo("RIFLE_556").armor_density[0] = 2000;
    EXPECT_EQ(damage(2), Ammo("RIFLE_556").min_damage);
    Ammo("RIFLE_556").max_damage = 40;
    EXPECT_EQ(damage(14), 40);
    game_Role.network_game = true;
    game_Match.oneshotkill = 1;
    EXPECT_EQ(damage(18), 2000);
    game_Role.host = false;
    EXPECT_EQ(damage(14), 0);
}

TEST_F(Rounds, TheKindOfRoundsInALoadoutPiercesMoreOrHurtsMore) {
    PersonDcb* man = PutDummy(Meadow(0, 0));
    HitSegment chest;
    chest.last_part = 0;
    auto damage = [&](uint8_t kind) {
        auto round = static_cast<uint8_t>(ammo_FindByName("RIFLE_556"));
        server_FindSlotByDcb(game.player)->armourGrades[round] = kind;
        return rounds_ComputeHitDamage(IntoTheSky("RIFLE_556"), Ammo("RIFLE_556"), game.player, man, chest);
    };
    EXPECT_LT(damage(1), damage(0));
    EXPECT_GT(damage(2), damage(0));
    man->flags2 |= DCB2_ARMOR;
    EXPECT_GT(damage(1), damage(0));
    EXPECT_LT(damage(2), damage(0));
}

// A player's look has a body and a head of their own, a soldier's has both in one.
TEST_F(Rounds, APlayerIsHitWhereASoldierIs) {
    PersonDcb *soldier = PutDummy(Meadow(0, 0)), *player = PutDummy(Meadow(0, 4));
    avatar_Table.BindObject(player, avatar_Table.GetDefault(1));
    ASSERT_TRUE(player->combo && player->combo->head);
    sim_UpdatePerson(player);
    auto zone = [](const PersonDcb* man, double left, double up) {
        FixedVec at = man->pose.position + Metres(0, left, up);
        HitSegment shot;
        rounds_HitSegmentSetup(&shot, at - Metres(3, 0, 0), at + Metres(3, 0, 0));
        return rounds_HitTestPeople(&shot, 0) == TEST_HIT ? rounds_GetDamageZone(shot.last_part) : -1;
    };
    int heads = 0, missed = 0, air = 0;
    for (double up = 0.05; up < 2.1; up += 0.05)
        for (double left = -0.5; left < 0.5; left += 0.05) {
            int expected = zone(soldier, left, up), found = zone(player, left, up);
            heads += expected == ZONE_HEAD;
            missed += expected == ZONE_HEAD && found != ZONE_HEAD;
            air += expected < 0 && found >= 0;
        }
    EXPECT_GT(heads, 20);
    EXPECT_EQ(missed, 0);
    EXPECT_LT(air, heads / 2) << "their caps differ a little";
}

TEST_F(Rounds, AManFallsAwayFromTheRoundAndStaysDown) {
    // The round flies east. Falls: forward, right, back, left.
    for (auto [heading, fall] : {std::pair{0, 0}, {90, 1}, {180, 2}, {270, 3}}) {
        PersonDcb* man = PutDummy(Meadow(0, heading / 30), heading);
        EXPECT_NEAR(Hit(man, 1.1, game.player), 76, 2);
        EXPECT_FALSE(man->flags & DCB_DEAD);
        Hit(man, 1.1, game.player);
        ASSERT_TRUE(man->flags & DCB_DEAD);
        EXPECT_EQ(man->killer, game.player);
        EXPECT_EQ((man->body_state - ANIM_DEATH_BULLET) % 4, fall);
        int died = man->death_tick;
        game.Play(200);
        EXPECT_EQ(man->death_tick, died);
        // His head lies to the east of where he stood.
        bool found = false;
        for (int i = 0; i < 400 && !found; ++i) {
            HitSegment down;
            FixedVec at = man->pose.position + Metres(0.3 + i % 20 * 0.08, i / 20 * 0.08 - 0.8, 0);
            rounds_HitSegmentSetup(&down, at + Metres(0, 0, 0.6), at - Metres(0, 0, 0.3));
            found = rounds_HitTestPeople(&down, 0) == TEST_HIT && rounds_GetDamageZone(down.hit_subowner) == ZONE_HEAD;
        }
        EXPECT_TRUE(found) << heading;
    }
}

TEST_F(Rounds, WhoIsSparedAndWhatASurvivorForgets) {
    PersonDcb* mate = PutDummy(Meadow(0, 0), 180, 1);
    EXPECT_EQ(Hit(mate, 1.1, game.player), 0);
    game_Match.mpattrib &= ~RULE_NO_FRIENDLY_FIRE;
    EXPECT_GT(Hit(mate, 1.1, game.player), 0);

    PersonDcb* tough = PutDummy(Meadow(0, 5));
    tough->health = 1000;
    EXPECT_GT(Hit(tough, 1.68), 170);
    EXPECT_FALSE(tough->flags2 & DCB2_HEAD_SHOT);
    tough->invulnerable = 1;
    EXPECT_EQ(Hit(tough, 1.68), 0);
    tough->invulnerable = 0;
    tough->health = 50;
    tough->item->attrib |= ITEM_NO_DIE;
    EXPECT_EQ(Hit(tough, 1.68), 49);
    tough->item->attrib &= ~ITEM_NO_DIE;
    Hit(tough, 1.68);
    EXPECT_TRUE(tough->flags2 & DCB2_HEAD_SHOT);
}

TEST_F(Rounds, ARoundGoesThroughAManAndAWindowButNotAWall) {
    PersonDcb *first = PutDummy(Meadow(0, 0)), *second = PutDummy(Meadow(4, 0));
    Shoot("RIFLE_556", ChestOf(first) - math_Scale(ChestOf(second) - ChestOf(first), FIXED_ONE), ChestOf(second));
    game.Play(3);
    EXPECT_LT(first->health, second->health);
    EXPECT_LT(second->health, 80);

    DCB* house = game.FindStatic(HOUSE_SSN);
    Round* round = Shoot("RIFLE_556", Beside(house, 6, -2.8, 0.6), Beside(house, 0, -2.8, 0.6));
    game.Play(1);
    EXPECT_FALSE(round->active);
    EXPECT_NEAR(math_Length(round->pose.position - Beside(house, 3, -2.8, 0.6)), 0, FIXED_ONE / 4);
    EXPECT_EQ(house->hidden_parts, 0u);
    round = Shoot("RIFLE_556", Beside(house, 6, -2.6, 1.8), Beside(house, 0, -2.6, 1.8));
    game.Play(1);
    EXPECT_TRUE(round->active);
    EXPECT_NE(house->hidden_parts, 0u);
}

TEST_F(Rounds, GroundAndWater) {
    Round* round = Shoot("RIFLE_556", Meadow(0, 0, 0.5), Meadow(0, 0));
    game.Play(1);
    EXPECT_FALSE(round->active);
    EXPECT_NEAR(round->pose.position.z, Meadow(0, 0).z, FIXED_ONE / 16);

    FixedVec sea{-400 * FIXED_ONE, -400 * FIXED_ONE, envState.waterLevel};
    ASSERT_LT(OnGround(sea).z, sea.z - FIXED_ONE);
    round = Shoot("RIFLE_556", sea + Metres(-5, 0, 1), sea);
    round->life = 41;
    game.Play(1);
    EXPECT_EQ(round->life, 19);
    EXPECT_LT(rounds_SpeedOf(round), 111);
    round = Shoot("STINGER", sea + Metres(-0.5, 0, 0.5), sea);
    game.Play(1);
    EXPECT_FALSE(round->active);
}

TEST_F(Rounds, ACrateBreaksOnceAndARemovedShooterIsForgotten) {
    DCB* crate = Put(CRATE_ITEM, Meadow(0, 0));
    PersonDcb* shooter = PutDummy(Meadow(-30, 0));
    Round* round = Shoot("RIFLE_556", Meadow(-5, 0, 0.5), Meadow(0, 0, 0.5), shooter);
    dcb_KillObject(shooter);
    EXPECT_EQ(round->carrier, nullptr);
    game.Play(2);
    EXPECT_EQ(crate->flags & (DCB_DEAD | DCB_WRECK), DCB_DEAD | DCB_WRECK);
    int broken = crate->death_tick;
    game.Play(200);
    EXPECT_EQ(crate->death_tick, broken);
}

TEST_F(Rounds, NobodyGetsOutOfAHouseThatComesDown) {
    constexpr int HOUSE_ITEM = 2103;
    DCB* house = Put(HOUSE_ITEM, Meadow(0, 0));
    PersonDcb *inside = PutDummy(Meadow(0, 0)), *outside = PutDummy(Meadow(-30, 0));
    house->health = 0;
    obj_ThingEvent(house, EVENT_ROUND, 0);
    EXPECT_EQ(inside->health, 0);
    EXPECT_GT(outside->health, 0);
}

TEST_F(Rounds, APalmFallsInTwoPieces) {
    DCB* palm = game.FindStatic(PALM_SSN);
    auto shoot = [&](double ahead, double height) {
        Shoot("RIFLE_556", Beside(palm, ahead, 4, height), Beside(palm, ahead, 0, height));
        game.Play(2);
    };
    auto pieces = [] {
        std::vector<DCB*> found;
        for (DCB& object : dcb_Moving())
            if (object.item && object.item->id == PALM_SECTION_ITEM) found.push_back(&object);
        return found;
    };
    shoot(0.78, 5.6);
    EXPECT_EQ(palm->break_state, PALM_WHOLE);
    shoot(0.78, 5.6);
    EXPECT_EQ(palm->break_state, PALM_TOPLESS);
    for (int i = 0; i < 4; ++i) shoot(0.04, 0.6);
    EXPECT_EQ(palm->break_state, PALM_STUMP);
    game.Play(400);
    ASSERT_EQ(pieces().size(), 2u);
    EXPECT_EQ(pieces()[0]->break_state, PALM_PIECE_CROWN);
    EXPECT_EQ(pieces()[1]->break_state, PALM_PIECE_TRUNK);
    for (const DCB* piece : pieces()) {
        EXPECT_EQ(piece->velocity.z, 0);
        EXPECT_EQ(piece->pose.position.z, OnGround(piece->pose.position).z + FIXED_ONE / 4);
    }
    FixedVec thrown = palm_SpawnSection(palm, PALM_PIECE_WHOLE)->velocity;
    game.Play(100);
    EXPECT_EQ(palm_SpawnSection(palm, PALM_PIECE_WHOLE)->velocity, thrown);
}
