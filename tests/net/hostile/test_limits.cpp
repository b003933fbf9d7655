// What a changed program asks for beyond what a player could do.
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/actions/actions.h"
#include "game/gametypes.h"
#include "input/input.h"
#include "net/client/requests.h"
#include "net/codecs/replication.h"
#include "net/messages/combat.h"
#include "net/messages/fireteams.h"
#include "net/messages/setup.h"
#include "net/messages/worldtables.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "net/together.h"
#include "server/fire/shots.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "world/env/environment.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"

// Set off together, they would have everybody told of a thousand explosions at once.
TEST_F(Together, NobodyLaysChargesWithoutAWeapon) {
    static constexpr auto FIRE = [](std::string ammo, int count) {
        static uint32_t time = 0;   // of the fire clock
        time = std::max(time, client_State.net_tick);
        for (int i = 0; i < count; ++i)
            net_SendToServer(ShotRequest{.time = ++time,
                                         .shooter = dcb_HandleOf(player_Local),
                                         .flags = SHOT_BY_AMMO,
                                         .index = static_cast<uint8_t>(ammo_FindByName(ammo)),
                                         .position = player_Local->pose.position + FixedVec{0, 0, FIXED_ONE}});
    };
    ASSERT_NO_FATAL_FAILURE(Begin());
    for (int i = 0; i < 10; ++i) {
        guest->Ask(FIRE, std::string("satchel"), 50);
        party.Tick(12);
    }
    EXPECT_EQ(host->Ask([] {
        int charges = 0;
        for (const DCB& object : dcb_Moving()) charges += object.item && object.ammo == wpn_NamedAmmo.satchel;
        return charges;
    }),
              0);
}

// Whoever does is protected for some seconds, and hidden before.
TEST_F(Together, NobodyComesInAnewFromTheMiddleOfAGame) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto protection = [&] {
        return host->Ask([](DcbHandle who) { return dcb_FromHandle(who)->invulnerable; }, guests);
    };
    ASSERT_TRUE(party.Until([&] { return protection() == 0; }, 20));
    for (bool world : {false, true}) {
        guest->Ask([](bool which) { which ? net_SendToServer(WorldRequest{}) : net_SendToServer(SetupRequest{}); },
                   world);
        party.Tick(31);
        EXPECT_TRUE(host->Ask([] { return server_Slots()[1].IsPresent(); }));
        EXPECT_EQ(protection(), 0);
    }
}

// Who has yet to choose their place is neither seen nor hit.
TEST_F(Together, NobodyFightsBeforeTheyHaveComeIn) {
    host = &party.Host({.mission = "arena_aas.bms", .lines = "startdelay 0\n"});
    guest = &party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return guest->Ask([] { return client_State.choosing_insertion; }); }, 120));
    guests = HandleOf(*guest);
    for (bool isIn : {false, true}) {
        if (isIn) guest->Press(ACTION_RESPAWN);
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*guest) == isIn; }, 10));
        party.Tick(62);
        guest->Ask([] {
            client_SendFireRequest({.origin = {player_Local->pose.position + player_Local->eye_offset},
                                    .owner = player_Local,
                                    .flags = SHOT_BY_WEAPON,
                                    .weapon = wpn_FindByName("WPN_M4AUTO")});
        });
        party.Tick(12);
        EXPECT_EQ(host->Ask([] { return server_FiredRounds().size(); }), isIn);
        FixedVec before = PlaceOf(*host, guests);
        guest->Ask([] { player_Local->pose.position.x += 3 * FIXED_ONE; });
        party.Tick(62);
        EXPECT_EQ(Metres(PlaceOf(*host, guests) - before) > 2, isIn);
    }
}

TEST_F(Together, NobodyTakesASeatFromAfar) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle car = host->Ask([]() -> DcbHandle {
        for (const VehicleDcb& object : dcb_Moving())
            if (object.item && obj_IsVehicle(&object) && object.item->seat_points[SEAT_DRIVER])
                return dcb_HandleOf(&object);
        return DCB_NONE;
    });
    ASSERT_NE(car, DCB_NONE);
    for (int metres : {40, 2}) {
        host->Ask(
            [](DcbHandle who, DcbHandle at, int away) {
                const DCB* vehicle = dcb_FromHandle(at);
                PutAt(who, vehicle->pose.position + FixedVec{vehicle->size + away * FIXED_ONE, 0, 0});
            },
            guests, car, metres);
        party.Tick(31);
        guest->Ask([](DcbHandle at) { client_SendBoardSeat(player_Local, dcb_FromHandle(at), SEAT_DRIVER); }, car);
        party.Tick(31);
        EXPECT_EQ(MountOf(*host, guests), metres < 10 ? car : DCB_NONE) << metres;
    }
}

// A changed program says what it likes: that it has fired for a minute, and loaded in between.
static constexpr auto FIRE_AWAY = [](int rounds, bool loads) {
    static uint32_t time = 0;
    time = std::max(time, client_State.net_tick);
    if (loads) client_SendReloadRequest(player_Local, player_State.selected);
    for (int i = 0; i < rounds; ++i)
        net_SendToServer(ShotRequest{.time = time += 100,
                                     .shooter = dcb_HandleOf(player_Local),
                                     .flags = SHOT_BY_WEAPON,
                                     .index = static_cast<uint8_t>(wpn_IndexOfDef(player_Weapon())),
                                     .position = player_Local->pose.position + player_Local->eye_offset});
};

TEST_F(Together, NobodyFiresFasterThanTheirWeapon) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto count = [&](auto fire) {
        party.Tick(124);
        host->Ask([] { server_ClearFiredRounds(); });
        for (int tick = 0; tick < TICKS_PER_SECOND; ++tick) {
            fire();
            party.Tick();
        }
        guest->Ask([] { inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED); });
        return static_cast<int>(host->Ask([] { return server_FiredRounds().size(); }));
    };
    int honest = count([&] { guest->Ask([] { inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_MOUSE); }); });
    EXPECT_GT(honest, 3);
    for (bool loads : {false, true}) {   // magazines take their time, too
        int changed = count([&] { guest->Ask(FIRE_AWAY, /*rounds=*/4, loads); });
        EXPECT_GT(changed, 0);
        EXPECT_LE(changed, honest + 8) << "a few may come at once";
    }
}

// It may say nothing for a while, as if its line were dead, and then all at once.
TEST_F(Together, WhatALineHasHeldUpFliesAsFastAsTheWeaponFires) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    guest->Ask([] { client_State.waiting_for_spawn = true; });   // their own program says nothing
    party.Tick(20 * TICKS_PER_SECOND);
    host->Ask([] { server_ClearFiredRounds(); });
    guest->Ask(FIRE_AWAY, /*rounds=*/30, /*loads=*/false);
    auto roundsAfter = [&](int ticks) {
        party.Tick(ticks);
        return host->Ask([] { return server_FiredRounds().size(); });
    };
    EXPECT_LE(roundsAfter(8), 8u);
    EXPECT_LE(roundsAfter(TICKS_PER_SECOND), 20u);
    EXPECT_GT(roundsAfter(3 * TICKS_PER_SECOND), 25u) << "they were late, and count all the same";
}

// Nobody fires on after their death.
TEST_F(Together, WhatIsHeldUpIsLostWithTheShooter) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    guest->Ask(FIRE_AWAY, /*rounds=*/30, /*loads=*/false);
    party.Tick(8);
    size_t rounds = host->Ask(
        [](DcbHandle who) {
            dcb_FromHandle(who)->health = 0;
            dcb_FromHandle(who)->on_event(dcb_FromHandle(who), EVENT_THINK, 0);
            return server_FiredRounds().size();
        },
        guests);
    EXPECT_GT(rounds, 3u);
    party.Tick(124);
    EXPECT_EQ(host->Ask([] { return server_FiredRounds().size(); }), rounds);
}

// What a changed program says of its player, for one report: where they are, on what, and how fast.
static constexpr auto CLAIM = [](FixedVec place, DcbHandle carrier, FixedVec speed) {
    PersonDcb before = *player_Local;
    player_Local->pose.position = place;
    player_Local->previous.position = place - speed;
    player_Local->velocity = speed;
    player_Local->parent = dcb_FromHandle(carrier);
    PlayerStateRequest request;
    if (net_EncodeClientState(player_Local, &request.record, /*capacity=*/128, SYNC_PLAYER_STATE) == 0)
        net_SendToServer(std::move(request));
    *player_Local = before;
    client_State.waiting_for_spawn = true;   // their own program says nothing
};

TEST_F(Together, NobodyIsAnywhereAtOnce) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    const DcbHandle car = host->Ask([]() -> DcbHandle {
        for (const VehicleDcb& object : dcb_Moving())
            if (object.item && obj_IsVehicle(&object)) return dcb_HandleOf(&object);
        return DCB_NONE;
    });
    ASSERT_NE(car, DCB_NONE);
    host->Ask(
        [](DcbHandle who, DcbHandle at) {
            PutAt(who, dcb_FromHandle(at)->pose.position + FixedVec{120 * FIXED_ONE, 0, 10 * FIXED_ONE});
        },
        guests, car);
    party.Tick(124);
    const FixedVec start = PlaceOf(*host, guests);
    const FixedVec there = start + FixedVec{200 * FIXED_ONE, 0, 0}, fast{2 * FIXED_ONE - 4, 0, 0};
    const struct {
        const char* claim;
        FixedVec place;
        DcbHandle carrier;
        FixedVec speed;
        double most = 12;
    } CLAIMS[] = {{"there", there, DCB_NONE, {}},
                  {"in the car far away", PlaceOf(*host, car), car, {}},
                  {"on the car, whose roof is that large", there, car, {}},
                  {"up in the air", start + FixedVec{0, 0, 200 * FIXED_ONE}, DCB_NONE, {}},
                  {"above all trees", start + FixedVec{0, 0, 45 * FIXED_ONE}, DCB_NONE, {}, /*most=*/30},
                  {"under the ground", start - FixedVec{0, 0, 30 * FIXED_ONE}, DCB_NONE, {}},
                  {"here, but very fast", start, DCB_NONE, fast}};
    for (const auto& [claim, place, carrier, speed, most] : CLAIMS) {
        double farthest = 0;
        for (int tick = 0; tick < TICKS_PER_SECOND; ++tick) {
            guest->Ask(CLAIM, place, carrier, speed);
            party.Tick();
            farthest = std::max(farthest, Metres(PlaceOf(*host, guests) - start));
        }
        EXPECT_LT(farthest, most) << claim;
        guest->Ask([] { client_State.waiting_for_spawn = false; });
        party.Tick(62);
        EXPECT_LT(Metres(PlaceOf(*host, guests) - start), 1) << "an honest report after: " << claim;
    }
}

// There they can't be hit, and kill. What counts is what all others see, also between two reports.
TEST_F(Together, NobodyIsBelowTheGround) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    PartyMember& third = party.Join("Zoe");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(third); }));
    const DcbHandle car = host->Ask(
        [](DcbHandle who) {
            for (const VehicleDcb& object : dcb_Moving())
                if (object.item && obj_IsVehicle(&object)) {
                    PutAt(who, object.pose.position + FixedVec{0, 0, 4 * FIXED_ONE});
                    return dcb_HandleOf(&object);
                }
            return DcbHandle{DCB_NONE};
        },
        guests);
    ASSERT_NE(car, DCB_NONE);
    party.Tick(124);
    const FixedVec start = PlaceOf(*host, guests), wheels = PlaceOf(*host, car), falls{0, 0, 4 - 2 * FIXED_ONE};
    const struct {
        const char* claim;
        FixedVec place;
        DcbHandle carrier;
        FixedVec speed;
        int floods = 0;   // metres
    } CLAIMS[] = {{"who falls fast", start, DCB_NONE, falls},
                  {"on the car, but far below it", wheels - FixedVec{0, 0, 2 * FIXED_ONE}, car, {}},
                  {"who falls fast onto the car", start, car, falls},
                  {"in the sea", start, DCB_NONE, {}, /*floods=*/20}};
    for (const auto& [claim, place, carrier, speed, floods] : CLAIMS) {
        for (PartyMember* member : {host, guest, &third})
            member->Ask([](Fixed level) { envState.waterLevel = level; }, floods ? start.z + floods * FIXED_ONE : 0);
        double deepest = 0;
        for (int tick = 0; tick < 3 * TICKS_PER_SECOND; ++tick) {
            if (tick % 25 == 0) guest->Ask(CLAIM, place, carrier, speed);
            party.Tick();
            for (PartyMember* viewer : {host, &third}) {
                double depth = viewer->Ask(
                    [](DcbHandle who) {
                        FixedVec feet = dcb_FromHandle(who)->pose.position;
                        Fixed lowest = std::max(polytrn_GetGroundHeight(feet.x, feet.y),
                                                envState.waterLevel ? envState.waterLevel - 2 * FIXED_ONE : 0);
                        return (lowest - feet.z) / 65536.0;
                    },
                    guests);
                if (!floods || tick > TICKS_PER_SECOND) deepest = std::max(deepest, depth);
            }
        }
        EXPECT_LT(deepest, 0.1) << claim;
    }
}

// A flag that is touched goes home, and a dropped weapon to whoever takes it.
TEST_F(Together, NobodyGoesAlongWithAFlag) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_ctf.bms"));
    const FixedVec start = PlaceOf(*host, guests);
    constexpr auto put = [](FixedVec at) {
        constexpr int FLAG = 4091;
        for (DCB& object : dcb_Moving()) {
            if (!object.item || object.item->id != FLAG) continue;
            object.pose.position = at;
            return dcb_HandleOf(&object);
        }
        return DcbHandle{DCB_NONE};
    };
    const FixedVec beside = start + FixedVec{3 * FIXED_ONE, 0, 0};   // who touches it carries it
    guest->Ask(put, beside);
    guest->Ask(CLAIM, start, host->Ask(put, beside), FixedVec{});
    party.Tick(8);
    host->Ask(put, start + FixedVec{50 * FIXED_ONE, 0, 0});
    party.Tick(31);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - start), 1);
}

// In a rock nobody hits them, and behind a wall neither. Their shots must not begin on its other side.
TEST_F(Together, NobodyFiresThroughAWall) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    const FixedVec out = host->Ask(   // half a metre before a house's wall; the way from the wall
        [](DcbHandle who) {
            DCB* house =
                &*std::ranges::find_if(dcb_Static(), [](const DCB& o) { return o.item && o.first_fader >= 0; });
            const FixedVec eyes{0, 0, person_GetEyeHeight(STANCE_STAND)};
            FixedVec outside, wall = house->pose.position + eyes;
            math_TransformFixed(sim_GetObjectMatrix(house), FixedVec{0, 12 * FIXED_ONE, 0} + eyes, &outside);
            rounds_HitTestSegment(dcb_FromHandle(who), outside, &wall);
            FixedVec away = math_Normalized({outside.x - wall.x, outside.y - wall.y, 0});
            FixedVec before = wall + math_Scale(away, FIXED_ONE / 2);
            PutAt(who, {before.x, before.y, polytrn_GetGroundHeight(before.x, before.y)});
            return away;
        },
        guests);
    party.Tick(124);
    for (int side : {1, -1}) {
        host->Ask([] { server_ClearFiredRounds(); });
        guest->Ask(
            [](FixedVec way) {
                FixedVec eyes = player_Local->pose.position + player_Local->eye_offset;
                net_SendToServer(ShotRequest{.time = client_State.net_tick,
                                             .shooter = dcb_HandleOf(player_Local),
                                             .flags = SHOT_BY_WEAPON,
                                             .index = static_cast<uint8_t>(wpn_IndexOfDef(player_Weapon())),
                                             .position = eyes + way});
            },
            math_Scale(out, side * 5 * FIXED_ONE / 4));
        party.Tick(31);
        EXPECT_EQ(host->Ask([] { return server_FiredRounds().size(); }), side > 0) << side;
    }
}

// Its program may have a vehicle elsewhere, but not one after another in the same direction.
TEST_F(Together, WhoSaysThatTheyChangeBetweenThingsGetsNoFarther) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_ctf.bms"));
    party.Tick(124);
    const FixedVec start = PlaceOf(*host, guests);
    struct Thing {
        DcbHandle handle = DCB_NONE;
        FixedVec place;
    };
    FixedVec at = start;
    double farthest = 0;
    for (int hop = 0; hop < 12; ++hop) {
        Thing next = host->Ask(
            [](FixedVec from, FixedVec first) {   // of those within reach, the farthest from where they began
                Thing best{DCB_NONE, from};
                for (const DCB& object : dcb_Moving())
                    if (object.item && math_Length(object.pose.position - from) < 46 * FIXED_ONE &&
                        math_Length(object.pose.position - first) > math_Length(best.place - first))
                        best = {dcb_HandleOf(&object), object.pose.position};
                return best;
            },
            at, start);
        if (next.handle == DCB_NONE) break;
        FixedVec step = next.place - at;
        for (Thing claim : {Thing{DCB_NONE, at + FixedVec{step.x / 2, step.y / 2, step.z / 2}}, next}) {
            guest->Ask(CLAIM, claim.place, claim.handle, FixedVec{});
            party.Tick(8);
        }
        at = next.place;
        farthest = std::max(farthest, Metres(PlaceOf(*host, guests) - start));
    }
    EXPECT_GT(Metres(at - start), 100) << "there is a way";
    EXPECT_LT(farthest, 60);
}

// Touched, their own flag goes home. Who said that they stood on it was home, too, and had won the other side's.
TEST_F(Together, AFlagThatGoesHomeTakesNobodyAlong) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_ctf.bms"));
    const DcbHandle flag = host->Ask(
        [](DcbHandle who) {
            DCB *player = dcb_FromHandle(who), *own = nullptr;
            for (VehicleDcb& object : dcb_Moving()) {
                if (!object.item || !gametype_IsFlagItem(object.item->id)) continue;
                bool isTheirs = object.item->id == (player->team == 1 ? ITEM_ID_FLAG_TEAM_1 : ITEM_ID_FLAG_TEAM_2);
                isTheirs ? void(own = &object) : dcb_AttachCarried(player, &object);
            }
            FixedVec away = own->pose.position + FixedVec{50 * FIXED_ONE, 0, 0};
            away.z = polytrn_GetGroundHeight(away.x, away.y);
            PutAt(who, away);
            own->pose.position = own->previous.position = away + FixedVec{0, 3 * FIXED_ONE, 0};
            server_SendSpecialItemState(own);
            return dcb_HandleOf(own);
        },
        guests);
    party.Tick(62);
    const FixedVec start = PlaceOf(*host, guests), home = PlaceOf(*host, flag);
    double farthest = 0;
    for (int tick = 0; tick < 2 * TICKS_PER_SECOND; ++tick) {
        guest->Ask(CLAIM, start, flag, FixedVec{});
        if (tick == TICKS_PER_SECOND)   // they reach it
            host->Ask([](DcbHandle at, FixedVec feet) { dcb_FromHandle(at)->pose.position = feet; }, flag, start);
        party.Tick();
        farthest = std::max(farthest, Metres(PlaceOf(*host, guests) - start));
    }
    EXPECT_GT(Metres(PlaceOf(*host, flag) - home), 30) << "it went home";
    EXPECT_LT(farthest, 6);
    EXPECT_TRUE(host->Ask([](DcbHandle who) { return dcb_FromHandle(who)->carried != nullptr; }, guests))
        << "they have yet to bring it in";
}

// However they came there: nobody is held for longer than they would have run.
TEST_F(Together, WhoeverIsNotBelievedHasOnlyToWait) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    FixedVec start = PlaceOf(*host, guests);
    guest->Ask([] { player_Local->pose.position.x += 120 * FIXED_ONE; });
    party.Tick(124);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - start), 1);
    party.Tick(9 * 62);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 0.25);
}

TEST_F(Together, NobodyFillsAnothersMap) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_coop.bms"));
    guest->Ask([] {
        for (int i = 0; i < 200; ++i) net_SendToServer(WaypointRequest{0, "Here", {i << 16, 0, 0}});
    });
    party.Tick(62);
    auto count = [] {
        int marks = 0;
        for (const DCB& waypoint : dcb_Waypoints()) marks += waypoint.item != nullptr;
        return marks;
    };
    EXPECT_EQ(host->Ask(count), WAYPOINTS_EACH);
}

TEST_F(Together, ADroppedWeaponGoesWhenTheHostSays) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    host->Ask(
        [](DcbHandle who) {
            server_Slots()[1].hasDropped = true;   // what their program drops by itself does not count
            dcb_FromHandle(who)->health = 0;
            dcb_FromHandle(who)->on_event(dcb_FromHandle(who), EVENT_THINK, 0);
        },
        guests);
    party.Tick(31);
    int weapon = host->Ask([]() -> int {
        ServerPlayerSlot& slot = server_Slots()[1];
        slot.hasDropped = false;
        for (const WeaponSlot& held : slot.weapons)
            if (held.weapon && held.weapon->pickup_type) return wpn_IndexOfDef(held.weapon);
        return WEAPON_NONE;
    });
    ASSERT_NE(weapon, WEAPON_NONE);
    guest->Ask(
        [](int dropped) {
            net_SendToServer(DropRequest{.item_id = wpn_GetDef(dropped)->pickup_type,
                                         .weapon = dropped,
                                         .dropper = dcb_HandleOf(player_Local),
                                         .position = player_Local->pose.position,
                                         .lifetime = INT32_MAX});
        },
        weapon);
    party.Tick(31);
    int life = host->Ask(
        [](int dropped) {
            for (const DCB& object : dcb_Moving())
                if (object.item && object.item->id == wpn_GetDef(dropped)->pickup_type && object.weapon_id == dropped)
                    return object.think;
            return 0;
        },
        weapon);
    EXPECT_GT(life, 0);
    EXPECT_LE(life, DropRequest::LIFE_IN_NETWORK);
}
