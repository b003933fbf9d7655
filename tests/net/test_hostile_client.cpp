// A client that sends rubbish from its first connection on, through every state of joining: ten thousand requests a
// second, cut, random, huge, with others' slots and handles. The host and an honest player play on.
#include "combat/player/player.h"
#include "net/client/client.h"
#include "net/messages/message.h"
#include "net/session/manager.h"
#include "server/slots/slots.h"
#include "support/party.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/persondcb.h"
#include <gtest/gtest.h>
#include <random>

static void SendRubbish(int seed) {
    static constexpr size_t LENGTHS[] = {0, 1, 2, 3, 8, 20, 45, 60, 200, 5000};
    constexpr int A_TICK = 160, REQUESTS = 90;
    std::mt19937 random(static_cast<uint32_t>(seed));
    for (int i = 0; i < A_TICK && net_Manager.client && net_Manager.client->connected; ++i) {
        Bytes body(LENGTHS[random() % (i % 16 ? std::size(LENGTHS) - 1 : std::size(LENGTHS))]);
        for (uint8_t& byte : body) byte = static_cast<uint8_t>(random() % 2 ? random() : random() % 4);
        net_Manager.client->SendMessage(static_cast<uint8_t>(random() % REQUESTS), body, DELIVER_ONCE);
    }
}

struct Belongings {
    int state = 0, health = 0, weapons = 0, leader = 0, team = 0, mount = 0;
    bool operator==(const Belongings&) const = default;
};

static Belongings WhatVicHas(PartyMember& host) {
    return host.Ask([] {
        const ServerPlayerSlot* slot = server_FindSlotByNameOrNumber("Vic");
        if (!slot || !slot->player) return Belongings{};
        Belongings vic{slot->state,          slot->player->health, 0,
                       slot->fireTeamLeader, slot->team,           slot->player->mount_kind};
        for (const WeaponSlot& held : slot->weapons) vic.weapons += held.weapon != nullptr;
        return vic;
    });
}

TEST(HostileClient, GetsNobodyOutOfTheGame) {
    constexpr int TICKS = 62 * 15;
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms"});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return vic.Ask([] { return player_Local && client_State.entered; }); }));
    party.Tick(300);
    auto protect = [] {   // out of the line of fire
        for (ServerPlayerSlot& slot : server_Slots())
            if (slot.player) slot.player->invulnerable = -1;
    };
    Belongings before = WhatVicHas(host);
    ASSERT_EQ(before.state, SLOT_IN_GAME);

    PartyMember& mallory = party.Join("Mallory");
    mallory.ExpectEnd();
    for (int tick = 0; tick < TICKS; ++tick) {
        host.Ask(protect);
        if (!mallory.Ended()) mallory.Ask([](int seed) { SendRubbish(seed); }, tick);
        party.Tick();
    }
    EXPECT_EQ(WhatVicHas(host), before);
    EXPECT_EQ(vic.State(), "Game Loop");
    EXPECT_EQ(host.State(), "Game Loop");
}
