// Players in different programs: what one does, the others see.
#include "combat/player/hands/select.h"
#include "combat/player/player.h"
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/wounds/death.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/loadout.h"
#include "game/ticks.h"
#include "hud/overlays/blips.h"
#include "input/input.h"
#include "missions/events/orders.h"
#include "missions/load/create.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "net/together.h"
#include "server/fire/shots.h"
#include "server/life/respawn.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "vehicles/move/rotors.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/models/animstates.h"
#include "world/models/models.h"
#include "world/models/pose/person.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/marks/marks.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

TEST_F(Together, EachSeesTheOtherRunWithoutJerks) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    struct Way {
        PartyMember *runner, *viewer;
        DcbHandle handle;
    };
    for (Way way : {Way{host, guest, hosts}, Way{guest, host, guests}}) {
        FixedVec start = Look(*way.runner, way.handle).position;
        way.runner->Hold(ACTION_FORWARD);
        party.Tick(62);
        FixedVec before = Look(*way.viewer, way.handle).position;
        double least = 1e9, most = 0;
        for (int tick = 0; tick < 62; ++tick) {
            party.Tick();
            FixedVec now = Look(*way.viewer, way.handle).position;
            double step = Metres(now - before);
            least = std::min(least, step);
            most = std::max(most, step);
            before = now;
        }
        way.runner->Hold(ACTION_FORWARD, false);
        double speed = Metres(Look(*way.runner, way.handle).position - start) / 124;
        EXPECT_GT(speed, 0.02) << "metres a tick: they must run";
        EXPECT_GT(least, speed * 0.5);
        EXPECT_LT(most, speed * 1.6);
        party.Tick(124);
        FixedVec there = Look(*way.runner, way.handle).position;
        EXPECT_LT(Metres(Look(*way.viewer, way.handle).position - there), 0.25);
    }
}

// Each sees the other where they were a moment ago, and so behind them.
TEST_F(Together, TwoWhoRunThroughEachOtherComeToRest) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto meet = [&](int metres) {
        FixedPose place = host->Ask([] { return player_Local->pose; });
        guest->Ask(
            [](FixedPose at, int ahead) {
                player_Local->pose = {math_PointAhead(at, ahead * FIXED_ONE), at.yaw + ANGLE_QUARTER + ANGLE_QUARTER};
                sim_ResetMotionState(player_Local);
            },
            place, metres);
    };
    meet(3);
    for (PartyMember* member : {host, guest}) member->Hold(ACTION_FORWARD);
    party.Tick(62);
    for (PartyMember* member : {host, guest}) member->Hold(ACTION_FORWARD, false);
    meet(0);
    party.Tick(124);
    FixedVec here = Look(*host, hosts).position, there = Look(*guest, guests).position;
    party.Tick(62);
    EXPECT_LT(Metres(Look(*host, hosts).position - here), 0.02);
    EXPECT_LT(Metres(Look(*guest, guests).position - there), 0.02);
    EXPECT_GT(Metres(here - there), 0.3);
}

TEST_F(Together, SoldiersHaveSixVoicesAndTheSameForBoth) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_coop.bms"));
    auto listVoices = [](PartyMember& member) {
        return member.Ask([] {
            std::string voices;
            for (const PersonDcb& person : dcb_People())
                if (person.item && !(person.flags & DCB_PLAYER))
                    voices += text_Format("%x:%d ", dcb_HandleOf(&person), person.voice);
            return voices;
        });
    };
    std::string voices = listVoices(*host);
    for (const char* voice : {":1 ", ":2 ", ":3 ", ":4 ", ":5 ", ":6 "})
        EXPECT_NE(voices.find(voice), std::string::npos) << voices;
    EXPECT_EQ(listVoices(*guest), voices);
}

TEST_F(Together, WhatIsLeftOfBrokenThingsStandsForBothAlike) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "village_dm.bms"));
    auto count = [](PartyMember& member) { return member.Ask([] { return dcb_GetCount(POOL_STATIC); }); };
    std::vector<DcbHandle> broken;
    for (int i = 0; i < count(*host); ++i) {
        DcbHandle thing = host->Ask(
            [](int index) {
                DCB* object = dcb_GetObject(POOL_STATIC, index);
                if (!object->item || object->item->name != std::string("Oil drums")) return DcbHandle{DCB_NONE};
                order_Kill(object);
                return dcb_HandleOf(object);
            },
            i);
        if (thing != DCB_NONE) broken.push_back(thing);
    }
    ASSERT_GE(broken.size(), 8u);
    party.Tick(62);
    auto partsThatFlew = [](DcbHandle thing) { return dcb_FromHandle(thing)->hidden_parts; };
    int flew = 0;
    for (DcbHandle thing : broken) {
        EXPECT_EQ(guest->Ask(partsThatFlew, thing), host->Ask(partsThatFlew, thing)) << thing;
        flew += host->Ask(partsThatFlew, thing) != 0;
    }
    EXPECT_GT(flew, 4) << "most of them";
    auto dice = [] { return game_Session.wreck_dice; };
    EXPECT_EQ(guest->Ask(dice), host->Ask(dice));
    EXPECT_NE(host->Ask(dice), 0u) << "else they would lose the same ones in every match";
}

TEST_F(Together, WhoGoesOverToWatchingKeepsTheOtherSidesClass) {
    constexpr int SNIPER = 6;
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_tdm.bms"));
    for (PartyMember* member : {host, guest})
        member->Ask([](int other) { game_Start.character_class[player_Local->team == 1] = other; }, SNIPER);
    bool blue = host->Ask([] { return player_Local->team == 1; });
    host->Ask([] {
        for (ServerPlayerSlot& slot : server_Slots())
            if (slot.IsInGame()) server_MakeSpectator(&slot, SPAWN_ANY);
    });
    party.Tick(62);
    auto classOf = [](int side) { return static_cast<int>(game_Start.character_class[side]); };
    EXPECT_EQ(host->Ask(classOf, int{blue}), SNIPER);
    EXPECT_EQ(guest->Ask(classOf, int{!blue}), SNIPER);
}

// The first house's windows of which something is left in the frame, as bits.
static int BrokenWindows() {
    int broken = 0;
    for (StaticDcb& house : dcb_Static()) {
        const GpmUserpoint* pane = house.item ? modelgpm_FindUserpointByName(house.model, "GLASS02") : nullptr;
        if (!pane) continue;
        int bit = 1;
        for (const GpmUserpoint& point : house.model->userpoints) {
            if (point.name != pane->name) continue;
            FixedVec place;
            math_TransformFixed(sim_GetObjectMatrix(&house), point.position, &place);
            if (scar_HasScarAt(&house, place)) broken |= bit;
            bit *= 2;
        }
        return broken;
    }
    return -1;
}

TEST_F(Together, APaneThatOneBreaksIsBrokenForAllAndForWhoComesLater) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "village_dm.bms"));
    PartyMember& ann = party.Join("Ann");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(ann); }));
    EXPECT_EQ(guest->Ask([] { return BrokenWindows(); }), 0);
    guest->Ask([] {   // six metres before the first window
        for (StaticDcb& house : dcb_Static())
            if (const auto* pane = house.item ? modelgpm_FindUserpointByName(house.model, "GLASS02") : nullptr) {
                FixedVec window, out;
                math_TransformFixed(sim_GetObjectMatrix(&house), pane->position, &window);
                geo_RotatePoint(sim_GetObjectMatrix(&house), pane->orientation, &out);
                FixedVec at = window + math_Scale(math_Normalized(out), 6 * FIXED_ONE);
                at.z = polytrn_GetGroundHeight(at.x, at.y);
                FixedVec eyes = at + player_Local->eye_offset, way = window - eyes;
                player_Local->pose = {at, math_FixedAtan2(way.y, way.x),
                                      math_FixedAtan2(way.z, math_Length2D(way.x, way.y))};
                sim_ResetMotionState(player_Local);
                return;
            }
    });
    party.Tick(40);
    guest->Hold(ACTION_FIRE);
    party.Tick(30);
    guest->Hold(ACTION_FIRE, false);
    party.Tick(40);
    PartyMember& eve = party.Join("Eve");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(eve); }));
    party.Tick(40);
    for (PartyMember* viewer : {host, guest, &ann, &eve})
        EXPECT_EQ(viewer->Ask([] { return BrokenWindows(); }), 1) << viewer->Name();
}

// Each house is told once.
TEST_F(Together, EveryHouseComesOntoTheMapOverABadLine) {
    host = &party.Host({.mission = "village_dm.bms", .lines = "startdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(*host); }));
    relay.emplace(party);
    relay->loss = 30;
    guest = &party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return guest->Ask([] { return client_State.entered; }); }, 240));
    party.Tick(620);
    auto countHouses = [](PartyMember& member) {
        return member.Ask([] {
            return std::ranges::count_if(blip_SecondPart(), [](const MapBlip& b) { return b.handle != DCB_NONE; });
        });
    };
    EXPECT_GT(countHouses(*host), 16) << "more than one message has";
    EXPECT_EQ(countHouses(*guest), countHouses(*host));
}

TEST_F(Together, StancesAndWeaponsInHandAreSeen) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    guest->Press(ACTION_CROUCH);
    party.Tick(62);
    EXPECT_TRUE(Look(*guest, guests).control & CONTROL_CROUCH);
    EXPECT_TRUE(Look(*host, guests).control & CONTROL_CROUCH);
    EXPECT_NE(Look(*guest, guests).weapon, 255);
    EXPECT_EQ(Look(*host, guests).weapon, Look(*guest, guests).weapon);
    EXPECT_EQ(Look(*guest, hosts).weapon, Look(*host, hosts).weapon);
}

// Automatic fire: every round that leaves the guest's weapon is one of the host's, over a bad line, too.
class Fire : public Together {
protected:
    void FireAClip(bool badLine) {
        ASSERT_NO_FATAL_FAILURE(Begin(badLine));
        host->Ask([] { server_ClearFiredRounds(); });
        auto loaded = [this] { return guest->Ask([] { return wpn_GetLoaded(player_Slot(), player_Local); }); };
        int before = loaded();
        guest->Ask([] { inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_MOUSE); });
        party.Tick(62);
        guest->Ask([] { inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED); });
        party.Tick(186);
        int fired = before - loaded();
        EXPECT_GT(fired, 3) << "weapon " << guest->Ask([] { return std::string(player_Weapon()->name); });
        EXPECT_EQ(host->Ask([] { return static_cast<int>(server_FiredRounds().size()); }), fired);
    }
};
TEST_F(Fire, NoRoundIsLost) { FireAClip(/*badLine=*/false); }
TEST_F(Fire, NoRoundIsLostOnABadLine) { FireAClip(/*badLine=*/true); }

TEST_F(Together, AfterTwoQuietSecondsABadLineShowsEverythingWhereItIs) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/true));
    for (PartyMember* member : {host, guest}) member->Hold(ACTION_FORWARD);
    party.Tick(186);
    for (PartyMember* member : {host, guest}) member->Hold(ACTION_FORWARD, false);
    party.Tick(124);
    int compared = 0;
    for (int pool : {POOL_PEOPLE, POOL_MOVING})
        for (int i = 0; i < host->Ask([](int of) { return dcb_GetCount(of); }, pool); ++i) {
            auto place = [](int of, int at) {
                const DCB* object = dcb_GetObject(of, at);
                return object->item ? object->pose.position : FixedVec{};
            };
            FixedVec here = host->Ask(place, pool, i), there = guest->Ask(place, pool, i);
            if (here == FixedVec{}) continue;
            ++compared;
            EXPECT_LT(Metres(here - there), 0.25) << "pool " << pool << ", object " << i;
        }
    EXPECT_GE(compared, 2);
}

// --- Placed by the host, boarding, driving

static DcbHandle FindCar(PartyMember& host) {
    return host.Ask([]() -> DcbHandle {
        for (const VehicleDcb& car : dcb_Moving())
            if (car.item && obj_IsVehicle(&car) && (car.item->attrib & ITEM_PLAYER_CONTROL) && !car.parent &&
                !(car.flags & DCB_DEAD) && !dcb_RefusesUser(&car, player_Local) && car.item->unit_type <= 2)
                return dcb_HandleOf(&car);
        return DCB_NONE;
    });
}

static void PutBeside(PartyMember& host, DcbHandle person, DcbHandle car) {
    host.Ask(
        [](DcbHandle who, DcbHandle what) {
            PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
            VehicleDcb* vehicle = dcb_AsVehicle(dcb_FromHandle(what));
            FixedMatrix matrix;
            dcb_BuildMatrix(&matrix, vehicle);
            const GpmUserpoint* seat = modelgpm_GetUserpoint(vehicle->model, vehicle->item->seat_points[SEAT_DRIVER]);
            FixedVec beside = seat->position;
            Fixed half = vehicle->model->collision.lowerFootprint.max.y + FIXED_ONE / 2;
            beside.y = beside.y < 0 ? -half : half;
            math_TransformFixed(matrix, beside, &player->pose.position);
            player->pose.position.z = polytrn_GetGroundHeight(player->pose.position.x, player->pose.position.y);
            sim_ResetMotionState(player);
        },
        person, car);
}

TEST_F(Together, AGuestIsPutBesideACarDrivesItAndTakesTheHostAlong) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle car = FindCar(*host);
    ASSERT_NE(car, DCB_NONE);
    FixedVec start = PlaceOf(*host, car);
    PutBeside(*host, guests, car);
    party.Tick(62);
    EXPECT_LT(Metres(PlaceOf(*guest, guests) - start), 5);
    guest->Press(ACTION_USE);
    party.Tick(31);
    EXPECT_EQ(MountOf(*host, guests), car);
    EXPECT_EQ(MountOf(*guest, guests), car);

    for (int row : {1, 0}) {   // to its gun, and back to the wheel
        guest->Press(ACTION_SEAT_1 + row);
        party.Tick(31);
        EXPECT_EQ(MountOf(*guest, guests), MountOf(*host, guests));
        EXPECT_EQ(MountOf(*guest, guests) == car, row == 0);
    }

    PutBeside(*host, hosts, car);
    party.Tick(31);
    host->Press(ACTION_USE);
    party.Tick(62);
    EXPECT_EQ(MountOf(*guest, hosts), car);

    guest->Hold(ACTION_FORWARD);
    party.Tick(186);
    guest->Hold(ACTION_FORWARD, false);
    EXPECT_GT(Metres(PlaceOf(*host, car) - start), 5);
    party.Tick(310);
    EXPECT_LT(Metres(PlaceOf(*host, car) - PlaceOf(*guest, car)), 0.25);
    EXPECT_LT(Metres(PlaceOf(*host, hosts) - PlaceOf(*guest, hosts)), 0.25);

    guest->Press(ACTION_USE);
    party.Tick(62);
    EXPECT_EQ(MountOf(*host, guests), DCB_NONE);
    EXPECT_EQ(MountOf(*guest, guests), DCB_NONE);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 0.25);
}

// The host lets nobody hover high above the ground; in deep water they would drown.
TEST_F(Together, WhoSwimsFarAboveTheGroundStaysAtTheSurface) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    for (PartyMember* member : {host, guest}) member->Ask([] { envState.waterLevel = 60 * FIXED_ONE; });
    host->Ask(
        [](DcbHandle who) {
            FixedVec place = dcb_FromHandle(who)->pose.position;
            PutAt(who, {place.x, place.y, envState.waterLevel});
        },
        guests);
    party.Tick(186);
    EXPECT_GT(PlaceOf(*guest, guests).z, 58 * FIXED_ONE);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 0.25);
}

// Each machine has the car elsewhere for a moment: a place that was told from there would be another one.
TEST_F(Together, WhoIsPutElsewhereHasNothingToDoWithTheCarTheyStoodOn) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle car = FindCar(*host);
    ASSERT_NE(car, DCB_NONE);
    host->Ask(
        [](DcbHandle who, DcbHandle at) {
            PutAt(who, dcb_FromHandle(at)->pose.position + FixedVec{0, 0, 4 * FIXED_ONE});
        },
        guests, car);
    party.Tick(124);
    ASSERT_TRUE(host->Ask([](DcbHandle who, DcbHandle at) { return dcb_FromHandle(who)->parent == dcb_FromHandle(at); },
                          guests, car));
    host->Ask(
        [](DcbHandle who, DcbHandle at) {
            DCB* turned = dcb_FromHandle(at);
            turned->pose.yaw += ANGLE_QUARTER;
            PutAt(who, turned->pose.position + FixedVec{60 * FIXED_ONE, 0, 0});
        },
        guests, car);
    party.Tick(12);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 1);
}

// The host puts them beside the vehicle as they fall, and that must not stand them up again.
TEST_F(Together, AGuestWhoIsKilledInASeatFallsInTheirOwnViewToo) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle car = FindCar(*host);
    ASSERT_NE(car, DCB_NONE);
    auto fall = [](DcbHandle who) { return dcb_AsPerson(dcb_FromHandle(who))->body_channel->state; };
    for (int row : {0, 1, 2}) {   // the wheel, the gun, and beside the driver
        SCOPED_TRACE(row);
        DcbHandle seat = host->Ask(
            [](DcbHandle who, DcbHandle what, int at) {
                DCB* objects[SEATS_LISTED];
                int slots[SEATS_LISTED];
                if (at >= dcb_FindSeatVehicle(objects, slots, dcb_FromHandle(what))) return DCB_NONE;
                return dcb_BoardSeat(who, dcb_HandleOf(objects[at]), slots[at]) ? dcb_HandleOf(objects[at]) : DCB_NONE;
            },
            guests, car, row);
        ASSERT_NE(seat, DCB_NONE);
        party.Tick(31);
        ASSERT_EQ(MountOf(*guest, guests), seat);
        host->Ask(
            [](DcbHandle who) {
                PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
                player->invulnerable = 0;
                person_Hurt(player, 10000, ANIM_DEATH_BULLET);
            },
            guests);
        party.Tick(62);
        EXPECT_EQ(MountOf(*guest, guests), DCB_NONE);
        EXPECT_EQ(host->Ask(fall, guests), ANIM_DEATH_BULLET);
        EXPECT_EQ(guest->Ask(fall, guests), ANIM_DEATH_BULLET);
        EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 0.25);
        ASSERT_TRUE(party.Until([&] {
            guest->Press(ACTION_RESPAWN);
            return !Look(*guest, guests).dead && !Look(*host, guests).dead;
        }));
    }
}

// Both programs let them fall, and each has the helicopter elsewhere.
TEST_F(Together, WhoFallsOutOfAHelicopterLiesAtOnePlaceForAll) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/true, "arena_coop.bms"));
    DcbHandle helicopter = host->Ask(
        [](DcbHandle passenger) {
            MissionObjectRecord record;
            record.type = 1300;
            record.position = math_PointAhead({player_Local->pose.position, player_Local->pose.yaw}, 15 * FIXED_ONE);
            DcbHandle handle = dcb_HandleOf(mission_SpawnObject(record));
            dcb_BoardSeat(dcb_HandleOf(player_Local), handle, SEAT_DRIVER);
            dcb_BoardSeat(passenger, handle, 0);
            dcb_AsVehicle(dcb_FromHandle(handle))->rotor_speed = ROTOR_FULL_SPEED;
            return handle;
        },
        guests);
    host->Hold(ACTION_LEAN_RIGHT);
    party.Tick(300);
    host->Hold(ACTION_LEAN_RIGHT, false);
    host->Hold(ACTION_FORWARD);
    party.Tick(120);
    ASSERT_EQ(MountOf(*guest, guests), helicopter);
    FixedVec from = PlaceOf(*host, guests);
    host->Ask(
        [](DcbHandle who) {
            dcb_FromHandle(who)->invulnerable = 0;
            person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET);
        },
        guests);
    party.Tick(500);
    ASSERT_EQ(MountOf(*guest, guests), DCB_NONE);
    EXPECT_GT(Metres(PlaceOf(*host, guests) - from), 30);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 1.5);
}

// Their line fails just before they land: for the others they fall on, but neither into the ground nor up again.
TEST_F(Together, WhoFallsFarComesDownOnce) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/true));
    FixedVec ground = PlaceOf(*host, guests);
    host->Ask([](DcbHandle who, FixedVec at) { PutAt(who, at + FixedVec{0, 0, 12 * FIXED_ONE}); }, guests, ground);
    double lowest = 12, rises = 0;   // metres above the ground; from their lowest place
    for (int tick = 0; tick < 5 * TICKS_PER_SECOND; ++tick) {
        if (lowest < 6) relay->loss = tick < 3 * TICKS_PER_SECOND ? 100 : 0;
        party.Tick();
        double height = (PlaceOf(*host, guests).z - ground.z) / 65536.0;
        lowest = std::min(lowest, height);
        rises = std::max(rises, height - lowest);
    }
    EXPECT_NEAR(lowest, 0, 0.1);
    EXPECT_LT(rises, 0.1);
}

TEST_F(Together, AGuestOpensADoorForBoth) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle house = host->Ask([]() -> DcbHandle {
        for (const DCB& object : dcb_Static())
            if (object.item && object.first_fader >= 0 && !obj_IsDoorOpen(&object)) return dcb_HandleOf(&object);
        return DCB_NONE;
    });
    ASSERT_NE(house, DCB_NONE);
    host->Ask(
        [](DcbHandle who, DcbHandle at) {
            DCB* player = dcb_FromHandle(who);
            player->pose.position = dcb_FromHandle(at)->pose.position;
            sim_ResetMotionState(player);
        },
        guests, house);
    party.Tick(31);
    guest->Ask([](DcbHandle at) { obj_OperateDoor(dcb_FromHandle(at), EVENT_DOOR_OPEN); }, house);
    party.Tick(186);
    for (PartyMember* member : {host, guest})
        EXPECT_TRUE(member->Ask([](DcbHandle at) { return obj_IsDoorOpen(dcb_FromHandle(at)); }, house));
}

TEST_F(Together, AGuestDiesDropsTheWeaponAndComesBackElsewhere) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    int before = guest->Ask([] { return dcb_GetCount(POOL_MOVING); });
    host->Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET); }, guests);
    host->Ask([](DcbHandle who) { dcb_FromHandle(who)->invulnerable = 0; }, guests);
    host->Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET); }, guests);
    party.Tick(62);
    EXPECT_TRUE(Look(*host, guests).dead);
    EXPECT_TRUE(Look(*guest, guests).dead);
    auto weapons = [] {
        return static_cast<int>(std::ranges::count_if(
            dcb_Moving(), [](const DCB& object) { return object.item && object.placed && object.weapon_id != 255; }));
    };
    EXPECT_EQ(host->Ask(weapons), 1);
    EXPECT_EQ(guest->Ask(weapons), 1) << before;
    ASSERT_TRUE(party.Until(
        [&] {
            guest->Press(ACTION_RESPAWN);
            return !Look(*guest, guests).dead;
        },
        60))
        << host->Ask(
               [](DcbHandle who) {
                   const ServerPlayerSlot* slot = server_FindSlotByDcb(dcb_FromHandle(who));
                   return text_Format("respawn %d, medic %d, state %d, entry %d, dead %d", slot->waits.respawn,
                                      slot->waits.medic, slot->state, slot->entryFlags,
                                      !!(slot->player->flags & DCB_DEAD));
               },
               guests);
    party.Tick(62);
    EXPECT_FALSE(Look(*host, guests).dead);
    EXPECT_GT(Look(*guest, guests).health, 0);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 0.25);
    guest->Hold(ACTION_FORWARD);
    party.Tick(62);
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 1.5);
}

// With a key or a pad, which the death page does not take. In a game with one life they would watch from then on.
TEST_F(Together, TheLastShotsOfTheDeadBringNobodyBack) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto shoot = [&] {
        for (bool down : {true, false}) {
            guest->Hold(ACTION_FIRE, down);
            party.Tick(10);
        }
    };
    host->Ask(
        [](DcbHandle who) {
            dcb_FromHandle(who)->invulnerable = 0;
            person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET);
        },
        guests);
    for (int shot = 0; shot < 14; ++shot) shoot();
    EXPECT_TRUE(Look(*host, guests).dead);
    party.Tick(62);
    shoot();
    EXPECT_FALSE(Look(*host, guests).dead);
}

TEST_F(Together, WhoComesBackIsSafeForTenSecondsOrUntilTheyShoot) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    for (PartyMember* member : {host, guest}) {
        DcbHandle who = HandleOf(*member);
        auto ticksLeft = [&] { return host->Ask([](DcbHandle at) { return dcb_FromHandle(at)->invulnerable; }, who); };
        for (bool shoots : {false, true}) {
            host->Ask(
                [](DcbHandle at) {
                    dcb_FromHandle(at)->invulnerable = 0;
                    person_Hurt(dcb_AsPerson(dcb_FromHandle(at)), 10000, ANIM_DEATH_BULLET);
                },
                who);
            party.Tick(62);
            ASSERT_TRUE(party.Until([&] {
                member->Press(ACTION_RESPAWN);
                return !Look(*host, who).dead;
            }));
            party.Tick(310);
            EXPECT_NEAR(ticksLeft(), 310, 5) << member->Name();
            if (shoots) member->Hold(ACTION_FIRE);
            party.Tick(shoots ? 40 : 320);
            EXPECT_EQ(ticksLeft(), 0) << member->Name() << (shoots ? " shoots" : " waits");
            member->Hold(ACTION_FIRE, false);
        }
    }
}

// --- Shots

// Face to face, a few metres apart on open ground, where the first of them stands.
static void PutInFront(PartyMember& host, DcbHandle who, DcbHandle of, Fixed distance = 6 * FIXED_ONE) {
    host.Ask(
        [](DcbHandle first, DcbHandle second, Fixed ahead) {
            DCB *shooter = dcb_FromHandle(first), *victim = dcb_FromHandle(second);
            FixedVec at = math_PointAhead({shooter->pose.position, shooter->pose.yaw}, ahead);
            at.z = polytrn_GetGroundHeight(at.x, at.y);
            victim->pose = {at, shooter->pose.yaw + ANGLE_QUARTER + ANGLE_QUARTER};
            sim_ResetMotionState(victim);
            victim->invulnerable = 0;
        },
        of, who, distance);
}

static void AimAt(PartyMember& member, DcbHandle target) {
    member.Ask(
        [](DcbHandle at) {
            FixedVec chest;
            dcb_GetAimPoint(&chest, dcb_FromHandle(at));
            FixedVec way = chest - player_Local->pose.position - player_Local->eye_offset;
            player_Local->pose.yaw = math_FixedAtan2(way.y, way.x);
            player_Local->pose.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
        },
        target);
}

TEST_F(Together, EachCanKillTheOtherAndBothSeeIt) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    struct Duel {
        PartyMember* shooter;
        DcbHandle own, target;
    };
    for (Duel duel : {Duel{host, hosts, guests}, Duel{guest, guests, hosts}}) {
        PutInFront(*host, duel.target, duel.own);
        party.Tick(40);
        duel.shooter->Hold(ACTION_FIRE);
        bool died = false;
        for (int tick = 0; tick < 310 && !died; ++tick) {
            AimAt(*duel.shooter, duel.target);
            party.Tick();
            died = Look(*host, duel.target).dead;
        }
        duel.shooter->Hold(ACTION_FIRE, false);
        EXPECT_TRUE(died) << duel.shooter->Name() << " cannot hit, health " << Look(*host, duel.target).health;
        party.Tick(31);
        EXPECT_EQ(Look(*guest, duel.target).dead, died);
        EXPECT_TRUE(party.Until([&] {
            (duel.shooter == host ? guest : host)->Press(ACTION_RESPAWN);
            return !Look(*host, duel.target).dead;
        }));
    }
}

// Whom another player has shot. The host is the medic, who gets up to the body and uses the pack.
TEST_F(Together, AMedicBringsAFallenGuestBackWhereTheyLie) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_tdm.bms"));
    DcbHandle enemy = guests;
    guest = &party.Join("Ann");   // of the host's side
    ASSERT_TRUE(party.Until([&] { return IsPlaying(*guest); }));
    guests = HandleOf(*guest);
    party.Tick(62);
    uint8_t rifle = Look(*host, guests).weapon;
    ASSERT_NE(rifle, WEAPON_NONE);
    auto fall = [&](uint32_t how) {
        host->Ask(
            [](DcbHandle who, DcbHandle by, uint32_t flags) {
                PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
                player->invulnerable = 0;
                player->killer = dcb_FromHandle(by);
                player->flags2 |= flags;
                person_Hurt(player, 10000, ANIM_DEATH_BULLET);
            },
            guests, enemy, how);
        party.Tick(62);
    };
    fall(0);
    ASSERT_TRUE(Look(*guest, guests).dead);
    EXPECT_LT(Metres(guest->Ask([] { return cam_View.killer.value_or(FixedVec{}); }) - PlaceOf(*host, enemy)), 2);

    PutInFront(*host, guests, hosts, FIXED_ONE);
    host->Ask([] {
        dcb_AsPerson(player_Local)->character_class = FIRST_CLASS;   // the medic
        WeaponDef* pack = wpn_GetDefByName("WPN_MEDPACK");
        WeaponSlot* slot = &player_State.slots[wpn_SlotNumber(pack)];
        if (!slot->weapon) slot = wpn_InitSlotForDef(player_State.slots, pack, player_Local);
        wpn_GiveStartRounds(slot, player_Local);
        player_SelectSlot(slot);
    });
    party.Tick(150);
    FixedVec fallen = PlaceOf(*host, guests);
    host->Hold(ACTION_FIRE);
    ASSERT_TRUE(party.Until([&] {
        AimAt(*host, guests);
        return !Look(*host, guests).dead;
    }));
    host->Hold(ACTION_FIRE, false);
    party.Tick(62);   // the guest need not do anything
    for (PartyMember* member : {host, guest, party.members[1].get()}) {
        Sight fallenGuest = Look(*member, guests);
        EXPECT_FALSE(fallenGuest.dead) << member->Name();
        EXPECT_EQ(fallenGuest.weapon, rifle) << member->Name();
        EXPECT_LT(Metres(fallenGuest.position - fallen), 1.5) << member->Name();
    }
    auto isToBlame = [](DcbHandle who) { return dcb_FromHandle(who)->last_attacker == player_Local; };
    EXPECT_FALSE(host->Ask(isToBlame, guests)) << "should they fall from a roof next";

    // Nobody comes back from a shot in the head: the pack is kept, and the medic reads why.
    fall(DCB2_HEAD_SHOT);
    auto packs = [] { return wpn_GetAmmo(player_Weapon()->ammoclass, player_Local) + player_Slot()->loaded; };
    int left = host->Ask(packs);
    ASSERT_GT(left, 0);
    AimAt(*host, guests);
    host->Hold(ACTION_FIRE);
    party.Tick(100);
    EXPECT_TRUE(host->HasRead("You can't bring Ann back."));
    EXPECT_EQ(host->Ask(packs), left);
}

// As a player stands before somebody who has fallen towards them.
TEST_F(Together, AGuestWhoIsAMedicBringsTheHostBackFromWhereTheirHeadLies) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_coop.bms"));
    host->Ask([](DcbHandle who) { server_FindSlotByDcb(dcb_FromHandle(who))->entryFlags |= ENTRY_FREE_LOADOUT; },
              guests);
    guest->Ask([] { client_SendLoadout(player_Local->team, FIRST_CLASS, loadout_Pack({{"WPN_MEDPACK"}}), 0); });
    party.Tick(120);
    host->Ask([] {
        for (PersonDcb& person : dcb_People())
            if (person.item && !(person.flags & DCB_PLAYER)) player_Local->killer = &person;
        player_Local->invulnerable = 0;
        person_Hurt(player_Local, 10000, ANIM_DEATH_GRENADE);
    });
    party.Tick(150);
    ASSERT_TRUE(Look(*guest, hosts).dead);
    guest->Ask(
        [](DcbHandle who) {
            const PersonDcb* fallen = dcb_AsPerson(dcb_FromHandle(who));
            Mat4 posed[MODEL_SUB_OBJECTS];
            person_PoseCollision(*fallen, fallen->model->collision, posed);
            FixedVec head = person_GetPartCentre(*fallen, posed, PART_HEAD), way = head - fallen->pose.position;
            Angle yaw = math_FixedAtan2(way.y, way.x);
            FixedVec before = math_PointAhead({head, yaw}, 2 * FIXED_ONE);
            before.z = polytrn_GetGroundHeight(before.x, before.y);
            player_Local->pose = {before, yaw + ANGLE_QUARTER + ANGLE_QUARTER};
            sim_ResetMotionState(player_Local);
            player_SelectSlot(&player_State.slots[wpn_SlotNumber(wpn_GetDefByName("WPN_MEDPACK"))]);
        },
        hosts);
    party.Tick(100);
    guest->Hold(ACTION_FIRE);
    EXPECT_TRUE(party.Until([&] { return !Look(*host, hosts).dead; }, 5));
}

TEST_F(Together, AGuestGetsAVehicleThatComesLater) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle car = host->Ask([] {
        MissionObjectRecord record;
        record.type = 1300;
        record.position = math_PointAhead({player_Local->pose.position, player_Local->pose.yaw}, 10 * FIXED_ONE);
        return dcb_HandleOf(mission_SpawnObject(record));
    });
    ASSERT_NE(car, DCB_NONE);
    party.Tick(186);
    EXPECT_EQ(guest->Ask([](DcbHandle at) { return dcb_FromHandle(at)->item ? dcb_FromHandle(at)->item->id : 0; }, car),
              1300);
    EXPECT_LT(Metres(PlaceOf(*host, car) - PlaceOf(*guest, car)), 0.25);
}

// Their program drops them, too, and tells the host.
TEST_F(Together, AGuestsHelicopterDropsItsFlaresOnce) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_coop.bms"));
    DcbHandle helicopter = host->Ask([] {
        MissionObjectRecord record;
        record.type = 1300;
        record.position = math_PointAhead({player_Local->pose.position, player_Local->pose.yaw}, 15 * FIXED_ONE);
        return dcb_HandleOf(mission_SpawnObject(record));
    });
    party.Tick(124);
    host->Ask(
        [](DcbHandle pilot, DcbHandle at) {
            dcb_BoardSeat(pilot, at, SEAT_DRIVER);
            dcb_BoardSeat(dcb_HandleOf(player_Local), at, 0);
        },
        guests, helicopter);
    party.Tick(62);
    for (PartyMember* member : {host, guest})
        member->Ask([](DcbHandle at) { dcb_AsVehicle(dcb_FromHandle(at))->rotor_speed = ROTOR_FULL_SPEED; },
                    helicopter);
    guest->Hold(ACTION_LEAN_RIGHT);
    party.Tick(400);
    ASSERT_EQ(MountOf(*host, guests), helicopter);
    host->Hold(ACTION_JUMP);
    party.Tick(20);
    host->Hold(ACTION_JUMP, false);
    for (PartyMember* member : {host, guest})
        EXPECT_EQ(member->Ask([] {
            return std::ranges::count_if(rounds_GetPool(),
                                         [](Round& round) { return round.active && rounds_IsFlare(&round); });
        }),
                  2)
            << member->Name();
}

TEST_F(Together, ALorryDrivesEvenlyForOthersThoughReportsComeSoonerAndLater) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/true, "moor_tdm.bms"));
    relay->delay = 4, relay->jitter = 4, relay->loss = relay->doubled = 0;
    DcbHandle lorry = host->Ask([] {
        MissionObjectRecord record;
        record.type = 1293;
        record.position = {-370 * FIXED_ONE, 45 * FIXED_ONE, polytrn_GetGroundHeight(-370 * FIXED_ONE, 45 * FIXED_ONE)};
        return dcb_HandleOf(mission_SpawnObject(record));
    });
    party.Tick(124);
    host->Ask([](DcbHandle at) { dcb_BoardSeat(dcb_HandleOf(player_Local), at, SEAT_DRIVER); }, lorry);
    host->Hold(ACTION_FORWARD);
    party.Tick(350);
    int jerks = 0;
    double before = 0;
    FixedVec last = PlaceOf(*guest, lorry);
    for (int i = 0; i < 186; ++i) {
        party.Tick();
        FixedVec now = PlaceOf(*guest, lorry);
        double speed = Metres(now - last) * TICKS_PER_SECOND;
        jerks += i > 0 && std::abs(speed - before) > 1;   // metres a second
        before = speed, last = now;
    }
    EXPECT_GT(before, 6);
    EXPECT_LT(jerks, 8);
}

TEST_F(Together, WhoStopsDoesNotSlideOnWithTheirFeetStill) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    host->Ask([](DcbHandle who) { PutAt(who, {30 * FIXED_ONE, -70 * FIXED_ONE, 20 * FIXED_ONE}); }, guests);
    party.Tick(62);
    guest->Hold(ACTION_FORWARD);
    party.Tick(93);
    guest->Hold(ACTION_FORWARD, false);
    double fastest = 0;   // metres a second
    FixedVec before = PlaceOf(*host, guests);
    for (int i = 0; i < 62; ++i) {
        party.Tick();
        FixedVec at = PlaceOf(*host, guests);
        bool stands =
            host->Ask([](DcbHandle who) { return dcb_AsPerson(dcb_FromHandle(who))->body_state == ANIM_IDLE; }, guests);
        if (stands) fastest = std::max(fastest, Metres(at - before) * TICKS_PER_REAL_SECOND);
        before = at;
    }
    EXPECT_GT(fastest, 0) << "they ran, and stand";
    EXPECT_LT(fastest, 3.2);
}

TEST_F(Together, WhoTurnsOnTheSpotStepsRoundForTheOtherToo) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto state = [this] {
        return host->Ask([](DcbHandle who) { return int{dcb_AsPerson(dcb_FromHandle(who))->body_state}; }, guests);
    };
    guest->Hold(ACTION_TURN_LEFT);
    party.Tick(50);
    EXPECT_EQ(state(), ANIM_TURN_LEFT);
    guest->Hold(ACTION_TURN_LEFT, false);
    party.Tick(93);
    EXPECT_EQ(state(), ANIM_IDLE);
}
