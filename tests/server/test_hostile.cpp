// Hostile clients against a match, and a hostile server against a client: what they send is cut, random, huge, or names
// others. The sanitizers watch the host; whoever plays honestly keeps what he has.
#include "net/messages/combat.h"
#include "net/messages/tables.h"
#include "server/server.h"
#include "server/slots/loadout.h"
#include "support/game.h"
#include "support/peers/guest.h"
#include "world/objects/dcb/pools.h"
#include <random>

// The host as RunUntil wants it.
struct GameHost {
    void Tick() { game->Play(1); }
    PlayedGame* game;
};

// Half of the bytes are small, so that slots, handles and counts name something.
static Bytes RandomBody(std::mt19937* random) {
    static constexpr size_t LENGTHS[] = {0, 1, 2, 3, 8, 20, 45, 60, 200, 4096, 5000};
    Bytes body(LENGTHS[(*random)() % std::size(LENGTHS)]);
    for (uint8_t& byte : body) byte = static_cast<uint8_t>((*random)() % 2 ? (*random)() : (*random)() % 4);
    return body;
}

struct Belongings {
    DCB* seat;
    int health, leader, team;
    std::vector<const WeaponDef*> weapons;
    bool operator==(const Belongings&) const = default;
};

static Belongings WhatHeHas(const ServerPlayerSlot& slot) {
    Belongings has{slot.player->mounted_on, slot.player->health, slot.fireTeamLeader, slot.team, {}};
    for (const WeaponSlot& held : slot.weapons) has.weapons.push_back(held.weapon);
    return has;
}

TEST(Hostile, AClientThatSendsAnythingInAnyJoinStateHarmsNobody) {
    constexpr int TICKS_EACH = 60, REQUESTS_A_TICK = 160;   // ten thousand a second
    PlayedGame game("arena_tdm.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    GameHost host{&game};
    Guest honest, hostile;
    for (Guest* guest : {&honest, &hostile}) {
        ASSERT_NE(guest->Join(host), nullptr);
        server_CreatePlayerObject(guest->slot);
        ASSERT_NE(guest->slot->player, nullptr);
        guest->EnterGame();
    }
    honest.notes = hostile.notes = false;
    honest.slot->player->invulnerable = -1;   // out of the line of fire
    game.player->invulnerable = -1;
    honest.slot->fireTeamLeader = 0;
    Belongings before = WhatHeHas(*honest.slot);

    std::mt19937 random(1);
    for (JoinState state :
         {JOIN_CONNECTED, JOIN_PROBING, JOIN_QUEUED, JOIN_ADMITTED, JOIN_SETUP, JOIN_IN_GAME, JOIN_AFTER_GAME}) {
        for (int tick = 0; tick < TICKS_EACH; ++tick) {
            if (hostile.line->connected) {
                if (hostile.peer->state != state) net_SetPeerState(hostile.peer, state);
                for (int i = 0; i < REQUESTS_A_TICK; ++i)
                    hostile.Send(static_cast<uint8_t>(random() % 90), RandomBody(&random));
            }
            hostile.program.Tick();
            honest.program.Tick();
            game.Play(1);
        }
        ASSERT_TRUE(honest.line->connected) << state;
        EXPECT_EQ(WhatHeHas(*honest.slot), before) << state;
        if (hostile.line->connected) continue;
        // It was thrown out: the next one comes.
        ASSERT_NE(hostile.Join(host), nullptr);
        server_CreatePlayerObject(hostile.slot);
        hostile.EnterGame();
    }
}
