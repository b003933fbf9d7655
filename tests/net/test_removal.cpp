// Scripts may remove whatever a mission is made of, and put other things into the freed records. What was listed when
// it began has to bear that.
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/gametypes.h"
#include "missions/events/orders.h"
#include "missions/load/create.h"
#include "missions/load/records.h"
#include "net/messages/objects.h"
#include "net/together.h"
#include "server/requests.h"
#include "server/slots/slots.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/life.h"

class Removal : public testing::TestWithParam<const char*> {
protected:
    void ComeIn(PartyMember& member) {
        int ticks = 0;
        auto comesIn = [&] {
            if (++ticks % 31 == 0) member.Press(ACTION_RESPAWN);
            return IsPlaying(member);
        };
        ASSERT_TRUE(party.Until(comesIn, 120)) << member.Name();
    }
    Party party;
};

TEST_P(Removal, TheMatchGoesOnWithNothingLeft) {
    PartyMember& host = party.Host({.mission = GetParam(), .lines = "startdelay 0\n"});
    PartyMember& guest = party.Join("Vic");
    for (PartyMember* member : {&host, &guest}) ASSERT_NO_FATAL_FAILURE(ComeIn(*member));
    host.Ask([] {
        for (VehicleDcb& flag : dcb_Moving())
            if (flag.item && gametype_IsFlagItem(flag.item->id)) return dcb_AttachCarried(player_Local, &flag);
    });
    auto removeSome = [] {
        int removed = 0;
        for (int pool : {POOL_STATIC, POOL_MARKERS, POOL_MOVING})   // the flags last
            for (int i = 0; i < dcb_GetCount(pool) && removed < 6; ++i) removed += order_Remove(dcb_GetObject(pool, i));
        return removed;
    };
    while (host.Ask(removeSome)) party.Tick();
    party.Tick(62);
    host.Ask([] {
        constexpr int TRUCK = 1293, CRATE = 5401;
        for (int i = 0; i < 60; ++i) {
            MissionObjectRecord record;
            record.type = i % 2 ? TRUCK : CRATE;
            record.position = {i * 20 * FIXED_ONE, 0, 0};
            mission_SpawnObject(record);
        }
    });
    party.Tick(62);
    for (PartyMember* member : {&host, &guest}) {
        host.Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, 0); }, HandleOf(*member));
        party.Tick(62);
        ASSERT_NO_FATAL_FAILURE(ComeIn(*member));
    }
}

INSTANTIATE_TEST_SUITE_P(Games, Removal, testing::Values("arena_ctf.bms", "arena_sd.bms", "arena_aas.bms"));

// --- What an hour of a match leaves

// Their weapon falls as if they died, so many times.
static constexpr auto DROP = [](DcbHandle who, int times) {
    ServerPlayerSlot* slot = server_FindSlotByDcb(dcb_FromHandle(who));
    const auto weapons = slot->weapons;
    const uint32_t flags = std::exchange(slot->player->flags, slot->player->flags | DCB_DEAD);
    const auto& held = *std::ranges::find_if(weapons, [](const auto& w) { return w.weapon && w.weapon->pickup_type; });
    for (int i = 0; i < times; ++i) {
        slot->hasDropped = false;
        server_OnDrop(slot, {.item_id = held.weapon->pickup_type,
                             .weapon = wpn_IndexOfDef(held.weapon),
                             .dropper = who,
                             .position = slot->player->pose.position + FixedVec{4 * FIXED_ONE, 0, 0},
                             .lifetime = DropRequest::LIFE_IN_NETWORK});
        slot->weapons = weapons;
    }
    slot->hasDropped = false;
    slot->player->flags = flags;
};

struct Litter {
    int weapons = 0;
    DcbHandle last = DCB_NONE;   // for the host, who knows when they fell
};
static constexpr auto LOOK_ROUND = [] {
    Litter litter;
    int newest = 0;
    for (const VehicleDcb& object : dcb_Moving()) {
        if (!object.item || !object.powerup.def || !object.placed) continue;
        ++litter.weapons;
        if (object.moved_tick <= newest) continue;
        newest = object.moved_tick;
        litter.last = dcb_HandleOf(&object);
    }
    return litter;
};

TEST_F(Together, AfterThousandsOfDeathsWeaponsStillFallAndVehiclesHaveGuns) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    host->Ask([](DcbHandle who) { PutAt(who, player_Local->pose.position + FixedVec{30 * FIXED_ONE, 0, 0}); }, guests);
    party.Tick(62);
    for (int i = 0; i < 160; ++i) {
        host->Ask(DROP, guests, 10);
        party.Tick(4);
    }
    party.Tick(124);
    ASSERT_EQ(host->Ask([] { return dcb_GetCount(POOL_MOVING); }), MOVING_MOST) << "all have been in use";
    Litter there = host->Ask(LOOK_ROUND);
    EXPECT_EQ(there.weapons, 300) << "the oldest give way";

    host->Ask([](DcbHandle who) { dcb_FromHandle(who)->invulnerable = 0; }, guests);
    host->Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET); }, guests);
    party.Tick(124);
    DcbHandle fallen = host->Ask(LOOK_ROUND).last;
    EXPECT_NE(fallen, there.last) << "that of who really dies, too";
    EXPECT_LT(Metres(PlaceOf(*host, fallen) - PlaceOf(*guest, fallen)), 0.25);

    DcbHandle tank = host->Ask([] {
        constexpr int TANK = 1296;
        MissionObjectRecord record;
        record.type = TANK;
        record.position = player_Local->pose.position + FixedVec{0, 20 * FIXED_ONE, 0};
        return dcb_HandleOf(mission_SpawnObject(record));
    });
    ASSERT_NE(tank, DCB_NONE);
    PartyMember& late = party.Join("Mara");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(late); }, 120));
    party.Tick(62);
    auto countGuns = [](DcbHandle carrier) {
        return std::ranges::count_if(dcb_Moving(), [carrier](const VehicleDcb& part) {
            return part.item && part.parent == dcb_FromHandle(carrier) && (part.item->attrib & ITEM_EWEAP);
        });
    };
    auto countPickups = [] {
        return std::ranges::count_if(dcb_Moving(), [](const VehicleDcb& o) { return o.item && o.powerup.def; });
    };
    for (PartyMember* member : {host, guest, &late}) {
        EXPECT_EQ(member->Ask(countGuns, tank), 1) << member->Name();
        EXPECT_EQ(member->Ask(countPickups), host->Ask(countPickups)) << member->Name();
    }
}
