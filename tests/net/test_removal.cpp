// Scripts may remove whatever a mission is made of, and put other things into the freed records. What was listed when
// it began has to bear that.
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/gametypes.h"
#include "missions/events/orders.h"
#include "missions/load/create.h"
#include "missions/load/records.h"
#include "net/together.h"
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
