// Match histories, read back by the tables of their format.
#include "combat/weapons/classes/charattr.h"
#include "core/files/files.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "missions/events/orders.h"
#include "missions/history.h"
#include "server/life/respawn.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "support/host.h"
#include "world/objects/dcb/pools.h"
#include "world/world.h"
#include <algorithm>
#include <filesystem>
#include <map>
#include <numeric>

namespace fs = std::filesystem;

namespace {

struct Record {
    std::string tag;
    ByteReader body;   // what follows the eight bytes that all have
};

struct History {
    Bytes file;
    std::vector<Record> records;

    explicit History(const char* name) {
        EXPECT_TRUE(file_ReadDiskAll(name, &file));
        ByteReader in(file);
        while (in.Left() && !in.Failed()) {
            std::string tag = in.Text(4);
            int length = in.U16();
            in.Skip(2);
            records.push_back({{tag.rbegin(), tag.rend()}, in.Part(static_cast<size_t>(length - 8))});
        }
        EXPECT_FALSE(in.Failed());
    }
    std::string Tags() const {
        std::string tags;
        for (const Record& record : records) tags += record.tag + " ";
        return tags;
    }
    std::string Mission() const {
        ByteReader body = records.at(0).body;
        EXPECT_EQ(body.U32(), 2u);
        EXPECT_EQ(body.Left(), 16u);
        return body.Text(16);
    }
};

void RemoveHistories() {
    for (const auto& file : fs::directory_iterator("."))
        if (file.path().extension() == ".sph") fs::remove(file.path());
}

}   // namespace

TEST(History, TheSwitchRecordsEverybodysPathThroughAMission) {
    RemoveHistories();
    PlayedGame game("island.bms", 0, 0);
    switches_Read({"/PROFILE", "run"}, &main_Switches);
    game.Restart();
    ASSERT_TRUE(game.ok);
    std::vector<FixedPose> path;
    size_t people = 0;
    for (const PersonDcb& person : dcb_People()) people += person.item_index != 0;
    int32_t id = game.player->connection;
    std::string name = game.player->name;
    while (path.size() < 20) {
        int tick = game_TickCount;
        game.Play(1, {ACTION_FORWARD});
        if (tick % 8 == 7) path.push_back(game.player->pose);
    }
    ASSERT_NE(path.front().position, path.back().position);
    auto soldier = std::ranges::find_if(
        dcb_People(), [](const PersonDcb& person) { return person.item_index && !(person.flags & DCB_PLAYER); });
    int32_t removed = soldier->ssn;
    ASSERT_TRUE(order_Remove(&*soldier));
    main_Switches = {};
    game.Restart();

    History history("run.sph");
    EXPECT_EQ(history.Mission(), "island.bms");
    EXPECT_EQ(history.records.back().tag, ".END");
    Record& removal = history.records.end()[-2];
    EXPECT_EQ(removal.tag, "PREM");
    EXPECT_EQ(removal.body.I32(), removed);
    std::map<int32_t, std::string> names;
    std::vector<FixedPose> found;
    int frames = 0;
    size_t positions = 0;
    for (auto& [tag, body] : history.records) {
        if (tag == "FBEG") {
            EXPECT_EQ(body.I32(), frames++);
        }
        if (tag == "PDEF") {
            int32_t defined = body.I32();
            body.Skip(4);
            uint32_t width = body.U32();
            EXPECT_EQ(width, body.Left());
            EXPECT_TRUE(names.emplace(defined, body.Text(width)).second);
        }
        if (tag != "PDAT") continue;
        ++positions;
        EXPECT_EQ(body.Left(), 36u);
        int32_t who = body.I32(), y = -body.I32(), z = body.I32(), x = body.I32();
        Angle yaw = body.I32(), roll = body.I32(), pitch = body.I32();
        EXPECT_TRUE(names.contains(who));
        if (body.U32() & DCB_PLAYER) found.push_back({{x, y, z}, yaw, pitch, roll});
    }
    EXPECT_EQ(found, path);
    EXPECT_EQ(positions, people * path.size());
    EXPECT_EQ(names.size(), people);
    EXPECT_EQ(names[id], name);
    EXPECT_EQ(std::ranges::count_if(names, [](const auto& row) { return row.second[0] == '#'; }), people - 1);
}

TEST(History, TheTwelfthRunReplacesTheFirstNumber) {
    RemoveHistories();
    for (int i = 0; i < 12; ++i) {
        game_Start.mission_file = "maps/" + std::to_string(i) + "_and_a_long_name.bms";
        ASSERT_EQ(sph_Open("run.txt"), 0);
    }
    sph_Close();
    game_Start = {};
    EXPECT_EQ(History("run.sph").Mission(), "0_and_a_long_na");
    EXPECT_EQ(History("run1.sph").Mission(), "11_and_a_long_n");
    EXPECT_EQ(History("run2.sph").Mission(), "2_and_a_long_na");
    EXPECT_EQ(History("run10.sph").Tags(), "BEGN .END ");
    EXPECT_FALSE(fs::exists("run11.sph"));
}

TEST(History, ABadNameLeavesItClosed) {
    ProblemLog problems;
    EXPECT_EQ(sph_Open("../run"), SPH_FAILED);
    EXPECT_TRUE(problems.Mentions("../run"));
    EXPECT_FALSE(fs::exists("../run.sph"));
    sph_BeginFrame(1);
    sph_Close();
}

TEST(History, AnAnalysisAddsItsOwnBlock) {
    RemoveHistories();
    ASSERT_EQ(sph_Open("special"), 0);
    PersonDcb person;
    person.ssn = 12;
    SphSpecialState state{.value = 0x1234};
    std::iota(state.block.begin(), state.block.end(), uint8_t{1});
    sph_WriteSpecial(&person, state);
    sph_Close();
    History history("special.sph");
    ASSERT_EQ(history.Tags(), "BEGN PSPC .END ");
    ByteReader body = history.records[1].body;
    EXPECT_EQ(body.Left(), 160u);
    EXPECT_EQ(body.I32(), 12);
    EXPECT_TRUE(std::ranges::equal(body.Take(152), state.block));
    EXPECT_EQ(body.U16(), 0x1234);
}

TEST(History, MoreThanTheBufferHolds) {
    RemoveHistories();
    ASSERT_EQ(sph_Open("long"), 0);
    PersonDcb person;
    person.ssn = 12;
    for (int i = 0; i < 30000; ++i) {
        person.pose.position.z = i;
        sph_WritePosition(&person);
    }
    sph_Close();
    History history("long.sph");
    ASSERT_EQ(history.records.size(), 30002u);
    EXPECT_EQ(history.file.size(), 28 + 30000 * 44 + 8u);
    for (int i = 0; i < 30000; ++i) {
        ByteReader body = history.records[static_cast<size_t>(i) + 1].body;
        EXPECT_EQ(body.I32(), 12);
        body.Skip(4);
        EXPECT_EQ(body.I32(), i);
    }
}

class HistoryOfAServer : public WorldTest {
protected:
    TestHost host{4};
};

TEST_F(HistoryOfAServer, PlayersComeAndGo) {
    RemoveHistories();
    test_UseContent();
    ASSERT_TRUE(charattr_Load());
    server_State.join_steps = true;
    ServerPlayerSlot* early = server_PlayerAdd({.name = "Ann", .connectionId = 70});
    ASSERT_EQ(sph_Open("server"), 0);
    ServerPlayerSlot* late = server_PlayerAdd({.name = "Bob", .connectionId = 71});
    ASSERT_TRUE(early && early->player && late && late->player);
    server_RespawnSlot(early, SPAWN_ANY);   // nobody has defined her
    server_RespawnSlot(late, SPAWN_ANY);
    server_PlayerRemove(late);
    sph_Close();
    charattr_Free();
    server_State.join_steps = false;

    History history("server.sph");
    ASSERT_EQ(history.Tags(), "BEGN PDEF PBRK PREM .END ");
    for (size_t i : {1, 2, 3}) EXPECT_EQ(history.records[i].body.I32(), 71);
    ByteReader& definition = history.records[1].body;
    definition.Skip(8);   // team, length
    EXPECT_EQ(definition.TextZ(), "Bob");
}
