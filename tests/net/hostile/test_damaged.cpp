// A server may say anything: a client that plays lives on, and the messages that tell it of the world break nothing.
#include "game/role.h"
#include "net/messages/tables.h"
#include "net/messages/worldupdate.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <gtest/gtest.h>
#include <random>

static void Deliver(uint8_t id, const Bytes& body) {
    for (const VexaNPMessageRow* row = net_ClientTable; row->name; ++row)
        if (row->id == id) {
            ByteReader in(body);
            row->handler(nullptr, in);
        }
}

TEST(DamagedMessages, TheWorldGoesOn) {
    static constexpr uint8_t IDS[] = {10, 10, 10, 19, 23, 24, 33, 34, 38, 39, 47, 53, 54, 55, 68, 80, 84};
    PlayedGame game("arena_dm.bms", 0, 0);
    std::mt19937 dice(3);
    auto anyObject = [&]() -> const DCB* {
        int pool = static_cast<int>(dice() % 3);
        return dcb_GetObject(pool, static_cast<int>(dice() % static_cast<unsigned>(dcb_GetCount(pool) + 2)));
    };
    auto putObject = [&](ByteWriter* out) {
        const DCB* object = anyObject();
        out->U16(dcb_HandleOf(object));
        out->U16(static_cast<uint32_t>(object->item ? object->item->id : 1300));
    };
    std::vector<std::pair<int, FixedVec>> before;
    for (const VehicleDcb& thing : dcb_Moving()) before.emplace_back(thing.item_index, thing.pose.position);
    game_Role.host = false;
    for (int round = 0; round < 3000; ++round) {
        uint8_t id = IDS[dice() % std::size(IDS)];
        ByteWriter out;
        if (id == WorldUpdateMessage::ID) {
            WorldUpdateMessage update{.origin = game.player->pose.position, .health = 100};
            update.counter = static_cast<uint8_t>(dice());
            net_WriteMessage(&out, update);
            for (unsigned records = dice() % 6; records; --records) {
                out.U8(dice() % 2 + 1);
                putObject(&out);
                for (unsigned more = dice() % 40; more; --more) out.U8(dice());
            }
        } else {
            putObject(&out);
            for (unsigned more = dice() % 60; more; --more) out.U8(dice() % 4 ? dice() : 0);
        }
        Deliver(id, out.Data());
        if (round % 10 == 0) game.Play(1);
    }
    game_Role.host = true;
    EXPECT_NE(player_Local, nullptr);
    int changed = 0;
    for (size_t i = 0; i < before.size(); ++i)
        changed += before[i] != std::pair(dcb_Moving()[i].item_index, dcb_Moving()[i].pose.position);
    EXPECT_GT(changed, 0) << "nothing has reached the client";
}
