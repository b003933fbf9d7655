// Who may not join, or may not stay: each reads why, in a text of its own.
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "game/game.h"
#include "menu/core/gamemenu.h"
#include "menu/widgets/text/static.h"
#include "net/client/client.h"
#include "net/messages/players.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "vexa/np/connection.h"
#include "vexa/np/protocol.h"
#include <gtest/gtest.h>

using Act = void (*)(Party& party, PartyMember& guest);

struct Refusal {
    const char* name;
    const char* host;       // lines of its file
    const char* password;   // that the guest gives
    Act act;                // what else is wrong
    const char* text;       // that the guest reads
};
void PrintTo(const Refusal& refusal, std::ostream* out) { *out << refusal.name; }

static void Nothing(Party&, PartyMember&) {}

// Between finding the game and asking to join: another join information than the program's own.
template <typename Change> static void Present(Party& party, PartyMember& guest, Change) {
    auto connects = [] { return net_Manager.client && net_Manager.client->state == NP_CONNECTING; };
    ASSERT_TRUE(party.Until([&] { return guest.Ask(connects); }));
    guest.Ask([] {
        NetJoinInfo info = net_Manager.join_info;
        Change{}(&info);
        net_AttachJoinInfo(net_Manager.client, info);
    });
}

static std::string ReadMessage(PartyMember& guest) {
    return guest.Ask([] {
        auto* window = mnu_Menu ? mnu_Menu->Find<_StaticWnd>("POST_MENU", "MESSAGE") : nullptr;
        const char* screen = mnu_Menu ? mnu_Menu->GetActiveScreenName() : nullptr;
        return window && screen && std::string(screen) == "POST_MENU" ? std::string(window->GetText()) : "";
    });
}

static bool HasEntered(PartyMember& guest) {
    return guest.Ask([] { return player_Local && client_State.entered; });
}

class Refusals : public testing::TestWithParam<Refusal> {};

TEST_P(Refusals, TheyReadWhy) {
    const Refusal& refusal = GetParam();
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = refusal.host});
    ASSERT_TRUE(party.Until([&] { return HasEntered(host); }));
    PartyMember& guest = party.Join("Vic", {.arguments = {"/PASSWORD", refusal.password}});
    refusal.act(party, guest);
    EXPECT_TRUE(party.Until([&] { return !ReadMessage(guest).empty(); }, 240)) << guest.State() << guest.Log();
    EXPECT_EQ(ReadMessage(guest), refusal.text);
    EXPECT_FALSE(host.Ask([] { return server_GetSlot(1) && server_GetSlot(1)->inUse; }));
}

// The label is too long for any name, so nobody is asked.
TEST(JoinByAddress, AHostThatNobodyKnowsIsSaidAtOnce) {
    Party party;
    std::string host(64, 'x');
    PartyMember& guest = party.Start("Vic", {.arguments = {"/JOIN", host, "/MANY"}});
    EXPECT_TRUE(party.Until([&] { return !ReadMessage(guest).empty(); }, 2)) << guest.State() << guest.Log();
    EXPECT_EQ(ReadMessage(guest), "There is no computer \"" + host + "\".");
}

static void OtherVersion(Party&, PartyMember& guest) {
    guest.Ask([] { net_Manager.protocol->identity.versions[1] = "13"; });
}
static void OtherProtocol(Party& party, PartyMember& guest) {
    Present(party, guest, [](NetJoinInfo* info) { info->protocol = 20031231; });
}
static void ToWatch(Party& party, PartyMember& guest) {
    Present(party, guest, [](NetJoinInfo* info) { info->spectator = 1; });
}
static void OtherExpansion(Party&, PartyMember& guest) {
    guest.Ask([] { game_Start.expansion = "more"; });
}

// And those who are in the game already.
static void Enter(Party& party, PartyMember& guest) {
    ASSERT_TRUE(party.Until([&] { return HasEntered(guest); }));
}
static void OtherWeapons(Party& party, PartyMember& guest) {
    Enter(party, guest);
    guest.Ask([] {
        for (int id = 0; id < WEAPON_NONE; ++id)
            if (WeaponDef* weapon = wpn_GetDef(id)) weapon->flags1 |= WF_FORCE_SCOPED;
    });
}
static void OtherAmmunition(Party& party, PartyMember& guest) {
    Enter(party, guest);
    guest.Ask([] {
        for (int i = 0; i < ammo_GetCount(); ++i) ammo_GetDef(i)->velocity *= 2;
    });
}
static void KillingTheirOwn(Party& party, PartyMember& guest) {
    Enter(party, guest);
    party.members[0]->Ask([] { stats_SetCounter(&server_Slots()[1].stats, STAT_FRIENDLY_KILLS, 6); });
}
static void BeingVotedOff(Party& party, PartyMember& guest) {
    Enter(party, guest);
    party.members[0]->Ask([] { net_SendToServer(VoteRequest{1}); });
}

INSTANTIATE_TEST_SUITE_P(
    All, Refusals,
    testing::Values(
        Refusal{"GamePassword", "mphostgamepassword \"secret\"\n", "guess", Nothing, "The password is wrong."},
        Refusal{"SidePassword", "mphostsidepassworda \"east\"\nmphostsidepasswordb \"west\"\n", "guess", Nothing,
                "The password is wrong."},
        Refusal{"Version", "", "-", OtherVersion, "The server runs another version of the game."},
        Refusal{"Protocol", "", "-", OtherProtocol, "The server runs another version of the game."},
        Refusal{"Expansion", "", "-", OtherExpansion, "The server runs another expansion."},
        Refusal{"Spectators", "", "-", ToWatch, "Nobody can watch on this server."},
        Refusal{"Full", "mpmaxplayers 1\n", "-", Nothing, "The server is full."},
        Refusal{"Ping", "domaxpingcheck 1\nmaxping 1\n", "-", Nothing,
                "Your connection is slower than this server allows."},
        Refusal{"Weapons", "", "-", OtherWeapons, "Your game's data differ from the server's."},
        Refusal{"Ammunition", "", "-", OtherAmmunition, "Your game's data differ from the server's."},
        Refusal{"TeamKills", "", "-", KillingTheirOwn,
                "The server sent you away. You have killed too many of your own side."},
        Refusal{"Vote", "puntvote 1\nvotenumplayersreq 2\n", "-", BeingVotedOff, "The players voted you out."}),
    [](const auto& row) { return std::string(row.param.name); });
