// Comrades in First Light: room for the player, a free line of fire, and a way out of every house.
#include "combat/rounds/range.h"
#include "game/actions/actions.h"
#include "missions/events/orders.h"
#include "support/missions/campaign.h"
#include "support/missions/driven.h"
#include "world/models/gpm.h"
#include "world/objects/mission/fader.h"
#include "world/sim/collide/traces.h"
#include "world/sim/paths.h"
#include "world/sim/soldier/ai/mind.h"
#include <gtest/gtest.h>
#include <set>

namespace {

constexpr int SECOND = TICKS_PER_SECOND;

Fixed Apart(const DCB* a, const DCB* b) {
    return math_Length2D(a->pose.position.x - b->pose.position.x, a->pose.position.y - b->pose.position.y);
}

// The player stands, looks to every side and comes back to the first.
TEST(Comrades, LeaveThePlayerRoomAndAFreeView) {
    PlayedGame game("tarn1.bms", 0);
    game.Play(20 * SECOND);
    Walker(&game).Run({{.deed = Deed::GO, .x = -130, .y = -95}});
    game.Play(2 * SECOND);
    int touched = 0, inSights = 0, ticks = 0;
    for (int look = 0; look < 8; ++look, game.player->pose.yaw += Degrees(135))
        for (int i = 0; i < 4 * SECOND; ++i, ++ticks) {
            game.Play(1);
            for (int ssn : {2, 3}) {
                const DCB* comrade = dcb_FindBySsn(ssn);
                Angle off =
                    soldier_HeadingTo(game.player->pose.position, comrade->pose.position) - game.player->pose.yaw;
                touched += Apart(comrade, game.player) < FIXED_ONE;
                inSights += std::abs(int64_t{off}) < Degrees(10);
                EXPECT_LT(Apart(comrade, game.player), 6 * FIXED_ONE);
            }
        }
    EXPECT_EQ(touched, 0);
    EXPECT_LT(inSights * 10, ticks) << "who stood there steps aside";
}

// Walls are in the way of the places behind the player's shoulders, and who stands in the door is in view.
TEST(Comrades, ComeToRestWhereThePlayerStandsInAHouse) {
    Range range;
    PlayedGame& game = range.game;
    PersonDcb* man = Range::PutSoldier(Meadow(0, 0), 0, 1);
    int houses = 0;
    for (StaticDcb& house : dcb_Static()) {
        if (!house.item || !house.item->door_count || house.first_fader < 0 || !house.model) continue;
        ++houses;
        for (int place = 0; place < 8; place += 2) {
            FixedVec outside = Beside(&house, place % 4 ? 10 : -10, 8, 0);
            man->pose.position = OnGround(outside);
            sim_ResetMotionState(man);
            soldier_ResetMinds();
            game.PlaceAt(house.ssn, -1.2f, place % 4 ? 1.5f : -1.5f, 90 * place + 20);
            order_Follow(man, game.player);
            game.Play(15 * SECOND);
            int steps = 0;
            for (int i = 0; i < 5 * SECOND; ++i) {
                game.Play(1);
                steps += (man->control & CONTROL_MOVE) != 0;
            }
            EXPECT_EQ(steps, 0) << "house " << house.ssn << ", place " << place;
        }
    }
    EXPECT_GE(houses, 5);
}

TEST(Comrades, KeepClearOfThePlayersJeep) {
    DrivenGame game;
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    game.Put(jeep, 20, -70, 0);
    const FixedVec at = jeep->pose.position;
    PersonDcb* men[] = {Range::PutSoldier(OnGround(at + Metres(-5, 4, 0)), 0, 1),
                        Range::PutSoldier(OnGround(at + Metres(-5, -4, 0)), 0, 1)};
    ASSERT_TRUE(game.Board(jeep));
    for (PersonDcb* man : men) order_Follow(man, game.player);
    game.Play(10 * SECOND);
    for (const PersonDcb* man : men)
        EXPECT_GT(Apart(man, jeep), 5 * FIXED_ONE) << "or it would run over him when it turns";
    for (int i = 0; i < 6; ++i) game.Play(2 * SECOND, {i % 2 ? ACTION_FORWARD : ACTION_BACK});
    for (const PersonDcb* man : men) EXPECT_EQ(man->health, dcb_GetMaxHealth(man));
}

// The player stands between a comrade and the enemy.
TEST(Comrades, DoNotShootThroughThePlayer) {
    Range range;
    DCB* player = range.game.player;
    range.game.Place(OPEN_X, OPEN_Y, 90);
    PersonDcb* enemy = Range::PutDummy(Meadow(0, 20));
    const PersonDcb* comrade = Range::PutSoldier(Meadow(0, -4), 90, player->team, /*hitChance=*/100);
    std::set<int> shots;
    for (int i = 0; i < 30 * SECOND; ++i) {
        enemy->health = 30000;
        range.game.Play(1);
        for (const Round& round : rounds_GetPool()) {
            if (!round.active || round.carrier != comrade || !shots.insert(round.net_id).second) continue;
            // How far the player stands beside its line.
            FixedVec off = player->pose.position - comrade->pose.position, way = math_Normalized(round.velocity);
            EXPECT_GT(std::abs(math_ToFloat(off.x) * math_ToFloat(way.y) - math_ToFloat(off.y) * math_ToFloat(way.x)),
                      0.3f);
        }
    }
    EXPECT_GT(shots.size(), 10u) << "he finds another place";
}

TEST(Comrades, ComeOutOfEveryHouse) {
    Range range;
    PlayedGame& game = range.game;
    PersonDcb* man = Range::PutSoldier(Meadow(0, 0), 0, 1);
    int rooms = 0;
    for (StaticDcb& house : dcb_Static()) {
        if (!house.item || !house.item->door_count || house.first_fader < 0 || !house.model) continue;
        const FixedBox& box = house.model->collision.lowerFootprint;
        for (int part = 1; part < 8; part += 2) {
            Fixed x = box.min.x + (box.max.x - box.min.x) / 8 * part,
                  y = box.min.y + (box.max.y - box.min.y) / 8 * (8 - part);
            FixedVec inside, outside = Beside(&house, math_ToFloat(box.min.x) - 14, 0, 0);
            math_TransformFixed(sim_GetObjectMatrix(&house), {x, y, FIXED_ONE}, &inside);
            RoomList list;
            sim_AddRoomsAt(inside, 0, &house, &list);
            if (!list.count) continue;
            ++rooms;
            if (obj_IsDoorOpen(&house)) obj_OperateDoor(&house, EVENT_DOOR_CLOSE);
            man->pose.position = inside - FixedVec{0, 0, FIXED_ONE};
            sim_ResetMotionState(man);
            soldier_ResetMinds();
            game.Place(math_ToFloat(outside.x), math_ToFloat(outside.y), 0);
            order_Follow(man, game.player);
            int ticks = 0;
            while (Apart(man, game.player) > 5 * FIXED_ONE && ticks++ < 40 * SECOND) game.Play(1);
            EXPECT_LT(ticks, 40 * SECOND) << "house " << house.ssn << ", part " << part;
        }
    }
    EXPECT_GE(rooms, 12);
}

}   // namespace
