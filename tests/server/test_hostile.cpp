// Hostile clients against a match, and a hostile server against a client: what they send is cut, random, huge, or names
// others. The sanitizers watch the host; whoever plays honestly keeps what they have.
#include "core/files/files.h"
#include "game/game.h"
#include "net/messages/combat.h"
#include "net/messages/objects.h"
#include "net/messages/players.h"
#include "net/messages/tables.h"
#include "server/life/respawn.h"
#include "server/server.h"
#include "server/slots/loadout.h"
#include "server/stats/serverlog.h"
#include "support/game.h"
#include "support/peers/guest.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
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

static Belongings WhatTheyHave(const ServerPlayerSlot& slot) {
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
    Belongings before = WhatTheyHave(*honest.slot);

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
        EXPECT_EQ(WhatTheyHave(*honest.slot), before) << state;
        if (hostile.line->connected) continue;
        // It was thrown out: the next one comes.
        ASSERT_NE(hostile.Join(host), nullptr);
        server_CreatePlayerObject(hostile.slot);
        hostile.EnterGame();
    }
}

// Whoever has a slow line is behind for a moment. What one client does and everybody hears of must not fill their
// queue: that would end the connection.
TEST(Hostile, WhoDoesOneThingWithoutEndCutsNobodyOff) {
    PlayedGame game("arena_tdm.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    GameHost host{&game};
    game_Match.respawn_time = 0;
    static DCB* house;
    house = &*std::ranges::find_if(dcb_Static(), [](const DCB& o) { return o.item && o.item->door_count; });
    static constexpr void (*DEEDS[])(Guest*) = {
        [](Guest* guest) {
            guest->slot->player->pose.position = house->pose.position;
            for (int state : {FADER_OPENING, FADER_CLOSING}) guest->Send(DoorRequest{{dcb_HandleOf(house), state, 1}});
        },
        [](Guest* guest) {
            guest->Send(SuicideRequest{});
            guest->Send(RespawnRequest{SPAWN_ANY});
        },
    };
    Guest honest, hostile;
    for (Guest* guest : {&honest, &hostile}) {
        ASSERT_NE(guest->Join(host), nullptr);
        server_CreatePlayerObject(guest->slot);
        guest->EnterGame();
    }
    for (auto deed : DEEDS) {
        for (int tick = 0; tick < 60; ++tick) {
            for (int i = 0; i < 20; ++i) deed(&hostile);
            hostile.program.Tick();
            game.Play(1);
        }
        for (int i = 0; i < 10; ++i) honest.program.Tick(), game.Play(1);
        EXPECT_TRUE(honest.line->connected);
    }
}

TEST(Hostile, ShotsThatAreRefusedFillNoLog) {
    PlayedGame game("arena_tdm.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    GameHost host{&game};
    Guest hostile;
    ASSERT_NE(hostile.Join(host), nullptr);
    server_CreatePlayerObject(hostile.slot);
    hostile.EnterGame();
    hostile.slot->fireClock = {.timed = true, .next_allowed = 1};
    server_State.start_countdown = 0;
    server_EnableLog(true);
    for (int tick = 0; tick < 20; ++tick) {
        for (int i = 0; i < 50; ++i)
            hostile.Send(ShotRequest{.time = 100, .shooter = dcb_HandleOf(hostile.slot->player), .index = 255});
        hostile.program.Tick();
        game.Play(1);
    }
    server_FlushLog();
    Bytes log;
    file_ReadDiskAll("_svrlog.txt", &log);
    server_EnableLog(false);
    EXPECT_FALSE(log.empty());
    EXPECT_LT(log.size(), 1000u);
}
