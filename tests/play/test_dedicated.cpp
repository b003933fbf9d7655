// A dedicated server and its players, each a program of its own.
#include "game/game.h"
#include "game/text/messages.h"
#include "missions/wac/program.h"
#include "net/client/client.h"
#include "server/admin/bans.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/rules.h"
#include <gtest/gtest.h>

static bool Plays(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && !(player_Local->flags & DCB_HIDDEN); });
}

TEST(DedicatedServer, ServesOthersAndIsNobodyItself) {
    Party party;
    PartyMember& server =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    party.Tick(70);   // with nobody on it
    EXPECT_GT(server.Ask([] { return game_WorldTicks; }), 30);
    EXPECT_FALSE(server.Ask([] { return game_Rules.client; }));

    PartyMember& vic = party.Join("Vic");
    PartyMember& mara = party.Join("Mara");
    ASSERT_TRUE(party.Until([&] { return Plays(vic) && Plays(mara); }));
    party.Tick(130);
    EXPECT_EQ(server.Ask([] { return server_State.player_count; }), 2);
    EXPECT_EQ(server.Ask([] { return wac_Values.humans; }), 2);
    EXPECT_EQ(server.Ask([] { return server_FindSlotByDcb(player_Local)->isHostSlot; }), true);

    int number = server.Ask([] { return server_FindSlotByNameOrNumber("Vic")->number; });
    server.Type("ban_player " + std::to_string(number));
    vic.ExpectEnd();
    ASSERT_TRUE(party.Until([&] { return server.Ask([] { return server_CountConnectedSlots(); }) < 2; }, 20));
    EXPECT_TRUE(server.Ask([] { return server_IsAddressBanned(0x0100007F); }));
    EXPECT_TRUE(Plays(mara));

    server.ExpectEnd();
    server.Leave();   // as SIGTERM does
    EXPECT_TRUE(party.Until([&] { return mara.Ask([] { return game_Session.disconnected; }); }, 5));
}
