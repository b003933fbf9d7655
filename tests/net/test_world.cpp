// Players in different programs: what one does, the others see.
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/slots/rounds.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/input/input.h"
#include "net/client/client.h"
#include "server/fire/shots.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party.h"
#include "support/relay.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/soldier/person.h"
#include <cmath>
#include <gtest/gtest.h>

struct Sight {
    FixedVec position;
    uint32_t control = 0;
    int health = -1;
    uint8_t weapon = 0;
    bool dead = false;
};

// The object with this handle, as the program that is asked has it.
static Sight Look(PartyMember& viewer, DcbHandle handle) {
    return viewer.Ask(
        [](DcbHandle at) -> Sight {
            const PersonDcb* person = dcb_AsPerson(dcb_FromHandle(at));
            if (!person || !person->item) return {};
            return {person->pose.position, person->control, person->health, person->weapon_id,
                    (person->flags & DCB_DEAD) != 0};
        },
        handle);
}

static double Metres(FixedVec way) { return math_Length(way) / 65536.0; }
static DcbHandle HandleOf(PartyMember& member) {
    return member.Ask([] { return dcb_HandleOf(player_Local); });
}
static bool IsPlaying(PartyMember& member) {
    return member.Ask([] {
        return player_Local && client_State.entered && !client_State.choosing_insertion &&
               !(player_Local->flags & (DCB_HIDDEN | DCB_DEAD));
    });
}

class Together : public testing::Test {
protected:
    void Begin(bool badLine = false) {
        host = &party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n"});
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*host); }));
        if (badLine) relay.emplace(party);
        guest = &party.Join("Vic");
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*guest); }, 120));
        party.Tick(62);
        hosts = HandleOf(*host);
        guests = HandleOf(*guest);
    }

    Party party;
    std::optional<Relay> relay;
    PartyMember *host = nullptr, *guest = nullptr;
    DcbHandle hosts = DCB_NONE, guests = DCB_NONE;
};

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
        EXPECT_GT(speed, 0.02) << "metres a tick: he must run";
        EXPECT_GT(least, speed * 0.5);
        EXPECT_LT(most, speed * 1.6);
        party.Tick(124);
        FixedVec there = Look(*way.runner, way.handle).position;
        EXPECT_LT(Metres(Look(*way.viewer, way.handle).position - there), 0.25);
    }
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

// Automatic fire: every round that leaves his weapon is one of the host's, over a bad line, too.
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
    party.Tick(124 + 62);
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
