// A soldier on the island, moved by the same commands as a player's keys give.
#include "combat/player/player.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "support/game.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/models/gpm.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/surroundings.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include <gtest/gtest.h>

namespace {

struct Walking : testing::Test {
    Walking() : game("island.bms", 0) {}
    void SetUp() override {
        ASSERT_TRUE(game.ok);
        Place(-60, -70, 90);   // open grass south of the village
    }
    void Place(float x, float y, float heading) {
        game.Place(x, y, heading);
        game.Play(10);
        from = game.player->pose.position;
    }
    FixedVec Moved() const { return game.player->pose.position - from; }
    PlayedGame game;
    FixedVec from;
};

float Metres(Fixed v) { return math_ToFloat(v); }

DCB* FindThing(int ssn) {
    for (int pool : {POOL_STATIC, POOL_MOVING})
        if (DCB* thing = obj_FindBySsn(pool, ssn)) return thing;
    return nullptr;
}

// A point in a thing's own frame: forward, left.
FixedVec Beside(const DCB* thing, float forward, float left) {
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, thing->pose);
    FixedVec at;
    math_TransformFixed(matrix, {math_ToFixed(forward), math_ToFixed(left), 0}, &at);
    return at;
}

TEST_F(Walking, KeysMoveTheSoldierTheWayTheySay) {
    struct {
        std::initializer_list<int> keys;
        float x, y;   // north is ahead
    } cases[] = {{{ACTION_FORWARD}, 0, 1},
                 {{ACTION_BACK}, 0, -1},
                 {{ACTION_STRAFE_LEFT}, -1, 0},
                 {{ACTION_STRAFE_RIGHT}, 1, 0},
                 {{ACTION_FORWARD, ACTION_STRAFE_LEFT}, -0.7f, 0.7f},
                 {{ACTION_FORWARD, ACTION_BACK}, 0, 0}};
    for (auto& c : cases) {
        Place(-60, -70, 90);
        game.Play(62, c.keys);
        FixedVec d = Moved();
        float length = Metres(math_Length2D(d.x, d.y));
        if (c.x == 0 && c.y == 0) {
            EXPECT_LT(length, 0.05f);
            continue;
        }
        EXPECT_GT(length, 0.8f);
        EXPECT_LT(length, 6);
        EXPECT_NEAR(Metres(d.x) / length, c.x, 0.15f);
        EXPECT_NEAR(Metres(d.y) / length, c.y, 0.15f);
    }
}

TEST_F(Walking, AHelicopterBlowsAgainstWhoWalksToIt) {
    auto walk = [&](Fixed strength) {
        Place(-60, -70, 90);
        FixedMatrix rotor;
        math_AnglesToMatrix(&rotor, {from + FixedVec{0, 7 << 16, 4 << 16}, 0, 0, 0});
        RotorWashHandle wash = rotorwash_Create(/*owner=*/1, 6 << 16, 12 << 16, strength);
        rotorwash_Move(wash, 1, rotor, /*height=*/10 << 16, strength, /*speedFraction=*/0);
        game.Play(62, {ACTION_FORWARD});
        rotorwash_Delete(wash, 1);
        return Metres(Moved().y);
    };
    float calm = walk(1), blown = walk(FIXED_ONE);
    EXPECT_LT(blown, calm - 0.3f);
    EXPECT_GT(blown, calm / 2);
}

TEST_F(Walking, StancesLowerTheEyesAndSlowTheSteps) {
    float eyes[3], way[3];
    int stances[] = {ACTION_STAND, ACTION_CROUCH, ACTION_PRONE};
    for (int i = 0; i < 3; ++i) {
        game.Press(stances[i]);
        game.Play(60);
        eyes[i] = Metres(game.player->eye_offset.z);
        from = game.player->pose.position;
        game.Play(62, {ACTION_FORWARD});
        way[i] = Metres(math_Length2D(Moved().x, Moved().y));
    }
    EXPECT_NEAR(eyes[0], 1.66f, 0.05f);
    EXPECT_NEAR(eyes[1], 1.09f, 0.05f);
    EXPECT_NEAR(eyes[2], 0.34f, 0.05f);
    EXPECT_GT(way[0], way[1]);
    EXPECT_GT(way[1], way[2]);
    EXPECT_GT(way[2], 0.2f);
}

// A body that stays as long as it is tall tips over like a board.
TEST_F(Walking, NobodyLiesDownOrGetsUpWithoutBendingTheKnees) {
    auto length = [this] {
        const PersonDcb& man = *game.player;
        Mat4 posed[MODEL_SUB_OBJECTS];
        person_PoseCollision(man, man.model->collision, posed);
        auto at = [&](int part) { return person_GetPartCentre(man, posed, part); };
        constexpr int FEET[] = {17, 18};
        return Metres(std::max(math_Length(at(PART_HEAD) - at(FEET[0])), math_Length(at(PART_HEAD) - at(FEET[1]))));
    };
    auto shortest = [&](int stance, std::initializer_list<int> keys) {
        game.Press(stance);
        float least = length();
        for (int i = 0; i < 40; ++i) {
            game.Play(1, keys);
            least = std::min(least, length());
        }
        return least;
    };
    float tall = length();
    EXPECT_LT(shortest(ACTION_PRONE, {}), tall * 0.8f);
    EXPECT_EQ(game.player->requested_body, ANIM_IDLE_PRONE);
    EXPECT_LT(shortest(ACTION_STAND, {}), tall * 0.8f);
    EXPECT_EQ(game.player->requested_body, ANIM_IDLE);
    shortest(ACTION_PRONE, {});
    EXPECT_LT(shortest(ACTION_STAND, {ACTION_FORWARD}), tall * 0.8f);
    EXPECT_EQ(game.player->requested_body, ANIM_RUN);
    // Who changes their mind on the way is not caught on their knees.
    for (int i = 0; i < 7; ++i) {
        game.Press(i % 2 ? ACTION_STAND : ACTION_PRONE);
        game.Play(4);
    }
    game.Play(25);
    EXPECT_EQ(game.player->requested_body, ANIM_IDLE_PRONE);
}

// Who dives for cover and is hit tipped over like a board, and who gets up stood up first.
TEST_F(Walking, WhoIsShotOnTheWayDownOrUpFallsFromTheirKnees) {
    auto head = [this] {
        const PersonDcb& man = *game.player;
        Mat4 posed[MODEL_SUB_OBJECTS];
        person_PoseCollision(man, man.model->collision, posed);
        return Metres(person_GetPartCentre(man, posed, PART_HEAD).z - man.pose.position.z);
    };
    for (auto [before, after] : {std::pair{ACTION_STAND, ACTION_PRONE}, {ACTION_PRONE, ACTION_STAND}}) {
        SCOPED_TRACE(after == ACTION_PRONE ? "down" : "up");
        game.Restart();
        Place(-60, -70, 90);
        game.Press(before);
        game.Play(60);
        game.Press(after);
        game.Play(6);
        const float height = head();
        person_Hurt(game.player, 10000, ANIM_DEATH_BULLET + 1);
        for (int tick = 0; tick < 40; ++tick) {
            game.Play(1);
            ASSERT_LT(head(), height + 0.2f) << tick;
            if (tick < 12) {
                ASSERT_GT(head(), 0.5f) << tick;
            }
        }
        EXPECT_LT(head(), 0.4f);
    }
}

TEST_F(Walking, ARunGoesOnAtASlant) {
    game.Play(60, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
    from = game.player->pose.position;
    game.Play(62, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
    EXPECT_GT(Metres(math_Length2D(Moved().x, Moved().y)), 4);
    EXPECT_NEAR(Metres(Moved().x), -Metres(Moved().y), 0.1f);
}

TEST_F(Walking, WhoIsPutElsewhereStandsStill) {
    game.Press(ACTION_CROUCH);
    game.Press(ACTION_STAND);
    game.Play(60, {ACTION_FORWARD});
    game.Place(-60, -70, 90);
    from = game.player->pose.position;
    game.Play(30);
    EXPECT_LT(Metres(math_Length2D(Moved().x, Moved().y)), 0.02f);
}

TEST_F(Walking, FeetStayOnTheGroundUphillAndDown) {
    Place(100, 105, 45);   // on the path up the hill
    for (int i = 0; i < 400; ++i) {
        game.Play(1, {ACTION_FORWARD});
        FixedVec p = game.player->pose.position;
        ASSERT_GE(p.z, polytrn_GetGroundHeight(p.x, p.y) - 2) << "tick " << i;
        ASSERT_LE(p.z, polytrn_GetGroundHeight(p.x, p.y) + FIXED_ONE / 2) << "tick " << i;
    }
}

TEST_F(Walking, AJumpGoesUpAndComesDownUnhurt) {
    int health = game.player->health;
    game.Press(ACTION_JUMP);
    Fixed highest = 0;
    int ticks = 0;
    while (game.player->flags & DCB_AIRBORNE && ticks < 200) {
        game.Play(1);
        highest = std::max(highest, Moved().z);
        ++ticks;
    }
    EXPECT_NEAR(Metres(highest), 0.84f, 0.1f);
    EXPECT_NEAR(ticks, 52, 5);
    EXPECT_EQ(game.player->health, health);
}

TEST_F(Walking, AFallHurts) {
    int health = game.player->health;
    ASSERT_GT(health, 0);
    game.player->pose.position.z += 12 << 16;
    game.player->flags |= DCB_AIRBORNE;
    game.Play(120);
    EXPECT_LT(game.player->health, health);
    EXPECT_GT(player_State.hurt, 0) << "the picture tells";
    game.player->pose.position.z += 60 << 16;
    game.player->flags |= DCB_AIRBORNE;
    game.Play(250);
    EXPECT_TRUE(game.player->flags & DCB_DEAD);
}

TEST_F(Walking, WhoFallsOnASlopeLiesAlongIt) {
    Place(137, 113, 30);
    const PersonDcb& body = *game.player;
    auto aboveGround = [&body](float forward, float left) {
        FixedVec at;
        math_TransformFixed(body.matrix, {math_ToFixed(forward), math_ToFixed(left), 0}, &at);
        return Metres(at.z - polytrn_GetGroundHeight(at.x, at.y));
    };
    EXPECT_LT(aboveGround(1, 0), -0.3f) << "it is no slope";
    EXPECT_GT(aboveGround(0, -1), 0.1f);
    person_Hurt(game.player, body.health, ANIM_DEATH_BULLET);
    game.Play(60);
    for (float side : {-1.0f, 1.0f}) {
        EXPECT_NEAR(aboveGround(side, 0), 0, 0.1f);
        EXPECT_NEAR(aboveGround(0, side), 0, 0.1f);
    }
}

TEST_F(Walking, DeepWaterCarriesASwimmer) {
    Place(-165, -135, 270);   // from the landing out to sea
    int ticks = 0;
    while (!(game.player->flags & DCB_IN_WATER) && ticks++ < 2000) game.Play(1, {ACTION_FORWARD});
    ASSERT_TRUE(game.player->flags & DCB_IN_WATER);
    game.Play(200, {ACTION_FORWARD});
    Fixed eyes = game.player->pose.position.z + game.player->eye_offset.z;
    EXPECT_GT(eyes, envState.waterLevel - 0x2000);
    EXPECT_LT(eyes, envState.waterLevel + FIXED_ONE);
    game.Play(30, {ACTION_LEAN_LEFT});
    EXPECT_EQ(game.player->lean, 0) << "on what would one lean?";
}

TEST_F(Walking, TheSameKeysEndInTheSamePlace) {
    auto play = [](PlayedGame& g) {
        g.Restart();
        g.Place(-60, -70, 60);
        g.Play(100, {ACTION_FORWARD});
        g.Press(ACTION_JUMP);
        g.Play(80, {ACTION_FORWARD, ACTION_STRAFE_RIGHT});
        g.Press(ACTION_CROUCH);
        g.Play(100, {ACTION_BACK});
    };
    play(game);
    std::vector<FixedPose> first, second;
    for (PersonDcb& person : dcb_People()) first.push_back(person.pose);
    play(game);
    for (PersonDcb& person : dcb_People()) second.push_back(person.pose);
    EXPECT_EQ(first, second);
}

// What is drawn, and how often, must not change what happens.
TEST(WalkingAndDrawing, TheWorldDoesNotCareForPictures) {
    auto play = [](int width, int drawEvery) {
        PlayedGame game("island.bms", width, width * 3 / 4);
        for (int i = 0; i < 360; ++i) {
            game.Play(1, {ACTION_FORWARD});
            if (drawEvery && i % drawEvery == 0) game.Draw();
        }
        std::vector<FixedPose> poses;
        for (PersonDcb& person : dcb_People()) poses.push_back(person.pose);
        return poses;
    };
    auto unseen = play(0, 0);
    EXPECT_GE(unseen.size(), 3u);
    EXPECT_EQ(play(160, 40), unseen);
    EXPECT_EQ(play(160, 90), unseen);
}

TEST_F(Walking, GuardsWalkTheirRoundAndNoticeThePlayer) {
    PersonDcb* guard = dcb_AsPerson(obj_FindBySsn(POOL_PEOPLE, 11));
    ASSERT_NE(guard, nullptr);
    FixedVec start = guard->pose.position;
    int point = guard->ai->route_point;
    for (int i = 0; i < 60 && guard->ai->route_point == point; ++i) game.Play(62);
    EXPECT_NE(guard->ai->route_point, point) << "no route point reached in a minute";
    EXPECT_GT(math_Length(guard->pose.position - start), 3 << 16);
    EXPECT_NE(guard->body_state, ANIM_RUN) << "there is no hurry";
    EXPECT_EQ(guard->ai->target, nullptr);

    // Four metres before its eyes, once it has turned to the next point.
    game.Play(62);
    game.EndTruce();
    FixedPose ahead = guard->pose;
    ahead.pitch = 0;
    FixedVec at = math_PointAhead(ahead, 4 << 16);
    game.Place(Metres(at.x), Metres(at.y), 0);
    game.Play(62);
    EXPECT_EQ(guard->ai->target, game.player);
    EXPECT_EQ(guard->ai->alert, 2);
}

TEST_F(Walking, GuardsDoNotRubAlongTheTruck) {
    Place(-150, -104, 0);                                              // the comrades would begin a fight
    PersonDcb* guard = dcb_AsPerson(obj_FindBySsn(POOL_PEOPLE, 10));   // it stands in the way to the next point
    ASSERT_NE(guard, nullptr);
    int slow = 0;
    for (int i = 0; i < 20; ++i) {
        from = guard->pose.position;
        game.Play(62);
        FixedVec d = guard->pose.position - from;
        slow += math_Length2D(d.x, d.y) < FIXED_ONE;
    }
    EXPECT_LE(slow, 2);
}

TEST_F(Walking, AGuardGoesRoundTheHouse) {
    PersonDcb* guard = dcb_AsPerson(obj_FindBySsn(POOL_PEOPLE, 10));
    DCB* house = FindThing(200);
    ASSERT_TRUE(guard && house);
    game.PlaceAt(200, -7, 0, 0);
    FixedVec before = Beside(house, 7, 0);
    guard->pose.position = {before.x, before.y, polytrn_GetGroundHeight(before.x, before.y)};
    sim_ResetMotionState(guard);
    guard->ai->target = game.player;
    guard->ai->alert = 2;
    int ticks = 0;
    auto sees = [&] {
        FixedVec eyes = guard->pose.position + guard->eye_offset,
                 chest = game.player->pose.position + FixedVec{0, 0, FIXED_ONE};
        return sim_TraceLineOfSight(guard, eyes, game.player, chest);
    };
    while (!sees() && ticks++ < 500) {
        game.Play(1);
        RoomList rooms;
        sim_AddRoomsAt(guard->pose.position + FixedVec{0, 0, FIXED_ONE}, 0, house, &rooms);
        ASSERT_EQ(rooms.count, 0) << "the door is no way to the back";
    }
    EXPECT_LT(ticks, 400);
}

TEST_F(Walking, LeaningStopsAtTheWall) {
    game.PlaceAt(200, 0, 4.5f, 0);   // beside the house, the wall to the right
    game.Play(60, {ACTION_STRAFE_RIGHT});
    for (int i = 0; i < 60; ++i) {
        game.Play(1, {ACTION_LEAN_RIGHT});
        FixedVec body = game.player->pose.position, eyes = body + game.player->eye_offset, past = eyes;
        body.z = eyes.z;
        ASSERT_EQ(geo_ClipSegmentToWorld(game.player, body, &past), nullptr) << i;
    }
    game.Play(60, {ACTION_LEAN_LEFT});
    EXPECT_LT(game.player->lean, -FIXED_ONE * 9 / 10);
}

TEST_F(Walking, WallsStopAndSlide) {
    DCB* house = FindThing(200);
    ASSERT_NE(house, nullptr);
    // Straight at the middle of every side, from eight metres: nobody comes through.
    for (int side = 0; side < 4; ++side) {
        float f = side == 0 ? 9.0f : side == 1 ? -9.0f : 2.5f, l = side == 2 ? 9.0f : side == 3 ? -9.0f : 2.5f;
        FixedVec at = Beside(house, f, l), to = Beside(house, side < 2 ? 0 : f, side < 2 ? l : 0);
        Angle heading = math_FixedAtan2(to.y - at.y, to.x - at.x);
        Place(Metres(at.x), Metres(at.y), static_cast<float>(heading) / 11930464.7f);
        RoomList rooms;   // all that the player was ever in
        for (int tick = 0; tick < 250; ++tick) {
            game.Play(1, {ACTION_FORWARD});
            sim_AddRoomsAt(game.player->pose.position + FixedVec{0, 0, FIXED_ONE}, 0, house, &rooms);
        }
        FixedVec end = game.player->pose.position;
        EXPECT_EQ(rooms.count, 0) << "side " << side;
        EXPECT_LT(Metres(math_Length2D(Moved().x, Moved().y)), 7) << "side " << side;
        // At a slant one goes on along the wall.
        game.player->pose.yaw += 0x18000000;
        from = end;
        game.Play(40, {ACTION_FORWARD});
        EXPECT_GT(Metres(math_Length2D(Moved().x, Moved().y)), 0.5f) << "side " << side;
    }
}

TEST_F(Walking, TheDoorLetsIn) {
    DCB* house = FindThing(200);
    ASSERT_NE(house, nullptr);
    const CModel& model = house->model->collision;
    const CObject& leaf = model.objects[static_cast<size_t>(house->item->first_door - 1)];
    const FixedBox& box = model.volumes[static_cast<size_t>(leaf.firstVolume)].bounds;
    float x = Metres(box.min.x / 2 + box.max.x / 2), y = Metres(box.min.y / 2 + box.max.y / 2);
    auto isInside = [&] {
        FixedVec at = game.player->pose.position;
        RoomList rooms;
        sim_AddRoomsAt({at.x, at.y, at.z + FIXED_ONE}, 0, house, &rooms);
        return rooms.count > 0;
    };
    // The front is the house's x; one stands before the door and looks at it.
    FixedVec before = Beside(house, x + 1.6f, y);
    auto goBack = [&] {
        Place(Metres(before.x), Metres(before.y), static_cast<float>(house->pose.yaw) / 11930464.7f + 180);
    };
    goBack();
    game.Play(100, {ACTION_FORWARD});
    EXPECT_FALSE(isInside()) << "through a closed door";
    goBack();
    game.Press(ACTION_USE);
    game.Play(70);
    EXPECT_TRUE(obj_IsDoorOpen(house));
    game.Play(100, {ACTION_FORWARD});
    EXPECT_TRUE(isInside());
    game.Play(8);
    EXPECT_NE(game.player->rooms[0], 0u);
    EXPECT_EQ(dcb_RoomBuilding(game.player->rooms[0]), house);
}

TEST_F(Walking, ACrateCanBeStoodOn) {
    DCB* crate = FindThing(110);
    ASSERT_NE(crate, nullptr);
    FixedVec at = crate->pose.position;
    game.Place(Metres(at.x), Metres(at.y), 0);
    game.Play(30);
    EXPECT_EQ(game.player->support, crate);
    EXPECT_EQ(game.player->parent, crate);
    EXPECT_GT(game.player->pose.position.z, polytrn_GetGroundHeight(at.x, at.y) + FIXED_ONE / 3);
}

TEST_F(Walking, AJumpLandsOnACrate) {
    DCB* crate = FindThing(110);
    ASSERT_NE(crate, nullptr);
    Place(Metres(crate->pose.position.x), Metres(crate->pose.position.y) - 1.5f, 102);
    game.Play(30, {ACTION_FORWARD});
    EXPECT_NE(game.player->support, crate) << "it is too high to walk onto";
    game.Play(1, {ACTION_FORWARD, ACTION_JUMP});
    for (int i = 0; i < 60 && game.player->support != crate; ++i) game.Play(1, {ACTION_FORWARD});
    EXPECT_EQ(game.player->support, crate);
}

TEST_F(Walking, AJumpEndsUnderTheCeiling) {
    game.PlaceAt(267, 0, 0, 0);   // the hut on the beach
    game.Play(10);
    game.Press(ACTION_JUMP);
    for (int i = 0; i < 60; ++i) {
        game.Play(1);
        FixedVec chest = game.player->pose.position + FixedVec{0, 0, FIXED_ONE},
                 eyes = game.player->pose.position + game.player->eye_offset;
        ASSERT_EQ(geo_ClipSegmentToWorld(game.player, chest, &eyes), nullptr) << i;
    }
}

TEST_F(Walking, ZonesActOnThePlayer) {
    FixedVec at = game.player->pose.position;
    auto zone = [&](int i, int kind, int value) {
        mission_Zones[i] = {};
        mission_Zones[i].low = at - FixedVec{8 << 16, 8 << 16, 50 << 16};
        mission_Zones[i].high = at + FixedVec{8 << 16, 8 << 16, 50 << 16};
        mission_Zones[i].kind = kind;
        mission_Zones[i].value1 = value;
    };
    zone(0, ZONE_HEALTH, -10);
    zone(1, ZONE_MUSIC, 7);
    zone(2, ZONE_REVERB, 3);
    mission_ZoneCount = 3;
    int health = game.player->health;
    game.Play(62 * 3);
    EXPECT_EQ(game.player->health, health - 30);
    EXPECT_EQ(player_Surroundings.music[MUSIC_ZONE_6], 7);
    EXPECT_EQ(player_Surroundings.reverb, 3);
    EXPECT_GT(player_Surroundings.music[MUSIC_SOLDIER_NEAR], 0);
    EXPECT_LT(player_Surroundings.music[MUSIC_HEALTH], 100);
}

}   // namespace
