// The world as a client gets it: what the host's tables say is taken apart and put together again in one program.
#include "core/bytes/bytes.h"
#include "game/role.h"
#include "net/client/joining/block.h"
#include "net/client/joining/joining.h"
#include "net/client/joining/objects.h"
#include "net/client/joining/state.h"
#include "net/messages/mission.h"
#include "net/messages/tables.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/terrain/data/tiledata.h"
#include "world/terrain/ground.h"
#include <array>
#include <gtest/gtest.h>
#include <random>

struct Sent {
    uint8_t id;
    Bytes body;
};

// What one object is to a player.
struct Seen {
    DcbHandle place;
    int item, team, group, attachment, zone;
    FixedPose pose;
    uint32_t flags, hidden_parts;
    const DCB *parent, *carrier;
    bool operator==(const Seen&) const = default;
};

static std::vector<Seen> LookRound() {
    constexpr uint32_t SHOWN = 0xFFFF & ~uint32_t{DCB_HIDDEN};
    std::vector<Seen> seen;
    for (int pool = POOL_PEOPLE; pool < POOL_WAYPOINTS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            const DCB& o = *dcb_GetObject(pool, i);
            if (!o.item) continue;
            FixedPose pose = o.pose;
            if (pool == POOL_PEOPLE) pose.pitch = pose.roll = 0;
            if (pool == POOL_MARKERS) pose.pitch = pose.roll = 0;
            bool marker = pool == POOL_MARKERS;
            seen.push_back({dcb_HandleOf(&o), o.item_index, o.team, marker ? 0 : o.group, o.attachment, o.zone, pose,
                            marker ? 0 : o.flags & SHOWN, o.hidden_parts, o.parent, o.carrier});
        }
    return seen;
}

static std::vector<int> LookAtDoors() {
    std::vector<int> open;
    for (int i = 0; i < fader_GetCount(); ++i)
        if (const Fader* door = fader_Get(i); door->state == FADER_OPEN || door->state == FADER_OPENING)
            open.push_back(dcb_HandleOf(door->object) << 8 | door->part);
    return open;
}

class WorldTransfer : public testing::Test {
protected:
    // All that the join steps send, as it travels.
    std::vector<Sent> Send() {
        std::vector<Sent> sent;
        net_Manager.protocol->clientEvents.onMessage = [&](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
            sent.push_back({id, Bytes(body.begin(), body.end())});
        };
        ServerPlayerSlot* slot = server_GetHostSlot();
        slot->worldStep = slot->worldCursor = 0;
        slot->state = SLOT_WORLD;
        for (int i = 0; i < 2000 && slot->state == SLOT_WORLD; ++i) {
            server_WorldStep(slot);
            net_SettleLoopBack();
        }
        EXPECT_EQ(slot->state, SLOT_WORLD_SENT);
        net_Manager.protocol->clientEvents.onMessage = {};
        return sent;
    }

    static void Receive(const std::vector<Sent>& messages) {
        game_Role.host = false;
        client_Setup.takes_world = true;
        mission_Reset();
        for (const Sent& message : messages)
            for (const VexaNPMessageRow* row = net_ClientTable; row->name; ++row)
                if (row->id == message.id) {
                    ByteReader body(message.body);
                    row->handler(nullptr, body);
                }
        client_LinkObjects();
        client_Setup.takes_world = false;
        game_Role.host = true;
    }

    PlayedGame game{"island.bms", 0, 0};
};

TEST_F(WorldTransfer, AClientMakesTheSameWorld) {
    game.Play(10);
    for (int i = 0; i < fader_GetCount(); i += 2) fader_Get(i)->state = FADER_OPEN;
    std::vector<Seen> before = LookRound();
    std::vector<int> open = LookAtDoors();
    std::vector<Sent> sent = Send();
    for (const Sent& message : sent) {
        size_t most = message.id == BriefingMessage::ID ? BODY_MOST : TABLE_BYTES + 100;
        EXPECT_LE(message.body.size(), most) << int{message.id};
    }
    EXPECT_FALSE(open.empty());
    auto laidTiles = [] {
        std::vector<std::array<int32_t, 3>> laid;
        for (const TileOverride& tile : polytrn.tiles)
            laid.push_back({tile.x, tile.y, tile.type << 8 | tile.orientation});
        return laid;
    };
    auto laid = laidTiles();
    EXPECT_FALSE(laid.empty());
    polytrn_FreeTileData();

    Receive(sent);
    EXPECT_EQ(laidTiles(), laid);
    std::vector<Seen> after = LookRound();
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(after[i] == before[i]) << std::hex << before[i].place << " of type " << itm_Get(before[i].item)->id;
    EXPECT_EQ(LookAtDoors(), open);
}

// A server may send anything: the client makes only objects that can be, each once, and nothing rides on itself.
TEST_F(WorldTransfer, DamagedTablesMakeNoImpossibleWorld) {
    std::mt19937 dice(7);
    std::vector<Sent> sent = Send();
    for (int round = 0; round < 20; ++round) {
        std::vector<Sent> damaged = sent;
        for (Sent& message : damaged) {
            for (size_t n = dice() % 4; n && !message.body.empty(); --n)
                message.body[dice() % message.body.size()] = static_cast<uint8_t>(dice());
            if (dice() % 8 == 0) message.body.resize(dice() % (message.body.size() + 1));
        }
        Receive(damaged);
        for (int pool = POOL_PEOPLE; pool < POOL_WAYPOINTS; ++pool)
            for (int i = 0; i < dcb_GetCount(pool); ++i) {
                const DCB& object = *dcb_GetObject(pool, i);
                if (!object.item) continue;
                EXPECT_EQ(pool == POOL_PEOPLE, object.item->kind == KIND_PERSON);
                EXPECT_TRUE(object.team >= 0 && object.team <= 4);
                int steps = 0;
                for (const DCB* at = object.parent; at && steps < 100; at = at->parent) ++steps;
                EXPECT_LT(steps, 100);
            }
    }
}

TEST(BlockDownload, PiecesComeInOrder) {
    struct Case {
        const char* what;
        size_t total, offset, length;
        uint32_t version;
        bool taken;
    };
    static constexpr Case CASES[] = {
        {"not from the start", 10, 4, 4, 1, false},
        {"the first", 10, 0, 4, 1, true},
        {"again", 10, 2, 4, 1, false},
        {"of another version", 10, 4, 4, 2, false},
        {"of another length", 12, 4, 4, 1, false},
        {"without bytes", 10, 4, 0, 1, false},
        {"beyond the end", 10, 4, 7, 1, false},
        {"the rest", 10, 4, 6, 1, true},
        {"when it is complete", 10, 4, 6, 1, false},
        {"too large", 70000, 0, 200, 3, false},
        {"a new version", 8, 0, 4, 2, true},
    };
    BlockDownload block;
    for (const Case& c : CASES) EXPECT_EQ(block.Take(c.version, c.total, c.offset, Bytes(c.length)), c.taken) << c.what;
    EXPECT_EQ(block.Size(), 4u);
    EXPECT_FALSE(block.complete);
}
