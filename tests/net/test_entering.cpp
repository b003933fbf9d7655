// A mission's start on a client, with whole programs: into a running game, as it stands.
#include "combat/wounds/death.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "net/client/client.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "support/party.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/rules.h"
#include <gtest/gtest.h>

static bool HasEntered(PartyMember& member) {
    return member.Ask([] { return client_State.entered && player_Local && !(player_Local->flags & DCB_HIDDEN); });
}

// What a player sees of the world, a line for each thing that is not as the mission began.
static std::string LookRound() {
    std::string seen;
    auto note = [&](const DCB& o) {
        if (!o.item || (o.flags & DCB_PLAYER)) return;
        const char* state = o.flags & DCB_DEAD ? " dead" : "";
        std::string carrier = o.carrier ? " carried by " + std::to_string(dcb_HandleOf(o.carrier)) : "";
        seen += std::to_string(dcb_HandleOf(&o)) + " type " + std::to_string(o.item->id) + " team " +
                std::to_string(o.team) + state + carrier + "\n";
    };
    for (const DCB& o : dcb_People()) note(o);
    for (const DCB& o : dcb_Moving()) note(o);
    for (const DCB& o : dcb_Static()) note(o);
    for (int i = 0; i < fader_GetCount(); ++i)
        if (const Fader* door = fader_Get(i); door->state == FADER_OPEN)
            seen += "open: " + std::to_string(dcb_HandleOf(door->object)) + "\n";
    return seen;
}

TEST(Entering, AGuestComesIntoARunningGame) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms"});
    ASSERT_TRUE(party.Until([&] { return HasEntered(host); }));
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return HasEntered(guest); })) << guest.Log();
    EXPECT_EQ(guest.Ask([] { return game_Start.missionFile; }), "arena_dm.bms");
    EXPECT_EQ(guest.Ask([] { return game_Start.gameType; }), GAMETYPE_DM);
    EXPECT_EQ(guest.Ask([] { return LookRound(); }), host.Ask([] { return LookRound(); }));
    party.Tick(62);
    EXPECT_EQ(host.Ask([] { return server_Slots()[1].name; }), "Vic");
    EXPECT_TRUE(host.Ask([] { return server_Slots()[1].IsPresent(); }));
}
