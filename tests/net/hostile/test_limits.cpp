// What a changed program asks for beyond what a player could do.
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/actions/actions.h"
#include "net/client/requests.h"
#include "net/messages/combat.h"
#include "net/messages/fireteams.h"
#include "net/messages/setup.h"
#include "net/messages/worldtables.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "net/together.h"
#include "server/fire/shots.h"
#include "server/slots/slots.h"
#include "world/objects/classes/classes.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"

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
        guest->Ask(
            [](DcbHandle at, int away) {
                const DCB* vehicle = dcb_FromHandle(at);
                player_Local->pose.position = vehicle->pose.position + FixedVec{vehicle->size + away * FIXED_ONE, 0, 0};
                sim_ResetMotionState(player_Local);
            },
            car, metres);
        party.Tick(31);
        guest->Ask([](DcbHandle at) { client_SendBoardSeat(player_Local, dcb_FromHandle(at), SEAT_DRIVER); }, car);
        party.Tick(31);
        EXPECT_EQ(MountOf(*host, guests), metres < 10 ? car : DCB_NONE) << metres;
    }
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
