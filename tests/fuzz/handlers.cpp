// The rows of the game's two handler tables: bodies go into a running host without a window, and a tick follows each,
// for the code that later believes what a handler let through.
//
// | Situation, 1 | then for each body: row of the table, 1 | length, 1; from 128 on in steps of 32 | the body |
#include "combat/wounds/death.h"
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "game/role.h"
#include "net/client/client.h"
#include "net/messages/tables.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/persondcb.h"
#include <random>

enum Situation : uint8_t {
    PLAYER_DEAD = 0x1,
    NETWORK_GAME = 0x2,
    AS_REMOTE = 0x4,      // the handler takes the other end for another program, and so believes more of what it says
    JOIN_STATES = 0x38,   // how far the sender has come: see StateOf
};

static JoinState StateOf(uint32_t situation) {
    static constexpr JoinState STATES[] = {JOIN_IN_GAME,  JOIN_IN_GAME, JOIN_AFTER_GAME, JOIN_SETUP,
                                           JOIN_ADMITTED, JOIN_QUEUED,  JOIN_PROBING,    JOIN_CONNECTED};
    return STATES[(situation & JOIN_STATES) >> 3];
}

static constexpr int BODIES_MOST = 200;
static constexpr size_t LONG_FROM = 128, LONG_STEP = 32;

static std::span<const VexaNPMessageRow> RowsOf(const VexaNPMessageRow* table) {
    size_t count = 0;
    while (table[count].name) ++count;
    return {table, count};
}

static void Handle(const VexaNPMessageRow& row, VexaNPConnection* from, ByteReader body, bool asRemote) {
    bool& isOwn = from->IsHostSide() ? server_GetHostSlot()->isHostSlot : game_Role.host;
    isOwn = !asRemote;
    row.handler(from, body);
    isOwn = true;
}

static bool Play(PlayedGame& game, uint32_t situation, ByteReader script, bool toServer) {
    if (!client_State.entered) return false;
    if (situation & PLAYER_DEAD) person_Hurt(game.player, game.player->health, 0);
    if (toServer) net_SetPeerState(net_GetPeer(net_Peers().front().np), StateOf(situation));
    auto rows = RowsOf(toServer ? net_ServerTable : net_ClientTable);
    int handled = 0;
    for (; handled < BODIES_MOST && script.Left() >= 2; ++handled) {
        const VexaNPMessageRow& row = rows[script.U8() % rows.size()];
        size_t length = script.U8();
        if (length > LONG_FROM) length = LONG_FROM + (length - LONG_FROM) * LONG_STEP;
        ByteReader body(script.Take(std::min(length, script.Left())));
        Handle(row, toServer ? net_Peers().front().np : net_Manager.client, body, situation & AS_REMOTE);
        game.Play(1);
    }
    return handled > 0;
}

static bool Play(const FuzzInput& input, bool toServer) {
    ByteReader script(input.bytes);
    uint32_t situation = script.U8();
    return fuzz_InGame(situation & NETWORK_GAME ? "arena_tdm.bms" : "island.bms",
                       [&](PlayedGame& game) { return Play(game, situation, script, toServer); });
}

bool fuzz_Requests(const FuzzInput& input) { return Play(input, /*toServer=*/true); }
bool fuzz_Messages(const FuzzInput& input) { return Play(input, /*toServer=*/false); }

// These rows of the table in turn. Half of the bytes are small, so that handles and counts name something.
static Bytes MakeScript(uint32_t dice, uint32_t first, uint32_t count) {
    std::mt19937 random(dice);
    ByteWriter script;
    script.U8(dice);
    for (uint32_t i = first; i < first + count; ++i) {
        auto length = static_cast<uint32_t>(random() % 64);
        script.U8(i);
        script.U8(length);
        while (length--) script.U8(static_cast<uint32_t>(random() % 2 ? random() : random() % 3));
    }
    return script.Release();
}

Bytes fuzz_HandlerSeed(uint32_t dice) { return MakeScript(dice, 0, BODIES_MOST); }

Bytes fuzz_HandlerPiece(uint32_t number) {
    static constexpr uint32_t ROWS = 3;
    return number * ROWS < BODIES_MOST ? MakeScript(number, number * ROWS, ROWS) : Bytes();
}
