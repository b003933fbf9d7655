// A host and a guest in one match, for the tests of what they do to the world and to each other.
#pragma once
#include "game/role.h"
#include "net/client/client.h"
#include "support/party/party.h"
#include "support/party/relay.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/soldier/person.h"
#include <gtest/gtest.h>
#include <optional>

struct Sight {
    FixedVec position;
    uint32_t control = 0;
    int health = -1;
    uint8_t weapon = 0;
    bool dead = false;
};

// The object with this handle, as the program that is asked has it.
inline Sight Look(PartyMember& viewer, DcbHandle handle) {
    return viewer.Ask(
        [](DcbHandle at) -> Sight {
            const PersonDcb* person = dcb_AsPerson(dcb_FromHandle(at));
            if (!person || !person->item) return {};
            return {person->pose.position, person->control, person->health, person->weapon_id,
                    (person->flags & DCB_DEAD) != 0};
        },
        handle);
}

inline double Metres(FixedVec way) { return math_Length(way) / 65536.0; }
inline DcbHandle HandleOf(PartyMember& member) {
    return member.Ask([] { return dcb_HandleOf(player_Local); });
}
inline bool IsPlaying(PartyMember& member) {
    return member.Ask([] {
        return player_Local && client_State.entered && !client_State.choosing_insertion &&
               !(player_Local->flags & (DCB_HIDDEN | DCB_DEAD));
    });
}

inline DcbHandle MountOf(PartyMember& viewer, DcbHandle person) {
    return viewer.Ask([](DcbHandle who) { return dcb_HandleOf(dcb_FromHandle(who)->mounted_on); }, person);
}

inline FixedVec PlaceOf(PartyMember& viewer, DcbHandle object) {
    return viewer.Ask([](DcbHandle at) { return dcb_FromHandle(at)->pose.position; }, object);
}

// For the host's program: it believes no guest who is suddenly elsewhere.
inline void PutAt(DcbHandle who, FixedVec place) {
    DCB* person = dcb_FromHandle(who);
    person->pose.position = place;
    sim_ResetMotionState(person);
}
inline void PutAtArmory(DcbHandle who) {
    for (StaticDcb& object : dcb_Static()) {
        if (!object.item || !(object.item->attrib & ITEM_ARMORY)) continue;
        FixedVec before;
        geo_RotatePoint(sim_GetObjectMatrix(&object), {3 * FIXED_ONE / 2, 0, FIXED_ONE}, &before);
        return PutAt(who, object.pose.position + before);
    }
}

class Together : public testing::Test {
protected:
    // In "arena_dm.bms" they are enemies, in "arena_coop.bms" comrades, beside computer soldiers.
    void Begin(bool badLine = false, const char* mission = "arena_dm.bms") {
        host = &party.Host({.mission = mission, .lines = "startdelay 0\n"});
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
