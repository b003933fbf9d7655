// Clients that send rubbish, ten thousand requests a second, with others' slots and handles: the host and an honest
// player play on and lose nothing.
#include "combat/player/player.h"
#include "game/game.h"
#include "net/client/client.h"
#include "net/messages/message.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "support/peers/rubbish.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/persondcb.h"
#include <gtest/gtest.h>

static constexpr int REQUESTS = 90;
static constexpr auto SEND = [](int id, int seed) {
    constexpr int A_TICK = 160, LONG_ONE = 16;
    std::mt19937 random(static_cast<uint32_t>(seed));
    for (int i = 0; i < A_TICK && net_Manager.client && net_Manager.client->connected; ++i)
        net_Manager.client->SendMessage(static_cast<uint8_t>(id < 0 ? random() % REQUESTS : static_cast<uint32_t>(id)),
                                        MakeRubbish(&random, i % LONG_ONE ? 60 : 5000), DELIVER_ONCE);
};

static bool Plays(PartyMember& member) {
    return !member.Ended() && member.State() == "Game Loop" && member.Ask([] {
        bool connected = net_Manager.client && net_Manager.client->connected;
        return player_Local && client_State.entered && connected && !game_Session.game_over;
    });
}

struct Belongings {
    int state = 0, health = 0, weapons = 0, leader = 0, team = 0, mount = 0;
    bool operator==(const Belongings&) const = default;
};

class HostileClient : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(party.Until([this] { return Plays(vic); }));
        party.Tick(300);
        before = WhatVicHas();
        ASSERT_EQ(before.state, SLOT_IN_GAME);
    }

    void TearDown() override {
        EXPECT_EQ(WhatVicHas(), before);
        EXPECT_TRUE(Plays(vic));
        EXPECT_EQ(host.State(), "Game Loop");
    }

    Belongings WhatVicHas() {
        return host.Ask([] {
            const ServerPlayerSlot* slot = server_FindSlotByNameOrNumber("Vic");
            if (!slot || !slot->player) return Belongings{};
            Belongings has{slot->state,          slot->player->health, 0,
                           slot->fireTeamLeader, slot->team,           slot->player->mount_kind};
            for (const WeaponSlot& held : slot->weapons) has.weapons += held.weapon != nullptr;
            return has;
        });
    }

    void Attack(PartyMember& mallory, int id, int ticks) {
        for (int tick = 0; tick < ticks; ++tick) {
            host.Ask([] {
                for (ServerPlayerSlot& slot : server_Slots())
                    if (slot.player) slot.player->invulnerable = -1;              // out of the line of fire
                for (NetworkConnection& peer : net_Peers()) peer.requests = {};   // all of them are answered at once
            });
            mallory.Ask(SEND, id, id * 1000 + tick);
            party.Tick();
        }
    }

    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms"});
    PartyMember& vic = party.Join("Vic");
    Belongings before;
};

// Whoever is sent away for one request comes again with the next.
TEST_F(HostileClient, SendsEveryRequestFromTheGame) {
    constexpr int REJOINS_MOST = 14;
    int joined = 0;
    PartyMember* mallory = nullptr;
    for (int id = 0; id < REQUESTS; ++id) {
        if (!mallory || !party.Until([&] { return Plays(*mallory); }, 2)) {
            if (mallory) party.Remove(mallory);
            mallory = &party.Join("Mallory" + std::to_string(++joined));
            ASSERT_TRUE(party.Until([&] { return Plays(*mallory); }));
        }
        Attack(*mallory, id, 4);
    }
    EXPECT_LT(joined, REJOINS_MOST);
}

TEST_F(HostileClient, SendsThemWhileJoining) {
    for (int i = 0; i < 4; ++i) {
        PartyMember& mallory = party.Join("Mallory" + std::to_string(i));
        party.Tick(40 * i);   // each begins at another step
        Attack(mallory, -1, 150);
        party.Remove(&mallory);
    }
}
